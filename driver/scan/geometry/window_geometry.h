// Where windows and paper lie
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "driver/scan/page_sides.h"
#include "platform/windows.h"

struct WindowFormat { // what the scanner sends
    int bitsPerPixel = 0;
    bool isJpeg = false;
    int lines = 0, resolution = 0; // 0 lines: as many as the sheet has
};

// The scan thread's, and between two scans the host's
struct WindowGeometry {
    static constexpr unsigned short m_wBaseResolution = 1200; // of positions and sizes in commands
    Sides<WindowFormat> m_WindowFormat;                       // one side can be grey, and the other one black and white
    Turn m_nWindowRotation;       // by which the scanner turns the image: of the last SET WINDOW,
    Sides<Turn> m_nSideRotation;  // and of each side
    Sides<RECT> m_WindowRect;     // of the side, as sent
    Rational m_ScanAreaInches[4]; // x, y, width, length of the last RestoreScanArea
};
