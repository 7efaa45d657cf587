// What SendPanelSetting can change on the scanner's operator panel
#pragma once

enum PanelSettingItem : int {
    AEItem = 4,
    BorderMarginItem = 8,
    BorderEraseItem = 16,
    BorderFramingItem = 32,
    BorderNoneItem = 64,
    NPAutoItem = 128,
    NPPositiveItem = 256,
    NPNegativeItem = 512,
    BrightnessItem = 1024,
    AEIntensityItem = 2048,
    CounterItem = 0x1000000
};
