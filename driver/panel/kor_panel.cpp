#include "driver/panel/kor_panel.h"
#include "driver/panel/help.h"
#include "driver/panel/panel_events.h"
#include "driver/panel/panel_library.h"
#include "driver/panel/panel_list.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include <cstring>

KorPanelC::KorPanelC(SDK_DRIVERC& driver, std::string name)
    : m_Driver(driver), m_szTemplate(std::move(name)), m_pLibrary(std::make_unique<PanelLibrary>()),
      m_szHelpFile(FindHelpFile(m_szTemplate)) {
    KorPanelList::Add(*this);
}

KorPanelC::~KorPanelC() {
    KorPanelList::Remove(*this);
    m_pLibrary->DeleteScannerInfo(&m_Driver);
    DestroyPanel();
}

std::string KorPanelC::GetVersion() const {
    char version[256] = "";
    return m_pLibrary->GetVersionA(version, int{sizeof version})
               ? std::string(version, strnlen(version, sizeof version))
               : "";
}

// ---- The window ----

void KorPanelC::SendScannerInfo() {
    if (!m_pLibrary->SetScannerInfoW) return;
    PanelScannerInfo info{.driver = &m_Driver,
                          .model = m_Driver.m_nModelStringId,
                          .textProc = PanelTextProc,
                          .commandProc = PanelCommandProc,
                          .adapter = m_Scanner.adapter,
                          .target = m_Scanner.target,
                          .unit = m_Scanner.unit,
                          .isSimulated = m_Driver.m_Device.IsNoDevice(),
                          .isSti = m_Scanner.isSti};
    MultiByteToWideChar(CP_ACP, 0, m_szTemplate.c_str(), -1, info.name, MAX_PATH - 1);
    m_pLibrary->SetScannerInfoW(&info);
}

void KorPanelC::CreatePanel(const std::string& name, PanelPhase phase) {
    if (!m_Driver.m_bDeviceInitialized || !DestroyPanel()) return;
    {
        const ScopedValue creating(m_bCreating, true);
        m_hPanel = m_pLibrary->CreatePanelExA ? m_pLibrary->CreatePanelExA(name.c_str(), m_Driver.m_dwPanelFlags)
                                              : m_pLibrary->CreatePanelA(name.c_str());
    }
    if (!m_hPanel) return;
    if (phase != PanelPhase::None) SetState(phase, false);
    _SendSettings(TagId::All, PanelField::All | PanelField::FirstTime);
}

bool KorPanelC::DestroyPanel() {
    const HANDLE panel = m_hPanel;
    if (panel && !m_pLibrary->DestroyPanel(panel)) return false;
    m_hPanel = nullptr;
    return true;
}

HWND KorPanelC::GetWindowHandle() const { return m_pLibrary->GetWindowHandle(korpanel::MainWindow); }

int KorPanelC::Show(int command) {
    const HWND window = GetWindowHandle();
    return window ? m_pLibrary->ShowPanel(window, command) : 0;
}

// ---- Its state ----

// The panel comes to the front when its buttons change; the user goes on typing in the window that had the keys.
bool KorPanelC::SetState(PanelPhase phase, bool resend) {
    const HWND window = GetWindowHandle(), foreground = GetForegroundWindow();
    if (!window) return false;
    const bool hasChanged = m_pLibrary->SetPanelState(window, phase);
    if (hasChanged && resend) _SendSettings(TagId::All, PanelField::All);
    SetForegroundWindow(foreground);
    return hasChanged;
}

int KorPanelC::GetState() const {
    const HWND window = GetWindowHandle();
    return window ? m_pLibrary->GetPanelState(window, korpanel::State) : 0;
}
PanelPhase KorPanelC::GetPhase() const { return PanelPhase(GetState() & korpanel::PhaseBits); }
int KorPanelC::GetButtons() const {
    const HWND window = GetWindowHandle();
    return window ? m_pLibrary->GetPanelState(window, korpanel::Buttons) : 0;
}

void KorPanelC::SetBatchSep(int value) { m_pLibrary->Notify(PanelNotice::Separation, value); }
void KorPanelC::SetPaperWait(bool maySeparate) { m_pLibrary->Notify(PanelNotice::PaperWait, maySeparate); }
void KorPanelC::SetPanelMode(int mode) { m_pLibrary->Notify(PanelNotice::Mode, mode); }

// The viewer takes the panel's place on the screen.
int KorPanelC::Prescan(PrescanProc* callback) {
    const HWND window = GetWindowHandle();
    if (!window || !m_pLibrary->PrescanA) return PixError::Parameter;
    const bool wasVisible = IsWindowVisible(window);
    Show(SW_HIDE);
    SendScannerInfo(); // the panel may be that of another driver
    const int result = m_pLibrary->PrescanA(window, callback);
    SetState(PanelPhase::Prescanned, true);
    if (wasVisible) Show(SW_SHOWNORMAL);
    return result;
}
