// The functions of the panel library that drive its window, and how the driver has the window look
#pragma once
#include "KorClassLib/optional_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/makers/korpanel.h"

class PanelLibrary {
    const OptionalLibrary m_Library{korpanel::FileName};

public:
    PanelLibrary(); // tells the library language, templates and colours

    // PixError::Parameter without the library
    int Notify(PanelNotice notice, WPARAM w = 0, LPARAM l = 0) const { return NotifyPanel(nullptr, notice, w, l); }
    int Notify(PanelNotice notice, WPARAM w, const void* record) const {
        return Notify(notice, w, reinterpret_cast<LPARAM>(record));
    }
    int NotifyOfWindow(PanelNotice notice, HWND window) const { return NotifyPanel(window, notice, 0, 0); }

    // No scan needs these three. Memory is given only by a library that also takes it back.
    int CancelPrescan() const;
    void* KorMemoryAlloc(DWORD bytes) const { return m_Free ? m_Allocate(bytes) : nullptr; }
    bool KorMemoryFree(void* block) const { return !block || (m_Allocate && m_Free(block)); }

    const OptionalImport<korpanel::CreatePanelA> CreatePanelA{m_Library};
    const OptionalImport<korpanel::CreatePanelExA> CreatePanelExA{m_Library};
    const OptionalImport<korpanel::DestroyPanel> DestroyPanel{m_Library};
    const OptionalImport<korpanel::GetWindowHandle> GetWindowHandle{m_Library};
    const OptionalImport<korpanel::ShowPanel> ShowPanel{m_Library};
    const OptionalImport<korpanel::SetPanelState> SetPanelState{m_Library};
    const OptionalImport<korpanel::GetPanelState> GetPanelState{m_Library};
    const OptionalImport<korpanel::PrescanA> PrescanA{m_Library};
    const OptionalImport<korpanel::SetScannerInfoW> SetScannerInfoW{m_Library};
    const OptionalImport<korpanel::DeleteScannerInfo> DeleteScannerInfo{m_Library};
    const OptionalImport<korpanel::GetVersionA> GetVersionA{m_Library};
    const OptionalImport<korpanel::GetWindowType> GetWindowType{m_Library};
    const OptionalImport<korpanel::SetScrollMode> SetScrollMode{m_Library};

private:
    const OptionalImport<korpanel::NotifyPanel, PixError::Parameter> NotifyPanel{m_Library};
    const OptionalImport<korpanel::CancelPrescan> m_CancelPrescan{m_Library};
    const OptionalImport<korpanel::KorMemoryAlloc> m_Allocate{m_Library};
    const OptionalImport<korpanel::KorMemoryFree> m_Free{m_Library};
};
