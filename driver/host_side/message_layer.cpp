// What the driver adds to single messages of the host, before and after the framework serves them
#include "driver/FilterProcess/barcode/barcode_library.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/tagdefs/tag_rules.h"
#include "driver/tagdefs/window_values.h"
#include "sdklib/dispatch/host_call.h"
#include "sdklib/dispatch/host_memory.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>

namespace {
enum class Then { Framework, Finished };

struct HostCall : HostParameters {
    Driver& driver;
    int result = 0;

    void SetId(int id) { parameter1 = int((unsigned(parameter1) & 0xFFFF0000u) | unsigned(id)); }
    int& Answer() const { return *static_cast<int*>(WritableAt(parameter2, sizeof(int))); }
    Then Finish(int answer) const {
        Answer() = answer;
        return Then::Finished;
    }
};

// For a step whose errors do the message no harm
template <class Step> void IgnoringErrors(Step step) {
    try {
        step();
    } catch (...) {
    }
}

void EnterNewStack(Driver& driver) {
    WriteDriverLog("EnterNewStack");
    if (driver.m_pBarcodeLibrary && !driver.m_bEnding) driver.m_pBarcodeLibrary->EnterRunZone();
}
void LeaveNewStack(Driver& driver) {
    WriteDriverLog("LeaveNewStack");
    if (driver.m_pBarcodeLibrary && !driver.m_bEnding) driver.m_pBarcodeLibrary->LeaveRunZone();
}

// ---- Identifiers that the host knows by another number ----
struct TagAlias {
    int hostId, id;
};
constexpr TagAlias TagAliases[] = {{0x1061, 0x085C}};
// These take the driver's own number, too; the others refuse it.
constexpr int TakeEitherId[] = {PixDrv::GetLong,          PixDrv::GetRational,       PixDrv::GetAscii,
                                PixDrv::GetLength,        PixDrv::GetTwainInfo,      PixDrv::SetAscii,
                                PixDrv::SetLong,          PixDrv::SetDefault,        PixDrv::SaveValue,
                                PixDrv::RestoreValue,     PixDrv::GetChoiceRational, PixDrv::GetChoiceAscii,
                                PixDrv::GetChoiceAsciiLen};
constexpr int TakeHostsId[] = {PixDrv::SetRational,        PixDrv::SetLength,       PixDrv::GetLongDefault,
                               PixDrv::GetRationalDefault, PixDrv::GetAsciiDefault, PixDrv::GetLengthDefault,
                               PixDrv::ForeignTagMessage1, PixDrv::GetType,         PixDrv::FlushValue,
                               PixDrv::ForeignTagMessage2, PixDrv::GetChoiceCount,  PixDrv::GetChoiceLong,
                               PixDrv::GetChoiceFlags};

Then TranslateId(HostCall& call) {
    const bool refusesOwnId = std::ranges::count(TakeHostsId, call.message) != 0;
    if (!refusesOwnId && std::ranges::count(TakeEitherId, call.message) == 0) return Then::Framework;
    for (const TagAlias& alias : TagAliases) {
        if (call.Id() == alias.hostId) {
            WriteDriverLogF("Tag %#04x is converted to %#04x", alias.hostId, alias.id);
            call.SetId(alias.id);
        } else if (call.Id() == alias.id && refusesOwnId) {
            call.result = call.driver.PackError(PixError::NoSuchTag);
            return Then::Finished;
        }
    }
    return Then::Framework;
}

// ---- Before the framework ----
Then ReadGammaFile(HostCall& call) {
    Driver& driver = call.driver;
    if (!driver.m_bDeviceInitialized || !driver.m_bDriverStarted) return Then::Framework;
    const auto isMeant = [&](const GammaChannel& channel) { return (driver.*channel.table).GetTagId() == call.Id(); };
    const auto gamma = std::ranges::find_if(GammaChannel::All(), isMeant);
    if (gamma == GammaChannel::All().end()) ThrowError(PixError::ScannerParameter);
    if (const int code = LoadGammaTable(driver, *gamma, HWND(call.parameter2))) ThrowError(code);
    return Then::Finished;
}

Then TurnGammaOff(HostCall& call) {
    for (const GammaChannel& gamma : GammaChannel::All())
        if (call.Id() == 0 || call.Id() == (call.driver.*gamma.table).GetTagId())
            (call.driver.*gamma.mode).SetLong(0, 0);
    return Then::Finished;
}

void TellPanelOfDrop(Driver& driver) {
    if (driver.m_pKorPanel) {
        WriteDriverLog("m_pKorPanel->SetBatchSep");
        driver.m_pKorPanel->SetBatchSep(0);
        WriteDriverLog("m_pKorPanel->SetState");
        driver.m_pKorPanel->SetState(PanelPhase::Idle, true);
    }
    if (driver.IsTwainHost()) {
        driver.m_bNewStackPending = false;
        if (const HWND inFront = GetWindow(driver.m_OpenDialogs.GetWindowById(DialogId::Extended), GW_HWNDPREV))
            SendMessageA(inFront, WM_CLOSE, 0, 0);
        LeaveNewStack(driver);
    }
}

Then DropPagesAhead(HostCall& call) {
    IgnoringErrors([&] { TellPanelOfDrop(call.driver); }); // the scan must end before its pages are erased
    return Then::Framework;
}

Then DetachNext(HostCall& call) {
    constexpr DWORD HostNeeds = 500;
    if (call.parameter1 == 0 && !call.driver.IsTwainHost()) Sleep(HostNeeds);
    return Then::Framework;
}

void CloseScanPanel(Driver& driver) {
    if (driver.m_pKorPanel && driver.ManualFeedEx != 0 && driver.PanelMode != 0) driver.ShowScanPanel(SW_SHOWNA, true);
    driver.m_OpenDialogs.SendToDialog(DialogId::About, WM_DESTROY, 0, 0); // the panel may have opened it
    driver.ShowScanPanel(SW_HIDE, false);
    driver.DestroyScanPanel();
}

bool HasPanelOfTwain(const Driver& driver) { return driver.IsTwainHost() || driver.m_HostAppInfo.bPanelAsTwain; }

Then AskForPaper(HostCall& call) {
    constexpr unsigned PanelStays = 1000; // between two stacks
    Driver& driver = call.driver;
    if (driver.m_HostAppInfo.bPageNeedsDialog && !IsWindow(driver.m_hDialog)) return call.Finish(PixDrv::NoStackPage);
    if (HasPanelOfTwain(driver) && !driver.m_bScanning && driver.m_lBatchStartTime == 0 &&
        GetTickCount() - driver.m_dwStackEndTick > PanelStays)
        CloseScanPanel(driver);
    if (driver.IsTwainHost() && driver.m_bNewStackPending) EnterNewStack(driver);
    return Then::Framework;
}

Then NewStack(HostCall& call) {
    if (HasPanelOfTwain(call.driver) && call.driver.m_OpenDialogs.IsOpen(DialogId::ExtendedArea))
        CloseScanPanel(call.driver); // a preview needs none
    if (call.driver.IsTwainHost()) {
        if (call.driver.ScanAhead == 1) call.driver.m_bNewStackPending = true;
        EnterNewStack(call.driver);
    }
    return Then::Framework;
}

Then EndZone(HostCall& call) {
    if (call.driver.IsTwainHost()) EnterNewStack(call.driver);
    return Then::Framework;
}

// An error is packed, or the bare code as dialogs answer it.
int CodeOf(int answer) { return answer >> 16 == -1 ? answer : answer >> 16; }

Then ExplainHardwareError(HostCall& call) {
    constexpr size_t BufferOfHost = 128;
    const int code = CodeOf(call.Number1());
    const int scannerCode = call.driver.m_lHardwareError;
    if (code != PixError::Hardware || scannerCode == 0) return Then::Framework;
    PutTextAt(call.parameter2, call.driver.GetHardwareErrorText(scannerCode), BufferOfHost);
    return Then::Finished;
}

Then SwapWindows(HostCall& call) {
    ::SwapWindows(call.driver, call.Number1(), call.Number2());
    return Then::Finished;
}

// The size that the page will have, with all that rotates, trims or spreads it. One that the scan finds is known while
// the host reads that page: the scan itself may be sheets ahead.
Then ReadImageSize(HostCall& call, bool width) {
    Driver& driver = call.driver;
    if (driver.m_bFrameworkImageSize) return Then::Framework;
    const bool exchanged = driver.IsPageRotationOn();
    LongTag& own = width != exchanged ? driver.ImageWidth : driver.ImageLength;
    if (width && driver.TagSpreadSize != 0) return call.Finish(2 * own.GetLong(call.Index()));
    try {
        if (driver.m_dwFilterThreadId == 0) driver.ScanReadPanel();
        if (driver.IsTwainHost() && driver.TagAutoSize != 0)
            return call.Finish(width != exchanged ? driver.GetMaxWidthPixels() : driver.GetMaxLengthPixels());
        if (driver.m_HostAppInfo.lHostKind == 1) return Then::Framework;
        if (!driver.IsNoPageDetection() && driver.m_ScanState == ScanSession::ScanData)
            return call.Finish(width ? driver.m_lToldWidth : driver.m_lToldLength);
        const AreaPixels page =
            driver.ImageTerritory(driver.GetPaperSizePixels(), 0, driver.RecognizeDirection != 0).GetHostArea();
        return call.Finish(width ? page.Width : page.Length);
    } catch (int) {
        return call.Finish(own.GetLong(call.Index()));
    }
}

Then ReadLong(HostCall& call) {
    Driver& driver = call.driver;
    switch (call.Id()) {
    case TagId::ImageWidth: return ReadImageSize(call, true);
    case TagId::ImageLength: return ReadImageSize(call, false);
    case TagId::ScanType: return call.Finish(driver.ScanType.GetLongManualFeed(call.Index()));
    default: return Then::Framework;
    }
}

Then MarkTwainHost(HostCall& call) {
    call.driver.m_bTwainHost = true;
    return Then::Framework;
}

Then SaveValue(HostCall& call) {
    Driver& driver = call.driver;
    if (driver.IsNotTwain() || !driver.IsMultiWindowMode()) IgnoringErrors([&] { driver.ScanReadPanel(); });
    return Then::Framework;
}

bool IsCounterStart(int id) { return id == TagId::EndorserIncStart || id == TagId::EndorserIncStart2; }

// With all settings the selected preference comes back too: then their return is no change to it.
Then RestoreValue(HostCall& call) {
    Driver& driver = call.driver;
    std::optional<Busy> preferenceStays;
    if (call.Id() == 0) preferenceStays.emplace(driver.UserPreference, Busy::Restore);
    const auto restore = [&] {
        call.result = driver.SDKDriverBaseC::HandleMessage(call.record, call.message, call.parameter1, call.parameter2);
    };
    if (!IsCounterStart(call.Id())) {
        KeepCountersInStep(driver, restore);
    } else {
        restore();
        if (call.result == 0) SendCounterStarts(driver); // also when the scanner alone has counted on
    }
    return Then::Finished;
}

Then SetImprinterText(HostCall& call) {
    EndorserStringC& imprinter = call.driver.EndorserString;
    const ChangesOf own(imprinter);
    const std::string text = TextAt(call.parameter2);
    if (imprinter.ToScannerString(text, 0, 0).HasFailed()) ThrowError(PixError::Parameter);
    imprinter = text;
    call.driver.EndorserPrintType = !text.empty();
    return Then::Finished;
}

Then SetLong(HostCall& call) {
    Driver& driver = call.driver;
    switch (call.Id()) {
    case TagId::EndorserIncStart:
    case TagId::EndorserIncStart2:
        return driver.IsTwainHost() && driver.m_bStackEnded ? Then::Finished : Then::Framework;
    case TagId::Brightness:
        driver.Brightness.CheckIndex(call.Index()); // a driver that was not started has none: the framework is silent
        return Then::Framework;
    case TagId::ScanType: driver.ScanType.SetLongManualFeed(call.Index(), call.Number2()); return Then::Finished;
    default: return Then::Framework;
    }
}

Then SetText(HostCall& call) {
    if (call.Id() == TagId::EndorserString) return SetImprinterText(call);
    constexpr int ScannersOwn[] = {TagId::EndorserIncStart, TagId::EndorserIncStart2, TagId::ScannerPanelCounter,
                                   TagId::ScannerTotalCounter};
    if (std::ranges::count(ScannersOwn, call.Id())) { // it gets them, also when they come as texts
        call.message = PixDrv::SetLong;
        call.parameter2 = ReadNumber(TextAt(call.parameter2));
        return SetLong(call);
    }
    if (call.Id() == TagId::PageSize && call.driver.IsTwainHost()) call.driver.m_bFrameworkImageSize = true;
    return Then::Framework;
}

Then UseSettingsFile(HostCall& call) { return call.driver.m_bSettingsFilesEnabled ? Then::Framework : Then::Finished; }

struct PreHandler {
    int message;
    Then (*handle)(HostCall&);
};
constexpr PreHandler PreHandlers[] = {{PixDrv::SetNext, DetachNext},
                                      {PixDrv::SwapWindows, SwapWindows},
                                      {PixDrv::GetString, ExplainHardwareError},
                                      {PixDrv::GetLong, ReadLong},
                                      {PixDrv::GetTwainInfo, MarkTwainHost},
                                      {PixDrv::SetAscii, SetText},
                                      {PixDrv::SetLong, SetLong},
                                      {PixDrv::SaveValue, SaveValue},
                                      {PixDrv::RestoreValue, RestoreValue},
                                      {PixDrv::SaveFile, UseSettingsFile},
                                      {PixDrv::RestoreFile, UseSettingsFile},
                                      {PixDrv::SaveFileEx, UseSettingsFile},
                                      {PixDrv::RestoreFileEx, UseSettingsFile},
                                      {PixDrv::NewStack, NewStack},
                                      {PixDrv::EndZone, EndZone},
                                      {PixDrv::PageLoaded, AskForPaper},
                                      {PixDrv::ScanAheadClear, DropPagesAhead},
                                      {PixDrv::SendGamma, TurnGammaOff},
                                      {PixDrv::ReadGammaFile, ReadGammaFile}};

// A host that has chosen a page size reads the size of the image from the settings, until it does something else.
bool KeepsFrameworkImageSize(const HostCall& call) {
    switch (call.message) {
    case PixDrv::GetLong:
        return call.Id() == TagId::ImageWidth || call.Id() == TagId::ImageLength || call.Id() == TagId::Brightness ||
               call.Id() == TagId::ScanType;
    case PixDrv::GetRational: return call.Id() == TagId::XResolution;
    case PixDrv::SetAscii: return call.Id() == TagId::PageSize;
    case PixDrv::GetAscii:
    case PixDrv::GetLength:
    case PixDrv::SaveFile:
    case PixDrv::RestoreFile:
    case PixDrv::SaveFileEx:
    case PixDrv::RestoreFileEx:
    case PixDrv::GetChoiceAscii:
    case PixDrv::GetChoiceAsciiLen:
    case PixDrv::SendGamma: return true;
    default: return false;
    }
}

// ---- After the framework, which has answered with this error, or 0 ----
void WaitForFilterThread(HostCall& call, int) {
    Driver& driver = call.driver;
    if (call.parameter1 != 0 || !driver.IsTwainHost() || driver.m_bInScanPages || !driver.m_hCustomFilterThread ||
        !driver.m_bWaitFilterThread)
        return;
    if (driver.m_ScanState != ScanSession::ScanIdle) return; // it waits for the host to take its pages
    WriteDriverLog("Wait for filter thread...");
    // A thread that waits for this host to read on will not end now.
    while (WaitForSingleObject(driver.m_hCustomFilterThread, 100) == WAIT_TIMEOUT && !driver.m_qExtra.IsFull()) {
    }
    WriteDriverLog("Complete waiting");
}

void AnswerHostsId(HostCall& call, int code) {
    if (call.Id() != 0 || code != 0) return;
    for (const TagAlias& alias : TagAliases)
        if (call.Answer() == alias.id) call.Answer() = alias.hostId;
}

void LeaveRunZone(HostCall& call, int) {
    if (call.driver.IsTwainHost()) LeaveNewStack(call.driver);
}

void AfterNewStack(HostCall& call, int code) {
    Driver& driver = call.driver;
    driver.m_bWaitFilterThread = IsSetscanOptionOn("WaitFilterThread");
    if (code == 0) return;
    driver.m_bNewStackPending = false;
    LeaveRunZone(call, code);
}

void AfterEndStack(HostCall& call, int code) {
    if (code == 0) {
        call.driver.m_dwStackEndTick = GetTickCount();
        call.driver.m_bStackEnded = true;
    }
    LeaveRunZone(call, code);
}

void AfterData(HostCall& call, int code) {
    if (code != 0 && code != PixError::EndOfZone) call.driver.m_bNewStackPending = false;
}

void AfterPaperQuestion(HostCall& call, int code) {
    Driver& driver = call.driver;
    driver.CreateScanPanel();
    const bool noPage = code == 0 && call.Answer() == PixDrv::NoStackPage;
    if (code == 0 && !noPage) return;
    driver.m_lBatchStartTime = 0;
    driver.m_dwStackEndTick = 0;
    driver.m_bNewStackPending = false;
    if (noPage) LeaveRunZone(call, code);
}

void EjectSheetsAhead(HostCall& call, int) { call.driver.GiveUpSheets(); }

// What others hear of a new value, once it is set
void AfterSetLong(HostCall& call, int code) {
    Driver& driver = call.driver;
    const int value = call.Number2();
    const auto sendCounter = [&](ScannerCounterC& counter) {
        if (counter.IsEnabled()) counter.WriteCounter(value);
    };
    if (code != 0) return;
    switch (call.Id()) {
    case TagId::EndorserIncStart:
    case TagId::EndorserIncStart2:
        if (driver.EndorserIncStart.IsEnabled() && !(driver.IsTwainHost() && driver.m_bStackEnded))
            SendCounterStarts(driver);
        return;
    case TagId::ScannerPanelCounter: return sendCounter(driver.ScannerPanelCounter);
    case TagId::ScannerTotalCounter: return sendCounter(driver.ScannerTotalCounter);
    default: return;
    }
}

struct PostHandler {
    int message;
    void (*handle)(HostCall&, int code);
};
constexpr PostHandler PostHandlers[] = {
    {PixDrv::SetNext, WaitForFilterThread},
    {PixDrv::GetLong, AnswerHostsId},
    {PixDrv::SetLong, AfterSetLong},
    {PixDrv::NewStack, AfterNewStack},
    {PixDrv::NewZone, LeaveRunZone},
    {PixDrv::EndStack, AfterEndStack},
    {PixDrv::Data, AfterData},
    {PixDrv::PageLoaded, AfterPaperQuestion},
    {PixDrv::ScanAheadClear, EjectSheetsAhead},
};

// Nothing that a message throws may reach the host's own code.
int Guarded(HostCall& call, int (*serve)(HostCall&)) {
    try {
        return serve(call);
    } catch (int code) {
        return call.driver.PackError(code);
    } catch (...) {
        const int code = CaughtError();
        char text[80];
        std::snprintf(text, sizeof text, "HandleMessage(0x%04x) received exception 0x%08x", call.message,
                      unsigned(code));
        WriteDriverLog(text);
        MessageBoxA(GetActiveWindow(), text, "HandleMessage", MB_OK);
        return call.driver.PackError(code);
    }
}

int Serve(HostCall& call) {
    Driver& driver = call.driver;
    const Then translated = TranslateId(call);
    if (!KeepsFrameworkImageSize(call)) driver.m_bFrameworkImageSize = false;
    if (translated == Then::Finished) return call.result;
    const auto* const before = std::ranges::find(PreHandlers, call.message, &PreHandler::message);
    if (before != std::end(PreHandlers) && before->handle(call) == Then::Finished) return call.result;
    return driver.SDKDriverBaseC::HandleMessage(call.record, call.message, call.parameter1, call.parameter2);
}
} // namespace

int SDK_DRIVERC::HandleMessage(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    m_PanelLog.WriteHandleMessageLog(record, message, parameter1, parameter2, nullptr);
    HostCall call{{record, message, parameter1, parameter2}, *this};
    const ChangesOf host(*this, Journal::NoMark); // also beneath a dialog
    call.result = Guarded(call, Serve);
    call.result = Guarded(call, [](HostCall& served) {
        const auto* const after = std::ranges::find(PostHandlers, served.message, &PostHandler::message);
        if (after != std::end(PostHandlers)) after->handle(served, CodeOf(served.result));
        return served.result;
    });
    if (const int code = CodeOf(call.result); code != 0 && m_bDeviceInitialized && m_bDriverStarted) LastError = code;
    m_PanelLog.WriteHandleMessageLog(record, message, parameter1, parameter2, &call.result);
    return call.result;
}
