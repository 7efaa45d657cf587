// The further images of a page that the filter thread's detectors look at
#pragma once
#include <memory>

class CFilterParams;
class SDK_DRIVERC;

// Scans the kept side again for each request that lacks its image, and queues the list before the page
void MultiScan(SDK_DRIVERC& driver, std::unique_ptr<CFilterParams> requests);
