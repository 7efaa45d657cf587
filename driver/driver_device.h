// The connection to the scanner, with the answers that belong to the driver
#pragma once
#include "driver/scsi/scanner_cache.h"
#include "driver/scsi/sti_device.h"

class SDK_DRIVERC;

class DriverDevice : public StiDevice {
public:
    void Open(const std::string& connection) override;
    bool Match(const std::string& inquiryTemplate, const std::string& mask, int length) override;
    bool MatchSTI(const std::string& deviceName) override; // by GetDeviceList and setscan.ini
    int SetTimeout(int milliseconds) override;
    void CheckError(int code, const unsigned char* request = nullptr) override; // turns sense data into codes

    ScannerCache& GetCache(); // of the opened scanner

private:
    SDK_DRIVERC& GetDriver() const;
    void HandleSense();
    void ReadHardwareError();

    // Of each scanner that this driver has opened; the last one counts. The host may still hold bytes of the others.
    std::vector<std::shared_ptr<ScannerCache>> m_Caches;
    int m_lStiModel = 0; // of the device that MatchSTI accepted last
    bool m_bReadingHardwareError = false;
};
