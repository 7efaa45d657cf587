#include "driver/scan/geometry/rotation.h"
#include "driver/log/driver_log.h"
#include "sdklib/tags/measurement.h"
#include <utility>

int OrientationToDegrees(int code) { return code >= 1 && code <= 4 ? (code - 1) * 90 : 0; }
int DegreesToOrientation(int degrees) {
    return degrees > 0 && degrees < 360 && degrees % 90 == 0 ? degrees / 90 + 1 : 1;
}

namespace {
int Clockwise(int from, int to) { return (OrientationToDegrees(to) - OrientationToDegrees(from) + 360) % 360; }

// The point's place after the whole page was turned clockwise. The page is measured before the turn.
template <class Number>
void Turn(const Number& pageWidth, const Number& pageLength, Number& x, Number& y, int degrees) {
    const Number oldX = x, oldY = y;
    if (degrees == 90) x = pageLength - oldY, y = oldX;
    if (degrees == 180) x = pageWidth - oldX, y = pageLength - oldY;
    if (degrees == 270) x = oldY, y = pageWidth - oldX;
}

template <class Number> void Order(Number& smaller, Number& larger) {
    if (larger < smaller) std::swap(smaller, larger);
}
} // namespace

void RotateRect(int pageWidth, int pageHeight, RECT& area, int degrees) {
    Turn(pageWidth, pageHeight, area.left, area.top, degrees);
    Turn(pageWidth, pageHeight, area.right, area.bottom, degrees);
    Order(area.left, area.right);
    Order(area.top, area.bottom);
}
void RotateRectByOrientation(int pageWidth, int pageHeight, RECT& area, int from, int to) {
    RotateRect(pageWidth, pageHeight, area, Clockwise(from, to));
}

void RotateRationalCornersByOrientation(const RationalPoint& page, RationalCorners& area, int from, int to) {
    for (RationalPoint* corner : {&area.topLeft, &area.bottomRight}) {
        Turn(page.x, page.y, corner->x, corner->y, Clockwise(from, to));
        corner->x = LimitRationalToShort(corner->x);
        corner->y = LimitRationalToShort(corner->y);
    }
    Order(area.topLeft.x, area.bottomRight.x);
    Order(area.topLeft.y, area.bottomRight.y);
}

void LogRect(const char* name, const RECT& area) {
    WriteDriverLogF("%s: (%d,%d)-(%d,%d)  width=%d, height=%d", name, area.left, area.top, area.right, area.bottom,
                    area.right - area.left, area.bottom - area.top);
}
