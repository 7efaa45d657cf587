// Feeding and batch separation alone, for a TWAIN layer that has its own dialog for the rest
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include <cstring>

using namespace rows;

// clang-format off
static constexpr std::array Items{
    Ok, Cancel,
    Label("Feedin&g Option :~BATCHSEPDLG"),                     Combo("ManualFeedEx", 1024),
    Text("TagBatchPartitionEx?Batch Separatio&n :", 1056),      Combo("TagBatchPartitionEx", 1023),
    Text("PatchOrientation?&Patchcode Orientation :", 1057),    Combo("PatchOrientation", 1029),
    Line, Timer};
// clang-format on

static int Start(Driver& driver, HWND dialog) {
    constexpr size_t LongestCaption = 1024;
    const BatchSepDialogRequest* const request = driver.TwainBatchsepDlg.m_pDialogRequest;
    if (request && !IsBadStringPtrA(request->caption, LongestCaption))
        SetWindowTextA(dialog, std::string(request->caption, strnlen(request->caption, LongestCaption)).c_str());
    return StartSettingsDialog(driver, dialog, DialogId::None);
}

constinit const DriverDialog dialogs::BatchSeparation{
    {"EXTENDEDBATCHSEPDIALOG", "Config_1", Items, {149, 119}}, Exported<Start>, nullptr, nullptr};
