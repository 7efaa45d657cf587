// What tests set and read. What belongs to the scanner is in scanner/scanner.h, what to the buses in
// scanner_testing.h.
//
// PLATFORM_ROOT names the folder that stands for the machine's drives: C:\Windows\x is $PLATFORM_ROOT/C/Windows/x.
// Without it the folder "root" beside the platform library is used. Either is made with the start state when it is
// missing or empty.
#pragma once
#include "platform/library_table.h"
#include "platform/system/root.h"
#include "platform/windows.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The start state, in a fresh root folder of this process, removed at its end: setscan.ini with model and
// connection, the registry values of an installed system, the maker's image libraries, no faults, no records, a running
// clock. Call it while no other thread uses the platform.
void Reset();

// ---- Clock ----
void SetTick(DWORD tick);         // from here on; no sleep or wait becomes due by it
void Advance(DWORD milliseconds); // wakes every sleep and timed wait that is due
// While frozen, only Advance moves the clock, and a sleep or an unanswered wait moves it by itself.
void FreezeClock(bool frozen = true);
void RunDueTimers(); // of the calling thread, as its message loop would

// ---- Faults ----
// A step opens, reads, writes, closes or renames a file on the disk. Settings and registry take several for a call.
enum class FileCall { Create, Read, Write, Step };
void FailNextFileCall(FileCall call, DWORD error, int after = 0); // once `after` more have succeeded
bool IsFaultAhead(FileCall call);                                 // it has not come yet
void WriteShort(DWORD count); // the next write stores at most so many bytes and succeeds
enum class RegistryCall { Create, Write, Delete };
void FailNextRegistryCall(RegistryCall call, LONG error);
// Faults that last, as a full disk does: all such calls fail once `after` more have succeeded. Error 0 ends it.
void FailFileCalls(FileCall call, DWORD error, int after = 0);
void FailRegistryCalls(RegistryCall call, LONG error, int after = 0);
void FailAllocation(int number); // the n-th from now: GlobalAlloc, VirtualAlloc and the driver's `new`; 0: none

// ---- Boxes, dialogs, menus, keys ----
struct Box {
    HWND owner;
    std::string text;
    std::optional<std::string> caption;
    UINT style;
};
std::vector<Box> Boxes();
void AnswerBox(int answer);                              // queued; without one: OK, No or Cancel
void AnswerFileDialog(std::string path);                 // queued; without one: cancelled
void UseDialog(std::function<void(HWND dialog)> person); // queued for modal dialogs; whoever leaves one open cancels
void ChooseMenuItem(std::string text);                   // queued; without one: nothing is chosen
void HoldKey(int key, bool held = true);

// ---- Windows ----
HWND AddWindow(HWND parent, int id, const std::string& text = {}, RECT area = {0, 0, 100, 20},
               WNDPROC procedure = nullptr);
struct WindowOrigins {
    std::string type, caption; // what it was created with
};
WindowOrigins Origins(HWND window);
struct HelpCall {
    HWND owner;
    std::string file;
    UINT command;
    DWORD data;
};
std::vector<HelpCall> HelpCalls();
struct DrawCall {
    std::string name; // "LineTo"
    std::vector<int> numbers;
};
std::vector<DrawCall> Drawing();
std::string DebugOutput(); // the latest megabyte

// ---- Libraries and processes ----
void InstallLibrary(std::string_view fileName); // one that is registered but absent at first
void InstallLibrary(Library library);
void RemoveLibrary(std::string_view fileName);
void RemoveExport(std::string_view fileName, std::string_view name);
void ReplaceExport(std::string_view fileName, std::string_view name, FARPROC function);
std::vector<std::string> CommandLines();
void EndProcesses(DWORD exitCode);

// ---- Settings of the system ----
void AddTranslation(std::string english, std::string translation);
std::pair<int, int> LocalisationContexts(); // how often one was entered and left
void SetDecimalSeparator(char separator);
void SetCodePage(UINT codePage); // 1252, or 932 with two-byte characters
void SetWindowsVersion(DWORD major, DWORD minor, DWORD family = VER_PLATFORM_WIN32_NT);
void SetAspiVersion(WORD major, WORD minor); // 4, 60

} // namespace platform
