// The paper in the scanner, and the limits of the sizes that the user makes
#include "driver/sdk_driver.h"

PaperSizeInfo SDK_DRIVERC::GetPaperSize(bool) {
    if (TagAutoSize == 1) { // the largest area, as the sheet is not measured
        const InquiryInfo scanner = Inquiry();
        const Rational width(SensorDots, scanner.GetBasicX());
        const Rational length(scanner.WindowLength, scanner.GetBasicY());
        if (IsPageRotationOn()) return {length, width, width, length};
        return {width, length, width, length};
    }
    const PageDimensions page = PageSize.GetPageDimensions(), fed = PageSize.GetOrientedSize();
    return {page.width, page.length, fed.width, fed.length};
}

PaperPixels SDK_DRIVERC::GetPaperSizePixels(int resolution, bool asFed) {
    const PaperSizeInfo size = GetPaperSize(asFed);
    const int x = resolution ? resolution : XResolution.Dpi(), y = resolution ? resolution : YResolution.Dpi();
    return {ToPixels(size.OutWidth, x), ToPixels(size.OutLength, y), ToPixels(size.FeedWidth, x),
            ToPixels(size.FeedLength, y)};
}
