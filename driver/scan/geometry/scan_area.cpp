// The area that is scanned, as the settings tell it to host and scanner; its orientation, and the limits of the scanner
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include <algorithm>

// Two codes of an orientation: one counts with the clock, one against it.
static int Mirrored(int code) { return Turn::OfSetting(code).Inverse().AsSetting(); }

// ---- The area that the settings show during a scan ----

// The area that was found on the sheet
static BatchScanSize AreaOnSheet(SDK_DRIVERC& driver) {
    const ScanAreaRecord& area = driver.Side().area;
    const Rational x = area.lXResolution, y = area.lYResolution;
    BatchScanSize found{{area.lX, area.lXResolution},
                        {area.lY, area.lYResolution},
                        {area.lWidth, area.lXResolution},
                        {area.lLength, area.lYResolution}};
    if (driver.Deskew != 0 && driver.TagAutoSizeMedthod == SizeMethod::ByScanner) {
        const auto trim = [](Rational& position, Rational& size, const Rational* margins, const Rational& r) {
            const int before = ToPixels(margins[0], r), behind = ToPixels(margins[2], r);
            position = Rational(ToPixels(position, r) + before) / r;
            size = Rational(ToPixels(size, r) - before - behind) / r;
        };
        trim(found.XPosition, found.Width, driver.m_SizeDetectMargins, x);
        trim(found.YPosition, found.Length, driver.m_SizeDetectMargins + 1, y);
    }
    const DirectionResult& direction = driver.Side().direction;
    const bool isSideways = driver.RecognizeDirection != 0 ? direction.bDetected && direction.turn.IsSideways()
                                                           : Turn::OfSetting(driver.DataOrientation).IsSideways();
    if (isSideways) std::swap(found.Width, found.Length);
    return found;
}

// A tag rounds what it is told: the page would lose a line that the host has been promised.
static void Show(InchTagC& tag, const Rational& inches) {
    if (tag.GetRational(0) != inches) tag = inches;
}

void SDK_DRIVERC::RestoreScanArea(int window) {
    if (IsDriverLogOn())
        WriteDriverLogF("RestoreScanArea  nWindow=%d, XRes=%d, YRes=%d", window, XResolution.Dpi(), YResolution.Dpi());
    int index = window < 0 ? WindowCountFront - window : window;
    if (index > 0) --index;
    if (index >= int(m_lpBatchScanSize.size())) ThrowError(PixError::Software);
    BatchScanSize& size = m_lpBatchScanSize[index];
    if (TagRotationPage != m_lBatchScanSizeRotation) {
        m_lBatchScanSizeRotation = TagRotationPage;
        const PaperSizeInfo paper = GetPaperSize();
        size = {0, 0, paper.OutWidth, paper.OutLength};
    }
    BatchScanSize area = size;
    const bool isMeasured = TagAutoSize != 0 && Side().area.bSizeNotice;
    if (isMeasured) {
        area = AreaOnSheet(*this);
    } else if (TagAutoSize != 0) {
        const InquiryInfo scanner = Inquiry();
        area = {0, 0, {scanner.WindowWidth, scanner.GetBasicX()}, {scanner.WindowLength, scanner.GetBasicY()}};
    }
    if (isMeasured || !m_ScannerState.Is(bPreScanDoneYes)) {
        m_ScanAreaInches[0] = area.XPosition;
        m_ScanAreaInches[1] = area.YPosition;
        m_ScanAreaInches[2] = area.Width;
        m_ScanAreaInches[3] = area.Length;
        Show(XPositionInch, area.XPosition);
        Show(YPositionInch, area.YPosition);
        Show(ImageWidthInch, area.Width);
        Show(ImageLengthInch, area.Length);
    }
    if (!IsDriverLogOn()) return;
    const Rational x = XResolution, y = YResolution;
    const auto pixels = [&](int i, const Rational& r) { return ToPixels(m_ScanAreaInches[i], r); };
    WriteDriverLogF("RestoreScanArea sets m_XPositionInch=%d, m_YPositionInch=%d, m_ImageWidthInch=%d, "
                    "m_ImageLengthInch=%d",
                    pixels(0, x), pixels(1, y), pixels(2, x), pixels(3, y));
}

// ---- Orientation ----

// The direction of the text counts before the setting, once it is known.
Turn SDK_DRIVERC::GetImageRotation(bool useDetection) {
    if (!useDetection) return {};
    const bool recognizes = RecognizeDirection != 0;
    const DirectionResult& direction = Side().direction;
    if (recognizes && direction.bDetected) return direction.turn.Inverse();
    if (recognizes && !direction.bRequested) return {};
    return Turn::OfSetting(KorScanOrientation);
}
int SDK_DRIVERC::GetScanOrientation() { return Mirrored(DataOrientation); }
void SDK_DRIVERC::SetScanOrientation(int code) { DataOrientation = Mirrored(code); }
int SDK_DRIVERC::MapBackSideOrientation(int code) {
    return !m_bKor_Front && DuplexOrientation == 1 ? Mirrored(code) : code;
}

// ---- The limits of the scanner ----

int SDK_DRIVERC::GetMaxWidthPixels(int resolution) {
    const InquiryInfo scanner = Inquiry(true);
    return ScaledPixels(int(scanner.WindowWidth), resolution ? resolution : XResolution.Dpi(), scanner.GetBasicX());
}
int SDK_DRIVERC::GetMaxLengthPixels(int resolution) {
    const InquiryInfo scanner = Inquiry(true);
    return ScaledPixels(int(scanner.WindowLength), resolution ? resolution : YResolution.Dpi(), scanner.GetBasicY());
}

Rational SDK_DRIVERC::GetMaxWidthInches() {
    if (!m_bDriverStarted || !m_bDeviceInitialized) return m_MaxWidth;
    const InquiryInfo scanner = Inquiry(true);
    return {scanner.WindowWidth, scanner.GetBasicX()};
}
Rational SDK_DRIVERC::GetMaxLengthInches() {
    if (!m_bDriverStarted || !m_bDeviceInitialized) return m_MaxLength;
    const InquiryInfo scanner = Inquiry(true);
    return {scanner.WindowLength, scanner.GetBasicY()};
}

bool SDK_DRIVERC::IsAutoFeedMode() { return ManualFeedEx == AutomaticFeeding; }
