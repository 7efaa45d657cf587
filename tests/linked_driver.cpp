// The driver that is linked into a test, spoken to as a host does
#include "tests/linked_driver.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include "tests/project_files.h"
#include <gtest/gtest.h>
#include <sstream>

const host::TagList& Tags() {
    static const host::TagList tags(ProjectFile("host/tags.tsv"));
    return tags;
}

FreshMachine::FreshMachine(const std::function<void()>& prepare) {
    platform::Reset();
    if (prepare) prepare();
}

void ChooseScanner(const std::string& model, const std::string& connection) {
    WritePrivateProfileStringA("TQ7730X", "Model", ("Orvik " + model).c_str(), "setscan.ini");
    WritePrivateProfileStringA("TQ7730X", "Connection", connection.c_str(), "setscan.ini");
}

platform::Scanner& InstallScanner(const std::string& model, bool usb) {
    platform::Reset();
    platform::RemoveScanner({});
    ChooseScanner(model, usb ? "STI - 0001" : "SCSI 3");
    return usb ? platform::AddStillImageDevice({.description = "ORVIK " + model + " USB", .product = model})
               : platform::AddScanner({}, model);
}

LinkedDriver::LinkedDriver(host::ModuleEntry entry) : Driver(entry ? entry : PixMain) {}

SDKDriverBaseC& LinkedDriver::Inside() { return *Record()->driver; }

void LinkedDriver::BecomeTwainHost() {
    int capability = 0;
    EXPECT_EQ(Send(Message::GetTwainInfo, "Window", &capability), 0); // no other host asks for this
}

int LinkedDriver::Send(Message message, intptr_t parameter1, const void* parameter2) {
    const int answer = Ask(message, parameter1, parameter2);
    return answer < 0 ? ErrorCode(answer) : answer;
}

void LinkedDriver::Set(const std::string& setting, intptr_t value) {
    EXPECT_EQ(SendNumber(Message::SetLong, IdOf(setting), value), 0) << setting;
}

void LinkedDriver::SetText(const std::string& setting, const std::string& text) {
    EXPECT_EQ(Send(Message::SetText, setting, text.c_str()), 0) << setting;
}

void LinkedDriver::SetRational(const std::string& setting, int numerator, int denominator) {
    const int value[] = {numerator, denominator};
    EXPECT_EQ(Send(Message::SetRational, setting, value), 0) << setting;
}

void LinkedDriver::Choose(const std::string& settings) {
    std::istringstream list(settings);
    for (std::string setting; std::getline(list >> std::ws, setting, ',');) {
        const size_t equals = setting.find('=');
        Driver::Set(Tags().Find(setting.substr(0, equals)), setting.substr(equals + 1));
    }
}

int LinkedDriver::Get(const std::string& setting) {
    int value = -1;
    EXPECT_EQ(Send(Message::GetLong, setting, &value), 0) << setting;
    return value;
}

void LinkedDriver::SetNumbers(const std::string& settings) {
    std::istringstream list(settings);
    for (std::string name, number; std::getline(list >> std::ws, name, '=') && std::getline(list, number, ',');)
        name == "XResolution" ? SetResolution(std::stoi(number)) : Set(name, std::stoi(number));
}
