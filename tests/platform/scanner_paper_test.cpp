#include "tests/platform/scanner_host.h"

#include <random>
#include <sstream>

namespace {

// Each side of each sheet is one pixel: 1F and 1B are front and back of the first sheet.
std::vector<platform::Sheet> NumberedSheets(int count) {
    std::vector<platform::Sheet> sheets;
    for (int i = 1; i <= count; ++i) {
        const auto pixel = [i](int side) {
            return std::make_shared<const platform::Bitmap>(
                platform::Bitmap{1, 1, 1, {static_cast<std::uint8_t>(i * 16 + side)}});
        };
        sheets.emplace_back().pictures = {pixel(0xF), pixel(0xB)};
        sheets.back().name = std::to_string(i);
    }
    return sheets;
}

std::string Step(const AspiHost& host, const std::string& step) {
    static constexpr struct {
        const char *name, *cdb, *data;
    } Steps[] = {
        {"load", LoadSheet, ""},
        {"eject", EjectSheet, ""},
        {"stop", StopBatch, ""},
        {"scan", ScanOne, "00"},
        {"scan-back", ScanOne, "01"},
        {"scan-both", ScanTwo, "0001"},
        {"again-front", Rescan, "00"},
        {"again-back", Rescan, "01"},
        {"drop-front", Discard, "00"},
        {"drop-back", Discard, "01"},
        {"keep", DefineMode, "00000000 30 0E 00 00 00 09 00000000 00000000 0000"},
        {"back-first", DefineMode, "00000000 32 0E 03 00 0000 00 00 0000 00 00 0000 0000"},
        {"batch", DefineMode, "00000000 32 0E 00 00 0000 40 00 0000 00 00 0000 0000"},
        {"batch-of-1", DefineMode, "00000000 32 0E 00 00 0000 40 00 0001 00 00 0000 0000"},
    };
    if (step == "image") {
        const Reply image = host.ReadWholeImage(2);
        return image.data.size() == 1 ? ToHex(image.data) : image.result;
    }
    if (step == "jam") {
        platform::TheScanner().SetFault({"IMAGE", platform::PaperJam});
        return host.ReadImage(1).result;
    }
    for (const auto& each : Steps)
        if (step == each.name) return host.Write(each.cdb, each.data).result;
    return "no such step: " + step;
}

} // namespace

TEST_F(ScannerTest, MovesSheets) {
    const struct {
        const char *steps, *answers;
        const char* lost; // sheets that left the scanner unread
    } Cases[] = {
        {"load load scan image image load", "good good good 1F 5/2C00 3/3A00", ""},
        {"scan image scan image load scan scan image", "good 1F good 2F good good 5/2C00 3F", ""},
        {"scan-both image image image", "good 1F 1B 5/2C00", ""},
        {"back-first scan-both image image", "good good 1B 1F", ""},
        {"eject load eject scan-back image", "good good good good 2B", "1"},
        {"image load image", "5/2C00 good 5/2C00", ""},
        {"batch scan-both image image image image load image image image", "good good 1F 1B 2F 2B good 3F 3B 3/3A00",
         ""},
        {"batch-of-1 scan image image load eject load scan image", "good good 1F 5/2C00 good good good good 2F", ""},
        {"stop load", "good good", ""},
        {"load stop image again-front eject scan image", "good good 5/2C00 5/2C00 good good 2F", "1"},
        {"batch scan image load stop stop image image load eject load",
         "good good 1F good good good 2F 3/3A00 3/3A00 good good", ""},
        {"batch scan stop image image scan image image", "good good good 1F 3/3A00 good 2F 3F", ""},
        {"batch scan stop jam load", "good good good 3/8000 good", ""},
        {"keep scan-both image load image image again-back image again-back again-front image load",
         "good good 1F good 1B 5/2C00 good 1B good good 1F good", ""},
        {"keep scan-both again-back image drop-back again-back drop-front image load scan image",
         "good good good 1B good 5/2C00 good 5/2C00 good good 2F", ""},
        {"batch keep scan drop-front image drop-front again-front image", "good good good good 2F good good 3F", "1"},
    };
    for (const auto& each : Cases) {
        SCOPED_TRACE(each.steps);
        platform::ResetScanners();
        platform::Scanner& scanner = platform::TheScanner();
        const AspiHost host;
        scanner.AddSheets(NumberedSheets(std::string_view(each.steps).starts_with("load load") ? 1 : 3));
        for (const char* id : {"00", "01"}) // one pixel in the middle
            host.Write(SetWindow, std::string("00000000 0000002C ") + id +
                                      "00 0064 0064 00001C20 00000960 0000000C 0000000C"
                                      "80 80 80 02 08 0000 20 0000 00 00 00000000000000000000");
        std::istringstream steps(each.steps);
        std::string answers;
        for (std::string step; steps >> step;) answers += (answers.empty() ? "" : " ") + Step(host, step);
        EXPECT_EQ(answers, each.answers);
        std::string lost;
        for (const platform::EjectedSheet& sheet : scanner.Ejected())
            if (sheet.end == platform::SheetEnd::Unscanned) lost += sheet.name;
        EXPECT_EQ(lost, each.lost);
    }
}

// A host can be in the middle of anything when the scanner is switched off and on, or the host itself starts anew.
TEST_F(ScannerTest, AnswersAnyCommandAtAnyTime) {
    constexpr char Window[] = "00000000 0000002C 0000 0064 0064 00001C20 00000000 00000078 00000078"
                              "80 80 80 02 08 0000 20 0000 00 00 00000000000000000000";
    const struct {
        const char *cdb, *data;
    } Commands[] = {
        {TestUnitReady, ""},
        {LoadSheet, ""},
        {EjectSheet, ""},
        {StopBatch, ""},
        {ScanOne, "00"},
        {ScanOne, "01"},
        {ScanTwo, "0001"},
        {Rescan, "00"},
        {Rescan, "01"},
        {Discard, "00"},
        {Discard, "01"},
        {SetWindow, Window},
        {DefineMode, "00000000 30 0E"},
        {DefineMode, "00000000 32 0E"},
        {DefineMode, "00000000 36 0E"},
    };
    std::minstd_rand random(1);
    const auto below = [&](std::size_t count) { return random() % count; };
    const AspiHost host;
    for (int step = 0; step < 20'000; ++step) {
        if (below(50) == 0) platform::ResetScanners();
        if (below(3) == 0) platform::TheScanner().AddSheets(NumberedSheets(1));
        const auto& [cdb, text] = Commands[below(std::size(Commands))];
        Bytes data = FromHex(text);
        if (cdb == DefineMode) data.resize(20);
        if (data.size() >= 20) // anything behind the header
            for (std::size_t change = below(4); change > 0; --change)
                data[6 + below(data.size() - 6)] = static_cast<BYTE>(1 << below(8));
        EXPECT_NE(host.Send(FromHex(cdb), data.empty() ? 0 : SRB_DIR_OUT, data).result, "");
        EXPECT_NE(host.ReadImage(1 + below(200)).result, "");
    }
    host.Do(EjectSheet);
    EXPECT_EQ(host.Do(TestUnitReady).result, "good");
}

// The host sends a text with its counters once; the scanner counts on and tells the text as it stands.
TEST_F(ScannerTest, PrintsTextWithCounters) {
    constexpr char Text[] = "No.[08.99] \\[ \\YMD \\TIME";
    const auto imprinterPage = [&](const char* rules) {
        Bytes page = FromHex("00000000 34 54");
        page.insert(page.end(), Text, Text + sizeof Text);
        page.resize(77);
        const Bytes counters = FromHex(rules);
        page.insert(page.end(), counters.begin(), counters.end());
        page.resize(90);
        return ToHex(page);
    };
    const auto file = [](bool isNew) {
        return std::string("00000000 32 0E 0000 0000 0000 0000 ") + (isNew ? "80" : "00") + "00 0000 0000";
    };
    constexpr char Print[] = "00000000 30 0E 01 00 0000 00000000 00000000 0000";
    const struct {
        const char* rules; // when, step, reset when, reset value; one byte between the counters
        bool newFile[3];
        const char *printed, *next;
    } Cases[] = {
        {"03 01 04 00 00 04 01 04 00", {true, true, false}, "08.01", "08.02"}, // every page; never
        {"03 01 00 05 00 00 02 04 00", {true, true, false}, "12.06", "12.07"}, // starts again; with each file
        {"04 01 04 00 00 03 01 04 00", {false, false, false}, "10.99", "11.99"},
    };
    const AspiHost host;
    for (const auto& each : Cases) {
        platform::TheScanner().AddSheets(std::vector<platform::Sheet>(3));
        EXPECT_EQ(host.Write(DefineMode, "00000000 37 0E 07D2 0B 05 0C 1E 0F 00 00000000 0000").result, "good");
        EXPECT_EQ(host.Write("D6 10 00 00 5A 00", imprinterPage(each.rules)).result, "good");
        EXPECT_EQ(host.Write(DefineMode, Print).result, "good");
        for (const bool isNew : each.newFile) {
            host.Write(DefineMode, file(isNew));
            EXPECT_EQ(host.Write(ScanTwo, "0001").result, "good");
            host.Do(EjectSheet);
        }
        const Bytes printed = host.Read("28 00 8E 00 00 00 00 00 52 00", 82).data;
        EXPECT_EQ(std::string(printed.begin() + 2, printed.begin() + 2 + printed[1]),
                  std::string("No.") + each.printed + " [ 2002/11/05 12:30:15");
        const Bytes page = host.Read("D5 10 34 00 5A 00", 90).data;
        EXPECT_EQ(std::string(page.begin() + 10, page.begin() + 15), each.next);
    }
}
