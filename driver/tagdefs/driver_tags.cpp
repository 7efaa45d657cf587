// What works across settings and windows
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"

int SDK_DRIVERC::GetFrontWindowIndex(SDKTagBaseC& tag) {
    return tag.IsWindowDependent() ? std::max(std::abs(Window), 1L) : 0;
}
int SDK_DRIVERC::GetBackWindowIndex(SDKTagBaseC& tag) { return -GetFrontWindowIndex(tag); }

// The window that the view of a side shows, and sets while one window is selected
static int ShownWindow(SDK_DRIVERC& driver, SDKTagBaseC& tag, WindowSide side) {
    return side == BackWindows ? driver.GetBackWindowIndex(tag) : driver.GetFrontWindowIndex(tag);
}
long SDK_DRIVERC::GetOnSide(LongTag& tag, int index, WindowSide side) {
    Selected window(Window, ShownWindow(*this, tag, side));
    return tag.GetLong(index);
}

template<class Set> static void VisitWindows(SDK_DRIVERC& driver, SDKTagBaseC& tag, WindowSide side, Set set) {
    if (!tag.IsWindowDependent()) return set();
    if (!tag.IsWindowZero()) {
        if (side == AllWindows) return set();
        Selected window(driver.Window, ShownWindow(driver, tag, side));
        return set();
    }
    if (side == AllWindows) set();
    const long first = side == FrontWindows ? 1 : -driver.m_nWindowCountBackMax;
    const long last = side == BackWindows ? -1 : driver.m_nWindowCountFrontMax;
    for (Selected window(driver.Window, first); window.value <= last; ++window.value)
        if (window.value != 0) set();
}
template<class Value> void SDK_DRIVERC::SetAllWindows(MemberTag<Value>& tag, int index,
                                                      const std::type_identity_t<Value>& value, WindowSide side) {
    VisitWindows(*this, tag, side, [&] { tag.SetChecked(index, value); });
}
template<class Value> void SDK_DRIVERC::WriteAllWindows(MemberTag<Value>& tag, int index,
                                                        const std::type_identity_t<Value>& value, WindowSide side) {
    VisitWindows(*this, tag, side, [&] { tag.Write(index, value); });
}
template void SDK_DRIVERC::SetAllWindows<long>(LongTag&, int, const long&, WindowSide);
template void SDK_DRIVERC::SetAllWindows<Rational>(RationalTag&, int, const Rational&, WindowSide);
template void SDK_DRIVERC::SetAllWindows<std::string>(TextTag&, int, const std::string&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<long>(LongTag&, int, const long&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<Rational>(RationalTag&, int, const Rational&, WindowSide);
template void SDK_DRIVERC::WriteAllWindows<std::string>(TextTag&, int, const std::string&, WindowSide);
