#include "KorClassLib/image_info_list.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <cstring>
#include <numeric>

unsigned CImageInfoList::GetTotalSize() const {
    return std::accumulate(begin(), end(), 0U, [](auto sum, const ImagePtr& piece) { return sum + piece->GetSize(); });
}

int CImageInfoList::GetTotalLines() const {
    return std::accumulate(begin(), end(), 0, [](auto sum, const ImagePtr& piece) { return sum + piece->GetHeight(); });
}

CImageInfoList::Node CImageInfoList::FindPiece(unsigned& offset) {
    Node piece = begin();
    for (; piece != end() && (*piece)->GetSize() <= offset; ++piece) offset -= (*piece)->GetSize();
    return piece;
}

template <class Copy> void CImageInfoList::ForEachRun(unsigned offset, unsigned count, Copy copy) {
    for (Node piece = FindPiece(offset); piece != end() && count > 0; ++piece, offset = 0) {
        const unsigned run = std::min(count, (*piece)->GetSize() - offset);
        copy((*piece)->GetBuffer() + offset, run);
        count -= run;
    }
}

void CImageInfoList::ReadBytes(void* buffer, unsigned offset, unsigned count) {
    auto* target = static_cast<unsigned char*>(buffer);
    ForEachRun(offset, count, [&](const unsigned char* pixels, unsigned run) {
        std::memcpy(target, pixels, run);
        target += run;
    });
}

void CImageInfoList::WriteBytes(const void* buffer, unsigned offset, unsigned count) {
    auto* source = static_cast<const unsigned char*>(buffer);
    ForEachRun(offset, count, [&](unsigned char* pixels, unsigned run) {
        std::memcpy(pixels, source, run);
        source += run;
    });
}

void CImageInfoList::TakeFront(void* buffer, unsigned count) {
    ReadBytes(buffer, 0, count);
    const Node first = FindPiece(count);
    for (Node piece = begin(); piece != first;) piece = RemoveNode(piece);
    if (first == end() || count == 0) return;

    CImageInfo& rest = **first;
    const unsigned left = rest.GetSize() - count;
    std::memmove(rest.GetBuffer(), rest.GetBuffer() + count, left);
    rest.SetHeight(left / rest.GetLineBytes());
}

bool CImageInfoList::IsSame(int (CImageInfo::*value)() const) const {
    return std::all_of(begin(), end(),
                       [&](const ImagePtr& piece) { return (*piece.*value)() == (**begin().*value)(); });
}

ImagePtr CImageInfoList::Join(int spareColumns) {
    if (IsEmpty()) return nullptr;
    if (!IsSameWidth() || !IsSameSync() || !IsSameBps() || !IsSameSpp() || !IsSameRGBOrder())
        ThrowError(PixError::Software);

    CImageInfo form = CImageInfo::View(**begin());
    form.SetHeight(GetTotalLines());
    if (spareColumns > 0) form.SetSync(WholeBytes(8LL * form.Sync() + spareColumns * form.GetBitsPerPixel(), 4));
    ImagePtr joined = form.CloneFormat();
    for (int line = 0; !IsEmpty(); RemoveNode(begin())) {
        joined->Paste(**begin(), 0, line);
        line += (**begin()).GetHeight();
    }
    return joined;
}
