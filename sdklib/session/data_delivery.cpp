// What the scan has produced goes to the host: the tags of a window, then its bytes
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <utility>

namespace {
// The host's page ends here.
[[noreturn]] void EndPage(SDKDriverBaseC& driver, int code) {
    driver.ScanPageToAppFinish(code);
    ThrowError(code);
}

// What comes among the data of a window, or ends it
void TakeMessage(SDKDriverBaseC& driver, MsgPtr message, bool wasHeld) {
    const int type = message->GetMsgType();
    if (type == SDK_MSG_WINDOW_DONE) {
        SDKDebugPrint(AppLog, "PutData got SDK_MSG_WINDOW_DONE");
        driver.m_ScanState = ScanSession::ScanStart;
        driver.m_qScan.FinishedWindow();
    } else if (type == SDK_MSG_ERROR) {
        const int code = static_cast<const SDKMsgErrorC&>(*message).m_nCode;
        const bool morePagesFollow = code == PixError::BatchSeparation;
        driver.ResetWindowSelection();
        SDKDebugPrint(AppLog, "PutData got %sSDK_MSG_ERROR = %d", wasHeld ? "deferred " : "", code);
        driver.m_ScanState = morePagesFollow ? ScanSession::ScanStart : ScanSession::ScanIdle;
        if (morePagesFollow) driver.m_qScan.FinishedWindow();
        EndPage(driver, code);
    } else if (type == SDK_MSG_BARDATAREADY) {
        SDKDebugPrint(AppLog, "PutData got SDK_MSG_BARDATAREADY");
        if (const int answer = driver.SendNext(PixDrv::BarDataReady, 0, 0); answer < 0) ThrowError(answer);
    } else {
        SDKDebugPrint(AppLog, "BAD: PutData got bad message");
        driver.m_ScanState = ScanSession::ScanIdle;
        EndPage(driver, PixError::Software);
    }
}

void LogDropped(const SDKMsgC& message) {
    switch (const int type = message.GetMsgType()) {
    case SDK_MSG_ERROR:
        return SDKDebugPrint(AppLog, "ScanAheadClearInternal got SDK_MSG_ERROR(%d)",
                             static_cast<const SDKMsgErrorC&>(message).m_nCode);
    case SDK_MSG_SCAN_DONE: return SDKDebugPrint(AppLog, "ScanAheadClearInternal got SDK_MSG_SCAN_DONE");
    case SDK_MSG_WINDOW_DONE: return SDKDebugPrint(AppLog, "ScanAheadClearInternal got SDK_MSG_WINDOW_DONE");
    default: return SDKDebugPrint(AppLog, "ScanAheadClearInternal got message=%d", type);
    }
}
} // namespace

// Null: the host has been called, and there may be news.
MsgPtr SDKDriverBaseC::WaitForMessage() {
    const unsigned step = m_ScanState.CountSteps();
    const auto callHost = [&] { // which may set another callback, or none
        const int answer = m_lpfnYield ? m_lpfnYield() : 0;
        return answer < 0 ? answer : int(m_pHeldMsg || m_ScanState.CountSteps() != step);
    };
    try {
        const SDKQueueC::Yield yield = m_lpfnYield ? SDKQueueC::Yield(std::ref(callHost)) : nullptr;
        MsgPtr message = m_pqAppQueue->GetBuffer(SDKQueueC::Forever, yield, AppLog);
        if (message) LogMessage(AppLog, "AppQueue", *message);
        return message;
    } catch (...) {
        if (m_ScanState == ScanData) ScanPageToAppFinish(0);
        ScanAheadClearInternal();
        throw;
    }
}

// The host is called while its thread waits, and while the next module is told of a setting. If it goes on meanwhile,
// with messages of its own, nothing is left here for the one that waited.
MsgPtr SDKDriverBaseC::ReadAppQueue(bool passOn) {
    const unsigned step = m_ScanState.CountSteps();
    while (m_ScanState.CountSteps() == step) {
        MsgPtr message = m_pHeldMsg ? std::move(m_pHeldMsg) : WaitForMessage();
        if (!message) continue;
        if (!IsTagMessage(*message)) return message;
        ApplyTagMessage(std::move(message), passOn);
    }
    if (m_pqAppQueue->IsClosed()) ThrowError(PixError::Cancelled);
    return nullptr;
}

void SDKDriverBaseC::Forward() {
    SDKDebugPrint(AppLog, "Foward\n");
    if (m_ScanState != ScanTags) {
        SDKDebugPrint(AppLog, "BAD: Forward got called when ScanState (%d) != ScanTags", ScanState(m_ScanState));
        ThrowError(PixError::Software);
    }
    while (MsgPtr message = ReadAppQueue()) {
        const int type = message->GetMsgType();
        if (type == SDK_MSG_WINDOW_DONE) {
            SDKDebugPrint(AppLog, "Forward got SDK_MSG_WINDOW_DONE");
            m_ScanState = ScanStart;
            m_qScan.FinishedWindow();
        } else if (type == SDK_MSG_DATA || type == SDK_MSG_ERROR) {
            if (type == SDK_MSG_ERROR) ResetWindowSelection();
            SDKDebugPrint(AppLog, "Forward got %s", type == SDK_MSG_DATA ? "SDK_MSG_DATA" : "SDK_MSG_ERROR");
            m_ScanState = ScanData;
            m_pHeldMsg = std::move(message);
            return;
        } else {
            SDKDebugPrint(AppLog, "BAD: Forward got unknown message %d", type);
            m_ScanState = ScanIdle;
            ThrowError(PixError::Software);
        }
    }
}

int SDKDriverBaseC::PutData(Bytes buffer) {
    SDKDebugPrint(AppLog, "PutData\n");
    if (m_ScanState == ScanTags) Forward();
    if (m_ScanState == ScanStart) {
        SDKDebugPrint(AppLog, "PutData returning PIX_ERR_ENDZONE");
        EndPage(*this, PixError::EndOfZone);
    }
    if (m_ScanState != ScanData) {
        SDKDebugPrint(AppLog, "BAD: PutData called when ScanState != ScanData");
        EndPage(*this, PixError::Software);
    }
    if (buffer.empty()) return 0;

    size_t written = 0;
    for (const unsigned page = m_ScanState.CountSteps(); written < buffer.size() && m_ScanState.CountSteps() == page;) {
        const bool wasHeld = m_pHeldMsg != nullptr;
        MsgPtr message = ReadAppQueue();
        if (!message) break;
        if (message->GetMsgType() != SDK_MSG_DATA) {
            TakeMessage(*this, std::move(message), wasHeld);
            continue;
        }
        auto& data = static_cast<SDKMsgDataC&>(*message);
        if (!wasHeld) SDKDebugPrint(AppLog, "PutData got SDK_MSG_DATA with %zu bytes\n", data.GetSize());
        const size_t count = std::min(data.GetSize(), buffer.size() - written);
        std::copy_n(data.GetData().data(), count, buffer.data() + written);
        written += count;
        data.Skip(count);
        if (data.GetSize() > 0) m_pHeldMsg = std::move(message);
    }
    if (written == 0) {
        SDKDebugPrint(AppLog, "PutData got no data, will throw PIX_ERR_ENDZONE");
        EndPage(*this, PixError::EndOfZone);
    }
    const int answer = SendNext(PixDrv::Data, static_cast<int>(written), reinterpret_cast<intptr_t>(buffer.data()));
    if (answer < 0) {
        SDKDebugPrint(AppLog, "PutData ScanDrvSend got error %d from pipe", answer);
        ScanPageToAppFinish(answer);
        return answer;
    }
    SDKDebugPrint(AppLog, "PutData returning %zu bytes", written);
    return static_cast<int>(written);
}

void SDKDriverBaseC::LookForEndOfWindow() {
    while (m_ScanState == ScanData && !m_pHeldMsg) {
        MsgPtr message = m_pqAppQueue->GetBuffer(SDKQueueC::Forever, nullptr, AppLog);
        const int type = message->GetMsgType();
        if (IsTagMessage(*message))
            ApplyTagMessage(std::move(message), true);
        else if (type == SDK_MSG_DATA || type == SDK_MSG_ERROR)
            m_pHeldMsg = std::move(message);
        else
            TakeMessage(*this, std::move(message), false);
    }
}

void SDKDriverBaseC::SetScanCancel() {
    SDKDebugPrint(AppLog, "SetScanCancel called");
    m_bScanCancel = true;
}
void SDKDriverBaseC::SetScanStop() {
    SDKDebugPrint(AppLog, "SetScanStop called with current state == %d", ScanState(m_ScanState));
    m_bScanStop = true;
}

int SDKDriverBaseC::ScanAheadClear() {
    const unsigned before = m_dwPagesDiscarded;
    SDKDebugPrint(AppLog, "ScanAheadClear returning %u", before);
    ScanAheadClearInternal();
    return static_cast<int>(before);
}

void SDKDriverBaseC::ScanAheadClearInternal() {
    SDKDebugPrint(AppLog, "Called ScanAheadClearInternal");
    m_dwPagesDiscarded = 0;
    const bool isOpen = m_ScanState != ScanIdle;
    if (isOpen) {
        SetScanCancel();
        MsgPtr message = std::move(m_pHeldMsg); // may be the last one
        while (!message || !EndsScan(*message)) {
            if (message && message->GetMsgType() == SDK_MSG_WINDOW_DONE) {
                m_qScan.FinishedWindow();
                ++m_dwPagesDiscarded;
            }
            try {
                message = m_pqAppQueue->GetBuffer(SDKQueueC::Forever, nullptr, AppLog);
                LogMessage(AppLog, "AppQueue", *message);
                LogDropped(*message);
            } catch (...) {
                break; // nothing more comes, or Join ends it
            }
        }
        m_ScanState = ScanIdle;
    }
    Join();
    if (isOpen) ResetWindowSelection(); // last: it may fail
}

void SDKDriverBaseC::ResetWindowSelection() {
    if (m_pWindowTag && m_pWindowTag->GetTagId() == TagId::Window) m_pWindowTag->SetLong(0, 0);
}
void SDKDriverBaseC::ResetScanArea() {
    for (SDKTagBaseC* tag : {m_pXPositionInchTag, m_pYPositionInchTag, m_pImageWidthInchTag, m_pImageLengthInchTag})
        if (tag) tag->SetDefault();
}
