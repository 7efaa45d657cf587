// The settings on the panel: which control shows which, and what the operator's change of a control sets
#include "driver/log/driver_log.h"
#include "driver/panel/panel_library.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>
#include <cstring>

namespace {

// ---- What the controls show ----

template <auto setting> SDKTagBaseC& Tag(Driver& d) { return d.*setting; }

// A model shows the brightness that is in force, or that of the front, or the one of the selected window.
SDKTagBaseC& BrightnessLevelTag(Driver& d) {
    if (d.m_bPanelBrightness) return d.BrightnessEx;
    return d.m_bPanelBrightnessPerSide ? d.BrightnessManualFront : d.BrightnessManual;
}
SDKTagBaseC& BrightnessTag(Driver& d) {
    if (d.m_bPanelBrightness) return d.BrightnessEx;
    return d.m_bPanelBrightnessPerSide ? d.BrightnessFront : d.Brightness;
}
SDKTagBaseC& BrightnessSwitchTag(Driver& d) {
    return d.m_bPanelBrightnessPerSide ? d.BrightnessAutoFront : d.BrightnessAuto;
}

// ---- What they set ----

void SetBrightness(Driver& d, const PanelControlInfo& change) {
    if (!d.m_bPanelBrightness) {
        for (LongTag* tag : {&d.BrightnessManual, &d.BrightnessManualFront, &d.BrightnessManualBack})
            d.WriteAllWindows(*tag, 0, change.value);
        return;
    }
    const int before = d.BrightnessManualFront;
    d.BrightnessEx = change.value;
    // That is only what the user sees; a scan reads the brightness of its window.
    if (!d.m_bInPanelPrescan && d.BrightnessManualFront != before) d.SpreadBrightnessToWindows();
}
void SetContrast(Driver& d, const PanelControlInfo& change) { d.WriteAllWindows(d.ContrastManual, 0, change.value); }
template <auto setting, bool isOn> void Switch(Driver& d, const PanelControlInfo& change) {
    d.*setting = (change.value != 0) == isOn;
}
template <auto setting> void SetNumber(Driver& d, const PanelControlInfo& change) { d.*setting = change.value; }
// The list holds the names in the user's language.
void SetPageSize(Driver& d, const PanelControlInfo& change) {
    if (!change.text) ThrowError(PixError::Parameter);
    d.PageSizeEx.SetValueAscii(change.text);
}

enum class Form { Level, List, CheckedWhenOff, CheckedWhenOn };

struct Control {
    PanelControl id;
    const char* label;
    Form form;
    int tagId; // a change of this setting refreshes it
    SDKTagBaseC& (*shown)(Driver&);
    void (*apply)(Driver&, const PanelControlInfo&);
    SDKTagBaseC& (*needs)(Driver&) = nullptr; // it is off while this setting is
};

// clang-format off
constexpr Control Controls[] = {
    {PanelControl::BrightnessSlider, "Brightness",    Form::Level,          TagId::Brightness,  BrightnessLevelTag,
        SetBrightness},
    {PanelControl::BrightnessNumber, "Brightness",    Form::Level,          TagId::Brightness,  BrightnessTag,
        SetBrightness, BrightnessLevelTag},
    {PanelControl::BrightnessManual, "Manual",        Form::CheckedWhenOff, TagId::Brightness,  BrightnessSwitchTag,
        Switch<&Driver::BrightnessAuto, false>},
    {PanelControl::BrightnessAuto,   "Automatic",     Form::CheckedWhenOn,  TagId::Brightness,  BrightnessSwitchTag,
        Switch<&Driver::BrightnessAuto, true>},
    {PanelControl::ContrastSlider,   "Contrast",      Form::Level,          TagId::Contrast,    Tag<&Driver::ContrastManual>,
        SetContrast},
    {PanelControl::ContrastNumber,   "Contrast",      Form::Level,          TagId::Contrast,    Tag<&Driver::Contrast>,
        SetContrast, Tag<&Driver::ContrastManual>},
    {PanelControl::ContrastManual,   "Manual",        Form::CheckedWhenOff, TagId::Contrast,    Tag<&Driver::ContrastAuto>,
        Switch<&Driver::ContrastAuto, false>},
    {PanelControl::ContrastAuto,     "Automatic",     Form::CheckedWhenOn,  TagId::Contrast,    Tag<&Driver::ContrastAuto>,
        Switch<&Driver::ContrastAuto, true>},
    {PanelControl::ScanSide,         "Paper source",  Form::List,           TagId::ScanSide,    Tag<&Driver::ScanSide>,
        SetNumber<&Driver::ScanSide>},
    {PanelControl::PageSize,         "Page Size",     Form::List,           TagId::PageSize,    Tag<&Driver::PageSizeEx>,
        SetPageSize},
    {PanelControl::Resolution,       "Dots per inch", Form::List,           TagId::XResolution, Tag<&Driver::XResolution>,
        SetNumber<&Driver::XResolution>},
    {PanelControl::Prescan,          "Prescan",       Form::CheckedWhenOn,  TagId::PreScan,     Tag<&Driver::TagPreScan>,
        Switch<&Driver::TagPreScan, true>}};
// clang-format on

// ---- A control's record ----

class ControlUpdate {
public:
    ControlUpdate(Driver& driver, const Control& control, unsigned fields);
    void SendControl(const PanelLibrary& library);

private:
    void DescribeLevel();
    void DescribeHiddenLevel();
    void DescribeList();
    void ListChoices();

    Driver& m_Driver;
    SDKTagBaseC& m_Tag;
    PanelControlInfo m_Info;
    const std::string m_szLabel;
    std::optional<std::string> m_szText;
    PanelRangeInfo m_Range;
    std::vector<BYTE> m_Choices;
};

ControlUpdate::ControlUpdate(Driver& driver, const Control& control, unsigned fields)
    : m_Driver(driver), m_Tag(control.shown(driver)), m_Info{.control = control.id, .fields = fields},
      m_szLabel(Translate(&driver, control.label)) {
    m_Info.isEnabled = m_Tag.IsEnabledInPanel() && (!control.needs || control.needs(driver).IsEnabled());
    switch (control.form) {
    case Form::Level: DescribeLevel(); break;
    case Form::List: DescribeList(); break;
    default: m_Info.value = m_Tag.GetLong(0) == int{control.form == Form::CheckedWhenOn};
    }
}

void ControlUpdate::SendControl(const PanelLibrary& library) {
    m_Info.label = m_szLabel.c_str();
    m_Info.text = m_szText ? m_szText->c_str() : nullptr;
    library.Notify(PanelNotice::Control, 0, &m_Info);
}

bool HasContrast(Driver& driver) { return driver.ModelHas(ModelParameter::Contrast, driver.GetImageKind()); }

// Brightness and contrast keep values below 1 for "automatic" and for named levels; a slider offers none of them.
void ControlUpdate::DescribeLevel() {
    Driver& d = m_Driver;
    const bool isContrast = &m_Tag == &d.Contrast;
    const bool isFolded = isContrast || &m_Tag == &BrightnessTag(d);
    const Choice choice = m_Tag.GetChoice();
    m_Range.isPresent = (m_Info.fields & PanelField::Range) != 0;
    m_Range.minimum = isFolded ? 1 : choice.GetLong(Choice::First);
    m_Range.maximum = choice.GetLong(Choice::Last);
    m_Info.range = &m_Range;
    if (!isFolded && !m_Tag.IsEnabled()) return DescribeHiddenLevel();

    m_Info.value = isContrast && !HasContrast(d) ? int{ContrastIsAuto} : m_Tag.GetLong(0);
    const bool isAutomatic = isFolded && m_Info.value == (isContrast ? ContrastIsAuto : BrightnessIsAuto);
    m_szText = isAutomatic ? Translate(&d, "Auto") : m_Tag.GetValueAscii(0);
    if (isAutomatic) m_Info.isEnabled = false;
}

// A slider that is off stays where the user left it.
void ControlUpdate::DescribeHiddenLevel() {
    m_Range.minimum = 1;
    m_Range.maximum = &m_Tag == &m_Driver.ContrastManual ? m_Driver.m_lContrastMax : m_Driver.m_lBrightnessMax;
    m_Info.value = static_cast<LongTag&>(m_Tag).Read(0);
}

void ControlUpdate::DescribeList() {
    if (m_Info.fields & PanelField::Range) ListChoices();
    switch (m_Tag.GetType()) {
    case TagType::Ascii: m_szText = m_Tag.GetValueAscii(0); break;
    case TagType::Rational: m_Info.value = m_Tag.GetRational(0).IntegerPart(); break;
    default: m_Info.value = m_Tag.GetLong(0);
    }
}

void ControlUpdate::ListChoices() {
    const Choice choice = m_Tag.GetChoice();
    const PanelChoiceList list{.count = choice.GetCount()};
    m_Choices.resize(sizeof list + list.count * sizeof(PanelChoice));
    std::memcpy(m_Choices.data(), &list, sizeof list);
    for (int entry = 0; entry < list.count; ++entry) {
        PanelChoice line{.text = "", .value = m_Tag.GetType() == TagType::Ascii ? entry : choice.GetLong(entry)};
        CopyStringTruncated(line.text, m_Tag.GetChoiceAscii(entry).c_str(), sizeof line.text);
        std::memcpy(&m_Choices[sizeof list + entry * sizeof line], &line, sizeof line);
    }
    m_Info.range = m_Choices.data();
}

// Whatever comes of a change, the next page looks for it.
class ReceivedChange {
public:
    explicit ReceivedChange(Driver& driver) : m_Driver(driver) { WriteDriverLog("_ReceiveSettings start"); }
    ReceivedChange(const ReceivedChange&) = delete;
    ~ReceivedChange() {
        m_Driver.m_bPanelSettingsPending = true;
        WriteDriverLog("_ReceiveSettings end");
    }

private:
    Driver& m_Driver;
};
} // namespace

int KorPanelC::_SendSettings(int tagId, unsigned fields) {
    if (m_bReceiving) return PixError::DriverBusy; // it would overwrite changes that are still to be read
    if (!IsScannerOpen(m_Driver)) return PixError::NotStarted;
    if (!GetWindowHandle()) return 0;
    const LocaleContextGuard context(&m_Driver);
    for (const Control& control : Controls)
        if (tagId == TagId::All || tagId == control.tagId)
            ControlUpdate(m_Driver, control, fields).SendControl(*m_pLibrary);
    return 0;
}

// A setter tells the panel its new value, and the panel may report that as a change: such an echo is dropped.
int KorPanelC::_ReceiveSettings(const PanelControlInfo* change) {
    if (!change || change->size < sizeof *change) return PixError::Parameter;
    if (!GetWindowHandle()) return 0;
    if (!IsScannerOpen(m_Driver)) return PixError::NotStarted;
    if (!TakesPanelChanges(m_Driver)) return 0;

    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    if (m_bApplying) return 0;
    const ScopedValue applying(m_bApplying, true);
    const ReceivedChange received(m_Driver);
    const auto* const control = std::ranges::find(Controls, change->control, &Control::id);
    if (control == std::end(Controls)) return PixError::Parameter;
    const Selected allWindows(m_Driver.Window, 0);
    const ChangesOf operators(m_Driver, m_nSincePicture);
    control->apply(m_Driver, *change);
    return 0;
}

// A value that its setting refuses costs neither the other changes nor the scan.
int KorPanelC::ReceiveAll() {
    if (!IsWindow(GetWindowHandle()) || m_Driver.m_dwPanelFlags & (PanelFlag::NoChanges | PanelFlag::NoWindow))
        return 0;
    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    const ScopedValue receiving(m_bReceiving, true);
    for (bool isNext = false;; isNext = true) {
        PanelControlInfo change;
        const int answer = m_pLibrary->Notify(PanelNotice::NextChange, isNext, &change);
        if (answer == PanelNoChangeHere) continue;
        if (answer != 0) return answer == PanelNoMoreChanges ? 0 : answer;
        try {
            _ReceiveSettings(&change);
        } catch (int code) {
            WriteDriverLogF("Control %d of the panel: error %d", static_cast<int>(change.control), code);
        }
    }
}

// Each moment begins a mark of its own. What bore the one before it goes to the moment that lies further back.
void KorPanelC::KeepPicture() {
    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    HandOverChanges(m_Driver, std::exchange(m_nSincePicture, m_Driver.m_Journal.Open()), m_nSinceKept);
}
void KorPanelC::KeepSettings() {
    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    KeepPicture();
    HandOverChanges(m_Driver, std::exchange(m_nSinceKept, m_Driver.m_Journal.Open()), Journal::NoMark);
}
void KorPanelC::TakeBackSincePicture() {
    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    TakeBackChanges(m_Driver, std::exchange(m_nSincePicture, m_Driver.m_Journal.Open()));
}
void KorPanelC::TakeBackSettings() {
    const CCritSecLock lock(m_Driver.m_csPanelSettings);
    KeepPicture();
    TakeBackChanges(m_Driver, std::exchange(m_nSinceKept, m_Driver.m_Journal.Open()));
}
