// The size of a sheet as it was found
#include "driver/sdk_driver.h"

// Both sides are as large as each other. Seen from behind, the sheet lies the other way round.
void SDK_DRIVERC::MirrorDetectedArea() {
    ScanAreaRecord &front = m_MultiScanState.FrontArea, &back = m_MultiScanState.BackArea;
    if (front.bSizeNotice == back.bSizeNotice) return;
    const InquiryInfo scanner = Inquiry();
    const int scale = scanner.Basic_X_Resolution / std::max(XResolution.Dpi(), 1);
    if (scale == 0) ThrowError(PixError::Software);
    const ScanAreaRecord& found = front.bSizeNotice ? front : back;
    ScanAreaRecord& other = front.bSizeNotice ? back : front;
    const int x = int(scanner.WindowWidth) / scale - found.lX - found.lWidth;
    other = found;
    other.lX = x;
}
