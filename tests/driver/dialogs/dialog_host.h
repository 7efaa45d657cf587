// A scanning program that opens the driver's dialogs for a person
#pragma once
#include "platform/module_exports.h"
#include "sdklib/controls/dialog_param.h"
#include "tests/driver/scanning_host.h"
#include "tests/person.h"
#include <gmock/gmock.h>

class DialogHost : public ScanningHost {
public:
    using ScanningHost::ScanningHost;

    // A modal dialog; the answer is the driver's.
    int In(Message dialog, Person::Script script, intptr_t flags = 0) {
        return Person::In([&] { return Send(dialog, intptr_t(window), reinterpret_cast<void*>(flags)); }, script);
    }
    int In(const std::string& dialog, Person::Script script, int flags = 0) { // without the way that leads to it
        return Person::In([&] { return Inside().DoModalDialog(window, dialog, flags); }, script);
    }
    Person OpenModeless(intptr_t flags = 0) {
        EXPECT_EQ(Send(Message::ExtendedDialog, intptr_t(window), reinterpret_cast<void*>(flags)), 0);
        return Person(Inside().m_hDialog);
    }

    int Call(const char* exported) { // as a button would
        return reinterpret_cast<DialogFunction>(GetProcAddress(platform::DriverModule(), exported))(&Inside(), window);
    }

    int CountRegistered() {
        int count = 0;
        for (int slot = 0; slot < OpenDialogRegistry::GetCount(); ++slot)
            count += Inside().m_OpenDialogs.GetWindow(slot) != nullptr;
        return count;
    }

    const HWND window = platform::AddWindow(nullptr, 0, "Host");
};

inline std::vector<std::string> BoxTexts() {
    std::vector<std::string> texts;
    for (const platform::Box& box : platform::Boxes()) texts.push_back(box.text);
    return texts;
}
