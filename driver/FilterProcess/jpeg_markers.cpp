#include "driver/FilterProcess/jpeg_markers.h"
#include "driver/scsi/command_layout.h"
#include "KorClassLib/round_up.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <cstring>

namespace {
using namespace JpegCode;

constexpr size_t MarkerSize = 2;
constexpr unsigned MarkerId(int code) { return Mark << 8 | code; }

// clang-format off
constexpr CommandLayout Sof0Segment{"SOF0", { // with its first component
    Word("MarkID", MarkerId(SOF0)), Word("wLen"), Byte("DataPrecision"), Word("Height"), Word("Width"),
    Byte("NumberOfComponent"), Byte("ComponentID"),
    Container(), Bits("SamplingFactorVertical", 0x0F), Bits("SamplingFactorHorizontal", 0xF0),
    Byte("QuantizationTableNum")}};
constexpr CommandLayout DriSegment{"DRI", {Word("MarkID", MarkerId(DRI)), Word("wLen", 4), Word("RestartInterval")}};
constexpr CommandLayout App0Segment{"APP0", {
    Word("MarkID", MarkerId(APP0)), Word("wLen", 16), Area("JFIF", 5), Byte("MajorVersion", 1), Byte("MinorVersion", 1),
    Byte("UnitsForUse", 1), Word("XDensity"), Word("YDensity"), Byte("ThumbnailWidth"), Byte("ThumbnailHidth")}};
// clang-format on
static_assert(Sof0Segment.length == 13 && DriSegment.length == 6 && App0Segment.length == 18);

// False: the segment is too short for its layout
bool Load(SDKCmdC& layout, ConstBytes segment) {
    if (segment.size() < layout.GetLength()) return false;
    layout.CopyFrom(segment);
    return true;
}

// The markers of a stream, one after the other
class MarkerWalk {
public:
    explicit MarkerWalk(ConstBytes data) : m_Data(data) {}

    std::optional<JpegMarker> Next() {
        const size_t begin = FindMark();
        if (begin + MarkerSize > m_Data.size()) return {};
        const int code = m_Data[begin + 1];
        m_Position = begin + MarkerSize;
        // In pixel data only damage can look like a segment.
        if (!m_bInPixels && (code < RST0 || code > EOI)) {
            if (m_Position + 2 > m_Data.size()) return {};
            m_Position += m_Data[m_Position] << 8 | m_Data[m_Position + 1];
            if (m_Position > m_Data.size()) return {};
        }
        m_bInPixels |= code == SOS;
        return JpegMarker{code, begin, m_Position};
    }

private:
    // FF 00 is a byte of the pixel data, FF FF fills a gap.
    size_t FindMark() const {
        for (size_t at = m_Position; at + 1 < m_Data.size(); ++at) {
            const void* const mark = std::memchr(&m_Data[at], Mark, m_Data.size() - 1 - at);
            if (!mark) break;
            at = static_cast<const unsigned char*>(mark) - m_Data.data();
            if (m_Data[at + 1] != 0 && m_Data[at + 1] != Mark) return at;
        }
        return m_Data.size();
    }

    ConstBytes m_Data;
    size_t m_Position = 0;
    bool m_bInPixels = false;
};

std::optional<JpegMarker> FindUpTo(ConstBytes data, int code, int lastCode) {
    MarkerWalk walk(data);
    while (const auto marker = walk.Next()) {
        if (marker->code == code) return marker;
        if (marker->code == lastCode || marker->code == EOI) break;
    }
    return {};
}
} // namespace

std::optional<JpegMarker> FindJpegMarker(ConstBytes data, int code) { return FindUpTo(data, code, EOI); }

ConstBytes JpegStreamSpan(ConstBytes data) {
    constexpr unsigned char Start[] = {Mark, SOI};
    const ConstBytes stream(std::search(data.begin(), data.end(), Start, std::end(Start)), data.end());
    const auto last = FindJpegMarker(stream, EOI);
    return stream.first(last ? last->end : 0);
}

int JpegStreamLength(ConstBytes data) {
    const ConstBytes stream = JpegStreamSpan(data);
    return stream.empty() ? -1 : int(stream.size());
}

std::optional<JpegMarker> FindJpegSof0(ConstBytes data) {
    const ConstBytes stream = JpegStreamSpan(data);
    const auto frame = FindJpegMarker(stream, SOF0);
    if (!frame) return {};
    const size_t before = stream.data() - data.data();
    return JpegMarker{SOF0, before + frame->begin, before + frame->end};
}

bool JpegSof0Size(Bytes data, int width, int height, bool withinSpan) {
    const auto marker = withinSpan ? FindJpegSof0(data) : FindJpegMarker(data, SOF0);
    Command<Sof0Segment> frame;
    if (!marker || !Load(frame, marker->In(data))) return false;
    if (height > 0) frame.Set<"Height">(height);
    if (width > 0) frame.Set<"Width">(width);
    std::ranges::copy(frame.GetBuffer(), &data[marker->begin]);
    return true;
}

std::optional<JpegMarker> CJpegParser::FindMarker(int code) const { return FindUpTo(GetStream(), code, SOS); }

std::optional<size_t> CJpegParser::FindSegmentEnd(int code) const {
    const auto marker = FindMarker(code);
    return marker ? std::optional(marker->end) : std::nullopt;
}

std::optional<JpegMarker> CJpegParser::FindMarkerBackward(int code) const {
    std::optional<JpegMarker> last;
    MarkerWalk walk(GetStream());
    while (const auto marker = walk.Next())
        if (marker->code == code) last = marker;
    return last;
}

void CJpegParser::Insert(size_t position, ConstBytes bytes) {
    if (m_Length + bytes.size() > m_Buffer.size()) ThrowError(PixError::Software);
    std::memmove(m_Buffer.data() + position + bytes.size(), m_Buffer.data() + position, m_Length - position);
    std::ranges::copy(bytes, m_Buffer.data() + position);
    m_Length += bytes.size();
}

bool CJpegParser::InsertApp0(int xResolution, int yResolution) {
    if (FindMarker(APP0)) return true;
    const auto position = FindSegmentEnd(SOI);
    if (!position) return false;
    Command<App0Segment> segment;
    std::ranges::copy("JFIF", segment.GetBytes<"JFIF">().begin());
    segment.Set<"XDensity">(xResolution);
    segment.Set<"YDensity">(yResolution);
    Insert(*position, segment.GetBuffer());
    return true;
}

bool CJpegParser::ParseFrame() {
    const auto load = [this](SDKCmdC& layout, int code) {
        const auto marker = FindMarker(code);
        return marker && Load(layout, marker->In(GetStream()));
    };
    Command<Sof0Segment> frame;
    if (!load(frame, SOF0)) return false;
    m_Width = frame.Get<"Width">();
    m_Height = frame.Get<"Height">();
    if (Command<DriSegment> restarts; load(restarts, DRI)) m_RestartInterval = restarts.Get<"RestartInterval">();
    return true;
}

// The scanner compresses bands of 32 lines, so its last band may reach beyond the frame. A stream that ends with the
// frame has no such marker: the last one of that number would lie inside the page.
std::optional<JpegMarker> CJpegParser::FindRestartBehindFrame() const {
    constexpr int Block = 8, Band = 32, RestartCodes = RST7 - RST0 + 1;
    const int width = RoundUp(m_Width, Block), height = RoundUp(m_Height, Block);
    const int intervals = RoundUp(width / Block * (height / Block), m_RestartInterval) / m_RestartInterval;
    if (height % Band == 0 || intervals < 1) return {};
    int restarts = 0;
    MarkerWalk walk(GetStream());
    while (const auto marker = walk.Next()) restarts += marker->code >= RST0 && marker->code <= RST7;
    return restarts < intervals ? std::nullopt : FindMarkerBackward(RST0 + (intervals - 1) % RestartCodes);
}

void CJpegParser::TerminateStream() {
    constexpr unsigned char End[] = {Mark, EOI};
    const bool hasRestarts = m_RestartInterval != 0;
    auto last = hasRestarts ? FindRestartBehindFrame() : std::nullopt;
    if (!last) last = FindMarkerBackward(EOI);
    if (last && !hasRestarts) return;
    if (last) m_Length = last->begin;
    Insert(m_Length, End);
}
