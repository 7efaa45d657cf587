// Operations of an image on single pixels, runs and rectangles
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/image_info.h"
#include "platform/windows.h"
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <numeric>

void ShowNoCodeHere(const char* source, std::source_location where) {
    char text[64];
    std::snprintf(text, sizeof text, "No Code Here %s : %u", source, static_cast<unsigned>(where.line()));
    MessageBoxA(nullptr, text, nullptr, MB_OK);
}

ImageArea CImageInfo::Clip(const ImageArea& area) const {
    const int left = std::clamp(area.x, 0, GetWidth()), top = std::clamp(area.y, 0, GetHeight());
    return {left, top, std::clamp(area.x + area.width, left, GetWidth()) - left,
            std::clamp(area.y + area.height, top, GetHeight()) - top};
}

void CImageInfo::Invert() { InvertBytes(GetBuffer(), GetSize()); }

bool CImageInfo::SetWhiteIsZero(bool whiteIsZero) {
    if (m_bWhiteIsZero != whiteIsZero) Invert();
    return m_bWhiteIsZero = whiteIsZero;
}

void CImageInfo::FillColumn(int x, int y, int count, unsigned value) { FillRun({x, y, 1, count}, value); }
void CImageInfo::FillRow(int x, int y, int count, unsigned value) { FillRun({x, y, count, 1}, value); }

void CImageInfo::FillRun(const ImageArea& run, unsigned value) {
    if (GetBitsPerPixel() == 1) {
        const ImageArea area = Clip(run);
        for (int y = area.y; y < area.y + area.height; ++y) SetBitRun(GetPixelAddress(0, y), area.x, area.width);
    } else if (GetSpp() == 1) {
        FillRect(run, value & 0xFF, 0, 0);
    } else {
        FillRect(run, value >> 16 & 0xFF, value >> 8 & 0xFF, value & 0xFF);
    }
}

void CImageInfo::FillRect(const ImageArea& rectangle, int red, int green, int blue) {
    const ImageArea area = Clip(rectangle);
    if (area.width == 0 || area.height == 0) return;
    if (GetBitsPerPixel() != 1 && GetBps() != 8) return ShowNoCodeHere();

    const int values[] = {red, green, blue};
    unsigned char* line = GetPixelAddress(0, area.y);
    for (int y = 0; y < area.height; ++y, line += GetLineBytes()) {
        if (GetBps() == 1)
            ClearBitRun(line, area.x, area.width);
        else if (GetPlanes() == GetSpp())
            for (int plane = 0; plane < GetSpp(); ++plane)
                std::memset(line + plane * Sync() + area.x, values[plane], area.width);
        else if (red == green && green == blue)
            std::memset(line + 3 * area.x, red, 3 * area.width);
        else if (y > 0)
            std::memcpy(line + 3 * area.x, line - GetLineBytes() + 3 * area.x, 3 * area.width);
        else
            for (int byte = 0; byte < 3 * area.width; ++byte) line[3 * area.x + byte] = values[byte % 3];
    }
}

void CImageInfo::FillOutside(const ImageArea& area, int red, int green, int blue) {
    const ImageArea all = GetArea();
    if (area.width < 0 || area.height < 0) return FillRect(all, red, green, blue);
    const int right = area.x + area.width, bottom = area.y + area.height;
    FillRect({all.x, all.y, all.width, area.y}, red, green, blue);
    FillRect({all.x, bottom, all.width, all.height - bottom}, red, green, blue);
    FillRect({0, area.y, area.x, area.height}, red, green, blue);
    FillRect({right, area.y, all.width - right, area.height}, red, green, blue);
}

void CImageInfo::PadLineTails(int value) {
    if (GetBps() != 8) return ShowNoCodeHere();
    const int used = GetWidth() * GetBitsPerStep() / 8;
    unsigned char* line = GetBuffer();
    for (int i = 0; i < GetHeight() * GetPlanes(); ++i, line += Sync())
        if (used < Sync()) std::memset(line + used, value, Sync() - used);
}

void CImageInfo::Paste(const CImageInfo& source, int x, int y) {
    if (source.GetBps() != GetBps() || source.GetSpp() != GetSpp() || source.GetPlanes() != GetPlanes())
        return ShowNoCodeHere();
    const ImageArea area = Clip({x, y, source.GetWidth(), source.GetHeight()});
    const int step = GetBitsPerStep();
    const bool isWholeLines = x == 0 && source.Sync() == Sync() && area.width * step == Sync() * 8;
    if (isWholeLines && area.height > 0) {
        std::memmove(GetPixelAddress(0, area.y), source.GetPixelAddress(0, area.y - y),
                     size_t(area.height) * GetLineBytes());
        return;
    }
    for (int line = 0; line < area.height; ++line)
        for (int plane = 0; plane < GetPlanes(); ++plane)
            CopyBitsAt(GetPixelAddress(0, area.y + line) + plane * Sync(), area.x * step,
                       source.GetPixelAddress(0, area.y - y + line) + plane * source.Sync(), (area.x - x) * step,
                       area.width * step);
}

int CImageInfo::GetMean(const ImageArea& rectangle) const {
    const ImageArea area = Clip(rectangle);
    const unsigned long long count = 1ULL * area.width * area.height;
    if (count == 0) {
        MessageBoxA(nullptr, "Error", nullptr, MB_OK);
        return 0;
    }
    unsigned long long sum = 0;
    for (int y = area.y; y < area.y + area.height; ++y) {
        const unsigned char* const line = GetPixelAddress(area.x, y);
        sum += std::accumulate(line, line + area.width, 0U);
    }
    return static_cast<int>((sum + count / 2) / count);
}

int CImageInfo::GetBit(int x, int y) const {
    return IsInside(x, y) ? GetBuffer()[y * Sync() + x / 8] >> (7 - x % 8) & 1 : 0;
}

void CImageInfo::SetBit(int x, int y, int value) {
    if (!IsInside(x, y)) return;
    unsigned char& byte = GetBuffer()[y * Sync() + x / 8];
    const int mask = 0x80 >> x % 8;
    byte = value ? byte | mask : byte & ~mask;
}

int CImageInfo::GetByte(int x, int y) const { return IsInside(x, y) ? GetBuffer()[y * Sync() + x] : 0; }

void CImageInfo::SetByte(int x, int y, int value) {
    if (IsInside(x, y)) GetBuffer()[y * Sync() + x] = value;
}

int CImageInfo::GetWord(int x, int y) const {
    unsigned short value = 0;
    if (IsInside(x, y)) std::memcpy(&value, GetBuffer() + y * Sync() + 2 * x, sizeof value);
    return value;
}

void CImageInfo::SetWord(int x, int y, int value) {
    const auto word = static_cast<unsigned short>(value);
    if (IsInside(x, y)) std::memcpy(GetBuffer() + y * Sync() + 2 * x, &word, sizeof word);
}
