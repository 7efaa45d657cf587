#include "driver/scan/page_buffers.h"
#include "driver/log/driver_log.h"

CPageImageBuffer& PageBuffers::GetPageImageBuffer() {
    return !m_pPageFrontImageBuffer.bPageComplete && m_pPageBackImageBuffer.bPageComplete ? m_pPageBackImageBuffer
                                                                                          : m_pPageFrontImageBuffer;
}

void PageBuffers::ClearPageBuffers(FrontBackFlags sides) {
    if (sides.front) m_pPageFrontImageBuffer.Reset();
    if (sides.back) m_pPageBackImageBuffer.Reset();
}

void PageBuffers::DataErase(FrontBackFlags sides) {
    const auto erase = [](CPageImageBuffer& page) {
        page.CLargeBuffer::Reset();
        page.Reset();
    };
    if (sides.front) {
        WriteDriverLog("DataErase  -->>  Front Data Erase");
        erase(m_pPageFrontImageBuffer);
    }
    if (sides.back) {
        WriteDriverLog("DataErase  -->>  Back Data Erase");
        erase(m_pPageBackImageBuffer);
    }
}
