// The commands that the scanners share, and the data that travel with them. A family adds its own.
// Reserved fields have numbers so that traces tell them apart.
#pragma once
#include "driver/scsi/command_layout.h"

// clang-format off
// ---- State of the scanner ----
inline constexpr CommandLayout TestUnitReadyCDB{
    "TestUnitReadyCDB",
    {Byte("OperationCode", 0x00), Container(), Bits("LUN", 0xE0), Area("reserved_288", 3), Container(),
     Bits("VendorUnique", 0xC0), Bits("Flag", 0x02), Bits("Link", 0x01)}};

inline constexpr CommandLayout SenseCDB{
    "SenseCDB",
    {Byte("OpCode", 0x03), Byte("Lun"), Area("reserved_1066", 2), Byte("Length", 14), Byte("ControlLink")}};
inline constexpr CommandLayout SenseData{
    "SenseData",
    {Container(), Bits("ErrorCode", 0x7F), Bits("Valid", 0x80), Byte("ucSegmentNumber"),
     Container(), Bits("SenseKey", 0x0F), Bits("ILI", 0x20), Bits("EOM", 0x40), Bits("Filemark", 0x80),
     Dword("dwInformationBytes"), Byte("ucAdditionalSenseLength", 6), Dword("dwCommandSpecificInformationBytes"),
     Word("wSenseCodeQualifier")}};

inline constexpr CommandLayout ReceiveDiagnosticResultsCDB{
    "ReceiveDiagnosticResultsCDB",
    {Byte("OperationCode", 0x1C), Container(), Bits("LUN", 0xE0), Area("reserved_2224", 1), Word("TransferLength", 8),
     Container(), Bits("VendorUnique", 0xC0), Bits("Flag", 0x02), Bits("Link", 0x01)}};
inline constexpr CommandLayout ReceiveDiagnosticResultsData{
    "ReceiveDiagnosticResultsData",
    {Byte("PageCode", 0x80), Area("reserved_2235", 1), Word("PageLength", 4), Dword("ErrorCode")}};

// ---- What the scanner is ----
inline constexpr CommandLayout InquiryCDB{
    "InquiryCDB",
    {Byte("OperationCode", 0x12), Container(), Bits("EVPD", 0x01), Bits("LUN", 0xE0), Byte("PageCode"),
     Area("reserved_322", 1), Byte("AllocationLength", 36), Area("reserved_324", 1)}};
inline constexpr CommandLayout InquiryData{
    "InquiryData",
    {Byte("ucDeviceType"), Area("reserved_316", 1), Byte("ucVersion"), Byte("ucDataFormat"), Byte("ucExtraLength"),
     Area("reserved_320", 2), Byte("ucMisc"), Area("szVendorId", 8), Area("szProductId", 16),
     Area("szProductRevision", 4), Area("reserved_325", 75)}};

inline constexpr CommandLayout InquiryPageF0CDB{
    "InquiryCDB",
    {Byte("OperationCode", 0x12), Container(), Bits("EVPD", 0x01, 1), Bits("Lun", 0xE0), Byte("PageCode", 0xF0),
     Area("reserved_1149", 1), Byte("AllocationLength", 30), Area("reserved_1151", 1)}};
inline constexpr CommandLayout InquiryPageF0Data{
    "pInquiryData",
    {Byte("PeripheralDeviceType"), Byte("PageNumber"), Byte("JIS_Version"), Area("reserved_1158", 1),
     Byte("PageLength"), Word("Basic_X_Resolution"), Word("Basic_Y_Resolution"),
     Container(), Bits("ResStepY", 0x0F), Bits("ResStepX", 0xF0),
     Word("Maximum_X_Resolution"), Word("Maximum_Y_Resolution"), Word("Minimum_X_Resolution"),
     Word("Minimum_Y_Resolution"), Word("StandardResolution"), Dword("WindowWidth"), Dword("WindowLength"),
     Byte("Function"), Byte("InstalledOption")}};

// ---- Preparing a scan ----
inline constexpr CommandLayout ModeSelectCDB{
    "ModeSelectCDB",
    {Byte("OperationCode", 0x15), Container(), Bits("PF", 0x10, 1), Bits("LUN", 0xE0), Area("reserved_354", 2),
     Byte("AllocationLength", 12), Area("reserved_356", 1)}};
inline constexpr CommandLayout ModeSelectUnitsPage{
    "ModeSelectUnitsPage",
    {Area("reserved_360", 4), Container(), Bits("PageCode", 0x3F, 3), Bits("PS", 0x80), Byte("ParameterLength", 6),
     Byte("BasicMeasurementUnit"), Area("reserved_367", 1), Word("MeasurementUnitDivisor", 1200),
     Area("reserved_369", 1), Area("reserved_370", 1)}};

inline constexpr CommandLayout SetWindowCDB{
    "SetWindowCDB",
    {Byte("OperationCode", 0x24), Container(), Bits("LUN", 0xE0), Area("reserved_398", 1), Area("reserved_399", 1),
     Area("reserved_400", 1), Area("reserved_401", 1), Triple("TransferLength", 52), Byte("Control")}};
inline constexpr CommandLayout SetWindowData{
    "SetWindowData",
    {Area("reserved_407", 6), Word("WindowDescripterLength", 44), Byte("WindowIdentifier"),
     Container(), Bits("Auto", 0x01), Word("XAxisResolution", 300), Word("YAxisResolution", 300),
     Dword("XAxisUpperLeft"), Dword("YAxisUpperLeft"), Dword("WindowWidth", 2544), Dword("WindowLength", 3300),
     Byte("Brightness"), Byte("Threshold", 128), Byte("Contrast"), Byte("ImageComposition"), Byte("BitsPerPixel", 1),
     Word("HalftonePattern"), Container(), Bits("PaddingType", 0x07), Bits("RIF", 0x80), Word("BitOrdering"),
     Byte("CompressionType"), Byte("CompressionArgument"), Area("reserved_432", 6), Area("reserved_433", 1),
     Area("reserved_434", 1), Container(), Bits("GRC", 0x08), Area("reserved_438", 1)}};

inline constexpr CommandLayout DefineScanModeCDB{
    "DefineScanModeCDB",
    {Byte("OperationCode", 0xD6), Container(), Bits("PF", 0x10, 1), Bits("LUN", 0xE0), Area("reserved_548", 2),
     Byte("ParameterListLength", 20), Container(), Bits("Link", 0x01), Bits("Flag", 0x02), Bits("VendorUnique", 0xC0)}};
inline constexpr CommandLayout DefineScanModeData{
    "DefineScanModeData",
    {Area("reserved_558", 3), Byte("BlockDescriptorLength"), Container(), Bits("PageCode", 0x3F, 0x32),
     Byte("PageLength", 14), Byte("ScanSide"), Byte("Reserved"), Area("reserved_566", 2),
     Container(), Bits("AUTO_SIZE", 0x20), Bits("BATCH", 0x40, 1), Bits("MF", 0x80), Area("reserved_572", 1),
     Word("MaximumNumberOfDocumentsInBatchMode"), Area("reserved_574", 6)}};

// ---- Moving paper ----
inline constexpr CommandLayout ObjectPositionCDB{
    "ObjectPositionCDB",
    {Byte("OperationCode", 0x31), Container(), Bits("PositionFunction", 0x07, 1), Bits("LUN", 0xE0), Triple("Count"),
     Area("reserved_599", 4), Byte("Control")}};

inline constexpr CommandLayout ScanCDB{
    "ScanCDB",
    {Byte("OperationCode", 0x1B), Container(), Bits("LUN", 0xE0), Area("reserved_629", 1), Area("reserved_630", 1),
     Byte("TransferLength", 1), Byte("Control")}};
inline constexpr CommandLayout ScanData{"ScanData", {Byte("Front", 0), Byte("Back", 1)}}; // windows

inline constexpr CommandLayout StopBatchCDB{
    "StopBatchCDB",
    {Byte("OperationCode", 0xD8), Container(), Bits("LUN", 0xE0), Area("reserved_1114", 1), Area("reserved_1115", 1),
     Area("reserved_1116", 1), Area("reserved_1117", 1), Container(), Bits("VendorUnique", 0xC0),
     Bits("Reserved", 0x3C), Bits("Flag", 0x02), Bits("Link", 0x01)}};

// ---- READ and SEND: the data type tells what ----
consteval auto ReadLayout(const char* reserved, unsigned char dataType, unsigned length) {
    return CommandLayout{
        "ReadCDB",
        {Byte("OperationCode", 0x28), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode", dataType), Area(reserved, 1),
         Word("DataTypeQualifier"), Triple("TransferLength", length), Byte("Control")}};
}
consteval auto TableLayout(const char* name, unsigned char code, const char* reserved, unsigned char dataType,
                           unsigned length) {
    return CommandLayout{
        name,
        {Byte("OperationCode", code), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode", dataType), Area(reserved, 1),
         Container(), Bits("DataType", 0x0F), Byte("Resolution"), Triple("TransferLength", length), Byte("Control")}};
}

inline constexpr auto ReadImageCDB = ReadLayout("reserved_674", 0x00, 0);
inline constexpr auto ReadShadingCDB = TableLayout("ReadCDB", 0x28, "reserved_756", 0x00, 0);

inline constexpr CommandLayout ReadGammaCDB{
    "ReadGammaCDB",
    {Byte("OperationCode", 0x28), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode", 0x03), Area("reserved_883", 1),
     Word("TransferIdentification"), Triple("TransferLength", 256), Byte("Control")}};
inline constexpr CommandLayout SendGammaCDB{
    "SendGammaCDB",
    {Byte("OperationCode", 0x2A), Area("reserved_960", 1), Byte("DataTypeCode", 0x03), Area("reserved_962", 1),
     Word("TransferIdentification"), Triple("TransferLength", 256), Area("reserved_965", 1)}};

inline constexpr auto ReadServiceCDB = TableLayout("ReadCDB", 0x28, "reserved_998", 0x8C, 0);
inline constexpr CommandLayout ReadServiceData{
    "ReadServiceData",
    {Dword("FrontBackOffset"), Dword("PaperSupply"), Dword("FrontLightOnTime"), Dword("BackLightOnTime"),
     Area("reserved_1014", 48), Area("VendorUnique", 64)}};
inline constexpr auto SendServiceCDB = TableLayout("SendServiceCDB", 0x2A, "reserved_1071", 0x8C, 128);
inline constexpr CommandLayout SendServiceData{
    "SendServiceData",
    {Area("reserved_1081", 4), Dword("PaperSupply"), Dword("FrontLightOnTime"), Dword("BackLightOnTime"),
     Area("reserved_1085", 48), Area("VendorUnique", 64)}};

inline constexpr auto ReadPaperCDB = ReadLayout("reserved_1281", 0x8B, 1);
inline constexpr CommandLayout ReadPaperData{"ReadCDBData", {Container(), Bits("DocDetected", 0x01)}};

inline constexpr CommandLayout ImprinterReadCDB{
    "ImprinterReadCDB",
    {Byte("OperationCode", 0x28), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode", 0x8E), Area("reserved_2121", 1),
     Word("TransferIdentification"), Triple("TransferLength", 82), Byte("Control")}};
inline constexpr CommandLayout ImprinterReadCDBData{"ImprinterReadCDBData", {Word("Length"), Area("String", 80)}};

// ---- The operator panel ----
inline constexpr unsigned char PanelDataType = 0x84;
inline constexpr auto ReadPanelCDB = ReadLayout("reserved_1348", PanelDataType, 0);
inline constexpr CommandLayout ReadPanelData{
    "ReadCDBData",
    {Container(), Bits("StartKey", 0x80), Bits("StopKey", 0x40),
     Container(), Bits("AE", 0x80), Bits("BorderMargin", 0x40), Bits("BorderErase", 0x20), Bits("BorderFraming", 0x10),
     Bits("BorderNone", 0x08), Bits("NPAuto", 0x04), Bits("NPPositive", 0x02), Bits("NPNegative", 0x01),
     Byte("Brightness"), Byte("AEIntensity"), Byte("NumberOfPages"), Container(), Bits("Rotation", 0x01),
     Area("reserved_1375", 2)}};
inline constexpr CommandLayout SendPanelCDB{
    "SendCDB",
    {Byte("OperationCode", 0x2A), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode"), Area("reserved_1578", 1),
     Word("TransferIdentification"), Triple("TransferLength", 8), Container(), Bits("VenderUnique", 0xC0),
     Bits("Flag", 0x02), Bits("Link", 0x01)}};
inline constexpr CommandLayout SendPanelData{
    "SendCDBData",
    {Container(), Bits("StartKey", 0x80), Bits("StopKey", 0x40),
     Container(), Bits("AE", 0x80), Bits("BorderMargin", 0x40), Bits("BorderErase", 0x20), Bits("BorderFraming", 0x10),
     Bits("BorderNone", 0x08), Bits("NPAuto", 0x04), Bits("NPPositive", 0x02), Bits("NPNegative", 0x01),
     Byte("Brightness"), Byte("AEIntensity"), Dword("PanelCounter")}};

consteval auto KeyLockLayout(const char* name, unsigned char code, const char* reserved, const char* last) {
    return CommandLayout{name,
                         {Byte("OperationCode", code), Container(), Bits("LUN", 0xE0), Area(reserved, 4),
                          Triple("AllocationLength", 2), Area(last, 1)}};
}
consteval auto KeyLayout(const char* name) {
    return CommandLayout{name,
                         {Container(), Bits("StartKey", 0x80), Bits("StopKey", 0x40),
                          Container(), Bits("AEKey", 0x80), Bits("Rotation", 0x40), Bits("MinusKey", 0x20),
                          Bits("PlusKey", 0x10), Bits("BorderKey", 0x08), Bits("LightenKey", 0x04),
                          Bits("DarkenKey", 0x02), Bits("NPKey", 0x01)}};
}
inline constexpr auto LockKeyCDB = KeyLockLayout("LockKeyCDB", 0xE2, "reserved_1437", "reserved_1439");
inline constexpr auto LockKeyCDBData = KeyLayout("LockKeyCDBData");
inline constexpr auto UnlockKeyCDB = KeyLockLayout("UnlockKeyCDB", 0xE3, "reserved_1503", "reserved_1505");
inline constexpr auto UnlockKeyCDBData = KeyLayout("UnlockKeyCDBData");
// clang-format on
