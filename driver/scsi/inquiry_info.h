// What the scanner says of itself
#pragma once

struct InquiryInfo {
    unsigned short Basic_X_Resolution = 0, Basic_Y_Resolution = 0;
    unsigned char ResStepX = 0, ResStepY = 0;
    unsigned short Maximum_X_Resolution = 0, Maximum_Y_Resolution = 0;
    unsigned short Minimum_X_Resolution = 0, Minimum_Y_Resolution = 0, StandardResolution = 0;
    unsigned long WindowWidth = 0, WindowLength = 0; // pixels at the basic resolution
    unsigned char Function = 0;
    long OptionFlags[4]{};
    long FunctionFlag = 0;
    unsigned char InstalledOption = 0; // 0x80 barcode reader, 0x40 imprinter, 0x20 endorser, 0x10 MICR
};

struct ServiceInfo { // counters and lamp times
    long FrontBackOffset = 0; // micrometres
    long PaperSupply = 0, FrontLightOnTime = 0, BackLightOnTime = 0;
    long VendorValueA = 0, VendorValueB = 0;
};
