// Drawing is recorded, never painted.
#include "platform/reset.h"
#include "platform/testing.h"
#include "platform/windows.h"

#include <map>
#include <mutex>
#include <utility>

namespace {

enum class Kind { Pen, Brush, Bitmap };

struct Canvas {
    std::mutex lock;
    std::map<HGDIOBJ, Kind> objects;
    std::map<HDC, std::map<Kind, HGDIOBJ>> contexts; // with the selected objects
    std::vector<platform::DrawCall> calls;
    std::uintptr_t last = 0x1000;

    template <class Handle> Handle NextHandle() { return reinterpret_cast<Handle>(last += 4); }
    bool IsSelected(HGDIOBJ object) const {
        for (const auto& [context, selected] : contexts)
            for (const auto& [kind, each] : selected)
                if (each == object) return true;
        return false;
    }
};

Canvas& TheCanvas() {
    static Canvas& canvas = *new Canvas;
    return canvas;
}

template <class... Numbers> void Record(const char* name, Numbers... numbers) {
    const std::lock_guard guard(TheCanvas().lock);
    TheCanvas().calls.push_back({name, {static_cast<int>(numbers)...}});
}

template <class Handle> Handle NewObject(Kind kind) {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    const auto object = canvas.NextHandle<Handle>();
    canvas.objects[object] = kind;
    return object;
}

// A fresh context has an object of each kind that nobody may delete.
HDC NewContext() {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    const HDC context = canvas.NextHandle<HDC>();
    for (const Kind kind : {Kind::Pen, Kind::Brush, Kind::Bitmap}) {
        const auto stock = canvas.NextHandle<HGDIOBJ>();
        canvas.objects[stock] = kind;
        canvas.contexts[context][kind] = stock;
    }
    return context;
}

bool EndContext(HDC context) {
    const std::lock_guard guard(TheCanvas().lock);
    return TheCanvas().contexts.erase(context) > 0;
}

} // namespace

namespace platform {

void ResetDrawing() {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    canvas.objects.clear();
    canvas.contexts.clear();
    canvas.calls.clear();
}

std::vector<DrawCall> Drawing() {
    const std::lock_guard guard(TheCanvas().lock);
    return TheCanvas().calls;
}

} // namespace platform

HDC GetDC(HWND) { return NewContext(); }
int ReleaseDC(HWND, HDC context) { return EndContext(context); }
HDC CreateCompatibleDC(HDC) { return NewContext(); }
BOOL DeleteDC(HDC context) { return EndContext(context); }

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    *paint = {};
    GetClientRect(window, &paint->rcPaint);
    return paint->hdc = NewContext();
}

BOOL EndPaint(HWND, const PAINTSTRUCT* paint) { return EndContext(paint->hdc); }

HPEN CreatePen(int style, int width, COLORREF colour) {
    Record("CreatePen", style, width, colour);
    return NewObject<HPEN>(Kind::Pen);
}

HBRUSH CreateBrushIndirect(const LOGBRUSH* brush) {
    Record("CreateBrushIndirect", brush->lbStyle, brush->lbColor, brush->lbHatch);
    return NewObject<HBRUSH>(Kind::Brush);
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void*) {
    Record("CreateBitmap", width, height, planes, bitsPerPixel);
    return NewObject<HBITMAP>(Kind::Bitmap);
}

HBITMAP CreateBitmapIndirect(const BITMAP* bitmap) {
    return CreateBitmap(bitmap->bmWidth, bitmap->bmHeight, bitmap->bmPlanes, bitmap->bmBitsPixel, bitmap->bmBits);
}

HBITMAP CreateCompatibleBitmap(HDC, int width, int height) { return CreateBitmap(width, height, 1, 32, nullptr); }

HGDIOBJ SelectObject(HDC context, HGDIOBJ object) {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    const auto found = canvas.objects.find(object);
    const auto into = canvas.contexts.find(context);
    if (found != canvas.objects.end() && into != canvas.contexts.end())
        return std::exchange(into->second[found->second], object);
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

BOOL DeleteObject(HGDIOBJ object) {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    if (!canvas.IsSelected(object) && canvas.objects.erase(object)) return TRUE;
    SetLastError(ERROR_INVALID_HANDLE);
    return FALSE;
}

DWORD GetSysColor(int index) {
    switch (index) {
    case COLOR_WINDOW: return 0xFFFFFF;
    case COLOR_BTNFACE: return 0xC0C0C0;
    case COLOR_BTNSHADOW: return 0x808080;
    default: return 0;
    }
}

int FillRect(HDC, const RECT* area, HBRUSH) {
    Record("FillRect", area->left, area->top, area->right, area->bottom);
    return TRUE;
}

BOOL Rectangle(HDC, int left, int top, int right, int bottom) {
    Record("Rectangle", left, top, right, bottom);
    return TRUE;
}

BOOL Ellipse(HDC, int left, int top, int right, int bottom) {
    Record("Ellipse", left, top, right, bottom);
    return TRUE;
}

BOOL Chord(HDC, int left, int top, int right, int bottom, int x1, int y1, int x2, int y2) {
    Record("Chord", left, top, right, bottom, x1, y1, x2, y2);
    return TRUE;
}

BOOL MoveToEx(HDC, int x, int y, POINT* previous) {
    if (previous) *previous = {};
    Record("MoveToEx", x, y);
    return TRUE;
}

BOOL LineTo(HDC, int x, int y) {
    Record("LineTo", x, y);
    return TRUE;
}

COLORREF SetPixel(HDC, int x, int y, COLORREF colour) {
    Record("SetPixel", x, y, colour);
    return colour;
}

BOOL BitBlt(HDC, int x, int y, int width, int height, HDC, int fromX, int fromY, DWORD) {
    Record("BitBlt", x, y, width, height, fromX, fromY);
    return TRUE;
}

// Recorded with the rows of its mask, in which a set bit lets the ground show.
HICON CreateIcon(HINSTANCE, int width, int height, BYTE, BYTE, const BYTE* mask, const BYTE*) {
    Canvas& canvas = TheCanvas();
    const std::lock_guard guard(canvas.lock);
    canvas.calls.push_back({"CreateIcon", {mask, mask + (width + 15) / 16 * 2 * height}});
    return canvas.NextHandle<HICON>();
}
