#include "sdklib/session/batch_separation.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/tag_ids.h"

namespace {
struct SeparatorMode {
    const char* name;
    bool stops;  // the host sees an empty feeder after the sheet
    bool ejects; // the sheet gives no image
    bool scans;  // the sheet's image ends here
};
constexpr SeparatorMode Modes[] = {
    {"NOSTOP_NOEJECT", false, false, false}, {"NOSTOP_EJECT", false, true, false},
    {"STOP_NOEJECT", true, false, false},    {"STOP_EJECT", true, true, false},
    {"NOSTOP_EJTSCAN", false, false, true},  {"STOP_EJTSCAN", true, false, true},
};
static_assert(std::size(Modes) == JobSep::StopEjectScan);

enum ScanEvent : int { NoEvent = 1, Separator, EmptyAfterSheet, EmptyNow };
} // namespace

void SDKDriverBaseC::HandleBatchSep() {
    if (m_nDetectJobSep <= JobSep::Off || m_nDetectJobSep > JobSep::StopEjectScan) return;
    const SeparatorMode& mode = Modes[m_nDetectJobSep - 1];
    SDKDebugPrint(ScanLog, "HandleBatchSep got TAG_DETECTJOBSEP_%s\n", mode.name);
    // A sheet that stays in the batch announces the separation with the next one.
    SDKQueueC& queue = mode.ejects || mode.scans ? static_cast<SDKQueueC&>(m_qScan) : m_qNextPage;
    queue.PutBuffer(std::make_unique<SDKMsgTagLongC>(TagId::JobSepDetected, 1));
    if (mode.ejects) m_bEjectSeparator = true;
    if (mode.stops) m_bSimulateNopage = true;
    if (!mode.scans) return;
    if (mode.stops) m_bContinueBatch = false;
    ThrowError(PixError::BatchSeparation);
}

// ---- Nothing calls these ----

void SDKDriverBaseC::QueueBatchSeparation() {
    if (m_iNumberOfPages == (TagGetLongNE(TagId::ScanType, 0, 0) == ScanType::BothSides ? 2 : 1)) return;
    m_qScan.PutBuffer(std::make_unique<SDKMsgWindowStartC>());
    m_qScan.PutBuffer(std::make_unique<SDKMsgTagLongC>(TagId::JobSepDetected, 1));
    m_qScan.PutBuffer(std::make_unique<SDKMsgErrorC>(PixError::BatchSeparation));
    m_qScan.PutBuffer(std::make_unique<SDKMsgNextPageC>());
}

int SDKDriverBaseC::SimulateScanEvent() {
    const int event = TagGetLongNE(TagId::ScanEvent, 0, NoEvent);
    if (event == Separator) {
        m_bContinuePage = false;
        m_bEjectSeparator = m_bSimulateBatchSep = true;
    } else if (event == EmptyAfterSheet) {
        m_bSimulateNopage = true;
    } else if (event == EmptyNow) {
        while (MsgPtr message = m_qNextPage.GetBuffer(SDKQueueC::AtOnce)) m_qScan.PutBuffer(std::move(message));
        ThrowError(PixError::NoPage);
    }
    return event;
}
