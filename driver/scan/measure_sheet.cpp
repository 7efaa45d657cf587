#include "driver/scan/measure_sheet.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/sheet_life.h"
#include "driver/scan/whole_page.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/tags/tag_scopes.h"

namespace {

// The quickest scan that the scanner has, of the sheet alone
void ChooseMeasuringScan(Driver& d) {
    d.SamplesPerPixel = d.SamplesPerPixel.GetChoice().GetLong(0);
    d.BitsPerSample = d.BitsPerSample.GetChoice().GetLong(0);
    d.XResolution = d.XResolution.GetChoice().GetRational(0);
    d.YResolution = d.YResolution.GetChoice().GetRational(0);
    d.ScanAhead = 0;
    d.TagAutoSize = 1;
    d.ScanType = ScanTypeC::Automatic;
    d.TagSpreadSize = 0;
    d.Margin = 0;
}

void StartOver(Driver& d, void (*step)(Driver&)) {
    try {
        step(d);
    } catch (int) { // the scan itself tells what is wrong with the scanner
    }
}

PageDimensions MeasureSheet(Driver& d) {
    ChooseMeasuringScan(d);
    StartOver(d, BeginSheetAnew); // a sheet that is only loaded is the one to measure
    d.RefreshSide();
    d.BuildBatchScanSize();
    BeginImage(d);
    d.AskForPage();
    SizeNotice(d);
    const CImageInfo* const page = d.m_pPageFrontImageBuffer.pPage.get();
    if (!page) ThrowError(PixError::Parameter);
    const PageDimensions size{{page->GetWidth(), d.XResolution.Dpi()}, {page->GetHeight(), d.YResolution.Dpi()}};
    return d.m_nSideRotation.of(d.m_bKor_Front).IsSideways() ? size.Turned() : size;
}

} // namespace

PageDimensions DetectCustomPageSize(Driver& d) {
    // The host has still to get what it was told of.
    if (d.m_bScanning || d.m_ScanState != d.ScanIdle || d.IsPageBuffered() || IsSideWaiting(d))
        ThrowError(PixError::DriverBusy);
    const ScopedValue quietPanel(d.m_lPanelUpdateEnabled, 0);
    const Busy preferenceStays(d.UserPreference, Busy::Restore);
    PageDimensions size;
    int failure = 0;
    d.TagSaveValue(0);
    try {
        size = MeasureSheet(d);
    } catch (...) {
        failure = CaughtError();
    }
    StartOver(d, [](Driver& driver) { driver.InitializeScanner(); }); // it is not the first page of the next batch
    d.TagRestoreValue(0);
    if (failure != 0) ThrowError(failure);
    return size;
}
