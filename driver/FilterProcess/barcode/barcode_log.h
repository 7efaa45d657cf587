// The user's list of barcodes: a line of comma-separated values for each page that has any
#pragma once
#include "driver/FilterProcess/barcode/barcode.h"
#include <span>

// A file that cannot be opened loses the line; the scan goes on.
void AppendToBarcodeLog(const std::string& path, std::span<const Barcode> barcodes);
