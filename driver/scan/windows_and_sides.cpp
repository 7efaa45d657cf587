// Windows of a page, the two sides of a sheet, and the end of a side
#include "driver/log/driver_log.h"
#include "driver/scan/geometry/rotation.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/tags/tag_scopes.h"
#include <cstdlib>

// ---- Windows ----

bool SDK_DRIVERC::HasMultipleWindows() { return WindowCountFront > 1 || WindowCountBack > 1; }
bool SDK_DRIVERC::IsMultiWindowMode() const { return m_nWindowCountFrontMax > 1 || m_nWindowCountBackMax > 1; }
bool SDK_DRIVERC::IsPageRotationOn() { return TagRotationPage != 0; }
bool SDK_DRIVERC::IsNoPageDetection() {
    return m_bNoPageDetectionAllowed && TagAutoSize == 0 && TagSpreadSize == 0 && RecognizeDirection == 0;
}

template <class Tag> bool SDK_DRIVERC::IsSameOnBothSides(Tag& setting) {
    const auto read = [&](int window) {
        const Selected selected(Window, window);
        return setting.Get(0);
    };
    return ScanType != ScanTypeC::Duplex || read(1) == read(-1);
}

bool SDK_DRIVERC::IsFrontBackSameSetting() {
    m_bSidesShareSettings = !HasMultipleWindows() && IsSameOnBothSides(ModeEx) && IsSameOnBothSides(Compression) &&
                            IsSameOnBothSides(XResolution) && IsSameOnBothSides(YResolution);
    return m_bSidesShareSettings;
}

bool SDK_DRIVERC::IsUniformScanSetting() {
    if (TagAutoSize != 0 || RecognizeDirection != 0 || HasMultipleWindows()) return false;
    return IsSameOnBothSides(ModeEx) && IsSameOnBothSides(XResolution) && IsSameOnBothSides(YResolution);
}

int SDK_DRIVERC::ImageCountToPageCount(int images, bool bothSides) {
    if (images == 0) return 0;
    const int imagesOfSheet = WindowCountFront + (bothSides ? int(WindowCountBack) : 0);
    return std::max((images + imagesOfSheet - 1) / std::max(imagesOfSheet, 1), 1);
}

void SDK_DRIVERC::LogWindowGeometry(const char* title) {
    if (!IsDriverLogOn()) return;
    WriteDriverLogF("%s -> ImageWidth = %d : ImageLength = %d : XPosition = %d : YPosition = %d", title,
                    int(ImageWidth), int(ImageLength), int(XPosition), int(YPosition));
}

// ---- Sides ----

bool SDK_DRIVERC::IsFirstScanSide() { return !m_bBothSides || m_bKor_Front == (ReverseScanType == 0); }

CPageImageBuffer& SDK_DRIVERC::GetPageImageBuffer() {
    return !m_pPageFrontImageBuffer.bPageComplete && m_pPageBackImageBuffer.bPageComplete ? m_pPageBackImageBuffer
                                                                                          : m_pPageFrontImageBuffer;
}

// The two sensors do not lie opposite each other: one side begins some lines early, the other ends late.
void SDK_DRIVERC::InitializePage(bool bothSides, bool front) {
    constexpr int MicrometresPerInch = 25400;
    const long long offset = m_lFrontBackOffset; // any number: the scanner tells it
    const int lines = int(std::abs(offset) * XResolution.Dpi() / MicrometresPerInch);
    if (m_lFrontBackOffset != 0) {
        const bool linesAbove = front == (m_lFrontBackOffset < 0);
        m_lUpperOffset.of(front) = linesAbove ? lines : 0;
        m_lLowerOffset.of(front) = linesAbove ? 0 : lines;
    }
    const bool isOneSideFed = (TagReadPage & ~(SidesCode::BackFirst | SidesCode::SkipBlank)) == 0;
    if (!bothSides && isOneSideFed) m_lUpperOffset.of(front) = m_lLowerOffset.of(front) = 0;
}

void SDK_DRIVERC::IncrementPageCounters() {
    const bool eachSide = GetDuplexType() == EachSideAStream;
    const int scanned = !eachSide && m_bBothSides && TagSpreadSize == 0 ? 2 : 1;
    const auto countOn = [](LongTag& tag, unsigned by) { tag = int(int(tag) + by); }; // from any number
    countOn(TagScannedPageCount, scanned);
    if (!eachSide || !m_bBothSides || !m_bKor_Front) countOn(TagFeedCount, 1);
}
void SDK_DRIVERC::CountPage() {
    if (!m_ReSamplingSides.IsBoth()) IncrementPageCounters();
    AllReset(0, bStartSCSIReadDataSendDoneYes);
}

void SDK_DRIVERC::MarkSidesInProcess(bool bothSides, bool front) {
    WriteDriverLogF("%s Page Processing Set", bothSides ? "Duplex" : front ? "Front" : "Back");
    m_PageProcessingSides = {bothSides || front, bothSides || !front};
}

// ---- The end of a side ----

namespace {
bool IsLastWindowOfSide(Driver& d) {
    const bool back = d.m_bDuplexScanType && !d.IsFirstScanSide();
    return std::abs(d.Window) == (back ? d.WindowCountBack : d.WindowCountFront);
}

// What was found out about this side does not hold for the next one.
void ForgetSideResults(Driver& d) {
    d.m_MultiScanState.WindowsOf(d.m_bKor_Front).bBlankSkipDone = false;
    d.m_bPageFed = false;
    if (d.TagAutoSize != 0 && d.TagAutoSizeOption != 0)
        d.MirrorDetectedArea();
    else
        d.m_MultiScanState.AreaOf(d.m_bKor_Front) = {};
    ForgetDirection(d);
}

// A separator that is ejected gives no image of its other side either.
void EndKeptSide(Driver& d) {
    const bool skipsOtherSide = std::exchange(d.m_bSeparatorBothSides, false) && d.IsFirstScanSide();
    ReSamplingEnd(d, d.m_bKor_Front);
    ForgetSideResults(d);
    if (skipsOtherSide) {
        ReSamplingEnd(d, !d.m_bKor_Front);
        d.m_MultiScanState.WindowsOf(!d.m_bKor_Front).bBlankSkipDone = false;
    }
    if (!d.m_bScanAheadActive && (skipsOtherSide || !d.IsFirstScanSide())) d.AllReset(0, AllScannerFlags);
}
} // namespace

void SDK_DRIVERC::PutPageProcessingTags() {
    PutCarried(std::make_unique<SDKMsgTagLongC>(TagId::LastPageSide, m_bKor_Front ? 0 : 1));
    if (RecognizeDirection != 0 && m_DirectionResult.bRequested) {
        const int quarterTurn = m_DirectionResult.bDetected ? DegreesToOrientation(m_DirectionResult.lAngle) : 0;
        PutCarried(std::make_unique<SDKMsgTagLongC>(RecognizedAngle.GetTagId(), quarterTurn));
    }
    GetEndorserString();
    if (m_bReSamplingNotErase) return;
    if (!m_ReSamplingSides.IsBoth())
        ForgetSideResults(*this);
    else if (IsLastWindowOfSide(*this))
        EndKeptSide(*this);

    const bool keepsSize = IsSizeFoundOnce(*this);
    if (ScanAhead == 1 && IsLastWindowOfSide(*this) && (!m_bBothSides || m_PageProcessingSides.IsNone()) &&
        (m_ScannerState.Is(bPreScanDoneYes) || keepsSize) && !m_ScannerState.Is(bPageProcessingTagsPut)) {
        m_ReSamplingSides.Clear();
        AllReset(keepsSize ? bPageProcessingTagsPut : 0u, FlagsOfOneScan);
    }
    if (!m_bScanAheadActive || m_PageProcessingSides.IsAny()) return;
    MarkSidesInProcess(m_bBothSides, m_bKor_Front);
}
