// A sheet is read once for each detector. Whichever of these readings fails, the next stack is as good as any.
#include "tests/driver/detection/reading_host.h"

using namespace testing;

namespace {
class EachReading : public TestWithParam<bool> {
protected:
    void PutStack() {
        static const std::vector stack = {
            SheetOf("II", DrawnSide().Patch("WnnW")),
            SheetOf("letter", DrawnSide().Barcode(korbar::Code128, "X", 20, 10).Text(30, 80).Turn(180))};
        platform::Advance(3000); // an empty feeder is remembered for a while
        host.scanner.EmptyFeeder();
        host.scanner.AddSheets(stack);
    }
    void ExpectAGoodScan() {
        PutStack();
        const std::vector<host::Page> pages = host.ReadAll();
        ASSERT_EQ(pages.size(), 3u);
        EXPECT_TRUE(pages[0].separates && !pages[1].separates && !pages[2].separates);
        EXPECT_THAT(pages[1],
                    AllOf(Field(&host::Page::turn, Eq(std::nullopt)), Field(&host::Page::barcodes, IsEmpty())));
        EXPECT_THAT(pages[2], AllOf(Field(&host::Page::turn, 180), Field(&host::Page::barcodes, SizeIs(1))));
    }

    ReadingHost host{"PatchcodeEnable=1, RecognizeDirection=1, BarcodeEnable=1, ScanAhead=" +
                     std::to_string(GetParam())};
};
} // namespace

INSTANTIATE_TEST_SUITE_P(, EachReading, Bool(), [](const auto& test) { return test.param ? "Ahead" : "Alone"; });

TEST_P(EachReading, JamsOnce) {
    ExpectAGoodScan();
    const int readings = int(std::ranges::count(host.scanner.Commands(), "RESCAN", &platform::CommandRecord::name));
    ASSERT_GT(readings, 6);
    for (int reading = 1; reading < readings; ++reading) {
        SCOPED_TRACE(reading);
        PutStack();
        host.scanner.SetFault({"RESCAN", platform::PaperJam, reading});
        EXPECT_THAT([&] { host.ReadAll(); }, Throws<host::DriverError>(Field(&host::DriverError::code, PixError::Jam)));
        host.ClosePage();
        ExpectAGoodScan();
    }
}
