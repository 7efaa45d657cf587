// What the scanner says of itself
#pragma once
#include "KorClassLib/throw_error.h"

struct InquiryInfo {
    unsigned short Basic_X_Resolution = 0, Basic_Y_Resolution = 0;
    unsigned WindowWidth = 0, WindowLength = 0; // pixels at the basic resolution
    unsigned char Function = 0;
    int OptionFlags[4]{}; // as the setting OptionUnit shows them; the first is the imprinter
    int FunctionFlag = 0;
    unsigned char InstalledOption = 0; // 0x80 barcode reader, 0x40 imprinter, 0x20 endorser, 0x10 MICR

    // To divide by: PixError::Software while the scanner has not told them
    int GetBasicX() const { return Basic_X_Resolution ? Basic_X_Resolution : (ThrowError(PixError::Software), 0); }
    int GetBasicY() const { return Basic_Y_Resolution ? Basic_Y_Resolution : (ThrowError(PixError::Software), 0); }
};

struct ServiceInfo {         // counters and lamp times
    int FrontBackOffset = 0; // micrometres
    int PaperSupply = 0, FrontLightOnTime = 0, BackLightOnTime = 0;
    int VendorValueA = 0, VendorValueB = 0;
};
