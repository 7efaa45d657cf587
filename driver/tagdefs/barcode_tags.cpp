// Barcode reading: BarType holds the symbologies, and most settings here are views of it or add to one of them.
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"

static bool BarcodesOn(Driver& driver) { return Reads<&Driver::BarcodeEnable, 1>(driver); }

// ---- Views of BarType ----

static Row<int> View(const char* name, int id, int usual, Cell<bool> enabled, int (*read)(LongTag&, int),
                     void (*write)(LongTag&, int, const int&)) {
    return {.name = name,
            .id = id,
            .enabled = enabled,
            .choice = OnOff(usual),
            .read = read,
            .write = write,
            .holders = [](Driver& d) { return TagGroup{&d.BarType}; }};
}

template <int code> static Row<int> Symbology(const char* name, int id, int usual = 1) {
    return View(
        name, id, usual, BarcodesOn, [](LongTag& tag, int) { return int(tag.driver.BarType.HasType(code)); },
        [](LongTag& tag, int, const int& on) {
            on ? tag.driver.BarType.AddType(code) : tag.driver.BarType.RemoveType(code);
        });
}
template <auto first, auto second> static Row<int> BothOf(const char* name, int id) {
    return View(
        name, id, 1, BarcodesOn,
        [](LongTag& tag, int index) {
            return int((tag.driver.*first).GetLong(index) != 0 || (tag.driver.*second).GetLong(index) != 0);
        },
        [](LongTag& tag, int index, const int& on) {
            (tag.driver.*first).SetLong(index, on);
            (tag.driver.*second).SetLong(index, on);
        });
}

// A symbology with a variant is in the list as one of the two. A setting of its own chooses the variant.
static void Exchange(BarTypeC& types, int added, int removed) {
    types.RemoveType(removed);
    types.AddType(added);
}
template <int plain, int variant, auto isVariant> static Row<int> EitherOf(const char* name) {
    return View(
        name, 0, 1, BarcodesOn,
        [](LongTag& tag, int) { return int(tag.driver.BarType.HasType(plain) || tag.driver.BarType.HasType(variant)); },
        [](LongTag& tag, int, const int& on) {
            BarTypeC& types = tag.driver.BarType;
            const bool asVariant = (tag.driver.*isVariant) != 0;
            if (on) return asVariant ? Exchange(types, variant, plain) : Exchange(types, plain, variant);
            types.RemoveType(plain);
            types.RemoveType(variant);
        });
}
template <int plain, int variant, auto symbology> static Row<int> VariantOf(const char* name, int id) {
    return View(
        name, id, 0, Reads<symbology, 1>, [](LongTag& tag, int) { return int(tag.driver.BarType.HasType(variant)); },
        [](LongTag& tag, int, const int& on) {
            on ? Exchange(tag.driver.BarType, variant, plain) : Exchange(tag.driver.BarType, plain, variant);
        });
}

static void ResizeTypes(LongTag& tag, int, const int& count) {
    constexpr int Offered = 14;
    if (count >= 1 && count <= Offered) tag.driver.BarType.SetLength(count);
}

// ---- Options ----

// Check digits and what is put out with the text, while their symbology is searched for
static Row<int> Option(const char* name, int id, Cell<bool> enabled, int usual = 0, int disabled = 0) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = enabled,
            .panel = Panel::OffUnlessIdle,
            .choice = OnOff(usual),
            .disabled = disabled,
            .notify = true};
}
template <auto symbology> static Row<int> Addon(const char* name, int id) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = IsOn<symbology>,
            .choice = List({0, 1, 2}),
            .texts = {{0, "Off"}, {1, "On"}, {2, "Auto"}},
            .notify = true};
}

// ---- Orientations: 1 and 2 in the list are bars at 0 and at 90 degrees, which the view shows as bits ----

static void ResizeOrientations(LongTag& tag, int, const int& count) {
    if (count == 1 || count == 2) tag.driver.BarSearchOrientation.SetLength(count);
}
static int ReadOrientations(LongTag& tag, int) {
    int found = 0;
    LongTag& orientations = tag.driver.BarSearchOrientation;
    for (int i = 0; i < orientations.GetLength(); ++i) found |= orientations.GetLong(i) & 3;
    return found;
}
static void ChooseOrientations(LongTag& tag, int, const int& bits) {
    if (bits < 1 || bits > 3) return;
    tag.driver.BarOrientationCount = bits == 3 ? 2 : 1;
    tag.driver.BarSearchOrientation.SetLong(0, bits == 3 ? 1 : bits);
    if (bits == 3) tag.driver.BarSearchOrientation.SetLong(1, 2);
}

// ---- The search area, in millimetres of the page as it is delivered ----

template <Axis axis> static int PageMillimetres(Driver& driver) {
    const bool isTurned = Turn::OfSetting(driver.DataOrientation).IsSideways();
    RationalTag& inches = (axis == Horizontal) != isTurned ? driver.PageWidthInch : driver.PageLengthInch;
    return (inches.GetRational(0) * Rational(254, 10)).IntegerPart();
}
template <Axis axis> static Row<int> AreaStart(const char* name, int id) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = Reads<&Driver::BarSearchArea, 1>,
            .panel = Panel::OffUnlessIdle,
            .choice = [](Driver& d) { return Range(0, PageMillimetres<axis>(d) - 1, 1, 0); },
            .notify = true};
}
template <Axis axis, auto start> static Row<int> AreaEnd(const char* name, int id) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = Reads<&Driver::BarSearchArea, 1>,
            .panel = Panel::OffUnlessIdle,
            .choice =
                [](Driver& d) {
                    const int end = PageMillimetres<axis>(d);
                    return Range((d.*start).GetLong(0) + 1, end, 1, end);
                },
            .disabled = PageMillimetres<axis>,
            .notify = true};
}

// clang-format off
BarcodeTags::BarcodeTags(Driver& driver) :
    BarcodeEnable(driver, {
        .name    = "BarcodeEnable", .id = TagId::BarcodeEnable, .saved = true,
        .enabled = &Driver::m_bBarcodeReaderAvailable, .panel = Panel::OffUnlessIdle,
        .choice  = OnOff(),
        .notify  = true,
        .twain   = 0x1137 }),

    BarcodeParameters(driver, {                                     // takes any text and has none
        .name    = "BarcodeParameters", .saved = true,
        .choice  = AnyText(""),
        .read    = [](TextTag&, int) { return std::string(); } }),

    BarType(driver, {
        .name    = "BarType", .id = 1692, .saved = true, .sticky = false, .indexed = false,
        .enabled = BarcodesOn,
        .choice  = List({0, 1, 2, 3, 4, 12, 13, 15, 18, 21, 22, 23, 27, 28}, BarTypeC::AllTypes).WithLength(8) }),

    BarTypeCount(driver, {
        .name    = "BarTypeCount", .id = 1693, .saved = true, .indexed = false,
        .read    = [](LongTag& tag, int) { return int(tag.driver.BarType.GetLength()); }, .write = ResizeTypes,
        .holders = [](Driver& d) { return TagGroup{&d.BarType}; } }),

    TwainBarType(driver, {                                          // what BarType offers, in TWAIN's numbers
        .name    = "TwainBarType", .id = 2156, .saved = true,
        .choice  = List({0, 1, 4, 6, 7, 8, 9, 10, 17, 18}),
        .twain   = 0x11138 }),

    Barcode25     (driver, Symbology<BarTypeC::Interleaved25>("Barcode25",      5342)),
    Barcode39     (driver, Symbology<BarTypeC::Code39>       ("Barcode39",      5356)),
    Barcode128    (driver, Symbology<BarTypeC::Code128>      ("Barcode128",     5360)),
    BarcodeCodabar(driver, Symbology<BarTypeC::Codabar>      ("BarcodeCodabar", 5351)),
    BarcodeUpcA   (driver, Symbology<BarTypeC::UpcA>         ("BarcodeUpcA",    0)),
    BarcodeEan8   (driver, Symbology<BarTypeC::Ean8>         ("BarcodeEan8",    0)),
    BarcodeUpcE   (driver, Symbology<BarTypeC::UpcE>         ("BarcodeUpcE",    0)),
    BarcodeEan13  (driver, Symbology<BarTypeC::Ean13>        ("BarcodeEan13",   0)),
    BarcodeAddon2 (driver, Symbology<BarTypeC::Addon2>       ("BarcodeAddon2",  0, 0)),
    BarcodeAddon5 (driver, Symbology<BarTypeC::Addon5>       ("BarcodeAddon5",  0, 0)),
    BarcodeUpc    (driver, BothOf<&Driver::BarcodeUpcA, &Driver::BarcodeUpcE> ("BarcodeUpc", 5345)),
    BarcodeEan    (driver, BothOf<&Driver::BarcodeEan8, &Driver::BarcodeEan13>("BarcodeEan", 5350)),

    Barcode39Ex(driver,
        EitherOf<BarTypeC::Code39, BarTypeC::Code39Ascii, &Driver::Barcode39Ascii>("Barcode39Ex")),
    Barcode39Ascii(driver,
        VariantOf<BarTypeC::Code39, BarTypeC::Code39Ascii, &Driver::Barcode39Ex>("Barcode39Ascii", 0)),
    BarcodeCodabarEx(driver,
        EitherOf<BarTypeC::Codabar, BarTypeC::CodabarWithStartStop, &Driver::BarcodeCodabarStSp>("BarcodeCodabarEx")),
    BarcodeCodabarStSp(driver,
        VariantOf<BarTypeC::Codabar, BarTypeC::CodabarWithStartStop, &Driver::BarcodeCodabarEx>(
            "BarcodeCodabarStSp", 5355)),

    // A check digit that is not checked is put out with the text.
    BarChecksumCode25       (driver, Option("BarChecksumCode25",        5343, IsOn<&Driver::Barcode25>)),
    BarOutputChecksumCode25 (driver, Option("BarOutputChecksumCode25",  5344, IsOn<&Driver::BarChecksumCode25>, 1, 1)),
    BarOutputChecksumUpcA   (driver, Option("BarOutputChecksumUpcA",    5346, IsOn<&Driver::BarcodeUpcA>)),
    BarOutputHeaderUpcA     (driver, Option("BarOutputHeaderUpcA",      5347, IsOn<&Driver::BarcodeUpcA>)),
    BarOutputChecksumUpcE   (driver, Option("BarOutputChecksumUpcE",    5348, IsOn<&Driver::BarcodeUpcE>)),
    BarOutputHeaderUpcE     (driver, Option("BarOutputHeaderUpcE",      5349, IsOn<&Driver::BarcodeUpcE>)),
    BarChecksumCodabar      (driver, Option("BarChecksumCodabar",       5352, IsOn<&Driver::BarcodeCodabarEx>)),
    BarOutputChecksumCodabar(driver, Option("BarOutputChecksumCodabar", 5353, IsOn<&Driver::BarChecksumCodabar>, 1, 1)),
    BarChecksumCode39       (driver, Option("BarChecksumCode39",        5357, IsOn<&Driver::Barcode39Ex>)),
    BarOutputChecksumCode39 (driver, Option("BarOutputChecksumCode39",  5358, IsOn<&Driver::BarChecksumCode39>, 1, 1)),
    BarOutputStSpCode39     (driver, Option("BarOutputStSpCode39",      5359, IsOn<&Driver::Barcode39Ex>)),

    BarAddonUpc(driver, Addon<&Driver::BarcodeUpc>("BarAddonUpc", 5365)),
    BarAddonEan(driver, Addon<&Driver::BarcodeEan>("BarAddonEan", 5366)),

    BarCodabarMethod(driver, {
        .name    = "BarCodabarMethod", .id = 5354, .saved = true,
        .enabled = IsOn<&Driver::BarChecksumCodabar>, .panel = Panel::OffUnlessIdle,
        .choice  = OnOff(), .texts = {{0, "Modulus 16"}, {1, "7DR"}},
        .notify  = true }),

    BarSearchOrientation(driver, {
        .name    = "BarSearchOrientation", .id = 1746, .saved = true,
        .enabled = BarcodesOn, .panel = Panel::OffUnlessIdle,
        .choice  = List({1, 2}),
        .notify  = true }),

    BarOrientationCount(driver, {
        .name    = "BarOrientationCount", .id = 1755, .saved = true, .indexed = false,
        .enabled = BarcodesOn,
        .choice  = Range(1, 2, 1, 2),
        .read    = [](LongTag& tag, int) { return int(tag.driver.BarSearchOrientation.GetLength()); },
        .write   = ResizeOrientations,
        .holders = [](Driver& d) { return TagGroup{&d.BarSearchOrientation}; } }),

    BarSearchOrientationEx(driver, {
        .name    = "BarSearchOrientationEx",
        .enabled = BarcodesOn,
        .choice  = List({1, 2, 3}, 3), .texts = {{0, ""}, {1, "0 degrees"}, {2, "90 degrees"}, {3, "Both~orientation"}},
        .read    = ReadOrientations, .write = ChooseOrientations }),

    BarAutoReadFront(driver, Option("BarAutoReadFront", 1728, BarcodesOn, 1)),
    BarAutoReadBack (driver, Option("BarAutoReadBack",  1729, BarcodesOn, 1)),

    BarSearchCount(driver, {
        .name    = "BarSearchCount", .id = 1695, .saved = true,
        .enabled = BarcodesOn, .panel = Panel::OffUnlessIdle,
        .choice  = Range(1, 4, 1, 4),
        .notify  = true }),

    BarSearchArea(driver, Option("BarSearchArea", 5338, BarcodesOn)),
    BarSearchX   (driver, AreaStart<Horizontal>("BarSearchX", 1752)),
    BarSearchY   (driver, AreaStart<Vertical>("BarSearchY", 1753)),
    BarSearchXEnd(driver, AreaEnd<Horizontal, &Driver::BarSearchX>("BarSearchXEnd", 5339)),
    BarSearchYEnd(driver, AreaEnd<Vertical, &Driver::BarSearchY>("BarSearchYEnd", 5340)),
    BarSpaceEnable(driver, Option("BarSpaceEnable", 0, BarcodesOn)),

    // The barcode that was read last
    BarDataType     (driver, { .name = "BarDataType",      .id = TagId::BarDataType }),
    BarDataXPosition(driver, { .name = "BarDataXPosition", .id = TagId::BarDataXPosition }),
    BarDataYPosition(driver, { .name = "BarDataYPosition", .id = TagId::BarDataYPosition }),
    BarDataWidth    (driver, { .name = "BarDataWidth",     .id = TagId::BarDataWidth }),
    BarDataLength   (driver, { .name = "BarDataLength",    .id = TagId::BarDataLength }),
    BarDataText     (driver, { .name = "BarDataText",      .id = TagId::BarDataText }),

    BarLogFile(driver, {
        .name    = "BarLogFile", .id = 1888, .saved = true,
        .choice  = AnyText("") })
{}
// clang-format on

void BarcodeTags::SearchWholePage() {
    for (LongTag* edge : {&BarSearchX, &BarSearchY, &BarSearchXEnd, &BarSearchYEnd}) edge->SetDefault();
}
