#include "driver/panel/help.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/shared_library.h"
#include "platform/isis.h"
#include "sdklib/text_helpers.h"
#include <algorithm>

namespace {
struct HelpPage {
    DialogId dialog;
    int context;
};
constexpr HelpPage HelpPages[] = {
    {DialogId::Area, 102},    {DialogId::Extended, 201}, {DialogId::ExtendedArea, 202}, {DialogId::ExtendedMore, 203},
    {DialogId::More, 103},    {DialogId::MoreEx, 104},   {DialogId::Set, 101},          {DialogId::PanelPrescan, 302},
    {DialogId::Addon, 107},   {DialogId::Gamma, 108},    {DialogId::Barcode, 106},      {DialogId::Filter, 105},
    {DialogId::FilterEx, 105}};
} // namespace

std::string FindHelpFile(const std::string& moduleName) {
    constexpr int English = 9;
    std::string file = moduleName.substr(0, moduleName.rfind('.')) + ".HLP";
    const std::string folder = GetSharedFolderPath(HelpFolder);
    if (folder.empty()) return file;
    for (const int language : {isis::GetLanguage(), PrimaryLanguage(isis::GetLanguage()), English}) {
        std::string path = FormatText("%s%04x\\%s", folder.c_str(), language, file.c_str());
        if (FileExists(path)) return path;
    }
    return file;
}

int GetHelpContext(DialogId dialog) {
    const auto* const page = std::ranges::find(HelpPages, dialog, &HelpPage::dialog);
    return page == std::end(HelpPages) ? 0 : page->context;
}

void ShowHelp(SDK_DRIVERC& driver, HWND owner, DialogId dialog) {
    if (!driver.m_pKorPanel) return;
    const int context = GetHelpContext(dialog);
    WinHelpA(owner, driver.m_pKorPanel->GetHelpFile().c_str(), context ? HELP_CONTEXT : HELP_FINDER, context);
}

int SDKHelpFunc(SDK_DRIVERC& driver, HWND button) {
    ShowHelp(driver, button, driver.m_OpenDialogs.GetDialogId(driver.m_hDialog));
    return 0;
}

void CloseHelp(SDK_DRIVERC& driver) {
    if (driver.m_pKorPanel) WinHelpA(nullptr, driver.m_pKorPanel->GetHelpFile().c_str(), HELP_QUIT, 0);
}
