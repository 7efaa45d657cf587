// Which barcodes are read, and where on the page
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

// clang-format off
static constexpr std::array Items{
    Check("BarcodeEnable,1,E&nable Barcode Detection"),
    Group("&EAN"),
    Check("BarcodeEan,1,Enable"),
    Label("Addon :"),               Combo("BarAddonEan"),
    Group("Code &39"),
    Check("Barcode39Ex,1,Enable"),
    Check("Barcode39Ascii,1,Full Ascii"),
    Check("BarChecksumCode39,1,Checksum"),
    Check("BarOutputChecksumCode39,1,Output Checksum"),
    Check("BarOutputStSpCode39,1,Output ST/SP"),
    Group("Codaba&r"),
    Check("BarcodeCodabarEx,1,Enable"),
    Check("BarChecksumCodabar,1,Checksum"),
    Label("Method :"),              Combo("BarCodabarMethod"),
    Check("BarOutputChecksumCodabar,1,Output Checksum"),
    Check("BarcodeCodabarStSp,1,Output ST/SP"),
    Group("C&ode 128"),
    Check("Barcode128,1,Enable"),
    Group("&ITF"),
    Check("Barcode25,1,Enable"),
    Check("BarChecksumCode25,1,Checksum"),
    Check("BarOutputChecksumCode25,1,Output Checksum"),
    Group("&UPC"),
    Check("BarcodeUpc,1,Enable"),
    Label("Addon :"),               Combo("BarAddonUpc"),
    Group("UPC-A"),
    Check("BarOutputChecksumUpcA,1,Output Checksum"),
    Check("BarOutputHeaderUpcA,1,Output Header"),
    Group("UPC-E"),
    Check("BarOutputChecksumUpcE,1,Output Checksum"),
    Check("BarOutputHeaderUpcE,1,Output Header"),

    Check("BarAutoReadFront,1,Search Front"),
    Check("BarAutoReadBack,1,Search Back"),
    Label("Barcodes per Pa&ge :"),  Edit("BarSearchCount,<Limit:1>"), Label("(1-4)"),
    Label("Orien&taion :~barcode"), Combo("BarSearchOrientationEx"),
    Check("BarSearchArea,1,Enable~barcodearea"),
    Label("X Offset Start (mm) :"), Edit("BarSearchX,<Limit:3>"),
    Label("X Offset End (mm) :"),   Edit("BarSearchXEnd,<Limit:3>"),
    Label("Y Offset Start (mm) :"), Edit("BarSearchY,<Limit:3>"),
    Label("Y Offset End (mm) :"),   Edit("BarSearchYEnd,<Limit:3>"),
    Ok, Cancel, Help};
// clang-format on

constinit const DriverDialog dialogs::Barcode{{"BARCODEDIALOG", "Barcode", Items}, StartSettings<DialogId::Barcode>};
