// Where a page lies in the scanner, which feeds it centred, and how large its image becomes
#include "driver/Bexa/bexa_driver.h"
#include "driver/scan/geometry/rotation.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/size_detection.h"
#include "KorClassLib/millimetres.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

namespace {
struct InchArea {
    Rational x, y, width, length;
};
InchArea Inches(const DetectedArea& area) { return {area.X, area.Y, area.Width, area.Length}; }
InchArea Inches(const Rational (&area)[4]) { return {area[0], area[1], area[2], area[3]}; }
AreaPixels InPixels(const InchArea& area, const Rational& resolution) {
    return {ToPixels(area.x, resolution), ToPixels(area.y, resolution), ToPixels(area.width, resolution),
            ToPixels(area.length, resolution)};
}

// ---- The area that is wanted ----

// What the host has set, for the window that is selected. Where the page is looked for, the whole sheet.
InchArea HostArea(Driver& driver) {
    const int window = driver.Window;
    const Selected first(driver.Window, window ? window : 1);
    if (!driver.IsNoPageDetection())
        return {0, 0, driver.GetAxisRange(Horizontal).second, driver.GetAxisRange(Vertical).second};
    return {driver.XPositionInch.Stored(0), driver.YPositionInch.Stored(0), driver.ImageWidthInch.Stored(0),
            driver.ImageLengthInch.Stored(0)};
}

// Deskew and border removal need the paper's edges. The host's area is cut out when they are done.
bool IsPageScannedWhole(Driver& driver) {
    return driver.TagAutoSize == 0 && (driver.Deskew != 0 || driver.CropDetect != 0);
}
int ScannedMargin(Driver& driver) {
    return IsPageScannedWhole(driver) ? std::max(int(driver.Marginmm), 0) : int(driver.Marginmm);
}

// The smallest image depends on the resolution, and so on the window that is selected.
Rational SmallestInches(Driver& driver, Axis axis) { return driver.GetAxisRange(axis).first; }

InchArea OnPage(InchArea area, const Rational& width, const Rational& length, Driver& driver) {
    const auto place = [](Rational& start, Rational& size, const Rational& page, const Rational& smallest) {
        start = std::min(std::max(start, Rational(0)), page - smallest);
        size = std::max(std::min(size, page - start), smallest);
    };
    place(area.x, area.width, width, SmallestInches(driver, Horizontal));
    place(area.y, area.length, length, SmallestInches(driver, Vertical));
    return area;
}

InchArea TurnedToScanner(Driver& driver, const InchArea& area, const Rational& width, const Rational& length) {
    const Rational right = area.x + area.width, bottom = area.y + area.length;
    RationalCorners corners{{area.x, area.y}, {right, bottom}};
    const RationalPoint page{std::max(width, right), std::max(length, bottom)};
    RotateRationalCorners(page, corners, Turn::OfSetting(driver.KorScanOrientation).Inverse());
    const auto& [start, end] = corners;
    return {start.x, start.y, end.x - start.x, end.y - start.y};
}

AreaPixels TurnedToScanner(const AreaPixels& area, const PaperPixels& paper, int orientation) {
    RECT rect{area.X, area.Y, area.X + area.Width, area.Y + area.Length};
    RotateRect(paper.OutWidth, paper.OutLength, rect, Turn::OfSetting(orientation).Inverse());
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}

const DetectedArea& FindDetectedArea(const Driver& driver) {
    const DetectedArea &front = driver.m_Sides.front.areaInImage, &back = driver.m_Sides.back.areaInImage;
    if (!front.bValid && !back.bValid) ThrowError(PixError::Software);
    return front.bValid ? front : back;
}

// Where the area that was found lies in the scanner: it has been measured from the corner of the sheet.
InchArea FoundInScanner(Driver& driver) {
    const CHardPaperSize& sheet = driver.m_HardPaperSizeDetect;
    const DirectionResult& direction = driver.Side().direction;
    InchArea area = Inches(driver.m_ScanAreaInches);
    if (driver.RecognizeDirection == 0 || direction.bDetected || direction.bRequested) {
        const ScanAreaRecord& found = driver.Side().area;
        area = {Rational(found.lX, found.lXResolution), Rational(found.lY, found.lYResolution),
                Rational(found.lWidth, found.lXResolution), Rational(found.lLength, found.lYResolution)};
    }
    area.x = area.x + sheet.ratUpperLeftX;
    area.y = area.y + sheet.ratUpperLeftY;
    return area;
}

// ---- Its place in the scanner ----

// In pixels of the second resolution, if there is one, the margin is whole as well.
int MarginPixels(int millimetres, int resolution, int resolution2) {
    const int margin = PixelsFromMillimetres(millimetres, resolution);
    return resolution2 ? margin * resolution2 / resolution * resolution / resolution2 : margin;
}

// What a negative margin leaves too little of grows to the right and down: on the page, before that is turned.
AreaPixels WithMargin(Driver& driver, const AreaPixels& area, int margin, const Rational& resolution) {
    return {area.X - margin, area.Y - margin,
            std::max(area.Width + 2 * margin, ToPixels(SmallestInches(driver, Horizontal), resolution)),
            std::max(area.Length + 2 * margin, ToPixels(SmallestInches(driver, Vertical), resolution))};
}

AreaPixels PlaceInScanner(const Driver& driver, AreaPixels area, int feedWidth, bool centred,
                          const Rational& resolution) {
    const Rational field = driver.m_MaxWidth * resolution;
    if (centred) area.X += ((field - Rational(feedWidth)) / Rational(2)).IntegerPart();
    const int left = std::max(area.X, 0), right = std::min(area.X + area.Width, field.IntegerPart());
    return {left, area.Y, std::max(right - left, 1), std::max(area.Length, 1)}; // 0 while a sheet is being measured
}
} // namespace

// Without a fixed size, as much as the sensor sees
PaperSizeInfo BexaDriver::GetPaperSize(bool asFed) {
    if (TagAutoSize == 1) {
        PaperSizeInfo field = SDK_DRIVERC::GetPaperSize(asFed);
        const bool turnedByText = IsDirectionFound(*this) && Side().direction.turn.IsSideways();
        if (turnedByText || Turn::OfSetting(DataOrientation).IsSideways()) std::swap(field.OutWidth, field.OutLength);
        return field;
    }
    const PageDimensions page = PageSize.GetPageDimensions();
    const int total = asFed ? 1 : int(TotalOrientation);
    const bool sideways = Turn::OfSetting(total).IsSideways(); // 5 to 8: the page lies on its side
    const PageDimensions out = sideways || (total >= 6 && total <= 8) ? page.Turned() : page;
    const PageDimensions fed = sideways || total == 5 ? page.Turned() : page;
    return {out.width, out.length, fed.width, fed.length};
}

void BexaDriver::GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                                  int resolution2) {
    if (resolution == 0) resolution = XResolution.Dpi();
    const bool fixedSize = TagAutoSize == 0, flatbed = fixedSize && DocumentPlace == FlatbedPlace;
    AreaPixels area{0, 0, paper.FeedWidth, paper.FeedLength};
    if (fixedSize) {
        Rational width(paper.FeedWidth, resolution), length(paper.FeedLength, resolution);
        const bool sideways = Turn::OfSetting(DataOrientation).IsSideways();
        if (sideways) std::swap(width, length);
        InchArea window = IsPageScannedWhole(*this) ? InchArea{0, 0, width, length} : HostArea(*this);
        if (asFed) {
            window = TurnedToScanner(*this, window, width, length);
            if (sideways) std::swap(width, length);
        }
        area = InPixels(OnPage(window, width, length, *this), resolution);
        area = WithMargin(*this, area, MarginPixels(ScannedMargin(*this), resolution, resolution2), resolution);
        if (!asFed) area = TurnedToScanner(area, paper, GetScanOrientation());
    } else if (IsSizeFound(*this)) {
        const bool detected = m_ScannerState.Is(bSizeHoldsForAll);
        const InchArea found = detected ? Inches(FindDetectedArea(*this)) : FoundInScanner(*this);
        area = InPixels(found, resolution);
        area.X = ToNearestPixel(found.x, resolution);
        area.Y = ToNearestPixel(found.y, resolution);
    }
    area = PlaceInScanner(*this, area, paper.FeedWidth, !flatbed, resolution);
    if (flatbed) { // its origin is the far corner
        area.X = paper.FeedWidth - (area.X + area.Width);
        area.Y = paper.FeedLength - (area.Y + area.Length);
    }
    territory.TrueImageXPositionPLUS = area.X;
    territory.TrueImageYPositionPLUS = area.Y;
    territory.TrueImageWidthPLUS = area.Width;
    territory.TrueImageLengthPLUS = area.Length;
}

void BexaDriver::GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                                   int resolution2) {
    if (resolution == 0) resolution = XResolution.Dpi();
    const auto inScanner = [&](const AreaPixels& area) {
        return PlaceInScanner(*this, area, paper.FeedWidth, true, resolution);
    };
    const auto withMargin = [&](const AreaPixels& area, int millimetres) {
        return WithMargin(*this, area, MarginPixels(millimetres, resolution, resolution2), resolution);
    };
    const Rational width(paper.OutWidth, resolution), length(paper.OutLength, resolution);
    const auto partOfPage = [&](const InchArea& part, int margin) {
        const AreaPixels area = InPixels(OnPage(part, width, length, *this), resolution);
        return inScanner(TurnedToScanner(withMargin(area, margin), paper, KorScanOrientation));
    };
    const Turn rotation = IsDirectionFound(*this) ? Side().direction.turn : Turn::OfSetting(KorScanOrientation);

    AreaPixels area;
    territory.HostArea = {};
    if (TagAutoSize == 0) {
        area = partOfPage(HostArea(*this), Marginmm);
        if (IsPageScannedWhole(*this)) {
            const AreaPixels page = partOfPage({0, 0, width, length}, ScannedMargin(*this));
            const int left = area.X - page.X, top = area.Y - page.Y;
            RECT part{left, top, left + area.Width, top + area.Length};
            RotateRect(page.Width, page.Length, part, asFed ? Turn() : rotation);
            territory.HostArea = {part.left, part.top, part.right - part.left, part.bottom - part.top};
            area = page;
        }
    } else if (OwnsScan() && m_ScannerState.Is(bSizeHoldsForAll)) {
        const DetectedArea& found = FindDetectedArea(*this);
        area = InPixels(Inches(found), resolution);
        if (found.rotation.IsSideways() != m_nWindowRotation.IsSideways()) {
            std::swap(area.X, area.Y);
            std::swap(area.Width, area.Length);
        }
        area = inScanner(withMargin(area, Marginmm));
    } else {
        area = {0, 0, paper.OutWidth, paper.OutLength};
        if (IsSizeFound(*this)) area = InPixels(Inches(m_ScanAreaInches), resolution);
        area = inScanner(TurnedToScanner(area, paper, KorScanOrientation));
    }
    if (!asFed && rotation.IsSideways()) std::swap(area.Width, area.Length);
    territory.ImageXPositionPLUS = territory.ImageYPositionPLUS = 0;
    territory.ImageWidthPLUS = area.Width;
    territory.ImageLengthPLUS = area.Length;
}
