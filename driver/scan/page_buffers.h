// Pages on their way from the scanner to the host
#pragma once
#include "driver/scan/page_image_buffer.h"
#include "driver/sides.h"

// The scan thread's, and between two scans the host's. The filter thread gets copies.
struct PageBuffers {
    CPageImageBuffer m_pPageFrontImageBuffer, m_pPageBackImageBuffer;
    CPageImageBuffer& BufferOf(bool front) { return front ? m_pPageFrontImageBuffer : m_pPageBackImageBuffer; }
    CPageImageBuffer& GetPageImageBuffer(); // front, unless only the back is complete
    bool IsPageBuffered() const {
        return m_pPageFrontImageBuffer.bPageComplete || m_pPageBackImageBuffer.bPageComplete;
    }
    void ClearPageBuffers(FrontBackFlags sides);
    void DataErase(FrontBackFlags sides); // gives their memory back too
};
