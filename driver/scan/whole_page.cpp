#include "driver/scan/whole_page.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/steps/side_by_side.h"
#include "driver/scan/duplex_data.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"

// While the size is open nobody knows how long a line is, and a JPEG stream has no lines.
ImageBlock ReceiveBlock(Driver& d, const ImageForm& form) {
    constexpr size_t ReadSize = 0x100000;
    auto data = std::make_unique<SDKMsgDataC>(ReadSize);
    if (d.m_lImageBytes == 0) d.m_ImageTransfer = d.ReadTransferByteCalc(int(data->GetCapacity()), form);
    const TranStatus& transfer = d.m_ImageTransfer;
    const int code = d.ReadRound(*data, transfer);
    if (code != 0 && code != PixError::EndOfImage) ThrowError(code);
    if (!d.GetWindowFormat().isJpeg && !IsSizeOpen(d))
        data->SetSize(data->GetSize() / transfer.dwLineBytes * transfer.dwLineBytes);
    return {std::move(data), int(transfer.dwLineBytes), code == PixError::EndOfImage};
}

// True: that was the page's last block
static bool ReadPageBlock(Driver& d) {
    CPageImageBuffer &front = d.m_pPageFrontImageBuffer, &back = d.m_pPageBackImageBuffer;
    ImageBlock block = ReceiveBlock(d);
    const bool hasBothSides = d.m_bBothSides && d.GetDuplexType() != EachSideAStream;
    if (hasBothSides) {
        WritePageData(d, block.data, block.isLast, true);
    } else {
        WriteToPage(front, "m_pPageFrontImageBuffer.Write", block.data->GetData(), block.isLast);
        front.lLineBytes = block.lineBytes;
    }
    front.bPageComplete = block.isLast;
    back.bPageComplete = block.isLast && hasBothSides;
    return block.isLast;
}

void ReadPageToEnd(Driver& d) {
    if (d.IsPageBuffered()) return;
    BeginImage(d);
    EraseOnFailure(d, [&] {
        while (!ReadPageBlock(d)) {
        }
    });
}

void EraseSideInWork(Driver& d) { d.DataErase({d.m_bKor_Front, !d.m_bKor_Front}); }

void BeginImage(Driver& d, const ImageForm& form) {
    d.m_lImageBytes = 0;
    if (!d.m_Device.IsNoDevice()) return;
    const int lines = form.resolution ? ToPixels(d.ImageLengthInch, form.resolution) : int(d.ImageLength);
    d.m_lSimulatedPageBytes = d.GetByteSync(form) * (form.samples ? form.samples : int(d.SamplesPerPixel)) * lines;
}

// ---- Spreads ----

void PreReadPage(Driver& d, int procCode) {
    if (!SkipsBlankPages(d) && d.TagPreScan == 0 && procCode != Continuation) return;
    if (d.TagSpreadSize == 0 || d.m_pPageFrontImageBuffer.bMerged) return;
    d.RefreshSide();
    d.AskForPage();
    ReadPageToEnd(d);
    if (d.TagPreScan == 0) CopyPageToScanData(d);
    d.CheckPanelStop(procCode);
}

static void FilterHalf(Driver& d, CPageImageBuffer& half, bool isFront) {
    if (half.GetSize() == 0) return;
    d.SetupImageParameter(half.m_Parameter);
    half.m_Parameter.Set(FilterState::Front, isFront);
    half.bImageFilterDone = false; // a prescan asks again with other settings
    FilterPageData(d, half, half.m_Parameter);
}

void CopyPageToScanData(Driver& d) {
    CPageImageBuffer &left = d.m_pPageFrontImageBuffer, &right = d.m_pPageBackImageBuffer;
    if (left.bMerged) return;
    EraseOnFailure(d, [&] {
        FilterHalf(d, left, d.ReverseScanType == 0);
        FilterHalf(d, right, d.ReverseScanType != 0);
        FilterProcessScope scope(d, left.m_Parameter);
        left.pPage = CheckEdgeStrips(std::move(left.pPage), std::move(right.pPage), true, scope.Context());
    });
    left.bMerged = true;
}
