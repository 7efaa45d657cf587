#include "KorClassLib/image_histogram.h"
#include "KorClassLib/kor_file.h"
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>

CImageHistogram::CImageHistogram(int bits) : m_nBits(bits), m_Bins(bits ? 1U << bits : 0) {}

const unsigned* CImageHistogram::Compute(const CImageInfo& image, int bits) {
    m_nBits = bits ? bits : image.GetBps();
    m_Bins.assign(GetBinCount(), 0);
    if (m_nBits == 1 || (m_nBits == 12 && image.GetBps() == 12)) return GetBins(); // packed samples are not counted

    if (m_nBits == 12 && image.GetBps() == 16) {
        for (int y = 0; y < image.GetHeight(); ++y) {
            const unsigned char* const line = image.GetPixelAddress(0, y);
            for (int x = 0; x < image.GetWidth(); ++x) ++m_Bins[line[2 * x] | (line[2 * x + 1] & 0xF) << 8];
        }
        return GetBins();
    }

    // Neighbours are mostly alike: in one table each count would wait for the one before it.
    unsigned counts[4][256] = {};
    for (int y = 0; y < image.GetHeight(); ++y) {
        const unsigned char* const line = image.GetPixelAddress(0, y);
        int x = 0;
        for (; x + 4 <= image.GetWidth(); x += 4) {
            uint32_t samples;
            std::memcpy(&samples, line + x, sizeof samples);
            ++counts[0][samples & 0xFF];
            ++counts[1][samples >> 8 & 0xFF];
            ++counts[2][samples >> 16 & 0xFF];
            ++counts[3][samples >> 24];
        }
        for (; x < image.GetWidth(); ++x) ++counts[0][line[x]];
    }
    for (size_t value = 0; value < std::min<size_t>(256, m_Bins.size()); ++value)
        m_Bins[value] = counts[0][value] + counts[1][value] + counts[2][value] + counts[3][value];
    return GetBins();
}

void CImageHistogram::CopyBins(void* buffer, unsigned length) const {
    std::memcpy(buffer, GetBins(), std::min<size_t>(length, m_Bins.size() * sizeof(unsigned)));
}

bool CImageHistogram::SaveText(const char* path) const {
    std::string text;
    for (const unsigned count : m_Bins) text += std::to_string(count) + '\n';
    CKorFile file;
    return file.SetCreateAlways().Open(path) && file.Write(text.data(), text.size()) == text.size();
}
