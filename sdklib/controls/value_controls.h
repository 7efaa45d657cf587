// The controls that show and change the value of a tag
#pragma once
#include "sdklib/controls/control_base.h"
#include "sdklib/tags/choice.h"

// "Tag,value,Text": ticked while the tag has this value; clearing it sets 0.
class SDKCheckBox : public ControlBase {
public:
    SDKCheckBox(SDKDriverBaseC& driver, HWND window);
    bool OnNotify(int code) override;

private:
    void Show() override;
    int m_nValue;
};

// "Tag": the user picks one entry of the tag's choice.
class ChoiceControl : public ControlBase {
public:
    ChoiceControl(SDKDriverBaseC& driver, HWND window);

protected:
    int ReadChoice();     // answers the entry of the tag's value; -1: none
    void Pick(int entry); // of the choice that he sees
    Choice m_Choice;
};

class SDKComboBox : public ChoiceControl {
public:
    using ChoiceControl::ChoiceControl;
    bool OnNotify(int code) override;

private:
    void Show() override;
    std::vector<std::string> m_Entries;
};

class SDKSlider : public ChoiceControl {
public:
    using ChoiceControl::ChoiceControl;
    bool OnNotify(int code) override;

private:
    void Show() override;
};

// "Tag" or "Tag,<Limit:32>". The tag gets the text when the user leaves the field, never half of it.
class SDKEdit : public ControlBase {
public:
    SDKEdit(SDKDriverBaseC& driver, HWND window);
    bool OnNotify(int code) override;
    void Commit() override;

private:
    void Show() override;
};

// "Tag": its value. "Tag?Text": a label that is grey with it. "#4401": the text of that error, "#0": the version.
class SDKStatic : public ControlBase {
public:
    SDKStatic(SDKDriverBaseC& driver, HWND window);

private:
    void Show() override;
    bool m_bShowsValue = false;
};
