// The operator panel, on the scanner and on the screen
#pragma once
#include "driver/panel/kor_panel.h"
#include "driver/scsi/panel_records.h"
#include <atomic>
#include <memory>
#include <string>

struct PanelState {
    std::unique_ptr<KorPanelC> m_pKorPanel;
    KorPanelLog m_PanelLog;
    std::atomic<bool> m_bStartKeyPressed = false;
    std::atomic<bool> m_bScanStopRequest = false;
    std::atomic<bool> m_bStopKeyPending = false;
    std::atomic<bool> m_bPanelStopPending = false;
    std::atomic<bool> m_bPanelSettingsPending = false;
    std::atomic<bool> m_bInPanelPrescan = false;
    PanelReadCache m_PanelRead;
    std::atomic<bool> m_bReadingPanel = false;
    bool m_bWaitingOnPanel = false;
    std::string m_szPrescanFile;
};
