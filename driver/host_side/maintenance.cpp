#include "driver/host_side/maintenance.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/handle_holder.h"
#include "sdklib/controls/locked_control.h"
#include "sdklib/localisation.h"
#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

static void CheckMaintenanceAppProc(HWND, UINT, UINT timer, DWORD);

namespace {

// One run of the program. Only the thread of the driver's dialogs works with it.
struct Watch {
    static constexpr UINT Interval = 500;

    explicit Watch(SDK_DRIVERC& owner) : driver(owner) {}
    Watch(const Watch&) = delete;
    ~Watch() { KillTimer(nullptr, timer); }

    SDK_DRIVERC& driver;
    const UINT timer = SetTimer(nullptr, 0, Interval, CheckMaintenanceAppProc);
    const HWND focus = GetFocus();
    const HWND dialog = driver.m_hDialog; // another may be the latest when the program ends
    CHandleHolder process, thread;
};

// Of all drivers: a timer procedure is told nothing but its timer.
class WatchList {
public:
    void Add(std::unique_ptr<Watch> watch) {
        const std::lock_guard lock(m_Lock);
        m_Watches.push_back(std::move(watch));
    }
    template <class Condition> std::unique_ptr<Watch> Take(Condition isWanted) {
        const std::lock_guard lock(m_Lock);
        const auto found = std::ranges::find_if(m_Watches, [&](const auto& each) { return isWanted(*each); });
        if (found == m_Watches.end()) return nullptr;
        std::unique_ptr<Watch> watch = std::move(*found);
        m_Watches.erase(found);
        return watch;
    }
    std::unique_ptr<Watch> TakeOf(const SDK_DRIVERC& driver) {
        return Take([&](const Watch& each) { return &each.driver == &driver; });
    }
    bool Has(const SDK_DRIVERC& driver) {
        const std::lock_guard lock(m_Lock);
        return std::ranges::any_of(m_Watches, [&](const auto& each) { return &each->driver == &driver; });
    }

private:
    std::mutex m_Lock;
    std::vector<std::unique_ptr<Watch>> m_Watches;
} g_Watches;

int Refuse(SDK_DRIVERC& driver, HWND owner, const char* reason) {
    MessageBoxA(owner, Translate(&driver, reason).c_str(), Translate(&driver, "Scanner Adjustment").c_str(),
                MB_ICONWARNING);
    return PixError::Software;
}

bool Launch(const MaintenanceCommand& command, Watch& watch) {
    const char* const program = command.program.c_str();
    const char* const folderEnd = StrRChrMB(program, '\\');
    const std::string folder = folderEnd ? std::string(program, folderEnd) : command.program;
    std::string line = '"' + command.program + "\" " + command.arguments;
    STARTUPINFOA startup{};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION started{};
    if (!CreateProcessA(nullptr, line.data(), nullptr, nullptr, FALSE, NORMAL_PRIORITY_CLASS, nullptr, folder.c_str(),
                        &startup, &started))
        return false;
    watch.process.Attach(started.hProcess);
    watch.thread.Attach(started.hThread);
    WriteDriverLogF("SDKMaintenanceFunc: timer id = %d", int(watch.timer));
    WriteDriverLogF("hProcess = %#08zx, hThread = %#08zx, dwProcessId = %#08x, dwThreadId = %#08x",
                    reinterpret_cast<uintptr_t>(started.hProcess), reinterpret_cast<uintptr_t>(started.hThread),
                    started.dwProcessId, started.dwThreadId);
    return true;
}

bool IsRunning(const Watch& watch) {
    DWORD exitCode = 0;
    return GetExitCodeProcess(watch.process.Get(), &exitCode) && exitCode == STILL_ACTIVE;
}

void TakeScannerBack(SDK_DRIVERC& driver) {
    try {
        driver.ReopenStiDevice();
    } catch (int code) { // a third program has it; each command tries again
        WriteDriverLogF("ReopenStiDevice throw %d", code);
    }
}

void ShowAdjusting(const Watch& watch, bool adjusting) {
    SDK_DRIVERC& driver = watch.driver;
    // A scan that the host has begun meanwhile clears the flag itself.
    const bool scans = driver.m_hScanThread && WaitForSingleObject(driver.m_hScanThread, 0) == WAIT_TIMEOUT;
    if (adjusting || !scans) driver.m_bScanning = adjusting;
    driver.DisableTimer = adjusting ? 1 : 0;
    for (const int id : {int(IDOK), int(IDCANCEL), AdjustmentButton})
        if (const HWND button = GetDlgItem(watch.dialog, id)) LockControl(button, adjusting);
    driver.UpdateControls(true);
    if (driver.m_pKorPanel) driver.m_pKorPanel->SetState(adjusting ? PanelPhase::Adjusting : PanelPhase::Idle, true);
}

} // namespace

static void CheckMaintenanceAppProc(HWND, UINT, UINT timer, DWORD) {
    WriteDriverLog("CheckMaintenanceAppProc");
    const auto watch = g_Watches.Take([&](const Watch& each) { return each.timer == timer && !IsRunning(each); });
    if (!watch) return;
    TakeScannerBack(watch->driver);
    ShowAdjusting(*watch, false);
    SetFocus(watch->focus);
}

int StartMaintenance(SDK_DRIVERC& driver, HWND owner, const std::optional<MaintenanceCommand>& command) {
    if (driver.m_bScanning || g_Watches.Has(driver)) return PixError::Software;
    const LocaleContextGuard context(&driver);
    if (!command) return Refuse(driver, owner, "No scanner adjustment available.");

    auto watch = std::make_unique<Watch>(driver);
    if (!watch->timer) return PixError::Software; // nobody would take the scanner back
    driver.ReleaseStiDevice();
    if (!Launch(*command, *watch)) {
        watch.reset();
        TakeScannerBack(driver);
        return Refuse(driver, owner, "Could not execute scanner adjustment.");
    }
    const Watch& running = *watch;
    g_Watches.Add(std::move(watch));
    ShowAdjusting(running, true);
    return 0;
}

void EndMaintenanceWatch(SDK_DRIVERC& driver) {
    if (const auto watch = g_Watches.TakeOf(driver)) ShowAdjusting(*watch, false);
}

void ForgetMaintenanceWatch(const SDK_DRIVERC& driver) { g_Watches.TakeOf(driver); }
