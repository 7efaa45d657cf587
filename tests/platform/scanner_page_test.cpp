#include "tests/platform/scanner_host.h"

using platform::Rgb;
using platform::Side;

// A4 in 8-bit grey at 200 dpi, with every command that a host sends for it
TEST_F(ScannerTest, GivesAPageByteForByte) {
    platform::Scanner& scanner = platform::TheScanner();
    platform::Sheet sheet;
    sheet.name = "letter";
    sheet.painter = [](Side, int x, int y) {
        const auto grey = static_cast<std::uint8_t>(x / 6 + y / 6 * 3);
        return Rgb{grey, grey, grey};
    };
    scanner.AddSheet(sheet);

    const AspiHost host;
    EXPECT_EQ(host.Do(LoadSheet).result, "good");
    EXPECT_EQ(host.Write("15 10 00 00 0C 00", "00 00 00 00 03 06 00 00 04 B0 00 00").result, "good");
    EXPECT_EQ(host.Write(SetWindow, "00000000 0000002C 0000 00C8 00C8 000008BE 00000000 000026BE 000036CC"
                                    "80 80 80 02 08 0000 20 0000 00 00 00000000000000000000")
                  .result,
              "good");
    EXPECT_EQ(host.Write(DefineMode, "00000000 32 0E 00000000 00000000 00000000 0000").result, "good");
    EXPECT_EQ(host.Write(DefineMode, "00000000 36 0E 00 03 0000 00000000 00000000 0000").result, "good");
    EXPECT_EQ(host.Write(DefineMode, "00000000 30 0E 00 20 0000 00000000 00000000 0000").result, "good");
    EXPECT_EQ(host.Write(ScanOne, "00").result, "good");
    scanner.ForgetCommands();
    const Reply image = host.ReadWholeImage(632 * 1653);
    EXPECT_EQ(scanner.Commands().size(), 60U);
    EXPECT_EQ(image.result, "end, 55422 missing");
    EXPECT_EQ(ToHex(image.sense), "F0 00 20 00 00 D8 7E 06 00 00 00 00 00 00");
    EXPECT_EQ(host.Do(EjectSheet).result, "good");

    constexpr int Width = 1653, Lines = 2338;
    ASSERT_EQ(image.data.size(), 3'864'714U);
    Bytes expected(Width * Lines);
    for (int y = 0; y < Lines; ++y)
        for (int x = 0; x < Width; ++x) expected[y * Width + x] = static_cast<BYTE>(x + y * 3);
    EXPECT_TRUE(image.data == expected);
    EXPECT_EQ(scanner.Ejected(), (std::vector<platform::EjectedSheet>{{"letter", platform::SheetEnd::Scanned}}));
    EXPECT_EQ(host.Do(LoadSheet).result, "3/3A00");
}
