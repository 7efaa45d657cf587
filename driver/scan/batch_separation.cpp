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
    const Turn sheet = Turn::OfSetting(d.KorScanOrientation);
    const PatchSearch search{.sheetWidth = SheetExtent(form.PaperWidth, form.ScanPageWidth, image.GetWidth()),
                             .sheetLength = SheetExtent(form.PaperLength, form.ScanPageLength, image.GetHeight()),
                             .sheet = sheet,
                             .edge = Turn::OfSetting(d.PatchOrientation) + (assumeUpright ? Turn() : sheet),
                             .patchTypes = d.DetectPatchType};
    return DetectPatchCode(image, search, d.Marginmm);
}
} // namespace

bool DetectPatchCodeSeparator(Driver& d, CPageImageBuffer& page, bool assumeUpright) {
    if (d.IsFirstScanSide()) {
        const int code = page.pPage ? FindPatchCode(d, page, assumeUpright) : 0;
        d.m_Patch.Note(code, d.m_nDetectJobSep, d.TagBlankSkip != 0);
    }
    return d.m_Patch.IsSeparator();
}

bool IsAheadOfItsSheet(Driver& d) { return (d.m_NewJob.IsSeparator() && d.m_bPageFed) || d.m_Patch.DoOwnPagesFollow(); }

// A TWAIN host that has asked for one page cannot be given the page of a separator as well.
bool MayBeginJob(Driver& d) {
    return d.DetectJobSep != JobSep::Off && !(d.IsTwainHost() && d.m_lScanAheadPagesLeft == 1);
}

void NoteNewJob(Driver& d, int buttons) {
    if (!(buttons & PanelStart)) return void(d.m_NewJob = {});
    const bool isForHost = d.TagBatchPartition != 0 && d.DetectJobSep != JobSep::Off;
    const bool withEachStart = isForHost && d.TagBatchPartition == BatchPartition::EveryStart;
    if (isForHost && !withEachStart) {
        buttons |= d.m_pKorPanel->GetState();
        if (buttons & PanelSeparation) d.m_pKorPanel->SetBatchSep(0);
        d.CheckPanelStop(BatchSeparation);
    }
    if (withEachStart || buttons & PanelSeparation) d.m_NewJob.Ask(isForHost && MayBeginJob(d));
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
