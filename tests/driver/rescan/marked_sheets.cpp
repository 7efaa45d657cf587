#include "tests/driver/rescan/marked_sheets.h"
#include <map>
#include <set>

constexpr double BarLeft = 15, BarTop = 20, BarHeight = 10, Step = 5;

platform::Sheet MarkedSheet(int front, int back) { // most tests scan hundreds of the same few
    static std::map<std::pair<int, int>, platform::Sheet> drawn;
    const auto [sheet, isNew] = drawn.try_emplace({front, back});
    if (isNew) sheet->second = MarkedSheet(front, back, {.width = 105, .length = 148});
    return sheet->second;
}

platform::Sheet MarkedSheet(int front, int back, CrookedPaper paper) {
    const auto side = [&](int number) {
        paper.print = [number](double x, double y) {
            const bool isBar = x >= BarLeft && x < BarLeft + Step * number && y >= BarTop && y < BarTop + BarHeight;
            return isBar ? CrookedPaper::Black : CrookedPaper::White;
        };
        return CrookedSheet(paper);
    };
    platform::Sheet sheet = side(front);
    sheet.pictures[1] = side(back).pictures[1];
    sheet.name = std::to_string(front) + std::to_string(back);
    return sheet;
}

double Millimetres(const DeliveredPage& page, const char* setting) {
    return page.Tag(setting) * MillimetresPerInch / page.Tag("XResolution");
}

int NumberOn(const DeliveredPage& page, double margin) {
    const platform::Bitmap picture = PictureOf(page);
    const auto isDark = [&](double x, double y) {
        const double scale = page.Tag("XResolution") / MillimetresPerInch;
        const int column = int((x + margin) * scale), line = int((y + margin) * scale);
        return column < picture.width && line < picture.height && IsDark(picture, column, line);
    };
    const double middle = BarTop + BarHeight / 2;
    if (isDark(BarLeft - 2, middle) || isDark(BarLeft + 2, BarTop - 2)) return -1;
    int number = 0;
    while (isDark(BarLeft + Step * (number + 0.5), middle)) ++number;
    return number;
}

MarkedScans::MarkedScans(const std::string& settings, const std::function<void()>& prepare) : ScanningHost(prepare) {
    SetAll(settings);
    platform::FreezeClock();
}

void MarkedScans::SetAll(const std::string& settings) {
    Choose("PageSize=A6 - 105 x 148 mm");
    SetNumbers("ScanType=3, XResolution=100, " + settings);
}

void MarkedScans::Feed(std::initializer_list<std::pair<int, int>> sheets) {
    platform::Advance(3000); // an empty feeder is remembered for a while
    for (const auto& [front, back] : sheets) scanner.AddSheet(MarkedSheet(front, back));
}

int MarkedScans::Count(const std::string& command) {
    return int(std::ranges::count(scanner.Commands(), command, &platform::CommandRecord::name));
}

std::vector<DeliveredPage> MarkedScans::ScanAll() {
    std::vector<DeliveredPage> pages = ScanningHost::ScanAll();
    EXPECT_EQ(SheetsOut().find('?'), std::string::npos) << SheetsOut();
    std::set<int> kept;
    for (const platform::CommandRecord& command : scanner.Commands()) {
        if (command.name == "RESCAN" && command.good) kept.insert(command.data.at(0));
        if (command.name == "DISCARD") kept.erase(command.data.at(0));
        if (command.name == "POS 0") {
            EXPECT_TRUE(kept.empty()) << scanner.CommandNames();
        }
    }
    return pages;
}

std::string MarkedScans::ScanNumbers() {
    std::string numbers;
    for (const DeliveredPage& each : ScanAll())
        numbers += (numbers.empty() ? "" : " ") + std::to_string(NumberOn(each)) + "fb"[each.Tag("LastPageSide")];
    return numbers;
}
