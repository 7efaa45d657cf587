// The pages of DEFINE SCAN MODE that are the same for all families
#pragma once
#include "driver/scsi/command_set.h"

class SDK_DRIVERC;

// clang-format off
inline constexpr CommandLayout DefineScanModeDataDropOut{
    "DefineScanModeDataDropOut",
    {Area("reserved", 3), Byte("BlockDescriptorLength"),
     Container(), Bits("Renewal", 0x80), Bits("DropOutPageCode", 0x3F, 0x36), Byte("DropOutPageLength", 14),
     Area("reserved", 1), Byte("EdgeEmphasisIntensity"), Area("reserved", 1), Byte("AEIntensity"), Area("reserved", 1),
     Byte("FrontDropOutColor"), Byte("BackDropOutColor"), Byte("FrontEmphasisColor"), Byte("BackEmphasisColor"),
     Byte("FrontFilterMode"), Byte("BackFilterMode"), Container(), Bits("TextEmphasis", 0x10),
     Bits("ComplementThinLine", 0x08), Bits("EraseNotch", 0x04), Bits("EraseWhiteDot", 0x02),
     Bits("EraseBlackDot", 0x01), Area("reserved", 2)}};

inline constexpr CommandLayout DefineScanModeDateData{
    "DefineScanModeDateData",
    {Area("reserved", 3), Byte("BlockDescriptorLength"), Container(), Bits("PageCode", 0x3F, 0x37),
     Byte("PageLength", 14), Word("Year"), Byte("Month"), Byte("Day"), Byte("Hour"), Byte("Minute"), Byte("Second"),
     Area("reserved", 7)}};

static_assert(DefineScanModeDataDropOut.length == 20 && DefineScanModeDateData.length == 20);
// clang-format on

enum ScanSideCode { FrontSide, BackSide, BothSides, BackThenFront };

void SendScanModePage(SDK_DRIVERC& driver, const SDKCmdC& page);
// Sets m_bBatchMode, and answers how many sheets are still wanted; 0: no limit. A prescan takes one.
unsigned short LimitBatch(SDK_DRIVERC& driver, bool batch);
bool PrintsOnPaper(SDK_DRIVERC& driver);
void SendImprinterPages(SDK_DRIVERC& driver); // date and text, where one is printed or added to the image
