// The scanner itself, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

struct ScannerTags {
    explicit ScannerTags(Driver& driver);
    TextTag ScannerProductInfo;
    LongTag ScannerButton, DriverIcon16, DriverIcon32;
};
