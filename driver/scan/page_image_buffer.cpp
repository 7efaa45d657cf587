#include "driver/scan/page_image_buffer.h"

void CPageImageBuffer::Reset() {
    CLargeBuffer::Clear();
    pPage.reset();
    bPageComplete = bEndReached = bImageFilterDone = bProcessAgain = false;
    m_Parameter.Clear();
}
