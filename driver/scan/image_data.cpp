// Messages with image data: their size and their sides
#include "driver/FilterProcess/filter_process.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/round_up.h"
#include <algorithm>

namespace {
constexpr size_t ReadSize = 0x100000, BlockSize = 0x10000;
enum SplitMode { FrontOnly = 1, BackOnly, FrontAndBack, BackAndFront };
} // namespace

DataMsgPtr SDK_DRIVERC::AllocateReadBuffer() { return std::make_unique<SDKMsgDataC>(ReadSize); }

DataMsgPtr SDK_DRIVERC::AllocateBlockBuffer(CPageImageBuffer& page) {
    auto data = std::make_unique<SDKMsgDataC>(BlockSize);
    const size_t left = page.GetSize() - page.GetPointer();
    if (GetWindowFormat().isJpeg) {
        page.bEndReached = left <= BlockSize;
        data->SetSize(std::min(left, BlockSize));
        page.Read(data->GetData().data(), data->GetSize());
        return data;
    }
    const size_t lineBytes = page.lLineBytes;
    const size_t paddedLine = RoundUp(lineBytes, std::max(m_lByteSync, 1));
    if (paddedLine == 0 || paddedLine > BlockSize) ThrowError(PixError::Software);
    const size_t lines = std::min(BlockSize / paddedLine, left / lineBytes);
    page.bEndReached = left - lines * lineBytes < lineBytes;
    data->SetSize(lines * paddedLine);
    const Bytes bytes = data->GetData();
    std::ranges::fill(bytes, static_cast<unsigned char>(0));
    for (size_t line = 0; line < lines; ++line) page.Read(&bytes[line * paddedLine], lineBytes);
    return data;
}

// ---- Both sides in one stream ----

static DataMsgPtr TakeSide(ConstBytes stream, size_t start, size_t step, size_t lineBytes, size_t sideBytes) {
    auto side = std::make_unique<SDKMsgDataC>(stream.size() / lineBytes * sideBytes);
    unsigned char* to = side->GetData().data();
    for (; stream.size() >= lineBytes; stream = stream.subspan(lineBytes))
        for (size_t i = 0; i < sideBytes; ++i) *to++ = stream[start + i * step];
    return side;
}

std::pair<DataMsgPtr, DataMsgPtr> SDK_DRIVERC::SplitReadData(DataMsgPtr source, int frontBytes, int backBytes,
                                                             int mode) {
    if (mode == FrontOnly) return {std::move(source), nullptr};
    const int type = GetDuplexType();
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

void SDK_DRIVERC::WritePageData(DataMsgPtr& data, bool last, bool writeFront, bool writeBack, int splitMode) {
    if (GetDuplexType() == EachSideAStream) return;
    constexpr int Sides = SidesCode::BackFirst | SidesCode::BothSides;
    const int readPage = TagReadPage;
    if (splitMode == 0 && (readPage & ~(Sides | SidesCode::SkipBlank))) ThrowError(PixError::Unknown);
    const int mode = splitMode == 0              ? FrontOnly + int(readPage & Sides)
                     : splitMode <= BackAndFront ? splitMode
                                                 : FrontAndBack;
    const int lineBytes = GetByteSync();
    auto [first, second] = SplitReadData(std::move(data), lineBytes, lineBytes, mode);
    const auto keep = [&](CPageImageBuffer& page, const char* logName, const SDKMsgDataC& part) {
        WriteToPage(page, logName, part.GetData(), last);
        page.lLineBytes = lineBytes;
    };
    if (first && second && writeFront) keep(m_pPageFrontImageBuffer, "m_pPageFrontImageBuffer.Write", *first);
    if (first && second && writeBack) keep(m_pPageBackImageBuffer, "m_pPageBackImageBuffer.Write", *second);
    data = first ? std::move(first) : std::move(second);
}

// The filtered page takes the place of what the scanner delivered.
void SDK_DRIVERC::WriteImageData(CPageImageBuffer& page) {
    if (!page.bImageFilterDone) return;
    if (!page.pPage) ThrowError(PixError::Software);
    page.Clear();
    WriteToPage(page, "lpImageData->Write", {page.pPage->GetBuffer(), page.pPage->GetSize()}, true);
    page.lLineBytes = page.pPage->Sync();
    page.bImageFilterDone = false;
    page.pPage.reset();
}
