#include "driver/FilterProcess/pipeline.h"
#include "driver/FilterProcess/image_helpers.h"
#include "driver/FilterProcess/steps/steps.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/large_buffer.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/session/messages.h"
#include <algorithm>
#include <span>

namespace {
struct Step {
    FilterStep* run;            // null: only a dump; the scanner does such work itself
    const char* dump = nullptr; // value of the General key that asks for a dump of the result
};

// clang-format off
constexpr Step BlockSteps[] = {
    {FLTRowWindow},
    {FLTGamma},
    {FLTMedian},
    {FLTBinarize},
    {FLTBinFilter},
    {FLTAddon},
};

constexpr Step PageSteps[] = {
    {FLTRowWindow, "RowDebug"},
    {FLTGamma,     "GammaDebug"},
    {nullptr,      "AverageDebug"},
    {nullptr,      "EdgeDebug"},
    {FLTMedian,    "GFltDebug"},
    {FLTAddon,     "AddonDebug"},
    {FLTPageSize,  "SizeDebug"},
    {FLTImageMask, "MaskDebug"},
    {FLTPageArea},
    {nullptr,      "StrechDebug"},
    {FLTBinarize,  "BinDebug"},
    {FLTBinFilter, "FltDebug"},
    {nullptr,      "MirrorDebug"},
    {FLTRotate90,  "Rotate90"},
};

// Each result has a second dump, which only JPEG pages give.
constexpr Step JpegSteps[] = {
    {nullptr,      "RowDebug"},   {nullptr, "RowDebugJpeg"},
    {FLTAddon,     "AddonDebug"}, {nullptr, "AddonDebugJpeg"},
    {FLTPageSize,  "SizeDebug"},  {nullptr, "SizeDebugJpeg"},
    {FLTImageMask, "MaskDebug"},  {nullptr, "MaskDebugJpeg"},
    {FLTPageArea},
};
// clang-format on

ImagePtr RunSteps(std::span<const Step> steps, ImagePtr image, FilterParameter& parameter, FilterContext& context,
                  int flags) {
    for (const Step& step : steps) {
        if (step.run) image = step.run(std::move(image), parameter, context, flags);
        if (!image) ThrowError(PixError::NoMemory);
        if (step.dump) context.DumpImage(*image, step.dump);
    }
    return image;
}

// The record's width is rounded up, the scanner's lines are not.
int WidthOfLines(const FilterParameter& parameter) {
    const int bits = parameter.BitsPerSample * parameter.TrueSamplesPerPixel;
    return bits > 0 ? std::min(parameter.Width, parameter.GetInputLineSync() * 8 / bits) : parameter.Width;
}

void DescribeImage(CImageInfo& image, const FilterParameter& parameter) {
    image.SetResolution((parameter.XRes / parameter.ImageWidthRatio).IntegerPart(),
                        (parameter.YRes / parameter.ImageLengthRatio).IntegerPart());
    image.SetPolarity(parameter.Photo == 0);
}

uintptr_t Address(const FilterParameter& parameter) { return reinterpret_cast<uintptr_t>(&parameter); }
} // namespace

// The image works in the memory of the message.
ImagePtr CreateImageInfoFromMessage(SDKMsgDataC& data, const FilterParameter& parameter) {
    const int line = parameter.GetInputLineSync(), lines = line > 0 ? int(data.GetSize()) / line : 0;
    if (lines == 0) return nullptr;
    // The steps want grey and colour with black as 0, which is how the scanner sent them.
    const bool isAsScanned = parameter.BitsPerSample == 8 && parameter.Photo == 0 && data.CancelComplement();
    ImagePtr image = CreateImageInfoOnMessage(data, WidthOfLines(parameter), line, lines, parameter.BitsPerSample,
                                              parameter.TrueSamplesPerPixel);
    DescribeImage(*image, parameter);
    if (isAsScanned) image->SetPolarity(false);
    return image;
}

ImagePtr CreateImageInfoFromBuffer(CLargeBuffer& page, const FilterParameter& parameter) {
    const int line = parameter.GetInputLineSync();
    if (line <= 0) ThrowError(PixError::Software);
    ImagePtr image = ReadImageFromLargeBuffer(page, WidthOfLines(parameter), line, int(page.GetSize()) / line,
                                              parameter.BitsPerSample, parameter.TrueSamplesPerPixel);
    DescribeImage(*image, parameter);
    return image;
}

ImagePtr CreateWhiteLines(int lines, const FilterParameter& parameter) {
    auto white = std::make_unique<CImageInfo>(WidthOfLines(parameter), parameter.GetInputLineSync(), lines,
                                              parameter.BitsPerSample, parameter.TrueSamplesPerPixel, 0);
    DescribeImage(*white, parameter);
    if (!white->IsWhiteZero()) white->Invert();
    return white;
}

// 1-bit images go on with white as 0, all others with black as 0.
ImagePtr PreFilterBlock(ImagePtr image, const FilterParameter& parameter) {
    if (!image) return nullptr;
    const bool isBiLevel = image->GetBitsPerPixel() == 1;
    if (parameter.Photo == 1 && isBiLevel) image->SetBlackIsZero(false);
    if (parameter.Photo == 0 && !isBiLevel) image->SetBlackIsZero(true);
    return FLT12BitTo16BitB(std::move(image));
}

ImagePtr BlockFilterProcess(ImagePtr block, FilterParameter& parameter, FilterContext& context, bool isLast) {
    if (!block) return nullptr;
    WriteDriverLogF("BlockFilterProcess Start  pTIP=0x%08zx", Address(parameter));
    CFilter& lines = context.m_cfFilter;
    int flags = lines.GetLevel() == 0 ? FirstBlock : 0;
    if (lines.AddLevel(block->GetHeight()) >= parameter.Length || isLast) flags |= LastBlock;
    block = RunSteps(BlockSteps, std::move(block), parameter, context, flags);
    block = FLTFinish(std::move(block), parameter, context, flags);
    if (flags & LastBlock) lines.SetLevel(0);
    WriteDriverLog("BlockFilterProcess End");
    return block;
}

ImagePtr PageFilterProcess(ImagePtr page, FilterParameter& parameter, FilterContext& context) {
    if (!page) return nullptr;
    WriteDriverLogF("PageFilterProcess Start  pTIP=0x%08zx", Address(parameter));
    page = RunSteps(PageSteps, std::move(page), parameter, context, AllOfPage);
    if (context.readBarcodes) context.readBarcodes(*page, parameter, context.pRequests);
    page = FLTFinish(std::move(page), parameter, context, AllOfPage);
    WriteDriverLog("PageFilterProcess End");
    return page;
}

ImagePtr JpegFilterProcess(ImagePtr page, FilterParameter& parameter, FilterContext& context) {
    page = RunSteps(JpegSteps, std::move(page), parameter, context, FirstBlock | LastBlock);
    if (context.readBarcodes) context.readBarcodes(*page, parameter, context.pRequests);
    return page;
}
