// A small driver for the framework's tests: the settings that the framework asks for, and a scan that a test writes
#pragma once
#include "driver/module_strings.h"
#include "driver/scsi/model_parameters.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "sdklib/driver_base.h"
#include "sdklib/driver_entry.h"
#include "sdklib/session/messages.h"
#include "sdklib/tags/typed_tag.h"
#include "tests/linked_driver.h"
#include <algorithm>
#include <deque>
#include <functional>

enum class PerWindow : bool { No, Yes };

template <class Base> class TestTag : public Base {
public:
    TestTag(SDKDriverBaseC& driver, const char* name, int id, Choice choice, PerWindow perWindow = PerWindow::No)
        : m_Driver(driver), m_Name(name), m_Id(id), m_Choice(std::move(choice)), m_PerWindow(perWindow) {
        driver.RegisterTag(*this);
    }
    SDKDriverBaseC& GetDriver() const override { return m_Driver; }
    const char* GetName() const override { return m_Name; }
    int GetTagId() const override { return m_Id; }
    std::vector<const char*> GetVersionTags() const override {
        return m_PerWindow == PerWindow::Yes ? std::vector{"Window"} : std::vector<const char*>{};
    }

protected:
    Choice OwnChoice() override { return m_Choice; }

private:
    SDKDriverBaseC& m_Driver;
    const char* const m_Name;
    const int m_Id;
    const Choice m_Choice;
    const PerWindow m_PerWindow;
};

// The way to a scanner, with what a test finds at its end
class TestDevice : public SDKDeviceBaseC {
public:
    std::string connection; // open now
    std::function<bool(const std::string& connection, const std::string& inquiry)> matches = [](auto&&...) {
        return true;
    };
    int openError = 0;
    std::vector<int> timeouts;

    void Open(const std::string& name) override {
        if (openError != 0) ThrowError(openError);
        connection = name;
    }
    void Close() override { connection.clear(); }
    int SetTimeout(int milliseconds) override {
        timeouts.push_back(milliseconds);
        return milliseconds;
    }
    bool Match(const std::string& inquiry, const std::string&, int) override { return matches(connection, inquiry); }
};

// What lies in the feeder. Each line is filled with its own number.
struct ScriptedPage {
    int lines = 4, lineBytes = 8;
};

class TestDriver : public SDKDriverBaseC {
public:
    TestDevice device;
    std::deque<ScriptedPage> feeder;
    // Runs at the start of each step, on its thread: throws an error, cancels, waits, changes the feeder
    using StepAction = std::function<void(const std::string& step)>;
    void AtStep(StepAction action) { // a scan thread may be running the one before
        const std::lock_guard lock(m_StepsLock);
        m_pAtStep = std::make_shared<StepAction>(std::move(action));
    }
    void FailAt(const std::string& failing, int code) {
        AtStep([=](const std::string& step) {
            if (step == failing) ThrowError(code);
        });
    }
    std::vector<std::string> Steps() { // so far
        std::lock_guard lock(m_StepsLock);
        return m_Steps;
    }

    TestDriver() {
        AddTag<SDKTagAsciiC>("ScannerID", 1290, {});
        AddTag<SDKTagAsciiC>("Config_1", 1537, {});
        AddTag<SDKTagLongC>("Window", 1690, Range(-2, 2, 1, 0));
        AddTag<SDKTagLongC>("WindowCountFront", 0, Range(1, 2, 1, 1));
        AddTag<SDKTagLongC>("WindowCountBack", 0, Range(1, 2, 1, 1));
        AddTag<SDKTagLongC>("SubWindow", 1709, OnOff());
        AddTag<SDKTagLongC>("Feeder", 1283, Any(0x08290005));
        AddTag<SDKTagLongC>("ScanType", 1300, List({3, 0, 2, 4, 5, 6}));
        AddTag<SDKTagLongC>("ScanAhead", 1293, OnOff());
        AddTag<SDKTagLongC>("ScanAheadMaxPages", 1404, Range(0, 500, 1, 0));
        AddTag<SDKTagLongC>("NopageTimeout", 5361, Range(0, 60'000, 1, 0));
        AddTag<SDKTagLongC>("JobSepDetected", 1448, Range(0, 100, 1, 0));
        AddTag<SDKTagLongC>("DetectJobSep", 1447, List({0, 1, 2}));
        AddTag<SDKTagLongC>("UseOldAffects", 5374, OnOff(1));
        AddTag<SDKTagLongC>("Units", 296, Range(0, 3, 1, 1));
        AddTag<SDKTagLongC>("Mode", 0, Range(0, 9, 1, 0));
        AddTag<SDKTagLongC>("SamplesPerPixel", 277, List({1, 3}), PerWindow::Yes);
        AddTag<SDKTagLongC>("BitsPerSample", 258, List({1, 8}), PerWindow::Yes);
        AddTag<SDKTagLongC>("PhotoMetric", 262, Range(0, 3, 1, 0), PerWindow::Yes);
        AddTag<SDKTagLongC>("Compression", 259, List({1, 4, 6}), PerWindow::Yes);
        AddTag<SDKTagLongC>("FillOrder", 266, Single(1));
        AddTag<SDKTagLongC>("ScanOrientation", 275, Range(1, 4, 1, 1));
        AddTag<SDKTagLongC>("DataOrientation", 276, Range(1, 4, 1, 1));
        AddTag<SDKTagRationalC>("XResolution", 282, List({300, 200, 600}));
        AddTag<SDKTagRationalC>("YResolution", 283, List({300, 200, 600}));
        AddTag<SDKTagRationalC>("XPositionInch", 0, Range(0, 12, 0, 0));
        AddTag<SDKTagRationalC>("YPositionInch", 0, Range(0, 17, 0, 0));
        AddTag<SDKTagRationalC>("ImageWidthInch", 0, Range(0, 12, 0, {17, 2}));
        AddTag<SDKTagRationalC>("ImageLengthInch", 0, Range(0, 17, 0, 11));
        AddTag<SDKTagLongC>("XPosition", 286, Range(0, 7200, 1, 0));
        AddTag<SDKTagLongC>("YPosition", 287, Range(0, 10'218, 1, 0));
        AddTag<SDKTagLongC>("ImageWidth", 256, Range(1, 7200, 1, 64));
        AddTag<SDKTagLongC>("ImageLength", 257, Range(1, 10'218, 1, 4));
        AddTag<SDKTagAsciiC>("PageSize", 1294, Texts({{"Letter", 0x20011, 0x1000B}, {"A3", 0, 0}}, "Letter"));
        for (const char* name : {"BrightnessAuto", "BrightnessManual", "ContrastAuto", "ContrastManual"})
            AddTag<SDKTagLongC>(name, 0, Range(0, 255, 1, 128), PerWindow::Yes);
        AddTag<SDKTagLongC>("Brightness", 1282, Range(0, 255, 1, 128), PerWindow::Yes);
        AddTag<SDKTagLongC>("Contrast", 1281, Range(0, 255, 1, 128), PerWindow::Yes);
        AddTag<SDKTagLongC>("GammaLength", 1371, List({256, 16}));
        AddTag<SDKTagLongC>("Gamma", 1387, Any(0));
    }

    SDKDeviceBaseC& GetDevice() override { return device; }
    std::span<const ModelTableEntry> GetModelParameterTable() const override { return ModelParameters(); }

    void ScanBatchStart(int) override { Enter("ScanBatchStart"); }
    void ScanPageStart(int) override {
        Enter("ScanPageStart");
        if (feeder.empty()) ThrowError(PixError::NoPage);
        m_Page = feeder.front();
        m_nLine = 0;
        feeder.pop_front();
    }
    void ScanForwardTags(int flags) override {
        Enter("ScanForwardTags");
        SDKDriverBaseC::ScanForwardTags(flags);
    }
    void ScanReadDataFirst(MsgPtr& message, int) override { ReadLine(message); }
    void ScanReadData(MsgPtr& message, int) override { ReadLine(message); }
    void ScanPageFinish(int) override { Enter("ScanPageFinish"); }
    void ScanBatchFinish(int) override { Enter("ScanBatchFinish"); }
    bool ScanPageLoaded(int) override {
        Enter("ScanPageLoaded");
        if (feeder.empty()) ThrowError(PixError::NoPage);
        return true;
    }
    void ScanCancel(int) override {
        Enter("ScanCancel");
        ThrowError(PixError::Cancelled);
    }
    void ScanStop(int) override { Enter("ScanStop"); }

private:
    template <class Tag> void AddTag(const char* name, int id, Choice choice, PerWindow perWindow = PerWindow::No) {
        m_OwnTags.push_back(std::make_unique<TestTag<Tag>>(*this, name, id, std::move(choice), perWindow));
    }
    void Enter(const std::string& step) {
        std::unique_lock lock(m_StepsLock);
        m_Steps.push_back(step);
        const std::shared_ptr<StepAction> action = m_pAtStep;
        lock.unlock();
        if (action) (*action)(step);
    }
    std::shared_ptr<StepAction> m_pAtStep;
    void ReadLine(MsgPtr& message) {
        Enter("ScanReadData");
        if (m_nLine == m_Page.lines) ThrowError(PixError::EndOfZone);
        auto data = std::make_unique<SDKMsgDataC>(m_Page.lineBytes);
        std::ranges::fill(data->GetData(), static_cast<unsigned char>(m_nLine++));
        message = std::move(data);
    }

    std::vector<std::unique_ptr<SDKTagBaseC>> m_OwnTags;
    ScriptedPage m_Page;
    int m_nLine = 0;
    std::mutex m_StepsLock;
    std::vector<std::string> m_Steps;
};

void RegisterTestModule(); // its strings, and an empty dialog for each that the framework opens

// A host with a driver that was made, and started, through the module's entry
struct TestHost {
    enum Start : bool { Later, AtOnce };
    explicit TestHost(Start start = AtOnce) {
        if (start == AtOnce) Send(Message::StartDriver);
    }
    // The answer is packed. A bare number is for the tests whose subject it is.
    template <class Number> int Send(Number message, intptr_t parameter1 = 0, intptr_t parameter2 = 0) {
        return Send(message, parameter1, reinterpret_cast<const void*>(parameter2));
    }
    template <class Number> int Send(Number message, intptr_t parameter1, const void* parameter2) {
        return linked.Ask(Message(message), parameter1, parameter2);
    }
    FreshMachine machine{RegisterTestModule};
    LinkedDriver linked;
    InstanceRecord* record = linked.Record();
    TestDriver* driver = dynamic_cast<TestDriver*>(record->driver);
};
constexpr int Packed(int code, unsigned short setByHost = 0) {
    return static_cast<int>(unsigned(code) << 16 | setByHost);
}
constexpr int TagAt(int id, int index) { return static_cast<int>(unsigned(index) << 16 | id); }
