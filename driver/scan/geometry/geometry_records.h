// Areas of paper, window and image. Pixels are at the resolution of the computation.
#pragma once
#include "driver/turn.h"
#include "KorClassLib/rational.h"
#include <algorithm>

constexpr int SensorDots = 7200; // the width of the scan field, at the scanner's basic resolution

inline int ToPixels(const Rational& inches, const Rational& resolution) { return (inches * resolution).IntegerPart(); }
inline int ScaledPixels(int pixels, int resolution, int before) {
    return int(1LL * pixels * resolution / std::max(before, 1));
}
// Where a measured edge lies: a pixel shows what is in its middle. Halves go down.
inline int ToNearestPixel(const Rational& inches, const Rational& resolution) {
    const Rational pixels = inches * resolution;
    const int whole = pixels.IntegerPart();
    return whole + (pixels - Rational(whole) > Rational(1, 2));
}

struct PageDimensions {
    Rational width, length; // inches
    PageDimensions Turned() const { return {length, width}; }
};
// Out: as delivered; Feed: as it lies in the scanner
struct PaperSizeInfo {
    Rational OutWidth, OutLength, FeedWidth, FeedLength;
};
struct PaperPixels {
    int OutWidth = 0, OutLength = 0, FeedWidth = 0, FeedLength = 0;
};
struct AreaPixels {
    int X = 0, Y = 0, Width = 0, Length = 0;
    bool operator==(const AreaPixels&) const = default;
};
struct RationalPoint {
    Rational x, y;
};
struct RationalCorners {
    RationalPoint topLeft, bottomRight;
};

// The delivered image, and the area that is scanned for it
struct ImageTerritoryInfo {
    int ImageXPositionPLUS = 0, ImageYPositionPLUS = 0, ImageWidthPLUS = 0, ImageLengthPLUS = 0;
    int TrueImageXPositionPLUS = 0, TrueImageYPositionPLUS = 0, TrueImageWidthPLUS = 0, TrueImageLengthPLUS = 0;
    AreaPixels HostArea; // of an image that shows the page whole, the part that the host gets; no width: all of it

    AreaPixels GetHostArea() const {
        return HostArea.Width != 0 ? HostArea : AreaPixels{0, 0, ImageWidthPLUS, ImageLengthPLUS};
    }
};

// The sheet as the scanner measured it, in inches
struct CHardPaperSize {
    Rational ratUpperLeftX, ratUpperLeftY, ratWidth, ratLength;
    bool bValid = false;
    void Clear() { *this = {}; }
};

// The area of a page as far as it has been found
struct ScanAreaRecord {
    int lX = 0, lY = 0, lWidth = 0, lLength = 0, lXResolution = 0, lYResolution = 0;
    bool bSizeNotice = false;    // the size has been found
    bool bSheetRelative = false; // measured from the sheet's corner, not from the scanner's
};

struct DetectedArea {
    Rational X, Y, Width, Length; // inches
    bool bValid = false;
    Turn rotation; // of the window that it was found in
};
