#include "tests/platform/scanner_host.h"

using platform::Sense;

TEST_F(ScannerTest, AnswersEveryCommand) {
    platform::Scanner& scanner = platform::TheScanner();
    scanner.AddSheets(std::vector<platform::Sheet>(2));
    scanner.SetHardwareError(0x00028004);
    constexpr char Window[] = "00000000 0000002C 0100 0064 0064 00001C20 00000000 00000960 000004B0"
                              "80 80 80 02 08 0000 20 0000 00 00 00000000000000000000";
    constexpr char WindowOf50Dpi[] = "00000000 0000002C 0000 0032 0032 00001C20 00000000 00000960 000004B0"
                                     "80 80 80 02 08 0000 20 0000 00 00 00000000000000000000";
    const std::string gamma = "FF" + std::string(510, '7');
    const std::string service = "11223344 55667788 99AABBCC DDEEFF01" + std::string(96, '6') + std::string(128, '5');
    const struct {
        const char* cdb;
        std::size_t reads;  // bytes, or
        std::string writes; // data
        const char* answer;
    } Steps[] = {
        {"00 00 00 00 00 00", 0, "", "good"},
        {"12 00 00 00 24 00", 36, "",
         "06 00 02 02 1F 00 00 10 4F 52 56 49 4B 20 20 20 54 51 2D 37 37 33 30 58 20 20 20 20 20 20 20 20 30 2E 30 32"},
        {"12 01 F0 00 1E 00", 30, "",
         "06 F0 00 00 19 02 58 02 58 11 02 58 02 58 00 64 00 64 01 2C 00 00 1C 20 00 00 27 EA 00 40"},
        {"15 10 00 00 0C 00", 0, "00 00 00 00 03 06 00 00 04 B0 00 00", "good"},
        {"15 10 00 00 0C 00", 0, "00 00 00 00 03 06 00 00 02 58 00 00", "5/2600"},
        {"1C 00 00 00 08 00", 8, "", "80 00 00 04 00 02 80 04"},
        {"24 00 00 00 00 00 00 00 34 00", 0, Window, "good"},
        {"24 00 00 00 00 00 00 00 34 00", 0, WindowOf50Dpi, "5/2600"},

        {"28 00 80 00 00 00 00 00 10 00", 16, "", "5/2C00"},
        {"28 00 8B 00 00 00 00 00 01 00", 1, "", "01"},
        {"31 01 00 00 00 00 00 00 00 00", 0, "", "good"},
        {"28 00 80 00 00 00 00 00 10 00", 16, "", "00 00 08 BF 00 00 00 00 00 00 26 C1 00 00 36 CF"},
        {"28 00 80 00 00 01 00 00 10 00", 16, "", "00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00"},
        {"1B 00 00 00 01 00", 0, "01", "good"},
        {"28 00 00 00 00 00 00 00 04 00", 4, "", "FF FF FF FF"},
        {"C3 00 00 00 01 00", 0, "01", "5/2C00"},
        {"C4 00 00 00 01 00", 0, "01", "good"},
        {"D8 00 00 00 00 00", 0, "", "good"},
        {"D8 00 00 00 00 00 00", 0, "", "good"},
        {"31 02 00 00 00 00 00 00 00 00", 0, "", "3/3A00"},
        {"31 00 00 00 00 00 00 00 00 00", 0, "", "good"},
        {"1B 00 00 00 02 00", 0, "00 01", "good"},
        {"1B 00 00 00 01 00", 0, "02", "5/2600"},
        {"28 00 8B 00 00 00 00 00 01 00", 1, "", "00"},

        {"28 00 03 00 C4 00 00 01 00 00", 256, "", "00 01 02 03 04 05"},
        {"2A 00 03 00 C4 00 00 01 00 00", 0, gamma, "good"},
        {"28 00 03 00 C4 00 00 01 00 00", 256, "", "FF 77 77 77 77 77"},
        {"28 00 03 00 84 00 00 01 00 00", 256, "", "00 01 02 03 04 05"},
        {"28 00 84 00 00 00 00 00 08 00", 8, "", "00 00 00 00 00 00 00 00"},
        {"2A 00 84 00 00 00 00 00 08 00", 0, "C0 02 01 FF 01 02 03 04", "good"},
        {"28 00 84 00 01 00 00 00 08 00", 8, "", "00 02 01 00 01 02 03 04"},
        {"2A 00 8C 00 00 00 00 00 80 00", 0, service, "good"},
        {"28 00 8C 00 00 00 00 00 80 00", 128, "", "00 00 00 00 55 66 77 88 99 AA BB CC DD EE FF 01 00 00"},
        {"28 00 8E 00 00 00 00 00 52 00", 82, "", "00 00 00 00"},
        {"28 00 90 00 03 1E 00 00 04 00", 4, "", "00 00 00 00"},
        {"28 00 91 00 00 1E 00 00 04 00", 4, "", "FF FF FF FF"},

        {"D5 00 32 00 14 00", 20, "", "00 00 00 00 32 0E 00 00 00 00 00 00 00 00 00 00 00 00 00 00"},
        {"D6 10 00 00 14 00", 0, "00000000 B2 0E 02 01 0000 40 00 0003 80 00 0000 0000", "good"},
        {"D5 00 32 00 14 00", 20, "", "00 00 00 00 32 0E 02 01 00 00 40 00 00 03 00 00 00 00 00 00"},
        {"D6 10 00 00 14 00", 0, "00000000 36 0E 00 03 0000 00000000 00000000 0000", "good"},
        {"D6 10 00 00 14 00", 0, "00000000 30 0E 00 20 0000 00000000 00000000 0000", "good"},
        {"D6 10 00 00 14 00", 0, "00000000 37 0E 07D2 0B 05 0C 1E 0F 00 00000000 0000", "good"},
        {"D6 10 00 00 14 00", 0, "00000000 31 0E 00 00 0000 00000000 00000000 0000", "5/2600"},
        {"D5 10 34 00 5A 00", 90, "", "00 00 00 00 34 54 00 00"},
        {"D6 10 00 00 5A 00", 0, "00000000 34 54 41 42" + std::string(164, '0'), "good"},
        {"D5 10 34 00 5A 00", 90, "", "00 00 00 00 34 54 41 42 00"},
        {"E2 00 00 00 00 00 00 00 02 00", 0, "00 00", "good"},
        {"E3 00 00 00 00 00 00 00 02 00", 0, "00 00", "good"},

        {"03 00 00 00 0E 00", 14, "", "70 00 05 00 00 00 00 06 00 00 00 00 26 00"},
        {"03 00 00 00 0E 00", 14, "", "70 00 00 00 00 00 00 06 00 00 00 00 00 00"},
        {"A8 00 00 00 00 00 00 00 00 00 00 00", 0, "", "5/2000"},
    };
    const AspiHost host;
    for (const auto& step : Steps) {
        const Reply reply = step.reads ? host.Read(step.cdb, step.reads) : host.Write(step.cdb, step.writes);
        const std::string data = reply.result == "good" && step.reads ? ToHex(reply.data) : reply.result;
        EXPECT_TRUE(data.starts_with(step.answer)) << step.cdb << " answered " << data;
    }
    EXPECT_EQ(host.Read("28 00 80 00 00 00 00 00 10 00", 20).result, "5/2400");
    EXPECT_EQ(platform::Scanner::TakeUnfitCommands(),
              std::vector<std::string>{"28 00 80 00 00 00 00 00 10 00 read, 20 bytes"});
}

TEST_F(ScannerTest, FailsAnyCommandWithAnySense) {
    const Sense Senses[] = {{0x2, 0x04, 0x01}, {0x3, 0x36, 0x00}, {0x3, 0x3A, 0x00}, {0x3, 0x60, 0x00},
                            {0x3, 0x80, 0x00}, {0x3, 0x80, 0x01}, {0x3, 0x80, 0x02}, {0x3, 0x81, 0x01},
                            {0x3, 0x81, 0x02}, {0x3, 0x81, 0x04}, {0x3, 0x81, 0x05}, {0x4, 0x80, 0x01},
                            {0x4, 0x80, 0x04}, {0x5, 0x1A, 0x00}, {0x5, 0x20, 0x00}, {0x5, 0x24, 0x00},
                            {0x5, 0x25, 0x00}, {0x5, 0x26, 0x00}, {0x5, 0x2C, 0x00}, {0x5, 0x2C, 0x01},
                            {0x5, 0x3A, 0x00}, {0x5, 0x3D, 0x00}, {0x5, 0x55, 0x00}, {0x6, 0x29, 0x00},
                            {0xB, 0x80, 0x00}, {0xE, 0x3B, 0x0D}, {0xE, 0x3B, 0x0E}};
    constexpr char Image[] = "28 00 00 00 00 00 00 00 64 00";
    platform::Scanner& scanner = platform::TheScanner();
    const AspiHost host;
    for (const Sense& sense : Senses) {
        char expected[60];
        std::snprintf(expected, sizeof expected, "70 00 %02X 00 00 00 00 06 00 00 00 00 %02X %02X", sense.key,
                      sense.code, sense.qualifier);
        SCOPED_TRACE(expected);
        scanner.AddSheet();
        for (const char* command : {"SCAN", "IMAGE"}) scanner.SetFault({command, sense, 2, 40});
        ASSERT_EQ(host.Write(ScanOne, "00").result, "good");
        EXPECT_EQ(host.Read(Image, 100).result, "good");
        const Reply failed = host.Read(Image, 100);
        EXPECT_EQ(ToHex(failed.sense), expected);
        EXPECT_EQ(std::count(failed.data.begin(), failed.data.end(), 0), 40); // the black left of the sheet

        const bool moves = sense.key == 3 && (sense.code == 0x80 || (sense.code == 0x81 && sense.qualifier == 1));
        EXPECT_EQ(host.Read(Image, 100).result, moves ? "5/2C00" : "good");
        EXPECT_EQ(host.Do(TestUnitReady).result, "good");
        EXPECT_EQ(host.Do(EjectSheet).result, "good");
        EXPECT_EQ(scanner.Ejected().back().end, moves ? platform::SheetEnd::Jammed : platform::SheetEnd::Scanned);

        scanner.AddSheet();
        EXPECT_EQ(ToHex(host.Write(ScanOne, "00").sense), expected);
        EXPECT_EQ(host.Write(ScanOne, "00").result, moves ? "3/3A00" : "good"); // the sheet is where it was
        EXPECT_EQ(host.Do(EjectSheet).result, "good");
    }
}

TEST_F(ScannerTest, OperatorAndStateOfTheDevice) {
    platform::Scanner& scanner = platform::TheScanner();
    const AspiHost host;
    scanner.SetNotReady(2);
    scanner.SetUnitAttention();
    for (const char* answer : {"6/2900", "2/0401", "2/0401", "good"}) EXPECT_EQ(host.Do(TestUnitReady).result, answer);

    constexpr char Panel[] = "28 00 84 00 00 00 00 00 08 00";
    scanner.HoldKeys({.stop = true, .manualFeed = true});
    scanner.PressKeys({.start = true});
    scanner.PressKeys({.newFile = true}); // nobody has looked since
    EXPECT_EQ(ToHex(host.Read(Panel, 8).data), "C0 05 00 00 00 00 00 00");
    EXPECT_EQ(ToHex(host.Read(Panel, 8).data), "40 04 00 00 00 00 00 00");

    std::string seen;
    scanner.BeforeCommand([&](const std::string& name) {
        seen += name + ' ';
        if (name == "POS 1") scanner.AddSheet(); // just in time
    });
    EXPECT_EQ(host.Do(LoadSheet).result, "good");
    EXPECT_EQ(seen, "POS 1 ");
    EXPECT_EQ(scanner.CommandNames(), "TUR, TUR, TUR, TUR, PANEL, PANEL, POS 1");

    platform::FreezeClock();
    const DWORD before = GetTickCount();
    scanner.SetDelay(700);
    host.Do(TestUnitReady);
    EXPECT_EQ(GetTickCount() - before, 700U);
}
