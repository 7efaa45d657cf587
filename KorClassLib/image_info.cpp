#include "KorClassLib/image_info.h"
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"
#include <algorithm>
#include <cstring>
#include <utility>

int WholeBytes(long long bits, int multiple) {
    const long long unit = 8LL * multiple;
    return static_cast<int>((bits + unit - 1) / unit * multiple);
}

CImageInfo::CImageInfo(int width, int sync, int height, int bps, int spp, int rgbOrder, Pixels pixels) {
    m_OwnHeader.lWidth = width;
    m_OwnHeader.lSync = sync;
    m_OwnHeader.lBps = bps;
    m_OwnHeader.lSpp = spp;
    m_OwnHeader.lRGBOrder = rgbOrder;
    const long long lineBytes = 1LL * sync * GetPlanes();
    if (sync < 0 || height < 0 || lineBytes > 0x7FFFFFFF) ThrowError(PixError::NoMemory);
    AllocBuffer(lineBytes * (height + 1LL));
    SetHeight(height);
    if (lineBytes > 0) ClearLines(pixels == ToFill ? std::min<long long>(1LL * width * GetBitsPerStep() / 8, sync) : 0);
}

void CImageInfo::ClearLines(int firstByte) {
    const ptrdiff_t sync = Sync(), lines = ptrdiff_t(GetHeight()) * GetPlanes();
    unsigned char* const spare = GetBuffer() + lines * sync;
    if (firstByte < sync)
        for (unsigned char* line = GetBuffer(); line < spare; line += sync)
            std::memset(line + firstByte, 0, sync - firstByte);
    std::memset(spare, 0, GetLineBytes());
}

CImageInfo CImageInfo::Aligned(int width, int height, int bps, int spp, int rgbOrder) {
    const long long bits = 1LL * width * bps * (rgbOrder == 1 ? 1 : spp);
    return {width, WholeBytes(bits, 4), height, bps, spp, rgbOrder};
}

CImageInfo CImageInfo::OnBuffer(int width, int sync, int height, int bps, int spp, int rgbOrder, void* buffer,
                                unsigned size) {
    CImageInfo image;
    image.m_OwnHeader = {.lpBuffer = static_cast<unsigned char*>(buffer),
                         .lWidth = width,
                         .lHeight = height,
                         .lSync = sync ? sync : WholeBytes(1LL * width * bps, 4),
                         .dwBufferSize = size,
                         .lBps = bps,
                         .lSpp = spp,
                         .lRGBOrder = rgbOrder};
    return image;
}

CImageInfo CImageInfo::OnBufferEx(int width, int sync, int height, int bps, int spp, int rgbOrder, BlockMemory pixels,
                                  unsigned size) {
    CImageInfo image = OnBuffer(width, sync, height, bps, spp, rgbOrder, pixels.get(), size);
    image.m_Pixels = std::move(pixels);
    return image;
}

CImageInfo CImageInfo::OnHeader(IMAGEINFO& header) {
    CImageInfo image;
    image.m_pHeader = &header;
    image.SetHeight(header.lHeight);
    return image;
}

CImageInfo CImageInfo::View(const CImageInfo& image) {
    CImageInfo view;
    view.m_OwnHeader = *image.m_pHeader;
    view.m_bWhiteIsZero = image.m_bWhiteIsZero;
    return view;
}

ImagePtr CImageInfo::CloneFormat() const {
    auto clone =
        std::make_unique<CImageInfo>(GetWidth(), Sync(), GetHeight(), GetBps(), GetSpp(), GetRGBOrder(), ToFill);
    clone->SetResolution(GetXResolution(), GetYResolution());
    clone->m_bWhiteIsZero = m_bWhiteIsZero;
    return clone;
}

ImagePtr CImageInfo::Clone() const {
    ImagePtr clone = CloneFormat();
    const unsigned count = std::min(clone->GetSize(), GetSize());
    std::memcpy(clone->GetBuffer(), GetBuffer(), count);
    std::memset(clone->GetBuffer() + count, 0, clone->GetSize() - count);
    return clone;
}

CImageInfo& CImageInfo::operator=(CImageInfo&& other) noexcept {
    if (this == &other) return *this;
    const bool ownHeader = other.m_pHeader == &other.m_OwnHeader;
    m_OwnHeader = std::exchange(other.m_OwnHeader, {});
    m_pHeader = ownHeader ? &m_OwnHeader : std::exchange(other.m_pHeader, &other.m_OwnHeader);
    m_Pixels = std::move(other.m_Pixels);
    m_bWhiteIsZero = other.m_bWhiteIsZero;
    return *this;
}

unsigned char* CImageInfo::GetPixelAddress(int x, int y) const {
    return GetBuffer() + y * GetLineBytes() + x * GetBitsPerStep() / 8;
}

unsigned char* CImageInfo::AllocBuffer(unsigned long long size) {
    m_Pixels = size > 0 ? AllocateBlock(size) : BlockMemory();
    return m_pHeader->lpBuffer = m_Pixels.get();
}

void CImageInfo::FreeBuffer() {
    if (!m_Pixels) return;
    m_Pixels.reset();
    m_pHeader->lpBuffer = nullptr;
}

unsigned char* CImageInfo::SetBuffer(void* buffer) {
    if (m_Pixels) return nullptr;
    return m_pHeader->lpBuffer = static_cast<unsigned char*>(buffer);
}

BlockMemory CImageInfo::DetachBuffer() { return std::move(m_Pixels); }

void CImageInfo::SetHeight(int height) {
    m_pHeader->lHeight = height;
    SetSize(GetLineBytes() * height);
}

void CImageInfo::SetSync(int sync) {
    m_pHeader->lSync = sync;
    SetSize(GetLineBytes() * GetHeight());
}

int CImageInfo::SetBps(int bps) {
    const int before = GetBps();
    if (bps != before) {
        m_pHeader->lBps = bps;
        SetSync(WholeBytes(8LL * (1LL * bps * Sync() / std::max(before, 1)), 4));
    }
    return bps;
}

void CImageInfo::SetResolution(int x, int y) {
    m_pHeader->lXResolution = x;
    if (y > 0) m_pHeader->lYResolution = y;
}

void CImageInfo::SetWindow(int x, int y, int width, int height) {
    unsigned char* const start = GetPixelAddress(x, y);
    SetWidth(width);
    SetHeight(height);
    SetBuffer(start);
}

void CImageInfo::CropCenter(double ratio) {
    if (!(ratio >= 0 && ratio < 1)) return;
    const int x = static_cast<int>(GetWidth() * (1 - ratio) / 2);
    const int y = static_cast<int>(GetHeight() * (1 - ratio) / 2);
    SetWindow(x, y, GetWidth() - 2 * x, GetHeight() - 2 * y);
}
