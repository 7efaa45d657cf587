#include "driver/scan/duplex_data.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/sdk_driver.h"

enum SplitMode { FrontOnly = 1, BackOnly, FrontAndBack, BackAndFront }; // one more than the sides of TagReadPage

static DataMsgPtr TakeSide(ConstBytes stream, size_t start, size_t step, size_t lineBytes, size_t sideBytes) {
    auto side = std::make_unique<SDKMsgDataC>(stream.size() / lineBytes * sideBytes);
    unsigned char* to = side->GetData().data();
    for (; stream.size() >= lineBytes; stream = stream.subspan(lineBytes))
        for (size_t i = 0; i < sideBytes; ++i) *to++ = stream[start + i * step];
    return side;
}

std::pair<DataMsgPtr, DataMsgPtr> SplitReadData(DataMsgPtr source, int type, int frontBytes, int backBytes, int mode) {
    if (mode == FrontOnly) return {std::move(source), nullptr};
    if (!source || mode < FrontOnly || mode > BackAndFront || (type != EachLine && type != EachByte))
        ThrowError(PixError::Software);
    const auto take = [&](bool first) {
        const size_t start = first ? 0 : type == EachLine ? frontBytes : 1;
        return TakeSide(source->GetData(), start, type == EachLine ? 1 : 2, frontBytes + backBytes,
                        first ? frontBytes : backBytes);
    };
    if (mode == BackOnly) return {nullptr, take(false)};
    return {take(mode == FrontAndBack), take(mode == BackAndFront)};
}

void WritePageData(Driver& d, DataMsgPtr& data, bool last, bool keepsFront) {
    if (d.GetDuplexType() == EachSideAStream) return;
    constexpr int Sides = SidesCode::BackFirst | SidesCode::BothSides;
    const int readPage = d.TagReadPage;
    if (readPage & ~(Sides | SidesCode::SkipBlank)) ThrowError(PixError::Unknown);
    const int lineBytes = d.GetByteSync();
    auto [first, second] =
        SplitReadData(std::move(data), d.GetDuplexType(), lineBytes, lineBytes, FrontOnly + int(readPage & Sides));
    const auto keep = [&](CPageImageBuffer& page, const char* logName, const SDKMsgDataC& part) {
        WriteToPage(page, logName, part.GetData(), last);
        page.lLineBytes = lineBytes;
    };
    if (first && second && keepsFront) keep(d.m_pPageFrontImageBuffer, "m_pPageFrontImageBuffer.Write", *first);
    if (first && second) keep(d.m_pPageBackImageBuffer, "m_pPageBackImageBuffer.Write", *second);
    data = first ? std::move(first) : std::move(second);
}

void KeepBackPage(Driver& d) {
    if (d.GetDuplexType() == EachSideAStream) return;
    if (d.TagReadPage == SidesCode::BackFirst) return d.ClearPageBuffers(BothSidesOfSheet);
    d.ClearPageBuffers({.front = true});
    d.m_pPageBackImageBuffer.SetPointer(0);
    d.m_pPageBackImageBuffer.bPageComplete = true;
    d.m_pPageBackImageBuffer.lLineBytes = d.GetByteSync();
}
