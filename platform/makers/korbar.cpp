// Barcodes are read with zxing-cpp, one at a time: asked for several, it ends the process at two equal ones.
#include "platform/makers/korbar.h"
#include "platform/library_table.h"
#include "platform/makers/korbar_text.h"
#include <algorithm>
#include <atomic>
#include <span>
#include <ZXing/ReadBarcode.h>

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

std::atomic<DebugProc> g_debug;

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

private:
    static constexpr unsigned char Black = 0, White = 255;
    const unsigned char* Line(int y) const { return &m_Pixels[size_t(y) * size_t(m_Width)]; }
    bool HaveSameBars(int y, int neighbour, const RECT& box) const;

    RECT m_Area;
    bool m_bExchanged;
    int m_Width, m_Height;
    std::vector<unsigned char> m_Pixels;
};

Canvas::Canvas(const IMAGEINFO& image, const RECT& area, bool exchanged)
    : m_Area(area), m_bExchanged(exchanged), m_Width(area.right - area.left), m_Height(area.bottom - area.top),
      m_Pixels(size_t(m_Width) * size_t(m_Height), White) {
    if (exchanged) std::swap(m_Width, m_Height);
    const size_t xStep = exchanged ? size_t(m_Width) : 1, yStep = exchanged ? 1 : size_t(m_Width);
    for (int y = area.top; y < area.bottom; ++y) {
        const unsigned char* const bits = image.lpBuffer + ptrdiff_t(y) * image.lSync;
        unsigned char* const pixels = &m_Pixels[size_t(y - area.top) * yStep];
        for (int x = area.left; x < area.right; ++x) {
            if (bits[x / 8] == 0)
                x |= 7; // most of a page is white
            else if (bits[x / 8] & 0x80 >> x % 8)
                pixels[size_t(x - area.left) * xStep] = Black;
        }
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

RECT Canvas::InImage(const RECT& box) const {
    const RECT in = m_bExchanged ? RECT{box.top, box.left, box.bottom, box.right} : box;
    return {in.left + m_Area.left, in.top + m_Area.top, in.right + m_Area.left, in.bottom + m_Area.top};
}

std::optional<TypeInfo> Wanted(const Request& request, Type type) {
    const std::span asked(request.lpBarTypeInfo, request.dwBarTypeCount);
    if (const auto own = std::ranges::find(asked, type, &TypeInfo::dwBarType); own != asked.end()) return *own;
    if (std::ranges::find(asked, AllTypes, &TypeInfo::dwBarType) == asked.end()) return {};
    return TypeInfo{type, PutOutCheckDigit | Header};
}

ZXing::DecodeHints Hints(const Request& request) {
    ZXing::BarcodeFormats formats;
    for (const auto& [type, format] : Symbologies)
        if (Wanted(request, type)) formats |= format;
    return ZXing::DecodeHints()
        .setFormats(formats)
        .setBinarizer(ZXing::Binarizer::FixedThreshold)
        .setTryRotate(false)
        .setTryDownscale(false)
        .setReturnCodabarStartEnd(true)
        .setEanAddOnSymbol(ZXing::EanAddOnSymbol::Read);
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

void ReadCodes(const Request& request, Canvas canvas, std::vector<Code>& codes) {
    constexpr int MostReadings = 64; // on a sheet of labels that all fail their check
    const ZXing::DecodeHints hints = Hints(request);
    if (hints.formats().empty()) return; // which would mean all
    for (int reading = 0; reading < MostReadings && codes.size() < request.dwMaxCount; ++reading) {
        const ZXing::Result read = ZXing::ReadBarcode(canvas.View(), hints);
        if (!read.isValid()) return;
        const RECT box = canvas.WholeCode(read.position());
        canvas.Erase(box);
        const Type type = std::ranges::find(Symbologies, read.format(), &Symbology::format)->type;
        const auto wanted = Wanted(request, type); // the reader also gives an EAN-13 when asked for UPC-A
        const auto text = wanted ? ApplyOptions(read.text(), *wanted) : std::nullopt;
        if (text) AddCode(codes, {type, *text, canvas.InImage(box)});
        if (const DebugProc write = g_debug)
            write(("korbar: " + std::string(ToString(read.format())) + (text ? " read" : " refused")).c_str());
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
    for (const Orientation orientation : {Lying, Standing})
        if (request.dwOrientation & orientation) ReadCodes(request, {image, area, orientation == Standing}, codes);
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
        return ERROR_NOT_ENOUGH_MEMORY;
    }
}

int Release(Result* result) {
    ::operator delete(result->items);
    *result = {};
    return 0;
}

int SetDebugProc(DebugProc write) {
    g_debug = write;
    return 0;
}

[[maybe_unused]] const bool registered = platform::RegisterLibrary(
    {.fileName = FileName,
     .folder = platform::SharedFiles,
     .exports = {platform::Export(KorBarEnabled, Enabled), platform::Export(KorBarDetectBarcodeA, Detect),
                 platform::Export(KorBarReleaseInfoA, Release), platform::Export(KorBarSetDebugProcA, SetDebugProc),
                 platform::Export(KorBarEnterRunZone, RunZone), platform::Export(KorBarLeaveRunZone, RunZone)},
     .detach = [] { g_debug = nullptr; }}); // its last user's code may go too
} // namespace

} // namespace korbar
