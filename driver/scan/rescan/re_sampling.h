// Re-sampling: the scanner keeps a sheet, scanned once as fine as anybody needs it, and sends it again in each form
// that is asked for. For the scan thread, or whoever runs its steps.
#pragma once
#include "driver/FilterProcess/image_request.h"
#include "driver/scan/rescan/heavy_image.h"

class SDK_DRIVERC;

std::unique_ptr<CFilterParams> CollectImageRequests(SDK_DRIVERC& driver); // of the detectors, for the side in work
bool IsReSamplingOn(SDK_DRIVERC& driver, const CFilterParams& requests);  // decided once for a scan
bool NeedsImageAnalysis(SDK_DRIVERC& driver);
bool SkipsBlankPages(SDK_DRIVERC& driver);
bool SeparatesByPatchCode(SDK_DRIVERC& driver);
bool ReadsBarcodes(SDK_DRIVERC& driver);

// The form that serves all windows and detectors
ImageRequest GetHeavistImageScan(SDK_DRIVERC& driver, const HEAVYIMAGEINFO& windows, const CFilterParams& requests);
ImageRequest GetPageRequest(SDK_DRIVERC& driver); // the form in which the scanner sends the selected window
void StartHeaviestScan(SDK_DRIVERC& driver, const CFilterParams& requests);
void CreateFilterParams(SDK_DRIVERC& driver); // decides for the next sheet; starts its scan if it is re-sampled

enum BiLevelMode { PlainBiLevel, EnhancedText, Dithered }; // how a request for 1 bit is met

// SCAN, or RESCAN of the side in work once the sheet is kept. Without a request: in the form of the selected window.
void AskForImage(SDK_DRIVERC& driver, const ImageRequest* request = nullptr, BiLevelMode biLevelMode = PlainBiLevel);
void ReScanPage(SDK_DRIVERC& driver); // asks for the host's image of a kept side, unless that is buffered

// RESCAN and SCAN with the common scan mode; no scan needs these two
void ReScanWindow(SDK_DRIVERC& driver, int resolution, int samples, int bits);
void ReScanScanAhead(SDK_DRIVERC& driver, const ImageRequest& request);
