#include "driver/scan/rescan/size_detection.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/image_helpers.h"
#include "driver/FilterProcess/jpeg_markers.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "driver/log/driver_log.h"
#include "driver/scan/image_end.h"
#include "driver/scan/rescan/image_reception.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/millimetres.h"
#include <algorithm>

bool IsSizeOpen(Driver& d) { return d.TagAutoSize != 0 && !d.Side().area.bSizeNotice; }
bool IsSizeFound(Driver& d) { return d.TagAutoSize != 0 && d.OwnsScan() && d.Side().area.bSizeNotice; }
bool IsSizeFoundInImage(Driver& d) { return d.TagAutoSize != 0 && d.TagAutoSizeMedthod != SizeMethod::ByScanner; }
bool IsSizeFoundOnce(Driver& d) { return d.TagAutoSize != 0 && d.TagAutoSizeOption == 1; }

namespace {
// ---- The sheet as the scanner measured it ----

AreaPixels DetectedSizeToPixels(const CHardPaperSize& sheet, int xResolution, int yResolution) {
    return {ToPixels(sheet.ratUpperLeftX, xResolution), ToPixels(sheet.ratUpperLeftY, yResolution),
            ToPixels(sheet.ratWidth, xResolution), ToPixels(sheet.ratLength, yResolution)};
}

// The page is the whole sheet, in its own pixels: a coarse copy must not cost it its edge.
void NoteWholeSheet(Driver& d) {
    const int x = d.XResolution.Dpi(), y = d.YResolution.Dpi();
    const AreaPixels sheet = DetectedSizeToPixels(d.m_HardPaperSizeDetect, x, y);
    d.Side().area = {0, 0, sheet.Width, sheet.Length, x, y, true};
    d.RestoreScanArea(d.Window);
}

// Until the size is known, the scanner sends the measured area whatever the window says, turned as the window says.
struct SheetImage {
    int width, lines, lineBytes;
    bool isSideways;
};

// A sheet may be longer than the scanner's field. Its rest cannot be sent again.
void CutToScan(CHardPaperSize& sheet, const RECT& scanned) {
    const auto inches = [](int units) { return Rational(units, Driver::m_wBaseResolution); };
    const Rational start = std::max(sheet.ratUpperLeftY, inches(scanned.top));
    sheet.ratLength = std::min(sheet.ratLength, inches(scanned.bottom) - start);
}

SheetImage DetectHardwareSize(Driver& d, const ImageRequest& form) {
    d.m_HardPaperSizeDetect.Clear();
    try {
        d.m_HardPaperSizeDetect = SCSI_SizeDetect(d);
    } catch (int code) {
        WriteDriverLogF("SizeDetect throw %d", code);
        throw;
    }
    d.m_HardPaperSizeDetect.bValid = true;
    if (d.IsReSampled() && !d.GetReSamplingAutoSizeOnly())
        CutToScan(d.m_HardPaperSizeDetect, d.m_WindowRect.of(d.m_bKor_Front));
    AreaPixels sheet = DetectedSizeToPixels(d.m_HardPaperSizeDetect, form.lXResolution, form.lYResolution);
    if (sheet.Width < 1 || sheet.Length < 1) ThrowError(PixError::Software);
    NoteWholeSheet(d); // the area of the sheet before may lie beside this one

    const bool isSideways = d.m_nSideRotation.of(d.m_bKor_Front).IsSideways();
    if (isSideways) std::swap(sheet.Width, sheet.Length);
    const int width = sheet.Width, lines = sheet.Length;
    return {width, lines, WholeBytes(1LL * width * form.lBps * form.lSpp, 1), isSideways};
}

// ---- By the scanner ----

void WriteJpegSize(CLargeBuffer& stream, const SheetImage& sheet) {
    constexpr unsigned LongestHeader = 0x10000;
    std::vector<unsigned char> header(std::min(stream.GetSize(), LongestHeader));
    stream.SetPointer(0);
    stream.Read(header.data(), header.size());
    JpegSof0Size(header, sheet.width, sheet.lines);
    stream.SetPointer(0);
    stream.Write(header.data(), header.size(), true);
}

// The page ends where its data or its measured length end, whichever comes first.
int FitLines(Driver& d, const SheetImage& sheet, int received, int resolution) {
    if (received < 1) ThrowError(PixError::Software);
    if (received > sheet.lines)
        WriteDriverLogF("SizeDetect: pTemp->m_iBytesUsed is changed to %d", sheet.lines * sheet.lineBytes);
    if (received >= sheet.lines) return sheet.lines;
    CHardPaperSize& measured = d.m_HardPaperSizeDetect;
    (sheet.isSideways ? measured.ratWidth : measured.ratLength) = Rational(received, resolution);
    WriteDriverLogF("SizeDetect: m_HardPaperSizeDetect.%s is changed to %d @ %d dpi",
                    sheet.isSideways ? "ratWidth" : "ratLength", received, resolution);
    return received;
}

void CutToSheet(Driver& d, const SheetImage& sheet, const ImageRequest& form, CPageImageBuffer& page) {
    WriteDriverLog("ReScan Front SizeNotice Guide Proc");
    page.lLineBytes = sheet.lineBytes;
    if (d.GetWindowFormat().isJpeg) {
        WriteJpegSize(page, sheet);
    } else {
        const int lines = FitLines(d, sheet, int(page.GetSize() / sheet.lineBytes), form.lYResolution);
        page.pPage = ReadImageFromLargeBuffer(page, sheet.width, sheet.lineBytes, lines, form.lBps, form.lSpp);
        page.pPage->SetResolution(form.lXResolution, form.lYResolution);
        page.bImageFilterDone = page.bProcessAgain = true;
        SaveDebugImage(*page.pPage, "sizedetect");
        NoteWholeSheet(d); // it may have ended before its measured length
    }
}

// ---- By the image ----

// The steps are to look for the paper in all that the scanner has sent.
void DescribeSheet(FilterParameter& page, const SheetImage& sheet) {
    page.Set(FilterState::AutoSize, true);
    page.XPosition = page.YPosition = 0;
    page.Width = page.TrueWidth = page.ScanPageWidth = page.AddScaleWidth = sheet.width;
    page.Length = page.TrueLength = page.ScanPageLength = page.AddScaleLength = sheet.lines;
    page.TransferWidthSync = sheet.lineBytes / page.TrueSamplesPerPixel;
}

// The margin reaches no further than the sheet that was measured; a negative one leaves something of the page.
AreaPixels WithMargin(const AreaPixels& paper, int margin, const SheetImage& sheet) {
    margin = std::max(margin, -(std::min(paper.Width, paper.Length) - 1) / 2);
    const int left = std::max(paper.X - margin, 0), top = std::max(paper.Y - margin, 0);
    return {left, top, std::min(paper.X + paper.Width + margin, sheet.width) - left,
            std::min(paper.Y + paper.Length + margin, sheet.lines) - top};
}

// In pixels of the page, which is finer than its copy. What reaches the copy's end reaches the sheet's.
AreaPixels InPagePixels(const AreaPixels& area, const SheetImage& copy, int copyResolution, const Driver& d,
                        int resolution) {
    const CHardPaperSize& sheet = d.m_HardPaperSizeDetect;
    const auto scaled = [&](int pixels) { return pixels * resolution / copyResolution; };
    const auto end = [&](int pixels, int whole, const Rational& inches) {
        return pixels < whole ? scaled(pixels) : ToPixels(inches, resolution);
    };
    const int x = scaled(area.X), y = scaled(area.Y);
    return {x, y, end(area.X + area.Width, copy.width, copy.isSideways ? sheet.ratLength : sheet.ratWidth) - x,
            end(area.Y + area.Length, copy.lines, copy.isSideways ? sheet.ratWidth : sheet.ratLength) - y};
}

void LogArea(const char* title, const AreaPixels& area) {
    WriteDriverLogF("%s is (%d,%d)-(%d,%d)", title, area.X, area.Y, area.X + area.Width, area.Y + area.Length);
}

void StoreDetectedArea(Driver& d, const AreaPixels& area, int resolution) {
    const auto inches = [&](int pixels) { return Rational(pixels, resolution); };
    d.Side().areaInImage = {inches(area.X),      inches(area.Y), inches(area.Width),
                            inches(area.Length), true,           d.m_nWindowRotation};
}

// The paper is found as it lies: that is the area which the scanner must send again.
void FindPaperInCopy(Driver& d, const SheetImage& sheet, const ImageRequest& form, CPageImageBuffer& copy) {
    WriteDriverLog("ReScan Front SizeNotice ImageDetect Proc");
    FilterParameter& found = copy.m_Parameter;
    DescribeCopy(d, found, form, false);
    DescribeSheet(found, sheet);
    found.Set(FilterState::Deskew, false);
    FilterPageData(d, copy, found);
    SaveDebugImage(*copy.pPage, "sizedetect");

    const int resolution = form.lXResolution;
    const AreaPixels paper{found.XPosition, found.YPosition, found.AddScaleWidth, found.AddScaleLength};
    LogArea("detected area", paper);
    const AreaPixels area = WithMargin(paper, PixelsFromMillimetres(d.Marginmm, resolution), sheet);
    LogArea("detected area with margin", area);
    const int pageResolution = d.XResolution.Dpi();
    const AreaPixels page = InPagePixels(area, sheet, resolution, d, pageResolution);
    d.Side().area = {page.X, page.Y, page.Width, page.Length, pageResolution, pageResolution, true, true};
    StoreDetectedArea(d, page, pageResolution);
    d.RestoreScanArea(d.Window);
    EraseSideInWork(d);
}

// What the scanner sent behind the sheet would count as paper. One line does no harm.
void ShrinkImageData(CLargeBuffer& page, const SheetImage& sheet) {
    const size_t size = size_t(sheet.lineBytes) * sheet.lines;
    if (page.GetSize() <= size + sheet.lineBytes) return;
    std::vector<unsigned char> bytes(size);
    page.SetPointer(0);
    page.Read(bytes.data(), size);
    page.Clear();
    WriteToPage(page, "lpScanDataPointer->Write", bytes, true);
}

void FindPaperInPage(Driver& d, const SheetImage& sheet, CPageImageBuffer& page) {
    ShrinkImageData(page, sheet);
    WriteDriverLog("ReScan Front SizeNotice ImageDetect Proc");
    const auto& [left, top, right, bottom] = d.m_SizeDetectMargins;
    int across = ToPixels(left + right, d.XResolution), along = ToPixels(top + bottom, d.YResolution);
    if (sheet.isSideways) std::swap(across, along);

    FilterParameter& found = page.m_Parameter;
    d.SetupImageParameter(found, {.keepPixelBytes = true});
    DescribeSheet(found, sheet);
    found.AddScaleWidth -= across;
    found.Length = found.TrueLength = found.ScanPageLength = found.AddScaleLength = sheet.lines - along;
    if (d.Margin != 0) {
        found.BorderMode = BorderIsMargin;
        found.BoderMaginMM = d.Marginmm;
    }
    FilterPageData(d, page, found);
    if (page.pPage->GetHeight() > sheet.lines) page.pPage->SetHeight(sheet.lines);
    SaveDebugImage(*page.pPage, "sizedetect");
}

void ImageScanSizeDetect(Driver& d, CPageImageBuffer& page) {
    const ImageRequest form = GetPageRequest(d);
    const SheetImage sheet = DetectHardwareSize(d, form);
    const int lines = int(page.GetSize() / sheet.lineBytes);
    const bool isMeasured = !d.m_Device.IsNoDevice() && !d.GetWindowFormat().isJpeg;
    if (isMeasured && HoldsNextImage(lines, sheet.lines, form.lYResolution)) ThrowError(PixError::Software);
    IsSizeFoundInImage(d) ? FindPaperInPage(d, sheet, page) : CutToSheet(d, sheet, form, page);
}
} // namespace

void SizeDetect(Driver& d, const ImageRequest& form, CPageImageBuffer& page) {
    if (!IsSizeOpen(d)) return WriteDriverLog("SizeDetect skip (lpScan->bSizeNotice)");
    if (!d.GetReSamplingAutoSizeOnly()) WriteDriverLog("ReScan Front SizeNotice not m_bReSamplingAutoSizeOnly");
    const SheetImage sheet = DetectHardwareSize(d, form);
    IsSizeFoundInImage(d) ? FindPaperInCopy(d, sheet, form, page) : CutToSheet(d, sheet, form, page);
}

void SizeNotice(Driver& d) {
    if (d.TagAutoSize == 0) return WriteDriverLog("ReScan SizeNotice Not AutoSize");
    if (!d.CanReScanSize()) return;
    if (!IsSizeOpen(d)) return WriteDriverLog("SizeNotice skip (lpScan->bSizeNotice)");
    WriteDriverLog("SizeNotice START");
    EraseOnFailure(d, [&] {
        ReadPageToEnd(d);
        ImageScanSizeDetect(d, d.m_pPageFrontImageBuffer);
    });
}

AreaPixels GetDetectedSize(Driver& d) {
    const int resolution = d.XResolution.Dpi();
    return DetectedSizeToPixels(SCSI_SizeDetect(d), resolution, resolution);
}

// Both sides are as large as each other. Seen from behind, the sheet lies the other way round.
void SDK_DRIVERC::MirrorDetectedArea() {
    ScanAreaRecord &front = m_Sides.front.area, &back = m_Sides.back.area;
    if (front.bSizeNotice == back.bSizeNotice) return;
    const InquiryInfo scanner = Inquiry();
    const int scale = scanner.Basic_X_Resolution / std::max(XResolution.Dpi(), 1);
    if (scale == 0) ThrowError(PixError::Software);
    const ScanAreaRecord& found = front.bSizeNotice ? front : back;
    ScanAreaRecord& other = front.bSizeNotice ? back : front;
    const int x = int(scanner.WindowWidth) / scale - found.lX - found.lWidth;
    other = found;
    other.lX = x;
}
