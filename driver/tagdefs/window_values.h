// Settings of several windows at once
#pragma once
#include "driver/tagdefs/member_tag.h"

enum WindowSide { AllWindows, FrontWindows, BackWindows };

// A view of one side shows one of its windows, and sets them all unless one is selected.
int GetOnSide(LongTag& tag, int index, WindowSide side);
template <class Value>
void SetAllWindows(MemberTag<Value>& tag, int index, const std::type_identity_t<Value>& value, WindowSide side);

void SwapWindows(Driver& driver, int first, int second); // PixDrv::SwapWindows
