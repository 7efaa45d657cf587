// The person in front of a dialog: finds a control, types, chooses, clicks and reads.
#pragma once
#include "platform/testing.h"
#include "sdklib/controls/window_helpers.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <variant>

class Person {
public:
    // A control's id; or the tag, function or dialog that its caption begins with; or the text on it, without "&"
    using Which = std::variant<int, std::string>;
    using Script = std::function<void(Person&)>;

    explicit Person(HWND window) : dialog(window) {}

    // `open` brings up a modal dialog, in which he does as the script says; he cancels it if he leaves it open.
    // Answers what `open` answers.
    template <class Opener> static auto In(Opener open, Script script) {
        struct Visit {
            std::shared_ptr<bool> happened = std::make_shared<bool>();
            ~Visit() { EXPECT_TRUE(*happened) << "no dialog opened"; }
        } const visit;
        platform::UseDialog([happened = visit.happened, script](HWND window) {
            if (happened.use_count() == 1) return; // its dialog never came, and the test has gone on
            *happened = true;
            Person person(window);
            script(person);
        });
        return open();
    }
    void Open(const Which& button, Script script) {
        In([&] { Click(button); }, std::move(script));
    }

    // ---- What he does; each fails the test when the control is missing or grey ----
    void Click(const Which& button) { SendMessageA(Reach(button), BM_CLICK, 0, 0); }
    void Ok() { Click(IDOK); }
    void Cancel() { Click(IDCANCEL); }
    void Type(const Which& field, const std::string& text) { // over the old one; he stays in the field
        const HWND window = Reach(field);
        SendMessageA(window, EM_SETSEL, 0, -1);
        SendMessageA(window, EM_REPLACESEL, TRUE, reinterpret_cast<LPARAM>(text.c_str()));
    }
    void Enter(const Which& field, const std::string& text) { // and leaves it
        Type(field, text);
        SetFocus(dialog);
    }
    void Choose(const Which& combo, const std::string& entry) {
        const HWND window = Reach(combo);
        const std::vector<std::string> entries = Entries(combo);
        const auto found = std::ranges::find(entries, entry);
        ASSERT_NE(found, entries.end()) << entry << " is not among " << testing::PrintToString(entries);
        SendMessageA(window, CB_SETCURSEL, found - entries.begin(), 0);
        SendMessageA(dialog, WM_COMMAND, MAKEWPARAM(GetWindowLongA(window, GWL_ID), CBN_SELCHANGE), LPARAM(window));
    }
    void Slide(const Which& slider, int position) { // from 0
        const HWND window = Reach(slider);
        SendMessageA(window, TBM_SETPOS, TRUE, position);
        SendMessageA(dialog, WM_HSCROLL, TB_ENDTRACK, LPARAM(window));
    }

    // ---- What he sees ----
    bool IsOpen() const { return IsWindowVisible(dialog); }
    std::string Title() const { return WindowText(dialog); }
    std::string Text(const Which& control) const { return WindowText(Find(control)); }
    bool IsEnabled(const Which& control) const { return IsWindowEnabled(Find(control)); }
    bool IsChecked(const Which& box) const { return SendMessageA(Find(box), BM_GETCHECK, 0, 0); }
    int Position(const Which& slider) const { return int(SendMessageA(Find(slider), TBM_GETPOS, 0, 0)); }
    std::vector<std::string> Entries(const Which& combo) const {
        const HWND window = Find(combo);
        std::vector<std::string> entries(SendMessageA(window, CB_GETCOUNT, 0, 0));
        for (size_t i = 0; i < entries.size(); ++i) {
            entries[i].resize(SendMessageA(window, CB_GETLBTEXTLEN, i, 0));
            SendMessageA(window, CB_GETLBTEXT, i, reinterpret_cast<LPARAM>(entries[i].data()));
        }
        return entries;
    }

    std::vector<HWND> Controls() const {
        std::vector<HWND> all;
        for (HWND each = GetWindow(dialog, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) all.push_back(each);
        return all;
    }
    // The first that fits. A label names its tag too, but ends the name with a question mark.
    HWND Find(const Which& which) const {
        const auto* const name = std::get_if<std::string>(&which);
        for (const HWND control : Controls()) {
            const std::string caption = platform::Origins(control).caption;
            std::string text = WindowText(control);
            std::erase(text, '&');
            if (name ? caption == *name || caption.starts_with(*name + ",") || text == *name
                     : GetWindowLongA(control, GWL_ID) == std::get<int>(which))
                return control;
        }
        ADD_FAILURE() << Title() << " has no control " << testing::PrintToString(which);
        return nullptr;
    }

    const HWND dialog;

private:
    HWND Reach(const Which& which) {
        const HWND control = Find(which);
        SetFocus(control);
        if (!control || IsWindowEnabled(control)) return control;
        ADD_FAILURE() << testing::PrintToString(which) << " is grey";
        return nullptr;
    }
};
