#include "driver/panel/panel_events.h"
#include "driver/panel/help.h"
#include "driver/panel/panel_library.h"
#include "driver/panel/panel_list.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "platform/isis.h"
#include "sdklib/controls/dialog_param.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/localisation.h"
#include <algorithm>
#include <cctype>

// ---- Captions ----

// Languages without Latin letters put the key behind the word, in parentheses of its own.
std::string BuildAccessibleCaption(SDKDriverBaseC* driver, const std::string& caption) {
    size_t mark = caption.find('&');
    while (mark != caption.npos && caption[mark + 1] == '&') mark = caption.find('&', mark + 2);
    if (mark == caption.npos || mark + 1 == caption.size()) return caption;

    std::string name = caption;
    if (mark > 0 && caption[mark - 1] == '(' && caption[mark + 2] == ')')
        name.erase(mark - 1, std::string_view("(&K)").size());
    else
        name.erase(mark, 1);
    if (name.ends_with(':')) name.pop_back();
    name.erase(name.find_last_not_of(' ') + 1);
    return name + " " + TranslateFormat(driver, "(Alt+%c)", std::toupper(static_cast<BYTE>(caption[mark + 1])));
}

namespace {
struct Caption {
    PanelControl control;
    const char* english;
};
constexpr Caption Captions[] = {{PanelControl::Start, "Start~button"},
                                {PanelControl::Stop, "Stop~button"},
                                {PanelControl::Separation, "Ba&tch Separation"},
                                {PanelControl::BrightnessSlider, "&Brightness :"},
                                {PanelControl::BrightnessNumber, "Brightness"},
                                {PanelControl::ScanSide, "&Scanning Side :"},
                                {PanelControl::ContrastSlider, "&Contrast :"},
                                {PanelControl::ContrastNumber, "Contrast"},
                                {PanelControl::Prescan, "Presca&n"}};

// ---- Commands ----

struct Call {
    KorPanelC& panel;
    Driver& driver;
    HWND window;
    WPARAM w;
    LPARAM l;

    template <class Pointer> Pointer Argument() const { return reinterpret_cast<Pointer>(l); }
    int Number() const { return static_cast<int>(w); }
};

int Localise(const Call& call) {
    if (call.l == 0) return 0;
    const LocaleContextGuard context(&call.driver);
    isis::LocaliseWindow(call.Argument<HWND>());
    return 0;
}

int Help(const Call& call) {
    ShowHelp(call.driver, call.window, call.Number() == HelpOfViewer ? DialogId::PanelPrescan : DialogId::PanelNormal);
    return 0;
}

// The controls of a panel that is being built report the values that they begin with.
int Change(const Call& call) {
    if (call.panel.IsBeingCreated()) return 0;
    const int code = call.panel._ReceiveSettings(call.Argument<const PanelControlInfo*>());
    const bool isApplied = code == 0 && TakesPanelChanges(call.driver);
    if (isApplied && call.panel.GetPhase() == PanelPhase::Idle) call.driver.UpdateControls(true);
    return code;
}

int OnSaveSettings(const Call& call) {
    call.panel._SendSettings(TagId::All, PanelField::All);
    call.panel.KeepSettings();
    return 0;
}

int OnRestoreSettings(const Call& call) {
    const bool takesBack = call.Number() != 0;
    if (takesBack) call.panel.TakeBackSettings();
    call.panel._SendSettings(TagId::All, PanelField::All);
    if (!takesBack) PutSettingToNextPage(call.driver);
    return 0;
}

int About(const Call& call) {
    const HWND dialog = call.driver.m_hDialog;
    if (!dialog || !LeaveToDialogThread(dialog, SDKDialogParamC::AboutMessage, reinterpret_cast<LPARAM>(call.window)))
        call.driver.AboutDialog(call.window);
    return 0;
}

int SetArrowIcons(const Call& call) {
    constexpr int Arrows[] = {ArrowRight, ArrowLeft, ArrowDown, ArrowUp}; // of the controls in their order
    int control = static_cast<int>(PanelControl::FirstArrow);
    for (const int arrow : Arrows) CreateArrowIcon(call.Argument<HWND>(), control++, arrow);
    return 0;
}

// This one has no number, by which a host could push it alone.
bool AreSettingsPushed(Driver& driver) { return driver.UserPreference.GetPushedMark() != Journal::NoMark; }

// A TWAIN host that has pushed all settings is about to pop them: what the scanner's keys set would be lost.
int PanelPollCommand(const Call& call) {
    Driver& driver = call.driver;
    if (!IsScannerOpen(driver)) return PixError::NotStarted;
    if (driver.m_bEnding || (driver.IsTwainHost() && AreSettingsPushed(driver))) return 0;
    return driver.PollPanel();
}

int PanelCaptionCommand(const Call& call) {
    const auto* const caption = std::ranges::find(Captions, PanelControl(call.Number()), &Caption::control);
    if (caption == std::end(Captions)) return PixError::Software;
    if (!IsScannerOpen(call.driver)) return PixError::NotStarted;
    if (call.l == 0) return PixError::Parameter;
    const std::string text = BuildAccessibleCaption(&call.driver, Translate(&call.driver, caption->english));
    CopyStringTruncated(call.Argument<char*>(), text.c_str(), PanelCaptionSize);
    return 0;
}

// While the driver's main dialog is open, the start button is its OK: the host then begins the scan.
int ButtonPressed(const Call& call) {
    const HWND dialog = call.driver.m_hDialog;
    if (PanelControl(call.Number()) == PanelControl::Start && dialog && call.driver.m_OpenDialogs.IsMainDialogOpen() &&
        call.panel.GetLibrary().NotifyOfWindow(PanelNotice::StartsDialog, call.window) != 0)
        PostMessageA(dialog, WM_COMMAND, IDOK, 0);
    return PixError::NotSupported; // the library still acts on the button itself
}

int Accept(const Call&) { return 0; } // no model has scan modes or values of its own at the panel

struct Handler {
    PanelCommand command;
    int (*serve)(const Call&);
};
constexpr Handler Handlers[] = {{PanelCommand::Localise, Localise},
                                {PanelCommand::Help, Help},
                                {PanelCommand::Change, Change},
                                {PanelCommand::SaveSettings, OnSaveSettings},
                                {PanelCommand::RestoreSettings, OnRestoreSettings},
                                {PanelCommand::About, About},
                                {PanelCommand::ScanMode, Accept},
                                {PanelCommand::AskValue, Accept},
                                {PanelCommand::ArrowIcons, SetArrowIcons},
                                {PanelCommand::Poll, PanelPollCommand},
                                {PanelCommand::Caption, PanelCaptionCommand},
                                {PanelCommand::ButtonPressed, ButtonPressed}};

// ---- Texts ----

std::u16string Translated(Driver& driver, const WCHAR* english) {
    const LocaleContextGuard context(&driver);
    int length = 0;
    const WCHAR* const translation = isis::FindTranslation(english, &length);
    return translation ? std::u16string(translation, length) : english;
}

std::u16string Widened(const std::string& text) {
    std::u16string wide(text.size(), u'\0');
    wide.resize(MultiByteToWideChar(CP_ACP, 0, text.data(), int(text.size()), wide.data(), int(wide.size())));
    return wide;
}

bool Answer(Driver& driver, const PanelTextRequest& request) {
    std::u16string text;
    if (request.flags & PanelTextRequest::Translation && request.source) {
        text = Translated(driver, request.source);
    } else {
        if (request.flags & PanelTextRequest::ErrorText) text = Widened(driver.GetString(request.error));
        if (text.empty()) return false;
    }
    request.output[text.copy(request.output, request.capacity - 1)] = 0;
    return true;
}
} // namespace

int PanelCommandProc(void* driver, HWND window, PanelCommand command, WPARAM w, LPARAM l) {
    const PanelCallback callback(driver);
    if (const int refusal = callback.GetRefusal()) return refusal;
    const auto* const handler = std::ranges::find(Handlers, command, &Handler::command);
    if (handler == std::end(Handlers)) return PixError::NotSupported;
    try {
        return handler->serve({callback.GetPanel(), callback.GetPanel().GetDriver(), window, w, l});
    } catch (...) {
        return CaughtError();
    }
}

int PanelTextProc(PanelTextRequest* request) {
    if (!request || request->size < sizeof *request || !request->output || request->capacity <= 0) return 0;
    const PanelCallback callback(request->driver);
    try {
        return callback.GetRefusal() == 0 && Answer(callback.GetPanel().GetDriver(), *request);
    } catch (...) {
        return 0;
    }
}
