// The host asks for paper, and opens a page
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/session/batch_separation.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"

namespace {
constexpr int NoQuestionTag = 4193; // a driver that has it set is never asked directly

// The thread of the host runs a step of the scan itself: it sees the settings as the scan does.
auto StepOnHostThread(SDKDriverBaseC& driver) { return ScopedValue(driver.m_dwScanThreadId, GetCurrentThreadId()); }

unsigned NoPageTimeout(SDKDriverBaseC& driver) { return ValueOf(driver.m_pNopageTimeoutTag, 250); }

// Where a separator is ejected or scanned, only a scan can tell whether a page follows.
bool MayAskScanner(SDKDriverBaseC& driver, int feeder) {
    if (feeder & FeederBit::FeederFirst || driver.TagGetLongNE(TagId::ScanEvent, 0, 1) >> 1 != 0 ||
        driver.TagGetLongNE(NoQuestionTag, 0, 0) != 0)
        return false;
    return !JobSep::DropsSheet(driver.TagGetLongNE(TagId::DetectJobSep, 0, JobSep::Off));
}

int LookForPage(SDKDriverBaseC& driver, bool& isLoaded) {
    const auto scanSettings = StepOnHostThread(driver);
    try {
        isLoaded = driver.ScanPageLoaded(0);
        return 0;
    } catch (...) {
        return CaughtError();
    }
}

bool AskScanner(SDKDriverBaseC& driver) {
    driver.Join();
    driver.m_qScan.Open(); // for what the step tells of the page
    bool isLoaded = false;
    int failure = PixError::EndOfBatch;
    driver.CopyTagsForScan();
    while (failure == PixError::EndOfBatch) failure = LookForPage(driver, isLoaded);
    driver.FreeTagScanCopies();
    if (failure == PixError::NoPage) {
        SDKDebugPrint(AppLog, "PageLoaded caught PIX_ERR_NOPAGE error\n");
        failure = 0;
    }
    std::vector<MsgPtr> found; // first: a next module that is told of it may start a scan, which uses the queue
    while (MsgPtr message = driver.m_qScan.GetBuffer(SDKQueueC::AtOnce, {}, AppLog)) {
        if (!IsTagMessage(*message)) {
            SDKDebugPrint(AppLog, "BAD: PageLoaded got unknown message %d", message->GetMsgType());
            ThrowError(PixError::Software);
        }
        found.push_back(std::move(message));
    }
    for (MsgPtr& message : found) driver.ApplyTagMessage(std::move(message), true);
    if (failure) {
        SDKDebugPrint(AppLog, "PageLoaded caught error %d, throwing it\n", failure);
        ThrowError(failure);
    }
    if (!isLoaded) driver.m_dwLastNoPageTick = GetTickCount();
    SDKDebugPrint(AppLog, "PageLoaded returning %s because ScanPageLoaded returned %d\n",
                  isLoaded ? "PIX_DRV_STACKPAGE" : "PIX_DRV_STACKNOPAGE", isLoaded);
    return isLoaded;
}

void LaunchScan(SDKDriverBaseC& driver, bool startedByPage) {
    driver.Join();
    driver.CopyTagsForScan();
    driver.m_bScanning = true;
    driver.m_dwScanFlags = startedByPage ? ScanSession::FromPageStart : ScanSession::FromStackQuestion;
    try {
        {
            const auto scanSettings = StepOnHostThread(driver);
            driver.ScanReadPanel();
        }
        const bool isAhead = driver.TagGetLongNE(TagId::ScanAhead, 0, 0) == 1;
        const int pages = isAhead ? driver.TagGetLongNE(TagId::ScanAheadMaxPages, 0, 1) : 1;
        driver.m_dwPagesToScan = pages == 0 ? -1 : pages;
        driver.m_dwPagesDiscarded = 0;
        driver.m_bScanStop = false;
        const std::string chain = driver.GetFilterChain();
        if (!chain.empty())
            SDKDebugPrint(GeneralLog, "StartPage got filter [%s]; starting filter thread\n", chain.c_str());
        driver.Launch(driver, !chain.empty());
    } catch (...) {
        driver.m_bScanning = false;
        driver.FreeTagScanCopies();
        throw;
    }
    driver.m_ScanState = ScanSession::ScanStart;
}
} // namespace

void SDKDriverBaseC::CopyTagsForScan() {
    for (const TagRegistryEntry& entry : m_Tags) entry.tag->CopyForScan();
    m_ScanDialogLimits = GetDialogLimits();
}
void SDKDriverBaseC::KeepTagsForSheet() {
    for (const TagRegistryEntry& entry : m_Tags) entry.tag->KeepForSheet();
}
void SDKDriverBaseC::FreeTagScanCopies() {
    for (const TagRegistryEntry& entry : m_Tags) entry.tag->FreeScanCopy();
}

int SDKDriverBaseC::PageLoaded(int question) {
    using enum PixDrv::PaperAnswer;
    for (;;) {
        const int feeder = TagGetLong(TagId::Feeder);
        if (!(question & feeder & FeederBit::Feeder)) {
            SDKDebugPrint(AppLog, "PageLoaded returning 0 (UNKNOWN) because no feeder or not asking about feeder\n");
            return Unknown;
        }
        const unsigned elapsed = GetTickCount() - m_dwLastNoPageTick;
        if (elapsed < NoPageTimeout(*this)) {
            SDKDebugPrint(AppLog, "PageLoaded returning STACKNOPAGE because elapsed time = %u ms\n", elapsed);
            return NoStackPage;
        }
        if (m_ScanState == ScanIdle && MayAskScanner(*this, feeder)) return AskScanner(*this) ? StackPage : NoStackPage;
        if (m_ScanState == ScanIdle || m_ScanState == ScanStart) {
            try {
                StartPage(false);
            } catch (int code) {
                if (code != PixError::NoPage) {
                    SDKDebugPrint(AppLog, "PageLoaded caught error %d; throwing", code);
                    throw;
                }
                SDKDebugPrint(AppLog, "PageLoaded caught PIX_ERR_NOPAGE; returning PIX_DRV_STACKNOPAGE\n");
                return NoStackPage;
            }
        }
        if (m_ScanState == ScanTags || IsPageWaiting()) {
            SDKDebugPrint(AppLog, "PageLoaded returning PIX_DRV_STACKPAGE");
            return StackPage;
        }
        if (m_ScanState == ScanData) ThrowError(PixError::Software);
    }
}

void SDKDriverBaseC::StartPage(bool start) {
    SDKDebugPrint(AppLog, "StartPage(bStart=%d):\n", start);
    const bool opens = start;
    for (;;) {
        if (m_ScanState == ScanTags) {
            SDKDebugPrint(AppLog, "StartPage returning because state == ScanTags already\n");
            return;
        }
        // From here on `start` tells that the scan was running already: the host had asked for paper.
        if (m_ScanState == ScanIdle) LaunchScan(*this, std::exchange(start, false));
        if (m_ScanState != ScanStart) {
            SDKDebugPrint(AppLog, "StartPage throwing PIX_ERR_SOFTWARE because state != ScanStart\n");
            ThrowError(PixError::Software);
        }
        MsgPtr message = ReadAppQueue();
        if (!message) continue;
        const int type = message->GetMsgType();
        if (type == SDK_MSG_WINDOW_START) {
            SDKDebugPrint(AppLog, "StartPage got SDK_MSG_WINDOW_START; returning");
            if (opens)
                m_ScanState = ScanTags;
            else
                m_pHeldMsg = std::move(message);
            return;
        }
        if (type == SDK_MSG_NEXTPAGE) { // the last page is not closed yet; the end of its stack takes the message
            m_pHeldMsg = std::move(message);
            ThrowError(PixError::Software);
        }
        m_ScanState = ScanIdle;
        if (type == SDK_MSG_SCAN_DONE) {
            SDKDebugPrint(AppLog, "StartPage got SDK_MSG_SCAN_DONE; starting again");
            ResetWindowSelection();
            if (!opens) return;
        } else if (type == SDK_MSG_ERROR) {
            ResetWindowSelection();
            const auto& error = static_cast<const SDKMsgErrorC&>(*message);
            SDKDebugPrint(AppLog, "StartPage got SDK_MSG_ERROR = %d, bSimulateNopage = %d\n", error.m_nCode,
                          error.m_bSimulated);
            if (error.m_nCode == PixError::NoPage) SDKDebugPrint(AppLog, "(it was PIX_ERR_NOPAGE)");
            if (error.m_nCode == PixError::NoPage && start != error.m_bSimulated && !m_bScanStop) {
                // Paper may have been put in since then.
                const int age = static_cast<int>(m_dwMessageTick - error.m_dwTick);
                if (age > 0 && static_cast<unsigned>(age) > NoPageTimeout(*this)) {
                    SDKDebugPrint(AppLog, "StartPage ignoring it because elapsed time = %d ms\n", age);
                    continue;
                }
            }
            if (error.m_nCode == PixError::NoPage) m_dwLastNoPageTick = GetTickCount();
            SDKDebugPrint(AppLog, "StartPage throwing error %d\n", error.m_nCode);
            ThrowError(error.m_nCode);
        } else {
            SDKDebugPrint(AppLog, "BAD: StartPage got unknown message %d", type);
            ThrowError(PixError::Software);
        }
    }
}
