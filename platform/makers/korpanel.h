// The maker's panel library: a small window with start and stop buttons and a few settings, the prescan viewer, and a
// log. It calls the driver back from a thread of its own.
#pragma once
#include "platform/makers/export_name.h"
#include "platform/makers/korpanel_values.h"
#include "platform/windows.h"

enum class PanelControl : int {
    Start = 1000,
    Stop = 1001,
    Separation = 1002,
    BrightnessSlider = 1004,
    BrightnessNumber = 1005,
    ScanSide = 1006,
    PageSize = 1007,
    Resolution = 1008,
    BrightnessManual = 1009,
    BrightnessAuto = 1010,
    ContrastSlider = 1011,
    ContrastNumber = 1012,
    ContrastManual = 1013,
    ContrastAuto = 1014,
    Prescan = 1015,
    FirstArrow = 1016 // of the viewer's four
};

// ---- From the driver to the panel ----

enum class PanelNotice : int {
    Control = 6,     // lparam: PanelControlInfo
    NextChange = 11, // wparam: 0 from the first control; lparam: a PanelControlInfo to fill
    Attribute = 12,  // wparam: control and, in its high word, which colour; lparam: picture's name, colour or flag
    Resource = 13,   // wparam: PanelResource; lparam: its name
    SetupDone = 14,
    Language = 15,    // lparam
    Separation = 16,  // wparam: the state of that button
    PaperWait = 18,   // wparam: the operator may begin a new job with the sheet that is awaited
    Mode = 23,        // wparam: the setting PanelMode
    Closing = 24,     // pointer: the driver's open dialog
    StartsDialog = 25 // pointer: the panel's window. Not 0: its start button counts as OK of the driver's dialog
};
enum PanelResource : int { NormalDialog = 0, PrescanDialog = 1, IconOfDialog = 0x100 };
// Answers to NextChange besides 0
constexpr int PanelNoChangeHere = -4523, PanelNoMoreChanges = -4407;

struct PanelRangeInfo {
    unsigned size = sizeof(PanelRangeInfo);
    int isPresent = 0, minimum = 0, maximum = 0;
    int reserved[3] = {};
};
static_assert(sizeof(PanelRangeInfo) == 28);

struct PanelChoice {
    char text[64];
    int value; // of a text: its place in the list
};
struct PanelChoiceList { // its choices follow it
    int count = 0;
    int version = 1;
};
static_assert(sizeof(PanelChoice) == 68 && sizeof(PanelChoiceList) == 8);

struct PanelControlInfo {
    unsigned size = sizeof(PanelControlInfo);
    PanelControl control{};
    unsigned fields = 0; // PanelField
    int value = 0;
    const char* text = nullptr;
    int isEnabled = 0;
    const char* label = nullptr;
    const void* range = nullptr; // PanelChoiceList of a list, else PanelRangeInfo
};
static_assert(sizeof(void*) != 4 || sizeof(PanelControlInfo) == 32);

// ---- From the panel to the driver ----

enum class PanelCommand : int {
    Localise = 1, // lparam: a window
    Help = 5,     // wparam: PanelHelp
    Change = 6,   // lparam: PanelControlInfo
    SaveSettings = 7,
    RestoreSettings = 8, // wparam 0: the changes stay, and count from the next page
    About = 9,
    ScanMode = 17,
    AskValue = 19,
    ArrowIcons = 20, // lparam: the viewer's window
    Poll = 21,
    Caption = 22,      // wparam: control; lparam: room for PanelCaptionSize characters
    ButtonPressed = 32 // wparam: control
};
enum PanelHelp : int { HelpOfPanel = 1, HelpOfViewer = 2 };
constexpr int PanelCaptionSize = 128;

struct PanelTextRequest {
    enum : unsigned { Translation = 0x1, ErrorText = 0x2 };
    unsigned size = sizeof(PanelTextRequest);
    unsigned flags = 0;
    void* driver = nullptr;
    const WCHAR* source = nullptr;
    int error = 0;
    WCHAR* output = nullptr;
    int capacity = 0; // with the zero
};
static_assert(sizeof(void*) != 4 || sizeof(PanelTextRequest) == 28);

enum PrescanPhase : int {
    KOR_PRESCAN_READIMAGE = 1001,
    KOR_PRESCAN_FILTERIMAGE, // lparam: an IMAGEINFO to fill; wparam: null, or a word that becomes 0
    KOR_PRESCAN_TIMER,       // lparam: a word for PanelStatus bits
    KOR_PRESCAN_VIEWFINISH   // wparam: PrescanWaitsForStart
};
constexpr WPARAM PrescanWaitsForStart = 0x2;

struct PanelScannerInfo {
    unsigned size = sizeof(PanelScannerInfo);
    void* driver = nullptr; // comes back with each callback
    WCHAR name[MAX_PATH] = {};
    int model = 0;
    int (*textProc)(PanelTextRequest* request) = nullptr; // 1: the output holds the text
    int (*commandProc)(void* driver, HWND window, PanelCommand command, WPARAM w, LPARAM l) = nullptr;
    BYTE adapter = 0, target = 0, unit = 0;
    int isSimulated = 0, isSti = 0;
};
static_assert(sizeof(void*) != 4 || (sizeof(PanelScannerInfo) == 552 && offsetof(PanelScannerInfo, adapter) == 540));

namespace korpanel {

inline constexpr char FileName[] = "korpanel.dll";

constexpr int MainWindow = 1;                           // for GetWindowHandle
enum Selector : int { State = 0, Buttons = 1 };         // for GetPanelState
constexpr int PhaseBits = 0xF;                          // of the state
enum ConstantKind : int { TagName = 2, ErrorName = 4 }; // for GetConstantStringA
using PrescanProc = int(void* driver, HWND window, int phase, WPARAM w, LPARAM l);

inline constexpr ExportName<HANDLE(const char* name)> CreatePanelA{"CreatePanelA"};
inline constexpr ExportName<HANDLE(const char* name, unsigned flags)> CreatePanelExA{"CreatePanelExA"};
inline constexpr ExportName<BOOL(HANDLE panel)> DestroyPanel{"DestroyPanel"};
inline constexpr ExportName<HWND(int kind)> GetWindowHandle{"GetWindowHandle"};
inline constexpr ExportName<int(HWND window, int showCommand)> ShowPanel{"ShowPanel"};
inline constexpr ExportName<BOOL(HWND window, PanelPhase phase)> SetPanelState{"SetPanelState"}; // true: it changed
inline constexpr ExportName<int(HWND window, Selector selector)> GetPanelState{"GetPanelState"};
// Of the driver whose panel or viewer the thread opens next. A program's drivers share one panel window.
inline constexpr ExportName<void(const PanelScannerInfo* info)> SetScannerInfoW{"SetScannerInfoW"};
inline constexpr ExportName<void(void* driver)> DeleteScannerInfo{"DeleteScannerInfo"};
inline constexpr ExportName<int(void* pointer, PanelNotice notice, WPARAM w, LPARAM l)> NotifyPanel{"NotifyPanel"};
inline constexpr ExportName<BOOL(char* text, int size)> GetVersionA{"GetVersionA"};
// Answers how the operator has left the viewer: 0 to scan with the settings as they are, or one of the next two.
inline constexpr ExportName<int(HWND window, PrescanProc* callback)> PrescanA{"PrescanA"};
constexpr int PrescanCancelled = -4526, PrescanImageTaken = -4704;

// Not in every version of the library
inline constexpr ExportName<int(HWND window)> CancelPrescan{"CancelPrescan"};
inline constexpr ExportName<int(int value)> GetWindowType{"GetWindowType"};
inline constexpr ExportName<int(int value)> SetScrollMode{"SetScrollMode"};
inline constexpr ExportName<void*(DWORD bytes)> KorMemoryAlloc{"KorMemoryAlloc"};
inline constexpr ExportName<BOOL(void* block)> KorMemoryFree{"KorMemoryFree"};

inline constexpr ExportName<int(const char* name)> SetLogFileA{"SetLogFileA"};
inline constexpr ExportName<int(char* name, int size)> GetLogFileA{"GetLogFileA"};
inline constexpr ExportName<int(int bytes)> SetLogMaxSize{"SetLogMaxSize"};
inline constexpr ExportName<int()> GetLogMaxSize{"GetLogMaxSize"};
inline constexpr ExportName<int(const void* block, int bytes)> WriteMemoryLog{"WriteMemoryLog"};
inline constexpr ExportName<int(const char* text)> WriteLogA{"WriteLogA"};
// Without a result before the message is served
inline constexpr ExportName<int(void* instance, WORD message, intptr_t parameter1, intptr_t parameter2,
                                const int* result)>
    WriteHandleMessageLog{"WriteHandleMessageLog"};
// Negative: the value has no name
inline constexpr ExportName<int(int value, char* text, int size, ConstantKind kind, int reserved)> GetConstantStringA{
    "GetConstantStringA"};

} // namespace korpanel
