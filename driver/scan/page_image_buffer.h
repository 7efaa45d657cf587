// One side of a sheet: its raw bytes, and its image once the filters have run
#pragma once
#include "driver/FilterProcess/filter_parameter.h"
#include "KorClassLib/image_info.h"
#include "KorClassLib/large_buffer.h"
#include <optional>
#include <string>

class CPageImageBuffer : public CLargeBuffer {
public:
    void Reset(); // the line bytes stay

    ImagePtr pPage;
    int lLineBytes = 0;
    bool bPageComplete = false;              // the whole side is in the buffer and is delivered from there
    bool bPreScanData = false;               // it was read for the prescan
    bool bMerged = false;                    // pPage holds both sides of a spread
    bool bImageFilterDone = false;           // pPage is the page
    bool bProcessAgain = false;              // but still as the scanner sent it: for the filter thread
    std::optional<std::string> EndorserText; // read with the page; the host is told behind its data
    FilterParameter m_Parameter;             // describes pPage
};
