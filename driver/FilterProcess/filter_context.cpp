#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/log/driver_log.h"
#include <algorithm>

int FilterContext::GetSetting(const char* name, int fallback) const {
    return pGeneral ? static_cast<int>(pGeneral->GetDword(name, fallback)) : fallback;
}

int FilterContext::GetSettingWithin(int least, int most, const char* name, int fallback) const {
    return std::clamp(GetSetting(name, fallback), least, most);
}

std::string FilterContext::GetText(const char* name) const { return pGeneral ? pGeneral->GetString(name) : ""; }

std::string FilterContext::NextDumpPath(const char* name) const {
    const int number = GetSetting(name);
    if (number == 0) return {};
    pGeneral->SetDword(number + 1U, name);
    return InTempFolder(FormatText("%s%03d", name, number));
}

void FilterContext::DumpImage(const CImageInfo& image, const char* name) const { SaveImage(image, NextDumpPath(name)); }
