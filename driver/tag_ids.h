// Further settings by the numbers that hosts and messages between the threads know them by
#pragma once
#include "sdklib/tag_ids.h"

namespace TagId {
enum : int {
    All = 0, // where one setting or all are meant
    PageSize = 1294,
    TagAutoSize = 1403,
    EndorserString = 1411,
    EndorserIncStart = 1412,
    BarcodeEnable = 1691,
    WindowCountBack = 1707,
    WindowCountFront = 1708,
    BarDataType = 1730,
    BarDataXPosition = 1731,
    BarDataYPosition = 1732,
    BarDataWidth = 1733,
    BarDataLength = 1734,
    BarDataText = 1735,
    LastPageSide = 1791,
    PreScan = 1807,
    RecognizeDirection = 1840,
    ScannerPanelCounter = 1846,
    ScannerTotalCounter = 1847,
    ScanSide = 2122,
    LastPageEndorser = 5086,
    PatchcodeEnable = 5314,
    EndorserIncStart2 = 5332,
    TwainScanMode = 5363,
    TagBlankSkip = 5440,
    // Between the threads only
    ProcessThisPage = 2099, // 0: the filters leave the page as it is
    CarriedMessage = 2157,  // a message for the host, behind the page
    ImageData = 2159,       // the further images that were made of the page
    ForwardTags = 2169,
    AddonInfo = 2174
};
}
