// The messages between the host, the driver and the modules behind it
#pragma once

namespace PixDrv {
// clang-format off
enum : int {
    Permissions = 0x104, SetNext = 0x110, GetNext = 0x112,
    // Dialogs
    SetDialog = 0x120, AboutDialog = 0x121, ConfigureDialog = 0x122, MoreDialog = 0x123, AreaDialog = 0x124,
    ExtendedDialog = 0x125, SetPaintCallback = 0x126, WiaDialog = 0x129,
    SwapWindows = 0x130,
    SetError = 0x200, GetString = 0x220, GetModule = 0x221,
    // The value of a setting
    GetLong = 0x310, GetRational = 0x311, GetAscii = 0x312, GetLength = 0x314, GetTwainInfo = 0x315,
    SetAscii = 0x320, SetLong = 0x321, SetRational = 0x322, SetLength = 0x323,
    GetLongDefault = 0x330, GetRationalDefault = 0x331, GetAsciiDefault = 0x332, GetLengthDefault = 0x333,
    SetDefault = 0x340, GetType = 0x342, SaveValue = 0x343, FlushValue = 0x344, RestoreValue = 0x345,
    SaveFile = 0x346, RestoreFile = 0x347, SaveFileEx = 0x348, RestoreFileEx = 0x349,
    GetAffectCount = 0x362, GetAffect = 0x363, SetArray = 0x371,
    ForeignTagMessage1 = 0x341, ForeignTagMessage2 = 0x350, // name a setting, but only other modules serve them
    // What a setting allows
    GetChoiceCount = 0x410, GetChoiceLong = 0x411, GetChoiceRational = 0x412, GetChoiceAscii = 0x413,
    GetChoiceAsciiLen = 0x414, GetChoiceFlags = 0x415,
    // The runtime's own questions to a module of a pipe
    PipeQuestion1 = 0x499, PipeQuestion2 = 0x500, PipeQuestion3 = 0x501, PipeQuestion4 = 0x502,
    // The four levels
    NewDriver = 0x510, NewStack = 0x511, NewPage = 0x512, NewZone = 0x513,
    StartDriver = 0x520, StartStack = 0x521, StartPage = 0x522, StartZone = 0x523,
    EndDriver = 0x530, EndStack = 0x531, EndPage = 0x532, EndZone = 0x533, NextPage = 0x534,
    // A page
    NewData = 0x600, WantData = 0x601, Data = 0x602, Forward = 0x603, PageLoaded = 0x604, ScanAheadClear = 0x606,
    SendGamma = 0x607, SendDither = 0x608, ReadGammaFile = 0x609, ReadDitherFile = 0x60A,
    BarDataReady = 0x631, GetCounterTags = 0x656, SetCounterTags = 0x657
};
// clang-format on

enum PaperAnswer : int { Unknown, NoStackPage, StackPage }; // to PageLoaded
} // namespace PixDrv
