// The scanner at the other end
#pragma once
#include "driver/driver_device.h"
#include "driver/scsi/correction_data.h"
#include "driver/sides.h"
#include "KorClassLib/registry_key.h"
#include <atomic>
#include <memory>

struct ConnectionState {
    // Every thread sends commands, one at a time, and may meet an error.
    DriverDevice m_Device; // with INQUIRY and panel status caches
    bool IsStiConnection() const { return m_Device.IsSti(); }
    std::atomic<int> m_lHardwareError = 0;
    std::atomic<int> m_nSheetLostBy = 0;    // the error that took the sheet in work out of the scanner
    std::atomic<bool> m_bPagesLost = false; // another thread has met it: the scan thread erases at its next step
    std::atomic<bool> m_bStoredCountersAreOld = false; // the imprinter has counted on, but they could not be saved

    // The host's thread sets these when the driver starts; the others only read them.
    int m_MaxTransferBytes = 0;                   // of one read
    std::unique_ptr<CRegistryKey> m_lpregGeneral; // the options of a machine for this scanner

    // Of the host's thread
    std::shared_ptr<void> m_hBusyMutex, m_hBusyDeviceMutex; // null: not started
    bool m_bStarting = false;
    unsigned char m_abServiceData[128]{}; // as last read: what the driver does not know goes back unchanged
    bool m_bServiceDataRead = false;
    ShadingData m_ShadingData;
    Sides<GammaData> m_GammaData;

    // Of the thread that scans
    unsigned m_dwShortTransferResidue = 0; // bytes by which the page's last read fell short
    int m_lImageBytes = 0;                 // of the image that comes from the scanner, so far
    // Without a scanner
    int m_lSimulatedPageBytes = 0;
    int m_nSimulatedNoPages = 0; // since the last page
};
