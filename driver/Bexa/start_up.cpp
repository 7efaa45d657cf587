// What tells one model of the family from the other
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "driver/scsi/models.h"
#include <array>

static constexpr auto Devices = [] {
    std::array<DeviceListEntry, 2 * std::size(Models)> devices{};
    auto next = devices.begin();
    for (const ScannerModel& model : Models) {
        *next++ = {model.scsiDevice, model.key, DeviceListEntry::Scsi};
        *next++ = {model.usbDevice, model.key, DeviceListEntry::Usb};
    }
    return devices;
}();

std::span<const DeviceListEntry> BexaDriver::GetDeviceList() const { return Devices; }

void BexaDriver::StartDriver() {
    SDK_DRIVERC::StartDriver();
    m_bDropOutPerWindow = m_bColorEmphasisPerWindow = m_nModelStringId == TQ7730X;
    try {
        m_bImprinterAvailable = Inquiry(false).OptionFlags[0] != 0;
        ExchangePanelValue(0);
    } catch (int code) {
        WriteDriverLogF("The scanner does not tell its options: %d", code);
        m_bImprinterAvailable = false;
    }
}
