// The pieces of one page, blocks of lines in the order of their arrival, read as if they were one image
#pragma once
#include "KorClassLib/image_info.h"
#include "KorClassLib/node_list.h"

class CImageInfoList : public CNodeList<ImagePtr> {
public:
    unsigned GetTotalSize() const;
    int GetTotalLines() const;
    Node FindPiece(unsigned& offset); // makes the offset relative to the piece; end(): beyond the last one

    void ReadBytes(void* buffer, unsigned offset, unsigned count);
    void WriteBytes(const void* buffer, unsigned offset, unsigned count);
    void TakeFront(void* buffer, unsigned count); // copies the first bytes out and drops them

    bool IsSameWidth() const { return IsSame(&CImageInfo::GetWidth); }
    bool IsSameHeight() const { return IsSame(&CImageInfo::GetHeight); }
    bool IsSameSync() const { return IsSame(&CImageInfo::Sync); }
    bool IsSameBps() const { return IsSame(&CImageInfo::GetBps); }
    bool IsSameSpp() const { return IsSame(&CImageInfo::GetSpp); }
    bool IsSameRGBOrder() const { return IsSame(&CImageInfo::GetRGBOrder); }

    // Uses the pieces up; null without pieces, PixError::Software when they do not fit together. The lines get room for
    // so many more columns.
    ImagePtr Join(int spareColumns = 0);

private:
    bool IsSame(int (CImageInfo::*value)() const) const;
    template <class Copy> void ForEachRun(unsigned offset, unsigned count, Copy copy);
};
