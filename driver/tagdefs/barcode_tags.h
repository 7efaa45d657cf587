// Barcode reading, in the order of the registry
#pragma once
#include "driver/tagdefs/bar_type.h"

struct BarcodeTags {
    explicit BarcodeTags(Driver& driver);
    void SearchWholePage();

    LongTag BarcodeEnable;
    TextTag BarcodeParameters;
    BarTypeC BarType;
    ListCountC BarTypeCount;
    LongTag TwainBarType, Barcode25, Barcode39, Barcode128, BarcodeCodabar, BarcodeUpcA;
    LongTag BarcodeEan8, BarcodeUpcE, BarcodeEan13, BarcodeAddon2, BarcodeAddon5, BarcodeUpc, BarcodeEan;
    LongTag Barcode39Ex, Barcode39Ascii, BarcodeCodabarEx, BarcodeCodabarStSp, BarChecksumCode25;
    LongTag BarOutputChecksumCode25, BarOutputChecksumUpcA, BarOutputHeaderUpcA, BarOutputChecksumUpcE;
    LongTag BarOutputHeaderUpcE, BarChecksumCodabar, BarOutputChecksumCodabar, BarChecksumCode39;
    LongTag BarOutputChecksumCode39, BarOutputStSpCode39, BarAddonUpc, BarAddonEan, BarCodabarMethod;
    CountedListC BarSearchOrientation;
    ListCountC BarOrientationCount;
    LongTag BarSearchOrientationEx, BarAutoReadFront;
    LongTag BarAutoReadBack, BarSearchCount, BarSearchArea, BarSearchX, BarSearchY, BarSearchXEnd;
    LongTag BarSearchYEnd, BarSpaceEnable, BarDataType, BarDataXPosition, BarDataYPosition, BarDataWidth;
    LongTag BarDataLength;
    TextTag BarDataText, BarLogFile;
};
