// The values of the operator panel that the whole driver speaks of. The rest of its library is in korpanel.h.
#pragma once

enum class PanelPhase : int {
    None = 0, // there is no panel, or its prescan viewer has taken over
    Idle = 1,
    Prescanned = 2, // a sheet is in work
    WaitsForStart = 4,
    Adjusting = 8 // the adjustment program has the scanner
};

// The buttons on the screen. The keys of the scanner are told by the same bits.
enum PanelStatus : int { PanelStart = 0x10000, PanelStop = 0x20000, PanelSeparation = 0x40000 };

// What a control is told of its setting
namespace PanelField {
enum : unsigned {
    Value = 0x1,
    Text = 0x2,
    Enabled = 0x4,
    Range = 0x10, // or the list of choices
    All = Value | Text | Enabled | Range,
    FirstTime = 0x8 // the panel is new
};
}

// How a model uses the panel
namespace PanelFlag {
enum : unsigned {
    NoChanges = 0x2, // the operator changes settings only in the prescan viewer
    NoWindow = 0x4,
    NoSettings = 0x8, // nor does it follow the host's changes
    KeysOnScanner = 0x10
};
}
