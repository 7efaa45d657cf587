// The further settings, and the way to all special dialogs. Those of the modal main dialog fill two pages.
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

namespace {
// clang-format off
constexpr std::array Paper{
    Text("DeskewEx?Des&kew :"), Combo("DeskewEx"),
    Group("Double Feed Detection"),
    Check("DetectDoubleFeedLength,1,By &Length"),
    Check("DetectDoubleFeedUltrasonic,1,By &Ultrasonic"),
    Check("DetectStaple,1,&Staple Detection"),
    Check("VerifyCount,1,&Verify Count"),
    Opens("ORIENTATIONDIALOG,&Orientation..."),
    Opens("BARCODEDIALOG,&Barcode...,BarcodeEnable"),
    Opens("ADDONDIALOG,&Imprinter...,EndorserEnable")};
constexpr std::array Upkeep{
    Gamma,
    Label("Total Count :"), Text("ScannerTotalCounter"),
    Calls("SDKMaintenanceFunc,&Adjustment...", AdjustmentButton)};
constexpr std::array OfMore{
    Opens("FILTERDIALOG,&Filter..."),
    Opens("MOREDIALOGEX,&More...")};
constexpr std::array OfExtended{
    Opens("FILTERDIALOGEX,&Filter..."),
    Check("TransparencyType,1,Rever&se Image")};
constexpr std::array Buttons{Ok, Cancel, Help};
// clang-format on
constexpr std::array MoreItems = Join(Paper, OfMore, Buttons);
constexpr std::array MoreExItems = Join(Upkeep, Buttons);
constexpr std::array ExtendedItems = Join(Paper, OfExtended, Upkeep, Buttons);
} // namespace

constinit const DriverDialog dialogs::More{
    {"MOREDIALOG", "More Settings", MoreItems}, StartSettings<DialogId::More>, SpreadAndClose};
constinit const DriverDialog dialogs::MoreEx{{"MOREDIALOGEX", "Advanced Settings", MoreExItems},
                                             StartSettings<DialogId::MoreEx>};
constinit const DriverDialog dialogs::ExtendedMore{{"EXTENDEDMOREDIALOG", "More Settings", ExtendedItems},
                                                   StartSettings<DialogId::ExtendedMore>};
