#include "KorClassLib/image_histogram.h"
#include "KorClassLib/kor_file.h"
#include <algorithm>
#include <cstring>
#include <string>

CImageHistogram::CImageHistogram(int bits) : m_nBits(bits), m_Bins(bits ? 1UL << bits : 0) {}

const unsigned long* CImageHistogram::Compute(const CImageInfo& image, int bits) {
    m_nBits = bits ? bits : static_cast<int>(image.GetBps());
    m_Bins.assign(GetBinCount(), 0);
    if (m_nBits == 1 || (m_nBits == 12 && image.GetBps() == 12)) return GetBins(); // packed samples are not counted

    const bool words = m_nBits == 12 && image.GetBps() == 16;
    for (long y = 0; y < image.GetHeight(); ++y) {
        const unsigned char* line = image.GetPixelAddress(0, y);
        if (words)
            for (long x = 0; x < image.GetWidth(); ++x) ++m_Bins[line[2 * x] | (line[2 * x + 1] & 0xF) << 8];
        else
            for (long x = 0; x < image.GetWidth(); ++x)
                if (line[x] < m_Bins.size()) ++m_Bins[line[x]];
    }
    return GetBins();
}

void CImageHistogram::CopyBins(void* buffer, unsigned long length) const {
    std::memcpy(buffer, GetBins(), std::min<size_t>(length, m_Bins.size() * sizeof(unsigned long)));
}

bool CImageHistogram::SaveText(const char* path) const {
    std::string text;
    for (const unsigned long count : m_Bins) text += std::to_string(count) + '\n';
    CKorFile file;
    return file.SetCreateAlways().Open(path) && file.Write(text.data(), text.size()) == text.size();
}
