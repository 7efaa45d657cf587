#include "driver/FilterProcess/debug_images.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/shared_library.h"

std::string InTempFolder(const std::string& name) {
    const std::string folder = GetTempFolder();
    return folder.empty() ? folder : folder + name;
}

void SaveImage(const CImageInfo& image, const std::string& path) {
    if (path.empty()) return;
    if (image.GetBps() == 16)
        image.SaveTiff((path + ".tif").c_str());
    else
        image.SaveBmp((path + ".bmp").c_str());
}

void SaveDebugImage(const CImageInfo& image, const char* name) {
    if (AreImageDumpsOn()) SaveImage(image, InTempFolder(name));
}
