// What a JPEG stream tells in its markers. No read or write leaves the bytes that are given: a marker whose segment
// does not fit counts as not found. What lies inside a segment is never taken for a marker.
#pragma once
#include "KorClassLib/bytes.h"
#include <optional>

namespace JpegCode {
constexpr int Mark = 0xFF; // stands before each of the others
constexpr int SOF0 = 0xC0, DHT = 0xC4, RST0 = 0xD0, RST7 = 0xD7, SOI = 0xD8, EOI = 0xD9, SOS = 0xDA, DQT = 0xDB,
              DRI = 0xDD, APP0 = 0xE0;
} // namespace JpegCode

// A marker with its segment
struct JpegMarker {
    int code;
    size_t begin, end;
    ConstBytes In(ConstBytes data) const { return data.subspan(begin, end - begin); }
};

std::optional<JpegMarker> FindJpegMarker(ConstBytes data, int code); // the first, up to EOI
ConstBytes JpegStreamSpan(ConstBytes data);                          // from SOI to EOI; empty: one of them is missing
int JpegStreamLength(ConstBytes data);                               // of that span; -1: there is none
std::optional<JpegMarker> FindJpegSof0(ConstBytes data);             // inside that span
// Writes the sizes above 0; false: no frame header. Only a whole stream has a span.
bool JpegSof0Size(Bytes data, int width, int height, bool withinSpan = false);

// Makes a proper JFIF stream of what the scanner sent, where it lies.
class CJpegParser {
public:
    // The stream fills the buffer up to the length and grows into the rest; PixError::Software when that is too little
    CJpegParser(Bytes buffer, size_t length) : m_Buffer(buffer), m_Length(length) {}
    size_t GetLength() const { return m_Length; }

    std::optional<JpegMarker> FindMarker(int code) const; // before the pixel data
    std::optional<size_t> FindSegmentEnd(int code) const;
    std::optional<JpegMarker> FindMarkerBackward(int code) const;

    bool InsertApp0(int xResolution, int yResolution); // unless there is one; false: no SOI to put it behind
    bool ParseFrame();                                 // false: no frame header
    void TerminateStream();                            // with EOI, behind the lines that the parsed frame has

private:
    ConstBytes GetStream() const { return m_Buffer.first(m_Length); }
    std::optional<JpegMarker> FindRestartBehindFrame() const;
    void Insert(size_t position, ConstBytes bytes);

    Bytes m_Buffer;
    size_t m_Length;
    int m_Width = 0, m_Height = 0, m_RestartInterval = 0;
};
