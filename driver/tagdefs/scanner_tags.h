// The scanner itself, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class DriverIconC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

struct ScannerTags {
    explicit ScannerTags(Driver& driver);
    TextTag ScannerProductInfo;
    LongTag ScannerButton;
    DriverIconC DriverIcon16, DriverIcon32;
};
