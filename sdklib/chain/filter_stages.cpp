// The filter threads between scan thread and host: each reads one queue and writes the next.
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "sdklib/chain/filter_pipe.h"
#include "sdklib/chain/image_processing.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/driver_entry.h"
#include "sdklib/tag_ids.h"
#include <algorithm>
#include <optional>

namespace {
// ---- What may come when ----

enum class Awaits : unsigned char { Window, Tags, Data, NextPage };
constexpr const char* StateLogs[] = {
    "Waiting in start state for WINDOW_START or SCAN_DONE\n",
    "Waiting in tags state for TAG_LONG, TAG_RAT, TAG_ASCII\n",
    "FilterPages:  waiting in data state for DATA or WINDOW_DONE\n",
    "Waiting in tags state for TAG_LONG, TAG_RAT, TAG_ASCII\n",
};

struct Rule {
    enum Act : unsigned char { Use, Drop, Refuse } act;
    Awaits next;
};
// By state and type of message
constexpr Rule Use(Awaits next) { return {Rule::Use, next}; }
constexpr Rule Drop(Awaits next) { return {Rule::Drop, next}; }
constexpr Rule Refused = {Rule::Refuse, Awaits::Window};
constexpr auto W = Awaits::Window, T = Awaits::Tags, D = Awaits::Data, N = Awaits::NextPage;
// clang-format off
constexpr Rule Rules[4][10] = {
    // window start, done, long tag, data, separator, scan done, text tag, rational tag, barcode data, next page
    {Use(T), Refused, Use(W), Refused, Use(N), Use(W), Drop(T), Drop(T), Drop(T), Drop(T)},
    {Refused, Refused, Use(T), Use(D), Use(N), Refused, Use(T), Use(T), Drop(D), Drop(D)},
    {Refused, Use(N), Use(D), Use(D), Use(N), Refused, Drop(D), Drop(D), Drop(D), Drop(D)},
    {Drop(W), Drop(W), Use(N), Drop(W), Use(N), Use(N), Use(N), Use(N), Drop(W), Use(W)},
};
// clang-format on

class FilterStage {
public:
    FilterStage(SDKDriverBaseC& driver, SDKQueueC& input, SDKQueueC& output)
        : m_Driver(driver), m_Input(input), m_Output(output) {}
    virtual ~FilterStage() = default;
    void Run(); // until the last message of the scan has been passed on
protected:
    virtual void Open() {}
    virtual void Take(MsgPtr message, Awaits state) = 0;
    virtual void Close() noexcept {}
    SDKDriverBaseC& m_Driver;
    SDKQueueC& m_Input;
    SDKQueueC& m_Output;

private:
    MsgPtr TakeAll(); // answers the last message
};

MsgPtr FilterStage::TakeAll() {
    for (Awaits state = Awaits::Window;;) {
        SDKDebugPrint(FilterLog, "%s", StateLogs[static_cast<int>(state)]);
        MsgPtr message = m_Input.GetBuffer();
        const Rule rule = Rules[static_cast<int>(state)][message->GetMsgType()];
        if (rule.act == Rule::Refuse) {
            SDKDebugPrint(FilterLog, "unexpected message; throwing PIX_ERR_SOFTWARE\n");
            ThrowError(PixError::Software);
        }
        if (EndsScan(*message)) return message;
        if (rule.act == Rule::Use) Take(std::move(message), state);
        state = rule.next;
    }
}

void FilterStage::Run() {
    MsgPtr last;
    try {
        Open();
        last = TakeAll();
    } catch (...) {
        last = std::make_unique<SDKMsgErrorC>(CaughtError());
        // Nobody reads the rest of the scan.
        m_Driver.SetScanCancel();
        m_Input.Close();
    }
    Close();
    m_Output.PutBuffer(std::move(last));
}

// ---- A stage that passes everything on ----

void LogTag(const char* stage, const SDKMsgC& message) {
    const int type = message.GetMsgType(), id = static_cast<const SDKMsgTagBaseC&>(message).m_wTagId;
    if (type == SDK_MSG_TAG_LONG) {
        const int value = static_cast<const SDKMsgTagLongC&>(message).m_lValue;
        SDKDebugPrint(FilterLog, "%s thread got longtag %d set to %d", stage, id, value);
    } else if (type == SDK_MSG_TAG_RAT) {
        const Rational& value = static_cast<const SDKMsgTagRatC&>(message).m_Value;
        SDKDebugPrint(FilterLog, "%s thread got rattag %d set to %d/%d", stage, id, value.num, value.den);
    } else {
        const std::string& text = static_cast<const SDKMsgTagAsciiC&>(message).m_Text;
        SDKDebugPrint(FilterLog, "%s thread got asciitag %d set to [%s]", stage, id, text.c_str());
    }
}

class PassingStage : public FilterStage {
    using FilterStage::FilterStage;
    void Take(MsgPtr message, Awaits) override {
        if (IsTagMessage(*message)) LogTag(&m_Output == &m_Driver.m_qPost ? "Post" : "Extra", *message);
        m_Output.PutBuffer(std::move(message));
    }
};

// ---- A chain of the host system's filters ----

int Send(const ModuleRecord& module, int message, intptr_t parameter1, const void* parameter2) {
    return module.entry(module.instance, message, parameter1, reinterpret_cast<intptr_t>(parameter2));
}
void SendTag(const ModuleRecord& module, const SDKMsgC& message) {
    const int id = static_cast<const SDKMsgTagBaseC&>(message).m_wTagId;
    if (message.GetMsgType() == SDK_MSG_TAG_ASCII)
        Send(module, PixDrv::SetAscii, id, static_cast<const SDKMsgTagAsciiC&>(message).m_Text.c_str());
    else if (message.GetMsgType() == SDK_MSG_TAG_RAT)
        Send(module, PixDrv::SetRational, id, &static_cast<const SDKMsgTagRatC&>(message).m_Value);
    else
        module.entry(module.instance, PixDrv::SetLong, id, static_cast<const SDKMsgTagLongC&>(message).m_lValue);
}
void SetNext(const ModuleRecord& module, const ModuleRecord* next) {
    module.entry(module.instance, PixDrv::SetNext, reinterpret_cast<intptr_t>(next), 0);
}
ModuleRecord GetNext(const ModuleRecord& module) {
    ModuleRecord next;
    return Send(module, PixDrv::GetNext, 0, &next) == 0 ? next : ModuleRecord();
}
// The module before this one; before a record without entry stands the last.
ModuleRecord FindBefore(ModuleRecord module, const ModuleRecord& wanted) {
    for (ModuleRecord next; module.entry; module = next) {
        next = GetNext(module);
        if (next.entry == wanted.entry && (!next.entry || next.instance == wanted.instance)) break;
    }
    return module;
}

class ChainStage : public FilterStage {
public:
    ChainStage(SDKDriverBaseC& driver) : FilterStage(driver, *driver.m_pqFilterGet, driver.m_qDriver) {}

private:
    static constexpr int FROM_DRIVER = 4922, PROCESSING_OBJECT = 5135;
    static constexpr size_t PieceSize = 16384; // its length travels in 16 bits

    static void Check(int result) {
        if (result < 0) ThrowError(result);
    }
    void Open() override {
        try {
            Check(isis::CreateModule(0, FiltMini, &m_Mini, 1));
            isis::SetModuleValue(&m_Mini, 0, &m_Driver);
            Check(isis::OpenChain(0, m_Driver.GetFilterChain().c_str(), &m_Chain, 0));
        } catch (int code) {
            ShowPixError(nullptr, code);
            throw;
        }
        m_Chain.entry(m_Chain.instance, PixDrv::SetLong, FROM_DRIVER, 1);
        if (IsImageProcessingWanted(m_Driver)) {
            CoInitialize(nullptr);
            m_bComInitialised = true;
            m_Processing.emplace(m_Driver);
            Send(m_Chain, PixDrv::SetLong, PROCESSING_OBJECT, m_Processing->GetObject());
        }
        if (const ModuleRecord last = FindBefore(m_Chain, {}); last.entry) SetNext(last, &m_Mini);
    }
    void Take(MsgPtr message, Awaits state) override {
        switch (message->GetMsgType()) {
        case SDK_MSG_WINDOW_START: Check(isis::OpenPage(&m_Chain, &m_Page)); break;
        case SDK_MSG_DATA: Write(static_cast<const SDKMsgDataC&>(*message).GetData()); break;
        case SDK_MSG_WINDOW_DONE:
            Check(EndPage());
            m_Output.PutBuffer(std::move(message));
            break;
        case SDK_MSG_ERROR: // a separator
            EndPage();
            m_Output.PutBuffer(std::move(message));
            break;
        case SDK_MSG_NEXTPAGE:
            SDKDebugPrint(FilterLog, "got NEXTPAGE message in ScanNext state (good)\n");
            Send(m_Chain, PixDrv::NextPage, 0, nullptr); // comes out of the chain again
            break;
        default: TakeTag(std::move(message), state);
        }
    }
    void TakeTag(MsgPtr message, Awaits state) {
        if (state == Awaits::Tags) return SendTag(*isis::PageModule(m_Page), *message);
        if (state == Awaits::NextPage) return SendTag(m_Chain, *message);
        // The chain itself tells the size of what it has made.
        const int id = static_cast<const SDKMsgTagBaseC&>(*message).m_wTagId;
        if (state == Awaits::Window || (id != TagId::ImageWidth && id != TagId::ImageLength))
            m_Output.PutBuffer(std::move(message));
    }
    void Write(ConstBytes bytes) {
        while (!bytes.empty()) {
            const size_t count = std::min(bytes.size(), PieceSize);
            Check(isis::WritePage(m_Page, bytes.data(), static_cast<unsigned short>(count), 0));
            bytes = bytes.subspan(count);
        }
    }
    int EndPage() { return m_Page ? isis::EndPage(std::exchange(m_Page, nullptr)) : 0; }
    void Close() noexcept override {
        m_Processing.reset();
        EndPage();
        if (m_Chain.entry) {
            if (const ModuleRecord last = FindBefore(m_Chain, m_Mini); last.entry) SetNext(last, nullptr);
            isis::CloseModule(&m_Chain);
        }
        if (m_Mini.entry) isis::CloseModule(&m_Mini);
        if (m_bComInitialised) CoUninitialize();
    }
    ModuleRecord m_Mini, m_Chain; // the chain's first module
    void* m_Page = nullptr;
    std::optional<ImageProcessing> m_Processing;
    bool m_bComInitialised = false;
};

// The page loop puts a next-page message after every page while a stage is active.
struct Active {
    Active(std::atomic<bool>& flag, const char* name) : m_Flag(flag), m_Name(name) {
        m_Flag = true;
        SDKDebugPrint(FilterLog, "%s called.\n", m_Name);
    }
    Active(const Active&) = delete;
    ~Active() {
        SDKDebugPrint(FilterLog, "Returning from %s.\n", m_Name);
        m_Flag = false;
    }
    std::atomic<bool>& m_Flag;
    const char* const m_Name;
};
} // namespace

void SDKDriverBaseC::FilterPages() {
    struct ComReleased {
        const HANDLE event;
        ~ComReleased() { SetEvent(event); }
    } const atTheEnd{m_hComReleasedEvent};
    const Active active(m_bFilterThreadActive, "FilterPages");
    SDKDebugPrint(FilterLog, "Waiting for Scan Thread init function to complete");
    WaitForSingleObject(m_hScanStartedEvent, INFINITE);
    SDKDebugPrint(FilterLog, "Done waiting for Scan Thread init function to complete");
    ChainStage(*this).Run();
}
void SDKDriverBaseC::CustomFilterPages() {
    const Active active(m_bCustomFilterThreadActive, "CustomFilterPages");
    PassingStage(*this, *m_pqExtraGet, m_qExtra).Run();
}
void SDKDriverBaseC::PostFilterPages() {
    const Active active(m_bPostFilterThreadActive, "PostFilterPages");
    PassingStage(*this, *m_pqPostGet, m_qPost).Run();
}
