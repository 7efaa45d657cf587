#include "driver/scan/geometry/rotation.h"
#include "driver/log/driver_log.h"
#include "sdklib/tags/measurement.h"
#include <utility>

namespace {
// The point's place after the whole page was turned clockwise. The page is measured before the turn.
template <class Number>
void MovePoint(const Number& pageWidth, const Number& pageLength, Number& x, Number& y, Turn turn) {
    const Number oldX = x, oldY = y;
    if (turn.Degrees() == 90) x = pageLength - oldY, y = oldX;
    if (turn.Degrees() == 180) x = pageWidth - oldX, y = pageLength - oldY;
    if (turn.Degrees() == 270) x = oldY, y = pageWidth - oldX;
}

template <class Number> void Order(Number& smaller, Number& larger) {
    if (larger < smaller) std::swap(smaller, larger);
}
} // namespace

void RotateRect(int pageWidth, int pageHeight, RECT& area, Turn turn) {
    MovePoint(pageWidth, pageHeight, area.left, area.top, turn);
    MovePoint(pageWidth, pageHeight, area.right, area.bottom, turn);
    Order(area.left, area.right);
    Order(area.top, area.bottom);
}

void RotateRationalCorners(const RationalPoint& page, RationalCorners& area, Turn turn) {
    for (RationalPoint* corner : {&area.topLeft, &area.bottomRight}) {
        MovePoint(page.x, page.y, corner->x, corner->y, turn);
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
