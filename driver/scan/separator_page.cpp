// The first data step of a page: whether a new job begins here, and the page that tells the host so
#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/queue_traffic.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/session/batch_separation.h"

namespace {
struct Separation {
    int mode = JobSep::Off;
    bool callsHandler = false; // the framework acts on it
    bool endsPage = false;
};

// A patch code found on the sheet. The page after a separator is looked at no more: it is the same sheet's other side,
// or the first of the new job.
Separation SeparationByPatchCode(Driver& d) {
    if (d.m_bReSamplingNotErase) {
        d.m_bReSamplingNotErase = d.m_bSeparatorDetected = false;
        return {};
    }
    const PatchResult patch = std::exchange(d.m_PatchResult, {});
    if (!patch.bBatchSep) return {};
    Separation separation{patch.lSepKind};
    if (StartsJobItself(patch.lCode)) {
        d.m_bReSamplingNotErase = separation.endsPage = true;
    } else {
        separation.callsHandler = patch.lSepKind == JobSep::NoStopNoEject;
        separation.endsPage = patch.lSepKind == JobSep::NoStopEject;
        if (separation.endsPage) d.m_bSeparatorBothSides = d.m_bBothSides;
    }
    return separation;
}

// A TWAIN host knows no separators: for it the page ends, and the scan goes on behind it.
void GoOnBehindSeparator(Driver& d) {
    if (d.Window != d.WindowCountFront) return;
    if (!d.m_bScanAheadActive) {
        d.m_bContinueBatch = false;
    } else if (d.m_bDuplexScanType) {
        d.m_bFront = false;
        d.Window = -d.WindowCountBack;
        if (d.m_iNumberOfPages > 1) --d.m_iNumberOfPages; // the scanner counts the whole sheet against the limit
    }
}
} // namespace

void SDK_DRIVERC::PatchCodeBatchPartitionProc() {
    Separation separation;
    if (PatchcodeEnable == 1 && m_lDetectJobSepMode != 0) separation = SeparationByPatchCode(*this);
    if (!separation.callsHandler && !separation.endsPage) {
        m_bReSamplingNotErase = m_bBatchSepRequested;
        if (m_bBatchSepRequested)
            separation = {JobSep::NoStopEject, true, true};
        else
            m_bSeparatorDetected = false;
    }
    if (separation.mode == JobSep::Off) return;

    const bool endsQuietly = separation.endsPage && IsTwainHost();
    if (endsQuietly) GoOnBehindSeparator(*this);
    if (JobSep::DropsSheet(separation.mode)) {
        WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_JOBSEPDETECTED");
        PutTags(*this, {{TagId::ProcessThisPage, 0}, {TagId::JobSepDetected, 1}});
        BatchSeparationByCaseColorMode(*this, 0);
    }
    WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_DETECTJOBSEP");
    if (!m_HostsDetectJobSep) m_HostsDetectJobSep = int(DetectJobSep);
    DetectJobSep = separation.mode;
    PutTags(*this, {{TagId::DetectJobSep, separation.mode}});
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
    if (m_bBatchSepRequested && JobSep::DropsSheet(DetectJobSep)) BatchSeparationByCaseColorMode(*this, 0);
}
