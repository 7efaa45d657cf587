// The data of a page on their way to the host: read from the scanner, or from the buffer where the page is kept
#include "driver/FilterProcess/filter_process.h"
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/duplex_data.h"
#include "driver/scan/queue_traffic.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/round_up.h"
#include <algorithm>

namespace {
// The filtered page takes the place of what the scanner delivered.
void TakeFilteredPage(CPageImageBuffer& page) {
    if (!page.bImageFilterDone) return;
    if (!page.pPage) ThrowError(PixError::Software);
    page.Clear();
    WriteToPage(page, "lpImageData->Write", {page.pPage->GetBuffer(), page.pPage->GetSize()}, true);
    page.lLineBytes = page.pPage->Sync();
    page.bImageFilterDone = false;
    page.pPage.reset();
}

// The next lines that fit, all of them whole and padded. A JPEG stream has none.
DataMsgPtr NextBlock(CPageImageBuffer& page, bool isJpeg, int lineUnit) {
    constexpr size_t BlockSize = 0x10000;
    auto data = std::make_unique<SDKMsgDataC>(BlockSize);
    const size_t left = page.GetSize() - page.GetPointer();
    if (isJpeg) {
        data->SetSize(std::min(left, BlockSize));
        page.Read(data->GetData().data(), data->GetSize());
        return data;
    }
    const size_t lineBytes = page.lLineBytes;
    const size_t paddedLine = RoundUp(lineBytes, std::max(lineUnit, 1));
    if (paddedLine == 0 || paddedLine > BlockSize) ThrowError(PixError::Software);
    const size_t lines = std::min(BlockSize / paddedLine, left / lineBytes);
    data->SetSize(lines * paddedLine);
    const Bytes bytes = data->GetData();
    std::ranges::fill(bytes, static_cast<unsigned char>(0));
    for (size_t line = 0; line < lines; ++line) page.Read(&bytes[line * paddedLine], lineBytes);
    return data;
}

bool IsReadToEnd(const CPageImageBuffer& page, bool isJpeg) {
    return page.GetSize() - page.GetPointer() < size_t(isJpeg ? 1 : page.lLineBytes);
}

void PutImageData(Driver& d, DataMsgPtr data, bool isLast) {
    WriteBinaryImage(data->GetData(), isLast, d.GetWindowFormat().isJpeg);
    d.PutBuffer(d.m_qScan, std::move(data));
}

// Both send one message and answer whether the page ends with it.
bool ReplayBlock(Driver& d, CPageImageBuffer& page) {
    TakeFilteredPage(page);
    DataMsgPtr data = NextBlock(page, d.GetWindowFormat().isJpeg, d.m_lByteSync);
    const bool isComplete = IsReadToEnd(page, d.GetWindowFormat().isJpeg);
    PutImageData(d, std::move(data), isComplete);
    if (isComplete) {
        if (page.EndorserText && !std::exchange(d.m_bEndorserStringBuilt, true))
            PutCarried(d, std::make_unique<SDKMsgTagAsciiC>(TagId::LastPageEndorser, *page.EndorserText));
        const bool isFront = &page == &d.m_pPageFrontImageBuffer;
        d.DataErase({.front = isFront, .back = !isFront || d.TagSpreadSize != 0});
    }
    return isComplete;
}

bool ReadBlock(Driver& d) {
    ImageBlock block = ReceiveBlock(d);
    if (d.m_bBothSides) WritePageData(d, block.data, block.isLast, false);
    PutImageData(d, std::move(block.data), block.isLast);
    if (block.isLast && d.m_bBothSides) KeepBackPage(d);
    return block.isLast;
}

// Behind its last window, a side is no longer to come.
void PageProcessingDone(Driver& d) {
    if (!IsLastWindowOfSide(d)) return;
    WriteDriverLogF("%s Page Processing Done", d.m_bKor_Front ? "Front" : "Back");
    d.m_PageProcessingSides.of(d.m_bKor_Front) = false;
}
} // namespace

void SDK_DRIVERC::ScanReadDataFirst(MsgPtr&, int) {
    m_ManualFeedPanelWait.Stop();
    PatchCodeBatchPartitionProc();
}

void SDK_DRIVERC::ScanReadData(MsgPtr&, int flags) { RunStep(&SDK_DRIVERC::ScanReadDataProc, flags); }

void SDK_DRIVERC::ScanReadDataProc(int) {
    WriteDriverLog("ScanReadData START");
    LogWindowGeometry("ScanReadData START");
    MeasureAheadonpagescanByScanReadData();
    const bool isComplete = IsPageBuffered() ? ReplayBlock(*this, GetPageImageBuffer()) : ReadBlock(*this);
    if (isComplete) {
        ++m_lPagesScanned;
        PageProcessingDone(*this);
        WriteDriverLog("ScanReadData PIX_ERR_ENDZONE");
        ThrowError(PixError::EndOfZone);
    }
    WriteDriverLog("ScanReadData END");
}
