// Pages that the scanner keeps and scans again
#include "driver/sdk_driver.h"
#include <algorithm>

bool SDK_DRIVERC::GetReSamplingAutoSizeOnly(int window) {
    if (window == 0) window = Window;
    if (window == 0) window = 1;
    if (TagBlankSkip != 0 && m_bKor_Front == (ReverseScanType != 0)) window = -window;
    const int index = window > 0 ? window - 1 : WindowCountFront - window - 1;
    return index < std::ssize(m_bMulti_ReSamplingAutoSizeOnly) && m_bMulti_ReSamplingAutoSizeOnly[index];
}
