// The first data step of a page: whether a new job begins here, and the page that tells the host so
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/queue_traffic.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/session/batch_separation.h"

namespace {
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
    const bool isAsked = m_NewJob.IsSeparator();
    const int mode = isAsked ? int(JobSep::NoStopEject) : m_Patch.Tell();
    if (mode == JobSep::Off) return;

    const bool endsPage = mode == JobSep::NoStopEject, endsQuietly = endsPage && IsTwainHost();
    if (endsQuietly) GoOnBehindSeparator(*this);
    if (JobSep::DropsSheet(mode)) {
        WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_JOBSEPDETECTED");
        PutTags(*this, {{TagId::ProcessThisPage, 0}, {TagId::JobSepDetected, 1}});
        BatchSeparationByCaseColorMode(*this, 0);
    }
    WriteDriverLog("PatchCodeBatchPartitionProc: put TAG_DETECTJOBSEP");
    PutTags(*this, {{TagId::DetectJobSep, mode}});
    m_bOwnJobSepTold = true;
    if (isAsked || mode == JobSep::NoStopNoEject) {
        WriteDriverLog("PatchCodeBatchPartitionProc: call HandleBatchSep");
        HandleBatchSep();
    }
    if (endsQuietly) {
        WriteDriverLog("PatchCodeBatchPartitionProc: throw PIX_ERR_ENDZONE");
        ThrowError(PixError::EndOfZone);
    }
    if (endsPage) {
        WriteDriverLog("PatchCodeBatchPartitionProc: throw PIX_ERR_BATCHSEP");
        ThrowError(PixError::BatchSeparation);
    }
}
