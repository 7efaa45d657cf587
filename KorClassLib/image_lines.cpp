// Operations of an image on whole lines
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/image_info.h"
#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

void CImageInfo::TakePixels(CImageInfo& other) {
    m_Pixels = std::move(other.m_Pixels);
    m_pHeader->lpBuffer = m_Pixels.get();
}

void CImageInfo::PackLines(int x) { AlignLines(1, x); }

void CImageInfo::AlignLines(int alignment, int x) {
    const int after = WholeBytes(1LL * GetWidth() * GetBitsPerStep(), alignment);
    const int before = Sync(), skipped = x * GetBitsPerStep() / 8;
    if (GetHeight() == 0 || (after == before && skipped == 0)) return;

    const int lines = GetHeight() * GetPlanes();
    const unsigned char* source = GetBuffer() + skipped;
    if (after > before) {
        CImageInfo longer(GetWidth(), after, GetHeight(), GetBps(), GetSpp(), GetRGBOrder(), ToFill);
        const int kept = std::max(before - skipped, 0);
        unsigned char* target = longer.GetBuffer();
        for (int line = 0; line < lines; ++line, source += before, target += after) {
            std::memcpy(target, source, kept);
            std::memset(target + kept, 0, after - kept);
        }
        TakePixels(longer);
    } else {
        const unsigned char* const end = GetBuffer() + lines * before;
        unsigned char* target = GetBuffer();
        for (int line = 0; line < lines; ++line, source += before, target += after)
            std::memmove(target, source, std::clamp<std::ptrdiff_t>(end - source, 0, after));
    }
    SetSync(after);
}

void CImageInfo::DeleteLines(int first, int count) {
    const int start = std::clamp(first, 0, GetHeight());
    const int end = static_cast<int>(std::clamp<long long>(1LL * first + count, start, GetHeight()));
    if (end == start) return;
    const int lineBytes = GetLineBytes();
    std::memmove(GetBuffer() + start * lineBytes, GetBuffer() + end * lineBytes, (GetHeight() - end) * lineBytes);
    SetHeight(GetHeight() - (end - start));
}

void CImageInfo::FlipVertical() {
    if (!m_Pixels) { // the pixels of others stay as they are
        ImagePtr own = Clone();
        TakePixels(*own);
    }
    const int lineBytes = GetLineBytes();
    unsigned char* top = GetBuffer();
    unsigned char* bottom = top + (GetHeight() - 1) * lineBytes;
    for (; top < bottom; top += lineBytes, bottom -= lineBytes) std::swap_ranges(top, top + lineBytes, bottom);
}

bool CImageInfo::Mirror() {
    if (GetPlanes() != GetSpp() || (GetBps() != 1 && GetBps() != 8)) return false;
    const int bytes = (GetWidth() * GetBps() + 7) / 8;
    const int spareBits = bytes * 8 - GetWidth() * GetBps();
    unsigned char* line = GetBuffer();
    for (int i = 0; i < GetHeight() * GetPlanes(); ++i, line += Sync()) {
        ReverseBytes(line, bytes);
        if (GetBps() != 1) continue;
        ReverseBits(line, bytes);
        ShiftBits(line, -spareBits, bytes);
    }
    return true;
}

void CImageInfo::ShiftLeft(int pixels) {
    if (GetBps() == 1 || GetPlanes() != GetSpp()) return ShowNoCodeHere();
    const unsigned bytes = pixels * GetBps() / 8;
    if (bytes > GetSize()) return;
    std::memmove(GetBuffer(), GetBuffer() + bytes, GetSize() - bytes);
    SetWidth(GetWidth() - pixels);
}

void CImageInfo::CopyLine(void* buffer, int x, int y, int count) const {
    const int step = GetBitsPerStep();
    CopyBitsAt(static_cast<unsigned char*>(buffer), 0, GetPixelAddress(0, y), x * step, count * step);
}

void CImageInfo::CopyColumn(void* buffer, int x, int y, int count) const {
    const int step = GetBitsPerStep();
    for (int i = 0; i < count; ++i)
        CopyBitsAt(static_cast<unsigned char*>(buffer), i * step, GetPixelAddress(0, y + i), x * step, step);
}

void CImageInfo::CopyRows(void* buffer, int y, int count) const {
    std::memcpy(buffer, GetPixelAddress(0, y), count * GetLineBytes());
}

bool CImageInfo::IsSameImage(const CImageInfo& a, const CImageInfo& b) {
    const auto format = [](const CImageInfo& image) {
        return std::array{image.GetWidth(), image.GetHeight(), image.GetBps(), image.GetSpp(), image.GetRGBOrder()};
    };
    if (format(a) != format(b)) return false;
    const int bits = a.GetWidth() * a.GetBitsPerStep(), bytes = bits / 8;
    const int lastBits = 0xFF00 >> bits % 8 & 0xFF;
    const unsigned char *left = a.GetBuffer(), *right = b.GetBuffer();
    for (int i = 0; i < a.GetHeight() * a.GetPlanes(); ++i, left += a.Sync(), right += b.Sync())
        if (std::memcmp(left, right, bytes) != 0 || (lastBits && ((left[bytes] ^ right[bytes]) & lastBits) != 0))
            return false;
    return true;
}

namespace {
template <class Sample> void SplitInPlace(Sample* line, int samples, int lines) {
    std::vector<Sample> odd(samples / 2);
    for (; lines > 0; --lines, line += samples) {
        for (int i = 0; i < samples / 2; ++i) {
            odd[i] = line[2 * i + 1];
            line[i] = line[2 * i];
        }
        std::copy(odd.begin(), odd.end(), line + samples / 2);
    }
}
} // namespace

void SplitLines16(unsigned short* destination, const unsigned short* source, int samples, int lines) {
    for (; lines > 0; --lines, source += samples) {
        for (int i = 0; i + 1 < samples; i += 2) *destination++ = source[i];
        for (int i = 1; i < samples; i += 2) *destination++ = source[i];
    }
}

void SplitLines8InPlace(unsigned char* buffer, int bytes, int lines) { SplitInPlace(buffer, bytes, lines); }
void SplitLines16InPlace(unsigned short* buffer, int samples, int lines) { SplitInPlace(buffer, samples, lines); }
