#include "platform/makers/paper_turn.h"
#include "platform/packed_bits.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

namespace platform {
namespace {

using Byte = std::uint8_t;
using Word = std::uint16_t;
using Block = Word __attribute__((vector_size(16))); // of samples, two in each word
constexpr Byte White = 0xFF;
static_assert(std::endian::native == std::endian::little, "the first of two samples is the low byte of their word");

template <class Value> Value Load(const Byte* bytes) {
    Value value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// ---- Grey and colour

// The way through the source from pixel to pixel of a target line, with 32 bits behind the point
struct Walk {
    static constexpr std::int64_t One = 1LL << 32;
    static std::int64_t Fixed(double value) { return std::llround(value * One); }

    std::int64_t x, y, stepX, stepY;

    int X() const { return int(x >> 32); }
    int Y() const { return int(y >> 32); }
    Walk After(int steps) const { return {x + steps * stepX, y + steps * stepY, stepX, stepY}; }

    // For so many pixels it goes along one line of the source, and meets each pixel once.
    int RunLength(int longest) const {
        const auto steps = [](std::uint32_t room, std::int64_t step) {
            return step ? room / std::uint32_t(step) : ~0U;
        };
        const std::uint32_t toNextLine = stepY < 0 ? std::uint32_t(y) : ~std::uint32_t(y);
        return 1 + int(std::min({steps(toNextLine, std::abs(stepY)), steps(std::uint32_t(x), One - stepX),
                                 std::uint32_t(longest - 1)}));
    }
};

// Each target pixel is a mix of four neighbours. Within a run those lie side by side, so a block of samples is mixed at
// a time, whatever their colours.
class LineTurner {
public:
    LineTurner(const Raster& source, const PaperPlace& paper, bool keepsDots)
        : m_Source(source), m_Paper(paper), m_KeepsDots(keepsDots), m_Samples(source.depth / 8),
          m_Cosine(std::cos(paper.angle)), m_Sine(std::sin(paper.angle)),
          m_Line(size_t(paper.width) * m_Samples + sizeof(Block)) {
        const Walk walk = WalkOf(0);
        for (int sample = 0; sample < int(sizeof(Block)); ++sample) {
            // Cut toward 0, so that no share leaves its pixel before the run ends
            const auto drift = [&](std::int64_t step) { return Word(sample / m_Samples * step / 0x10000); };
            m_DriftX[sample % 2][sample / 2] = drift(walk.stepX - Walk::One);
            m_DriftY[sample % 2][sample / 2] = drift(walk.stepY);
        }
    }

    const Byte* Turn(int y) { // valid until the next call
        const Walk walk = WalkOf(y);
        int first = 0, end = m_Paper.width;
        while (first < end && !IsInside(walk.After(first))) ++first;
        while (first < end && !IsInside(walk.After(end - 1))) --end;
        for (int x = first, run = 0; x < end; x += run) {
            run = walk.After(x).RunLength(end - x);
            MixRun(&m_Line[size_t(x) * m_Samples], walk.After(x), run);
        }
        for (int x = 0; x < first; ++x) PutNearest(x, walk.After(x));
        for (int x = end; x < m_Paper.width; ++x) PutNearest(x, walk.After(x));
        return m_Line.data();
    }

private:
    // From the middle of the line's first pixel, counted from the middle of the source's first
    Walk WalkOf(int y) const {
        return {Walk::Fixed(m_Paper.x + 0.5 * m_Cosine - (y + 0.5) * m_Sine - 0.5),
                Walk::Fixed(m_Paper.y + 0.5 * m_Sine + (y + 0.5) * m_Cosine - 0.5), Walk::Fixed(m_Cosine),
                Walk::Fixed(m_Sine)};
    }

    // A block may reach beyond the end of its line, so one more line must follow.
    bool IsInside(const Walk& at) const {
        return at.X() >= 0 && at.X() + 1 < m_Source.width && at.Y() >= 0 && at.Y() + 2 < m_Source.height &&
               m_Source.lineBytes >= std::ptrdiff_t(sizeof(Block));
    }

    // At the source's border, where neighbours are missing, the pixel itself; beyond it white, or black on dark paper
    void PutNearest(int x, const Walk& at) {
        const int column = int((at.x + Walk::One / 2) >> 32), line = int((at.y + Walk::One / 2) >> 32);
        Byte* const out = &m_Line[size_t(x) * m_Samples];
        if (column < 0 || column >= m_Source.width || line < 0 || line >= m_Source.height)
            std::fill_n(out, m_Samples, m_Paper.isDark ? Byte{} : White);
        else
            std::copy_n(m_Source.Line(line) + column * m_Samples, m_Samples, out);
    }

    // The first and so many 256ths of the way to the second
    static Block Mix(Block first, Block second, Block share) {
        return ((first << 8) + (second - first) * share + 128) >> 8;
    }

    // Writes up to a block more than the run; the next run covers that.
    void MixRun(Byte* out, Walk walk, int count) const {
        constexpr int LinesAhead = 6;
        const int samples = m_Samples, pixels = int(sizeof(Block)) / samples;
        const std::ptrdiff_t lineBytes = m_Source.lineBytes;
        const std::ptrdiff_t ahead = std::min(LinesAhead, m_Source.height - 2 - walk.Y()) * lineBytes;
        const Byte* above = m_Source.Line(walk.Y()) + walk.X() * samples;
        for (int done = 0; done < count; done += pixels, walk = walk.After(pixels)) {
            __builtin_prefetch(above + ahead); // the processor does not foresee a slanted way through memory
            const Block aboveLeft = Load<Block>(above), aboveRight = Load<Block>(above + samples);
            const Block belowLeft = Load<Block>(above + lineBytes),
                        belowRight = Load<Block>(above + lineBytes + samples);
            const auto mix = [&](int odd) {
                const auto half = [odd](Block block) { return odd ? block >> 8 : block & 0xFF; };
                const auto share = [this](Block way) { return m_KeepsDots ? way >> 15 << 8 : way >> 8; };
                const Block right = share(m_DriftX[odd] + Word(walk.x >> 16)),
                            lower = share(m_DriftY[odd] + Word(walk.y >> 16));
                return Mix(Mix(half(aboveLeft), half(aboveRight), right), Mix(half(belowLeft), half(belowRight), right),
                           lower);
            };
            const Block mixed = mix(0) | mix(1) << 8;
            std::memcpy(out, &mixed, sizeof mixed);
            out += pixels * samples;
            above += pixels * samples;
        }
    }

    const Raster m_Source;
    const PaperPlace m_Paper;
    const bool m_KeepsDots; // each pixel is the nearest one
    const int m_Samples;
    const double m_Cosine, m_Sine;
    Block m_DriftX[2]{}, m_DriftY[2]{}; // of the shares within a block, in 65536ths; even samples, odd samples
    std::vector<Byte> m_Line;
};

void CopyUpright(const Raster& source, const PaperPlace& paper, bool keepsDots, auto putLine) {
    if (paper.angle == 0) {
        for (int y = 0; y < paper.height; ++y)
            putLine(y, source.Line(int(paper.y) + y) + int(paper.x) * source.depth / 8);
        return;
    }
    LineTurner turner(source, paper, keepsDots);
    for (int y = 0; y < paper.height; ++y) putLine(y, turner.Turn(y));
}

// ---- 1 bit goes as grey

// A tone is a pattern of single dots, which would clot into blotches if they were mixed.
bool HasTones(const Raster& grey) {
    constexpr int LineGap = 8, FewestDots = 200; // one among so many pixels
    int dots = 0;
    for (int y = 1; y + 1 < grey.height; y += LineGap) {
        const Byte *const line = grey.Line(y), *const above = grey.Line(y - 1), *const below = grey.Line(y + 1);
        for (int x = 1; x + 1 < grey.width; ++x)
            dots += (line[x] != line[x - 1]) & (line[x] != line[x + 1]) & (line[x] != above[x]) & (line[x] != below[x]);
    }
    return 1LL * dots * LineGap * FewestDots > 1LL * grey.width * grey.height;
}

} // namespace

void CopyPaperUpright(const Raster& target, const Raster& source, const PaperPlace& paper) {
    if (source.depth != 1) {
        const size_t bytes = size_t(paper.width) * source.depth / 8;
        return CopyUpright(source, paper, false,
                           [&](int y, const Byte* line) { std::memcpy(target.Line(y), line, bytes); });
    }
    const int bytes = (source.width + 7) / 8;
    std::vector<Byte> pixels(size_t{8} * bytes * source.height);
    const Raster grey{pixels.data(), 8 * bytes, source.width, source.height};
    for (int y = 0; y < source.height; ++y) UnpackBits(grey.Line(y), source.Line(y), bytes);
    CopyUpright(grey, paper, HasTones(grey),
                [&](int y, const Byte* line) { PackBits(target.Line(y), line, paper.width); });
}

} // namespace platform
