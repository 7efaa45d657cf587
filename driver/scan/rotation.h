// Turning points and areas of a page by quarter turns
#pragma once
#include "driver/scan/geometry_records.h"
#include "platform/windows.h"

int OrientationToDegrees(long code);
void RotateRect(long pageWidth, long pageHeight, RECT& area, int degrees); // clockwise
void RotateRectByOrientation(long pageWidth, long pageHeight, RECT& area, long from, long to);
void RotateRationalCornersByOrientation(const RationalPoint& page, RationalCorners& area, long from, long to);
void LogRect(const char* name, const RECT& area);
