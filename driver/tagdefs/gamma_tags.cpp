// Gamma: each colour of each side has a table of levels and a factor, and a mode that says which of them counts.
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"
#include "sdklib/text_helpers.h"
#include <algorithm>
#include <cctype>
#include <cmath>
#include <numeric>

static constexpr int Grey = 1, Red = 2, Green = 3, Blue = 4, Back = GammaChannel::Back;

static constexpr GammaChannel channels[] = {
    {Grey, &GammaTags::GammaGrayFront, &GammaTags::GammaGrayLength, &GammaTags::GammaModeGrayFront,
     &GammaTags::GammaFactorGrayFront},
    {Red, &GammaTags::GammaRedFront, &GammaTags::GammaRedLength, &GammaTags::GammaModeRedFront,
     &GammaTags::GammaFactorRedFront},
    {Green, &GammaTags::GammaGreenFront, &GammaTags::GammaGreenLength, &GammaTags::GammaModeGreenFront,
     &GammaTags::GammaFactorGreenFront},
    {Blue, &GammaTags::GammaBlueFront, &GammaTags::GammaBlueLength, &GammaTags::GammaModeBlueFront,
     &GammaTags::GammaFactorBlueFront},
    {Back | Grey, &GammaTags::GammaGrayBack, &GammaTags::GammaGrayLength, &GammaTags::GammaModeGrayBack,
     &GammaTags::GammaFactorGrayBack},
    {Back | Red, &GammaTags::GammaRedBack, &GammaTags::GammaRedLength, &GammaTags::GammaModeRedBack,
     &GammaTags::GammaFactorRedBack},
    {Back | Green, &GammaTags::GammaGreenBack, &GammaTags::GammaGreenLength, &GammaTags::GammaModeGreenBack,
     &GammaTags::GammaFactorGreenBack},
    {Back | Blue, &GammaTags::GammaBlueBack, &GammaTags::GammaBlueLength, &GammaTags::GammaModeBlueBack,
     &GammaTags::GammaFactorBlueBack},
};
std::span<const GammaChannel> GammaChannel::All() { return channels; }
const GammaChannel* GammaChannel::Find(int code) {
    const auto found = std::ranges::find(channels, code, &GammaChannel::code);
    return found == std::end(channels) ? nullptr : found;
}

// ---- The channel that is shown
static bool HasColour(Driver& d) { return d.ModelHas(ModelParameter::Images, ImageKind::Colour); }
static bool HasBack(Driver& d) { return (d.m_dwFeatures & ModelFeature::BothSides) != 0; }

static Choice Channels(Driver& d) {
    const bool grey = d.ModelHas(ModelParameter::Images, ImageKind::Grey), colour = HasColour(d), back = HasBack(d);
    ChoiceValues codes;
    for (const GammaChannel& channel : channels) {
        const bool isGrey = (channel.code & ~Back) == Grey;
        if ((isGrey ? grey : colour) && (back || !(channel.code & Back))) codes.push_back(channel.code);
    }
    return List(codes);
}
static std::string ChannelText(Driver& d, int code) {
    static constexpr const char* colours[] = {"Black and White", "Gray", "Red", "Green", "Blue"};
    const std::string side = Translate(&d, code & Back ? "Back" : "Front");
    if (!HasColour(d)) return side;
    const unsigned colour = code & ~Back;
    const std::string name = Translate(&d, colour < std::size(colours) ? colours[colour] : "unknown");
    return HasBack(d) ? side + " - " + name : name;
}
// While gamma is off, the channel selected last still shows.
static int LastChannel(Driver& d) {
    const Choice offered = Channels(d);
    const int code = d.GammaColor.Stored(0);
    return std::ranges::count(offered.values, Rational(code)) > 0 ? code : offered.defaultValue.IntegerPart();
}

// ---- The channels' tables, modes and factors
static Rational ReadFactor(RationalTag& tag, int index) { // a settings file may hold any number
    return std::clamp(tag.Stored(index), GammaFactorC::Minimum, GammaFactorC::Maximum);
}
template <int code> static int ReadLevel(LongTag& tag, int index) {
    Driver& d = tag.driver;
    const GammaChannel& channel = *GammaChannel::Find(code);
    const int level = std::clamp(tag.Stored(index), 0, 255);
    if (d.*channel.mode != FromFactor) return level;
    const Rational factor = d.*channel.factor;
    return static_cast<int>(256 * std::pow(index / 256.0, 1 / (double(factor.num) / factor.den)));
}
static void SetLevel(LongTag& tag, int index, const int& level) {
    if (index < 0 || index >= tag.GetLength()) return;
    tag.Store(index, std::clamp(level, 0, 255));
    tag.driver.UserPreference.OnSettingChanged();
}
static void SetIdentity(LongTag& tag) {
    std::vector<int> levels(GammaLevels);
    std::iota(levels.begin(), levels.end(), 0);
    tag.Store(std::move(levels));
    tag.driver.UserPreference.OnSettingChanged();
}
template <int code> static Row<int> Table(const char* name, int id) {
    return {.name = name,
            .id = id,
            .saved = true,
            .indexed = false,
            .choice = Any(0).WithLength(GammaLevels),
            .read = ReadLevel<code>,
            .write = SetLevel,
            .setDefault = SetIdentity};
}
static Row<int> Length(const char* name, int id) {
    return {.name = name, .id = id, .saved = true, .choice = Single(GammaLevels)};
}
static Row<int> ChannelMode(const char* name) {
    return {.name = name,
            .saved = true,
            .enabled = IsOn<&Driver::Gamma>,
            .choice = OnOff(FromFactor),
            .disabled = -1,
            .after = RefreshGammaCurves};
}
static Row<Rational> ChannelFactor(const char* name) {
    return {.name = name,
            .saved = true,
            .choice = Any(1),
            .read = ReadFactor,
            .write =
                [](RationalTag& tag, int index, const Rational& factor) {
                    tag.Store(index, std::clamp(factor, GammaFactorC::Minimum, GammaFactorC::Maximum));
                },
            .changed = RefreshGammaCurves};
}

// ---- Mode and factor of the channel that is shown
static int ReadMode(LongTag& tag, int index) {
    const GammaChannel* const channel = tag.driver.GammaColor.GetChannel();
    return channel ? (tag.driver.*channel->mode).GetLong(index) : FromTable;
}
static void SetMode(LongTag& tag, int index, const int& mode) {
    if (const GammaChannel* const channel = tag.driver.GammaColor.GetChannel())
        (tag.driver.*channel->mode).SetLong(index, mode);
}
static Rational ReadShownFactor(RationalTag& tag, int index) {
    const GammaChannel* const channel = tag.driver.GammaColor.GetChannel();
    return channel ? (tag.driver.*channel->factor).GetRational(index) : 1;
}
static void SetShownFactor(RationalTag& tag, int index, const Rational& factor) {
    if (const GammaChannel* const channel = tag.driver.GammaColor.GetChannel())
        (tag.driver.*channel->factor).SetRational(index, factor);
}
static std::string FactorText(Driver& d, double factor) {
    std::string text = TranslateFormat(&d, "%3.1f", factor);
    ToLocaleDecimal(text);
    return text;
}
static std::string ShowFactor(RationalTag& tag, int index) {
    const Rational factor = tag.GetRational(index);
    return tag.IsEnabled() ? FactorText(tag.driver, double(factor.num) / factor.den) : "";
}
static void EnterFactor(RationalTag& tag, const std::string& text) {
    std::string number = text;
    FromLocaleDecimal(number);
    if (std::isdigit(static_cast<unsigned char>(number[0])) || number[0] == '.')
        tag.driver.GammaFactor.SetRounded(NumberFromText(number.substr(0, number.find_first_not_of("0123456789."))));
}
void GammaFactorC::SetRounded(const Rational& factor) {
    SetRational(0, {(std::clamp(factor, Minimum, Maximum) * 10 + Rational(1, 2)).IntegerPart(), 10});
}
Rational GammaFactorC::SetFromCurvePoint(int x, int y) {
    if (x > 0 && y > 0 && y < 256) {
        const float factor = static_cast<float>(std::log(x / 256.0) / std::log(y / 256.0));
        SetRational(0, {static_cast<int>(std::lround(factor * 10)), 10});
        driver.UpdateControls(true);
    }
    return GetRational(0);
}

// clang-format off
GammaTags::GammaTags(Driver& driver) :
    GammaColor(driver, {
        .name    = "GammaColor",
        .enabled = IsOn<&Driver::Gamma>,
        .choice  = Channels, .disabled = LastChannel,
        .text    = ChannelText,
        .after   = RefreshGammaCurves }),

    GammaGrayFront(driver, Table<Grey>("GammaGrayFront", 1387)),
    GammaGrayBack(driver, Table<Back | Grey>("GammaGrayBack", 1801)),
    GammaGrayLength(driver, Length("GammaGrayLength", 1371)),
    GammaRedFront(driver, Table<Red>("GammaRedFront", 1384)),
    GammaGreenFront(driver, Table<Green>("GammaGreenFront", 1385)),
    GammaBlueFront(driver, Table<Blue>("GammaBlueFront", 1386)),
    GammaRedBack(driver, Table<Back | Red>("GammaRedBack", 1798)),
    GammaGreenBack(driver, Table<Back | Green>("GammaGreenBack", 1799)),
    GammaBlueBack(driver, Table<Back | Blue>("GammaBlueBack", 1800)),
    GammaRedLength(driver, Length("GammaRedLength", 1368)),
    GammaGreenLength(driver, Length("GammaGreenLength", 1369)),
    GammaBlueLength(driver, Length("GammaBlueLength", 1370)),

    GammaMode(driver, {
        .name    = "GammaMode",
        .enabled = IsOn<&Driver::Gamma>,
        .choice  = OnOff(FromFactor), .disabled = -1,
        .read    = ReadMode, .write = SetMode,
        .notify  = true }),

    GammaModeGrayFront(driver, ChannelMode("GammaModeGrayFront")),
    GammaModeGrayBack(driver, ChannelMode("GammaModeGrayBack")),
    GammaModeRedFront(driver, ChannelMode("GammaModeRedFront")),
    GammaModeGreenFront(driver, ChannelMode("GammaModeGreenFront")),
    GammaModeBlueFront(driver, ChannelMode("GammaModeBlueFront")),
    GammaModeRedBack(driver, ChannelMode("GammaModeRedBack")),
    GammaModeGreenBack(driver, ChannelMode("GammaModeGreenBack")),
    GammaModeBlueBack(driver, ChannelMode("GammaModeBlueBack")),

    GammaFactor(driver, {
        .name    = "GammaFactor",
        .enabled = [](Driver& d) { return d.Gamma != 0 && d.GammaMode == FromFactor; },
        .choice  = Any(1), .disabled = 1,
        .shown   = ShowFactor, .entered = EnterFactor,
        .read    = ReadShownFactor, .write = SetShownFactor,
        .notify  = true }),

    GammaFactorLong(driver, {
        .name    = "GammaFactorLong",
        .enabled = EnabledAs<&Driver::GammaFactor>,
        .choice  = Range(2, 50, 1, 10), .disabled = 10,
        .text    = [](Driver& d, int tenths) { return FactorText(d, tenths / 10.0); },
        .read    = [](LongTag& tag, int index) {
            return (tag.driver.GammaFactor.GetRational(index) * 10).IntegerPart(); },
        .write   = [](LongTag& tag, int index, const int& tenths) {
            tag.driver.GammaFactor.SetRational(index, {tenths, 10}); } }),

    GammaFactorGrayFront(driver, ChannelFactor("GammaFactorGrayFront")),
    GammaFactorGrayBack(driver, ChannelFactor("GammaFactorGrayBack")),
    GammaFactorRedFront(driver, ChannelFactor("GammaFactorRedFront")),
    GammaFactorGreenFront(driver, ChannelFactor("GammaFactorGreenFront")),
    GammaFactorBlueFront(driver, ChannelFactor("GammaFactorBlueFront")),
    GammaFactorRedBack(driver, ChannelFactor("GammaFactorRedBack")),
    GammaFactorGreenBack(driver, ChannelFactor("GammaFactorGreenBack")),
    GammaFactorBlueBack(driver, ChannelFactor("GammaFactorBlueBack")),

    Gamma(driver, {
        .name    = "Gamma", .id = 1295, .saved = true,
        .choice  = OnOff(), .texts = {{0, "Standard"}, {1, "Custom"}},
        .notify  = true, .notifyOnly = TagChange::Set, .panelItems = {TagId::Brightness, TagId::Contrast},
        .after   = RefreshGammaCurves }),

    GammaOpenDialogEnabled(driver, {
        .name    = "GammaOpenDialogEnabled",
        .enabled = [](Driver& d) { return d.Gamma != 0 && d.GammaMode == FromTable; },
        .choice  = OnOff() })
{}
// clang-format on
