#include "driver/scan/rescan/image_reception.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"

namespace {
ImageForm FormOfCopy(const ImageRequest& request, bool asFed) {
    return {request.lXResolution, asFed, true, request.lSpp, request.lBps};
}

void ReadMultiScanImage(Driver& d, CPageImageBuffer& page, const ImageForm& form) {
    BeginImage(d, form);
    do {
        const ImageBlock block = ReceiveBlock(d, form);
        WriteToPage(page, "lpMultiScanImageData->Write", block.data->GetData(), block.isLast);
        page.lLineBytes = block.lineBytes;
        page.bPageComplete = block.isLast;
    } while (!page.bPageComplete);
}
} // namespace

void ImageDataReceive(Driver& d, const ImageRequest& request, CPageImageBuffer& page, const ImageForm& form) {
    page.Reset();
    page.SetMemoryLimit(d.m_pPageFrontImageBuffer.GetMemoryLimit());
    ReadMultiScanImage(d, page, form);
    if (d.TagAutoSize == 0 || d.GetReSamplingAutoSizeOnly()) return;
    if (!IsSizeOpen(d)) return WriteDriverLog("ImageDataReceive skip (lpScan->bSizeNotice)");
    SizeDetect(d, request, page);
}

void DescribeCopy(Driver& d, FilterParameter& copy, const ImageRequest& request, bool asFed) {
    d.SetupImageParameter(copy, FormOfCopy(request, asFed));
    copy.TransparencyType = 0; // the detectors look for black on white
    // As with the page: once the area is known, the paper is looked for again only after it was set straight.
    if (!copy.Is(FilterState::Deskew)) copy.Set(FilterState::AutoSize, false);
}

void ReScanCopy(Driver& d, const ImageRequest& request, bool asFed, CPageImageBuffer& copy) {
    // The image in which the size is found is neither turned nor set straight.
    if (!asFed && IsSizeOpen(d) && (d.GetImageRotation(true) != Turn() || d.Deskew != 0))
        ReScanCopy(d, request, true, copy);
    AskForImage(d, &request);
    ImageDataReceive(d, request, copy, FormOfCopy(request, asFed));
    if (!copy.bImageFilterDone) {
        DescribeCopy(d, copy.m_Parameter, request, asFed);
        FilterPageData(d, copy, copy.m_Parameter);
    }
    copy.pPage->SetResolution(request.lXResolution, request.lYResolution);
    copy.CLargeBuffer::Reset();
}
