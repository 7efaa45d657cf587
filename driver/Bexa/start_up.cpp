// The models of the family, and what tells one from the other
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "driver/scsi/model_parameters.h"

namespace {
constexpr DeviceListEntry Devices[] = {
    {"ORVIK TQ-7730X SCSI", TQ7730X, DeviceListEntry::Scsi}, {"ORVIK TQ-3410 SCSI", TQ3410, DeviceListEntry::Scsi},
    {"ORVIK TQ-5520 SCSI", TQ5520, DeviceListEntry::Scsi},   {"ORVIK TQ-7730X USB", TQ7730X, DeviceListEntry::Usb},
    {"ORVIK TQ-3410 USB", TQ3410, DeviceListEntry::Usb},     {"ORVIK TQ-5520 USB", TQ5520, DeviceListEntry::Usb},
};
} // namespace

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
