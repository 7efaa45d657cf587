// What the driver's threads hand each other, with a line in the log for each message
#include "driver/log/driver_log.h"
#include "driver/log/queue_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include <algorithm>

void SDK_DRIVERC::PutBuffer(SDKQueueC& queue, MsgPtr message) {
    if (IsDriverLogOn()) LogPutBuffer(*this, queue, message.get());
    if (&queue == &m_qScan && (m_bEnding || queue.IsClosed())) { // nobody would read it
        WriteDriverLog(m_bEnding ? "Driver is terminated.  Abort scan thread."
                                 : "Filter thread is terminated unexpectedly.  Abort scan thread.");
        ThrowError(PixError::Cancelled);
    }
    queue.PutBuffer(std::move(message));
    if (&queue == &m_qExtra) WriteDriverLog("PutBuffer done"); // it may have waited for the host
}

MsgPtr SDK_DRIVERC::GetBuffer(SDKQueueC& queue) {
    MsgPtr message = queue.GetBuffer();
    if (IsDriverLogOn()) LogGetBuffer(*this, queue, message.get());
    return message;
}

void SDK_DRIVERC::PutThreadMessage(MsgPtr message) {
    const unsigned thread = GetCurrentThreadId();
    if (thread == m_dwScanThreadId)
        PutCarried(std::move(message));
    else if (thread == m_dwFilterThreadId)
        PutBuffer(m_qExtInfo, std::move(message));
}

bool SDK_DRIVERC::IsTextPutIntoImage() {
    const int side = m_bKor_Front ? 0 : 1;
    bool onThisSide = false;
    for (int index = 0; index < EndorserSide.GetLength(); ++index) onThisSide |= EndorserSide.GetLong(index) == side;
    return onThisSide && EndorserAddonEnable != 0;
}

// The text that the imprinter put on the paper: for the host, and for those who print it into the image too
void SDK_DRIVERC::GetEndorserString(FilterParameter* page) {
    if (EndorserEnable == 0 || (!page && std::exchange(m_bEndorserStringBuilt, true))) return;
    try {
        std::string text = m_Device.IsNoDevice() ? "Endorser string" : ReadImprinterData();
        if (IsTextPutIntoImage()) {
            auto info = std::make_unique<ADDONINFO>();
            constexpr size_t LongestText = 99;
            text.copy(info->stAddString, LongestText);
            GetScanInfo(*info);
            if (page)
                page->lpAddonInfo = std::move(info);
            else
                PutBuffer(m_qScan, std::make_unique<SDKMsgTagRecordC<ADDONINFO>>(TagId::AddonInfo, std::move(info)));
        }
        constexpr char ScannerBackslash = 0x7F;
        std::ranges::replace(text, ScannerBackslash, '\\');
        if (page) // it may still turn out blank
            GetPageImageBuffer().EndorserText = text;
        else
            PutCarried(std::make_unique<SDKMsgTagAsciiC>(TagId::LastPageEndorser, text));
    } catch (int code) {
        WriteDriverLogF("GetEndorserString error %d", code); // the page goes on without its text
    }
}
