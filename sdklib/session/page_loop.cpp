// The body of the scan thread: the steps of a batch, its sheets and their windows, in order
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <cstring>

namespace {

const char* NameOf(int result) {
    switch (result) {
    case 0: return "PIX_SUCCESS";
    case PixError::NoPage: return "PIX_ERR_NOPAGE";
    case PixError::BatchSeparation: return "PIX_ERR_BATCHSEP";
    case PixError::EndOfZone: return "PIX_ERR_ENDZONE";
    default: return nullptr;
    }
}

template <class Action> int ResultOf(Action action) {
    try {
        action();
        return 0;
    } catch (...) {
        return CaughtError();
    }
}

// `step`: "ScanReadData() returned". Answers the result.
int Logged(const char* step, int result) {
    if (const char* const text = NameOf(result))
        SDKDebugPrint(ScanLog, "%s %s", step, text);
    else
        SDKDebugPrint(ScanLog, "%s %d", step, result);
    return result;
}
void ThrowIfFailed(int result) {
    if (result != 0) ThrowError(result);
}

template <class Message, class... Values> void Put(SDKQueueC& queue, Values... values) {
    queue.PutBuffer(std::make_unique<Message>(values...));
}

class PageLoop {
public:
    PageLoop(SDKDriverBaseC& driver, int flags) : d(driver), m_lFlags(flags) {}
    void Run(int pages);

private:
    using Step = void (SDKDriverBaseC::*)(int);
    enum class Source { Done, TryFlatbed };
    enum class Window { Complete, Separator };

    int Call(const char* name, Step step);
    bool TurnsToFlatbed(const char* name, int result) const;
    [[noreturn]] void ThrowMisplacedNoPage(const char* name);

    void SelectSource();
    int ChooseSource(int feeder);
    Source ScanFromSource();
    bool StartBatch();
    Source ScanWindows();
    bool StartWindow();
    Window ReadWindow();
    int ReadData(bool isFirst);
    void HandleRequests(bool duringWindow);
    int CountWindowsOfSide() const;
    void AdvanceWindow(int windowsOfSide);
    void ReplayNextPageMessages();
    void Finish();

    static bool HasBothSides(int type) { return type == ScanType::BothSides || type == ScanType::BothSidesBackFirst; }
    int SidesOfSheet() const { return d.m_bDuplexScanType ? 2 : 1; }
    // -1 is no limit.
    void CountSides(int sides) {
        if (d.m_iNumberOfPages > 0) d.m_iNumberOfPages = std::max(d.m_iNumberOfPages - sides, 0);
    }
    void LogWindow(const char* prefix) const {
        SDKDebugPrint(ScanLog, "%s set Window=%d, bFront=%d, bDuplex=%d, m_iNumberOfPages=%d", prefix, d.m_nWindow,
                      d.m_bFront, d.m_bDuplexScanType, d.m_iNumberOfPages);
    }
    bool FiltersRun() const {
        return d.m_bFilterThreadActive || d.m_bCustomFilterThreadActive || d.m_bPostFilterThreadActive;
    }

    SDKDriverBaseC& d;
    const int m_lFlags;
    bool m_bStopAllowed = false, m_bCancelCalled = false, m_bStopCalled = false;
    bool m_bFlatbedNext = false; // when the feeder turns out to be empty
    bool m_bBatchStarted = false, m_bPageStarted = false, m_bManySheets = false;
};

int PageLoop::Call(const char* name, Step step) {
    SDKDebugPrint(ScanLog, "Calling %s(0x%x)", name, m_lFlags);
    return ResultOf([&] { (d.*step)(m_lFlags); });
}
bool PageLoop::TurnsToFlatbed(const char* name, int result) const {
    if (result != PixError::NoPage || !m_bFlatbedNext) return false;
    SDKDebugPrint(ScanLog, "%s() returned PIX_ERR_NOPAGE, trying flatbed\n", name);
    return true;
}
void PageLoop::ThrowMisplacedNoPage(const char* name) {
    SDKDebugPrint(ScanLog,
                  "%s() returned PIX_ERR_NOPAGE, PIX_ERR_NOPAGE must be detected in ScanBatchStart or ScanPageStart\n",
                  name);
    ThrowError(PixError::Software);
}

// ---- Where the paper comes from ----

int PageLoop::ChooseSource(int feeder) {
    SDKDebugPrint(ScanLog, "ScanPages() entered with ScanType == AUTOMATIC\n");
    if (!(feeder & FeederBit::Feeder)) {
        if (!(feeder & FeederBit::Flatbed)) return ScanType::Automatic;
        SDKDebugPrint(ScanLog, "ScanPages() had automatic; but no feeder so switching to FLATBED\n");
        return ScanType::Flatbed;
    }
    if (!(feeder & FeederBit::Flatbed)) {
        SDKDebugPrint(ScanLog, "ScanPages() had automatic; but no flatbed so switching to FEEDER\n");
        return ScanType::Feeder;
    }
    if (!(feeder & FeederBit::AutoSource)) {
        d.m_iNumberOfPages = 1;
        return ScanType::Automatic;
    }
    if (feeder & FeederBit::FeederFirst) {
        SDKDebugPrint(ScanLog, "ScanPages() had automatic; going to try feeder\n");
        m_bFlatbedNext = true;
        return ScanType::Feeder;
    }
    bool isLoaded = false;
    const int result = ResultOf([&] { isLoaded = d.ScanPageLoaded(m_lFlags); });
    if (result != 0 && result != PixError::NoPage) ThrowError(result);
    if (isLoaded) {
        SDKDebugPrint(ScanLog, "ScanPages() had automatic; but page loaded so switching to FEEDER\n");
        return ScanType::Feeder;
    }
    if (m_lFlags & ScanSession::FromStackQuestion) ThrowError(PixError::NoPage);
    SDKDebugPrint(ScanLog, "ScanPages() had automatic; no page loaded, so going to FLATBED\n");
    return ScanType::Flatbed;
}

void PageLoop::SelectSource() {
    int type = d.TagGetLongNE(TagId::ScanType, 0, ScanType::Automatic);
    if (type == ScanType::Feeder && std::exchange(m_bFlatbedNext, false)) {
        SDKDebugPrint(ScanLog, "ScanPages() trying flatbed\n");
        type = ScanType::Flatbed;
        if (m_lFlags & ScanSession::FromStackQuestion) {
            SDKDebugPrint(ScanLog, "ScanPages() not trying flatbed because it's only a stack message\n");
            ThrowError(PixError::NoPage);
        }
    }
    if (type == ScanType::Automatic) type = ChooseSource(d.TagGetLongNE(TagId::Feeder, 0, 0));
    if (type == ScanType::Flatbed) {
        SDKDebugPrint(ScanLog, "ScanPages() scanning from flatbed, so adjusting m_iNumberOfPages to 1\n");
        d.m_iNumberOfPages = 1;
    }
    d.TagSetLong(TagId::ScanType, 0, type);
    const ScanSession::NextSide next = d.GetNextSide();
    const bool isBetweenSides = next == ScanSession::SecondOfKeptSheet;
    d.m_bDuplexScanType =
        next == ScanSession::FromFeeder ? HasBothSides(type) : next != ScanSession::OnlyOneOfKeptSheet;
    d.m_bFront = (type != ScanType::BothSidesBackFirst && type != ScanType::BackSide) != isBetweenSides;
    d.m_nWindow = !d.m_bWindowsSwitchable ? 0 : d.m_bFront ? 1 : -1;
    if (d.m_pWindowTag) d.m_pWindowTag->SetLong(0, d.m_nWindow);
    if (d.m_bDuplexScanType && d.m_iNumberOfPages > 0)
        d.m_iNumberOfPages += (d.m_iNumberOfPages + isBetweenSides) % 2; // up to the end of a sheet
}

// ---- Batch and windows ----

PageLoop::Source PageLoop::ScanFromSource() {
    d.m_bContinueBatch = true;
    return StartBatch() ? ScanWindows() : Source::TryFlatbed;
}

// False: the feeder is empty, and the flatbed is next.
bool PageLoop::StartBatch() {
    m_bBatchStarted = true;
    int result;
    do {
        SDKDebugPrint(ScanLog, "Calling ScanBatchStart(m_iNumberOfPages=%d,dwFlags=0x%x)", d.m_iNumberOfPages,
                      m_lFlags);
        result = ResultOf([&] { d.ScanBatchStart(m_lFlags); });
    } while (result == PixError::BatchSeparation);
    if (TurnsToFlatbed("ScanBatchStart", result)) return false;
    ThrowIfFailed(Logged("ScanBatchStart() returns", result));
    return true;
}

PageLoop::Source PageLoop::ScanWindows() {
    while (d.m_bContinueBatch && d.m_iNumberOfPages != 0) {
        d.m_bEjectSeparator = false;
        d.m_bContinuePage = true;
        HandleRequests(false);
        if (!StartWindow()) return Source::TryFlatbed;
        const Window window = ReadWindow();
        m_bPageStarted = false;
        const int windowsOfSide = CountWindowsOfSide(); // behind its end, the next sheet's settings may be in force
        ThrowIfFailed(Logged("ScanPageFinish() returned", Call("ScanPageFinish", &SDKDriverBaseC::ScanPageFinish)));
        m_bFlatbedNext = false;
        if (window == Window::Complete) {
            Put<SDKMsgWindowDoneC>(d.m_qScan);
            AdvanceWindow(windowsOfSide);
        } else if (d.m_nWindow <= 0 || ValueOf(d.m_pWindowTag, 0) <= d.m_nWindow) {
            CountSides(SidesOfSheet()); // unless the driver has a separator for the next window's stream too
        }
        if (d.m_iNumberOfPages == 0 && d.IsSheetUnfinished()) d.m_iNumberOfPages = 1;

        const int nextWindow = ValueOf(d.m_pWindowTag, 0); // behind a separator, the driver has chosen it
        const bool isSheetDone = nextWindow == 0 || nextWindow == 1;
        if (isSheetDone) {
            ReplayNextPageMessages();
            d.m_bDuplexScanType = HasBothSides(ValueOf(d.m_pScanTypeTag, 0));
        }
        if (!d.m_bSimulateBatchSep && ((d.m_bContinueBatch && d.m_iNumberOfPages != 0) || FiltersRun()))
            Put<SDKMsgNextPageC>(d.m_qScan);
        LogWindow("Computed and");
        const bool endsHere = d.m_bSimulateNopage || (!m_bStopAllowed && (d.m_bScanCancel || d.m_bScanStop));
        if (isSheetDone && endsHere) break;
    }
    return Source::Done;
}

// False: the feeder is empty, and the flatbed is next.
bool PageLoop::StartWindow() {
    m_bPageStarted = true;
    const bool isSimulated = std::exchange(d.m_bSimulateBatchSep, false);
    const int result = Call("ScanPageStart", &SDKDriverBaseC::ScanPageStart);
    if (result == PixError::BatchSeparation) {
        SDKDebugPrint(ScanLog, "ScanPageStart() returns PIX_ERR_BATCHSEP.  illegal.  throwing PIX_ERR_SOFTWARE");
        ThrowError(PixError::Software);
    }
    if (TurnsToFlatbed("ScanPageStart", result)) return false;
    ThrowIfFailed(Logged("ScanPageStart() returns", result));
    if (!isSimulated) Put<SDKMsgWindowStartC>(d.m_qScan, 1);
    return true;
}

PageLoop::Window PageLoop::ReadWindow() {
    if (d.m_bContinuePage) {
        const int result = Call("ScanForwardTags", &SDKDriverBaseC::ScanForwardTags);
        if (result == PixError::NoPage && m_bFlatbedNext) ThrowMisplacedNoPage("ScanForwardTags");
        ThrowIfFailed(Logged("ScanForwardTags() returns", result));
    }
    if (d.m_bEjectSeparator) {
        d.m_bContinuePage = false;
        if (!d.m_bSimulateBatchSep) {
            CountSides(SidesOfSheet());
            Put<SDKMsgErrorC>(d.m_qScan, PixError::BatchSeparation);
        }
        return Window::Separator;
    }
    for (bool isFirst = true; d.m_bContinuePage; isFirst = false) {
        HandleRequests(true);
        const int result = ReadData(isFirst);
        if (result == PixError::BatchSeparation) {
            Put<SDKMsgErrorC>(d.m_qScan, PixError::BatchSeparation);
            d.m_bContinuePage = false;
            return Window::Separator;
        }
        if (result == PixError::EndOfZone)
            d.m_bContinuePage = false;
        else if (result != 0)
            ThrowError(result);
    }
    return Window::Complete;
}
int PageLoop::ReadData(bool isFirst) {
    MsgPtr message;
    SDKDebugPrint(ScanLog, "Calling ScanReadData(...,0x%x)", m_lFlags);
    const int result = ResultOf([&] {
        if (isFirst)
            d.ScanReadDataFirst(message, m_lFlags);
        else
            d.ScanReadData(message, m_lFlags);
    });
    Logged("ScanReadData() returned", result);
    if (!message) return result;
    if (message->GetMsgType() == SDK_MSG_DATA)
        SDKDebugPrint(ScanLog, "got %zu bytes", static_cast<const SDKMsgDataC&>(*message).GetSize());
    d.m_qScan.PutBuffer(std::move(message));
    return result;
}

// Each request reaches the scanner once.
void PageLoop::HandleRequests(bool duringWindow) {
    if (d.m_bScanCancel && !m_bCancelCalled) {
        m_bCancelCalled = true;
        const int result = Call("ScanCancel", &SDKDriverBaseC::ScanCancel);
        if (duringWindow && result < 0) ThrowError(Logged("ScanCancel() returned", result));
        if (!duringWindow) m_bFlatbedNext = false;
    }
    if (d.m_bScanStop && m_bStopAllowed && !m_bStopCalled) {
        m_bStopCalled = true;
        const int result = Call("ScanStop", &SDKDriverBaseC::ScanStop);
        if (duringWindow && result == PixError::NoPage && m_bFlatbedNext) ThrowMisplacedNoPage("ScanStopTags");
        if (duringWindow && result < 0) ThrowError(Logged("ScanStop() returned", result));
        if (!duringWindow) m_bFlatbedNext = false;
    }
}

int PageLoop::CountWindowsOfSide() const {
    return ValueOf(ValueOf(d.m_pWindowTag, 0) < 0 ? d.m_pWindowCountBackTag : d.m_pWindowCountFrontTag, 1);
}

// Front windows count up from 1, back windows down from -1. After the last one of a side comes the other side.
void PageLoop::AdvanceWindow(int windowsOfSide) {
    int window = ValueOf(d.m_pWindowTag, 0);
    const int side = window < 0 ? -1 : 1;
    if (window != 0) window += side;
    if (window * side > windowsOfSide || window == 0) {
        CountSides(1);
        if (window != 0) window = d.m_bDuplexScanType ? -side : side;
    }
    d.m_bFront = window >= 0;
    d.m_nWindow = d.m_bWindowsSwitchable ? window : 0;
    if (d.m_pWindowTag) d.m_pWindowTag->SetLong(0, d.m_nWindow);
    Put<SDKMsgTagLongC>(d.m_qScan, TagId::Window, d.m_nWindow == 1 ? 0 : d.m_nWindow);
}

void PageLoop::ReplayNextPageMessages() {
    SDKDebugPrint(ScanLog, "ScanPages replaying end of page messages\n");
    while (MsgPtr message = d.m_qNextPage.GetBuffer(SDKQueueC::AtOnce)) {
        if (!IsTagMessage(*message)) continue;
        const char* const name = GetMsgTypeName(message->GetMsgType()); // has its number behind a comma
        SDKDebugPrint(ScanLog, "ScanPages replaying end of page %.*s\n", int(std::strcspn(name, ",")), name);
        SDKTagBaseC* const tag = d.FindTagNE(static_cast<const SDKMsgTagBaseC&>(*message).m_wTagId);
        if (tag && message->GetMsgType() == SDK_MSG_TAG_LONG)
            tag->SetLong(0, static_cast<const SDKMsgTagLongC&>(*message).m_lValue);
        else if (tag && message->GetMsgType() == SDK_MSG_TAG_RAT)
            tag->SetRational(0, static_cast<const SDKMsgTagRatC&>(*message).m_Value);
        else if (tag)
            tag->SetAscii(static_cast<const SDKMsgTagAsciiC&>(*message).m_Text);
        d.m_qScan.PutBuffer(std::move(message));
    }
}

// ---- The whole scan ----

void PageLoop::Finish() {
    SDKDebugPrint(ScanLog, "ScanPages about to clean up\n");
    const auto finish = [this](const char* name, Step step) {
        const int result = Call(name, step);
        SDKDebugPrint(ScanLog, "returned %d", result);
    };
    if (std::exchange(m_bPageStarted, false)) finish("ScanPageFinish", &SDKDriverBaseC::ScanPageFinish);
    if (std::exchange(m_bBatchStarted, false)) finish("ScanBatchFinish", &SDKDriverBaseC::ScanBatchFinish);
}

void PageLoop::Run(int pages) {
    SDKDebugPrint(ScanLog, "Called ScanPages(%d)\n", pages);
    m_bStopAllowed = d.TagGetLongNE(TagId::Feeder, 0, 0) & FeederBit::StopStep;
    d.m_bSimulateNopage = d.m_bSimulateBatchSep = false;
    d.m_qNextPage.Clear();
    d.m_iNumberOfPages = pages;
    d.m_lPagesScanned = 0;

    bool needsSource = true;
    for (;;) {
        int result = 0;
        try {
            Source source;
            do {
                if (needsSource) {
                    SelectSource();
                    m_bManySheets = d.m_iNumberOfPages == -1 || d.m_iNumberOfPages > SidesOfSheet();
                    d.m_nDetectJobSep = d.TagGetLongNE(TagId::DetectJobSep, 0, 0);
                    LogWindow("ScanPages");
                }
                source = ScanFromSource();
                needsSource = true;
            } while (source == Source::TryFlatbed);
        } catch (...) {
            result = CaughtError();
        }
        Finish();
        if (d.m_bScanCancel) {
            SDKDebugPrint(ScanLog, "ScanPages throwing PIX_ERR_CANCEL because m_bScanCancel\n");
            ThrowError(PixError::Cancelled);
        }
        if (d.m_bSimulateNopage) {
            SDKDebugPrint(ScanLog, "ScanPages queing PIX_ERR_NOPAGE(bsimulate==1) because m_bSimulateNopage\n");
            Put<SDKMsgErrorC>(d.m_qScan, PixError::NoPage, true);
            ThrowError(0); // the last message is in the queue
        }
        if (result == PixError::EndOfBatch) return; // the host's next page starts another scan
        const bool hasFailed = result != 0 && result != PixError::NoPage;
        if (d.m_bScanStop && d.m_iNumberOfPages > 0 && !hasFailed) {
            SDKDebugPrint(ScanLog, "ScanPages throwing PIX_ERR_NOPAGE because m_bScanStop\n");
            ThrowError(PixError::NoPage);
        }
        if (result != 0) ThrowError(result);
        if (!d.m_bSimulateBatchSep || m_bManySheets) return;
        d.m_iNumberOfPages = SidesOfSheet();
        needsSource = false;
    }
}
} // namespace

void SDKDriverBaseC::ScanPages(int pages, int flags) { PageLoop(*this, flags).Run(pages); }
