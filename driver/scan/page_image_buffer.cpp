#include "driver/scan/page_image_buffer.h"

void CPageImageBuffer::Reset() {
    CLargeBuffer::Clear();
    pPage.reset();
    bPageComplete = bEndReached = bPreScanData = bJudged = bMerged = bImageFilterDone = bProcessAgain = false;
    EndorserText.reset();
    m_Parameter.Clear();
}
