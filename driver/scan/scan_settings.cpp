// What a scan takes from the settings before its first sheet, and whether they have changed since
#include "driver/scan/scan_settings.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/sheet_life.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"

ImageParameterRecord GetImageParameters(Driver& d) {
    return {.lMode = d.ModeEx,
            .lXResolution = d.XResolution.Dpi(),
            // As stored: with automatic size these settings read otherwise before a scan than in it.
            .X = d.XPositionInch.Stored(0),
            .Y = d.YPositionInch.Stored(0),
            .Width = d.ImageWidthInch.Stored(0),
            .Length = d.ImageLengthInch.Stored(0),
            .lMargin = d.Marginmm,
            .lDeskew = d.Deskew,
            .nScanSide = d.ScanSide,
            .lScanAhead = d.ScanAhead,
            .lSpread = d.TagSpreadSize,
            .lRotation = d.TagRotationPage,
            .lFrontWindows = d.WindowCountFront,
            .lBackWindows = d.WindowCountBack,
            .lPreScan = d.TagPreScan,
            .lDirection = d.RecognizeDirection,
            .lBarcode = ReadsBarcodes(d),
            .lPatchCode = d.PatchcodeEnable,
            .lCompression = d.Compression,
            .lReversed = d.ReverseScanType};
}

void SDK_DRIVERC::TakeSettings() {
    m_LastImageParameter = GetImageParameters(*this);
    m_bSidesShareSettings = IsFrontBackSameSetting();
    if (!m_ScannerState.Is(bScan)) m_ReSampling = ReSampling::Open;
    if (!IsPageBuffered()) m_lScanAheadPagesLeft = ScanAheadMaxPages;
    m_nDetectJobSep = DetectJobSep; // the page loop may have found that of the sheet before
    BuildBatchScanSize();
}

void SDK_DRIVERC::BuildBatchScanSize() {
    m_lpBatchScanSize.clear();
    m_lBatchScanSizeRotation = TagRotationPage;
    const auto add = [this](int window) {
        const Selected selected(Window, window);
        m_lpBatchScanSize.push_back({XPositionInch, YPositionInch, ImageWidthInch, ImageLengthInch});
    };
    for (int window = 1; window <= WindowCountFront; ++window) add(window);
    for (int window = 1; window <= WindowCountBack; ++window) add(-window);
}

// Whether what is known of the sheet in work still holds
static bool HaveSettingsChanged(Driver& d) {
    const ImageParameterRecord now = GetImageParameters(d);
    ImageParameterRecord last = d.m_LastImageParameter;
    WriteDriverLogF("DataErase m_NowImageParameter.nScanSide = %d", now.nScanSide);
    WriteDriverLogF("DataErase m_LastImageParameter.nScanSide = %d", last.nScanSide);
    // These changes do no harm: a page that was scanned for any side, or before a prescan was switched off.
    if (last.nScanSide == SidesCode::AutomaticPlace) last.nScanSide = now.nScanSide;
    if (now.lPreScan == 0 || last.lPreScan != 0) last.lPreScan = now.lPreScan;
    return last != now;
}

void SDK_DRIVERC::DataEraseIfChanged() {
    if (!m_bComesAsScanned && HaveSettingsChanged(*this)) BeginSheetAnew(*this);
}
