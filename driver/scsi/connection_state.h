// The scanner at the other end
#pragma once
#include "driver/scan/correction_data.h"
#include "driver/scan/sides.h"
#include "driver/scsi/driver_device.h"
#include "KorClassLib/registry_key.h"
#include <atomic>
#include <memory>

struct ConnectionState {
    DriverDevice m_Device; // with INQUIRY and panel status caches
    int m_MaxTransferBytes = 0;
    unsigned m_dwShortTransferResidue = 0;
    std::atomic<int> m_lHardwareError = 0;
    unsigned char m_abServiceData[128]{};
    bool m_bServiceDataRead = false;
    std::atomic<int> m_nSheetLostBy = 0;    // the error that took the fed sheet out of the scanner
    std::atomic<bool> m_bPagesLost = false; // another thread has met it: the scan thread erases at its next step
    HANDLE m_hBusyMutex = nullptr, m_hBusyDeviceMutex = nullptr;
    std::unique_ptr<CRegistryKey> m_lpregGeneral;
    ShadingData m_ShadingData;
    Sides<GammaData> m_GammaData;
    int m_lSimulatedPageBytes = 0;
    int m_lSimulatedBytesSent = 0;
    int m_nSimulatedNoPages = 0;
};
