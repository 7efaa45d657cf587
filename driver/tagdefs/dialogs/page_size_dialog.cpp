// The user makes a page size of his own, typed or measured, or deletes one
#include "driver/scan/measure_sheet.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/tagdefs/dialogs/entry_prompts.h"
#include "KorClassLib/named_entries.h"
#include "sdklib/localisation.h"
#include <algorithm>

using namespace rows;

namespace {

constexpr char Caption[] = "Custom Page Size", DeletionCaption[] = "Confirm Page Size Deletion";

// clang-format off
constexpr std::array Items{
    Label("&Name :"),   Edit("CustomPageSize,<Limit:32>", 1066),
    Label("&Width :"),  Edit("CustomPageWidthInch", 1044),
    Label("&Length :"), Edit("CustomPageLengthInch", 1047),
    Label("&Unit :"),   Combo("Units", 1030),
    Line, Ok, Cancel};
// clang-format on

void OfferSize(Driver& driver, const PageDimensions& size) {
    RationalLimits width, length;
    driver.SetPageSizeLimits(width, length);
    driver.CustomPageWidthInch.SetLimits(width);
    driver.CustomPageLengthInch.SetLimits(length);
    driver.CustomPageWidthInch = size.width;
    driver.CustomPageLengthInch = size.length;
}

// The dialog works on the unturned page.
int Start(Driver& driver, HWND dialog) {
    StartSettingsDialog(driver, dialog, DialogId::None, KeepSettings::Never);
    driver.PageSize.SelectRotation(false);
    const PageDimensions area{driver.ImageWidthInch, driver.ImageLengthInch};
    OfferSize(driver, Turn::OfSetting(driver.DataOrientation).IsSideways() ? area.Turned() : area);
    return 0;
}

bool IsStored(Driver& driver, const std::string& name) { // also where it is not on offer
    return std::ranges::any_of(PageSizeStore(driver.GetScannerKeyName()).Read(), [&](const StoredPageSize& size) {
        return lstrcmpiA(size.name.c_str(), name.c_str()) == 0;
    });
}

bool ConfirmOverwrite(Driver& driver, const std::string& name) {
    const std::string question =
        TranslateFormat(&driver, "The '%s' page size already exists.\n\nDo you want to overwrite it?", name.c_str());
    return Confirm(driver, GetActiveWindow(), question, Caption);
}

unsigned Packed(const Rational& inches) { return PackRational16(inches.num, inches.den); }

void Delete(Driver& driver, HWND owner, const std::string& name) {
    if (const int code = driver.PageSize.DeletePageSize(name))
        Warn(driver, owner, TranslateFormat(&driver, "Could not delete the specified page size. (Code %d)", code));
}

int Accept(Driver& driver, HWND dialog) {
    PageSizeC& sizes = driver.PageSize;
    const std::string name = TidyEntryName(driver.CustomPageSize.GetAscii()), turned = sizes.BuildRotatedName(name);
    if (!NamedEntries::IsName(name) || sizes.IsReservedName(name)) return RefuseName(driver, Caption);
    const bool exists = IsStored(driver, name), turnedExists = IsStored(driver, turned);
    if ((exists || turnedExists) && !ConfirmOverwrite(driver, exists ? name : turned)) return PixError::Cancelled;

    if (const int code = sizes.SavePageSize({.name = name,
                                             .width = Packed(driver.CustomPageWidthInch),
                                             .length = Packed(driver.CustomPageLengthInch),
                                             .units = driver.Units,
                                             .custom = true})) {
        Warn(driver, GetActiveWindow(), TranslateFormat(&driver, "Could not save custom page size. (Code %d)", code),
             Caption);
        return 0;
    }
    if (turnedExists) { // the old sheet, turned, goes only now that the new one is safe
        sizes.SetVsName(name, "");
        Delete(driver, GetActiveWindow(), turned);
    }
    if (SDKDialogParamC* const running = SDKDialogParamC::Of(dialog))
        running->WhenClosed([&sizes, name](bool) { sizes.SetAscii(name); }); // when the settings are back
    return 0;
}

void ResetPageSizes(Driver& driver, HWND button) {
    const std::string question = Translate(&driver, "Are you sure you want to reset all page sizes?");
    if (!Confirm(driver, button, question, DeletionCaption)) return;
    if (const int code = driver.PageSize.DeleteAllPageSizes())
        Warn(driver, button, TranslateFormat(&driver, "Could not reset page sizes. (Code %d)", code));
}

void DeleteCurrentPageSize(Driver& driver, HWND button) {
    const std::string name = driver.PageSize.GetAscii();
    if (ConfirmDeletion(driver, button, name, DeletionCaption)) Delete(driver, button, name);
}

} // namespace

int SDKAddPageSize(Driver& driver, HWND button) {
    RunInnerDialog(driver, driver.m_hDialog, dialogs::PageSize);
    if (!driver.AddPageSizeEnabled.IsEnabled()) PassFocusOn(driver, button, GW_HWNDNEXT);
    return 0;
}

int SDKDeletePageSize(Driver& driver, HWND button) {
    GetAsyncKeyState(VK_SHIFT) < 0 ? ResetPageSizes(driver, button) : DeleteCurrentPageSize(driver, button);
    if (!driver.DeletePageSizeEnabled.IsEnabled()) PassFocusOn(driver, button, GW_HWNDPREV);
    return 0;
}

int SDKCustomAutoSize(Driver& driver, HWND) try {
    OfferSize(driver, DetectCustomPageSize(driver));
    return 0;
} catch (int code) {
    return code;
}

constinit const DriverDialog dialogs::PageSize{
    {"PAGESIZEDIALOG", Caption, Items, {219, 101}}, Exported<Start>, Exported<Accept>};
