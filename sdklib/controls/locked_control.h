// A control that stays grey until it is unlocked, whatever its setting says meanwhile
#pragma once
#include "platform/windows.h"

inline constexpr char LockedControlProperty[] = "SDKLocked";

inline void LockControl(HWND control, bool locked) {
    SetPropA(control, LockedControlProperty, locked ? control : nullptr);
    EnableWindow(control, !locked);
}
inline bool IsControlLocked(HWND control) { return GetPropA(control, LockedControlProperty) != nullptr; }
