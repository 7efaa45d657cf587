#include "driver/FilterProcess/barcode/barcode_search.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/rational.h"
#include "KorClassLib/throw_error.h"

namespace {
// The reader gets an image of its own, with 1 bit a pixel and white as 0: the page goes on to the host.
ImagePtr ImageToRead(ImagePtr copy, const CImageInfo& page) {
    constexpr int MiddleGrey = 128;
    CImageInfo source = CImageInfo::View(copy ? *copy : page);
    SaveDebugImage(source, "barcode");
    if (source.GetBps() == 1) {
        if (!copy) copy = page.Clone();
        copy->SetWhiteIsZero(true);
        return copy;
    }
    ImagePtr biLevel =
        std::make_unique<CImageInfo>(CImageInfo::Aligned(source.GetWidth(), source.GetHeight(), 1, 1, 0));
    biLevel->SetResolution(source.GetXResolution(), source.GetYResolution());
    CBinalise(korip::FixedThreshold, MiddleGrey).Process(*biLevel, source);
    return biLevel;
}

Rational Ratio(int resolution, int before) { return resolution && before ? Rational(resolution, before) : Rational(1); }
int Scaled(int pixels, const Rational& scale) { return (Rational(pixels) * scale).IntegerPart(); }

RECT InImage(const RECT& area, const CImageInfo& page, const CImageInfo& image) {
    const Rational x = Ratio(image.GetXResolution(), page.GetXResolution());
    const Rational y = Ratio(image.GetYResolution(), page.GetYResolution());
    return {Scaled(area.left, x), Scaled(area.top, y), Scaled(area.right, x), Scaled(area.bottom, y)};
}

Barcode OnPage(const korbar::Item& item, const Rational& scale) {
    const auto& [left, top, right, bottom] = item.place;
    return {item.type,
            IsBadStringPtrA(item.text, ~0u) ? std::nullopt : std::optional<std::string>(item.text),
            {Scaled(left, scale), Scaled(top, scale), Scaled(right - left, scale), Scaled(bottom - top, scale)}};
}

std::vector<unsigned> Passes(unsigned orientations) {
    if (orientations == (korbar::Lying | korbar::Standing)) return {korbar::Lying, korbar::Standing};
    return {orientations};
}
} // namespace

std::vector<Barcode> FindBarcodes(BarcodeThread& reader, const CImageInfo& page,
                                  const std::shared_ptr<const DETECT_BARCODE_INFO>& wanted, CFilterParams* requests,
                                  const std::function<bool()>& givesUp) {
    const auto job = std::make_shared<BARCODE_REQUEST>(wanted);
    if (IsDriverLogOn()) job->detector.SetDebugProc([](const char* text) { WriteDriverLog(text); });
    job->pImage = ImageToRead(requests ? requests->TakePageByTag(job->detector.GetTagId()) : nullptr, page);
    job->search.rcSearchArea = InImage(wanted->rcSearchArea, page, *job->pImage);
    const Rational scale = Ratio(page.GetXResolution(), job->pImage->GetXResolution());

    std::vector<Barcode> found;
    for (const unsigned orientation : Passes(wanted->dwOrientation)) {
        if (found.size() >= wanted->dwMaxCount) break;
        job->search.dwOrientation = orientation;
        job->search.dwMaxCount = wanted->dwMaxCount - unsigned(found.size());
        const std::optional<int> count = reader.Read(job, givesUp);
        if (!count) break;
        if (*count == korbar::NoMemory) ThrowError(PixError::NoMemory);
        for (int index = 0; index < *count; ++index) found.push_back(OnPage(*job->detector.GetItem(index), scale));
        job->detector.ReleaseInfo();
    }
    return found;
}
