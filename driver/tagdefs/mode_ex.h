// ModeEx: one list of ready-made scan modes, each a kind of image with its pattern or filter
#pragma once
#include "driver/tagdefs/member_tag.h"

Choice ReadyModes(Driver& driver);
std::string ReadyModeText(Driver& driver, int mode);
int ReadReadyMode(LongTag& tag, int index);
void SetReadyMode(LongTag& tag, int index, const int& mode); // PixError::Parameter: there is no such pattern
