// The maker's barcode library, loaded once for all drivers of the process
#pragma once
#include "platform/windows.h"
#include <mutex>

class BarcodeLibrary {
public:
    BarcodeLibrary();
    BarcodeLibrary(const BarcodeLibrary&) = delete;
    ~BarcodeLibrary();
    bool IsLoaded() const { return m_hModule != nullptr; }
    // The host's stacks, zones and questions for paper lie between the two calls.
    void EnterRunZone() { SetRunZone(true); }
    void LeaveRunZone() { SetRunZone(false); }

private:
    void SetRunZone(bool entered);
    const HMODULE m_hModule;
    std::mutex m_Lock;
    bool m_bInRunZone = false;
};
