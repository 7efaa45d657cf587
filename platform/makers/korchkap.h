// The maker's library that knows which program has loaded the driver, and what that program needs
#pragma once
#include "platform/makers/export_name.h"

#include <cstddef>

struct HostAppInfo {
    int lSize;
    int lReserved;
    int words1[115];
    int bNoSizeDetection; // nor direction recognition
    int words2[9];
    int bContrastAlways;
    int bPanelAsTwain;
    int bMultiStreamApp;  // a restore keeps the window counts
    int bBatchSepApp;     // a restore keeps DetectJobSep
    int lJpeg;            // 1: no JPEG
    int lHostKind;        // 1: ImageWidth comes from the framework; 2: no margin
    int bNoDialogClose;   // the dialogs have no Close in their title bar
    int bPageNeedsDialog; // no page while no dialog is open
    int words4[12];
};
static_assert(sizeof(HostAppInfo) == 588 && offsetof(HostAppInfo, bNoSizeDetection) == 468);
static_assert(offsetof(HostAppInfo, bContrastAlways) == 508 && offsetof(HostAppInfo, bPageNeedsDialog) == 536);

namespace korchkap {

inline constexpr char FileName[] = "korchkap.dll";

inline constexpr ExportName<int(HostAppInfo* host)> GetApplicationInformationA{"GetApplicationInformationA"};
// What the driver has seen the host program do. It is kept for the user, and stands in the record from then on.
inline constexpr ExportName<int(int value)> SetMultiStreamApp{"SetMultiStreamApp"}, SetBatchSepApp{"SetBatchSepApp"};

} // namespace korchkap

namespace platform {
void DescribeHost(const HostAppInfo& host); // for tests: the library tells this, beside what it has seen
}
