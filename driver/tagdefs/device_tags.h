// The device, its windows and its paper source, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class Config_1C : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
};

class DefaultPageSizeC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
};

class ScanTypeC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

class PageSizeC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
};

struct DeviceTags {
    explicit DeviceTags(Driver& driver);
    TextTag Configurations;
    Config_1C Config_1;
    TextTag ScannerID;
    LongTag Rescan;
    DefaultPageSizeC DefaultPageSize;
    LongTag Feeder;
    ScanTypeC ScanType;
    LongTag TwainScanMode, ManualTimeout, NopageTimeout, MaxPages, ScanAhead, ScanAheadMaxPages, ScanAheadPages;
    LongTag Window, SubWindow, SubWindowCount, WindowCountFront, WindowCountBack;
    PageSizeC PageSize;
};
