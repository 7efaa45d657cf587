// The settings that the framework itself reads, sets or sends along with a page: their numbers, and the values of two
#pragma once

namespace TagId {
enum : int {
    ImageWidth = 256,
    ImageLength = 257,
    BitsPerSample = 258,
    Compression = 259,
    PhotoMetric = 262,
    FillOrder = 266,
    Orientation = 274,
    SamplesPerPixel = 277,
    XResolution = 282,
    YResolution = 283,
    PlanarConfiguration = 284,
    XPosition = 286,
    YPosition = 287,
    Group3Options = 292,
    ColorMap = 320,
    Contrast = 1281,
    Brightness = 1282,
    Feeder = 1283,
    ScannerID = 1290,
    ScanAhead = 1293,
    ScanType = 1300,
    ScanAheadMaxPages = 1404,
    DetectJobSep = 1447,
    JobSepDetected = 1448,
    Config_1 = 1537,
    Window = 1690,
    SubWindow = 1709,
    ColorReductMethod = 4159,
    ScanEvent = 4192,
    UseOldAffects = 5374,
    // For the layers of the scan queue alone
    Thresholder = 30775,
    PackGrey = 30779,
    LineAlignment = 41055
};
}

// Values of ScanType
namespace ScanType {
enum : int { Automatic, Transparency, Flatbed, Feeder, BothSides, BothSidesBackFirst, BackSide };
}
// Bits of Feeder
namespace FeederBit {
enum : int { Feeder = 0x1, Flatbed = 0x2, AutoSource = 0x10000, FeederFirst = 0x40000, StopStep = 0x8000000 };
}
