#include "driver/tagdefs/tag_rules.h"
#include "driver/log/driver_log.h"
#include "driver/scsi/panel_items.h"
#include "driver/sdk_driver.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"
#include "sdklib/text_helpers.h"

std::string LengthAsText(Driver& driver, const Rational& inches, RationalTag& resolution) {
    const int unit = driver.Units;
    if (unit == 0) return std::to_string((inches * resolution).IntegerPart());
    std::string text = FormatMeasurement(inches, unit);
    ToLocaleDecimal(text);
    return text;
}
Rational LengthFromText(Driver& driver, const std::string& text, RationalTag& resolution) {
    std::string number = text;
    FromLocaleDecimal(number);
    return ParseMeasurement(number, driver.Units, resolution);
}

Row<int> SavedSwitch(const char* name, int id, std::optional<Cell<bool>> enabled, int twain) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = enabled,
            .panel = Panel::OffUnlessIdle,
            .choice = OnOff(),
            .notify = true,
            .twain = twain};
}

bool HasFlatbedAndFeeder(Driver& driver) {
    return driver.m_dwFeatures & ModelFeature::Flatbed && driver.m_dwFeatures & ModelFeature::Feeder;
}
bool SidesScanDifferently(Driver& driver) { return driver.IsScanThread() && !driver.m_bSidesShareSettings; }
int BrightnessLevel(Driver& driver, int value) {
    if (value < -2 || value > 0) return value;
    return driver.GetModelLong(ModelParameter::BrightnessLevels + value + 2, 0);
}
std::string LevelText(Driver& driver, int value, int isAuto) {
    return value == isAuto ? Translate(&driver, "Auto") : ToText(value);
}
std::string ShowBrightness(LongTag& tag, int index) {
    const bool byHand = tag.driver.BrightnessManual.IsEnabled();
    return LevelText(tag.driver, byHand ? tag.GetLong(index) : BrightnessIsAuto, BrightnessIsAuto);
}
int MiddleContrast(Driver& driver) { return (driver.m_lContrastMax + 1) / 2; }
Rational NumberFromText(const std::string& text) {
    std::string number = text;
    FromLocaleDecimal(number);
    return ParseMeasurement(number, 1, 1);
}

void SendBrightnessToPanel(Driver& driver) {
    const CapabilityRange &levels = driver.m_BrightnessRange, &atPanel = driver.m_PanelBrightnessRange;
    if (!driver.m_PanelExposureRange.supported && !atPanel.supported) return;
    const bool automatic = driver.BrightnessAuto == 1;
    try {
        if (driver.m_PanelExposureRange.supported) {
            driver.SendPanelSetting(AEItem, automatic);
            if (automatic) driver.SendPanelSetting(AEIntensityItem, driver.AEAdjustment & 0xFF);
        }
        if (automatic || !atPanel.supported) return;
        const int steps = driver.BrightnessManual - levels.minimum, count = levels.maximum - levels.minimum + 1;
        driver.SendPanelSetting(BrightnessItem, steps * atPanel.maximum / count + 1);
    } catch (int code) {
        WriteDriverLogF("The panel did not take the brightness: %d", code);
    }
}
void SendSeparationKeyToScanner(Driver& driver) {
    const int on = driver.NotSeparateButton;
    const CCritSecLock lock(driver.m_csPanelValue);
    try {
        driver.ExchangePanelField(&OperationPanelRecord::MFKey, on);
        driver.SetScanModeFlags(on, false);
    } catch (int code) {
        WriteDriverLogF("The scanner did not take NotSeparateButton: %d", code);
    }
}

void SendCounterStarts(Driver& driver) {
    if (const int code = driver.SetEndorserCounters(driver.EndorserIncStart, driver.EndorserIncStart2))
        ThrowError(code);
}
void KeepCountersInStep(Driver& driver, const std::function<void()>& change) {
    if (!driver.m_bDriverStarted) return change();
    const auto starts = [&] { return std::pair(driver.EndorserIncStart.Stored(), driver.EndorserIncStart2.Stored()); };
    const auto before = starts();
    change();
    if (starts() != before) SendCounterStarts(driver);
}

void FollowInDetectJobSep(Driver& driver, int index, bool separates) {
    if (Busy::Is(driver.DetectJobSep)) return;
    if (!separates)
        driver.DetectJobSep.SetLong(index, 0);
    else if (driver.DetectJobSep.GetLong(index) == 0)
        driver.DetectJobSep.SetLong(index, 2);
}
