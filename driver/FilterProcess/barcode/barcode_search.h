// The search of one page, which the barcode thread carries out
#pragma once
#include "driver/FilterProcess/barcode/barcode.h"
#include "driver/FilterProcess/barcode/barcode_thread.h"
#include <vector>

// Takes the barcode reader's copy of the page out of the requests; without one it searches the page itself.
// Lying codes come first. When the reader is late or the caller gives up, the answer is what was found until then.
// PixError::NoMemory when the library had none: the page must not pass for one without barcodes.
std::vector<Barcode> FindBarcodes(BarcodeThread& reader, const CImageInfo& page,
                                  const std::shared_ptr<const DETECT_BARCODE_INFO>& wanted, CFilterParams* requests,
                                  const std::function<bool()>& givesUp);
