// The data of a page on their way to the host: read from the scanner, or from the buffer where the page is kept
#include "driver/log/driver_log.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include <cstdlib>

void SDK_DRIVERC::ScanReadDataFirst(MsgPtr&, int) {
    m_ManualFeedPanelWait.Stop();
    PatchCodeBatchPartitionProc();
}

void SDK_DRIVERC::ScanReadData(MsgPtr&, int flags) {
    try {
        RunStep(&SDK_DRIVERC::ScanReadDataProc, flags);
    } catch (int code) {
        if (code == PixError::EndOfZone && IsTwainHost() && !std::exchange(m_bTwainPageEndDone, true)) {
            HelperSaveBuffer();
            if (std::exchange(m_bTwainExecBatchSep, false)) TwainExecBatchSep(false);
        }
        throw;
    }
}

void SDK_DRIVERC::ScanReadDataProc(int flags) {
    WriteDriverLog("ScanReadData START");
    LogWindowGeometry("ScanReadData START");
    m_lStepArgument = flags;
    if (IsTwainHost() && m_bTwainExecBatchSep && !m_bTwainPageEndDone) {
        try {
            TwainExecBatchSep(true);
        } catch (int) {
            HelperSaveBuffer();
            m_bTwainPageEndDone = true;
            m_bTwainExecBatchSep = false;
            throw;
        }
    }
    MeasureAheadonpagescanByScanReadData();
    const bool isComplete = IsPageBuffered() ? ReplayBlock(GetPageImageBuffer()) : ReadBlock();
    if (isComplete) {
        ++m_lPagesScanned;
        PageProcessingDone();
        WriteDriverLog("ScanReadData PIX_ERR_ENDZONE");
        ThrowError(PixError::EndOfZone);
    }
    WriteDriverLog("ScanReadData END");
}

void SDK_DRIVERC::PutImageData(DataMsgPtr data, bool isLast) {
    WriteBinaryImage(data->GetData(), isLast, GetWindowFormat().isJpeg);
    PutBuffer(m_qScan, std::move(data));
}

// Both send one message and answer whether the page ends with it.
bool SDK_DRIVERC::ReplayBlock(CPageImageBuffer& page) {
    WriteImageData(page);
    DataMsgPtr data = AllocateBlockBuffer(page);
    const bool isComplete = page.bEndReached;
    PutImageData(std::move(data), isComplete);
    if (isComplete) {
        if (page.EndorserText && !std::exchange(m_bEndorserStringBuilt, true))
            PutCarried(std::make_unique<SDKMsgTagAsciiC>(TagId::LastPageEndorser, *page.EndorserText));
        const bool isFront = &page == &m_pPageFrontImageBuffer;
        DataErase({.front = isFront, .back = !isFront || TagSpreadSize != 0});
    }
    return isComplete;
}

bool SDK_DRIVERC::ReadBlock() {
    ImageBlock block = ReceiveBlock(*this);
    if (m_bBothSides) WritePageData(block.data, block.isLast, false, true);
    PutImageData(std::move(block.data), block.isLast);
    if (block.isLast && m_bBothSides && GetDuplexType() != EachSideAStream) KeepBackPage();
    return block.isLast;
}

// The back came with the front, line by line. It is the next page.
void SDK_DRIVERC::KeepBackPage() {
    if (TagReadPage == SidesCode::BackFirst) return ClearPageBuffers(BothSidesOfSheet);
    ClearPageBuffers({.front = true});
    m_pPageBackImageBuffer.SetPointer(0);
    m_pPageBackImageBuffer.bPageComplete = true;
    m_pPageBackImageBuffer.lLineBytes = GetByteSync();
}

// Behind its last window, a side is no longer to come.
void SDK_DRIVERC::PageProcessingDone() {
    const bool isSecond = m_bDuplexScanType && !IsFirstScanSide();
    if (m_bReSamplingNotErase || std::abs(m_nWindow) != (isSecond ? WindowCountBack : WindowCountFront)) return;
    WriteDriverLogF("%s Page Processing Done", m_bKor_Front ? "Front" : "Back");
    (m_bKor_Front ? m_PageProcessingSides.front : m_PageProcessingSides.back) = false;
}

void SDK_DRIVERC::ClearPageBuffers(FrontBackFlags sides) {
    if (sides.front) m_pPageFrontImageBuffer.Reset();
    if (sides.back) m_pPageBackImageBuffer.Reset();
}
