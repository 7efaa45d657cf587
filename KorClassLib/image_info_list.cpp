#include "KorClassLib/image_info_list.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <cstring>
#include <numeric>

unsigned long CImageInfoList::GetTotalSize() const {
    return std::accumulate(begin(), end(), 0UL, [](auto sum, const ImagePtr& piece) { return sum + piece->GetSize(); });
}

long CImageInfoList::GetTotalLines() const {
    return std::accumulate(begin(), end(), 0L,
                           [](auto sum, const ImagePtr& piece) { return sum + piece->GetHeight(); });
}

CImageInfoList::Node CImageInfoList::FindPiece(unsigned long& offset) {
    Node piece = begin();
    for (; piece != end() && (*piece)->GetSize() <= offset; ++piece) offset -= (*piece)->GetSize();
    return piece;
}

template <class Copy> void CImageInfoList::ForEachRun(unsigned long offset, unsigned long count, Copy copy) {
    for (Node piece = FindPiece(offset); piece != end() && count > 0; ++piece, offset = 0) {
        const unsigned long run = std::min(count, (*piece)->GetSize() - offset);
        copy((*piece)->GetBuffer() + offset, run);
        count -= run;
    }
}

void CImageInfoList::ReadBytes(void* buffer, unsigned long offset, unsigned long count) {
    auto* target = static_cast<unsigned char*>(buffer);
    ForEachRun(offset, count, [&](const unsigned char* pixels, unsigned long run) {
        std::memcpy(target, pixels, run);
        target += run;
    });
}

void CImageInfoList::WriteBytes(const void* buffer, unsigned long offset, unsigned long count) {
    auto* source = static_cast<const unsigned char*>(buffer);
    ForEachRun(offset, count, [&](unsigned char* pixels, unsigned long run) {
        std::memcpy(pixels, source, run);
        source += run;
    });
}

void CImageInfoList::TakeFront(void* buffer, unsigned long count) {
    ReadBytes(buffer, 0, count);
    const Node first = FindPiece(count);
    for (Node piece = begin(); piece != first;) piece = RemoveNode(piece);
    if (first == end() || count == 0) return;

    CImageInfo& rest = **first;
    const unsigned long left = rest.GetSize() - count;
    std::memmove(rest.GetBuffer(), rest.GetBuffer() + count, left);
    rest.SetHeight(left / rest.GetLineBytes());
}

bool CImageInfoList::IsSame(long (CImageInfo::*value)() const) const {
    return std::all_of(begin(), end(),
                       [&](const ImagePtr& piece) { return (*piece.*value)() == (**begin().*value)(); });
}

ImagePtr CImageInfoList::Join() {
    if (IsEmpty()) return nullptr;
    if (!IsSameWidth() || !IsSameSync() || !IsSameBps() || !IsSameSpp() || !IsSameRGBOrder())
        ThrowError(PixError::Software);

    const CImageInfo& first = *GetAt(0);
    auto joined = std::make_unique<CImageInfo>(first.GetWidth(), first.Sync(), GetTotalLines(), first.GetBps(),
                                               first.GetSpp(), first.GetRGBOrder());
    if (joined->GetSize() != GetTotalSize()) ThrowError(PixError::Software);
    joined->SetResolution(first.GetXResolution(), first.GetYResolution());
    joined->SetPolarity(first.IsWhiteZero());
    TakeFront(joined->GetBuffer(), joined->GetSize());
    return joined;
}
