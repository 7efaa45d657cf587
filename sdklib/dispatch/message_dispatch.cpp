// The host's messages: what each brings, what serves it, and how wide its answer is
#include "platform/isis.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/host_call.h"
#include "sdklib/dispatch/host_memory.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/dispatch/tag_messages.h"
#include "sdklib/driver_entry.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <cstring>
#include <functional>

namespace {
using Driver = SDKDriverBaseC;

struct Call : HostParameters {
    Driver& driver;
    InstanceRecord& Record() const {
        if (!record) ThrowError(PixError::Parameter);
        return *record;
    }
};

struct Answer {
    Answer(int value = 0) : words{value, 0} {}
    Answer(const Rational& value) : words{value.num, value.den} {}
    int words[2];
};
enum Width { Result = 0, Word = 2, Long = 4, Pair = 8 }; // the message's result, or bytes at parameter 2

struct HostMessage {
    int number;
    Answer (*serve)(const Call&); // one of the forms below, with the operation
    Width width = Result;
    const char* log = nullptr; // may show parameter 1
};

// ---- Forms of the parameters ----

template <auto Operation, class... Arguments> Answer Run(Arguments&&... arguments) {
    if constexpr (std::is_void_v<std::invoke_result_t<decltype(Operation), Arguments...>>) {
        std::invoke(Operation, arguments...);
        return 0;
    } else {
        return std::invoke(Operation, arguments...);
    }
}
template <auto Operation> Answer Plain(const Call& call) { return Run<Operation>(call); }

// A setting's number, with an index where the operation takes one
template <auto Operation> Answer OfTag(const Call& call) {
    if constexpr (std::is_invocable_v<decltype(Operation), Driver&, int, int>)
        return Run<Operation>(call.driver, call.Id(), call.Index());
    else
        return Run<Operation>(call.driver, call.Id());
}

// A setting's number and the size of the buffer for its text
template <auto Operation> Answer TextOfTag(const Call& call) {
    PutTextAt(call.parameter2, Operation(call.driver, call.Id(), call.Index()), call.Index());
    return 0;
}

int PassOn(const Call& call) {
    if (!call.driver.m_aNextModule[call.driver.m_nLevel].instance) return 0;
    return call.driver.SendNext(call.message & 0xFFF, call.parameter1, call.parameter2);
}
// A setting's number and its new value, which also goes to the next module unless it concerns this driver alone
template <auto Set> Answer ToTag(const Call& call) {
    constexpr int FirstOwnTag = 0x700, LastOwnTag = 0x76A;
    Set(call);
    return call.Id() >= FirstOwnTag && call.Id() <= LastOwnTag ? 0 : PassOn(call);
}

// A window and flags. With UseOldAffects a new resolution resets the scan area, but not while a dialog is open.
template <auto Operation> Answer Dialog(const Call& call) {
    struct Guard {
        explicit Guard(Driver& owner) : driver(owner) {
            driver.TagSaveValue(TagId::UseOldAffects);
            driver.TagSetLong(TagId::UseOldAffects, 0, 0);
        }
        ~Guard() {
            try {
                driver.TagRestoreValue(TagId::UseOldAffects);
            } catch (int) { // another start of the driver has dropped the copy
            }
        }
        Driver& driver;
    } const guard(call.driver);
    return Run<Operation>(call);
}

// ---- Messages that take more than one call ----

void SetNextModule(const Call& call) {
    call.driver.SetNext(call.parameter1 ? &RecordAt<ModuleRecord>(call.parameter1) : nullptr);
}
ModuleRecord& ModuleOut(const Call& call) {
    return *static_cast<ModuleRecord*>(WritableAt(call.parameter2, sizeof(ModuleRecord)));
}
int NewLevel(const Call& call) {
    return call.driver.NewLevel(call.Record(), call.message, call.parameter1, ModuleOut(call));
}
int EndLevel(const Call& call) {
    return call.driver.EndLevel(call.Record(), call.message, call.parameter1, call.parameter2);
}

int SetDialog(const Call& call) {
    const int result = call.driver.SetDialog(call.Window(), call.Number2());
    call.driver.m_lpfnPaint = call.driver.m_lPaintData = 0;
    return result;
}
void SetPaintCallback(const Call& call) {
    call.driver.m_lpfnPaint = call.parameter1;
    call.driver.m_lPaintData = call.parameter2;
}
// A started driver goes on with the scanner that was chosen.
void Configure(const Call& call) {
    // The dialog asks all scanners, with the connection that a running scan uses. The pages of an ended one stay.
    if (call.driver.m_bScanning) ThrowError(PixError::DriverBusy);
    call.driver.ConfigureDialog(call.Window());
    if (!call.driver.m_bDriverStarted || call.driver.m_bScanning) return;
    const std::string connection = ReadSetscanText(call.driver, "Connection");
    call.driver.GetDevice().Close();
    call.driver.GetDevice().Open(connection);
    call.driver.m_szConnection = connection;
}

void ErrorText(const Call& call) {
    constexpr size_t HostBuffer = 128;
    PutTextAt(call.parameter2, call.driver.GetString(call.Number1()), HostBuffer);
}
void ChoiceText(const Call& call) { // the host has asked for its length
    const std::string text = GetChoiceAscii(call.driver, call.Id(), call.Index());
    PutTextAt(call.parameter2, text, text.size() + 1);
}
void SetText(const Call& call) { call.driver.TagSetAscii(call.Id(), TextAt(call.parameter2)); }
void SetLong(const Call& call) { call.driver.TagSetLong(call.Id(), call.Index(), call.parameter2); }
void SetRational(const Call& call) {
    TagSetRational(call.driver, call.Id(), call.Index(), RecordAt<RationalPair>(call.parameter2));
}
void SetLength(const Call& call) { TagSetLength(call.driver, call.Id(), call.Number2()); }

void SaveToIni(const Call& call) {
    call.driver.SaveTagsToIni(OptionalTextAt(call.parameter1), OptionalTextAt(call.parameter2));
}
void RestoreFromIni(const Call& call) {
    call.driver.RestoreTagsFromIni(OptionalTextAt(call.parameter1), OptionalTextAt(call.parameter2));
}
using HostWriter = int (*)(const char* section, const char* key, const char* value, const char* file);
using HostReader = int (*)(const char* section, const char* key, const char* whenMissing, char* value, int size,
                           const char* file);
template <class Callback, auto Operation> void WithCallback(const Call& call) {
    const auto callback = reinterpret_cast<Callback>(call.parameter1);
    if (!callback) ThrowError(PixError::Parameter);
    const std::string file = OptionalTextAt(call.parameter2);
    (call.driver.*Operation)(callback, file.empty() ? nullptr : file.c_str());
}

void Start(const Call& call) {
    Driver& driver = call.driver;
    driver.StartDriver();
    for (TagRegistryEntry& entry : driver.m_Tags) entry.id = entry.tag->GetTagId();
}

void ForgetSeparator(Driver& driver) {
    if (driver.m_pJobSepDetectedTag) driver.m_pJobSepDetectedTag->SetLong(0, 0);
}
void RequireStarted(const Driver& driver) {
    if (!driver.m_bDriverStarted) ThrowError(PixError::Software);
}
void StartPage(const Call& call) {
    RequireStarted(call.driver);
    if (call.driver.m_ScanState != Driver::ScanTags && !call.driver.IsPageWaiting()) ForgetSeparator(call.driver);
    call.driver.StartPage(true);
}
int IsPageLoaded(const Call& call) {
    RequireStarted(call.driver);
    isis::DefaultHandler(call.record, call.message, call.parameter1, call.parameter2);
    ForgetSeparator(call.driver);
    return call.driver.PageLoaded(call.Number1());
}
int NewData(const Call& call) {
    return call.driver.NewData(call.Record(), call.message, call.parameter1, call.parameter2);
}
int GiveData(const Call& call) {
    const size_t count = call.parameter1 & 0xFFFF;
    return call.driver.PutData({static_cast<unsigned char*>(WritableAt(call.parameter2, count)), count});
}
void ForwardTags(const Call& call) {
    call.driver.Forward();
    if (call.driver.m_aNextModule[call.driver.m_nLevel].instance)
        call.driver.SendNext(call.message, call.parameter1, call.parameter2);
}
int ClearScanAhead(const Call& call) {
    isis::DefaultHandler(call.record, call.message, call.parameter1, call.parameter2);
    return call.driver.ScanAheadClear();
}

template <auto ReadFile> int FileToTag(const Call& call) {
    return (call.driver.*ReadFile)(call.Id(), reinterpret_cast<HWND>(call.parameter2));
}
bool HasCounters(const Driver& driver) { return driver.m_pTag5777 && driver.m_pTag5777->GetLong(0) != 0; }
void GetCounters(const Call& call) {
    if (!HasCounters(call.driver)) return;
    const std::string text = call.driver.GetCounterTags();
    const size_t count = std::min<size_t>(text.size() + 1, call.Id()); // a full buffer has no zero at its end
    std::copy_n(text.c_str(), count, static_cast<char*>(WritableAt(call.parameter2, count)));
    SDKDebugPrint(MessageLog, "Get Counter Tags returns [%s]\n", text.c_str());
}
void SetCounters(const Call& call) {
    const std::string text = TextAt(call.parameter2);
    SDKDebugPrint(MessageLog, "Set Counter Tags gets [%s]\n", text.c_str());
    if (HasCounters(call.driver)) call.driver.SetCounterTags(text);
}

// ---- The table ----

// clang-format off
constexpr HostMessage Messages[] = {
    {PixDrv::Permissions, Plain<[](const Call& c) { c.driver.DriverPerms(OptionalTextAt(c.parameter1), c.Number2()); }>},
    {PixDrv::SetNext, Plain<SetNextModule>},
    {PixDrv::GetNext, Plain<[](const Call& c) { ModuleOut(c) = c.driver.GetNext(); }>},

    {PixDrv::SetDialog, Dialog<SetDialog>, Result, "PIX_DRV_SET_DIALOG\n"},
    {PixDrv::AboutDialog, Plain<[](const Call& c) { c.driver.AboutDialog(c.Window()); }>, Result, "About Dialog\n"},
    {PixDrv::ConfigureDialog, Plain<Configure>},
    {PixDrv::MoreDialog, Dialog<[](const Call& c) { c.driver.MoreDialog(c.Window()); }>, Result, "PIX_DRV_SET_MORE\n"},
    {PixDrv::AreaDialog, Plain<[](const Call& c) { c.driver.AreaDialog(c.Window(), c.Number2()); }>, Result,
     "Area Dialog\n"},
    {PixDrv::ExtendedDialog, Dialog<[](const Call& c) { return c.driver.ExtendedDialog(c.Window(), c.Number2()); }>, Result,
     "PIX_DRV_EXTENDED_DIALOG\n"},
    {PixDrv::SetPaintCallback, Plain<SetPaintCallback>, Result, "PIX_DRV_SET_PAINT_CALLBACK\n"},
    {PixDrv::WiaDialog, Dialog<[](const Call& c) { return c.driver.WiaDialog(c.Window(), c.Number2()); }>, Result,
     "PIX_DRV_WIA_DIALOG\n"},

    {PixDrv::SetError, Plain<[](const Call& c) { c.driver.m_wLastSetError = static_cast<unsigned short>(c.parameter1); }>, Result,
     "PIX_DRV_SET_ERROR (Err=%d (0x%x)\n"},
    {PixDrv::GetString, Plain<ErrorText>},

    {PixDrv::GetLong, OfTag<&Driver::TagGetLong>, Long},
    {PixDrv::GetRational, OfTag<TagGetRational>, Pair},
    {PixDrv::GetAscii, TextOfTag<TagGetAscii>},
    {PixDrv::GetLength, OfTag<TagGetLength>, Long},
    {PixDrv::GetTwainInfo, OfTag<TagGetTwainInfo>, Long},
    {PixDrv::SetAscii, ToTag<SetText>},
    {PixDrv::SetLong, ToTag<SetLong>},
    {PixDrv::SetRational, ToTag<SetRational>},
    {PixDrv::SetLength, ToTag<SetLength>},
    {PixDrv::GetLongDefault, OfTag<TagGetLongDefault>, Long},
    {PixDrv::GetRationalDefault, OfTag<TagGetRationalDefault>, Pair},
    {PixDrv::GetAsciiDefault, TextOfTag<TagGetAsciiDefault>},
    {PixDrv::GetLengthDefault, OfTag<TagGetLengthDefault>, Long},
    {PixDrv::SetDefault, OfTag<&Driver::TagSetDefault>},
    {PixDrv::GetType, OfTag<GetType>, Word},
    {PixDrv::SaveValue, OfTag<&Driver::TagSaveValue>},
    {PixDrv::FlushValue, OfTag<&Driver::TagFlushValue>},
    {PixDrv::RestoreValue, OfTag<&Driver::TagRestoreValue>},
    {PixDrv::SaveFile, Plain<SaveToIni>},
    {PixDrv::RestoreFile, Plain<RestoreFromIni>},
    {PixDrv::SaveFileEx, Plain<WithCallback<HostWriter, &Driver::TagSaveFileEx>>},
    {PixDrv::RestoreFileEx, Plain<WithCallback<HostReader, &Driver::TagRestoreFileEx>>},
    {PixDrv::GetAffectCount, OfTag<TagGetAffectCount>, Word},
    {PixDrv::GetAffect, OfTag<TagGetAffect>, Word},

    {PixDrv::GetChoiceCount, OfTag<GetChoiceCount>, Word},
    {PixDrv::GetChoiceLong, OfTag<GetChoiceLong>, Long},
    {PixDrv::GetChoiceRational, OfTag<GetChoiceRational>, Pair},
    {PixDrv::GetChoiceAscii, Plain<ChoiceText>},
    {PixDrv::GetChoiceAsciiLen, OfTag<GetChoiceAsciiLen>, Word},
    {PixDrv::GetChoiceFlags, OfTag<GetChoiceFlags>, Long},

    {PixDrv::NewDriver, Plain<[](const Call& c) { c.driver.NewDriver(); }>},
    {PixDrv::NewStack, Plain<NewLevel>, Result, "New Stack (lParam1=%d)\n"},
    {PixDrv::NewPage, Plain<NewLevel>, Result, "New Page (lParam1=%d)\n"},
    {PixDrv::NewZone, Plain<NewLevel>, Result, "New Zone (lParam1=%d)\n"},
    {PixDrv::StartDriver, Plain<Start>},
    {PixDrv::StartStack, Plain<[](const Call&) {}>, Result, "PIX_DRV_SSTACK\n"},
    {PixDrv::StartPage, Plain<StartPage>},
    {PixDrv::StartZone, Plain<[](const Call&) {}>, Result, "PIX_DRV_SZONE\n"},
    {PixDrv::EndDriver, Plain<[](const Call& c) { c.driver.EndDriver(); }>},
    {PixDrv::EndStack, Plain<EndLevel>, Result, "End Stack\n"},
    {PixDrv::EndPage, Plain<EndLevel>, Result, "End Page\n"},
    {PixDrv::EndZone, Plain<EndLevel>, Result, "End Zone\n"},

    {PixDrv::NewData, Plain<NewData>},
    {PixDrv::Data, Plain<GiveData>},
    {PixDrv::Forward, Plain<ForwardTags>},
    {PixDrv::PageLoaded, Plain<IsPageLoaded>, Long, "PIX_DRV_STACK\n"},
    {PixDrv::ScanAheadClear, Plain<ClearScanAhead>},
    {PixDrv::SendGamma, OfTag<&Driver::SendGamma>, Result, "SendGamma\n"},
    {PixDrv::SendDither, OfTag<&Driver::SendDither>, Result, "SendDither\n"},
    {PixDrv::ReadGammaFile, Plain<FileToTag<&Driver::ReadGammaFile>>, Result, "ReadGammaFile\n"},
    {PixDrv::ReadDitherFile, Plain<FileToTag<&Driver::ReadDitherFile>>, Result, "ReadDitherFile\n"},
    {PixDrv::GetCounterTags, Plain<GetCounters>, Result, "Get Counter Tags\n"},
    {PixDrv::SetCounterTags, Plain<SetCounters>},
};
// clang-format on
static_assert(std::ranges::is_sorted(Messages, {}, &HostMessage::number));

int Serve(const Call& call) {
    const HostMessage* const known = std::ranges::lower_bound(Messages, call.message, {}, &HostMessage::number);
    if (known == std::end(Messages) || known->number != call.message) {
        SDKDebugPrint(MessageLog, "HandleMessage(iMessage=0x%04x lParam1=0x%08zx lParam2=0x%08zx)\n", call.message,
                      call.parameter1, call.parameter2);
        return PassOn(call);
    }
    if (known->log) SDKDebugPrint(MessageLog, known->log, call.Number1(), call.Number1());
    void* const out = WritableAt(call.parameter2, known->width);
    const Answer answer = known->serve(call);
    if (known->width != Result) std::memcpy(out, answer.words, known->width);
    return known->width == Result ? answer.words[0] : 0;
}

// In this mode the pipe asks only who the driver is.
bool IsServedInPipeMode2(int message) {
    static constexpr int Served[] = {PixDrv::GetString,     PixDrv::GetModule,     PixDrv::PipeQuestion1,
                                     PixDrv::PipeQuestion2, PixDrv::PipeQuestion3, PixDrv::PipeQuestion4,
                                     PixDrv::EndDriver};
    return std::ranges::count(Served, message) != 0;
}

void LogResult(Driver& driver, int result) {
    if (result >= 0) return SDKDebugPrint(GeneralLog, "Returning SUCCESS\n");
    std::string text;
    const int number = FormatPixError(&driver, result, text);
    SDKDebugPrint(MessageLog, "Returning Error 0x%x (%d): \"%s\"\n", result, number, text.c_str());
}
} // namespace

int SDKDriverBaseC::PackError(int code) const {
    if (code >> 16 != -1) return code; // another module has packed it
    return static_cast<int>(static_cast<unsigned>(code) << 16 | m_wLastSetError);
}

int SDKDriverBaseC::HandleMessage(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    m_dwMessageTick = GetTickCount();
    const auto log = [=](const char* where) {
        SDKDebugPrint(GeneralLog, "%s handlemessage %08zx, %04x, %08zx, %08zx", where,
                      reinterpret_cast<intptr_t>(record), message, parameter1, parameter2);
    };
    log("in");
    int result;
    try {
        const int pipeMode = record ? record->pipeMode : -1;
        if (message == PixDrv::StartDriver && pipeMode == 0) isis::DefaultHandler(record, PixDrv::ScanAheadClear, 0, 0);
        if (pipeMode == 2 && !IsServedInPipeMode2(message)) ThrowError(PixError::PipeMode);
        result = Serve({{record, message, parameter1, parameter2}, *this});
    } catch (int code) {
        result = PackError(code);
    }
    LogResult(*this, result);
    log("out of");
    return result;
}
