// Messages between the host, the driver and the modules behind it, as far as the framework itself sends them. All that
// the driver answers stand in message_dispatch.cpp.
#pragma once

namespace PixDrv {
enum : int {
    SetNext = 0x110, GetNext = 0x112,
    GetString = 0x220, GetModule = 0x221,
    SetAscii = 0x320, SetLong = 0x321, SetRational = 0x322, SetLength = 0x323, SetArray = 0x371,
    NewDriver = 0x510, NewZone = 0x513,
    StartDriver = 0x520, StartStack = 0x521, StartPage = 0x522, StartZone = 0x523,
    EndDriver = 0x530, EndStack = 0x531, EndPage = 0x532, NextPage = 0x534,
    WantData = 0x601, Data = 0x602, ScanAheadClear = 0x606, BarDataReady = 0x631
};
}
