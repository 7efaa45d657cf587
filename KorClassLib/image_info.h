// The image object of the driver: a fixed header, as the image libraries read it, over pixels that the object owns
// or only looks at. An image belongs to one thread at a time.
#pragma once
#include "KorClassLib/block_memory.h"
#include <source_location>

struct IMAGEINFO {
    unsigned long dwHeaderSize = sizeof(IMAGEINFO);
    unsigned char* lpBuffer = nullptr; // top line first; the first bi-level pixel is a byte's highest bit
    long lXOffset = 0, lYOffset = 0;
    long lWidth = 0, lHeight = 0;
    long lSync = 0; // bytes a line, of one plane when there are planes
    unsigned long dwBufferSize = 0;
    long lBps = 0;      // bits a sample: 1, 8 or 16
    long lSpp = 0;      // samples a pixel: 1 or 3
    long lRGBOrder = 0; // 1: each line holds its red, its green and its blue samples; else pixel by pixel
    long lXResolution = 0, lYResolution = 0;
};
static_assert(sizeof(IMAGEINFO) == 52);

long WholeBytes(long long bits, long multiple); // a line's bytes, when it ends on a multiple of so many

struct ImageArea {
    long x = 0, y = 0, width = 0, height = 0;
};

class CImageInfo;
using ImagePtr = std::unique_ptr<CImageInfo>;

class CImageInfo {
public:
    CImageInfo() = default; // no pixels, everything 0
    // With zeroed memory of its own, one spare line at the end; throws PixError::NoMemory
    CImageInfo(long width, long sync, long height, long bps, long spp, long rgbOrder);
    static CImageInfo Aligned(long width, long height, long bps, long spp, long rgbOrder); // lines of whole 4 bytes
    // Over pixels of the caller; sync 0: width x bps in whole 4 bytes
    static CImageInfo OnBuffer(long width, long sync, long height, long bps, long spp, long rgbOrder, void* buffer,
                               unsigned long size);
    static CImageInfo OnBufferEx(long width, long sync, long height, long bps, long spp, long rgbOrder,
                                 BlockMemory pixels, unsigned long size); // takes the pixels over
    static CImageInfo OnHeader(IMAGEINFO& header);                        // works in the caller's header
    static CImageInfo View(const CImageInfo& image);                      // a header of its own, the same pixels
    static CImageInfo CopyData(const IMAGEINFO& header); // copies the pixels, not origin and resolution
    ImagePtr CloneFormat() const;                        // same form, resolution and polarity, all 0
    ImagePtr Clone() const;

    CImageInfo(CImageInfo&& other) noexcept { *this = std::move(other); }
    ~CImageInfo() { FreeBuffer(); } // a header of the caller must not go on pointing to them
    CImageInfo& operator=(CImageInfo&& other) noexcept;

    unsigned char* GetBuffer() const { return m_pHeader->lpBuffer; }
    unsigned long GetSize() const { return m_pHeader->dwBufferSize; }
    long GetWidth() const { return m_pHeader->lWidth; }
    long GetHeight() const { return m_pHeader->lHeight; }
    long Sync() const { return m_pHeader->lSync; }
    long GetBps() const { return m_pHeader->lBps; }
    long GetSpp() const { return m_pHeader->lSpp; }
    long GetBitsPerPixel() const { return GetBps() * GetSpp(); }
    long GetRGBOrder() const { return m_pHeader->lRGBOrder; }
    long GetXResolution() const { return m_pHeader->lXResolution; }
    long GetYResolution() const { return m_pHeader->lYResolution; }
    long GetOffsetX() const { return m_pHeader->lXOffset; }
    long GetOffsetY() const { return m_pHeader->lYOffset; }
    long GetLineBytes() const { return Sync() * GetPlanes(); } // all planes
    bool IsWhiteZero() const { return m_bWhiteIsZero; }
    IMAGEINFO* GetHeader() const { return m_pHeader; }
    void CopyHeader(IMAGEINFO& header) const { header = *m_pHeader; }
    ImageArea GetArea() const { return {GetOffsetX(), GetOffsetY(), GetWidth(), GetHeight()}; }
    unsigned char* GetPixelAddress(long x, long y) const;

    // Who owns the pixels
    unsigned char* AllocBuffer(unsigned long long size); // zeros; the header is not changed
    void FreeBuffer();
    unsigned char* SetBuffer(void* buffer); // not while it owns pixels: null then
    BlockMemory DetachBuffer();             // the header goes on pointing to them

    // Changes of the header alone
    void SetWidth(long width) { m_pHeader->lWidth = width; }
    void SetHeight(long height); // and the size
    void SetSync(long sync);     // and the size
    long SetBps(long bps);       // and sync and size
    void SetSize(unsigned long size) { m_pHeader->dwBufferSize = size; }
    void SetRGBOrder(long order) { m_pHeader->lRGBOrder = order; }
    void SetResolution(long x, long y);                      // y 0: stays
    void SetWindow(long x, long y, long width, long height); // only a view moves its start
    void CropCenter(double ratio);                           // the centred part of a view

    // Lines; x: the first pixel column to keep
    void PackLines(long x = 0);                  // no padding
    void AlignLines(long alignment, long x = 0); // lines of a multiple of so many bytes; throws PixError::NoMemory
    void DeleteLines(long first, long count);
    void FlipVertical(); // a view gets pixels of its own first
    bool Mirror();       // left to right; false: not for this format

    // Pixels
    void Invert();
    void SetPolarity(bool whiteIsZero) { m_bWhiteIsZero = whiteIsZero; } // the pixels stay
    bool SetWhiteIsZero(bool whiteIsZero);                               // inverts when that is not so yet
    bool SetBlackIsZero(bool blackIsZero) { return !SetWhiteIsZero(!blackIsZero); }
    void FillColumn(long x, long y, long count, unsigned long value); // colour 0xRRGGBB; bi-level is set to 1
    void FillRow(long x, long y, long count, unsigned long value);
    void FillRect(const ImageArea& area, int red, int green, int blue); // grey takes red; bi-level is set to 0
    void FillOutside(const ImageArea& area, int red, int green, int blue);
    void PadLineTails(int value); // the bytes behind the pixels of 8-bit lines
    void ShiftLeft(long pixels);  // drops the first columns, lines keep their length
    void Paste(const CImageInfo& source, long x, long y);
    long GetMean(const ImageArea& area) const; // of 8-bit samples

    // One sample; outside the image nothing is set and 0 read
    int GetBit(long x, long y) const;
    void SetBit(long x, long y, int value);
    int GetByte(long x, long y) const;
    void SetByte(long x, long y, int value);
    int GetWord(long x, long y) const;
    void SetWord(long x, long y, int value);

    // Out to the caller's buffer, without padding
    void CopyLine(void* buffer, long x, long y, long count) const;
    void CopyColumn(void* buffer, long x, long y, long count) const;
    void CopyRows(void* buffer, long y, long count) const; // whole lines as they lie in memory

    static bool IsSameImage(const CImageInfo& a, const CImageInfo& b); // format and pixels
    static bool IsDifferent(const CImageInfo& a, const CImageInfo& b) { return !IsSameImage(a, b); }

    // Dumps for the developer; false: nothing written
    bool SaveBmp(const char* path) const;
    bool SaveTiff(const char* path) const;

private:
    bool IsPlanar() const { return GetRGBOrder() == 1; }
    long GetPlanes() const { return IsPlanar() ? GetSpp() : 1; }
    long GetBitsPerStep() const { return IsPlanar() ? GetBps() : GetBitsPerPixel(); } // to the next pixel of a line
    bool IsInside(long x, long y) const { return x >= 0 && x < GetWidth() && y >= 0 && y < GetHeight(); }
    ImageArea Clip(const ImageArea& area) const;
    void TakePixels(CImageInfo& other);
    void FillRun(const ImageArea& run, unsigned long value);

    IMAGEINFO m_OwnHeader;
    IMAGEINFO* m_pHeader = &m_OwnHeader;
    BlockMemory m_Pixels; // empty: the pixels belong to somebody else
    bool m_bWhiteIsZero = false;
};

void ShowNoCodeHere(std::source_location where = std::source_location::current()); // a format without code

// Even samples of each line first, then the odd ones: how two-channel sensors deliver their lines apart
void SplitLines16(unsigned short* destination, const unsigned short* source, long samples, long lines);
void SplitLines8InPlace(unsigned char* buffer, long bytes, long lines);
void SplitLines16InPlace(unsigned short* buffer, long samples, long lines);
