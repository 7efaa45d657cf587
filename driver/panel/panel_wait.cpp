// A scan that has run out of paper waits for its operator, on the screen and at the scanner
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/controls/window_helpers.h"

bool IsScanGivenUp(Driver& driver) { return driver.m_bEnding || driver.m_qScan.IsClosed(); }

int PanelPollProc(Driver& driver) {
    if (IsScanGivenUp(driver)) return PanelStop;
    const auto yield =
        driver.m_bWaitingOnPanel ? nullptr : driver.TwainYieldProc.AddressOf<int (*)()>(driver.TwainYieldProc);
    return yield && yield() != 0 ? PanelStop : driver.PollPaperFeed();
}

namespace {
constexpr int StartOrStop = PanelStart | PanelStop;

bool IsWaitOver(Driver& driver) {
    return driver.m_bScanCancel || driver.m_bScanStop || driver.m_Keys.IsStopPressed() || IsScanGivenUp(driver);
}

// Without a scanner, the keyboard has its keys.
int SimulatedKeys() {
    if (GetAsyncKeyState(VK_SHIFT) < 0) return PanelStop;
    return GetAsyncKeyState(VK_CONTROL) < 0 ? PanelStart : 0;
}

// A key of the scanner that is down when the wait begins counts only after it was seen up. The scanner is not asked
// once the wait is stopped: it might take a sheet in, which would then leave unscanned. 0: the host ends this scan.
int AwaitButtons(Driver& driver, int interval) {
    bool keysCount = driver.Feeder & FeederBit::FeederFirst;
    for (;; Sleep(interval)) {
        int buttons = driver.m_pKorPanel->GetButtons();
        if (IsWaitOver(driver)) buttons |= PanelStop;
        if (buttons & PanelStop) return buttons & ~PanelStart;
        if (driver.m_bEndsScanAhead) return 0;
        const int keys = PanelPollProc(driver);
        keysCount = keysCount || !(keys & StartOrStop);
        if (keysCount) buttons |= keys;
        if (driver.m_Device.IsNoDevice()) buttons |= SimulatedKeys();
        if (buttons & StartOrStop) return buttons;
    }
}

int WaitPanel(Driver& driver, int interval) {
    KorPanelC& panel = *driver.m_pKorPanel;
    if (!(driver.m_dwPanelFlags & PanelFlag::NoWindow) && !panel.GetWindowHandle()) return PanelStop;
    const ScopedValue waiting(driver.m_bWaitingOnPanel, true);
    driver.m_bFirstPanelPoll = true;
    driver.m_dwPaperSeenTick.reset();
    panel.SetState(PanelPhase::WaitsForStart, true);
    const int buttons = AwaitButtons(driver, interval) & (StartOrStop | PanelSeparation);
    if (!(buttons & PanelStart)) return buttons;
    if (!(driver.m_dwPanelFlags & PanelFlag::NoSettings)) {
        panel.ReceiveAll();
        PutSettingToNextPage(driver);
    }
    panel.SetState(PanelPhase::Prescanned, true);
    return buttons;
}

void BringUpPanel(Driver& driver) {
    if (driver.m_bNoPanelChoice) return; // the operator stands at the scanner
    if (driver.PanelMode != 0) driver.ShowScanPanel(SW_SHOWNA, false);
    if (const HWND window = driver.m_pKorPanel->GetWindowHandle()) SetForegroundDialog(window);
}
} // namespace

int SDK_DRIVERC::WaitOnPanel(int interval) {
    if (!m_pKorPanel) return PanelStop;
    if (IsWaitOver(*this)) return PanelStop;
    BringUpPanel(*this);
    SaveEndorserCounters(); // the scanner may be switched off and on during a long wait
    const int buttons = WaitPanel(*this, interval);
    LoadEndorserCounters();
    return buttons;
}
