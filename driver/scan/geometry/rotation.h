// Turning points and areas of a page by quarter turns
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "platform/windows.h"

void RotateRect(int pageWidth, int pageHeight, RECT& area, Turn turn);
void RotateRationalCorners(const RationalPoint& page, RationalCorners& area, Turn turn);
void LogRect(const char* name, const RECT& area);
