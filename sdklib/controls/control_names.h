// The window classes by which a dialog's template asks for the framework's controls
#pragma once

namespace ControlClass {
inline constexpr char CheckBox[] = "SDKCheckBox", ComboBox[] = "SDKComboBox", Edit[] = "SDKEdit",
                      HScroll[] = "SDKHScroll", HSlider[] = "SDKHSlider", PreviewButton[] = "SDKPreviewButton",
                      PushDlg[] = "SDKPushDlg", PushFunc[] = "SDKPushFunc", Static[] = "SDKStatic",
                      Timer[] = "SDKTimer";
}
