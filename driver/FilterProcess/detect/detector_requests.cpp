// Which detectors want a copy of a page
#include "driver/FilterProcess/filter_parameter.h"
#include "driver/FilterProcess/libraries/barcode_detect.h"
#include "driver/FilterProcess/libraries/width_detect.h"

// Each is built only to say what it needs, which also shows early that its library is missing.
void FilterParameter::AddDetectorRequests(CFilterParams& requests) const {
    if (Is(FilterState::AutoSize)) requests.AddRequester(CWidthDetect(true));
    if (Is(FilterState::Barcode)) requests.AddRequester(CBarcodeDetect());
}
