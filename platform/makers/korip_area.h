// korip: finding the paper in an image, and copying an area out of it
#pragma once
#include "platform/makers/korip.h"
#include "platform/makers/slanted_edges.h"

namespace korip {

struct Area {
    int x = 0, y = 0, width = 0, height = 0;
};

struct WidthRecord {
    int size = sizeof(WidthRecord);
    int ownWords[7]{}; // the library may write what it likes there
    int thresholds[2]{};
};
static_assert(sizeof(WidthRecord) == 40);

// Null: no paper. Else valid until this thread's next call. In a 1-bit image paper is 0.
using AreaDetector = const Area*(const IMAGEINFO* image, WidthRecord* record);
inline constexpr ExportName<AreaDetector> DetectWidth{"DetectWidth"}, DetectWaku{"DetectWaku"};
// The same for an image that is the upright box around a sheet, whose print may be as dark as the ground. A library
// may lack it.
inline constexpr ExportName<AreaDetector> DetectInBox{"DetectInBox"};
// Of the paper that this thread's last call has found. A library may lack it.
inline constexpr ExportName<void(platform::SlantedEdges* edges)> GetPaperEdges{"GetPaperEdges"};

struct ClipRecord {
    int size = sizeof(ClipRecord);
    int originX = 0, originY = 0; // where the area goes in the destination
    Area area;
};
static_assert(sizeof(ClipRecord) == 28);

inline constexpr FilterName<ClipRecord> ClipView{"ClipView"};

} // namespace korip
