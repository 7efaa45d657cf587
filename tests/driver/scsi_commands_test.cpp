// What goes over the wire: each command and its data, as they are built and with fields set
#include "driver/scsi/command_set.h"
#include "tests/hex.h"
#include <functional>
#include <gtest/gtest.h>

namespace {

template <const auto& Layout> std::string Built(std::function<void(Command<Layout>&)> fill = [](auto&) {}) {
    Command<Layout> command;
    fill(command);
    return ToHex(command.GetBuffer());
}

std::string Zeros(int count) {
    std::string text;
    while (count-- > 0) text += " 00";
    return text;
}

TEST(ScsiCommands, BytesOnTheWire) {
    const struct {
        std::string built, expected;
    } cases[] = {
        {Built<TestUnitReadyCDB>(), "00 00 00 00 00 00"},
        {Built<SenseCDB>(), "03 00 00 00 0E 00"},
        {Built<ReceiveDiagnosticResultsCDB>(), "1C 00 00 00 08 00"},
        {Built<InquiryCDB>(), "12 00 00 00 24 00"},
        {Built<InquiryPageF0CDB>(), "12 01 F0 00 1E 00"},
        {Built<ModeSelectCDB>(), "15 10 00 00 0C 00"},
        {Built<ModeSelectUnitsPage>([](auto& page) { page.template Set<"MeasurementUnitDivisor">(300); }),
         "00 00 00 00 03 06 00 00 01 2C 00 00"},
        {Built<SetWindowCDB>(), "24 00 00 00 00 00 00 00 34 00"},
        {Built<SetWindowData>(), "00 00 00 00 00 00 00 2C 00 00 01 2C 01 2C 00 00 00 00 00 00 00 00 00 00 09 F0 "
                                 "00 00 0C E4 00 80 00 00 01" +
                                     Zeros(17)},
        {Built<DefineScanModeCDB>(), "D6 10 00 00 14 00"},
        {Built<DefineScanModeData>(), "00 00 00 00 32 0E 00 00 00 00 40" + Zeros(9)},
        {Built<ObjectPositionCDB>([](auto& cdb) { cdb.template Set<"PositionFunction">(2); }), "31 02" + Zeros(8)},
        {Built<ScanCDB>(), "1B 00 00 00 01 00"},
        {Built<ScanData>(), "00 01"},
        {Built<StopBatchCDB>(), "D8 00 00 00 00 00 00"},
        {Built<ReadImageCDB>([](auto& cdb) { cdb.template Set<"TransferLength">(65504); }),
         "28 00 00 00 00 00 00 FF E0 00"},
        {Built<ReadShadingCDB>([](auto& cdb) {
             cdb.template Set<"DataTypeCode">(0x91);
             cdb.template Set<"DataType">(10);
             cdb.template Set<"Resolution">(30);
             cdb.template Set<"TransferLength">(7200);
         }),
         "28 00 91 00 0A 1E 00 1C 20 00"},
        {Built<ReadGammaCDB>(), "28 00 03 00 00 00 00 01 00 00"},
        {Built<SendGammaCDB>([](auto& cdb) { cdb.template Set<"TransferIdentification">(0xD000); }),
         "2A 00 03 00 D0 00 00 01 00 00"},
        {Built<ReadServiceCDB>(), "28 00 8C 00 00 00 00 00 00 00"},
        {Built<SendServiceCDB>(), "2A 00 8C 00 00 00 00 00 80 00"},
        {Built<SendServiceData>([](auto& data) { data.template Set<"PaperSupply">(12345); }),
         "00 00 00 00 00 00 30 39" + Zeros(120)},
        {Built<ReadPaperCDB>(), "28 00 8B 00 00 00 00 00 01 00"},
        {Built<ReadPanelCDB>([](auto& cdb) { cdb.template Set<"TransferLength">(8); }),
         "28 00 84 00 00 00 00 00 08 00"},
        {Built<SendPanelCDB>([](auto& cdb) { cdb.template Set<"DataTypeCode">(0x84); }),
         "2A 00 84 00 00 00 00 00 08 00"},
        {Built<SendPanelData>([](auto& data) {
             data.template Set<"NPPositive">(1);
             data.template Set<"Brightness">(128);
             data.template Set<"PanelCounter">(0x12345);
         }),
         "00 02 80 00 00 01 23 45"},
        {Built<LockKeyCDB>(), "E2 00 00 00 00 00 00 00 02 00"},
        {Built<UnlockKeyCDB>(), "E3 00 00 00 00 00 00 00 02 00"},
        {Built<ImprinterReadCDB>(), "28 00 8E 00 00 00 00 00 52 00"},
    };
    for (const auto& [built, expected] : cases) EXPECT_EQ(built, expected);

    const std::pair<int, int> lengths[] = {
        {SenseData.length, 14},     {InquiryPageF0Data.length, 30},    {ReadServiceData.length, 128},
        {ReadPanelData.length, 8},  {SetWindowData.length, 52},        {ReadPaperData.length, 1},
        {LockKeyCDBData.length, 2}, {ImprinterReadCDBData.length, 82}, {ReceiveDiagnosticResultsData.length, 8},
        {InquiryData.length, 111}};
    for (const auto& [length, expected] : lengths) EXPECT_EQ(length, expected);
}

TEST(ScsiCommands, FieldsKeepTheirNeighbours) {
    Command<DefineScanModeData> page;
    page.Set<"MF">(3);    // one bit of it fits
    page.Set<"BATCH">(2); // none
    page.Set<"AUTO_SIZE">(1);
    page.Set<"MaximumNumberOfDocumentsInBatchMode">(0x12345);
    EXPECT_EQ(ToHex(page.GetBuffer().subspan(10, 4)), "A0 00 23 45");
    EXPECT_EQ(page.Get<"MF">(), 1);
    EXPECT_EQ(page.Get<"PageCode">(), 0x32);
    EXPECT_EQ(page.Get<"MaximumNumberOfDocumentsInBatchMode">(), 0x2345);

    Command<SenseData> sense;
    const unsigned char bytes[] = {0xF0, 0, 0x20, 0xFF, 0xFF, 0xFF, 0xFE, 6, 0, 0, 0, 0, 0x2C, 0x01, 0x99};
    sense.CopyFrom(bytes);
    EXPECT_EQ(sense.Get<"ILI">(), 1);
    EXPECT_EQ(sense.Get<"SenseKey">(), 0);
    EXPECT_EQ(sense.Get<"dwInformationBytes">(), -2);
    EXPECT_EQ(sense.Get<"wSenseCodeQualifier">(), 0x2C01);
}

} // namespace
