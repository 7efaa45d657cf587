// Windows of a page, the two sides of a sheet, and the end of a side
#include "driver/log/driver_log.h"
#include "driver/scan/queue_traffic.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/sheet_life.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/tags/tag_scopes.h"
#include <cstdlib>

// ---- Windows ----

bool SDK_DRIVERC::HasMultipleWindows() { return WindowCountFront > 1 || WindowCountBack > 1; }
bool SDK_DRIVERC::IsPageRotationOn() { return TagRotationPage != 0; }
bool SDK_DRIVERC::IsNoPageDetection() {
    return m_bNoPageDetectionAllowed && TagAutoSize == 0 && TagSpreadSize == 0 && RecognizeDirection == 0;
}

template <class Tag> static bool IsSameOnBothSides(Tag& setting) {
    const auto read = [&](int window) {
        const Selected selected(setting.driver.Window, window);
        return setting.Get(0);
    };
    return setting.driver.ScanType != ScanTypeC::Duplex || read(1) == read(-1);
}

bool SDK_DRIVERC::IsFrontBackSameSetting() {
    return !HasMultipleWindows() && IsSameOnBothSides(ModeEx) && IsSameOnBothSides(Compression) &&
           IsSameOnBothSides(XResolution) && IsSameOnBothSides(YResolution);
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

ChosenSide ChooseSide(Driver& d) {
    const bool isFrontFirst = d.ReverseScanType == 0;
    const FrontBackFlags& toCome = d.m_PageProcessingSides;
    // The sheet gives the sides for which it was scanned, whatever the settings say by now.
    if (d.OwnsScan() && toCome.IsAny()) return {toCome.IsBoth() ? isFrontFirst : toCome.front, d.m_bBothSides};
    const int code = d.TagReadPage;
    if (code & (SidesCode::Flatbed | SidesCode::AutomaticPlace)) return {true, false};
    if (!(code & SidesCode::BothSides)) return {!(code & SidesCode::BackFirst), d.TagSpreadSize != 0};
    return {isFrontFirst, true};
}

void SDK_DRIVERC::RefreshSide() {
    const ChosenSide side = ChooseSide(*this);
    m_bKor_Front = side.isFront;
    m_bBothSides = side.bothSides;
    WriteDriverLogF("FrontBackC::GetLong  m_bKor_Front is set to %d", int(m_bKor_Front));
}

// The other one is still to come, whatever the settings say by now.
bool SDK_DRIVERC::IsFirstScanSide() {
    if (!m_bBothSides) return true;
    if (!m_ScannerState.Is(bScan)) return m_bKor_Front == (ReverseScanType == 0);
    return m_PageProcessingSides.of(!m_bKor_Front);
}

// Where blank pages are skipped, both sides come in the windows of the front. What was sent for good keeps its type.
ScanSession::NextSide SDK_DRIVERC::GetNextSide() {
    const bool isKept = IsSideWaiting(*this) && IsReSampled();
    if (!isKept || TagSpreadSize != 0 || SkipsBlankPages(*this)) return FromFeeder;
    if (!m_bBothSides) return OnlyOneOfKeptSheet;
    return IsBetweenSides(*this) ? SecondOfKeptSheet : FirstOfKeptSheet;
}

void SDK_DRIVERC::IncrementPageCounters(bool front) {
    const bool eachSide = GetDuplexType() == EachSideAStream;
    const int scanned = !eachSide && m_bBothSides && TagSpreadSize == 0 ? 2 : 1;
    const auto countOn = [](LongTag& tag, unsigned by) { tag = int(int(tag) + by); }; // from any number
    countOn(TagScannedPageCount, scanned);
    if (!eachSide || !m_bBothSides || !front) countOn(TagFeedCount, 1);
}
void SDK_DRIVERC::CountPage() {
    if (!IsReSampled()) IncrementPageCounters(m_bKor_Front);
}

void SDK_DRIVERC::MarkSidesInProcess(bool bothSides, bool front) {
    WriteDriverLogF("%s Page Processing Set", bothSides ? "Duplex" : front ? "Front" : "Back");
    m_PageProcessingSides = {bothSides || front, bothSides || !front};
}

// ---- The end of a side ----

bool IsLastWindowOfSide(Driver& d) {
    const bool back = d.m_bDuplexScanType && !d.IsFirstScanSide();
    const int window = std::abs(d.Window); // 0 stands for all of the page
    return window == 0 || window == (back ? d.WindowCountBack : d.WindowCountFront);
}

void SDK_DRIVERC::PutPageProcessingTags() {
    PutCarried(*this, std::make_unique<SDKMsgTagLongC>(TagId::LastPageSide, m_bKor_Front ? 0 : 1));
    const DirectionResult& direction = Side().direction;
    if (RecognizeDirection != 0 && direction.bRequested) {
        const int quarterTurn = direction.bDetected ? direction.turn.AsSetting() : 0;
        PutCarried(*this, std::make_unique<SDKMsgTagLongC>(RecognizedAngle.GetTagId(), quarterTurn));
    }
    GetEndorserString();
    if (m_Patch.DoOwnPagesFollow() || (IsReSampled() && !IsLastWindowOfSide(*this))) return;
    // A separator that is ejected gives no image of its other side either.
    const bool front = m_bKor_Front, skipsOtherSide = m_Patch.IsDropped() && m_bBothSides && IsFirstScanSide();
    SideIsDone(*this, front, SideEnd::Delivered);
    if (skipsOtherSide) SideIsDone(*this, !front, SideEnd::Delivered);
}
