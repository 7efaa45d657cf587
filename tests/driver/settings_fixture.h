// The driver with its settings, as a host has it: made and started for the simulated scanner
#pragma once
#include "driver/sdk_driver.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include "sdklib/tags/tag_scopes.h"
#include <gmock/gmock.h>

class SettingsTest : public testing::Test {
protected:
    SettingsTest() { d.EnableImageSteps(true); }
    ~SettingsTest() override { PixMain(m_Record, 0x530, 0, 0); }

    static InstanceRecord* StartDriver() {
        platform::Reset();
        ModuleRecord creation;
        PixMain(nullptr, 0x510, 0, reinterpret_cast<intptr_t>(&creation));
        PixMain(creation.instance, 0x520, 0, 0);
        return creation.instance;
    }
    InstanceRecord* const m_Record = StartDriver();
    Driver& d = static_cast<Driver&>(*m_Record->driver);

    static std::vector<int> Offered(SDKTagBaseC& tag) {
        const Choice choice = tag.GetChoice();
        std::vector<int> values;
        for (int i = 0; i < choice.GetCount(); ++i) values.push_back(choice.GetLong(i));
        return values;
    }
    int InWindow(LongTag& tag, int window) {
        Selected selected(d.Window, window);
        return tag;
    }
    void SetImage(int samples, int bits) {
        d.SamplesPerPixel = samples;
        d.BitsPerSample = bits;
    }
};
