#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <memory>

namespace {

constexpr int TopLevel = GammaLevels - 1;

// ---- Drawing ----

// A pen, brush or bitmap that is selected until the scope ends, and deleted then
class Tool {
public:
    Tool(HDC context, HGDIOBJ object) : m_Context(context), m_Object(object), m_Before(SelectObject(context, object)) {}
    Tool(const Tool&) = delete;
    ~Tool() {
        SelectObject(m_Context, m_Before);
        DeleteObject(m_Object);
    }
    HBRUSH AsBrush() const { return static_cast<HBRUSH>(m_Object); }

private:
    const HDC m_Context;
    const HGDIOBJ m_Object, m_Before;
};
Tool Pen(HDC context, int width, int colour) { return {context, CreatePen(PS_SOLID, width, GetSysColor(colour))}; }
Tool Brush(HDC context, int colour) {
    const LOGBRUSH solid{BS_SOLID, GetSysColor(colour), 0};
    return {context, CreateBrushIndirect(&solid)};
}

template <class Release> auto Owned(HDC context, Release release) {
    return std::unique_ptr<std::remove_pointer_t<HDC>, Release>(context, release);
}

void DrawLines(HDC context, std::initializer_list<POINT> points) {
    MoveToEx(context, points.begin()->x, points.begin()->y, nullptr);
    for (const POINT* next = points.begin() + 1; next != points.end(); ++next) LineTo(context, next->x, next->y);
}

void DrawGammaGrid(HDC context, SIZE size, int penWidth) {
    constexpr int Cells = 4;
    const auto [width, height] = size;
    {
        const Tool faint = Pen(context, penWidth, COLOR_BTNFACE);
        for (int line = 1; line < Cells; ++line) {
            const int x = line * (width + 1) / Cells, y = line * (height + 1) / Cells;
            DrawLines(context, {{0, y}, {width, y}});
            DrawLines(context, {{x, 0}, {x, height}});
        }
    }
    DrawLines(context, {{0, 0}, {width - 1, 0}, {width - 1, height - 1}, {0, height - 1}, {0, 0}});
}

void DrawGammaCurve(Driver& d, HDC context, SIZE size, int penWidth) {
    const int right = size.cx - 1, bottom = size.cy - 1, radius = penWidth / 4;
    const COLORREF ink = GetSysColor(COLOR_WINDOWTEXT);
    if (d.Gamma == 0) {
        DrawLines(context, {{0, bottom}, {right, 0}});
        SetPixel(context, right, 0, ink); // a line stops short of its end
        return;
    }
    const GammaChannel* const channel = d.GammaColor.GetChannel();
    if (!channel) return;
    LongTag& table = d.*channel->table;
    const int count = std::min<int>(d.*channel->length, table.GetLength());
    for (int entry = 0; entry < count; ++entry) {
        const int x = right * entry / count, y = bottom - table.GetLong(entry) * bottom / GammaLevels;
        if (penWidth <= 1)
            SetPixel(context, x, y, ink);
        else
            Ellipse(context, x - radius, y - radius, x + radius + 1, y + radius + 1);
    }
}

// Black at the origin, white at the end of each axis
void DrawGammaAxisMarkers(HDC context, HWND dialog, HWND control, int penWidth) {
    RECT frame{}, area{};
    GetWindowRect(dialog, &frame);
    GetWindowRect(control, &area);
    const int originX = frame.left + GetSystemMetrics(SM_CXEDGE);
    const int originY = frame.top + GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYEDGE);
    const int stepX = GetSystemMetrics(SM_CXBORDER) * penWidth, stepY = GetSystemMetrics(SM_CYBORDER) * penWidth;
    const int diameter = 5 * stepX;

    const auto disc = [&](int x, int y, int colour) {
        const Tool pen = Pen(context, penWidth, colour), brush = Brush(context, colour);
        const int left = x - originX - diameter / 2, top = y - originY - diameter / 2;
        Ellipse(context, left, top, left + diameter, top + diameter);
    };
    const auto marker = [&](int x, int y, int colour) {
        disc(x + stepX, y + stepY, COLOR_BTNSHADOW);
        disc(x, y, colour);
    };
    const int beside = area.left - diameter / 2 - 4 * stepX, below = area.bottom + diameter / 2 + stepY;
    marker(beside, area.top - stepY, COLOR_WINDOW);
    marker(beside, below, COLOR_BTNTEXT);
    marker(area.right, below, COLOR_WINDOW);
}

// The picture is made in memory and shown in one go, so that it does not flicker under the mouse.
void DrawGammaCurveControl(Driver& d, HWND dialog, HWND control) {
    constexpr int HeightPerPenWidth = 75;
    RECT area{};
    GetWindowRect(control, &area);
    POINT corner{area.left, area.top};
    MapWindowPoints(nullptr, dialog, &corner, 1);
    const SIZE size{area.right - area.left + 2, area.bottom - area.top + 2};
    const int penWidth = (size.cy - 1) / HeightPerPenWidth;

    const auto screen = Owned(GetDC(dialog), [dialog](HDC context) { ReleaseDC(dialog, context); });
    const auto memory = Owned(screen ? CreateCompatibleDC(screen.get()) : nullptr, &DeleteDC);
    const HDC picture = memory.get();
    if (!picture) return;
    const Tool bitmap(picture, CreateCompatibleBitmap(screen.get(), size.cx, size.cy));
    const Tool pen = Pen(picture, penWidth, COLOR_WINDOWTEXT), paper = Brush(picture, COLOR_WINDOW);
    const RECT all{0, 0, size.cx, size.cy};
    FillRect(picture, &all, Brush(picture, COLOR_BTNFACE).AsBrush());
    Rectangle(picture, 0, 0, size.cx, size.cy);
    DrawGammaGrid(picture, size, penWidth);
    DrawGammaCurve(d, picture, size, penWidth);
    BitBlt(screen.get(), corner.x, corner.y, size.cx, size.cy, picture, 0, 0, SRCCOPY);
    DrawGammaAxisMarkers(screen.get(), dialog, control, penWidth);
}

// ---- Editing ----

// There is one mouse, and so one drag.
struct {
    HWND control = nullptr; // null: no drag
    POINT last{};
} g_Drag;

// What the pixels of the control stand for
struct CurveScale {
    RECT area;
    bool Holds(POINT at) const { return at.x >= 0 && at.x <= area.right && at.y >= 0 && at.y <= area.bottom; }
    int FirstEntry(POINT at) const { return at.x * GammaLevels / (area.right + 1); }
    int LastEntry(POINT at) const { return FirstEntry({at.x + 1, 0}) - 1; }
    int Level(POINT at) const { return TopLevel - at.y * GammaLevels / (area.bottom + 1); }
};

void DrawIntoTable(LongTag& table, const CurveScale& scale, POINT left, POINT right) {
    const int first = scale.FirstEntry(left), last = scale.LastEntry(right), start = scale.Level(left);
    const float slope = last == first ? 0 : float(scale.Level(right) - start) / float(last - first);
    for (int entry = std::max(first, 0); entry <= std::min(last, TopLevel); ++entry) {
        const int level = static_cast<int>(float(entry - first) * slope + float(start));
        if (level >= 0 && level <= TopLevel) table.SetLong(entry, level);
    }
}

void EditCurve(Driver& d, HWND dialog, HWND control, POINT at) {
    if (d.m_bScanning) return;
    MapWindowPoints(dialog, control, &at, 1);
    CurveScale scale{};
    GetClientRect(control, &scale.area);
    const POINT from = g_Drag.control == control ? g_Drag.last : at;
    const int mode = d.GammaMode;
    g_Drag = {mode == FromTable ? control : nullptr, at};

    const GammaChannel* const channel = d.GammaColor.GetChannel();
    if (!channel || (!scale.Holds(at) && !scale.Holds(from))) return;
    if (mode == FromFactor) d.GammaFactor.SetFromCurvePoint(scale.FirstEntry(at), scale.Level(at));
    if (mode != FromTable) return;
    const bool rightwards = from.x < at.x;
    DrawIntoTable(d.*channel->table, scale, rightwards ? from : at, rightwards ? at : from);
    RefreshGammaCurves(d);
}

} // namespace

void RefreshGammaCurves(Driver& driver) {
    if (driver.IsScanThread()) return; // its settings are not those that the user sees
    for (int slot = 0; slot < OpenDialogRegistry::GetCount(); ++slot) {
        const HWND dialog = driver.m_OpenDialogs.GetWindow(slot);
        if (const HWND control = dialog ? GetDlgItem(dialog, GammaCurveControl) : nullptr)
            DrawGammaCurveControl(driver, dialog, control);
    }
}

bool HandleCurveMessage(Driver& driver, HWND dialog, UINT message, WPARAM w, LPARAM l) {
    constexpr UINT RedrawTimer = 0, RedrawDelay = 50;
    const HWND control = GetDlgItem(dialog, GammaCurveControl);
    if (!control) return false;
    if (message == WM_MOUSEMOVE) message = GetAsyncKeyState(VK_LBUTTON) < 0 ? WM_LBUTTONDOWN : WM_LBUTTONUP;
    switch (message) {
    case WM_PAINT: // and once more when the dialog has painted over it
        ShowWindow(control, SW_HIDE);
        DrawGammaCurveControl(driver, dialog, control);
        SetTimer(dialog, RedrawTimer, RedrawDelay, nullptr);
        break;
    case WM_TIMER:
        if (w != RedrawTimer) break;
        KillTimer(dialog, RedrawTimer);
        DrawGammaCurveControl(driver, dialog, control);
        return true;
    case WM_LBUTTONDOWN: EditCurve(driver, dialog, control, {LOWORD(l), HIWORD(l)}); break;
    case WM_LBUTTONUP: g_Drag = {}; break;
    }
    return false;
}
