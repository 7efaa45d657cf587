// Pens, brushes and bitmaps that leave the context they are selected into before they are deleted
#pragma once
#include "platform/windows.h"

class CPaintContext;

class CGdiObject {
public:
    enum Kind { Pen, Brush, Bitmap };

    virtual ~CGdiObject() { DeleteObject(); }
    CGdiObject(const CGdiObject&) = delete;
    CGdiObject& operator=(const CGdiObject&) = delete;
    bool DeleteObject(); // false: the system refused, and a box told so

protected:
    CGdiObject(Kind kind, HGDIOBJ object) : m_Kind(kind), m_hObject(object) {}

private:
    friend CPaintContext;
    const Kind m_Kind;
    HGDIOBJ m_hObject;
    CPaintContext* m_pContext = nullptr; // selected there
};

class CGdiPen : public CGdiObject {
public:
    CGdiPen(int style, int width, COLORREF colour) : CGdiObject(Pen, CreatePen(style, width, colour)) {}
};

class CGdiBrush : public CGdiObject {
public:
    CGdiBrush(UINT style, COLORREF colour, int hatch = 0);
};

class CGdiBitmap : public CGdiObject {
public:
    CGdiBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits)
        : CGdiObject(Bitmap, CreateBitmap(width, height, planes, bitsPerPixel, bits)) {}
    explicit CGdiBitmap(const BITMAP& bitmap) : CGdiObject(Bitmap, CreateBitmapIndirect(&bitmap)) {}
};

// A window's drawing surface while it is painted; at the end it has its own objects back.
class CPaintContext {
public:
    explicit CPaintContext(HWND window);
    ~CPaintContext();
    CPaintContext(const CPaintContext&) = delete;
    CPaintContext& operator=(const CPaintContext&) = delete;

    HDC Get() const { return m_hContext; }
    void Select(CGdiObject& object);
    void SelectPenAndBrush(CGdiPen& pen, CGdiBrush& brush);
    void FillRect(const RECT& area, COLORREF colour);

private:
    friend CGdiObject;
    struct Slot {
        CGdiObject* selected = nullptr;
        HGDIOBJ original = nullptr; // from before the first selection
    };
    void Restore(Slot& slot);

    HWND m_hWindow;
    HDC m_hContext;
    PAINTSTRUCT m_Paint{};
    Slot m_Slots[3]; // by kind
};
