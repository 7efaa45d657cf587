// New jobs within a stack: who may ask for one, and how the host learns of it
#include "driver/scan/batch_separation.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/FilterProcess/image_helpers.h"
#include "driver/FilterProcess/steps/jpeg_page.h"
#include "driver/log/driver_log.h"
#include "driver/scan/queue_traffic.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/round_up.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/session/batch_separation.h"
#include <algorithm>

namespace {
DataMsgPtr Zeros(size_t bytes) {
    DataMsgPtr data = CreateSDKMsgDataC(bytes);
    std::ranges::fill(data->GetData(), static_cast<unsigned char>(0));
    return data;
}

bool ApplyPatchCodeResult(Driver& d, int code) {
    d.m_PatchResult = {.bDetected = true, .bBatchSep = code != 0, .lCode = code};
    if (code != 0) d.m_PatchResult.lSepKind = StartsJobItself(code) ? JobSep::NoStopEject : d.m_lDetectJobSepMode;
    return d.m_PatchResult.bBatchSep;
}

// The deskew moves the paper into a corner: its far edges are no longer those of the page.
int SheetExtent(int paper, int page, int image) {
    const int whole = std::max(page, image);
    return paper > 0 ? std::min(paper, whole) : whole;
}

// The edge is named for the sheet as it was fed; the image may have been turned since.
int FindPatchCode(Driver& d, CPageImageBuffer& page, bool assumeUpright) {
    const FilterParameter& form = page.m_Parameter;
    CImageInfo image = CImageInfo::View(*page.pPage);
    image.SetPolarity(page.pPage->IsWhiteZero() != form.IsReversed());
    SaveDebugImage(image, "patchcode");
    const int turn = d.KorScanOrientation;
    const PatchSearch search{.xRes = image.GetXResolution(),
                             .yRes = image.GetYResolution(),
                             .pageWidth = SheetExtent(form.PaperWidth, form.ScanPageWidth, image.GetWidth()),
                             .pageLength = SheetExtent(form.PaperLength, form.ScanPageLength, image.GetHeight()),
                             .pageOrientation = turn,
                             .width = image.GetWidth(),
                             .length = image.GetHeight(),
                             .detOrientation = ((assumeUpright ? 1 : turn) + d.PatchOrientation - 2) % 4 + 1,
                             .patchTypes = d.DetectPatchType};
    return DetectPatchCode(image, search, d.Marginmm);
}
} // namespace

bool DetectPatchCodeSeparator(Driver& d, CPageImageBuffer& page, bool assumeUpright) {
    int code = std::exchange(d.m_lDeferredPatchCode, 0);
    if (d.IsFirstScanSide()) {
        code = page.pPage ? FindPatchCode(d, page, assumeUpright) : 0;
        // A sheet that stays in the batch separates behind its second side.
        if (!StartsJobItself(code) && d.TagBlankSkip != 0 && JobSep::KeepsSheet(d.m_lDetectJobSepMode))
            std::swap(code, d.m_lDeferredPatchCode);
    } else if (code == 0) {
        return false;
    }
    if (StartsJobItself(code)) d.m_bSeparatorDetected = true;
    return ApplyPatchCodeResult(d, code);
}

void CScannerSeparation::SetNone() {
    WriteDriverLog("m_ScannerSeparation.SetNone");
    m_Point = None;
}
void CScannerSeparation::SetNextPage() {
    WriteDriverLog("m_ScannerSeparation.SetNextPage");
    m_Point = NextPage;
}
void CScannerSeparation::SetThisPage() {
    WriteDriverLog("m_ScannerSeparation.SetThisPage");
    m_Point = ThisPage;
}

bool TellsOfSeparator(Driver& d) { return d.m_HostsDetectJobSep && d.DetectJobSep == JobSep::NoStopEject; }

// A TWAIN host that has asked for one page cannot be given the page of a separator as well.
bool MayBeginJob(Driver& d) {
    return d.DetectJobSep != JobSep::Off && !(d.IsTwainHost() && d.m_lScanAheadPagesLeft == 1);
}

bool SDK_DRIVERC::CheckBatchSepRequest(int* panelBits) {
    constexpr int EveryStart = 1; // of TagBatchPartition
    const bool isAllowed = MayBeginJob(*this);
    if (TagBatchPartition == EveryStart) {
        m_ScannerSeparation.SetThisPage();
        if (isAllowed) m_NewFile = NewFile::NextPage;
        return isAllowed;
    }
    int bits = panelBits ? *panelBits : 0;
    if (m_pKorPanel) bits |= m_pKorPanel->GetState();
    const bool isAsked = bits & PanelSeparation;
    if (isAsked) {
        if (m_pKorPanel) m_pKorPanel->SetBatchSep(0);
        m_ScannerSeparation.SetThisPage();
        if (isAllowed) {
            m_NewFile = NewFile::Asked;
            m_ScannerSeparation.SetNextPage();
        }
    }
    CheckPanelStop(BatchSeparation);
    if (panelBits) *panelBits = bits;
    return isAsked && isAllowed;
}

int SDK_DRIVERC::HandleBatchSepNo(int number) {
    if (number == 0) number = CheckBatchSepRequest();
    if (number == 0) return 0;
    m_bScanAheadActive = ScanAhead == 1;
    WriteDriverLogF("HandleBatchSep No. %d", int(DetectJobSep));
    HandleBatchSep();
    WriteDriverLog("HandleBatchSep() Issue");
    return number;
}

// The first data step of the page acts on it.
void SDK_DRIVERC::HandleBatchSep() {
    m_bBatchSepRequested = true;
    if (!IsTwainHost()) {
        m_bDeferredBatchSep = true;
        return;
    }
    WriteDriverLog("Set m_bTwainExecBatchSep to true");
    m_bTwainExecBatchSep = true;
}

// A TWAIN host has no sign for a separator: the page carries the news, and ends early when the sheet is to be dropped.
void TwainExecBatchSep(Driver& d, bool duringRead) {
    constexpr int MostBytes = 8192;
    WriteDriverLog("TwainExecBatchSep");
    const bool keepsSheet = JobSep::KeepsSheet(d.m_lDetectJobSepMode);
    if (keepsSheet ? duringRead : !JobSep::DropsSheet(d.m_lDetectJobSepMode)) return;
    d.JobSepDetected = 1;
    d.PutBuffer(d.m_qNextPage, std::make_unique<SDKMsgTagLongC>(d.JobSepDetected.GetTagId(), 1));
    if (keepsSheet) return;
    int left = d.GetByteSync({.resolution = d.XResolution.Dpi()});
    WriteDriverLogF("HandleBatchSep puts %d bytes of SDKMsgDataC", left);
    for (; left > 0; left -= MostBytes) d.PutBuffer(d.m_qScan, Zeros(std::min(left, MostBytes)));
    ThrowError(PixError::EndOfZone);
}

// A page of one empty line stands for the separator. Mode 100 sends it without its description.
void BatchSeparationByCaseColorMode(Driver& d, int mode) {
    constexpr int OnlyData = 100;
    WriteDriverLog("BatchSeparationByCaseColorMode Start");
    const int width = (d.m_MaxWidth * d.XResolution).IntegerPart(), lines = 1;
    if (mode != OnlyData) {
        PutTags(d, {{TagId::ProcessThisPage, 0},
                    {TagId::ImageWidth, width},
                    {TagId::ImageLength, lines},
                    {TagId::XPosition, d.XPosition},
                    {TagId::YPosition, d.YPosition}});
        d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagRatC>(TagId::XResolution, d.XResolution));
        d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagRatC>(TagId::YResolution, d.YResolution));
        PutTags(d, {{TagId::BitsPerSample, d.BitsPerSample}, {TagId::SamplesPerPixel, d.SamplesPerPixel}});
        if (d.IsImageKind(ImageKind::Colour)) PutColourForm(d);
    }
    const int bytes = d.IsImageKind(ImageKind::BiLevel) ? (width + 7) / 8 : width;
    const int lineBytes = RoundUp(bytes, 4) * d.SamplesPerPixel;
    d.PutBuffer(d.m_qScan, d.Compression == Jpeg ? CreateJpegPageMsg(width, lines, d.BitsPerSample, d.SamplesPerPixel)
                                                 : Zeros(lineBytes * lines));
    WriteDriverLog("BatchSeparationByCaseColorMode End");
}
