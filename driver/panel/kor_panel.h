// The operator panel on the screen, which the maker's library draws. Without the library, or without one of its
// functions, each operation does nothing and answers 0 or as noted. Any thread may call them.
#pragma once
#include "KorClassLib/throw_error.h"
#include "platform/makers/korpanel_values.h"
#include "platform/windows.h"
#include "sdklib/tags/journal.h"
#include <atomic>
#include <memory>
#include <string>

class SDK_DRIVERC;
class PanelLibrary;
struct PanelControlInfo;

struct ScannerIdentity {
    unsigned char adapter = 0, target = 0, unit = 0;
    bool isSti = false;
};

class KorPanelC {
public:
    using PrescanProc = int(void* driver, HWND window, int phase, WPARAM w, LPARAM l);

    // driver/panel/kor_panel.cpp
    KorPanelC(SDK_DRIVERC& driver, std::string name); // by this name the library knows the driver
    ~KorPanelC();
    void SetScannerIdentity(const ScannerIdentity& scanner) { m_Scanner = scanner; }
    void SendScannerInfo(); // this thread's next panel or viewer is for this driver
    void CreatePanel(const std::string& name, PanelPhase phase); // None: as the library begins
    bool DestroyPanel();                                         // false: it is still there
    HWND GetWindowHandle() const;
    int Show(int command);
    bool SetState(PanelPhase phase, bool resend); // true: it changed; then the settings are sent again, if asked
    PanelPhase GetPhase() const;
    int GetState() const;        // the whole word that holds the phase
    int GetButtons() const;      // PanelStatus bits
    void SetBatchSep(int value); // 0 lets go of the separation button
    void SetPaperWait(bool maySeparate);
    void SetPanelMode(int mode);
    int Prescan(PrescanProc* callback); // runs the viewer and answers its code; PixError::Parameter without one
    std::string GetVersion() const;
    static const char* GetVersionText() { return "KorPanelC Version DEBUG 0.008"; }
    const std::string& GetHelpFile() const { return m_szHelpFile; }
    const PanelLibrary& GetLibrary() const { return *m_pLibrary; }
    SDK_DRIVERC& GetDriver() const { return m_Driver; }
    bool IsBeingCreated() const { return m_bCreating; }

    // driver/panel/panel_controls.cpp
    int _SendSettings(int tagId, unsigned fields);        // the controls of that setting; 0: all
    int _ReceiveSettings(const PanelControlInfo* change); // throws what the setting's setter throws
    int ReceiveAll();                                     // what the operator has changed since the last time
    // What the operator has changed, and nobody else since, can be taken back: all, or what came behind a picture.
    void KeepSettings(); // when the viewer opens
    void KeepPicture();
    void TakeBackSettings();
    void TakeBackSincePicture();
    int GetChangesMark() const { return m_nSincePicture; } // in the journal; under m_csPanelSettings

    // driver/panel/panel_list.cpp. The panel's callbacks are refused at first.
    void UnlockNotificationMessage();
    void LockNotificationMessage(); // waits for those that run

private:
    SDK_DRIVERC& m_Driver;
    const std::string m_szTemplate;
    const std::unique_ptr<PanelLibrary> m_pLibrary;
    const std::string m_szHelpFile;
    ScannerIdentity m_Scanner;
    std::atomic<HANDLE> m_hPanel = nullptr;
    std::atomic<bool> m_bCreating = false, m_bReceiving = false;

    // Under m_csPanelSettings
    bool m_bApplying = false;
    int m_nSinceKept = Journal::NoMark, m_nSincePicture = Journal::NoMark; // marks of the journal
};
