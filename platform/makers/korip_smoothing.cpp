// korip: the filters that look at a pixel's neighbours, on whole pages and in bands
#include "platform/library_table.h"
#include "platform/makers/korip_errors.h"
#include "platform/makers/korip_filters.h"
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

namespace {
using namespace korip;
using platform::Export;
using Byte = std::uint8_t;

// The line that is being filtered and those around it; null outside the page. Each has a margin at both ends.
struct Neighbours {
    const Byte *twoAbove, *above, *middle, *below;
};

// Copies of the latest lines of a page. They outlast a band, and let the result go where the source was.
class RecentLines {
public:
    static constexpr int Margin = 4; // bytes; a colour pixel fits

    void Restart(int bytes) {
        m_Bytes = bytes;
        m_Count = 0;
        for (auto& line : m_Lines) line.assign(bytes + 2 * Margin, 0);
    }
    int Bytes() const { return m_Bytes; }
    int Count() const { return m_Count; }
    Byte* Add(const Byte* line) { return static_cast<Byte*>(std::memcpy(Slot(m_Count++), line, m_Bytes)); }
    Neighbours Around(int y) { return {Line(y - 2), Line(y - 1), Line(y), Line(y + 1)}; }

private:
    Byte* Slot(int y) { return m_Lines[y % m_Lines.size()].data() + Margin; }
    const Byte* Line(int y) { return y >= 0 && y < m_Count ? Slot(y) : nullptr; }

    std::array<std::vector<Byte>, 4> m_Lines;
    int m_Bytes = 0, m_Count = 0;
};

// ---- Median ----

// Beyond the page's edge its last pixels go on.
class Median {
public:
    Median(const IMAGEINFO& image, const MedianRecord&)
        : m_Step(image.lSpp), m_Bytes(image.lWidth * image.lSpp), m_Sorted(3 * (m_Bytes + 2 * m_Step)) {
        Require(image.lBps == 8 && (image.lSpp == 1 || (image.lSpp == 3 && image.lRGBOrder == 0)));
    }

    void FillMargins(Byte* line) const {
        std::memcpy(line - m_Step, line, m_Step);
        std::memcpy(line + m_Bytes, line + m_Bytes - m_Step, m_Step);
    }

    // With each column of three sorted, the median of nine is the middle one of: the largest of the lows, the middle of
    // the middles, the smallest of the highs. All of it is min and max, which the processor does for many bytes at
    // once.
    void Filter(const Neighbours& lines, Byte* result) {
        const int step = m_Step, bytes = m_Bytes, columns = bytes + 2 * step;
        Byte *const low = m_Sorted.data(), *const middle = low + columns, *const high = middle + columns;
        SortColumns((lines.above ? lines.above : lines.middle) - step, lines.middle - step,
                    (lines.below ? lines.below : lines.middle) - step, columns, low, middle, high);
        Combine(low, middle, high, step, bytes, result);
    }

private:
    static Byte Min(Byte a, Byte b) { return a < b ? a : b; }
    static Byte Max(Byte a, Byte b) { return a < b ? b : a; }
    static Byte Middle(Byte a, Byte b, Byte c) { return Max(Min(a, b), Min(Max(a, b), c)); }

    static void SortColumns(const Byte* a, const Byte* b, const Byte* c, int count, Byte* __restrict low,
                            Byte* __restrict middle, Byte* __restrict high) {
        for (int x = 0; x < count; ++x) {
            low[x] = Min(Min(a[x], b[x]), c[x]);
            middle[x] = Middle(a[x], b[x], c[x]);
            high[x] = Max(Max(a[x], b[x]), c[x]);
        }
    }
    static void Combine(const Byte* low, const Byte* middle, const Byte* high, int step, int count,
                        Byte* __restrict result) {
        for (int x = 0; x < count; ++x) {
            const int y = x + step, z = y + step;
            result[x] = Middle(Max(Max(low[x], low[y]), low[z]), Middle(middle[x], middle[y], middle[z]),
                               Min(Min(high[x], high[y]), high[z]));
        }
    }

    const int m_Step, m_Bytes;
    std::vector<Byte> m_Sorted;
};

// ---- Dots, notches and thin lines, eight pixels at a time ----

// Beyond the page's edge lies the mirror image of what is inside it, so that a dot on the edge is single too.
// Notches are left there: the mirror image would make one of every corner.
class Cleaner {
public:
    Cleaner(const IMAGEINFO& image, const BinFilterRecord& record)
        : m_Width(image.lWidth), m_Notches(Mask(record.lMode & EraseNotches)), m_Dots(Mask(record.lMode & EraseDots)),
          m_ThinLines(Mask(record.lMode & WidenThinLines)), m_Inner((m_Width + 7) / 8, 0xFF) {
        Require(image.lBps * image.lSpp == 1);
        m_Inner.front() &= 0x7F;
        m_Inner.back() &= ~(0x80 >> (m_Width - 1) % 8);
    }

    void FillMargins(Byte* line) const {
        const auto bit = [=](int x) { return line[x / 8] >> (7 - x % 8) & 1; };
        line[-1] = Mask(bit(std::min(1, m_Width - 1)));
        const int behind = bit(std::max(m_Width - 2, 0));
        line[m_Width / 8] = (line[m_Width / 8] & LastPixels()) | behind << (7 - m_Width % 8);
    }

    void Filter(const Neighbours& lines, Byte* __restrict result) const {
        const Byte* const middle = lines.middle;
        const Byte* const above = lines.above ? lines.above : lines.below ? lines.below : middle;
        const Byte* const below = lines.below ? lines.below : above;
        const Byte* const twoAbove = lines.twoAbove ? lines.twoAbove : above;
        const int bytes = (m_Width + 7) / 8;
        const Byte notches = lines.above && lines.below ? m_Notches : 0, dots = m_Dots, thinLines = m_ThinLines;
        const Byte* const inner = m_Inner.data();
        for (int x = 0; x < bytes; ++x) {
            const Byte centre = middle[x];
            // For each neighbour, by the points of the compass: where it differs from the centre
            const Byte nw = Left(above + x) ^ centre, n = above[x] ^ centre, ne = Right(above + x) ^ centre;
            const Byte w = Left(middle + x) ^ centre, e = Right(middle + x) ^ centre;
            const Byte sw = Left(below + x) ^ centre, s = below[x] ^ centre, se = Right(below + x) ^ centre;

            const Byte dot = nw & n & ne & w & e & sw & s & se;
            const Byte notch =
                (w & e & AreOpposite(nw, n, ne, sw, s, se)) | (n & s & AreOpposite(nw, w, sw, ne, e, se));
            // A line is two pixels long at least: a dot does not grow.
            const Byte besideThin = Left(middle + x) & ~Left(middle + x, 2) & (Left(above + x) | Left(below + x));
            const Byte belowThin = above[x] & ~twoAbove[x] & (Left(above + x) | Right(above + x));
            result[x] =
                (centre ^ ((dot & dots) | (notch & notches & inner[x]))) | ((besideThin | belowThin) & thinLines);
        }
        if (m_Width % 8) result[bytes - 1] &= LastPixels();
    }

private:
    static Byte Mask(bool on) { return on ? 0xFF : 0; }
    static Byte Left(const Byte* at, int distance = 1) { return at[0] >> distance | at[-1] << (8 - distance); }
    static Byte Right(const Byte* at) { return at[0] << 1 | at[1] >> 7; }
    // The first three are all set and the others all clear, or the other way round
    static Byte AreOpposite(Byte a, Byte b, Byte c, Byte x, Byte y, Byte z) {
        return (a & b & c & ~(x | y | z)) | (x & y & z & ~(a | b | c));
    }
    Byte LastPixels() const { return 0xFF00 >> m_Width % 8; }

    const int m_Width;
    const Byte m_Notches, m_Dots, m_ThinLines;
    std::vector<Byte> m_Inner; // all pixels of a line but the first and the last
};

// ---- Bands ----

template <class Record> int Create(Record* record) {
    return Attempt([&] {
        if (!record->pHandle) record->pHandle = new RecentLines;
    });
}
template <class Record> int Release(Record* record) {
    delete static_cast<RecentLines*>(std::exchange(record->pHandle, nullptr));
    return 1;
}

enum Band { Middle = 0, First = 1, Last = 2, Whole = First | Last };

template <class LineFilter, Band band, class Record>
int FilterBand(IMAGEINFO* destination, IMAGEINFO* source, Record* record) {
    if (!Create(record)) return 0;
    return Attempt([&] {
        const IMAGEINFO from = *source; // the two may be one header
        const int bytes = (from.lWidth * from.lBps * from.lSpp + 7) / 8;
        Require(bytes > 0 && from.lSync >= bytes && destination->lSync >= bytes);
        LineFilter filter(from, *record);
        RecentLines& recent = *static_cast<RecentLines*>(record->pHandle);
        if (band & First) recent.Restart(bytes);

        int next = std::max(recent.Count() - 1, 0); // the page's first line that is not given out
        const int end = std::max(recent.Count() + from.lHeight - (band & Last ? 0 : 1), next);
        Require(recent.Bytes() == bytes && destination->lHeight >= end - next);
        destination->lHeight = end - next;
        destination->dwBufferSize = destination->lHeight * destination->lSync;

        Byte* result = destination->lpBuffer;
        const auto giveOut = [&] {
            filter.Filter(recent.Around(next++), result);
            result += destination->lSync;
        };
        for (int y = 0; y < from.lHeight; ++y) {
            filter.FillMargins(recent.Add(from.lpBuffer + size_t(y) * from.lSync));
            if (recent.Count() > 1) giveOut();
        }
        if (next < end) giveOut();
    });
}

// clang-format off
[[maybe_unused]] const bool Registered = platform::RegisterLibrary({FileName, platform::SharedFiles, {
    Export(MedianFunc,              FilterBand<Median, Whole>),
    Export(MedianFuncStart,         FilterBand<Median, First>),
    Export(MedianFuncCont,          FilterBand<Median, Middle>),
    Export(MedianFuncFinish,        FilterBand<Median, Last>),
    Export(CreateMedianFuncHandle,  Create),
    Export(ReleaseMedianFuncHandle, Release),
    Export(BinFilter,               FilterBand<Cleaner, Whole>),
    Export(BinFilterStart,          FilterBand<Cleaner, First>),
    Export(BinFilterCont,           FilterBand<Cleaner, Middle>),
    Export(BinFilterEnd,            FilterBand<Cleaner, Last>),
    Export(ReleaseBinFilterHandle,  Release)}});
// clang-format on
} // namespace
