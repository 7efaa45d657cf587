#include "tests/driver/jobs/job_sheets.h"
#include "tests/drawn_sheets.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace {
using enum JobSide::Print;
constexpr Extent A6 = JobSheet::A6, Small = JobSheet::Small;

// clang-format off
constexpr JobSheet Sheets[] = {
    {"letter",      A6,     0, {Letter, 0, "A1"},   {Form, 0, "A2"}},
    {"front",       A6,     0, {Form, 0, "B2"},     {}},
    {"back",        A6,     0, {},                  {Form, 0, "C3"}},
    {"white",       A6,     0, {},                  {}},
    {"turned",      A6,     0, {Letter, 90, "D4"},  {Letter, 180}},
    {"small",       Small,  0, {Form, 0, "E5"},     {Letter, 270, "F6"}},
    {"smallWhite",  Small,  0, {},                  {}},
    {"crooked",     Small,  3, {Letter, 180, "G7"}, {}},
    {"crookedBack", Small, -2, {},                  {Letter, 90, "H8"}},
    {"card",  {56, 36},     3, {Form, 0, "J0"},     {}},
    {"loose",       Small,  0, {Letter, 0, "K1"},   {}, 4},
    {"patchII",     Small,  0, {Patch, 0, "WnnW"},  {}},
    {"patchIII",    Small, -2, {Patch, 0, "WnWn"},  {Form}},
    {"patchT",      A6,     0, {Patch, 0, "nWnW"},  {Form, 0, "I9"}},
    {"patchVI",     Small,  0, {Patch, 0, "nnWW"},  {}},
};
// clang-format on

// A side's number is a row of squares, one for each set bit.
constexpr int NumberBits = 5;
constexpr std::uint8_t NumberBlue = 200; // without red and green: nearly black in grey
constexpr double Margin = 10, Square = 8, BarsTop = 21, BarsWidth = 14.5, TextTop = 33, BelowPatch = 45;
constexpr double PatchTop = 12, PatchBottom = 34;
constexpr double Overlap = 0.1; // rounding would leave a line between two squares

int NumberOf(const JobSheet& sheet, bool isBack) { return 2 * int(&sheet - Sheets) + 1 + isBack; }
double NumberTop(const JobSide& side) { return side.print == Patch ? BelowPatch : Margin; }
Extent PrintOf(const JobSheet& sheet, const JobSide& side) { return sheet.paper.Around(side.turn); }
double Radians(double degrees) { return degrees * std::numbers::pi / 180; }

platform::Bitmap OnBlackGround(const platform::Bitmap& paper, double degrees, int ground) {
    const Extent box = Extent{double(paper.width), double(paper.height)}.Around(degrees).Grown(ground);
    platform::Bitmap picture{int(std::lround(box.width)), int(std::lround(box.length)), 3};
    picture.pixels.resize(size_t(picture.width) * picture.height * 3);
    const Point step = Point{1, 0}.Turned(-degrees);
    const std::uint8_t* const from = paper.pixels.data();
    std::uint8_t* to = picture.pixels.data();
    const int width = paper.width, height = paper.height;
    for (int line = 0; line < picture.height; ++line) {
        const Point first = Point{0.5 - picture.width / 2.0, line + 0.5 - picture.height / 2.0}.Turned(-degrees);
        double x = first.x + width / 2.0, y = first.y + height / 2.0;
        for (const std::uint8_t* const end = to + picture.width * 3; to != end; to += 3, x += step.x, y += step.y)
            if (x >= 0 && x < width && y >= 0 && y < height) {
                const std::uint8_t* const pixel = from + (int(y) * width + int(x)) * 3;
                to[0] = pixel[0], to[1] = pixel[1], to[2] = pixel[2];
            }
    }
    return picture;
}

// What is black in these lines becomes blue.
platform::Bitmap InColour(const platform::Bitmap& grey, int firstBlue, int blueLines) {
    platform::Bitmap picture{grey.width, grey.height, 3, std::vector<std::uint8_t>(grey.pixels.size() * 3)};
    const std::uint8_t* from = grey.pixels.data();
    std::uint8_t* to = picture.pixels.data();
    for (int line = 0; line < grey.height; ++line) {
        const std::uint8_t leastBlue = line >= firstBlue && line < firstBlue + blueLines ? NumberBlue : 0;
        for (const std::uint8_t* const end = from + grey.width; from != end; ++from, to += 3)
            to[0] = to[1] = *from, to[2] = *from | leastBlue;
    }
    return picture;
}

std::shared_ptr<const platform::Bitmap> Draw(const JobSheet& sheet, bool isBack) {
    const JobSide& side = sheet.SideOf(isBack);
    const Extent print = PrintOf(sheet, side);
    DrawnSide drawn(print.width, print.length);
    for (int bit = 0; bit < NumberBits && side.print != Blank; ++bit)
        if (NumberOf(sheet, isBack) >> bit & 1)
            drawn.Black(Margin + bit * Square, NumberTop(side), Square + Overlap, Square);
    if (side.print == Patch) drawn.Patch(side.code);
    if (side.print == Letter) drawn.Text(TextTop);
    if (side.HasBarcode()) drawn.Barcode(korbar::Code128, side.code, Margin, BarsTop);
    const double degrees = side.turn + sheet.degrees;
    platform::Bitmap paper = InColour(drawn.Picture(), DrawnSide::Pixels(NumberTop(side)), DrawnSide::Pixels(Square));
    if (degrees != 0 || sheet.ground != 0) paper = OnBlackGround(paper, degrees, DrawnSide::Pixels(sheet.ground));
    return std::make_shared<platform::Bitmap>(std::move(paper));
}
} // namespace

Point Point::Turned(double degrees) const {
    const double sine = std::sin(Radians(degrees)), cosine = std::cos(Radians(degrees));
    return {x * cosine - y * sine, x * sine + y * cosine};
}

Extent Extent::Around(double degrees) const {
    const double sine = std::abs(std::sin(Radians(degrees))), cosine = std::abs(std::cos(Radians(degrees)));
    return {width * cosine + length * sine, width * sine + length * cosine};
}

std::span<const JobSheet> JobSheet::All() { return Sheets; }

const JobSheet& JobSheet::Named(std::string_view name) {
    const auto found = std::ranges::find(Sheets, name, &JobSheet::name);
    if (found == std::end(Sheets)) throw std::invalid_argument("no such sheet");
    return *found;
}

Shade JobSheet::ShadeAt(bool isBack, Point fromMiddle) const {
    if (std::abs(fromMiddle.x) > paper.width / 2 || std::abs(fromMiddle.y) > paper.length / 2) return Shade::Ground;
    const JobSide& side = SideOf(isBack);
    if (side.print == Blank) return Shade::White;
    const Extent print = PrintOf(*this, side);
    const Point upright = fromMiddle.Turned(-side.turn);
    const double x = upright.x + print.width / 2, y = upright.y + print.length / 2;
    const auto isIn = [](double value, double first, double end) { return value >= first && value < end; };
    if (isIn(x - Margin, 0, NumberBits * Square) && isIn(y - NumberTop(side), 0, Square))
        return NumberOf(*this, isBack) >> int((x - Margin) / Square) & 1 ? Shade::Blue : Shade::White;
    const bool isPrinted =
        (side.print == Patch && isIn(y, PatchTop, PatchBottom)) ||
        (side.print == Letter && isIn(y, TextTop, print.length - Square) && isIn(x, Square, print.width - Square)) ||
        (side.HasBarcode() && isIn(x - Margin, 0, BarsWidth) && isIn(y - BarsTop, 0, DrawnSide::BarLength));
    return isPrinted ? Shade::Mixed : Shade::White;
}

Point JobSheet::BarcodeMiddle(bool isBack) const {
    const Extent print = PrintOf(*this, SideOf(isBack));
    return Point{Margin + (BarsWidth - print.width) / 2, BarsTop + (DrawnSide::BarLength - print.length) / 2}.Turned(
        SideOf(isBack).turn);
}

const platform::Sheet& JobSheet::Drawn() const {
    static std::map<const JobSheet*, platform::Sheet> drawn;
    const auto [entry, isNew] = drawn.try_emplace(this);
    platform::Sheet& sheet = entry->second;
    if (isNew) {
        constexpr int UnitsPerPixel = platform::UnitsPerInch / DrawnSide::Dpi;
        sheet.name = name;
        sheet.pictures = {Draw(*this, false), Draw(*this, true)};
        sheet.width = sheet.pictures[0]->width * UnitsPerPixel;
        sheet.length = sheet.pictures[0]->height * UnitsPerPixel;
    }
    return sheet;
}
