#include "driver/FilterProcess/jpeg_markers.h"

// The marker's bytes up to the end of the data; empty when the stream ends before it
static Bytes FindJpegMarker(Bytes data, int code) {
    constexpr int Mark = 0xFF, EndOfStream = 0xD9;
    for (; data.size() >= 2; data = data.subspan(1)) {
        if (data[0] != Mark) continue;
        if (data[1] == code) return data;
        if (data[1] == EndOfStream) break;
    }
    return {};
}

bool JpegSof0Size(Bytes data, int width, int height) {
    constexpr int FrameHeader = 0xC0;
    constexpr size_t Height = 5, Width = 7, End = 9;
    const Bytes frame = FindJpegMarker(data, FrameHeader);
    if (frame.size() < End) return false;
    const auto write = [&](size_t at, int value) {
        if (value <= 0) return;
        frame[at] = static_cast<unsigned char>(value >> 8);
        frame[at + 1] = static_cast<unsigned char>(value);
    };
    write(Height, height);
    write(Width, width);
    return true;
}
