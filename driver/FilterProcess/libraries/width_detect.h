// Finds the rectangle in which the paper lies on the scanner's black ground
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/korip_area.h"
#include <utility>

class CWidthDetect : public CDetectBase {
public:
    explicit CWidthDetect(bool byWidth = true) : m_pDetect(byWidth ? +DetectWidth : +DetectWaku) {}
    int GetTagId() const override;

    void SetDefaultArea(const ImageArea& area) { m_DefaultArea = area; } // for a width or height that is not found
    void SetThresholds(int first, int second) { m_Record.thresholds[0] = first, m_Record.thresholds[1] = second; }
    void SetSheetsBox() { // the image is the upright box around a sheet, which may be printed as dark as the ground
        if (m_pDetectInBox) m_pDetect = m_pDetectInBox;
    }
    bool Detect(const IMAGEINFO& image); // with 1 bit, white is 0; false: nothing found

    // What Detect has left
    const ImageArea& GetArea() const { return m_Area; }
    bool IsCrooked() const { return m_Edges.slope != 0; }
    std::pair<int, int> GetColumns(int line) const; // of crooked paper: the first and the one behind the last
    // Paper as wide as the page, or straightened into its corner, begins with it: the dark above is its print.
    void KeepHead(const ImageArea& page, bool isInCorner);
    void Inflate(int dx, int dy);
    void ClipTo(const ImageArea& bounds);

private:
    Import<korip::DetectWidth> DetectWidth{m_Library};
    Import<korip::DetectWaku> DetectWaku{m_Library};
    korip::AreaDetector* const m_pDetectInBox = m_Library.GetProc(korip::DetectInBox, false);
    korip::AreaDetector* m_pDetect;
    const ExportPointer<korip::GetPaperEdges> m_pGetEdges = m_Library.GetProc(korip::GetPaperEdges, false);
    korip::WidthRecord m_Record;
    platform::SlantedEdges m_Edges; // upright where the library does not tell them
    ImageArea m_Area, m_DefaultArea;
};
