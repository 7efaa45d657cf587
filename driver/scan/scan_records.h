// Small records of the scan steps
#pragma once
#include "driver/turn.h"
#include "KorClassLib/rational.h"

// The area that a window had when its batch began
struct BatchScanSize {
    Rational XPosition, YPosition, Width, Length;
};

// The settings that decide whether a page kept from the last scan can still be used
struct ImageParameterRecord {
    int lMode = 0, lXResolution = 0;
    Rational X, Y, Width, Length;
    int lMargin = 0, lDeskew = 0; // they widen the area
    int nScanSide = 0, lScanAhead = 0, lSpread = 0, lRotation = 0, lFrontWindows = 0, lBackWindows = 0;
    int lPreScan = 0, lDirection = 0, lBarcode = 0, lPatchCode = 0, lCompression = 0, lReversed = 0;
    bool operator==(const ImageParameterRecord&) const = default;
};

// The size of one read
struct TranStatus {
    unsigned dwLines = 0, dwLineBytes = 0, dwTranByteCount = 0;
};

struct DirectionResult {
    bool bRequested = false, bDetected = false;
    Turn turn; // of the text
};
