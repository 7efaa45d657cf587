// Stack, page and zone: what the host opens inside the driver, with the next module of its pipe at each level
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"

namespace {
constexpr int ToStart = PixDrv::StartPage - PixDrv::NewPage; // the same on every level
constexpr int Zone = 3;                                      // the innermost level
} // namespace

int SDKDriverBaseC::SendNext(int message, intptr_t parameter1, intptr_t parameter2) {
    const ModuleRecord& next = m_aNextModule[m_nLevel];
    return next.entry ? next.entry(next.instance, message, parameter1, parameter2) : 0;
}

void SDKDriverBaseC::SetNext(const ModuleRecord* next) {
    SDKDebugPrint(MessageLog, "SetNext\n");
    ModuleRecord& current = m_aNextModule[m_nLevel];
    if (next)
        current = *next;
    else
        current.entry = nullptr, current.instance = nullptr;
}
ModuleRecord SDKDriverBaseC::GetNext() const {
    SDKDebugPrint(MessageLog, "GetNext\n");
    return m_aNextModule[m_nLevel];
}

// The level rises only with a next module, which fills in its record for it.
int SDKDriverBaseC::NewLevel(InstanceRecord& record, int message, intptr_t parameter1, ModuleRecord& out) {
    if (m_nLevel == Zone) ThrowError(PixError::Software);
    const int inner = m_nLevel + 1; // whoever is called from here may open and close levels itself
    out = record.module;
    int result = out.entry ? out.entry(out.instance, message + ToStart, 0, 0) : 0;
    if (result < 0 || !m_aNextModule[m_nLevel].instance) return result;
    if (m_nLevel >= inner) ThrowError(PixError::Software);
    result = SendNext(message, parameter1, reinterpret_cast<intptr_t>(&m_aNextModule[inner]));
    if (result >= 0) m_nLevel = inner;
    return result;
}

// Reads to the end of the scan, or to the next page that was scanned ahead: the next stack has it.
static void FinishStack(SDKDriverBaseC& driver) {
    SDKDebugPrint(AppLog, "ESTACK called\n");
    while (driver.m_ScanState != ScanSession::ScanIdle) {
        MsgPtr message = driver.ReadAppQueue(false);
        if (!message) return;
        switch (message->GetMsgType()) {
        case SDK_MSG_ERROR: {
            const int code = static_cast<const SDKMsgErrorC&>(*message).m_nCode;
            SDKDebugPrint(AppLog, "ESTACK got error %d; throwing\n", code);
            if (code != PixError::BatchSeparation) driver.m_ScanState = ScanSession::ScanIdle;
            driver.ResetWindowSelection();
            ThrowError(code);
        }
        case SDK_MSG_SCAN_DONE:
            SDKDebugPrint(AppLog, "EStack got SDK_MSG_SCAN_DONE; cleaning up");
            driver.m_ScanState = ScanSession::ScanIdle;
            driver.ResetWindowSelection();
            break;
        case SDK_MSG_NEXTPAGE:
            SDKDebugPrint(AppLog, "ESTACK got SDK_MSG_NEXTPAGE; returning\n");
            driver.m_ScanState = ScanSession::ScanStart;
            return;
        case SDK_MSG_WINDOW_START: driver.m_pHeldMsg = std::move(message); return;
        default: driver.ScanAheadClearInternal(); ThrowError(PixError::Software);
        }
    }
}

int SDKDriverBaseC::EndLevel(InstanceRecord&, int message, intptr_t parameter1, intptr_t parameter2) {
    try {
        LookForEndOfWindow();
    } catch (...) { // the scan is over, or ends below
    }
    if (m_ScanState == ScanTags || m_ScanState == ScanData) {
        SDKDebugPrint(AppLog, "End Stack/Page/Zone called prematurely; cancelling scan\n");
        ScanAheadClearInternal();
        GiveUpSheets();
    }
    const int level = m_nLevel; // the next module may close it itself
    if (m_aNextModule[level].instance) SendNext(message, parameter1, parameter2);
    if (level > 0) {
        m_aNextModule[level].instance = nullptr;
        m_nLevel = std::min(m_nLevel, level - 1);
    }
    if (message == PixDrv::EndStack) FinishStack(*this);
    return 0;
}

int SDKDriverBaseC::NewData(InstanceRecord& record, int message, intptr_t parameter1, intptr_t parameter2) {
    SDKDebugPrint(AppLog, "NewData\n");
    const int answer = SendNext(message, parameter1, parameter2);
    return answer > 0 ? HandleMessage(&record, PixDrv::WantData, parameter1, parameter2) : answer;
}
