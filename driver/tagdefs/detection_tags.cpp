// Counters, what the feeder looks for, deskew, and the limits of the feeder
#include "driver/log/driver_log.h"
#include "driver/scan/sheet_life.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"

// ---- TagBatchPartitionEx holds PatchcodeEnable above TagBatchPartition, TwainScanModeEx a mode for two switches
static Choice Separations(Driver& d) {
    const Choice patchCodes = d.PatchcodeEnable.GetChoice(), partitions = d.TagBatchPartition.GetChoice();
    ChoiceValues values;
    for (int patchCode = 0; patchCode < patchCodes.GetCount(); ++patchCode)
        for (int partition = 0; partition < partitions.GetCount(); ++partition)
            if (patchCode == 0 || partition == 0 || d.m_bBatchPartitionPatch)
                values.push_back(patchCodes.GetLong(patchCode) << 16 | partitions.GetLong(partition));
    return List(values, 0);
}
static int ReadSeparation(LongTag& tag, int index) {
    return tag.driver.PatchcodeEnable.GetLong(index) << 16 | tag.driver.TagBatchPartition.GetLong(index);
}
static void SetSeparation(LongTag& tag, int index, const int& value) {
    tag.driver.TagBatchPartition.SetLong(index, value & 0xFFFF);
    tag.driver.PatchcodeEnable.SetLong(index, value >> 16);
}

static bool IsScanModeOffered(Driver& d) {
    return d.IsTwainHost() && (d.ScanType != ScanTypeC::Flatbed || d.ManualFeedEx != 0);
}
static int DisabledScanMode(Driver& d) {
    if (d.TwainScanMode.GetDisabledValue() == 1) return 2;
    return d.ScanAhead != 0;
}
static int ReadScanMode(LongTag& tag, int index) {
    const int onePage = tag.driver.TwainScanMode.GetLong(index);
    if (onePage != 0) return onePage == 1 ? 2 : 0;
    return tag.driver.ScanAhead.GetLong(index) == 1;
}
static void SetScanMode(LongTag& tag, int index, const int& mode) {
    if (mode >= 0 && mode <= 2) {
        tag.driver.ScanAhead.SetLong(index, mode == 1);
        tag.driver.TwainScanMode.SetLong(index, mode == 2);
    }
    tag.driver.SendSettingsToPanel(TagId::ScanSide);
}

// ---- Counters: all threads see the same, also while a scan works on copies of the settings
template <auto count> static Row<int> Counter(const char* name, int id, int twain) {
    return {.name = name,
            .id = id,
            .choice = Range(0, 0x7FFFFFFF, 1, 0),
            .read = [](LongTag& tag, int) -> int { return tag.driver.*count; },
            .write =
                [](LongTag& tag, int index, const int& value) {
                    tag.Store(index, value);
                    tag.driver.*count = value;
                },
            .twain = twain};
}

// A sheet that is loaded for the answer is the next page. The end of a running scan would eject it.
static int ReadDocumentDetected(LongTag& tag, int) {
    Driver& d = tag.driver;
    try {
        if (d.m_bScanning) return d.GetReadPaperCheck();
        if (d.IsPageBuffered() || IsSideWaiting(d)) return 1; // it is still to come
        d.ObjectPosition(SheetMove::Load);
        d.m_bPageFed = true;
        return 1;
    } catch (int code) {
        WriteDriverLogF("DocumentDetected: the scanner loads no sheet: %d", code);
        return 0;
    }
}

// ---- DeskewEx holds AutoDeskew in bit 0 and Deskew in bit 1
static Choice Deskews(Driver& d) {
    const int byRoller = d.AutoDeskew.IsEnabled(), byImage = d.Deskew.IsEnabled() ? 2 : 0;
    ChoiceValues values;
    for (int value = 0; value < 4; ++value)
        if ((value & ~(byRoller | byImage)) == 0) values.push_back(value);
    const int defaultRoller = d.AutoDeskew.GetChoice().defaultValue == 1 ? byRoller : 0;
    const int defaultImage = d.Deskew.GetChoice().defaultValue == 1 ? byImage : 0;
    return List(values, defaultRoller | defaultImage);
}

// While the text's direction is recognised, pages are scanned unturned: the store keeps how they will lie afterwards.
static int ReadScanTurn(LongTag& tag, int) {
    return tag.driver.RecognizeDirection != 0 ? tag.Stored(0) : tag.driver.GetScanOrientation();
}
static void SetScanTurn(LongTag& tag, int index, const int& turn) {
    if (turn == ReadScanTurn(tag, index)) return;
    tag.driver.SetScanOrientation(turn);
    tag.Store(index, turn);
    tag.driver.PageSize.SetAscii(tag.driver.PageSize.GetAscii()); // the scan area follows the new orientation
}

static Choice FeederAlignments(Driver& d) {
    static constexpr int Centred = 2;
    const bool centred = d.m_lFeederAlignmentDefault == 0 && d.m_dwFeatures & ModelFeature::Centred;
    return Single(centred ? Centred : d.m_lFeederAlignmentDefault);
}
static Choice FeederLimit(Driver& d, bool across) {
    const bool sideways = Turn::OfSetting(d.KorScanOrientation).IsSideways();
    const Rational inches = across != sideways ? d.GetMaxWidthInches() : d.GetMaxLengthInches();
    return Single((inches * Rational(254, 10)).IntegerPart() + 1);
}

// clang-format off
DetectionTags::DetectionTags(Driver& driver) :
    AutoNewFile(driver, {
        .name    = "AutoNewFile", .id = 5336,
        .mirrors = [](Driver& d) -> LongTag& { return d.TagBatchPartition; } }),

    TagBatchPartitionEx(driver, {
        .name    = "TagBatchPartitionEx",
        .enabled = [](Driver& d) { return d.TagBatchPartition.IsEnabled() || d.PatchcodeEnable.IsEnabled(); },
        .choice  = Separations,
        .texts   = {{0, "None"}, {1, "Auto"}, {2, "Panel"}, {0x10000, "Patchcode"}, {0x10001, "Auto and Patchcode"},
                    {0x10002, "Panel and Patchcode"}},
        .read    = ReadSeparation, .write = SetSeparation }),

    TwainScanModeEx(driver, {
        .name    = "TwainScanModeEx",
        .enabled = IsScanModeOffered,
        .choice  = [](Driver& d) { return d.ScanType == ScanTypeC::Flatbed ? List({0, 2}) : List({0, 1, 2}); },
        .disabled = DisabledScanMode,
        .texts   = {{0, "Standard"}, {1, "Scan Ahead"}, {2, "Scan Single Page"}},
        .read    = ReadScanMode, .write = SetScanMode,
        .notify  = true }),

    FrontBack(driver, {
        .name    = "FrontBack",
        .choice  = OnOff(),
        .read    = [](LongTag& tag, int) -> int { return ChooseSide(tag.driver).isFront; } }),

    TagScannedPageCount(driver, Counter<&Driver::m_lScannedPageCount>("TagScannedPageCount", 1829, 0x8035)),
    TagFeedCount(driver, Counter<&Driver::m_lFeedCount>("TagFeedCount", 1830, 0x8036)),

    FeederAlignment(driver, {
        .name    = "FeederAlignment", .id = 2143,
        .choice  = FeederAlignments,
        .twain   = 0x1102D }),

    DuplexOrientation(driver, {
        .name    = "DuplexOrientation", .id = 1843, .saved = true,
        .enabled = [](Driver& d) { return d.m_bDuplexOrientationSupported && d.RecognizeDirection == 0; },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return List({1, 2}, d.m_lDuplexOrientationDefault); },
        .disabled = &Driver::m_lDuplexOrientationValue,
        .notify  = true,
        .twain   = 0x803D }),

    KorScanOrientation(driver, {
        .name    = "KorScanOrientation", .saved = true,
        .enabled = Reads<&Driver::RecognizeDirection, 0>,
        .choice  = [](Driver& d) { return List({1, 2, 3, 4}, d.m_lKorScanOrientationDefault); },
        .disabled = &Driver::m_lKorScanOrientationDefault, .texts = quarterTurns,
        .read    = ReadScanTurn, .write = SetScanTurn,
        .notify  = true }),

    DetectDoubleFeedThickness(driver, SavedSwitch("DetectDoubleFeedThickness", 5318,
                                                  &Driver::m_bDetectDoubleFeedThicknessSupported, 0x803E)),
    DetectDoubleFeedLength(driver, SavedSwitch("DetectDoubleFeedLength", 5319,
                                               &Driver::m_bDetectDoubleFeedLengthSupported, 0x803F)),
    DetectDoubleFeedUltrasonic(driver, SavedSwitch("DetectDoubleFeedUltrasonic", 1844,
                                                   &Driver::m_bDetectDoubleFeedUltrasonicSupported, 0x8040)),
    DetectStaple(driver, SavedSwitch("DetectStaple", 1845, &Driver::m_bDetectStapleSupported, 0x8042)),
    VerifyCount(driver, SavedSwitch("VerifyCount", 5337, &Driver::m_bVerifyCountSupported, 0x8043)),

    DocumentDetected(driver, {
        .name    = "DocumentDetected", .id = 1837,
        .choice  = OnOff(),
        .read    = ReadDocumentDetected,
        .twain   = 0x18051 }),

    AutoDeskew(driver, {
        .name    = "AutoDeskew", .id = 1110, .saved = true,
        .enabled = &Driver::m_bAutoDeskewSupported, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return OnOff(d.m_lAutoDeskewDefault); }, .disabled = &Driver::m_lAutoDeskewValue,
        .notify  = true,
        .twain   = 0x8056 }),

    DeskewEx(driver, {
        .name    = "DeskewEx",
        .enabled = [](Driver& d) { return d.AutoDeskew.IsEnabled() || d.Deskew.IsEnabled(); },
        .choice  = Deskews,
        .texts   = {{0, "Disable"}, {1, "by Roller"}, {2, "by Image"}, {3, "by Roller and Image"}},
        .read    = [](LongTag& tag, int) -> int {
            return (tag.driver.AutoDeskew == 1 ? 1 : 0) | (tag.driver.Deskew == 1 ? 2 : 0); },
        .write   = [](LongTag& tag, int, const int& value) {
            tag.driver.AutoDeskew = value & 1;
            tag.driver.Deskew = value >> 1 & 1; } }),

    ScanMixture(driver, {
        .name    = "ScanMixture", .id = 1885, .saved = &Driver::m_bScanMixtureSupported,
        .enabled = &Driver::m_bScanMixtureSupported,
        .choice  = [](Driver& d) { return OnOff(d.m_lScanMixtureDefault); }, .disabled = &Driver::m_lScanMixtureValue,
        .twain   = 0x805B }),

    FeederMaxWidth(driver, {
        .name    = "FeederMaxWidth", .id = 1887,
        .choice  = [](Driver& d) { return FeederLimit(d, true); },
        .twain   = 0x1805F }),

    FeederMaxLength(driver, {
        .name    = "FeederMaxLength", .id = 5045,
        .choice  = [](Driver& d) { return FeederLimit(d, false); },
        .twain   = 0x18060 })
{}
// clang-format on
