// What the driver's threads hand each other, with a line in the log for each message
#include "driver/scan/queue_traffic.h"
#include "driver/log/driver_log.h"
#include "driver/log/queue_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"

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
        PutCarried(*this, std::move(message));
    else if (thread == m_dwFilterThreadId)
        PutBuffer(m_qExtInfo, std::move(message));
}

void PutCarried(Driver& d, MsgPtr message) {
    d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagRecordC<SDKMsgC>>(TagId::CarriedMessage, std::move(message)));
}

void PutTags(Driver& d, std::initializer_list<std::pair<int, int>> tags) {
    for (const auto& [id, value] : tags) d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagLongC>(id, value));
}

void PutColourForm(Driver& d) {
    constexpr int Rgb = 2, PixelByPixel = 1;
    PutTags(d, {{TagId::PhotoMetric, Rgb}, {TagId::PlanarConfiguration, PixelByPixel}});
}
