#include "driver/tagdefs/loaded_settings.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/tags/tag_text.h"

// The scan area follows a page size, and the sides a scan type. What the setters change is loaded behind it.
void SetLoaded(SDK_DRIVERC& driver, const std::string& name, const std::string& value) {
    if (value.empty()) return;
    if (name == driver.PageSize.GetName()) driver.PageSize = value;
    for (LongTag* tag : {static_cast<LongTag*>(&driver.ScanType), &driver.NotSeparateButton})
        if (name == tag->GetName()) *tag = ReadNumber(value);
}

// What this host cannot use is off.
static void SettleForHost(SDK_DRIVERC& driver) {
    const KorHostInfo host; // as it is known by now
    if (!driver.m_bBatchPartitionPatch && driver.TagBatchPartition != 0) driver.PatchcodeEnable = 0;
    if (!host.bMultiStreamApp) {
        driver.WindowCountFront = 1;
        driver.WindowCountBack = 1;
    }
    if (driver.IsTwainHost() && !host.bBatchSepApp) // all three: one alone reads as set and does nothing
        for (LongTag* tag : {&driver.TagBatchPartition, &driver.PatchcodeEnable, &driver.DetectJobSep}) *tag = 0;
}

void SettleLoaded(SDK_DRIVERC& driver) {
    driver.StoreFrontWindowBrightness();
    driver.SendSettingsToPanel(TagId::All);
    driver.PanelMode.ApplyPanelSetting();
    driver.XResolution.UpdateAxisLengths();
    driver.YResolution.UpdateAxisLengths();
    for (LongTag* tag : {&driver.TwainScanModeEx, &driver.DocumentPlace}) *tag = int(*tag);
    SettleForHost(driver);
}
