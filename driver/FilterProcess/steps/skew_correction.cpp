// Deskew
#include "driver/FilterProcess/libraries/pexlor.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/critical_section.h"
#include <optional>

namespace {
constexpr char DumpName[] = "DebugDeskew";

CCritSec g_DeskewLock; // for all drivers of the process: they share the library and its results

struct PaperSize {
    int width, length;
};

std::optional<PaperSize> Straighten(CImageInfo& destination, CImageInfo& source, const FilterContext& context) {
    const CCritSecLock lock(g_DeskewLock);
    CPexlor pexlor;
    context.DumpImage(source, DumpName);
    pexlor.SetMode(source, true);
    const bool hasFailed = pexlor.RemoveSlant(destination, source) != 0;
    const PaperSize paper{pexlor.GetWidth(), pexlor.GetHeight()};
    WriteDriverLogF("FLTSkewCorrection  slant=%.2f", pexlor.GetSlant());
    if (hasFailed || context.GetSetting("DebugDeskewError") != 0) return {};
    return paper;
}

// So that the library finds ground to the right of any paper
void BlackenLastColumns(CImageInfo& image) {
    constexpr int Columns = 3;
    for (int x = image.GetWidth() - Columns; x < image.GetWidth(); ++x) image.FillColumn(x, 0, image.GetHeight(), 0);
}

ImagePtr CutToSize(ImagePtr image, int width, int length) {
    image = PadWhite(std::move(image), width, length);
    image->SetWidth(width);
    image->SetHeight(length);
    image->AlignLines(4);
    return image;
}

ImagePtr CorrectSkew(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    const bool isAutoSize = parameter.Is(FilterState::AutoSize);
    const bool isMirrored = parameter.IsFrontSide() && parameter.Is(FilterState::Spread);
    const bool whiteIsZero = image->IsWhiteZero();
    BlackenLastColumns(*image);
    if (isMirrored) image->Mirror();
    if (image->GetBitsPerPixel() == 1) image->SetBlackIsZero(true);
    // Not before black is 0: white lines would pass for paper.
    if (!isAutoSize) image = PadWithZeros(std::move(image), parameter.Length);

    ImagePtr straight = image->CloneFormat();
    if (const std::optional<PaperSize> paper = Straighten(*straight, *image, context)) {
        image = std::move(straight);
        image->SetWhiteIsZero(whiteIsZero);
        context.DumpImage(*image, DumpName);
        parameter.PaperWidth = paper->width;
        parameter.PaperLength = paper->length;
        if (isAutoSize) {
            parameter.TrueWidth = paper->width;
            parameter.TrueLength = paper->length;
            WriteDriverLogF("FLTSkewCorrection  TrueWidth=%d, TrueLength=%d", paper->width, paper->length);
        }
        image = CutToSize(std::move(image), parameter.TrueWidth, parameter.TrueLength);
        if (isMirrored) image->Mirror();
    } else {
        straight.reset();
        if (context.GetSetting("DeskewFailMessage") != 0) MessageBoxA(nullptr, "Deskew fail", nullptr, MB_OK);
        image->SetWhiteIsZero(whiteIsZero);
        if (isMirrored) image->Mirror();
        parameter.Set(FilterState::Deskew, false);
        image = FLTRowWindow(std::move(image), parameter, context, flags); // which left the cut to the deskew
    }
    context.DumpImage(*image, DumpName);
    parameter.Width = image->GetWidth();
    parameter.Length = image->GetHeight();
    return image;
}
} // namespace

ImagePtr FLTSkewCorrection(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || !parameter.Is(FilterState::Deskew)) return image;
    return NullOnFailure([&] { return CorrectSkew(std::move(image), parameter, context, flags); });
}
