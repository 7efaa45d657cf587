// The driver with its settings, as a host has it: made and started for the simulated scanner
#pragma once
#include "driver/sdk_driver.h"
#include "platform/testing.h"
#include "sdklib/tags/tag_scopes.h"
#include "tests/linked_driver.h"
#include <gmock/gmock.h>

class SettingsTest : public testing::Test {
protected:
    FreshMachine m_Machine;
    LinkedDriver host;
    Driver& d = (host.Start(), static_cast<Driver&>(host.Inside()));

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
