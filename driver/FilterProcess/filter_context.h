// What the filter steps may know beside the page, and what they keep from block to block. It lives for one page.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "KorClassLib/registry_key.h"
#include <functional>
#include <memory>
#include <string>
#include <utility>

class FilterParameter;

struct FilterContext {
    CFilter m_cfFilter; // keeps the image library loaded; its level counts the lines that came in blocks
    std::unique_ptr<CFilter> m_cfBin, m_cfBinFilter, m_cfMedian, m_cfAddon; // each made by its step, at first use

    CRegistryKey* pGeneral = nullptr;        // the driver's General key: switches for the developer
    std::string moduleName;                  // without its extension
    std::pair<int, int> preDetectThresholds; // of the model, for finding the paper
    CFilterParams* pRequests = nullptr;      // the page's further images, if it has any
    // Given the finished page; only the filter thread has one
    std::function<void(const CImageInfo& page, FilterParameter& parameter, CFilterParams* requests)> readBarcodes;

    // Values of the General key
    int GetSetting(const char* name, int fallback = 0) const;
    int GetSettingWithin(int least, int most, const char* name, int fallback = 0) const; // else the nearer of the two
    std::string GetText(const char* name) const;
    // <temporary folder><name>007 when the value of that name is 7, which then counts on. Empty while it is 0.
    std::string NextDumpPath(const char* name) const;
    void DumpImage(const CImageInfo& image, const char* name) const; // to that path
};
