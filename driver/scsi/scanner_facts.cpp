// What the scanner is and how it is
#include "driver/log/driver_log.h"
#include "driver/scsi/inquiry_page.h"
#include "driver/scsi/model_parameters.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/optional_library.h"
#include "platform/makers/kordrvrerr.h"
#include "sdklib/localisation.h"
#include <algorithm>

std::span<const ModelTableEntry> SDK_DRIVERC::GetModelParameterTable() const { return ModelParameters(); }

int SDK_DRIVERC::TestUnitReady() {
    WriteDriverLog("SCSI TestUnitReady Start");
    try {
        ExecuteCommand(Command<TestUnitReadyCDB>());
    } catch (int code) {
        return code;
    }
    WriteDriverLog("SCSI TestUnitReady End");
    return 0;
}

// ---- Inquiry: one command serves all drivers of this scanner ----

ConstBytes SDK_DRIVERC::StandardInquiry() {
    ScannerCache& cache = m_Device.GetCache();
    if (const ConstBytes known = cache.GetStandardInquiry(); !known.empty()) return known;
    unsigned char answer[36]{};
    ExecuteRead(Command<InquiryCDB>(), answer);
    return cache.StoreStandardInquiry(answer);
}

InquiryInfo DecodeInquiryPage(const Command<InquiryPageF0Data>& page) {
    InquiryInfo info;
    info.Basic_X_Resolution = page.Get<"Basic_X_Resolution">();
    info.Basic_Y_Resolution = page.Get<"Basic_Y_Resolution">();
    info.WindowWidth = page.Get<"WindowWidth">();
    info.WindowLength = page.Get<"WindowLength">();
    info.Function = page.Get<"Function">();
    info.InstalledOption = page.Get<"InstalledOption">();
    return info;
}

// ---- Connection ----

int SDK_DRIVERC::GetMaxTransferLength(int hostAdapter) {
    constexpr int AlwaysPossible = 0x10000;
    const int length = m_Device.AskMaxTransfer(hostAdapter);
    return length > 0 ? length : AlwaysPossible;
}

// ---- Service data ----

static int ReadVendorValue(ConstBytes bytes) {
    constexpr int Largest = 2000;
    const int value = static_cast<int>(bytes[0] << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
    return value >= -Largest && value <= Largest ? value : 0;
}

std::optional<ServiceInfo> SDK_DRIVERC::ReadServiceInfo() {
    Command<ReadServiceCDB> cdb;
    Command<ReadServiceData> data;
    cdb.Set<"TransferLength">(data.GetLength());
    WriteDriverLog("Read Service Data");
    try {
        ExecuteReadData(cdb, data);
    } catch (int) {
        return {};
    }
    const ConstBytes before = m_abServiceData; // the vendor's values are those of the read before
    const ServiceInfo info{.FrontBackOffset = data.Get<"FrontBackOffset">(),
                           .PaperSupply = data.Get<"PaperSupply">(),
                           .FrontLightOnTime = data.Get<"FrontLightOnTime">(),
                           .BackLightOnTime = data.Get<"BackLightOnTime">(),
                           .VendorValueA = ReadVendorValue(before.subspan(68)),
                           .VendorValueB = ReadVendorValue(before.subspan(72))};
    std::ranges::copy(data.GetBuffer(), m_abServiceData);
    m_bServiceDataRead = true;
    return info;
}

bool SDK_DRIVERC::SendServiceInfo(const ServiceInfo& info) {
    // The vendor's area goes back as it is: without a copy of it the scanner would lose its shading stamp.
    if (!ReadServiceInfo() && !m_bServiceDataRead) return false;
    Command<SendServiceData> data;
    std::ranges::copy(ConstBytes(m_abServiceData).subspan(64), data.GetBytes<"VendorUnique">().begin());
    data.Set<"PaperSupply">(info.PaperSupply);
    data.Set<"FrontLightOnTime">(info.FrontLightOnTime);
    data.Set<"BackLightOnTime">(info.BackLightOnTime);
    try {
        ExecuteWriteData(Command<SendServiceCDB>(), data);
    } catch (int) {
        return false;
    }
    return true;
}

// ---- Hardware errors ----

// The maker's library knows the errors of all models.
std::string SDK_DRIVERC::GetHardwareErrorText(int code) {
    const LocaleContextGuard context(this);
    const OptionalLibrary library(kordrvrerr::FileName);
    const OptionalImport<kordrvrerr::KorGetMessage> getMessage(library);
    const char* const message = getMessage(m_szModuleName.c_str(), PixError::Hardware, code, 0);
    return message && *message ? Translate(this, message)
                               : TranslateFormat(this, "Scanner hardware problem: %03X", code);
}
