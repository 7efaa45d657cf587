// What the scan has produced goes to the host: the tags of a window, then its bytes
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/pix_messages.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>

namespace {
int ErrorCode(const SDKMsgC& message) { return static_cast<const SDKMsgErrorC&>(message).m_nCode; }
} // namespace

MsgPtr SDKDriverBaseC::ReadAppQueue() {
    if (m_pHeldMsg) return std::move(m_pHeldMsg);
    try {
        MsgPtr message = m_pqAppQueue->GetBuffer(SDKQueueC::Forever, m_lpfnYield, AppLog);
        LogMessage(AppLog, "AppQueue", *message);
        return message;
    } catch (...) {
        if (m_ScanState == ScanData) ScanPageToAppFinish(0);
        ScanAheadClearInternal();
        throw;
    }
}

void SDKDriverBaseC::Forward() {
    SDKDebugPrint(AppLog, "Foward\n");
    if (m_ScanState != ScanTags) {
        SDKDebugPrint(AppLog, "BAD: Forward got called when ScanState (%d) != ScanTags", m_ScanState);
        ThrowError(PixError::Software);
    }
    for (;;) {
        MsgPtr message = ReadAppQueue();
        const int type = message->GetMsgType();
        if (IsTagMessage(*message)) {
            ApplyTagMessage(std::move(message), true);
        } else if (type == SDK_MSG_WINDOW_DONE) {
            SDKDebugPrint(AppLog, "Forward got SDK_MSG_WINDOW_DONE");
            m_ScanState = ScanStart;
            m_qScan.FinishedWindow();
        } else if (type == SDK_MSG_DATA || type == SDK_MSG_ERROR) {
            if (type == SDK_MSG_ERROR) ResetWindowSelection();
            SDKDebugPrint(AppLog, "Forward got %s", type == SDK_MSG_DATA ? "SDK_MSG_DATA" : "SDK_MSG_ERROR");
            m_ScanState = ScanData;
            m_pHeldMsg = std::move(message);
            m_dwHeldOffset = 0;
            return;
        } else {
            SDKDebugPrint(AppLog, "BAD: Forward got unknown message %d", type);
            m_ScanState = ScanIdle;
            ThrowError(PixError::Software);
        }
    }
}

long SDKDriverBaseC::PutData(Bytes buffer) {
    SDKDebugPrint(AppLog, "PutData\n");
    const auto finish = [this](int code) {
        ScanPageToAppFinish(code);
        ThrowError(code);
    };
    if (m_ScanState == ScanTags) Forward();
    if (m_ScanState == ScanStart) {
        SDKDebugPrint(AppLog, "PutData returning PIX_ERR_ENDZONE");
        finish(PixError::EndOfZone);
    }
    if (m_ScanState != ScanData) {
        SDKDebugPrint(AppLog, "BAD: PutData called when ScanState != ScanData");
        finish(PixError::Software);
    }
    if (buffer.empty()) return 0;

    size_t written = 0;
    while (written < buffer.size() && m_ScanState == ScanData) {
        if (!m_pHeldMsg) {
            m_pHeldMsg = ReadAppQueue();
            m_dwHeldOffset = 0;
        }
        const int type = m_pHeldMsg->GetMsgType();
        if (type == SDK_MSG_DATA) {
            const Bytes rest = static_cast<SDKMsgDataC&>(*m_pHeldMsg).GetData().subspan(m_dwHeldOffset);
            const size_t count = std::min(rest.size(), buffer.size() - written);
            std::copy_n(rest.data(), count, buffer.data() + written);
            written += count;
            m_dwHeldOffset += count;
            if (count == rest.size()) m_pHeldMsg.reset();
            continue;
        }
        MsgPtr message = std::move(m_pHeldMsg);
        if (IsTagMessage(*message)) {
            ApplyTagMessage(std::move(message), true);
        } else if (type == SDK_MSG_WINDOW_DONE) {
            SDKDebugPrint(AppLog, "PutData got SDK_MSG_WINDOW_DONE");
            m_ScanState = ScanStart;
            m_qScan.FinishedWindow();
        } else if (type == SDK_MSG_ERROR) {
            const int code = ErrorCode(*message);
            ResetWindowSelection();
            SDKDebugPrint(AppLog, "PutData got SDK_MSG_ERROR = %d", code);
            m_ScanState = code == PixError::BatchSeparation ? ScanStart : ScanIdle; // more pages follow a separator
            if (code == PixError::BatchSeparation) m_qScan.FinishedWindow();
            finish(code);
        } else if (type == SDK_MSG_BARDATAREADY) {
            SDKDebugPrint(AppLog, "PutData got SDK_MSG_BARDATAREADY");
            if (const long answer = SendNext(PixDrv::BarDataReady, 0, 0)) ThrowError(answer);
        } else {
            SDKDebugPrint(AppLog, "BAD: PutData got bad message");
            m_ScanState = ScanIdle;
            finish(PixError::Software);
        }
    }
    if (written == 0) {
        SDKDebugPrint(AppLog, "PutData got no data, will throw PIX_ERR_ENDZONE");
        finish(PixError::EndOfZone);
    }
    const long answer = SendNext(PixDrv::Data, static_cast<long>(written), reinterpret_cast<long>(buffer.data()));
    if (answer < 0) {
        SDKDebugPrint(AppLog, "PutData ScanDrvSend got error %ld from pipe", answer);
        ScanPageToAppFinish(answer);
        return answer;
    }
    SDKDebugPrint(AppLog, "PutData returning %zu bytes", written);
    return static_cast<long>(written);
}

void SDKDriverBaseC::SetScanCancel() {
    SDKDebugPrint(AppLog, "SetScanCancel called");
    m_bScanCancel = true;
}
void SDKDriverBaseC::SetScanStop() {
    SDKDebugPrint(AppLog, "SetScanStop called with current state == %d", m_ScanState);
    m_bScanStop = true;
}

long SDKDriverBaseC::ScanAheadClear() {
    const unsigned long before = m_dwPagesDiscarded;
    SDKDebugPrint(AppLog, "ScanAheadClear returning %lu", before);
    ScanAheadClearInternal();
    return static_cast<long>(before);
}

void SDKDriverBaseC::ScanAheadClearInternal() {
    SDKDebugPrint(AppLog, "Called ScanAheadClearInternal");
    m_dwPagesDiscarded = 0;
    if (m_ScanState != ScanIdle) {
        SetScanCancel();
        MsgPtr message = std::move(m_pHeldMsg); // may be the last one
        while (!message || !EndsScan(*message)) {
            if (message && message->GetMsgType() == SDK_MSG_WINDOW_DONE) {
                m_qScan.FinishedWindow();
                ++m_dwPagesDiscarded;
            }
            try {
                message = m_pqAppQueue->GetBuffer(SDKQueueC::Forever, nullptr, AppLog);
            } catch (...) {
                break; // nothing more comes
            }
            LogMessage(AppLog, "ScanAheadClearInternal", *message);
        }
        ResetWindowSelection();
        m_ScanState = ScanIdle;
    }
    Join();
}

void SDKDriverBaseC::ResetWindowSelection() {
    if (m_pWindowTag && m_pWindowTag->GetTagId() == TagId::Window) m_pWindowTag->SetLong(0, 0);
}
void SDKDriverBaseC::ResetScanArea() {
    for (SDKTagBaseC* tag : {m_pXPositionInchTag, m_pYPositionInchTag, m_pImageWidthInchTag, m_pImageLengthInchTag})
        if (tag) tag->SetDefault();
}
