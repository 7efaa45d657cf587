// Turning points and areas of a page by quarter turns
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "platform/windows.h"

int OrientationToDegrees(int code);
int DegreesToOrientation(int degrees); // upright unless it is a quarter, a half or three quarters of a turn
void RotateRect(int pageWidth, int pageHeight, RECT& area, int degrees); // clockwise
void RotateRectByOrientation(int pageWidth, int pageHeight, RECT& area, int from, int to);
void RotateRationalCornersByOrientation(const RationalPoint& page, RationalCorners& area, int from, int to);
void LogRect(const char* name, const RECT& area);
