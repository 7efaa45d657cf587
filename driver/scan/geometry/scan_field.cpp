// The territory of a window: the part of the scanner's field that is read for it, and the image that the host gets
#include "driver/log/driver_log.h"
#include "driver/scan/geometry/rotation.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/millimetres.h"
#include <algorithm>

namespace {
void LogTerritory(const ImageTerritoryInfo& t) {
    if (!IsDriverLogOn()) return;
    const struct {
        const char* name;
        int value;
    } fields[] = {{"ImageXPositionPLUS", t.ImageXPositionPLUS},
                  {"ImageYPositionPLUS", t.ImageYPositionPLUS},
                  {"ImageWidthPLUS", t.ImageWidthPLUS},
                  {"ImageLengthPLUS", t.ImageLengthPLUS},
                  {"TrueImageXPositionPLUS", t.TrueImageXPositionPLUS},
                  {"TrueImageYPositionPLUS", t.TrueImageYPositionPLUS},
                  {"TrueImageWidthPLUS", t.TrueImageWidthPLUS},
                  {"TrueImageLengthPLUS", t.TrueImageLengthPLUS}};
    for (const auto& [name, value] : fields) WriteDriverLogF("  %s = %d", name, value);
}

void SetImageSize(ImageTerritoryInfo& territory, bool sideways) {
    territory.ImageWidthPLUS = sideways ? territory.TrueImageLengthPLUS : territory.TrueImageWidthPLUS;
    territory.ImageLengthPLUS = sideways ? territory.TrueImageWidthPLUS : territory.TrueImageLengthPLUS;
}

RECT Grown(const RECT& area, int by) { return {area.left - by, area.top - by, area.right + by, area.bottom + by}; }
RECT Moved(const RECT& area, int x, int y) { return {area.left + x, area.top + y, area.right + x, area.bottom + y}; }
RECT Clipped(const RECT& area, const RECT& limit) {
    return {std::max(area.left, limit.left), std::max(area.top, limit.top), std::min(area.right, limit.right),
            std::min(area.bottom, limit.bottom)};
}
RECT AreaAt(int x, int y, int width, int length) { return {x, y, x + width, y + length}; }

Rational ResolutionOr(int resolution, SDK_DRIVERC& driver) {
    return resolution ? Rational(resolution) : Rational(driver.XResolution);
}

ImageTerritoryInfo BasicTerritory(SDK_DRIVERC& driver, const PaperPixels& paper, const Rational& r, bool asFed) {
    ImageTerritoryInfo territory;
    driver.GetScanPageField(territory, paper, r.IntegerPart(), asFed, 0);
    driver.GetScanImageField(territory, paper, r.IntegerPart(), asFed, 0);
    WriteDriverLogF("ImageTerritoryPLUS_Ex @ %d dpi", r.IntegerPart());
    LogTerritory(territory);
    return territory;
}

// Computed at another resolution, the values are those that it will have there, brought back.
ImageTerritoryInfo TerritoryAtSecond(SDK_DRIVERC& driver, const PaperPixels& paper, int marginMm, const Rational& r,
                                     int resolution2, bool asFed) {
    const auto there = [&](int value) { return (Rational(value) * resolution2 / r.IntegerPart()).IntegerPart(); };
    ImageTerritoryInfo t = driver.ImageTerritoryPLUS_Margin(
        {there(paper.OutWidth), there(paper.OutLength), there(paper.FeedWidth), there(paper.FeedLength)}, marginMm,
        resolution2, 0, asFed);
    for (int* value :
         {&t.ImageXPositionPLUS, &t.ImageYPositionPLUS, &t.ImageWidthPLUS, &t.ImageLengthPLUS,
          &t.TrueImageXPositionPLUS, &t.TrueImageYPositionPLUS, &t.TrueImageWidthPLUS, &t.TrueImageLengthPLUS})
        *value = ToPixels({*value, resolution2}, r);
    return t;
}

void LogMeasurement(SDK_DRIVERC& driver, const Rational& r) {
    const ScanAreaRecord& found = driver.Side().area;
    if (!found.bSizeNotice) return;
    const CHardPaperSize& sheet = driver.m_HardPaperSizeDetect;
    const Rational &x = sheet.ratUpperLeftX, &y = sheet.ratUpperLeftY;
    WriteDriverLogF("m_HardPaperSizeDetect is (%d,%d)-(%d,%d) @ %d dpi", ToPixels(x, r), ToPixels(y, r),
                    ToPixels(x + sheet.ratWidth, r), ToPixels(y + sheet.ratLength, r), r.IntegerPart());
    WriteDriverLogF("lpScanArea is (%d,%d)-(%d,%d) @ %d dpi", found.lX, found.lY, found.lX + found.lWidth,
                    found.lY + found.lLength, found.lXResolution);
}

struct TerritoryLimits {
    RECT image, scanned;
};

// As far as the sheet reaches that the scanner has measured
TerritoryLimits MeasuredLimits(SDK_DRIVERC& driver, const Rational& r, Turn rotation, bool sideways) {
    const CHardPaperSize& sheet = driver.m_HardPaperSizeDetect;
    const int width = ToPixels(sheet.ratWidth, r), length = ToPixels(sheet.ratLength, r);
    const RECT area =
        AreaAt(ToNearestPixel(sheet.ratUpperLeftX, r), ToNearestPixel(sheet.ratUpperLeftY, r), width, length);
    TerritoryLimits limits{area, area};
    RotateRect(sideways ? length : width, sideways ? width : length, limits.image, rotation);
    if (driver.TagAutoSizeMedthod == SizeMethod::ByScanner)
        limits.image = Moved(limits.image, -limits.image.left, -limits.image.top);
    else if (driver.Side().area.bSheetRelative)
        limits.image = Moved(limits.image, -limits.image.left - ToPixels(driver.m_ScanAreaInches[0], r),
                             -limits.image.top - ToPixels(driver.m_ScanAreaInches[1], r));
    return limits;
}

// As far as the scanner reaches
TerritoryLimits ScannerLimits(const SDK_DRIVERC& driver, const Rational& r, int trueX, bool sideways) {
    const int margin = PixelsFromMillimetres(driver.m_MarginRange.maximum, r.IntegerPart());
    const int width = ToPixels(driver.m_MaxWidth, r), length = ToPixels(driver.m_MaxLength, r);
    const RECT image = sideways ? RECT{-margin, -trueX, length + 2 * margin, width - trueX}
                                : RECT{-trueX, -margin, width - trueX, length + 2 * margin};
    return {image, {0, -margin, width, length + margin}};
}

} // namespace

ImageTerritoryInfo SDK_DRIVERC::ImageTerritory(const PaperPixels& paper, int resolution, bool asFed) {
    ImageTerritoryInfo territory = BasicTerritory(*this, paper, ResolutionOr(resolution, *this), asFed);
    if (Deskew != 0)
        territory.ImageXPositionPLUS = territory.ImageYPositionPLUS = territory.TrueImageXPositionPLUS =
            territory.TrueImageYPositionPLUS = 0;
    if (IsSizeFound(*this) && TagAutoSizeMedthod == SizeMethod::ByImage)
        SetImageSize(territory, !asFed && GetImageRotation(true).IsSideways());
    return territory;
}

ImageTerritoryInfo SDK_DRIVERC::ImageTerritoryPLUS_Margin(const PaperPixels& paper, int marginMm, int resolution,
                                                          int resolution2, bool asFed) {
    const Rational r = ResolutionOr(resolution, *this);
    WriteDriverLogF("ImageTerritoryPLUS_Margin computes area at %d dpi (lResolution2 = %d)", r.IntegerPart(),
                    resolution2);
    if (resolution2 != 0) return TerritoryAtSecond(*this, paper, marginMm, r, resolution2, asFed);

    const bool isMeasured = IsSizeFound(*this);
    ImageTerritoryInfo t = BasicTerritory(*this, paper, r.IntegerPart(), asFed);
    const Turn rotation = GetImageRotation(true);
    const bool sideways = !asFed && rotation.IsSideways();
    const int margin = PixelsFromMillimetres(marginMm, r.IntegerPart());
    RECT image = Grown(AreaAt(t.ImageXPositionPLUS, t.ImageYPositionPLUS, t.ImageWidthPLUS, t.ImageLengthPLUS), margin);
    RECT scanned =
        Grown(AreaAt(t.TrueImageXPositionPLUS, t.TrueImageYPositionPLUS, t.TrueImageWidthPLUS, t.TrueImageLengthPLUS),
              margin);
    const TerritoryLimits limits = isMeasured ? MeasuredLimits(*this, r, rotation, sideways)
                                              : ScannerLimits(*this, r, t.TrueImageXPositionPLUS, sideways);
    if (IsDriverLogOn()) {
        LogMeasurement(*this, r);
        WriteDriverLogF("iMarginPlusX=%d, iMarginPlusY=%d", margin, margin);
        LogRect("rectArea", image);
        LogRect("rectTrueArea", scanned);
        LogRect("rectAreaMax", limits.image);
        LogRect("rectTrueAreaMax", limits.scanned);
    }
    image = Clipped(image, limits.image);
    scanned = Clipped(scanned, limits.scanned);
    const int scannedWidth = scanned.right - scanned.left; // the image is no wider than what was scanned for it
    if (sideways)
        image.bottom = std::min(image.bottom, image.top + scannedWidth);
    else
        image.right = std::min(image.right, image.left + scannedWidth);

    t = {image.left,  image.top,    image.right - image.left,    image.bottom - image.top, scanned.left,
         scanned.top, scannedWidth, scanned.bottom - scanned.top};
    if (isMeasured) SetImageSize(t, sideways);
    WriteDriverLogF("ImageTerritoryPLUS_Margin @ %d dpi", r.IntegerPart());
    LogTerritory(t);
    return t;
}
