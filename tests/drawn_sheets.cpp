#include "tests/drawn_sheets.h"
#include <cmath>
#include <leptonica/allheaders.h>
#include <map>
#include <numbers>
#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>

namespace {
constexpr double Inch = 25.4, Margin = 8;
constexpr unsigned char Ink = 0, Paper = 255;

// '1' for each black module
std::string Modules(korbar::Type type, const std::string& text) {
    using enum ZXing::BarcodeFormat;
    static const std::map<korbar::Type, ZXing::BarcodeFormat> formats = {
        {korbar::Ean8, EAN8},         {korbar::Ean13, EAN13},     {korbar::Code39, Code39},
        {korbar::Interleaved25, ITF}, {korbar::Codabar, Codabar}, {korbar::UpcE, UPCE},
        {korbar::Code93, Code93},     {korbar::Code128, Code128}, {korbar::UpcA, UPCA}};
    const ZXing::BitMatrix bars = ZXing::MultiFormatWriter(formats.at(type)).setMargin(0).encode(text, 0, 1);
    std::string modules;
    for (int x = 0; x < bars.width(); ++x) modules += bars.get(x, 0) ? '1' : '0';
    return modules;
}

// Two or five digits, whose check lies in the choice between two sets of patterns
std::string AddonModules(const std::string& digits) {
    constexpr const char* FirstSet[] = {"0001101", "0011001", "0010011", "0111101", "0100011",
                                        "0110001", "0101111", "0111011", "0110111", "0001011"};
    constexpr const char* SetsOfTwo[] = {"11", "12", "21", "22"};
    constexpr const char* SetsOfFive[] = {"22111", "21211", "21121", "21112", "12211",
                                          "11221", "11122", "12121", "12112", "11212"};
    int sum = 0;
    for (size_t i = 0; i < digits.size(); ++i) sum += (digits[i] - '0') * (i % 2 ? 9 : 3);
    const char* const sets = digits.size() == 2 ? SetsOfTwo[std::stoi(digits) % 4] : SetsOfFive[sum % 10];
    std::string modules = "000000000"
                          "1011";
    for (size_t i = 0; i < digits.size(); ++i) {
        const std::string first = FirstSet[digits[i] - '0'];
        std::string second(first.rbegin(), first.rend());
        for (char& module : second) module = module == '1' ? '0' : '1';
        modules += (i ? "01" : "") + (sets[i] == '1' ? first : second);
    }
    return modules;
}
} // namespace

DrawnSide::DrawnSide(double width, double length) : m_Picture{Pixels(width), Pixels(length)} {
    m_Picture.pixels.assign(size_t(m_Picture.width) * size_t(m_Picture.height), Paper);
}

void DrawnSide::Fill(int x, int y, int width, int height) {
    if (x + width > m_Picture.width || y + height > m_Picture.height) throw std::out_of_range("beside the paper");
    for (int line = y; line < y + height; ++line)
        std::fill_n(&m_Picture.pixels[size_t(line * m_Picture.width + x)], width, Ink);
}
DrawnSide& DrawnSide::Black(double x, double y, double width, double length) {
    Fill(Pixels(x), Pixels(y), Pixels(width), Pixels(length));
    return *this;
}

DrawnSide& DrawnSide::Text(double top, double bottom, std::string_view sentence) {
    constexpr int Points = 8;
    std::string text;
    while (text.size() < 9000) text += sentence;
    const int left = Pixels(Margin), first = Pixels(top), width = m_Picture.width - 2 * left;
    const int height = (bottom > 0 ? Pixels(bottom) : m_Picture.height - left) - first;
    L_BMF* font = bmfCreate(nullptr, Points);
    PIX* block = pixCreate(width, height, 1);
    pixSetTextblock(block, font, text.c_str(), 1, 0, font->lineheight, width, 0, nullptr);
    for (int y = 0; y < height; ++y) {
        const l_uint32* const line = pixGetData(block) + y * pixGetWpl(block);
        unsigned char* const pixels = &m_Picture.pixels[size_t((first + y) * m_Picture.width + left)];
        for (int x = 0; x < width; ++x)
            if (line[x / 32] >> (31 - x % 32) & 1) pixels[x] = Ink;
    }
    pixDestroy(&block);
    bmfDestroy(&font);
    return *this;
}

DrawnSide& DrawnSide::Dust() {
    constexpr int Specks = 20, Size = 4;
    for (int i = 1; i <= Specks; ++i)
        Fill(i * 7919 % (m_Picture.width - Size), i * 6101 % (m_Picture.height - Size), Size, Size);
    return *this;
}

DrawnSide& DrawnSide::Patch(std::string_view bars) {
    constexpr double Wide = 0.2 * Inch, Narrow = 0.08 * Inch, Length = 2.5 * Inch;
    double y = 0.5 * Inch;
    for (const char bar : bars) {
        const double thickness = bar == 'W' ? Wide : Narrow;
        Black((m_Picture.width * Inch / Dpi - Length) / 2, y, Length, thickness);
        y += thickness + Narrow;
    }
    return *this;
}

DrawnSide& DrawnSide::Barcode(korbar::Type type, const std::string& text, double x, double y, bool standing) {
    constexpr int Module = 3; // pixels
    const bool isArticle =
        type == korbar::Ean8 || type == korbar::Ean13 || type == korbar::UpcA || type == korbar::UpcE;
    const size_t blank = isArticle ? text.find(' ') : std::string::npos;
    std::string modules = Modules(type, text.substr(0, blank));
    if (blank != std::string::npos) modules += AddonModules(text.substr(blank + 1));
    for (int i = 0; i < int(modules.size()); ++i) {
        if (modules[size_t(i)] == '0') continue;
        if (standing)
            Fill(Pixels(x), Pixels(y) + i * Module, Pixels(BarLength), Module);
        else
            Fill(Pixels(x) + i * Module, Pixels(y), Module, Pixels(BarLength));
    }
    return *this;
}

DrawnSide& DrawnSide::Turn(int degrees) {
    const platform::Bitmap before = m_Picture;
    if (degrees % 180 != 0 && degrees % 90 == 0) std::swap(m_Picture.width, m_Picture.height);
    const double sine = std::sin(degrees * std::numbers::pi / 180), cosine = std::cos(degrees * std::numbers::pi / 180);
    const unsigned char* const from = before.pixels.data();
    unsigned char* to = m_Picture.pixels.data();
    for (int y = 0; y < m_Picture.height; ++y)
        for (int x = 0; x < m_Picture.width; ++x) {
            const double right = x + 0.5 - m_Picture.width / 2.0, down = y + 0.5 - m_Picture.height / 2.0;
            const double oldX = before.width / 2.0 + right * cosine + down * sine;
            const double oldY = before.height / 2.0 - right * sine + down * cosine;
            const bool isInside = oldX >= 0 && oldX < before.width && oldY >= 0 && oldY < before.height;
            *to++ = isInside ? from[int(oldY) * before.width + int(oldX)] : Paper;
        }
    return *this;
}

std::vector<unsigned char> DrawnSide::Bits() const {
    const int line = (m_Picture.width + 7) / 8;
    std::vector<unsigned char> bits(size_t(line * m_Picture.height));
    const unsigned char* pixel = m_Picture.pixels.data();
    for (int y = 0; y < m_Picture.height; ++y)
        for (int x = 0; x < m_Picture.width; ++x)
            if (*pixel++ == Ink) bits[size_t(y * line + x / 8)] |= static_cast<unsigned char>(0x80 >> x % 8);
    return bits;
}

platform::Sheet SheetOf(std::string name, const DrawnSide& front) {
    constexpr int UnitsPerPixel = platform::UnitsPerInch / DrawnSide::Dpi;
    const platform::Bitmap& picture = front.Picture();
    platform::Sheet sheet{std::move(name), picture.width * UnitsPerPixel, picture.height * UnitsPerPixel};
    sheet.pictures[0] = std::make_shared<platform::Bitmap>(picture);
    return sheet;
}
platform::Sheet SheetOf(std::string name, const DrawnSide& front, const DrawnSide& back) {
    platform::Sheet sheet = SheetOf(std::move(name), front);
    sheet.pictures[1] = std::make_shared<platform::Bitmap>(back.Picture());
    return sheet;
}
