#include "driver/FilterProcess/filter_parameter.h"
#include "platform/windows.h"
#include <algorithm>

bool FilterParameter::NeedsBinaryCleanup() const {
    return Is(FilterState::DustErase) || Is(FilterState::NotchErase) || Is(FilterState2::ThinLine);
}

bool FilterParameter::NeedsPageProcessing() const {
    return Is(FilterState::TextEnhanced) || Is(FilterState::AutoSize) || Is(FilterState::Deskew) ||
           NeedsAutoExposure() || CropDetect != 0 || IsScaled() || Is(FilterState::PageRotation) ||
           Is(FilterState::Barcode) || Is(FilterState2::AddOn) || IsJpeg();
}

int FilterParameter::GetInputLines(int bytes) const {
    const int line = GetInputLineSync();
    if (line <= 0) return 0;
    if (bytes % line != 0) MessageBoxA(nullptr, "line packing error", "filter thread detected error", MB_OK);
    return bytes / line;
}

int FilterParameter::ClipToRemainingLines(int lines) const {
    return std::clamp(Length - m_lDeliveredLines, 0, std::max(lines, 0));
}

void FilterParameter::KeepLinesBelowTopOffset(CImageInfo& block) const {
    const int below = std::clamp(m_lReceivedLines - UpperOffsetLine, 0, block.GetHeight());
    block.DeleteLines(0, block.GetHeight() - below);
}
