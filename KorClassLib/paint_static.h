// Small drawn or icon symbols over the items of a dialog
#pragma once
#include "platform/windows.h"
#include <memory>
#include <string>

class CPaintStatic {
public:
    CPaintStatic() = default;
    virtual ~CPaintStatic() = default;
    CPaintStatic(const CPaintStatic&) = delete;
    CPaintStatic& operator=(const CPaintStatic&) = delete;

    // Lays the control over the item. From then on it lives until its window is destroyed.
    // False: the item or the window is missing, and the control is gone.
    static bool Create(std::unique_ptr<CPaintStatic> control, HWND dialog, int item);
    static CPaintStatic* Find(HWND window); // null: no control of ours

    HWND GetWindow() const { return m_hWindow; }
    RECT GetPaintRect() const { return GetWindowSizeRect(m_hWindow); }
    static RECT GetWindowSizeRect(HWND window); // from 0, 0, one more than the window's width and height

protected:
    virtual void OnCreate(HWND /*item*/) {}
    virtual void OnPaint() = 0;

private:
    static LRESULT WindowProc(HWND window, UINT message, WPARAM w, LPARAM l);

    HWND m_hWindow = nullptr;
    WNDPROC m_PreviousProc = nullptr;
};

// Sets an icon on the item itself.
class CIconStatic : public CPaintStatic {
public:
    explicit CIconStatic(HICON icon) : m_hIcon(icon) {} // stays the caller's
    CIconStatic(HINSTANCE module, const char* name) : m_hIcon(LoadIconA(module, name)), m_bOwned(m_hIcon) {}
    ~CIconStatic() override;

protected:
    void OnCreate(HWND item) override;
    void OnPaint() override {}

private:
    HICON m_hIcon;
    bool m_bOwned = false;
};

// One of the painters below draws it.
class CSymbolStatic : public CPaintStatic {
public:
    using Painter = void (*)(HWND window);
    explicit CSymbolStatic(Painter paint) : m_Paint(paint) {}

protected:
    void OnPaint() override { m_Paint(GetWindow()); }

private:
    Painter m_Paint;
};

void PaintBrightSun(HWND window);
void PaintDimSun(HWND window);
void PaintHighContrast(HWND window);
void PaintLowContrast(HWND window);
