// Copies an area of a whole page into another image
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/korip_area.h"

class CClipImage : public CFilter {
public:
    CClipImage() : CFilter("CClipImage") {}

    void SetOrigin(int x, int y) { m_Record.originX = x, m_Record.originY = y; } // in the destination
    void SetRect(const ImageArea& area) { m_Record.area = {area.x, area.y, area.width, area.height}; }
    int Process(CImageInfo& destination, CImageInfo& source) override {
        return Call(ClipView, destination, source, m_Record);
    }

private:
    Import<korip::ClipView> ClipView{m_Library};
    korip::ClipRecord m_Record;
};
