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

// Null: no paper is found.
ImagePtr Straighten(CImageInfo& source, bool isSheetsBox, pexlor::Info& paper, const FilterContext& context) {
    ImagePtr straight = source.CloneFormat();
    const CCritSecLock lock(g_DeskewLock);
    CPexlor pexlor;
    context.DumpImage(source, DumpName);
    pexlor.SetMode(source, true, isSheetsBox);
    const bool hasFailed = pexlor.RemoveSlant(*straight, source) != 0;
    WriteDriverLogF("FLTSkewCorrection  slant=%.2f", pexlor.GetSlant());
    if (hasFailed || context.GetSetting("DebugDeskewError") != 0) return nullptr;
    paper = pexlor.GetInfo();
    return straight;
}

bool IsPaper(const CImageInfo& image, int x, int y) {
    constexpr int LightestGround = 64;
    if (image.GetBps() == 1) return (image.GetBit(x, y) != 0) != image.IsWhiteZero();
    return image.GetPixelAddress(x, y)[image.GetSpp() / 2] > LightestGround; // green is the lightest
}

// The library must find ground to the right of any paper. The page itself loses nothing to it.
void PutGroundAtTheRight(CImageInfo& image, int pageEnd) {
    bool losesPaper = false;
    for (int x = std::max(image.GetWidth() - GroundColumns, 0); x < std::min(pageEnd, image.GetWidth()); ++x)
        for (int y = 0; y < image.GetHeight() && !losesPaper; ++y) losesPaper = IsPaper(image, x, y);
    if (losesPaper) {
        image.SetWidth(image.GetWidth() + GroundColumns);
        image.AlignLines(4);
    }
    for (int x = image.GetWidth() - GroundColumns; x < image.GetWidth(); ++x)
        image.FillColumn(x, 0, image.GetHeight(), 0);
}

// A head or a left side as dark as the ground is missing in the paper that the library finds. But paper as wide as its
// page is also as long, and paper that ends with its page at the right begins with it. Handed no more than the box in
// which such a sheet lies, the library keeps all of it.
std::optional<ImageArea> BoxOfDarkSheet(const CImageInfo& image, const ImageArea& page, const pexlor::Info& paper) {
    const double angle = paper.slant * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const double lean = -paper.height * sine, fall = paper.width * sine;
    double left = paper.x + std::min(lean, 0.0), right = paper.x + paper.width * cosine + std::max(lean, 0.0);
    double top = paper.y + std::min(fall, 0.0), bottom = paper.y + paper.height * cosine + std::max(fall, 0.0);
    const double across = page.width * cosine + page.height * std::abs(sine); // of a sheet as large as the page
    const double farLeft = page.x + (page.width - across) / 2;
    const int narrow = PixelsFromMillimetres(2, image.GetXResolution());
    if (std::abs(page.width - paper.width) <= 4 * narrow && top - page.y > narrow) {
        const double hidden = (top - page.y) * std::abs(sine); // of a side's corner
        top = page.y, left -= hidden, right += hidden;
    } else if (farLeft + across - right <= narrow && left - farLeft > 4 * narrow) {
        const double hidden = (left - farLeft) * std::abs(sine);
        left = farLeft, top -= hidden, bottom += hidden;
    } else {
        return {};
    }
    const int x = std::max(int(left), 0), y = std::max(int(top), 0);
    return ImageArea{x, y, std::min(int(right) + 1, image.GetWidth()) - x,
                     std::min(int(bottom) + 1, image.GetHeight()) - y};
}

// Where the page lies on the straight paper. It goes by its middle, but not beyond an edge of paper that is larger;
// smaller paper lies in the page's corner.
ImageArea PlaceOnPaper(const ImageArea& page, const pexlor::Info& paper) {
    const double angle = paper.slant * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const double x = page.x + page.width / 2.0 - paper.x, y = page.y + page.height / 2.0 - paper.y;
    const auto start = [](double middle, int size, int paperSize) {
        return std::clamp(int(std::lround(middle - size / 2.0)), 0, std::max(paperSize - size, 0));
    };
    return {start(x * cosine + y * sine, page.width, paper.width),
            start(y * cosine - x * sine, page.height, paper.height), page.width, page.height};
}

// Sheets are cut a little smaller than their size, and of a crooked one the library leaves out the lines that show
// ground too. The page would end with black lines: the last of the paper is repeated there. A few pixels keep the tone
// of a pattern of dots, and are too few to show print twice.
void RepeatPaperUpTo(CImageInfo& image, int pageEnd, int pageBottom, const pexlor::Info& paper) {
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
    const bool isMeasured = isAutoSize || parameter.YPosition == 0; // else the image is larger than the page
    const bool isMirrored = parameter.IsFrontSide() && parameter.Is(FilterState::Spread);
    const bool whiteIsZero = image->IsWhiteZero();
    const int scannedWidth = image->GetWidth();
    PutGroundAtTheRight(*image, isAutoSize ? scannedWidth : parameter.XPosition + parameter.TrueWidth);
    if (isMirrored) image->Mirror();
    if (image->GetBitsPerPixel() == 1) image->SetBlackIsZero(true);
    // Not before black is 0: white lines would pass for paper.
    if (!isAutoSize) image = PadWithZeros(std::move(image), parameter.Length);

    const int left = isMirrored ? image->GetWidth() - parameter.XPosition - parameter.TrueWidth : parameter.XPosition;
    ImageArea page{left, parameter.YPosition, parameter.TrueWidth, parameter.TrueLength};
    pexlor::Info paper;
    if (ImagePtr straight = Straighten(*image, isMeasured && image->GetBps() == 1, paper, context)) {
        if (const auto box = isMeasured ? std::nullopt : BoxOfDarkSheet(*image, page, paper)) {
            CutTo(*image, *box, 4);
            if (const ImagePtr whole = Straighten(*image, true, paper, context)) {
                straight->Paste(*whole, 0, 0);
                paper.x += box->x;
                paper.y += box->y;
            }
        }
        image = std::move(straight);
        image->SetWhiteIsZero(whiteIsZero);
        context.DumpImage(*image, DumpName);
        if (isAutoSize) {
            page = {0, 0, paper.width, paper.height};
            parameter.TrueWidth = paper.width;
            parameter.TrueLength = paper.height;
            WriteDriverLogF("FLTSkewCorrection  TrueWidth=%d, TrueLength=%d", paper.width, paper.height);
        } else {
            page = PlaceOnPaper(page, paper);
        }
        parameter.PaperWidth = paper.width - page.x;
        parameter.PaperLength = paper.height - page.y;
        image = PadWhite(std::move(image), page.x + page.width, page.y + page.height);
        if (!isAutoSize) RepeatPaperUpTo(*image, page.x + page.width, page.y + page.height, paper);
        CutTo(*image, page, 4);
        if (isMirrored) image->Mirror();
    } else {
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
