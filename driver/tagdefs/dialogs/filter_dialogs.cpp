// Work on the image: edges, dots, borders and colours, for either main dialog
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

namespace {
// clang-format off
constexpr std::array Shared{
    Label("&Edge emphasis :"), Label("Soft"), Slider("EdgeEmphasisEx"), Label("Sharp"),
    Check("TagGomiErase,1,Erase D&ot"),
    Check("TagNotchErase,1,Erase Not&ch"),
    Check("CropDetect,2,Border &Removal"),
    Check("BrightnessBackEnabled,1,Back Side Bri&ghtness"), Scroll("BrightnessManualBack"), Text("BrightnessBack"),
    Group("Color drop-out")};
constexpr std::array OfFilter{
    Text("DropOutFront?&Front :"),  Combo("ColorEffectFront"),
    Text("DropOutBack?&Back :"),    Combo("ColorEffectBack"),
    Check("FilterTextEnhanced,1,&Advanced Text Enhancement"), Slider("TextEnhanceBrightness"),
    Check("FilterEnhancedColor,1,S&moothing"),
    Gamma};
constexpr std::array OfFilterEx{
    Text("DropOutFront?&Front :"),  Combo("ColorEffectFront2"),
    Text("DropOutBack?&Back :"),    Combo("ColorEffectBack2")};
constexpr std::array Buttons{Ok, Cancel, Help};
// clang-format on
constexpr std::array FilterItems = Join(Shared, OfFilter, Buttons);
constexpr std::array FilterExItems = Join(Shared, OfFilterEx, Buttons);
} // namespace

constinit const DriverDialog dialogs::Filter{{"FILTERDIALOG", "Filter", FilterItems}, StartSettings<DialogId::Filter>};
constinit const DriverDialog dialogs::FilterEx{{"FILTERDIALOGEX", "Filter", FilterExItems},
                                               StartSettings<DialogId::FilterEx>};
