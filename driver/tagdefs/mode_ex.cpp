#include "driver/tagdefs/mode_ex.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"

// A mode: samples and bits in the upper byte, then the filters, and in the lower half the pattern of a bi-level image
enum Filter : int { TextEnhanced = 0x10000, Asc = 0x20000, SmoothColour = 0x40000, SmoothGrey = 0x80000 };
static constexpr int BiLevel = 0x11000000, Grey = 0x18000000, Colour = 0x38000000;
static constexpr int KindMask = 0xFF000000, PatternMask = 0xFFFF;

static int Samples(int mode) { return mode >> 28 & 0xF; }
static int Bits(int mode) { return mode >> 24 & 0xF; }

// Only the filters that the model has count.
static bool Has(Driver& d, int mode, Filter filter) {
    const CapabilityRange& range = filter == TextEnhanced ? d.m_TextEnhancedRange
                                   : filter == Asc        ? d.m_FilterAscBrightnessRange
                                   : filter == SmoothGrey ? d.m_SmoothingGrayRange
                                                          : d.m_SmoothingColorRange;
    return (mode & filter) && range.supported;
}

Choice ReadyModes(Driver& d) {
    const int limit = d.ModeLimit;
    const bool biLevelOnly = d.GetDialogLimits().Asks(DialogFlag::BiLevelOnly); // also by a modeless one
    const bool grey = d.ModelHas(ModelParameter::Images, ImageKind::Grey) && !biLevelOnly && !(limit & 0x80);
    const bool colour = d.ModelHas(ModelParameter::Images, ImageKind::Colour) && !biLevelOnly && !(limit & 0x800000);
    const bool biLevel = (d.ModelHas(ModelParameter::Images, ImageKind::BiLevel) && !(limit & 1)) || (!grey && !colour);
    const bool smooth = d.FilterEnhancedColorInternal.IsEnabled();
    const bool text = d.ModelHas(ModelParameter::Brightness) && d.ModelHas(ModelParameter::AutomaticBrightness);

    ChoiceValues modes;
    const auto offer = [&](int mode, bool possible) {
        if (possible) modes.push_back(mode);
    };
    for (size_t pattern = 0; pattern < d.m_pHalftones.size(); ++pattern) offer(BiLevel + pattern, biLevel);
    offer(BiLevel | TextEnhanced, biLevel && text && d.m_TextEnhancedRange.supported);
    offer(Grey, grey);
    offer(Grey | SmoothGrey, grey && smooth && d.m_SmoothingGrayRange.supported);
    offer(Colour, colour);
    offer(Colour | SmoothColour, colour && smooth && d.m_SmoothingColorRange.supported);
    return List(modes);
}

static std::string KindText(Driver& d, int mode) {
    const Choice kinds = d.Mode.GetChoice();
    for (int i = 0; i < kinds.GetCount(); ++i)
        if (kinds.GetLong(i) == (Samples(mode) << 8 | Bits(mode))) return d.Mode.GetChoiceAscii(i);
    return d.Mode.GetChoiceAscii(0);
}
std::string ReadyModeText(Driver& d, int mode) {
    const int pattern = mode & PatternMask;
    if ((mode & KindMask) == BiLevel) {
        if (Has(d, mode, TextEnhanced))
            return Translate(&d, d.m_lTextEnhancedMode == 1 ? "Advanced Text Enhancement" : "Text Enhanced");
        if (Has(d, mode, Asc)) return Translate(&d, "ASC");
        if (pattern > 0)
            return Translate(&d, d.CreateModelTable().GetText(ModelParameter::HalftoneNames + pattern, ""));
    } else if (d.FilterEnhancedColorInternal.IsEnabled()) {
        if (Has(d, mode, SmoothColour)) return Translate(&d, "24-bit Smoothing Color");
        if (Has(d, mode, SmoothGrey)) return Translate(&d, "256-level Smoothing Gray");
    }
    return KindText(d, mode);
}

static int FilterInForce(Driver& d, int index) {
    if (d.IsImageKind(ImageKind::BiLevel)) {
        if (d.m_TextEnhancedRange.supported && d.FilterTextEnhanced != 0) return TextEnhanced;
        return d.FilterAsc != 0 ? int{Asc} : DitherPattern(d);
    }
    if (!d.FilterEnhancedColorInternal.IsEnabled() || d.FilterEnhancedColorInternal.GetLong(index) == 0) return 0;
    if (d.IsImageKind(ImageKind::Grey)) return d.m_SmoothingGrayRange.supported ? SmoothGrey : 0;
    return d.IsImageKind(ImageKind::Colour) && d.m_SmoothingColorRange.supported ? SmoothColour : 0;
}
int ReadReadyMode(LongTag& tag, int index) {
    Driver& d = tag.driver;
    if (Busy::Is(tag)) return tag.Stored(index); // its parts are still being set
    return d.SamplesPerPixel << 28 | d.BitsPerSample << 24 | FilterInForce(d, index);
}

static void SetParts(Driver& d, int index, int mode) {
    const int kind = mode & KindMask, pattern = mode & PatternMask;
    bool smooth = false;
    if (kind == BiLevel || kind == Grey || kind == Colour) {
        d.SamplesPerPixel.SetLong(index, Samples(mode));
        d.BitsPerSample.SetLong(index, Bits(mode));
    }
    if (kind == BiLevel) {
        const bool text = Has(d, mode, TextEnhanced);
        if (!text) d.Dither.SetAscii(d.Dither.GetChoice().GetAscii(pattern));
        d.FilterTextEnhanced.SetLong(index, text);
        d.FilterAsc.SetLong(index, Has(d, mode, Asc));
    } else if (d.FilterEnhancedColorInternal.IsEnabled()) {
        smooth = (kind == Colour && Has(d, mode, SmoothColour)) || (kind == Grey && Has(d, mode, SmoothGrey));
    }
    d.FilterEnhancedColorInternal.SetLong(index, smooth);
}
void SetReadyMode(LongTag& tag, int index, const int& mode) {
    Driver& d = tag.driver;
    if (Busy::Is(tag)) return;
    const size_t pattern = mode & PatternMask;
    if ((mode & KindMask) == BiLevel && pattern != 0 && pattern >= d.m_pHalftones.size())
        ThrowError(PixError::Parameter);
    {
        Busy setter(tag);
        const ScopedValue none(d.m_lPanelUpdateEnabled, 0); // the panel hears of the parts once, when all are set
        tag.Store(index, mode);
        SetParts(d, index, mode);
    }
    for (int item : {TagId::Brightness, TagId::Contrast}) d.SendSettingsToPanel(item);
}
