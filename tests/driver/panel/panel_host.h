// A scanning program on a machine with the panel library. The clock is frozen: the driver's waits take no time.
#pragma once
#include "driver/tagdefs/feeding_tags.h"
#include "platform/makers/korpanel_operator.h"
#include "tests/driver/scanning_host.h"
#include <gmock/gmock.h>

namespace panel = platform::panel;

struct PanelHost : ScanningHost {
    explicit PanelHost(const std::function<void()>& prepare = {})
        : ScanningHost([&] {
              platform::InstallLibrary(korpanel::FileName);
              if (prepare) prepare();
          }) {
        platform::FreezeClock();
        SetResolution(100);
    }

    // What the operator does at which poll, counted over all waits. Some time after the last, every wait is stopped.
    void Operate(std::map<int, std::function<void()>> actions) {
        polls = 0;
        panel::WhileWaiting([this, actions = std::move(actions)](int) {
            constexpr int Patience = 10;
            const int poll = polls++;
            if (actions.contains(poll)) actions.at(poll)();
            if (poll >= actions.rbegin()->first + Patience) panel::Press(PanelStop);
        });
    }

    // That of the last front window that the scanner was given
    int BrightnessAtScanner() {
        constexpr size_t WindowId = 8, Brightness = 30;
        int brightness = -1;
        for (const platform::CommandRecord& command : scanner.Commands())
            if (command.name == "WINDOW" && command.data[WindowId] % 2 == 0) brightness = command.data[Brightness];
        return brightness;
    }

    std::atomic<int> polls = 0;
};

// A model whose panel on the screen shows every change and takes the operator's
struct SettingsPanelHost : PanelHost {
    SettingsPanelHost() { Inside().m_dwPanelFlags = 0; }
};
