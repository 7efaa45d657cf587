// What is known of the sheet in the scanner, and whether a new job begins with it
#include "driver/scan/scanner_state.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"

void CScannerSeparation::SetNone() {
    WriteDriverLog("m_ScannerSeparation.SetNone");
    m_Point = None;
}
void CScannerSeparation::SetNextPage() {
    WriteDriverLog("m_ScannerSeparation.SetNextPage");
    m_Point = NextPage;
}
void CScannerSeparation::SetThisPage() {
    WriteDriverLog("m_ScannerSeparation.SetThisPage");
    m_Point = ThisPage;
}

void SDK_DRIVERC::AllReset(unsigned set, unsigned clear) {
    if (clear == AllScannerFlags) WriteDriverLog("****AllReset State****");
    m_ScannerState.Change(set, clear);
    if (!(clear & bScan)) return;
    m_bPageFed = false;
    m_MultiScanState.FrontWindows = m_MultiScanState.BackWindows = {};
}

namespace {
constexpr int EjectsSheet = 2; // the separator gives no image

void PutLong(SDK_DRIVERC& driver, int id, int value) {
    driver.PutBuffer(driver.m_qScan, std::make_unique<SDKMsgTagLongC>(id, value));
}

struct Separation {
    int mode = 0;              // as DetectJobSep counts them; 0: none
    bool callsHandler = false; // the framework acts on it
    bool endsPage = false;
};

// A patch code found on the sheet. The page after a separator is looked at no more: it is the same sheet's other side,
// or the first of the new job.
Separation SeparationByPatchCode(SDK_DRIVERC& driver) {
    if (driver.m_bReSamplingNotErase) {
        driver.m_bReSamplingNotErase = driver.m_bSeparatorDetected = false;
        return {};
    }
    const PatchResult patch = std::exchange(driver.m_PatchResult, {});
    if (!patch.bBatchSep) return {};
    Separation separation{patch.lSepKind};
    switch (patch.lCode) {
    case PATCH_I:
    case PATCH_II:
    case PATCH_III: driver.m_bReSamplingNotErase = separation.endsPage = true; break;
    case PATCH_TRANSFER:
    case PATCH_IV:
    case PATCH_VI:
        separation.callsHandler = patch.lSepKind == 1;
        separation.endsPage = patch.lSepKind == EjectsSheet;
        if (separation.endsPage) driver.m_bSeparatorBothSides = driver.m_bBothSides;
        break;
    default: break;
    }
    return separation;
}

// A TWAIN host knows no separators: for it the page ends, and the scan goes on behind it.
void GoOnBehindSeparator(SDK_DRIVERC& driver) {
    const bool isLastOfFront = driver.Window == driver.WindowCountFront;
    if (!isLastOfFront) return;
    if (!driver.m_bScanAheadActive) {
        driver.m_bContinueBatch = false;
    } else if (driver.m_bDuplexScanType) {
        driver.m_bFront = false;
        driver.Window = -driver.WindowCountBack;
    }
}
} // namespace

void SDK_DRIVERC::PatchCodeBatchPartitionProc() {
    Separation separation;
    if (PatchcodeEnable == 1 && m_lDetectJobSepMode != 0) separation = SeparationByPatchCode(*this);
    if (!separation.callsHandler && !separation.endsPage) {
        m_bReSamplingNotErase = m_bBatchSepRequested;
        if (m_bBatchSepRequested)
            separation = {EjectsSheet, true, true};
        else
            m_bSeparatorDetected = false;
    }
    if (separation.mode == 0) return;

    const bool endsQuietly = separation.endsPage && IsTwainHost();
    if (endsQuietly) GoOnBehindSeparator(*this);
    if (separation.mode == EjectsSheet || separation.mode >= 4) {
        WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_JOBSEPDETECTED");
        PutLong(*this, TagId::ProcessThisPage, 0);
        PutLong(*this, JobSepDetected.GetTagId(), 1);
        BatchSeparationByCaseColorMode(0);
    }
    WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_DETECTJOBSEP");
    DetectJobSep = separation.mode;
    PutLong(*this, DetectJobSep.GetTagId(), separation.mode);
    const bool isLastWindow = m_nWindow == WindowCountFront;
    if (isLastWindow) m_PatchResult = {};
    if (separation.callsHandler) {
        if (isLastWindow) m_bDeferredBatchSep = false;
        WriteDriverLog("PatchCodeBatchPartitionProc: call HandleBatchSep");
        SDKDriverBaseC::HandleBatchSep();
    }
    if (endsQuietly) {
        WriteDriverLog("PatchCodeBatchPartitionProc: throw PIX_ERR_ENDZONE");
        ThrowError(PixError::EndOfZone);
    }
    if (separation.endsPage) {
        WriteDriverLog("PatchCodeBatchPartitionProc: throw PIX_ERR_BATCHSEP");
        ThrowError(PixError::BatchSeparation);
    }
}

void SDK_DRIVERC::ProcessPendingBatchSep() {
    if (std::exchange(m_bDeferredBatchSep, false)) SDKDriverBaseC::HandleBatchSep();
    const int mode = DetectJobSep;
    if (m_bBatchSepRequested && (mode == EjectsSheet || mode >= 4)) BatchSeparationByCaseColorMode(0);
}
