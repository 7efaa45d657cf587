// The operator panel, on the scanner and on the screen
#pragma once
#include "driver/panel/kor_panel.h"
#include "driver/panel/operator_keys.h"
#include "driver/panel/panel_log.h"
#include "driver/scsi/panel_records.h"
#include <atomic>
#include <memory>
#include <optional>

class PanelPrescan;

// Shared by the host's thread, the scan thread and the panel's, but for the last group. The host's thread makes and
// ends the two objects.
struct PanelState {
    std::unique_ptr<KorPanelC> m_pKorPanel;
    KorPanelLog m_PanelLog;
    OperatorKeys m_Keys;
    std::atomic<bool> m_bPanelSettingsPending = false; // the operator's changes wait for the next ScanReadPanel
    std::atomic<bool> m_bInPanelPrescan = false;       // the viewer is open
    PanelReadCache m_PanelRead;                        // ScanReadPanel writes it, under m_csReadPanel
    std::atomic<bool> m_bReadingPanel = false;         // one thread asks the scanner, the others take the last answer
    std::atomic<bool> m_bPanelWasVisible = false;      // when it was last destroyed

    // Of the thread that scans
    bool m_bWaitingOnPanel = false;         // for the start key
    bool m_bFirstPanelPoll = false;         // the scanner's keys were not seen up since the wait began
    std::optional<DWORD> m_dwPaperSeenTick; // since then paper has lain in the feeder
    PanelPrescan* m_pPrescan = nullptr;     // the one that runs
    bool m_bPrescannedFront = false;        // the side that bPreScanDoneYes speaks of
};
