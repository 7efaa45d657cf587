#include "driver/tagdefs/window_values.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"

// The window that the view of a side shows, and sets while one window is selected; 0: no value for each window
static int ShownWindow(SDKTagBaseC& tag, Driver& driver, WindowSide side) {
    const int front = tag.IsWindowDependent() ? std::max(std::abs(driver.Window), 1) : 0;
    return side == BackWindows ? -front : front;
}
int GetOnSide(LongTag& tag, int index, WindowSide side) {
    const Selected window(tag.driver.Window, ShownWindow(tag, tag.driver, side));
    return tag.GetLong(index);
}

template <class Set> static void VisitWindows(Driver& driver, SDKTagBaseC& tag, WindowSide side, Set set) {
    if (!tag.IsWindowDependent()) return set();
    if (!tag.IsWindowZero()) {
        if (side == AllWindows) return set();
        Selected window(driver.Window, ShownWindow(tag, driver, side));
        return set();
    }
    if (side == AllWindows) set();
    const int first = side == FrontWindows ? 1 : -driver.m_nWindowCountBackMax;
    const int last = side == BackWindows ? -1 : driver.m_nWindowCountFrontMax;
    for (Selected window(driver.Window, first); window.value <= last; ++window.value)
        if (window.value != 0) set();
}
template <class Value>
void SetAllWindows(MemberTag<Value>& tag, int index, const std::type_identity_t<Value>& value, WindowSide side) {
    VisitWindows(tag.driver, tag, side, [&] { tag.SetChecked(index, value); });
}
template void SetAllWindows<int>(LongTag&, int, const int&, WindowSide);
template void SetAllWindows<Rational>(RationalTag&, int, const Rational&, WindowSide);
template void SetAllWindows<std::string>(TextTag&, int, const std::string&, WindowSide);

void SDK_DRIVERC::WriteAllWindows(LongTag& tag, int index, int value) {
    VisitWindows(*this, tag, AllWindows, [&] { tag.Write(index, value); });
}

// Brightness and contrast as the user sees them, for each side, become those of every window; window 0 has the front's.
void SDK_DRIVERC::SpreadBrightnessToWindows() {
    struct Exposure {
        int manual, automatic;
    };
    const Exposure front{BrightnessManualFront.Read(0), BrightnessAutoFront.Read(0)};
    Exposure back = front;
    if (BrightnessBackEnabled != 0) back = {BrightnessManualBack.Read(0), BrightnessAutoBack.Read(0)};
    const int contrast = ContrastManualUser.Read(0), autoContrast = ContrastAutoUser.Read(0);
    const int last = WindowCountFront.GetChoice().GetLong(Choice::Last);
    for (Selected window(Window, -WindowCountBack.GetChoice().GetLong(Choice::Last)); window.value <= last;
         ++window.value) {
        const Exposure& exposure = window.value < 0 ? back : front;
        BrightnessManual.Write(0, exposure.manual);
        BrightnessAuto.Write(0, exposure.automatic);
        ContrastManual.Write(0, contrast);
        ContrastAuto.Write(0, autoContrast);
    }
}
void SDK_DRIVERC::StoreFrontWindowBrightness() {
    const auto ofFrontWindow = [&](LongTag& tag) {
        Selected window(Window, 1);
        return tag.Stored(0);
    };
    BrightnessManualFront.Write(0, ofFrontWindow(BrightnessManual));
    BrightnessAutoFront.Write(0, ofFrontWindow(BrightnessAuto));
    ContrastManualUser.Write(0, ofFrontWindow(ContrastManual));
    ContrastAutoUser.Write(0, ofFrontWindow(ContrastAuto));
}

// Exchanges what is stored, whether it can be read now or not.
void SwapWindows(Driver& driver, int first, int second) {
    if (!driver.IsMultiWindowMode()) return;
    WriteDriverLogF("SwapWindows(%d, %d)", first, second);
    for (const TagRegistryEntry& entry : driver.m_Tags) {
        SDKTagBaseC& tag = *entry.tag;
        if (!tag.IsWindowDependent()) continue;
        const auto storedIn = [&](int window) {
            const Selected selected(driver.Window, window);
            return tag.StoredText();
        };
        const std::string ofFirst = storedIn(first), ofSecond = storedIn(second);
        WriteDriverLogF("  %s: %s, %s", tag.GetName(), ofFirst.c_str(), ofSecond.c_str());
        const auto store = [&](int window, const std::string& text) {
            const Selected selected(driver.Window, window);
            tag.StoreText(text);
        };
        store(first, ofSecond);
        store(second, ofFirst);
    }
    driver.StoreFrontWindowBrightness();
    driver.XResolution.UpdateAxisLengths();
    WriteDriverLog("SwapWindows end");
}
