// The driver that is linked into a test, spoken to as a host does: names of messages and settings come from host/, so
// that a wrong number in the driver shows.
#pragma once
#include "host/driver.h"
#include <functional>

class SDKDriverBaseC;
namespace platform {
class Scanner;
}
using host::Message;

const host::TagList& Tags();
inline int IdOf(const std::string& setting) { return Tags().IdOf(setting); }

// A machine as it was installed. What a test prepares on it is there before a driver is made.
struct FreshMachine {
    explicit FreshMachine(const std::function<void()>& prepare = {});
};

void ChooseScanner(const std::string& model, const std::string& connection);   // for the next driver that starts
platform::Scanner& InstallScanner(const std::string& model, bool usb = false); // the only one, on a fresh machine

class LinkedDriver : public host::Driver {
public:
    explicit LinkedDriver(host::ModuleEntry entry = nullptr); // made, not started; none: PixMain itself
    SDKDriverBaseC& Inside();
    void BecomeTwainHost();

    // 0 or above: an answer; else the error's code
    int Send(Message message, intptr_t parameter1 = 0, const void* parameter2 = nullptr);
    int Send(Message message, const std::string& setting, const void* parameter2 = nullptr) {
        return Send(message, IdOf(setting), parameter2);
    }
    int SendNumber(Message message, intptr_t parameter1, intptr_t number) {
        return Send(message, parameter1, reinterpret_cast<void*>(number));
    }
    // The driver must take these.
    void Set(const std::string& setting, intptr_t value);
    void SetText(const std::string& setting, const std::string& text);
    void SetRational(const std::string& setting, int numerator, int denominator = 1);
    void SetResolution(int dpi) { SetRational("XResolution", dpi); }
    void Choose(const std::string& settings); // "BitsPerSample=8, ScanType=Duplex", as the program `scan` takes them
    void SetNumbers(const std::string& settings); // "BitsPerSample=8, ScanType=4"
    int Get(const std::string& setting);
    std::string GetText(const std::string& setting) { return Driver::Get(Tags().Find(setting)); }
};
