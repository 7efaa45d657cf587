// The image object of the driver: a fixed header, as the image libraries read it, over pixels that the object owns
// or only looks at. An image belongs to one thread at a time.
#pragma once
#include "KorClassLib/block_memory.h"
#include "platform/makers/image_header.h"
#include <source_location>

int WholeBytes(long long bits, int multiple); // a line's bytes, when it ends on a multiple of so many

struct ImageArea {
    int x = 0, y = 0, width = 0, height = 0;
};

class CImageInfo;
using ImagePtr = std::unique_ptr<CImageInfo>;

class CImageInfo {
public:
    enum Pixels { Zeros, ToFill }; // ToFill: the caller writes each pixel before anybody looks

    CImageInfo() = default; // no pixels, everything 0
    // With memory of its own, one spare line at the end. That and the lines' padding are always 0. Throws
    // PixError::NoMemory.
    CImageInfo(int width, int sync, int height, int bps, int spp, int rgbOrder, Pixels pixels = Zeros);
    static CImageInfo Aligned(int width, int height, int bps, int spp, int rgbOrder); // lines of whole 4 bytes
    // Over pixels of the caller; sync 0: width x bps in whole 4 bytes
    static CImageInfo OnBuffer(int width, int sync, int height, int bps, int spp, int rgbOrder, void* buffer,
                               unsigned size);
    static CImageInfo OnBufferEx(int width, int sync, int height, int bps, int spp, int rgbOrder, BlockMemory pixels,
                                 unsigned size);     // takes the pixels over
    static CImageInfo OnHeader(IMAGEINFO& header);   // works in the caller's header
    static CImageInfo View(const CImageInfo& image); // a header of its own, the same pixels
    ImagePtr CloneFormat() const;                    // same form, resolution and polarity; pixels to fill
    ImagePtr Clone() const;

    CImageInfo(CImageInfo&& other) noexcept { *this = std::move(other); }
    ~CImageInfo() { FreeBuffer(); } // a header of the caller must not go on pointing to them
    CImageInfo& operator=(CImageInfo&& other) noexcept;

    unsigned char* GetBuffer() const { return m_pHeader->lpBuffer; }
    unsigned GetSize() const { return m_pHeader->dwBufferSize; }
    int GetWidth() const { return m_pHeader->lWidth; }
    int GetHeight() const { return m_pHeader->lHeight; }
    int Sync() const { return m_pHeader->lSync; }
    int GetBps() const { return m_pHeader->lBps; }
    int GetSpp() const { return m_pHeader->lSpp; }
    int GetBitsPerPixel() const { return GetBps() * GetSpp(); }
    int GetRGBOrder() const { return m_pHeader->lRGBOrder; }
    int GetXResolution() const { return m_pHeader->lXResolution; }
    int GetYResolution() const { return m_pHeader->lYResolution; }
    int GetOffsetX() const { return m_pHeader->lXOffset; }
    int GetOffsetY() const { return m_pHeader->lYOffset; }
    int GetLineBytes() const { return Sync() * GetPlanes(); } // all planes
    bool IsWhiteZero() const { return m_bWhiteIsZero; }
    IMAGEINFO* GetHeader() const { return m_pHeader; }
    void CopyHeader(IMAGEINFO& header) const { header = *m_pHeader; }
    ImageArea GetArea() const { return {GetOffsetX(), GetOffsetY(), GetWidth(), GetHeight()}; }
    unsigned char* GetPixelAddress(int x, int y) const;

    // Who owns the pixels
    unsigned char* AllocBuffer(unsigned long long size); // not cleared; the header is not changed
    void FreeBuffer();
    unsigned char* SetBuffer(void* buffer); // not while it owns pixels: null then
    BlockMemory DetachBuffer();             // the header goes on pointing to them

    // Changes of the header alone
    void SetWidth(int width) { m_pHeader->lWidth = width; }
    void SetHeight(int height); // and the size
    void SetSync(int sync);     // and the size
    int SetBps(int bps);        // and sync and size
    void SetSize(unsigned size) { m_pHeader->dwBufferSize = size; }
    void SetRGBOrder(int order) { m_pHeader->lRGBOrder = order; }
    void SetResolution(int x, int y);                    // y 0: stays
    void SetWindow(int x, int y, int width, int height); // only a view moves its start
    void CropCenter(double ratio);                       // the centred part of a view

    // Lines; x: the first pixel column to keep
    void PackLines(int x = 0);                 // no padding
    void AlignLines(int alignment, int x = 0); // lines of a multiple of so many bytes; throws PixError::NoMemory
    void DeleteLines(int first, int count);
    void FlipVertical(); // a view gets pixels of its own first
    bool Mirror();       // left to right; false: not for this format

    // Pixels
    void Invert();
    void SetPolarity(bool whiteIsZero) { m_bWhiteIsZero = whiteIsZero; } // the pixels stay
    bool SetWhiteIsZero(bool whiteIsZero);                               // inverts when it was the other way
    bool SetBlackIsZero(bool blackIsZero) { return !SetWhiteIsZero(!blackIsZero); }
    void FillColumn(int x, int y, int count, unsigned value); // colour 0xRRGGBB; bi-level is set to 1
    void FillRow(int x, int y, int count, unsigned value);
    void FillRect(const ImageArea& area, int red, int green, int blue); // grey takes red; bi-level is set to 0
    void FillOutside(const ImageArea& area, int red, int green, int blue);
    void PadLineTails(int value); // the bytes behind the pixels of 8-bit lines
    void ShiftLeft(int pixels);   // drops the first columns, lines keep their length
    void Paste(const CImageInfo& source, int x, int y);
    int GetMean(const ImageArea& area) const; // of 8-bit samples

    // One sample; outside the image nothing is set and 0 read
    int GetBit(int x, int y) const;
    void SetBit(int x, int y, int value);
    int GetByte(int x, int y) const;
    void SetByte(int x, int y, int value);
    int GetWord(int x, int y) const;
    void SetWord(int x, int y, int value);

    // Out to the caller's buffer, without padding
    void CopyLine(void* buffer, int x, int y, int count) const;
    void CopyColumn(void* buffer, int x, int y, int count) const;
    void CopyRows(void* buffer, int y, int count) const; // whole lines as they lie in memory

    static bool IsSameImage(const CImageInfo& a, const CImageInfo& b); // format and pixels
    static bool IsDifferent(const CImageInfo& a, const CImageInfo& b) { return !IsSameImage(a, b); }

    // Dumps for the developer; false: nothing written
    bool SaveBmp(const char* path) const;
    bool SaveTiff(const char* path) const;

private:
    bool IsPlanar() const { return GetRGBOrder() == 1; }
    int GetPlanes() const { return IsPlanar() ? GetSpp() : 1; }
    int GetBitsPerStep() const { return IsPlanar() ? GetBps() : GetBitsPerPixel(); } // to the next pixel of a line
    bool IsInside(int x, int y) const { return x >= 0 && x < GetWidth() && y >= 0 && y < GetHeight(); }
    ImageArea Clip(const ImageArea& area) const;
    void ClearLines(int firstByte); // from there on, and the spare line whole
    void TakePixels(CImageInfo& other);
    void FillRun(const ImageArea& run, unsigned value);

    IMAGEINFO m_OwnHeader;
    IMAGEINFO* m_pHeader = &m_OwnHeader;
    BlockMemory m_Pixels; // empty: the pixels belong to somebody else
    bool m_bWhiteIsZero = false;
};

// Tells the user of a format without code
void ShowNoCodeHere(const char* source = "CImgInf", std::source_location where = std::source_location::current());

// Even samples of each line first, then the odd ones: how two-channel sensors deliver their lines apart
void SplitLines16(unsigned short* destination, const unsigned short* source, int samples, int lines);
void SplitLines8InPlace(unsigned char* buffer, int bytes, int lines);
void SplitLines16InPlace(unsigned short* buffer, int samples, int lines);
