// The models of the family, and what they offer beyond other scanners
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"

namespace {
enum Model : int { TQ7730X = 150, TQ3410, TQ5520 };

constexpr DeviceListEntry Devices[] = {
    {"ORVIK TQ-7730X SCSI", TQ7730X, DeviceListEntry::Scsi}, {"ORVIK TQ-3410 SCSI", TQ3410, DeviceListEntry::Scsi},
    {"ORVIK TQ-5520 SCSI", TQ5520, DeviceListEntry::Scsi},   {"ORVIK TQ-7730X USB", TQ7730X, DeviceListEntry::Usb},
    {"ORVIK TQ-3410 USB", TQ3410, DeviceListEntry::Usb},     {"ORVIK TQ-5520 USB", TQ5520, DeviceListEntry::Usb},
};

void SetImageOffer(ModelSettings& model) {
    for (const int kind : {ImageKind::Grey, ImageKind::Colour}) model.m_BrightnessAutoRange[kind].supported = false;
    model.m_bPanelBrightnessPerSide = true;
    model.m_FilterAscBrightnessRange = {true, 1, 9, 5};
    model.m_SmoothingColorRange.supported = true;
    model.m_bDropOutFrontSupported = model.m_bDropOutBackSupported = model.m_bDropOutPerWindow = true;
    for (bool& supported : model.m_bColorEmphasisSupported) supported = true;
    model.m_bColorEmphasisPerWindow = true;
    model.m_bAutoDeskewSupported = true;
    model.m_lAutoDeskewDefault = 1;
    model.m_bHardwareHasUserGamma = true;
}

void SetPageOffer(ModelSettings& model) {
    model.m_bScanOrientationSupported = false;
    model.m_nWindowCountFrontMax = model.m_nWindowCountBackMax = 2;
    model.m_bAutoSizeMethodExSupported = true;
    model.m_lAutoSizeMethodDefault = 2;
    model.m_MarginRange.supported = true;
    model.m_nMarginDefault = 1;
}

void SetFeederOffer(ModelSettings& model) {
    model.m_bDetectStapleSupported = model.m_bVerifyCountSupported = true;
    model.m_bDetectDoubleFeedThicknessSupported = false;
    model.m_lMaxTimeDefault = 1500;
    model.m_lReadLineUnit = 2;
}

void SetImprinterOffer(ModelSettings& model) {
    model.m_EndorserXOffsetRange = {true, 0, 300, 150};
    model.m_EndorserYOffsetRange = {true, 0, 500, 0};
    model.m_lEndorserResetReason = model.m_lEndorserIncReason2 = 0;
    model.m_bEndorserBackAvailable = false;
}

void SetPanelOffer(ModelSettings& model) {
    model.m_dwPanelFlags = PanelFlag::NoChanges | PanelFlag::NoSettings | PanelFlag::KeysOnScanner;
    model.m_bNoPanelChoice = true;
    model.m_bPanelTypeNormal = model.m_bPanelModeAuto = model.m_bPanelModeAlways = false;
    model.m_ScannerPanelCounterRange.supported = true;
    model.m_bTwainBatchsepDlgSupported = true;
}
} // namespace

std::span<const DeviceListEntry> BexaDriver::GetDeviceList() const { return Devices; }

void BexaDriver::NewDriver() {
    SDK_DRIVERC::NewDriver();
    SetImageOffer(*this);
    SetPageOffer(*this);
    SetFeederOffer(*this);
    SetImprinterOffer(*this);
    SetPanelOffer(*this);
}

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
