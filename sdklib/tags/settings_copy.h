// The settings of a driver as they are stored, for taking changes back: no setter is asked, no rule of a file applies
#pragma once
#include <string>
#include <vector>

class SDKDriverBaseC;
class SDKTagBaseC;

class SettingsCopy {
public:
    explicit SettingsCopy(SDKDriverBaseC& driver); // those that settings files hold, as this thread sees them
    void Restore() const;

private:
    struct Value {
        int length;
        std::string text;
    };
    struct Setting {
        SDKTagBaseC* tag;
        std::vector<Value> versions;
    };
    std::vector<Setting> m_Settings;
};
