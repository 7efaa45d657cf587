// How the pages are turned: by a fixed angle, or by their text
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

// clang-format off
static constexpr std::array OrientationItems{
    Text("KorScanOrientation?&Document Orientation :"), Combo("KorScanOrientation"),
    Opens("OCRDIALOG,&Text Orientation...,RecognizeDirection"),
    Ok, Cancel};
static constexpr std::array OcrItems{
    Check("RecognizeDirection,1,&Recognize Text Orientation"),
    Ok, Cancel};
// clang-format on

constinit const DriverDialog dialogs::Orientation{{"ORIENTATIONDIALOG", "Orientation", OrientationItems},
                                                  StartSettings<DialogId::Orientation>};
constinit const DriverDialog dialogs::Ocr{{"OCRDIALOG", "Text Orientation", OcrItems}, StartSettings<DialogId::Ocr>};
