// Which dialogs of a driver are open
#pragma once
#include "platform/windows.h"
#include <array>
#include <mutex>

class SDK_DRIVERC;

// The help knows dialogs by these numbers too, among them three that libraries show.
// clang-format off
enum class DialogId {
    None, About, Area, Configure, Extended, ExtendedArea, ExtendedMore, More, MoreEx,
    Set = 10,
    PanelNormal = 12, PanelPrescan, Addon, Gamma, Orientation, Barcode,
    AddonTextCounter = 19, Filter, AddonCounter, FilterEx, Ocr
};
// clang-format on

// Any thread may ask.
class OpenDialogRegistry {
public:
    explicit OpenDialogRegistry(SDK_DRIVERC& driver) : m_Driver(driver) {}

    // The start of every dialog. It stays registered until it really closes, whatever its handlers do.
    void OnDialogStart(HWND window, DialogId id);
    void OnDialogExit(HWND window);

    bool IsOpen(DialogId id) const; // for the threads of a scan: was it when the scan began?
    bool IsMainDialogOpen() const { return GetWindowById(DialogId::Extended) != nullptr; }
    void CopyForScan();

    static constexpr int GetCount() { return Slots; }
    HWND GetWindow(int slot) const;          // null: free
    HWND GetWindowById(DialogId id) const;   // null: not open
    DialogId GetDialogId(HWND window) const; // None: not registered

    void SendToDialog(DialogId id, UINT message, WPARAM w, LPARAM l) const;
    void SendToAll(UINT message, WPARAM w, LPARAM l) const; // the last slot first, where the inner dialogs are

private:
    static constexpr int Slots = 10;
    struct Slot {
        HWND window = nullptr;
        DialogId id = DialogId::None;
    };
    using Table = std::array<Slot, Slots>;
    Table GetLive() const; // a slot without a live window is free
    void Register(HWND window, DialogId id);

    SDK_DRIVERC& m_Driver;
    mutable std::mutex m_Lock;
    Table m_Slots;
    Table m_SlotsOfScan; // written while no scan runs
};
