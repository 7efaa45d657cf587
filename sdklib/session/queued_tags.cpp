// Settings that arrive with a page: they go on to the next module, and the driver's own take them over.
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <memory>

namespace {

struct Colour {
    unsigned short red, green, blue;
};

// So many levels of each colour, red changing slowest
Colour MixedColour(int entry, int levels) {
    const auto level = [=](int step) { return static_cast<unsigned short>(step % levels * 65535 / (levels - 1)); };
    return {level(entry / levels / levels), level(entry / levels), level(entry)};
}

// The host's side gets the palette itself: three planes of levels, unused entries black.
void SendPalette(SDKDriverBaseC& driver) {
    const bool eightBits = driver.m_pBitsPerSampleTag && driver.m_pBitsPerSampleTag->GetLong(0) == 8;
    const bool sixBits = driver.m_pScanBitsPerPixelTag && driver.m_pScanBitsPerPixelTag->GetLong(0) == 6;
    const int entries = eightBits ? 256 : 16;
    const int levels = !eightBits ? 2 : sixBits ? 4 : 6;

    struct Free {
        void operator()(void* block) const { isis::FreeShared(block); }
    };
    const std::unique_ptr<unsigned short, Free> palette(
        static_cast<unsigned short*>(isis::AllocateShared(3 * entries * sizeof(unsigned short))));
    if (!palette) ThrowError(PixError::NoMemory);
    unsigned short* const red = palette.get();
    for (int i = 0; i < entries; ++i) {
        const Colour colour = i < levels * levels * levels ? MixedColour(i, levels) : Colour{};
        red[i] = colour.red;
        red[entries + i] = colour.green;
        red[2 * entries + i] = colour.blue;
    }
    driver.SendNext(PixDrv::SetLength, TagId::ColorMap, 3 * entries);
    driver.SendNext(PixDrv::SetArray, TagId::ColorMap | 3 * entries << 16, reinterpret_cast<intptr_t>(red));
}

int* FindKeptCounter(SDKDriverBaseC& driver, int id) {
    constexpr int CounterTags[] = {1763, 1770, 1771, 1772};
    const int* const found = std::ranges::find(CounterTags, id);
    return found == std::end(CounterTags) ? nullptr : &driver.m_aKeptCounters[found - CounterTags];
}

// The next module's error counts only after the driver's own setting has its value. Any other answer would pass for a
// count of bytes where the host waits for data.
template <class Set> void Apply(SDKDriverBaseC& driver, int id, bool passOn, int message, intptr_t value, Set set) {
    const int answer = passOn ? driver.SendNext(message, id, value) : 0;
    SDKTagBaseC* const tag = driver.FindTagNE(id);
    if (tag && tag->IsSticky()) set(*tag);
    if (answer < 0) ThrowError(answer);
}

void LogLong(SDKDriverBaseC& driver, int id, int value) {
    if (const SDKTagBaseC* const tag = driver.FindTagNE(id))
        SDKDebugPrint(AppLog, "In SDK_MSG_TAG_LONG (wTag=%d, Name=%s, Sticky=%d, lValue=%d)", id, tag->GetName(),
                      tag->IsSticky(), value);
    else
        SDKDebugPrint(AppLog, "In SDK_MSG_TAG_LONG (wTag=%d, lValue=%d).  tag forwards only, not created in driver", id,
                      value);
}
} // namespace

static void ApplyLong(SDKDriverBaseC& driver, const SDKMsgTagLongC& message, bool passOn) {
    const int id = message.m_wTagId;
    SDKDebugPrint(AppLog, "Got SDK_MSG_TAG_LONG (wTag=%d, lValue=%d)", id, message.m_lValue);
    if (id == TagId::ColorMap) return SendPalette(driver);
    if (IsSDKDebugOn(AppLog)) LogLong(driver, id, message.m_lValue);
    if (id == TagId::ImageWidth) driver.m_lToldWidth = message.m_lValue;
    if (id == TagId::ImageLength) driver.m_lToldLength = message.m_lValue;
    if (int* const kept = FindKeptCounter(driver, id)) *kept = message.m_lValue;
    Apply(driver, id, passOn, PixDrv::SetLong, message.m_lValue,
          [&](SDKTagBaseC& tag) { tag.SetLong(0, message.m_lValue); });
}

void SDKDriverBaseC::ApplyTagMessage(MsgPtr message, bool passOn) {
    switch (message->GetMsgType()) {
    case SDK_MSG_TAG_LONG: return ApplyLong(*this, static_cast<const SDKMsgTagLongC&>(*message), passOn);
    case SDK_MSG_TAG_RAT: {
        const auto& rational = static_cast<const SDKMsgTagRatC&>(*message);
        const int id = rational.m_wTagId;
        const Rational& value = rational.m_Value;
        SDKDebugPrint(AppLog, "Got SDK_MSG_TAG_RAT with wTag=%d, ratValue=%d/%d", id, value.num, value.den);
        RationalPair pair = value;
        return Apply(*this, id, passOn, PixDrv::SetRational, reinterpret_cast<intptr_t>(&pair),
                     [&](SDKTagBaseC& tag) { tag.SetRational(0, pair); });
    }
    case SDK_MSG_TAG_ASCII: {
        const auto& ascii = static_cast<const SDKMsgTagAsciiC&>(*message);
        SDKDebugPrint(AppLog, "Got SDK_MSG_TAG_ASCII (wTag=%d, lpszValue=\"%s\")", ascii.m_wTagId,
                      ascii.m_Text.c_str());
        return Apply(*this, ascii.m_wTagId, passOn, PixDrv::SetAscii, reinterpret_cast<intptr_t>(ascii.m_Text.c_str()),
                     [&](SDKTagBaseC& tag) { tag.SetAscii(ascii.m_Text); });
    }
    default: ThrowError(PixError::Software);
    }
}
