// What the thresholder's layer of the scan queue gets from the scan, and shares with the library
#pragma once
#include "sdklib/session/messages.h"
#include "sdklib/stream/thresholder.h"
#include "sdklib/tag_ids.h"

// Stands before a window's other tags and goes no further than the layer.
class SDKMsgThresholderC : public SDKMsgTagLongC {
public:
    explicit SDKMsgThresholderC(SDKThresholderC& context) : SDKMsgTagLongC(TagId::Thresholder, 0), m_Context(context) {}
    SDKThresholderC& m_Context;
};

// What the library is told of a page, and what it tells
struct ThresholderPage {
    int size = 24;
    const void* source = nullptr;
    int sourceBytes = 0, width = 0, length = 0, format = 0, bits = 0, kind = 0, unit = 0, reserved1 = 0;
    int xResolution = 0, yResolution = 0, reserved2[5]{};
    void* output = nullptr;
    int outputSize = 0, outputBytes = 0, outputWidth = 0, reserved3 = 0, outputLength = 0, reserved4 = 0;
    int outputXResolution = 0, outputYResolution = 0, reserved5[13]{};
};
static_assert(sizeof(void*) != 4 || (sizeof(ThresholderPage) == 156 && offsetof(ThresholderPage, format) == 20));
static_assert(sizeof(void*) != 4 ||
              (offsetof(ThresholderPage, output) == 68 && offsetof(ThresholderPage, outputXResolution) == 96));
