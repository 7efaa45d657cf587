#include "driver/panel/panel_library.h"
#include "platform/isis.h"

namespace {
struct Resource {
    int use;
    const char* name;
};
constexpr Resource Resources[] = {{NormalDialog, "NORMALDIALOG"},
                                  {NormalDialog | IconOfDialog, "NORMALICON"},
                                  {PrescanDialog, "PRESCANDIALOG"},
                                  {PrescanDialog | IconOfDialog, "PRESCANICON"}};

struct Button {
    PanelControl control;
    const char* picture;
    COLORREF colours[4];
};
constexpr Button Buttons[] = {{PanelControl::Start, "STARTBUTTON", {0x007F00, 0x0000FF, 0x00FF00, 0xFFFF00}},
                              {PanelControl::Stop, "STOPBUTTON", {0xFFFFFF, 0xFFFFFF, 0x0000FF, 0xC0C0C0}}};

bool IsScreenReaderOn() {
    BOOL isOn = FALSE;
    SystemParametersInfoA(SPI_GETSCREENREADER, 0, &isOn, 0);
    return isOn;
}
} // namespace

PanelLibrary::PanelLibrary() {
    Notify(PanelNotice::Language, 0, LPARAM{isis::GetLanguage()});
    for (const auto& [use, name] : Resources) Notify(PanelNotice::Resource, use, name);
    Notify(PanelNotice::Attribute, 0, LPARAM{!IsScreenReaderOn()}); // a reader cannot read pictures
    for (const auto& [control, picture, colours] : Buttons) {
        WPARAM attribute = static_cast<WPARAM>(control);
        Notify(PanelNotice::Attribute, attribute, picture);
        for (const COLORREF colour : colours) Notify(PanelNotice::Attribute, attribute += 1 << 16, LPARAM(colour));
    }
    Notify(PanelNotice::SetupDone);
}

int PanelLibrary::CancelPrescan() const {
    const HWND window = GetWindowHandle(korpanel::MainWindow);
    return window ? m_CancelPrescan(window) : 0;
}
