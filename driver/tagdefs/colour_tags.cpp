// Colours of the original that are dropped or emphasised, for each window
#include "driver/sdk_driver.h"
#include "driver/tagdefs/tag_rules.h"
#include "driver/tagdefs/window_values.h"

static const std::vector<ValueText> dropOuts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}};
static const std::vector<ValueText> effects = {{0, "None"},
                                               {0x0582, "None"},
                                               {0x071F, "None"},
                                               {0x075E, "None"},
                                               {0x10582, "Drop-out color Red"},
                                               {0x20582, "Drop-out color Green"},
                                               {0x30582, "Drop-out color Blue"},
                                               {0x1071F, "Red Enhance"},
                                               {0x2071F, "Green Enhance"},
                                               {0x3071F, "Blue Enhance"},
                                               {0x1075E, "Emboss Enhancement"}};

// ---- The views of a side show and set the windows of the front or of the back.
template <auto setting, WindowSide side> static int ReadSide(LongTag& view, int index) {
    return GetOnSide(view.driver.*setting, index, side);
}
template <auto setting, WindowSide side> static void WriteSide(LongTag& view, int index, const int& value) {
    SetAllWindows(view.driver.*setting, index, value, side);
}
template <auto setting, WindowSide side> static Row<int> SideView(const char* name) {
    return {.name = name,
            .read = ReadSide<setting, side>,
            .write = WriteSide<setting, side>,
            .mirrors = [](Driver& d) -> LongTag& { return d.*setting; }};
}
// The same view, off for a colour image, where it still shows its value
template <auto view> static Row<int> ViewUnlessColour(const char* name, const std::vector<ValueText>& texts) {
    return {.name = name,
            .enabled = [](Driver& d) { return (d.*view).IsEnabled() && !d.IsImageKind(ImageKind::Colour); },
            .disabled = [](Driver& d) { return (d.*view).GetLong(0); },
            .texts = texts,
            .mirrors = [](Driver& d) -> LongTag& { return d.*view; }};
}

static Choice DropOuts(bool offered) { return offered ? List({0, 1, 2, 3}) : Single(0); }
static bool IsDropOutOffered(Driver& d) {
    return d.Window < 0 ? d.m_bDropOutBackSupported : d.m_bDropOutFrontSupported;
}
static Choice Emphases(Driver& d) {
    ChoiceValues colours;
    colours.push_back(0);
    for (int colour = 1; colour <= 3; ++colour)
        if (d.m_bColorEmphasisSupported[colour - 1]) colours.push_back(colour);
    return List(colours);
}
static int ReadEmphasis(LongTag& tag, int index) { // drop-out hides it
    return tag.driver.DropOut.GetLong(index) != 0 ? 0 : tag.Stored(index);
}

// ---- ColorEffect: the one effect that is on, its value above the number of its setting
static std::array<LongTag*, 3> Effects(Driver& d) { return {&d.DropOut, &d.ColorEmphasis, &d.EmbossEnhance}; }

static Choice EffectChoice(Driver& d) {
    ChoiceValues codes;
    codes.push_back(0);
    for (LongTag* effect : Effects(d)) {
        if (!effect->IsEnabled()) continue;
        const Choice choice = effect->GetChoice();
        for (int i = 0; i < choice.GetCount(); ++i)
            if (const int value = choice.GetLong(i); value != effect->GetDisabledValue())
                codes.push_back(value << 16 | effect->GetTagId());
    }
    return List(codes);
}
static int ReadEffect(LongTag& tag, int) {
    for (LongTag* effect : Effects(tag.driver))
        if (const int value = *effect; value != 0) return value << 16 | effect->GetTagId();
    return 0;
}
static void SetEffect(LongTag& tag, int, const int& code) {
    const unsigned value = static_cast<unsigned>(code) >> 16;
    for (LongTag* effect : Effects(tag.driver)) {
        const bool chosen = (code & 0xFFFF) == effect->GetTagId();
        *effect = !chosen ? 0 : effect == &tag.driver.EmbossEnhance ? 1 : static_cast<int>(value);
    }
}

// A value that is not offered also counts as a change.
static void SetTransparency(LongTag& tag, int index, const int& value) {
    if (value != tag.GetLong(0)) tag.driver.UserPreference.OnSettingChanged();
    tag.Store(index, value);
}

// clang-format off
ColourTags::ColourTags(Driver& driver) :
    ColorEmphasis(driver, {
        .name    = "ColorEmphasis", .id = 1823, .saved = true, .windows = Windows::Each,
        .enabled = [](Driver& d) { return Emphases(d).GetCount() > 1; }, .panel = Panel::OffUnlessIdle,
        .choice  = Emphases,
        .texts   = {{0, "None"}, {1, "Red Enhance"}, {2, "Green Enhance"}, {3, "Blue Enhance"}},
        .read    = ReadEmphasis,
        .notify  = true,
        .twain   = 0x8032 }),

    ColorEmphasisFront(driver, SideView<&Driver::ColorEmphasis, FrontWindows>("ColorEmphasisFront")),
    ColorEmphasisBack(driver, SideView<&Driver::ColorEmphasis, BackWindows>("ColorEmphasisBack")),

    DropOut(driver, {
        .name    = "DropOut", .id = 1410, .saved = true, .windows = Windows::Each,
        .enabled = IsDropOutOffered, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return DropOuts(IsDropOutOffered(d)); }, .texts = dropOuts,
        .notify  = true,
        .twain   = 0x8008 }),

    DropOutFront(driver, {
        .name    = "DropOutFront",
        .enabled = &Driver::m_bDropOutFrontSupported,
        .choice  = [](Driver& d) { return DropOuts(d.m_bDropOutFrontSupported); }, .texts = dropOuts,
        .read    = ReadSide<&Driver::DropOut, FrontWindows>, .write = WriteSide<&Driver::DropOut, FrontWindows> }),

    DropOutBack(driver, {
        .name    = "DropOutBack",
        .enabled = &Driver::m_bDropOutBackSupported,
        .choice  = [](Driver& d) { return DropOuts(d.m_bDropOutBackSupported); }, .texts = dropOuts,
        .read    = ReadSide<&Driver::DropOut, BackWindows>, .write = WriteSide<&Driver::DropOut, BackWindows> }),

    DropOutFront2(driver, ViewUnlessColour<&Driver::DropOutFront>("DropOutFront2", dropOuts)),
    DropOutBack2(driver, ViewUnlessColour<&Driver::DropOutBack>("DropOutBack2", dropOuts)),

    ColorEffectTitle(driver, {
        .name    = "ColorEffectTitle",
        .choice  = Single(0), .texts = {{0, "Drop-out color"}} }),

    ColorEffect(driver, {
        .name    = "ColorEffect", .windows = Windows::Each,
        .enabled = [](Driver& d) { return d.DisableTags.IsTagEnabled(4); },
        .choice  = EffectChoice, .texts = effects,
        .read    = ReadEffect, .write = SetEffect }),

    ColorEffectFront(driver, SideView<&Driver::ColorEffect, FrontWindows>("ColorEffectFront")),
    ColorEffectBack(driver, SideView<&Driver::ColorEffect, BackWindows>("ColorEffectBack")),
    ColorEffectFront2(driver, ViewUnlessColour<&Driver::ColorEffectFront>("ColorEffectFront2", effects)),
    ColorEffectBack2(driver, ViewUnlessColour<&Driver::ColorEffectBack>("ColorEffectBack2", effects)),

    EmbossEnhance(driver, {
        .name    = "EmbossEnhance", .id = 1886, .saved = &Driver::m_bEmbossEnhanceSupported,
        .enabled = &Driver::m_bEmbossEnhanceSupported,
        .choice  = [](Driver& d) { return OnOff(d.m_lEmbossEnhanceDefault); },
        .disabled = &Driver::m_lEmbossEnhanceValue,
        .twain   = 0x805C }),

    TransparencyType(driver, {
        .name    = "TransparencyType", .id = 4736, .saved = true,
        .enabled = [](Driver& d) { return d.IsTwainHost() && d.IsImageKind(ImageKind::BiLevel); },
        .choice  = OnOff(),
        .write   = SetTransparency })
{}
// clang-format on
