// Counts the sample values of an image
#pragma once
#include "KorClassLib/image_info.h"
#include <vector>

class CImageHistogram {
public:
    explicit CImageHistogram(int bits = 0); // 2^bits bins; 0: none
    virtual ~CImageHistogram() = default;

    // Bits 0: those of the image. 12 bits of 16-bit samples drop the upper four. Colour planes: the first one.
    const unsigned* Compute(const CImageInfo& image, int bits = 0);
    unsigned GetBinCount() const { return 1U << m_nBits; }
    const unsigned* GetBins() const { return m_Bins.data(); }
    void CopyBins(void* buffer, unsigned length) const; // length in bytes
    bool SaveText(const char* path) const;              // a line for each bin

private:
    int m_nBits;
    std::vector<unsigned> m_Bins;
};
