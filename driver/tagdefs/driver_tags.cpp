// What works across settings and windows
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"

int SDK_DRIVERC::GetFrontWindowIndex(SDKTagBaseC& tag) {
    return tag.IsWindowDependent() ? std::max(std::abs(Window), 1) : 0;
}
int SDK_DRIVERC::GetBackWindowIndex(SDKTagBaseC& tag) { return -GetFrontWindowIndex(tag); }

// The window that the view of a side shows, and sets while one window is selected
static int ShownWindow(SDK_DRIVERC& driver, SDKTagBaseC& tag, WindowSide side) {
    return side == BackWindows ? driver.GetBackWindowIndex(tag) : driver.GetFrontWindowIndex(tag);
}
int SDK_DRIVERC::GetOnSide(LongTag& tag, int index, WindowSide side) {
    Selected window(Window, ShownWindow(*this, tag, side));
    return tag.GetLong(index);
}

template <class Set> static void VisitWindows(SDK_DRIVERC& driver, SDKTagBaseC& tag, WindowSide side, Set set) {
    if (!tag.IsWindowDependent()) return set();
    if (!tag.IsWindowZero()) {
        if (side == AllWindows) return set();
        Selected window(driver.Window, ShownWindow(driver, tag, side));
        return set();
    }
    if (side == AllWindows) set();
    const int first = side == FrontWindows ? 1 : -driver.m_nWindowCountBackMax;
    const int last = side == BackWindows ? -1 : driver.m_nWindowCountFrontMax;
    for (Selected window(driver.Window, first); window.value <= last; ++window.value)
        if (window.value != 0) set();
}
template <class Value>
void SDK_DRIVERC::SetAllWindows(MemberTag<Value>& tag, int index, const std::type_identity_t<Value>& value,
                                WindowSide side) {
    VisitWindows(*this, tag, side, [&] { tag.SetChecked(index, value); });
}
template <class Value>
void SDK_DRIVERC::WriteAllWindows(MemberTag<Value>& tag, int index, const std::type_identity_t<Value>& value,
                                  WindowSide side) {
    VisitWindows(*this, tag, side, [&] { tag.Write(index, value); });
}
template void SDK_DRIVERC::SetAllWindows<int>(LongTag&, int, const int&, WindowSide);
template void SDK_DRIVERC::SetAllWindows<Rational>(RationalTag&, int, const Rational&, WindowSide);
template void SDK_DRIVERC::SetAllWindows<std::string>(TextTag&, int, const std::string&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<int>(LongTag&, int, const int&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<Rational>(RationalTag&, int, const Rational&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<std::string>(TextTag&, int, const std::string&, WindowSide);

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
void SDK_DRIVERC::SwapWindows(int first, int second) {
    if (!IsMultiWindowMode()) return;
    WriteDriverLogF("SwapWindows(%d, %d)", first, second);
    for (const TagRegistryEntry& entry : m_Tags) {
        SDKTagBaseC& tag = *entry.tag;
        if (!tag.IsWindowDependent()) continue;
        const auto storedIn = [&](int window) {
            const Selected selected(Window, window);
            return tag.StoredText();
        };
        const std::string ofFirst = storedIn(first), ofSecond = storedIn(second);
        WriteDriverLogF("  %s: %s, %s", tag.GetName(), ofFirst.c_str(), ofSecond.c_str());
        const auto store = [&](int window, const std::string& text) {
            const Selected selected(Window, window);
            tag.StoreText(text);
        };
        store(first, ofSecond);
        store(second, ofFirst);
    }
    StoreFrontWindowBrightness();
    XResolution.UpdateAxisLengths();
    WriteDriverLog("SwapWindows end");
}
