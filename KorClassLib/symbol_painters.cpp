// The symbols beside the brightness and contrast settings
#include "KorClassLib/gdi_objects.h"
#include "KorClassLib/paint_static.h"
#include <algorithm>

namespace {
constexpr COLORREF black = 0, darkGrey = 0x808080, lightGrey = 0xC0C0C0, white = 0xFFFFFF;

int PenWidth(int symbolSize) { return (symbolSize + 31) / 32; }

void ClearBackground(CPaintContext& context, HWND window) {
    context.FillRect(CPaintStatic::GetWindowSizeRect(window), GetSysColor(COLOR_BTNFACE));
}

void DrawRay(CPaintContext& context, int x, int y, int dx, int dy) {
    MoveToEx(context.Get(), x, y, nullptr);
    LineTo(context.Get(), x + dx, y + dy);
}

// The sun fills `sixteenths` of the window; its disc has 1 / `part` of the sun's size as radius.
void PaintSun(HWND window, int sixteenths, int part, COLORREF colour) {
    CPaintContext context(window);
    ClearBackground(context, window);
    const RECT area = CPaintStatic::GetWindowSizeRect(window);
    const int room = std::min(area.right, area.bottom);
    const int size = (sixteenths * room + sixteenths) / 16 | 1;
    const int start = (room - size) / 2, centre = start + size / 2, end = start + size - 1;
    const int axis = size / 5, diagonal = size / 6, radius = size / part;

    CGdiPen pen(PS_SOLID, PenWidth(size), black);
    CGdiBrush brush(BS_SOLID, colour);
    context.SelectPenAndBrush(pen, brush);
    DrawRay(context, centre, 0, 0, axis);
    DrawRay(context, centre, end, 0, -axis);
    DrawRay(context, 0, centre, axis, 0);
    DrawRay(context, end, centre, -axis, 0);
    DrawRay(context, end - diagonal, diagonal, -diagonal, diagonal);
    DrawRay(context, end - diagonal, end - diagonal, -diagonal, -diagonal);
    DrawRay(context, diagonal, end - diagonal, diagonal, -diagonal);
    DrawRay(context, diagonal, diagonal, diagonal, diagonal);
    Ellipse(context.Get(), centre - radius, centre - radius, centre + radius + 1, centre + radius + 1);
}

// A disc whose right half is darker
void PaintDisc(HWND window, COLORREF outline, COLORREF light, COLORREF dark) {
    CPaintContext context(window);
    ClearBackground(context, window);
    RECT area{};
    GetClientRect(window, &area);
    const int room = std::min(area.right - area.left, area.bottom - area.top);
    const int size = 12 * room / 16, start = (room - size) / 2, end = start + size;
    const int middle = start + (size + 1) / 2;

    CGdiPen outlinePen(PS_SOLID, PenWidth(size), outline), darkPen(PS_SOLID, PenWidth(size), dark),
        blackPen(PS_SOLID, PenWidth(size), black);
    CGdiBrush lightBrush(BS_SOLID, light), darkBrush(BS_SOLID, dark), hollow(BS_HOLLOW, black);
    context.SelectPenAndBrush(outlinePen, lightBrush);
    Ellipse(context.Get(), start, start, end, end);
    context.SelectPenAndBrush(darkPen, darkBrush);
    Chord(context.Get(), start, start, end, end, middle, end, middle, start);
    context.SelectPenAndBrush(blackPen, hollow);
    Ellipse(context.Get(), start, start, end, end);
}
} // namespace

void PaintBrightSun(HWND window) { PaintSun(window, 15, 4, white); }
void PaintDimSun(HWND window) { PaintSun(window, 14, 6, darkGrey); }
void PaintHighContrast(HWND window) { PaintDisc(window, black, white, black); }
void PaintLowContrast(HWND window) { PaintDisc(window, lightGrey, lightGrey, darkGrey); }
