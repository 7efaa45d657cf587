// Runs the filter steps over a page, whole or block by block
#include "driver/FilterProcess/filter_steps.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
struct Step {
    ImagePtr (Driver::*run)(ImagePtr, FilterParameter&, int flags);
    const char* dump; // registry value: the number of the next dump of its result; 0 or missing: none
};
constexpr Step Steps[] = {{&Driver::FLTRowWindow, "RowDebug"}};

void DumpImage(Driver& driver, const CImageInfo& image, const char* name) {
    DWORD number = 0;
    if (!driver.m_lpregGeneral || driver.m_lpregGeneral->QueryDword(number, name) != 0 || number == 0) return;
    char folder[256] = "", file[320];
    GetTempPathA(sizeof folder, folder);
    const bool isDeep = image.GetBps() == 16;
    std::snprintf(file, sizeof file, "%s%s%03u.%s", folder, name, number, isDeep ? "tif" : "bmp");
    isDeep ? image.SaveTiff(file) : image.SaveBmp(file);
    driver.m_lpregGeneral->SetDword(number + 1, name);
}

void DescribeImage(CImageInfo& image, const FilterParameter& parameter) {
    image.SetResolution((parameter.XRes / parameter.ImageWidthRatio).IntegerPart(),
                        (parameter.YRes / parameter.ImageLengthRatio).IntegerPart());
    image.SetPolarity(parameter.Photo == 0);
}
} // namespace

// One context for the filter thread, one for all others; those do not filter at the same time.
FilterContext& SDK_DRIVERC::GetFilterContext() {
    return m_FilterContexts[GetCurrentThreadId() == m_dwFilterThreadId ? 0 : 1];
}

void SDK_DRIVERC::BeginFilterProcess(FilterParameter& parameter) {
    FilterContext& context = GetFilterContext();
    parameter.FilterIndex = static_cast<int>(&context - m_FilterContexts);
    WriteDriverLogF("BeginFilterProcess Width=%d Length=%d XRes=%d nFilterIndex=%d", parameter.Width, parameter.Length,
                    int(parameter.XRes.IntegerPart()), parameter.FilterIndex);
    context = {std::make_unique<CFilter>(), 0};
}
void SDK_DRIVERC::EndFilterProcess() {
    GetFilterContext() = {};
    WriteDriverLog("EndFilterProcess");
}

// 1-bit images go on with white as 0, all others with black as 0.
ImagePtr SDK_DRIVERC::PreFilterBlock(ImagePtr image, FilterParameter& parameter) {
    if (!image) return nullptr;
    const bool isBiLevel = image->GetBitsPerPixel() == 1;
    if (parameter.Photo == 1 && isBiLevel) image->SetBlackIsZero(false);
    if (parameter.Photo == 0 && !isBiLevel) image->SetBlackIsZero(true);
    return image;
}

ImagePtr SDK_DRIVERC::BlockFilterProcess(ImagePtr block, FilterParameter& parameter) {
    FilterContext& context = m_FilterContexts[parameter.FilterIndex];
    if (!context.pFilter) ThrowError(PixError::Software);
    if (!block) return nullptr;
    int flags = 0;
    if (context.lLines == 0) flags |= FirstBlock;
    context.lLines += block->GetHeight();
    if (context.lLines >= parameter.Length) flags |= LastBlock;
    for (const Step& step : Steps) block = (this->*step.run)(std::move(block), parameter, flags);
    block = FLTFinish(std::move(block), parameter, flags);
    if (!block) ThrowError(PixError::NoMemory);
    if (flags & LastBlock) context.lLines = 0;
    return block;
}

ImagePtr SDK_DRIVERC::PageFilterProcess(ImagePtr page, FilterParameter& parameter) {
    if (!page) return nullptr;
    constexpr int flags = FirstBlock | LastBlock | WholePage;
    WriteDriverLog("PageFilterProcess Start");
    for (const Step& step : Steps) {
        page = (this->*step.run)(std::move(page), parameter, flags);
        if (page) DumpImage(*this, *page, step.dump);
    }
    page = FLTFinish(std::move(page), parameter, flags);
    if (!page) ThrowError(PixError::NoMemory);
    WriteDriverLog("PageFilterProcess End");
    return page;
}

// The image works in the memory of the message.
ImagePtr SDK_DRIVERC::CreateImageInfoFromMessage(SDKMsgDataC& data, const FilterParameter& parameter) {
    const int line = parameter.GetInputLineSync(), lines = line > 0 ? int(data.GetSize()) / line : 0;
    if (lines == 0) return nullptr;
    auto image = std::make_unique<CImageInfo>(
        CImageInfo::OnBufferEx(parameter.Width, line, lines, parameter.BitsPerSample, parameter.TrueSamplesPerPixel, 0,
                               data.Detach(), static_cast<unsigned>(line * lines)));
    DescribeImage(*image, parameter);
    return image;
}

ImagePtr SDK_DRIVERC::CreateImageInfoFromBuffer(CLargeBuffer& page, const FilterParameter& parameter) {
    const int line = parameter.GetInputLineSync();
    if (line <= 0) ThrowError(PixError::Software);
    auto image = std::make_unique<CImageInfo>(parameter.Width, line, int(page.GetSize()) / line,
                                              parameter.BitsPerSample, parameter.TrueSamplesPerPixel, 0);
    page.SetPointer(0);
    page.Read(image->GetBuffer(), std::min(page.GetSize(), image->GetSize()));
    DescribeImage(*image, parameter);
    return image;
}
