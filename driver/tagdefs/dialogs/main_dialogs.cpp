// The first dialog that a host opens: the modal one, and the modeless one beside which it scans
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "KorClassLib/paint_static.h"

using namespace rows;

namespace {
enum SymbolPlace { DimSun = 1200, BrightSun, LowContrast, HighContrast };

// clang-format off
constexpr std::array Settings{
    Label("User Pre&ference :"),                    Combo("UserPreference", 1019),
    Calls("SDKAddPreference,Save...,AddUserPreferenceEnabled", 1053),
    Calls("SDKDeletePreference,Delete,UserPreferenceEnabled", 1048),
    Text("ModeEx?&Mode :"),                         Combo("ModeEx"),
    Text("XResolution?&Resolution :"),              Combo("XResolution"),
    Text("BrightnessEx?&Brightness :"),
    Label("", DimSun),                              Slider("BrightnessEx"),         Label("", BrightSun),
    Text("BrightnessEx"),                           Check("FilterAsc,1,Auto"),
    Text("ContrastManualUser?&Contrast :"),
    Label("", LowContrast),                         Scroll("ContrastManualUser"),   Label("", HighContrast),
    Text("ContrastUser"),
    Label("Feedin&g Option :"),                     Combo("ManualFeedDlg"),
    Text("TagScanWaitDlg?Dela&y :"),                Combo("TagScanWaitDlg"),
    Text("TagBatchPartitionEx?Batch Separatio&n :"), Combo("TagBatchPartitionEx")};
constexpr std::array OfSet{
    Opens("AREADIALOG,&Area..."),                   Opens("MOREDIALOG,M&ore...")};
constexpr std::array OfExtended{
    Text("TwainScanModeEx?&Scan Mode :"),           Combo("TwainScanModeEx"),
    Opens("EXTENDEDAREADIALOG,&Area..."),           Opens("EXTENDEDMOREDIALOG,M&ore...")};
constexpr std::array Buttons{
    Opens("ABOUTDIALOG,Abo&ut..."), Calls("SDKDefaultFunc,&Default"), Ok, Cancel, Help, Timer};
// clang-format on
constexpr std::array SetItems = Join(Settings, OfSet, Buttons);
constexpr std::array ExtendedItems = Join(Settings, OfExtended, Buttons);

constexpr std::pair<SymbolPlace, CSymbolStatic::Painter> Symbols[] = {{DimSun, PaintDimSun},
                                                                      {BrightSun, PaintBrightSun},
                                                                      {LowContrast, PaintLowContrast},
                                                                      {HighContrast, PaintHighContrast}};

template <DialogId Id> int Start(Driver& driver, HWND dialog) {
    for (const auto& [place, paint] : Symbols)
        CPaintStatic::Create(std::make_unique<CSymbolStatic>(paint), dialog, place);
    return StartSettingsDialog(driver, dialog, Id);
}
} // namespace

constinit const DriverDialog dialogs::Set{
    {"SETDIALOG", "Scanner Settings", SetItems}, Exported<Start<DialogId::Set>>, SpreadAndClose};
constinit const DriverDialog dialogs::Extended{
    {"EXTENDEDDIALOG", "Scanner Settings", ExtendedItems}, Exported<Start<DialogId::Extended>>, SpreadAndClose};
