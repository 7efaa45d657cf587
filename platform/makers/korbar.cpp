// Barcodes are read with zxing-cpp, one at a time: asked for several, it ends the process at two equal ones.
#include "platform/makers/korbar.h"
#include "platform/library_table.h"
#include "platform/makers/barcode_reader.h"
#include "platform/makers/korbar_text.h"
#include "platform/packed_bits.h"
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <functional>
#include <span>
#include <utility>

namespace korbar {

namespace {
using ZXing::BarcodeFormat;

constexpr struct Symbology {
    Type type;
    BarcodeFormat format;
} Symbologies[] = {{Ean8, BarcodeFormat::EAN8},       {Ean13, BarcodeFormat::EAN13},
                   {Code39, BarcodeFormat::Code39},   {Interleaved25, BarcodeFormat::ITF},
                   {Codabar, BarcodeFormat::Codabar}, {UpcE, BarcodeFormat::UPCE},
                   {Code93, BarcodeFormat::Code93},   {Code128, BarcodeFormat::Code128},
                   {UpcA, BarcodeFormat::UPCA},       {Pdf417, BarcodeFormat::PDF417}};

std::atomic<DebugProc> g_Debug;

struct Code {
    unsigned type;
    std::string text;
    RECT place;
};

// The part of an image that is searched, a byte a pixel. Standing codes lie in it: lines and columns are exchanged.
class Canvas {
public:
    Canvas(const IMAGEINFO& image, const RECT& area, bool exchanged);
    ZXing::ImageView View() const { return {m_Pixels.data(), m_Width, m_Height, ZXing::ImageFormat::Lum}; }
    RECT WholeCode(const ZXing::Position& read) const;
    void Erase(const RECT& box);
    RECT InImage(const RECT& box) const;

    // The reader goes along lines, and no line crosses all the bars of a code that is too crooked.
    std::vector<double> SlopesOfBars() const;
    Canvas(const Canvas& level, double slope); // moves its columns up or down, so that a code of that slope lies level

private:
    static constexpr unsigned char Black = 0, White = 255;
    const unsigned char* Line(int y) const { return &m_Pixels[size_t(y) * size_t(m_Width)]; }
    bool HaveSameBars(int y, int neighbour, const RECT& box) const;
    std::optional<int> LeanOfBars(int x, int y) const;
    int Drop(int x) const { return int(std::lround(m_Slope * ((m_Slope > 0 ? m_Width : 0) - x))); } // of a column

    RECT m_Area;
    bool m_Exchanged;
    double m_Slope = 0;
    int m_Width, m_Height;
    std::vector<unsigned char> m_Pixels;
};

Canvas::Canvas(const IMAGEINFO& image, const RECT& area, bool exchanged)
    : m_Area(area), m_Exchanged(exchanged), m_Width(area.right - area.left), m_Height(area.bottom - area.top),
      m_Pixels(size_t(m_Width) * size_t(m_Height), White) {
    const auto bits = [&](int y) { return image.lpBuffer + ptrdiff_t(y) * image.lSync; };
    if (!exchanged) {
        std::vector<unsigned char> line(size_t(area.right + 7) / 8 * 8);
        for (int y = area.top; y < area.bottom; ++y) {
            platform::UnpackBits(line.data(), bits(y), int(line.size() / 8));
            std::transform(&line[size_t(area.left)], &line[size_t(area.left)] + m_Width,
                           &m_Pixels[size_t(y - area.top) * size_t(m_Width)], std::bit_not<unsigned char>());
        }
        return;
    }
    std::swap(m_Width, m_Height);
    for (int left = area.left, right; left < area.right; left = right) {
        right = std::min(left / 8 * 8 + 8, int(area.right));
        for (int y = area.top; y < area.bottom; ++y) // along a line of the canvas
            if (const int eight = bits(y)[left / 8])
                for (int x = left; x < right; ++x)
                    m_Pixels[size_t(x - area.left) * size_t(m_Width) + size_t(y - area.top)] =
                        eight & 0x80 >> x % 8 ? Black : White;
    }
}

bool Canvas::HaveSameBars(int y, int neighbour, const RECT& box) const {
    if (neighbour < 0 || neighbour >= m_Height) return false;
    int inBoth = 0, inEither = 0;
    for (int x = box.left; x < box.right; ++x) {
        inBoth += (Line(y)[x] | Line(neighbour)[x]) == Black;
        inEither += (Line(y)[x] & Line(neighbour)[x]) == Black;
    }
    return 5 * inBoth > 3 * inEither; // more than bars have in common with a black line
}

// The reader tells only the lines that it has read.
RECT Canvas::WholeCode(const ZXing::Position& read) const {
    const auto [left, right] = std::ranges::minmax(read, {}, &ZXing::PointI::x);
    const auto [top, bottom] = std::ranges::minmax(read, {}, &ZXing::PointI::y);
    RECT box{std::clamp(left.x, 0, m_Width - 1), std::clamp(top.y, 0, m_Height - 1),
             std::clamp(right.x + 1, 1, m_Width), std::clamp(bottom.y + 1, 1, m_Height)};
    while (HaveSameBars(box.top, box.top - 1, box)) --box.top;
    while (HaveSameBars(box.bottom - 1, box.bottom, box)) ++box.bottom;
    return box;
}

void Canvas::Erase(const RECT& box) {
    for (int y = box.top; y < box.bottom; ++y)
        std::fill_n(&m_Pixels[size_t(y) * size_t(m_Width) + size_t(box.left)], box.right - box.left, White);
}

RECT Canvas::InImage(const RECT& sheared) const {
    const auto [least, most] = std::minmax({Drop(sheared.left), Drop(sheared.right)});
    const int height = m_Height - std::max(Drop(0), Drop(m_Width));
    const RECT box{sheared.left, std::max(sheared.top - most, 0), sheared.right,
                   std::min(sheared.bottom - least, height)};
    const RECT in = m_Exchanged ? RECT{box.top, box.left, box.bottom, box.right} : box;
    return {in.left + m_Area.left, in.top + m_Area.top, in.right + m_Area.left, in.bottom + m_Area.top};
}

// A tile has bars when the many stripes of its first line come again further down, twice, moved by the same step.
constexpr int TileWidth = 64, TileStep = 16, FurthestLean = 12;

std::optional<int> Canvas::LeanOfBars(int x, int y) const {
    constexpr int FewestChanges = 10, MostDifferent = TileWidth / 5;
    const auto differences = [first = Line(y) + x](const unsigned char* other) {
        int count = 0;
        for (int i = 0; i < TileWidth; ++i) count += first[i] != other[i];
        return count;
    };
    if (differences(Line(y) + x + 1) < FewestChanges) return {};
    if (std::count(Line(y) + x, Line(y) + x + TileWidth, Black) < 2 * MostDifferent) return {}; // as thin as text
    std::optional<int> best;
    for (int lean = -FurthestLean, fewest = MostDifferent; lean <= FurthestLean; ++lean) {
        const int near = differences(Line(y + TileStep) + x + lean);
        if (near >= fewest || differences(Line(y + 2 * TileStep) + x + 2 * lean) >= 2 * MostDifferent) continue;
        fewest = near;
        best = lean;
    }
    return best;
}

std::vector<double> Canvas::SlopesOfBars() const {
    constexpr int FewestTiles = 4, MostSlopes = 3;
    std::array<int, 2 * FurthestLean + 1> tiles{};
    for (int y = 0; y + 2 * TileStep < m_Height; y += TileStep)
        for (int x = 2 * FurthestLean; x + TileWidth + 2 * FurthestLean <= m_Width; x += TileWidth)
            if (const std::optional<int> lean = LeanOfBars(x, y); lean && *lean != 0) ++tiles[*lean + FurthestLean];
    std::vector<double> slopes;
    while (slopes.size() < MostSlopes) {
        const auto most = std::ranges::max_element(tiles);
        if (std::exchange(*most, 0) < FewestTiles) break;
        slopes.push_back(double(FurthestLean - (most - tiles.begin())) / TileStep);
    }
    return slopes;
}

Canvas::Canvas(const Canvas& level, double slope)
    : m_Area(level.m_Area), m_Exchanged(level.m_Exchanged), m_Slope(slope), m_Width(level.m_Width),
      m_Height(level.m_Height + std::max(Drop(0), Drop(m_Width))), m_Pixels(size_t(m_Width) * size_t(m_Height), White) {
    std::vector<size_t> places(m_Width); // of the first line's pixels
    for (int x = 0; x < m_Width; ++x) places[size_t(x)] = size_t(Drop(x)) * size_t(m_Width) + size_t(x);
    for (int y = 0; y < level.m_Height; ++y) {
        const unsigned char *const line = level.Line(y), *const end = line + m_Width;
        unsigned char* const target = &m_Pixels[size_t(y) * size_t(m_Width)];
        for (const unsigned char* pixel = line; (pixel = std::find(pixel, end, Black)) != end;)
            for (; pixel != end && *pixel == Black; ++pixel) target[places[size_t(pixel - line)]] = Black;
    }
}

std::optional<TypeInfo> Wanted(const Request& request, Type type) {
    const std::span asked(request.lpBarTypeInfo, request.dwBarTypeCount);
    if (const auto own = std::ranges::find(asked, type, &TypeInfo::dwBarType); own != asked.end()) return *own;
    if (std::ranges::find(asked, AllTypes, &TypeInfo::dwBarType) == asked.end()) return {};
    return TypeInfo{type, PutOutCheckDigit | Header};
}

std::vector<BarcodeFormat> FormatsFor(const Request& request) {
    std::vector<BarcodeFormat> formats;
    for (const auto& [type, format] : Symbologies)
        if (Wanted(request, type)) formats.push_back(format);
    return formats;
}

// A scratch across the bars makes two readings of one code.
void AddCode(std::vector<Code>& codes, Code code) {
    constexpr int Scratch = 8; // pixels
    const RECT& add = code.place;
    for (auto& [type, text, box] : codes) {
        const bool isNear = add.left <= box.right + Scratch && box.left <= add.right + Scratch &&
                            add.top <= box.bottom + Scratch && box.top <= add.bottom + Scratch;
        if (!isNear || type != code.type || text != code.text) continue;
        box = {std::min(box.left, add.left), std::min(box.top, add.top), std::max(box.right, add.right),
               std::max(box.bottom, add.bottom)};
        return;
    }
    codes.push_back(std::move(code));
}

void ReadCodes(const Request& request, Canvas& canvas, std::vector<Code>& codes) {
    constexpr int MostReadings = 64; // on a sheet of labels that all fail their check
    const std::vector<BarcodeFormat> formats = FormatsFor(request);
    for (int reading = 0; reading < MostReadings && codes.size() < request.dwMaxCount; ++reading) {
        const std::optional<Reading> read = ReadBarcode(canvas.View(), formats);
        if (!read) return;
        const RECT box = canvas.WholeCode(read->position);
        canvas.Erase(box);
        const Type type = std::ranges::find(Symbologies, read->format, &Symbology::format)->type;
        const auto wanted = Wanted(request, type); // the reader may give an EAN-13 when asked for UPC-A
        const auto text = wanted ? ApplyOptions(read->text, *wanted) : std::nullopt;
        if (text) AddCode(codes, {type, *text, canvas.InImage(box)});
        if (const DebugProc write = g_Debug)
            write(("korbar: " + std::string(ToString(read->format)) + (text ? " read" : " refused")).c_str());
    }
}

std::vector<Code> FindCodes(const Request& request) {
    const IMAGEINFO& image = *request.lpImage;
    RECT area{0, 0, image.lWidth, image.lHeight};
    if (const RECT& asked = request.rcSearchArea; request.dwFlags & OnlyInArea)
        area = {std::max(asked.left, 0), std::max(asked.top, 0), std::min(asked.right, area.right),
                std::min(asked.bottom, area.bottom)};
    std::vector<Code> codes;
    if (area.left >= area.right || area.top >= area.bottom) return codes;
    for (const Orientation orientation : {Lying, Standing}) {
        if (!(request.dwOrientation & orientation)) continue;
        Canvas canvas(image, area, orientation == Standing);
        ReadCodes(request, canvas, codes);
        for (const double slope : canvas.SlopesOfBars()) {
            Canvas sheared(canvas, slope);
            ReadCodes(request, sheared, codes);
        }
    }
    std::ranges::sort(codes, {}, [](const Code& code) { return std::pair(code.place.top, code.place.left); });
    return codes;
}

int Enabled() { return 0; }
void RunZone() {} // the reader keeps nothing from page to page

// Items and texts lie in one block.
int Detect(const Request* request, Result* result) {
    *result = {};
    if (!request->lpImage || request->lpImage->lBps * request->lpImage->lSpp != 1) return ERROR_INVALID_PARAMETER;
    try {
        const std::vector<Code> codes = FindCodes(*request);
        if (codes.empty()) return 0;
        size_t bytes = codes.size() * sizeof(Item);
        for (const Code& code : codes) bytes += code.text.size() + 1;
        result->items = static_cast<Item*>(::operator new(bytes));
        char* text = reinterpret_cast<char*>(result->items + codes.size());
        for (const Code& code : codes) {
            result->items[result->count++] = {int(code.type), text, code.place};
            text = std::copy_n(code.text.c_str(), code.text.size() + 1, text);
        }
        return 0;
    } catch (const std::bad_alloc&) {
        result->count = NoMemory;
        return ERROR_NOT_ENOUGH_MEMORY;
    }
}

int Release(Result* result) {
    ::operator delete(result->items);
    *result = {};
    return 0;
}

int SetDebugProc(DebugProc write) {
    g_Debug = write;
    return 0;
}

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {.fileName = FileName,
     .folder = platform::SharedFiles,
     .exports = {platform::Export(KorBarEnabled, Enabled), platform::Export(KorBarDetectBarcodeA, Detect),
                 platform::Export(KorBarReleaseInfoA, Release), platform::Export(KorBarSetDebugProcA, SetDebugProc),
                 platform::Export(KorBarEnterRunZone, RunZone), platform::Export(KorBarLeaveRunZone, RunZone)},
     .detach = [] { g_Debug = nullptr; }}); // its last user's code may go too
} // namespace

} // namespace korbar
