// Whether a sheet is re-sampled, in which form the scanner keeps it, and how it is asked for
#include "driver/scan/rescan/re_sampling.h"
#include "driver/FilterProcess/barcode/barcode_info.h"
#include "driver/FilterProcess/libraries/barcode_detect.h"
#include "driver/FilterProcess/libraries/direction_detect.h"
#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/common_scan_mode.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/session/batch_separation.h"
#include "sdklib/tags/tag_scopes.h"

bool SkipsBlankPages(Driver& d) { return d.TagReadPage & SidesCode::SkipBlank; }
bool SeparatesByPatchCode(Driver& d) { return d.PatchcodeEnable == 1 && d.m_nDetectJobSep != JobSep::Off; }
bool ReadsBarcodes(Driver& d) { return d.BarAutoReadFront != 0 || d.BarAutoReadBack != 0; }

bool NeedsImageAnalysis(Driver& d) {
    return d.TagPreScan != 0 || d.TagAutoSize != 0 || SkipsBlankPages(d) || SeparatesByPatchCode(d);
}

// ---- The decision ----

namespace {
// Each detector is built only to say what it needs, which also shows early that its library is missing.
void AddDetectorRequests(Driver& d, CFilterParams& requests) {
    if (IsSizeFoundInImage(d)) requests.AddRequester(CWidthDetect(true));
    if (BuildBarcodeInfo(d)) requests.AddRequester(CBarcodeDetect());
}

bool LogIf(bool holds, const char* line) {
    if (holds) WriteDriverLog(line);
    return holds;
}

// One scan gives one image of each side. The size can be found in that one.
bool NeedsFurtherImages(Driver& d, const CFilterParams& requests) {
    const int copies = requests.GetCount() - requests.HasTag(d.TagAutoSize.GetTagId());
    const bool hasMoreOutputs = copies > 0 || d.WindowCountFront > 1 || (d.m_bBothSides && d.WindowCountBack > 1);
    if (!hasMoreOutputs && d.RecognizeDirection == 0 && !SeparatesByPatchCode(d) && !ReadsBarcodes(d)) return false;
    WriteDriverLog("ReSampling On");
    LogIf(hasMoreOutputs, "FilterImageCount On");
    LogIf(d.PatchcodeEnable == 1, "PatchcodeEnable On");
    LogIf(ReadsBarcodes(d), "BarRead On");
    return true;
}

bool NeedsKeptPage(Driver& d) {
    const bool smooths = LogIf(d.FilterEnhancedColor != 0, "FilterEnhancedColor On");
    const bool prescans = LogIf(d.TagPreScan != 0, "TagPreScan On");
    return smooths || prescans;
}

// Size and blankness can be seen in a plain black and white page. Any other page needs a copy for them.
bool NeedsCopyForAnalysis(Driver& d) {
    if (!LogIf(SkipsBlankPages(d), "BlankSkip On") && d.TagAutoSize == 0) return false;
    const bool needsCopy = IsSizeFoundOnce(d) ? !d.m_Sides.front.area.bSizeNotice && !d.m_Sides.back.area.bSizeNotice
                                              : !d.m_bScanAheadActive && d.m_ScannerState.Is(bPreScanDoneYes);
    return LogIf(needsCopy || !d.IsImageAnalysable(), "ReSampling On");
}

bool HasSidesThatDiffer(Driver& d) {
    return LogIf(d.ScanType == ScanTypeC::Duplex && !d.m_bSidesShareSettings, "ReSampling On");
}

bool WantsOnlyItsSize(Driver& d, int window, bool front) {
    if (d.TagAutoSize == 0 || d.RecognizeDirection != 0 || SkipsBlankPages(d) || SeparatesByPatchCode(d)) return false;
    const Selected selected(d.Window, window);
    const ScopedValue side(d.m_bKor_Front, front);
    CFilterParams requests;
    AddDetectorRequests(d, requests);
    return requests.IsEmpty();
}

// Where blank pages are skipped, both sides are scanned in the windows of the front.
void NoteWindowsThatWantOnlyTheirSize(Driver& d) {
    const bool sharesWindows = d.TagBlankSkip != 0, isReversed = d.ReverseScanType != 0;
    const int firstSide = d.WindowCountFront;
    const int secondSide = sharesWindows ? firstSide : d.ScanType == ScanTypeC::Duplex ? int(d.WindowCountBack) : 0;
    std::vector<bool>& table = d.m_bMulti_ReSamplingAutoSizeOnly;
    table.clear();
    for (int window = 1; window <= firstSide; ++window) table.push_back(WantsOnlyItsSize(d, window, !isReversed));
    for (int window = 1; window <= secondSide; ++window)
        table.push_back(WantsOnlyItsSize(d, sharesWindows ? window : -window, isReversed));
}
} // namespace

std::unique_ptr<CFilterParams> CollectImageRequests(Driver& d) {
    auto requests = std::make_unique<CFilterParams>();
    WriteDriverLogF("new CFilterParams is 0x%08zx", reinterpret_cast<size_t>(requests.get()));
    AddDetectorRequests(d, *requests);
    return requests;
}

bool IsReSamplingOn(Driver& d, const CFilterParams& requests) {
    if (d.m_ReSampling != ReSampling::Open) return d.IsReSampled();
    const bool isOn =
        NeedsFurtherImages(d, requests) || NeedsKeptPage(d) || NeedsCopyForAnalysis(d) || HasSidesThatDiffer(d);
    LogIf(!isOn, "ReSampling Off");
    NoteWindowsThatWantOnlyTheirSize(d);
    d.m_ReSampling = isOn ? ReSampling::On : ReSampling::Off;
    return isOn;
}

bool SDK_DRIVERC::GetReSamplingAutoSizeOnly() {
    int window = Window;
    if (window == 0) window = 1;
    if (TagBlankSkip != 0 && m_bKor_Front == (ReverseScanType != 0)) window = -window;
    const int index = window > 0 ? window - 1 : WindowCountFront - window - 1;
    if (index < std::ssize(m_bMulti_ReSamplingAutoSizeOnly)) return m_bMulti_ReSamplingAutoSizeOnly[index];
    WriteDriverLogF("m_bMulti_ReSamplingAutoSizeOnly[%d] is not initialized.", index);
    return false;
}

// ---- The heaviest scan ----

namespace {
std::vector<ImageRequest> CopiesToCome(Driver& d, const CFilterParams& requests) {
    std::vector<ImageRequest> copies;
    for (int index = 0; index < requests.GetCount(); ++index)
        if (!requests.HasPage(index)) copies.push_back(requests.GetParam(index));
    if (IsSizeFoundInImage(d)) copies.push_back(CWidthDetect().GetParam());
    if (SeparatesByPatchCode(d)) copies.push_back(CPatchCodeDetect().GetParam());
    if (SkipsBlankPages(d)) copies.push_back(CBlankPageDetect().GetParam());
    if (ReadsBarcodes(d)) copies.push_back(CBarcodeDetect().GetParam());
    if (d.RecognizeDirection != 0) copies.push_back(CDirectionDetect().GetParam());
    return copies;
}

HEAVYIMAGEINFO AsHeavyImage(const ImageRequest& request) {
    HEAVYIMAGEINFO info;
    info.lBps = request.lBps;
    info.lSpp = request.lSpp;
    info.lXResolution = request.lXResolution;
    info.lYResolution = request.lYResolution;
    return info;
}
} // namespace

ImageRequest GetPageRequest(Driver& d) {
    const bool enhancesText = d.FilterTextEnhanced != 0; // works on grey
    return {.lBps = enhancesText ? 8 : int(d.BitsPerSample),
            .lSpp = enhancesText ? 1 : int(d.SamplesPerPixel),
            .lXResolution = d.XResolution.Dpi(),
            .lYResolution = d.YResolution.Dpi()};
}

ImageRequest GetHeavistImageScan(Driver& d, const HEAVYIMAGEINFO& windows, const CFilterParams& requests) {
    HEAVYIMAGEINFO heaviest = windows;
    for (const ImageRequest& request : CopiesToCome(d, requests)) {
        HEAVYIMAGEINFO copy = AsHeavyImage(request);
        copy.Dither = request.lDither;
        heaviest = d.MergeHeavyImageInfo(copy, heaviest);
    }
    heaviest = d.MergeHeavyImageInfo(AsHeavyImage(GetPageRequest(d)), heaviest);
    WriteDriverLog("GetHeavistImageScan returns");
    DumpHeavyImageInfo(heaviest);
    return {
        .lBps = 8, .lSpp = heaviest.lSpp, .lXResolution = heaviest.lXResolution, .lYResolution = heaviest.lYResolution};
}

void StartHeaviestScan(Driver& d, const CFilterParams& requests) {
    const ImageRequest heaviest = GetHeavistImageScan(d, GetHeavistImageMulti(d), requests);
    AskForImage(d, &heaviest);
}

void CreateFilterParams(Driver& d) {
    d.RefreshSide();
    const std::unique_ptr<CFilterParams> requests = CollectImageRequests(d);
    if (IsReSamplingOn(d, *requests) && !d.m_ScannerState.Is(bScan)) StartHeaviestScan(d, *requests);
}

// ---- Asking the scanner ----

namespace {
struct WindowForm { // 0: as the settings have it
    int samples = 0, bits = 0, xResolution = 0, yResolution = 0;
};

// What a request leaves open is as light as the scanner can make it.
WindowForm FormOf(const ImageRequest& request) {
    constexpr int LowestResolution = 100;
    const auto given = [](int value, int otherwise) { return value == -1 ? otherwise : value; };
    return {given(request.lSpp, 1), given(request.lBps, 1), given(request.lXResolution, LowestResolution),
            given(request.lYResolution, LowestResolution)};
}

void SetWindows(Driver& d, bool bothSides, const WindowForm& form, BiLevelMode biLevelMode) {
    for (const bool back : {false, true})
        if (bothSides || back != d.m_bKor_Front)
            d.SetWindow(back, form.samples, form.bits, form.xResolution, form.yResolution, biLevelMode);
}

// A sheet that is sent again belongs to the scan that took it in, whatever is set by now.
bool IsSentAhead(Driver& d) {
    const bool isAhead = d.m_ScannerState.Is(bScan) ? d.m_bScanAheadActive.load() : d.ScanAhead == 1;
    WriteDriverLog(isAhead ? "Scan Ahead ON" : "Scan Ahead OFF");
    return isAhead;
}
} // namespace

void AskForImage(Driver& d, const ImageRequest* request, BiLevelMode biLevelMode) {
    const ScannerState& state = d.m_ScannerState;
    const bool isAhead = IsSentAhead(d), isKept = state.Is(bScan);
    if (!state.Is(bParameterSet)) d.ScanReadPanel();
    if (!d.BufferOf(d.m_bKor_Front).bPageComplete) {
        if (!state.Is(bParameterSet) && !state.Is(bStartParameterSet)) {
            d.TestUnitReadyWait(); // a scanner that is still not ready refuses the next command
            d.ModeSelect();
            d.AllReset(bStartParameterSet, 0);
        }
        WindowForm form = request ? FormOf(*request) : WindowForm();
        if (!request && !isKept && d.IsImageKind(ImageKind::BiLevel)) form = {.samples = 1, .bits = 8}; // kept in grey
        d.DefineScanMode(isAhead, form.samples, form.bits);
        d.m_bScanAheadActive = isAhead;
        const CCritSecLock lock(d.m_csPanelSettings);
        SetWindows(d, d.m_bBothSides && !isKept, form, biLevelMode);
        d.AllReset(state.Is(bParameterSet) ? bReSamplingParameterSet : bParameterSet, 0);
    }
    if (isKept)
        ReScanSCSI_Scan(d, d.m_bKor_Front);
    else if (state.Is(bParameterSet))
        d.ScanSheet(d.m_bBothSides, d.m_bKor_Front);
}

void ReScanPage(Driver& d) {
    if (!d.IsReSampled() || d.IsPageBuffered()) return;
    const BiLevelMode mode = d.BitsPerSample != 1                         ? PlainBiLevel
                             : d.FilterTextEnhanced != 0                  ? EnhancedText
                             : DitherPattern(d) == DitherPatternOfScanner ? Dithered
                                                                          : PlainBiLevel;
    AskForImage(d, nullptr, mode);
}

void ReScanWindow(Driver& d, int resolution, int samples, int bits) {
    ReScanDefineScanMode(d, false);
    d.SetWindow(!d.m_bKor_Front, samples, bits, resolution, resolution);
    ReScanSCSI_Scan(d, d.m_bKor_Front);
}

void ReScanScanAhead(Driver& d, const ImageRequest& request) {
    const bool isAhead = IsSentAhead(d);
    if (!d.m_ScannerState.Is(bReSamplingParameterSet)) {
        d.RefreshSide();
        d.ScanReadPanel();
        d.TestUnitReadyWait();
        d.ModeSelect();
        ReScanDefineScanMode(d, isAhead);
        SetWindows(d, d.m_bBothSides, FormOf(request), PlainBiLevel);
        d.AllReset(bReSamplingParameterSet, 0);
    }
    if (!d.m_ScannerState.Is(bScan)) d.ScanSheet(d.m_bBothSides, d.m_bKor_Front);
}
