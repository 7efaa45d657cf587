// The form of the image data
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"

int DitherPattern(Driver& driver) { return driver.Dither.GetChoice().FindAscii(driver.Dither.GetAscii()).value - 1; }

enum : int { WhiteIsZero, BlackIsZero, Rgb, Palette }; // PhotoMetric
enum : int { OptimizedPalette = 2, FixedPalette = 3 }; // ColorReductMethod

// A mode holds the whole form in one number: samples, bits, and for a palette how a colour scan is reduced to it.
struct Form {
    int samples, bits, reduction = 0, scannedBits = 0;
};
static constexpr int ModeOf(const Form& form) {
    return form.scannedBits << 24 | form.reduction << 16 | form.samples << 8 | form.bits;
}
static constexpr Form FormOf(int mode) { return {mode >> 8 & 0xFF, mode & 0xFF, mode >> 16 & 0xFF, mode >> 24 & 0xFF}; }

// What the host has chosen. The scanning code gets other values for a palette, and no choice may depend on those.
static int Samples(Driver& driver) { return driver.SamplesPerPixel.GetChecked(0); }
static int Bits(Driver& driver) { return driver.BitsPerSample.GetChecked(0); }
static bool HasPalettes(Driver& driver) { return driver.m_dwColorReduction & 1; }
static bool IsPalette(Driver& driver) {
    if (!HasPalettes(driver) || driver.PhotoMetric.Stored(0) != Palette) return false;
    const int bits = Bits(driver);
    return Samples(driver) == 1 && (bits == 4 || bits == 8);
}

// The host may withhold modes by their bits: grey 0 to 15, colour 16 to 27, palettes 28 to 31.
enum : unsigned { GreyModes = 0x0000FFFF, ColourModes = 0x0FFF0000, PaletteModes = 0xF0000000 };
static bool IsLimited(Driver& driver) { return driver.m_dwImageTypeMask & driver.ModeLimit; }
static unsigned AllowedModes(Driver& driver) { return driver.m_dwImageTypeMask & ~driver.ModeLimit; }
static int ModeBit(const Form& form) {
    if (form.reduction == OptimizedPalette) return 31;
    if (form.reduction == FixedPalette) return form.bits == 4 ? 29 : 30;
    return static_cast<int>(form.bits + (form.samples == 3 ? 15 : -1));
}

static Choice Modes(Driver& driver) {
    const std::vector<int>& modes = driver.m_aPixelTypes;
    if (driver.TestDialogFlag1()) return List(std::span(modes).first(1));
    if (driver.TestDialogFlag10()) return List(driver.m_aStdPixelTypes);
    if (driver.TestModeLimitOrDialogFlag40()) return List(modes);
    if (!IsLimited(driver)) return List(std::span(modes).first(modes.size() - driver.m_nExtraPixelTypes));
    ChoiceValues allowed;
    for (int mode : modes)
        if (AllowedModes(driver) >> ModeBit(FormOf(mode)) & 1) allowed.push_back(mode);
    return allowed.empty() ? Single(ModeOf({1, 1})) : List(allowed);
}
static std::string ModeText(Driver& driver, int mode) {
    const auto [samples, bits, reduction, scannedBits] = FormOf(mode);
    if (reduction == OptimizedPalette) return TranslateFormat(&driver, "%d-Color Optimized Palette", 1 << bits);
    if (reduction == FixedPalette) return TranslateFormat(&driver, "%d-Bit Color -> %d-Bit Palette", scannedBits, bits);
    if (samples == 3) return TranslateFormat(&driver, "%d-bit Color", 3 * bits);
    return bits == 1 ? Translate(&driver, "Black and White") : TranslateFormat(&driver, "%d-level Gray", 1 << bits);
}
static int ReadMode(LongTag& tag, int index) {
    Driver& driver = tag.driver;
    Form form{driver.SamplesPerPixel.GetLong(index), driver.BitsPerSample.GetLong(index)};
    if (IsPalette(driver)) {
        const bool optimized = driver.ColorReductMethod == OptimizedPalette;
        form.reduction = optimized ? OptimizedPalette : FixedPalette;
        form.scannedBits = optimized ? 0 : int(driver.ScanBitsPerPixel);
    }
    return ModeOf(form);
}
static void SetMode(LongTag& tag, int index, const int& mode) {
    Driver& driver = tag.driver;
    const Form form = FormOf(mode);
    driver.SamplesPerPixel.SetLong(index, form.samples);
    driver.BitsPerSample.SetLong(index, form.bits);
    driver.PhotoMetric.SetLong(0, form.samples == 3 ? Rgb : form.reduction ? Palette : WhiteIsZero);
    if (form.samples != 3 && form.reduction) driver.ScanBitsPerPixel.SetLong(0, form.scannedBits);
    driver.ColorReductMethod.SetLong(0, form.reduction);
}

static Choice SampleCounts(Driver& driver) {
    if (driver.TestDialogFlag1() || (driver.TestDialogFlag10() && driver.m_aColorBits.empty())) return Single(1);
    if (!IsLimited(driver)) return List(driver.m_aSamplesPerPixel);
    ChoiceValues allowed;
    if (AllowedModes(driver) & (GreyModes | PaletteModes)) allowed.push_back(1);
    if (AllowedModes(driver) & ColourModes) allowed.push_back(3);
    return allowed.empty() ? Single(1) : List(allowed);
}
static int ScannedSamples(LongTag& tag, int) { return IsPalette(tag.driver) ? 3 : Samples(tag.driver); }

static Choice BitCounts(Driver& driver) {
    if (driver.TestDialogFlag1()) return Single(1);
    const bool colour = Samples(driver) != 1;
    if (driver.TestDialogFlag10()) return List(colour ? driver.m_aStdColorBits : driver.m_aStdGrayBits);
    if (!IsLimited(driver)) return List(colour ? driver.m_aColorBits : driver.m_aGrayBits);
    const unsigned modes = AllowedModes(driver);
    unsigned counts = colour ? (modes & ColourModes) >> 16 : modes & GreyModes;
    if (!colour && modes & 0xC0000000) counts |= 0x80; // palettes of 8 bits
    if (!colour && modes & 0x20000000) counts |= 0x08; // and of 4
    ChoiceValues allowed;
    for (int bits = 1; bits <= 16; ++bits)
        if (counts >> (bits - 1) & 1) allowed.push_back(bits);
    return allowed.empty() ? Single(1) : List(allowed);
}
static int ScannedBits(LongTag& tag, int) {
    if (IsPalette(tag.driver)) return tag.driver.ScanBitsPerPixel / 3;
    const int bits = Bits(tag.driver);
    return bits == 4 && Samples(tag.driver) == 1 && tag.driver.m_bGray4Forced ? 8 : bits;
}

static Choice PhotoMetrics(Driver& driver) {
    const int samples = Samples(driver), bits = Bits(driver), compression = driver.Compression;
    if (samples == 3) return Single(Rgb);
    if (bits == 1) return Single(driver.m_bBilevelJbig && compression == Jbig ? BlackIsZero : WhiteIsZero);
    if (compression == Jbig || (compression == Jpeg && driver.m_bGrayJpeg)) return Single(BlackIsZero);
    const bool reducible = (driver.m_bColor1Bit && bits == 4) || (driver.m_bColorLowBits && bits == 8);
    if (HasPalettes(driver) && reducible && driver.TestModeLimitOrDialogFlag40()) return List({WhiteIsZero, Palette});
    if (!IsLimited(driver) || (bits == 4 && driver.m_bGrayJbig)) return Single(WhiteIsZero);
    ChoiceValues allowed;
    if (AllowedModes(driver) & GreyModes) {
        allowed.push_back(WhiteIsZero);
        if (bits == 8 && driver.m_bGrayJpeg) allowed.push_back(BlackIsZero);
    }
    if (AllowedModes(driver) & PaletteModes) allowed.push_back(Palette);
    return allowed.empty() ? Single(WhiteIsZero) : List(allowed);
}

static Choice ScannedBitCounts(Driver& driver) {
    const int samples = Samples(driver), bits = Bits(driver);
    if (!IsPalette(driver)) return Single(samples * bits);
    if (bits == 4) return Single(3);
    ChoiceValues counts;
    if (driver.m_bColor2Bit) counts.push_back(6);
    for (int colourBits : driver.m_aColorBits)
        if (colourBits == 4) counts.push_back(12);
    return counts.empty() ? Single(bits) : List(counts, counts.back());
}

static Choice Compressions(Driver& driver) {
    ChoiceValues codes;
    for (int code : driver.m_aCompression[driver.GetImageKind()])
        if (code != Jpeg || driver.m_HostAppInfo.lJpeg != 1) codes.push_back(code);
    return List(codes);
}
static int Group3OptionsId(Driver& driver) { return driver.m_bG3OneDim || driver.m_bG3TwoDim ? 292 : 0; }
static Choice Group3Dimensions(Driver& driver) {
    if (driver.m_bG3OneDim && driver.m_bG3TwoDim) return List({0, 1});
    return Single(driver.m_bG3TwoDim);
}

// 5000: each line holds its three colours one after another. The scan queue makes pixels of them for the host.
static int ScannedPlanes(LongTag& tag, int index) {
    const int planes = tag.GetChecked(index);
    return planes == 1 && !tag.driver.m_bChunkyDefault ? 5000 : planes;
}

// All red entries, then all green, then all blue: a cube of 6 x 6 x 6 colours, or the eight colours of one bit each
static int ReadColorMap(LongTag& tag, int index) {
    if (Bits(tag.driver) == 8) {
        const int level = index >= 512 ? (index - 512) % 6 : index >= 256 ? (index - 256) / 6 % 6 : index / 36;
        return level * 255 / 5;
    }
    const int entry = index % 16;
    if (entry >= 8) return 0;
    const bool on = index >= 32 ? entry % 2 : index >= 16 ? entry / 2 % 2 : entry / 4;
    return on ? 65535 : 0;
}

// clang-format off
FormatTags::FormatTags(Driver& driver) :
    Mode(driver, {
        .name    = "Mode", .windows = Windows::EachIfSeveral,
        .choice  = Modes, .text = ModeText,
        .read    = ReadMode, .write = SetMode,
        .parts   = [](Driver& d) {
            return TagGroup{&d.SamplesPerPixel, &d.BitsPerSample, &d.PhotoMetric, &d.ColorReductMethod};
        } }),

    SamplesPerPixel(driver, {
        .name    = "SamplesPerPixel", .id = TagId::SamplesPerPixel, .saved = true, .sticky = false,
        .windows = Windows::EachIfSeveral,
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = SampleCounts,
        .scan    = ScannedSamples,
        .notify  = true, .panelItems = {TagId::Brightness, TagId::Contrast} }),

    BitsPerSample(driver, {
        .name    = "BitsPerSample", .id = TagId::BitsPerSample, .saved = true, .sticky = false,
        .windows = Windows::EachIfSeveral,
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = BitCounts,
        .scan    = ScannedBits,
        .notify  = true, .panelItems = {TagId::Brightness, TagId::Contrast} }),

    PhotoMetric(driver, {
        .name    = "PhotoMetric", .id = TagId::PhotoMetric, .saved = true,
        .choice  = PhotoMetrics,
        .scan    = [](LongTag& tag, int) { return tag.driver.m_aPhotometric[tag.driver.GetImageKind()]; } }),

    ScanBitsPerPixel(driver, {
        .name    = "ScanBitsPerPixel", .id = 5412, .saved = true,
        .choice  = ScannedBitCounts }),

    ModeLimit(driver, {
        .name    = "ModeLimit", .id = 5371,
        .choice  = Any(0) }),

    Compression(driver, {
        .name    = "Compression", .id = TagId::Compression, .sticky = false, .windows = Windows::EachIfSeveral,
        .choice  = Compressions }),

    Group3Options(driver, {
        .name    = "Group3Options", .id = Group3OptionsId,
        .choice  = Group3Dimensions }),

    KFactor(driver, {
        .name    = "KFactor", .id = 1292,
        .enabled = Reads<&Driver::Compression, Group3>,
        .choice  = Range(0, 255, 1, 4), .disabled = 4 }),

    PlanarConfiguration(driver, {
        .name    = "PlanarConfiguration", .id = TagId::PlanarConfiguration,
        .enabled = [](Driver& d) { return Samples(d) == 3; },
        .choice  = [](Driver& d) { return List(d.m_aPlanarConfig); }, .disabled = 1,
        .scan    = ScannedPlanes }),

    FillOrder(driver, {
        .name    = "FillOrder", .id = TagId::FillOrder,
        .choice  = Single(1),
        .scan    = [](LongTag& tag, int) { return tag.driver.GetModelLong(ModelParameter::FillOrder, 1); } }),

    Dither(driver, {
        .name    = "Dither", .id = 1280, .saved = true, .sticky = false, .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.IsImageKind(0); }, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Texts(d.m_pHalftones, d.m_pHalftones.front().text); },
        .disabled = [](Driver& d) { return Translate(&d, "None"); },
        .notify  = true, .panelItems = {TagId::Brightness, TagId::Contrast} }),

    ColorReductMethod(driver, {
        .name    = "ColorReductMethod", .id = TagId::ColorReductMethod, .saved = true,
        .enabled = IsPalette,
        .choice  = [](Driver& d) { return d.m_dwColorReduction & 2 ? Range(2, 3, 1, 3) : Single(3); } }),

    ColorMap(driver, {
        .name    = "ColorMap", .id = TagId::ColorMap, .saved = true,
        .choice  = [](Driver& d) { return Range(0, 65535, 1, 0).WithLength(Bits(d) == 4 ? 48 : 768); },
        .read    = ReadColorMap,
        .setDefault = [](LongTag&) {} })
{}
// clang-format on
