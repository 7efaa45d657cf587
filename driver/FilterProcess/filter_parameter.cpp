#include "driver/FilterProcess/filter_parameter.h"
#include <algorithm>

bool FilterParameter::NeedsBinaryCleanup() const {
    return Is(FilterState::DustErase) || Is(FilterState::NotchErase) || Is(FilterState2::ThinLine);
}

bool FilterParameter::NeedsPageProcessing() const {
    return Is(FilterState::TextEnhanced) || Is(FilterState::AutoSize) || Is(FilterState::Deskew) ||
           NeedsAutoExposure() || CropDetect != 0 || IsScaled() || Is(FilterState::PageRotation) ||
           Is(FilterState::Barcode) || Is(FilterState2::AddOn) || IsJpeg();
}

long FilterParameter::GetInputLines(long bytes) const {
    const long line = GetInputLineSync();
    if (line <= 0) return 0;
    if (bytes % line != 0) MessageBoxA(nullptr, "line packing error", "filter thread detected error", MB_OK);
    return bytes / line;
}

long FilterParameter::ClipToRemainingLines(long lines) const {
    return std::clamp(Length - m_lDeliveredLines, 0l, std::max(lines, 0l));
}

void FilterParameter::KeepLinesBelowTopOffset(CImageInfo& block) const {
    const long below = std::clamp(m_lReceivedLines - UpperOffsetLine, 0l, block.GetHeight());
    block.DeleteLines(0, block.GetHeight() - below);
}
