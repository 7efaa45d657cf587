// A message of the host with its parameters. Each is an address or a number; a number counts with its low 32 bits.
#pragma once
#include "platform/windows.h"
#include "sdklib/dispatch/module_record.h"

struct HostParameters {
    InstanceRecord* record;
    int message;
    intptr_t parameter1, parameter2;

    int Number1() const { return static_cast<int>(parameter1); }
    int Number2() const { return static_cast<int>(parameter2); }
    int Id() const { return Number1() & 0xFFFF; }
    int Index() const { return Number1() >> 16 & 0xFFFF; } // or the size of the host's buffer
    HWND Window() const { return reinterpret_cast<HWND>(parameter1); }
};
