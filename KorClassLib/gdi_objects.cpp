#include "KorClassLib/gdi_objects.h"
#include <string>
#include <utility>

bool CGdiObject::DeleteObject() {
    if (!m_hObject) return true;
    if (m_pContext) m_pContext->Restore(m_pContext->m_Slots[m_Kind]);
    if (::DeleteObject(std::exchange(m_hObject, nullptr))) return true;
    MessageBoxA(nullptr, std::to_string(GetLastError()).c_str(), nullptr, MB_OK);
    return false;
}

CGdiBrush::CGdiBrush(UINT style, COLORREF colour, int hatch)
    : CGdiObject(Brush, [&] {
          const LOGBRUSH brush{style, colour, hatch};
          return CreateBrushIndirect(&brush);
      }()) {}

CPaintContext::CPaintContext(HWND window) : m_hWindow(window), m_hContext(GetDC(window)) {
    BeginPaint(m_hWindow, &m_Paint);
}

CPaintContext::~CPaintContext() {
    for (Slot& slot : m_Slots) Restore(slot);
    EndPaint(m_hWindow, &m_Paint);
    ReleaseDC(m_hWindow, m_hContext);
}

void CPaintContext::Select(CGdiObject& object) {
    Slot& slot = m_Slots[object.m_Kind];
    if (slot.selected) slot.selected->m_pContext = nullptr;
    const HGDIOBJ before = SelectObject(m_hContext, object.m_hObject);
    if (!slot.original) slot.original = before;
    slot.selected = &object;
    object.m_pContext = this;
}

void CPaintContext::SelectPenAndBrush(CGdiPen& pen, CGdiBrush& brush) {
    Select(pen);
    Select(brush);
}

void CPaintContext::Restore(Slot& slot) {
    if (!slot.selected) return;
    slot.selected->m_pContext = nullptr;
    slot.selected = nullptr;
    SelectObject(m_hContext, slot.original);
}

void CPaintContext::FillRect(const RECT& area, COLORREF colour) {
    CGdiPen pen(PS_SOLID, 1, colour);
    CGdiBrush brush(BS_SOLID, colour);
    SelectPenAndBrush(pen, brush);
    Rectangle(m_hContext, area.left, area.top, area.right + 1, area.bottom + 1);
}
