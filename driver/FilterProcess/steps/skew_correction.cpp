// Deskew
#include "driver/FilterProcess/libraries/pexlor.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/critical_section.h"
#include "KorClassLib/millimetres.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace {
constexpr char DumpName[] = "DebugDeskew";

CCritSec g_DeskewLock; // for all drivers of the process: they share the library and its results

std::optional<StraightPaper> Straighten(CImageInfo& destination, CImageInfo& source, const ImageArea* page, bool isBox,
                                        const FilterContext& context) {
    const CCritSecLock lock(g_DeskewLock);
    CPexlor pexlor;
    context.DumpImage(source, DumpName);
    pexlor.SetMode(source, true);
    if (page) pexlor.SetPage(*page, isBox);
    const bool hasFailed = pexlor.RemoveSlant(destination, source) != 0;
    const StraightPaper paper = pexlor.GetPaper();
    WriteDriverLogF("FLTSkewCorrection  slant=%.2f", paper.slant);
    if (hasFailed || context.GetSetting("DebugDeskewError") != 0) return {};
    return paper;
}

// The library must find ground to the right of any paper. The page itself loses nothing to it.
void PutGroundAtTheRight(CImageInfo& image, int pageEnd) {
    if (pageEnd > image.GetWidth() - GroundColumns) {
        image.SetWidth(image.GetWidth() + GroundColumns);
        image.AlignLines(4);
    }
    for (int x = image.GetWidth() - GroundColumns; x < image.GetWidth(); ++x)
        image.FillColumn(x, 0, image.GetHeight(), 0);
}

// Where the page lies on the straight paper. It goes by its middle, but not beyond an edge of paper that is larger;
// smaller paper lies in the page's corner.
ImageArea PlaceOnPaper(const ImageArea& page, const StraightPaper& paper) {
    const auto start = [](double middle, int size, int paperSize) {
        return std::clamp(int(std::lround(middle - size / 2.0)), 0, std::max(paperSize - size, 0));
    };
    if (!paper.corner) // it was fed in the page's middle, and began at the page's top
        return {start(paper.width / 2.0, page.width, paper.width), 0, page.width, page.height};
    const double angle = paper.slant * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const double x = page.x + page.width / 2.0 - paper.corner->x, y = page.y + page.height / 2.0 - paper.corner->y;
    return {start(x * cosine + y * sine, page.width, paper.width),
            start(y * cosine - x * sine, page.height, paper.height), page.width, page.height};
}

// Sheets are cut a little smaller than their size, and of a crooked one the library leaves out the lines that show
// ground too. The page would end with black lines: the last of the paper is repeated there. A few pixels keep the tone
// of a pattern of dots, and are too few to show print twice.
void RepeatPaperUpTo(CImageInfo& image, int pageEnd, int pageBottom, const StraightPaper& paper) {
    constexpr int WidestMillimetres = 2, Last = 4;
    const auto isNearlyThere = [](int missing, int resolution) {
        return missing > 0 && missing <= PixelsFromMillimetres(WidestMillimetres, resolution);
    };
    if (isNearlyThere(pageEnd - paper.width, image.GetXResolution())) {
        const ImagePtr last = NewImageLike(image, Last, image.GetHeight());
        last->Paste(image, Last - paper.width, 0);
        for (int x = paper.width; x < pageEnd; x += Last) image.Paste(*last, x, 0);
    }
    if (isNearlyThere(pageBottom - paper.height, image.GetYResolution())) {
        const ImagePtr last = NewImageLike(image, image.GetWidth(), Last);
        last->Paste(image, 0, Last - paper.height);
        for (int y = paper.height; y < pageBottom; y += Last) image.Paste(*last, 0, y);
    }
}

ImagePtr CorrectSkew(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    const bool isAutoSize = parameter.Is(FilterState::AutoSize);
    const bool isMirrored = parameter.IsFrontSide() && parameter.Is(FilterState::Spread);
    const bool whiteIsZero = image->IsWhiteZero();
    const int scannedWidth = image->GetWidth();
    ImageArea page{0, 0, scannedWidth, image->GetHeight()};
    if (!isAutoSize) page = {parameter.XPosition, parameter.YPosition, parameter.TrueWidth, parameter.TrueLength};
    PutGroundAtTheRight(*image, page.x + page.width);
    if (isMirrored) {
        image->Mirror();
        page.x = image->GetWidth() - page.x - page.width;
    }
    if (image->GetBitsPerPixel() == 1) image->SetBlackIsZero(true);
    // Not before black is 0: white lines would pass for paper.
    if (!isAutoSize) image = PadWithZeros(std::move(image), parameter.Length);

    ImagePtr straight = image->CloneFormat();
    const bool isBox = isAutoSize || parameter.Is(FilterState2::Measured);
    const ImageArea* const knownPlace = isBox || !parameter.Is(FilterState2::Turned) ? &page : nullptr;
    if (const std::optional<StraightPaper> paper = Straighten(*straight, *image, knownPlace, isBox, context)) {
        image = std::move(straight);
        image->SetWidth(scannedWidth);
        image->SetWhiteIsZero(whiteIsZero);
        context.DumpImage(*image, DumpName);
        if (isAutoSize) {
            page = {0, 0, paper->width, paper->height};
            parameter.TrueWidth = paper->width;
            parameter.TrueLength = paper->height;
            WriteDriverLogF("FLTSkewCorrection  TrueWidth=%d, TrueLength=%d", paper->width, paper->height);
        } else {
            page = PlaceOnPaper(page, *paper);
        }
        parameter.PaperWidth = paper->width - page.x;
        parameter.PaperLength = paper->height - page.y;
        image = PadWhite(std::move(image), page.x + page.width, page.y + page.height);
        if (!isAutoSize) RepeatPaperUpTo(*image, page.x + page.width, page.y + page.height, *paper);
        CutTo(*image, page, 4);
        if (isMirrored) image->Mirror();
    } else {
        straight.reset();
        if (context.GetSetting("DeskewFailMessage") != 0) MessageBoxA(nullptr, "Deskew fail", nullptr, MB_OK);
        image->SetWhiteIsZero(whiteIsZero);
        if (isMirrored) image->Mirror();
        image->SetWidth(scannedWidth);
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
