// One side of a sheet: its raw bytes, and its image once the filters have run
#pragma once
#include "driver/FilterProcess/filter_parameter.h"
#include "KorClassLib/image_info.h"
#include "KorClassLib/large_buffer.h"

class CPageImageBuffer : public CLargeBuffer {
public:
    void Reset(); // the line bytes stay

    ImagePtr pPage;
    int lLineBytes = 0;
    bool bPageComplete = false; // the whole side is in the buffer and is delivered from there
    bool bEndReached = false;
    bool bImageFilterDone = false; // the buffer holds the filtered page
    bool bProcessAgain = false;
    FilterParameter m_Parameter; // describes pPage
};
