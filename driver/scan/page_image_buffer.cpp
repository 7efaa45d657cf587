#include "driver/scan/page_image_buffer.h"
#include "driver/log/delete_trace.h"

void CPageImageBuffer::Reset() {
    CLargeBuffer::Clear();
    TraceDelete("Sdk_Kor_Define", "pPage", pPage.get());
    pPage.reset();
    bPageComplete = bPreScanData = bMerged = bImageFilterDone = bProcessAgain = false;
    EndorserText.reset();
    m_Parameter.Clear();
}
