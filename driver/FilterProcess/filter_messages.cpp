// What the filter thread makes of the messages around a page's data
#include "driver/FilterProcess/filter_messages.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include <algorithm>
#include <cstring>

namespace {
using P = FilterParameter;

// Settings that describe the scanned data go no further: the host gets those of the finished image. The queue tells
// some of them again behind the page's description, where it has changed how the pixels are stored.
struct StoredTag {
    int id;
    int P::*value;
    bool passedOn;
};
constexpr StoredTag StoredTags[] = {{TagId::ImageWidth, &P::Width, false},
                                    {TagId::ImageLength, &P::Length, false},
                                    {TagId::BitsPerSample, &P::BitsPerSample, false},
                                    {TagId::Compression, &P::Comp, true},
                                    {TagId::PhotoMetric, &P::Photo, false},
                                    {TagId::SamplesPerPixel, &P::SamplesPerPixel, false},
                                    {TagId::PlanarConfiguration, &P::Planar, false}};
} // namespace

static bool ApplyForwardTag(SDKMsgTagLongC& message, FilterParameter& parameter) {
    if (auto page = SDKMsgTagRecordC<FilterParameter>::Take(message)) {
        page->XRes = parameter.XRes; // told before: exchanged on a page that comes turned
        page->YRes = parameter.YRes;
        parameter = std::move(*page);
        return true;
    }
    if (auto info = SDKMsgTagRecordC<ADDONINFO>::Take(message)) return parameter.lpAddonInfo = std::move(info), true;
    if (message.m_wTagId == TagId::ProcessThisPage) return true;
    const auto* const tag = std::ranges::find(StoredTags, message.m_wTagId, &StoredTag::id);
    if (tag == std::end(StoredTags)) return false;
    parameter.*tag->value = message.m_lValue;
    return !tag->passedOn;
}
static void ApplyForwardRational(const SDKMsgTagRatC& message, FilterParameter& parameter) {
    if (message.m_wTagId == TagId::XResolution) parameter.XRes = message.m_Value;
    if (message.m_wTagId == TagId::YResolution) parameter.YRes = message.m_Value;
}

bool HandleFilterMessage(SDKMsgC& message, FilterParameter& parameter) {
    switch (message.GetMsgType()) {
    case SDK_MSG_TAG_LONG: return ApplyForwardTag(static_cast<SDKMsgTagLongC&>(message), parameter);
    case SDK_MSG_TAG_RAT: ApplyForwardRational(static_cast<SDKMsgTagRatC&>(message), parameter); return false;
    case SDK_MSG_ERROR: return static_cast<SDKMsgErrorC&>(message).m_nCode == 0;
    default: return false;
    }
}

bool IsProcessThisPageMessage(const SDKMsgC& message) {
    if (message.GetMsgType() != SDK_MSG_TAG_LONG) return false;
    const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
    return tag.m_wTagId == TagId::ProcessThisPage && tag.m_lValue != 0;
}

// ---- The finished image, to the host ----

void SendImageParameter(Driver& driver, const FilterParameter& parameter) {
    WriteDriverLog("CustomFilterPages Image Parameter Send");
    if (driver.m_bEnding) ThrowError(PixError::Software);
    const auto send = [&](int id, int value) {
        driver.PutBuffer(driver.m_qExtra, std::make_unique<SDKMsgTagLongC>(id, value));
    };
    const bool colour = parameter.TrueSamplesPerPixel == 3;
    send(TagId::BitsPerSample, parameter.TrueBitsPerSample);
    send(TagId::SamplesPerPixel, parameter.TrueSamplesPerPixel);
    send(TagId::PhotoMetric, colour ? 2 : 0);
    if (colour) send(TagId::PlanarConfiguration, 1);
    send(TagId::ImageWidth, parameter.GetFinalWidth());
    send(TagId::ImageLength, parameter.GetFinalLength());
}

void SendData(Driver& driver, DataMsgPtr data) {
    if (driver.m_bEnding) ThrowError(PixError::Software);
    driver.PutBuffer(driver.m_qExtra, std::move(data));
}

static void SendInPortions(Driver& driver, ConstBytes bytes, size_t largest) {
    while (!bytes.empty()) {
        auto portion = std::make_unique<SDKMsgDataC>(std::min(bytes.size(), largest));
        std::memcpy(portion->GetData().data(), bytes.data(), portion->GetSize());
        bytes = bytes.subspan(portion->GetSize());
        SendData(driver, std::move(portion));
    }
}

// A block of lines travels on in its own memory; only a page that is worked on as a whole has to be cut up.
void SendImageData1M(Driver& driver, ImagePtr image, const FilterParameter& parameter) {
    if (!image) return;
    constexpr size_t Largest = 0x100000;
    if (image->GetSpp() != 1 && image->GetSpp() != 3) ThrowError(PixError::Unknown);
    if (image->GetSpp() == 1 && image->IsWhiteZero() != (parameter.Photo == 0)) image->Invert();
    const size_t size = image->GetSize();
    if (size <= Largest)
        if (BlockMemory pixels = image->DetachBuffer())
            return SendData(driver, std::make_unique<SDKMsgDataC>(std::move(pixels), size));
    SendInPortions(driver, {image->GetBuffer(), size}, Largest);
}

// ---- No scan needs these ----

void SendImageData8K(Driver& driver, const CImageInfo& image) {
    SendInPortions(driver, {image.GetBuffer(), image.GetSize()}, 0x2000);
}
void SendImageData64K(Driver& driver, const SDKMsgDataC& data) { SendInPortions(driver, data.GetData(), 0x10000); }
