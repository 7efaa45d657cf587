// Pages on their way from the scanner to the host
#pragma once
#include "driver/page_image_buffer.h"
#include <vector>

struct PageBuffers {
    CPageImageBuffer m_pPageFrontImageBuffer, m_pPageBackImageBuffer;
    std::vector<unsigned char> m_PlaneScratch;
};
