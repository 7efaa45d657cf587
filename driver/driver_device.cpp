#include "driver/driver_device.h"
#include "driver/log/driver_log.h"
#include "driver/scan/sheet_life.h"
#include "driver/scsi/run_command.h"
#include "driver/scsi/sense_codes.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/setscan_ini.h"
#include <algorithm>

SDK_DRIVERC& DriverDevice::GetDriver() const { return static_cast<SDK_DRIVERC&>(*m_pDriver); }

// ---- Which scanner ----

void DriverDevice::Open(const std::string& connection) {
    StiDevice::Open(connection);
    const std::shared_ptr<ScannerCache> cache = ScannerCache::Find(GetAddress());
    std::erase(m_Caches, cache);
    m_Caches.push_back(cache);
}

ScannerCache& DriverDevice::GetCache() {
    if (m_Caches.empty()) m_Caches.push_back(ScannerCache::Find(GetAddress()));
    return *m_Caches.back();
}

bool DriverDevice::MatchSTI(const std::string& deviceName) {
    WriteDriverLogF("MatchSTI(\"%s\")", deviceName.c_str());
    const SDK_DRIVERC& driver = GetDriver();
    const std::span<const DeviceListEntry> devices = driver.GetDeviceList();
    if (devices.empty()) {
        WriteDriverLog("MatchSTI return 0 because lpDeviceList is NULL");
        return false;
    }
    const int usb = ReadSetscanNumber(driver, "StiUsb", ReadSetscanNumber(driver, "Sti", 1));
    const int scsi = ReadSetscanNumber(driver, "StiScsi", 0);
    WriteDriverLogF("bStiScsiEnabled=%d, bStiUsbEnabled=%d", scsi != 0, usb != 0);
    const auto device = std::ranges::find_if(
        devices, [&](const DeviceListEntry& each) { return lstrcmpiA(each.name, deviceName.c_str()) == 0; });
    if (device == devices.end()) {
        WriteDriverLog("MatchSTI return 0 because not found");
        return false;
    }
    const bool isAllowed = (device->bus == DeviceListEntry::Usb ? usb : scsi) != 0;
    WriteDriverLogF("MatchSTI return %d", isAllowed);
    if (isAllowed) m_lStiModel = device->model;
    return isAllowed;
}

// Still Image has named the model already: the template must be that of the same one.
bool DriverDevice::Match(const std::string& inquiryTemplate, const std::string& mask, int length) {
    const ModelTable model(GetDriver().GetModelParameterTable(), m_lStiModel);
    const bool isOtherModel =
        IsSti() && !IsNoDevice() && model.GetText(ModelParameter::InquiryTemplate, "") != inquiryTemplate;
    const bool matches = !isOtherModel && StiDevice::Match(inquiryTemplate, mask, length);
    WriteDriverLogF("Match(\"%s\", \"%s\", %d) return %d", inquiryTemplate.c_str(), mask.c_str(), length, matches);
    WriteDriverLogF("%s ID = %d", inquiryTemplate.c_str(), GetTargetId());
    return matches;
}

int DriverDevice::SetTimeout(int milliseconds) {
    if (IsSti()) {
        DWORD timeout = milliseconds;
        SendEscape(StiSetTimeout, &timeout);
        return StiDevice::SetTimeout(milliseconds);
    }
    OSVERSIONINFOA version{sizeof version};
    const bool isNT = GetVersionExA(&version) && version.dwPlatformId == VER_PLATFORM_WIN32_NT;
    return StiDevice::SetTimeout(isNT ? milliseconds : 2 * milliseconds);
}

// ---- What a command came to ----

void DriverDevice::CheckError(int code, const unsigned char* request) {
    if (GetDriver().OwnsScan()) GetDriver().m_dwShortTransferResidue = 0;
    if (request)
        WriteDriverLogF("CheckError: iError = %d, SRB_Cmd = %d, SRB_Status = %d, SRB_HaId = %d", code, request[0],
                        request[1], request[2]);
    try {
        return StiDevice::CheckError(code, request);
    } catch (int failure) {
        if (failure != PixError::CommandFailed) throw;
    }
    HandleSense();
}

void DriverDevice::HandleSense() {
    SDK_DRIVERC& driver = GetDriver();
    Command<SenseData> sense;
    driver.RequestSense(sense);
    const SenseMeaning meaning = DecodeSense(sense);
    if (meaning.code == PixError::EndOfImage) {
        if (driver.OwnsScan()) driver.m_dwShortTransferResidue = sense.Get<"dwInformationBytes">();
        ThrowError(PixError::EndOfImage);
    }
    if (meaning.losesPages) driver.m_nSheetLostBy = meaning.code;
    if (driver.OwnsScan()) {
        driver.m_bEndorserStringBuilt = false;
        if (meaning.losesPages) PagesAreLost(driver);
    } else if (meaning.losesPages) {
        driver.m_bPagesLost = true;
    }
    if (meaning.code == PixError::Hardware && !m_bReadingHardwareError) ReadHardwareError();
    ThrowError(meaning.code);
}

static int ReadDiagnosticErrorCode(Driver& driver) { // the scanner's code; negative: it did not answer
    Command<ReceiveDiagnosticResultsData> data;
    try {
        driver.ExecuteReadData(Command<ReceiveDiagnosticResultsCDB>(), data);
    } catch (int code) {
        return code;
    }
    return data.Get<"ErrorCode">();
}

void DriverDevice::ReadHardwareError() {
    SDK_DRIVERC& driver = GetDriver();
    {
        const ScopedValue reading(m_bReadingHardwareError, true); // asking may end in the same error
        driver.m_lHardwareError = std::max(ReadDiagnosticErrorCode(driver), 0);
    }
    WriteUserLogF(driver.m_szModuleName.c_str(), "Scanner hardware problem: %03X",
                  static_cast<int>(driver.m_lHardwareError));
}
