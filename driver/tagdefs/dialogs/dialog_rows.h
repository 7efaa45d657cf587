// The rows of which the templates are made, a row a control. The framework's controls say what their captions mean.
#pragma once
#include "platform/module_exports.h"
#include "sdklib/controls/control_names.h"
#include <algorithm>
#include <array>

namespace rows {

using Item = platform::DialogItem;
constexpr int NoId = -1; // no code asks for the control

// Standard controls
constexpr Item Label(const char* text, int id = NoId) { return {WC_STATICA, id, text}; }
constexpr Item Group(const char* text) { return {WC_BUTTONA, NoId, text}; }
constexpr Item Field(int id) { return {WC_EDITA, id, ""}; } // filled and read by the dialog's handlers
constexpr Item Line = Label(""), Ok = {WC_BUTTONA, IDOK, "OK"}, Cancel = {WC_BUTTONA, IDCANCEL, "Cancel"};

// Bound to a tag (sdklib/controls/value_controls.h)
constexpr Item Check(const char* caption, int id = NoId) { return {ControlClass::CheckBox, id, caption}; }
constexpr Item Combo(const char* caption, int id = NoId) { return {ControlClass::ComboBox, id, caption}; }
constexpr Item Edit(const char* caption, int id = NoId) { return {ControlClass::Edit, id, caption}; }
constexpr Item Slider(const char* caption, int id = NoId) { return {ControlClass::HSlider, id, caption}; }
constexpr Item Scroll(const char* caption, int id = NoId) { return {ControlClass::HScroll, id, caption}; }
constexpr Item Text(const char* caption, int id = NoId) { return {ControlClass::Static, id, caption}; }

// Actions (sdklib/controls/action_controls.h)
constexpr Item Calls(const char* caption, int id = NoId) { return {ControlClass::PushFunc, id, caption}; }
constexpr Item Opens(const char* caption, int id = NoId) { return {ControlClass::PushDlg, id, caption}; }
constexpr Item Preview = {ControlClass::PreviewButton, NoId, "Pre&view"};
constexpr Item Timer = {.type = ControlClass::Timer, .id = 1012, .caption = "1000", .hidden = true};
constexpr Item Help = Calls("SDKHelpFunc,&Help"), Gamma = Calls("SDKGammaDlgFunc,&Gamma...");

constexpr Item At(platform::DialogPlace place, Item item) { return item.place = place, item; }

// Dialogs share rows.
template <size_t... Counts> constexpr auto Join(const std::array<Item, Counts>&... parts) {
    std::array<Item, (Counts + ...)> all{};
    auto next = all.begin();
    ((next = std::copy(parts.begin(), parts.end(), next)), ...);
    return all;
}

} // namespace rows
