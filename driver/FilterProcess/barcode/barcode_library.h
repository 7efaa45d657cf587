// The maker's barcode library, loaded once for all drivers of the process
#pragma once
#include "platform/windows.h"
#include <memory>
#include <mutex>

class BarcodeLibrary {
public:
    static std::shared_ptr<BarcodeLibrary> Load(); // a missing one is looked for again at the next driver's start

    BarcodeLibrary();
    BarcodeLibrary(const BarcodeLibrary&) = delete;
    ~BarcodeLibrary();
    // The host's stacks, zones and questions for paper lie between the two calls.
    void EnterRunZone() { SetRunZone(true); }
    void LeaveRunZone() { SetRunZone(false); }

private:
    void SetRunZone(bool entered);
    const HMODULE m_hModule;
    std::mutex m_Lock;
    bool m_bInRunZone = false;
};
