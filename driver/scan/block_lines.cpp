#include "driver/scan/block_lines.h"
#include "KorClassLib/round_up.h"
#include <algorithm>
#include <cstring>

bool CopyImageRect(Bytes source, int stride, const AreaPixels& area, Bytes destination) {
    if (destination.empty()) destination = source;
    if (stride <= 0 || std::min({area.X, area.Y, area.Width, area.Length}) < 0) return false;
    const size_t x = area.X, y = area.Y, width = area.Width, lines = area.Length;
    if (x + width > size_t(stride) || y + lines > source.size() / stride || width * lines > destination.size())
        return false;
    for (size_t line = 0; line < lines; ++line)
        std::memmove(destination.data() + line * width, source.data() + (y + line) * stride + x, width);
    return true;
}

void CropBufferLines(SDKMsgDataC& data, const TranStatus& status, int width) {
    const int stride = int(status.dwLineBytes);
    const AreaPixels kept{0, 0, int(RoundUp(width, 4)), int(data.GetSize()) / std::max(stride, 1)};
    if (CopyImageRect(data.GetData(), stride, kept)) data.SetSize(size_t(kept.Width) * kept.Length);
}

void ConvertSampleData(SDKMsgDataC& data) {
    constexpr unsigned Largest = 1023;
    const Bytes bytes = data.GetData();
    const size_t samples = bytes.size() / 2;
    for (size_t i = 0; i < samples; ++i)
        bytes[i] = static_cast<unsigned char>((bytes[2 * i] << 2 | bytes[2 * i + 1] >> 6) * 255u / Largest);
    data.SetSize(samples);
}
