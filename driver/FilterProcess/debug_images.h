// Images for the developer, in the temporary folder. A failure is not reported: the scan goes on.
#pragma once
#include "KorClassLib/image_info.h"
#include <string>

std::string InTempFolder(const std::string& name);                // empty: there is no such folder
void SaveImage(const CImageInfo& image, const std::string& path); // adds .bmp, or .tif with 16 bits; no path: nothing
void SaveDebugImage(const CImageInfo& image, const char* name);   // only with WriteImage in setscan.ini
