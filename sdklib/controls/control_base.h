// What the framework knows of a control in an open dialog
#pragma once
#include "sdklib/driver_base.h"

class ControlBase {
public:
    explicit ControlBase(SDKDriverBaseC& driver) : m_Driver(driver) { driver.m_Controls.push_back(this); }
    ControlBase(const ControlBase&) = delete;
    virtual ~ControlBase() { std::erase(m_Driver.m_Controls, this); }
    virtual void Refresh() = 0; // shows what its tag says now

    SDKDriverBaseC& m_Driver;
    HWND m_hWindow = nullptr;
    SDKTagBaseC* m_pTag = nullptr;
};
