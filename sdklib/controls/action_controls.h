// The controls that set something going: three kinds of buttons, and a timer
#pragma once
#include "sdklib/controls/control_base.h"
#include "sdklib/controls/dialog_param.h"

// "Target,Text" or "Target,Text,Tag": with a tag, the button is enabled while that is.
class TargetButton : public ControlBase {
public:
    TargetButton(SDKDriverBaseC& driver, HWND window);
    bool OnNotify(int code) final;

protected:
    virtual void Press() = 0;
    bool IsUsable() override;
    std::string m_Target;
};

// Calls the module's export of that name with the driver and its own window.
class SDKPushFunc : public TargetButton {
public:
    SDKPushFunc(SDKDriverBaseC& driver, HWND window);

private:
    void Press() override { m_Function(&m_Driver, m_hWindow); } // which tells the user of its failures
    DialogFunction m_Function;
};

// Opens the dialog of that name, under the same limits as its own.
class SDKPushDlg : public TargetButton {
public:
    SDKPushDlg(SDKDriverBaseC& driver, HWND window);

private:
    void Press() override;
};

// "Text": asks the host to scan a preview.
class SDKPreviewButton : public ControlBase {
public:
    SDKPreviewButton(SDKDriverBaseC& driver, HWND window);
    bool OnNotify(int code) override;

private:
    bool IsUsable() override;
    SDKTagBaseC* const m_pCallback; // not m_pTag: no button shall reset it
};

// "1000": refreshes the controls every so many milliseconds, for the host and the scanner change settings too.
class SDKTimer : public ControlBase {
public:
    SDKTimer(SDKDriverBaseC& driver, HWND window);
    bool OnNotify(int) override { return true; }

private:
    void Show() override;
    const int m_nPeriod;
    int m_nRunning = 0; // the period that is set
};
