// The device, its windows and its paper source, in the order of the registry
#pragma once
#include "driver/tagdefs/config_1.h"
#include "driver/tagdefs/page_size.h"
#include "driver/tagdefs/scan_type.h"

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
