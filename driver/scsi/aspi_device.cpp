#include "driver/scsi/aspi_device.h"
#include "driver/scsi/aspi_version.h"
#include "driver/scsi/command_set.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/localisation.h"
#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdio>
#include <cstring>

namespace {

template <class Value> Value ReadAdapterValue(const SRB_HAInquiry& adapter, int offset) {
    Value value;
    std::memcpy(&value, adapter.HA_Unique + offset, sizeof value);
    return value;
}
// Newer versions of ASPI count in pages, one more than a command may carry.
unsigned ReadPageLimit(const SRB_HAInquiry& adapter) { return (ReadAdapterValue<DWORD>(adapter, 8) - 1) * 4096; }

void LogAddress(const char* step, const ScsiAddress& address) {
    SDKDebugPrint(GeneralLog, "%s %d-%d.%d", step, address.adapter, address.target, address.unit);
}

} // namespace

// ---- Addresses ----

ScsiAddress ScsiAddress::Parse(const std::string& connection) {
    static constexpr std::string_view Bus = "SCSI ";
    if (!connection.starts_with(Bus)) ThrowError(PixError::Parameter);
    const char* at = connection.data() + Bus.size();
    const char* const end = connection.data() + connection.size();
    const auto readNumber = [&](unsigned char& number) {
        const auto [next, error] = std::from_chars(at, end, number);
        if (error != std::errc()) ThrowError(PixError::Parameter);
        at = next;
    };
    const auto skip = [&](char character) { return at != end && *at == character && ++at; };

    SDKDebugPrint(GeneralLog, "setting m_ucLun to zero");
    ScsiAddress address;
    readNumber(address.target);
    if (skip('-')) {
        address.adapter = address.target;
        readNumber(address.target);
    }
    if (skip(':')) {
        readNumber(address.unit);
        SDKDebugPrint(GeneralLog, "got m_ucLun of %d", address.unit);
    }
    if (at != end) ThrowError(PixError::Parameter);
    return address;
}

std::string ScsiAddress::GetName(bool withUnit) const {
    std::string name = "SCSI ";
    if (adapter != 0) name += std::to_string(adapter) + "-";
    name += std::to_string(target);
    return withUnit ? name + ":" + std::to_string(unit) : name;
}

// ---- The library and its adapters ----

void AspiDevice::Initialize(int flags) {
    Terminate();
    m_bWithUnits = flags & 1;
    m_lSentTimeout = 0;
    m_hLibrary = LoadLibraryA(LibraryName);
    if (!m_hLibrary) return;
    m_pSend = FindFunction<SendASPI32CommandFunction>(m_hLibrary, "SendASPI32Command");
    const auto getInfo = FindFunction<GetASPI32SupportInfoFunction>(m_hLibrary, "GetASPI32SupportInfo");
    if (!m_pSend || !getInfo) return Terminate();
    const DWORD info = getInfo();
    const bool works = (info >> 8 & 0xFF) == SS_COMP;
    // Both keys keep a layer without adapters, for tests without a scanner.
    if (!works && !(GetAsyncKeyState(VK_SHIFT) < 0 && GetAsyncKeyState(VK_CONTROL) < 0)) return Terminate();
    m_dwFileVersion = GetAspiFileVersion();
    FindAdapters(works ? info & 0xFF : 0);
    m_hEvent = CreateEventA(nullptr, true, false, nullptr);
    if (m_hEvent) return;
    Terminate();
    ThrowError(PixError::NoMemory);
}

void AspiDevice::Terminate() {
    if (m_hEvent) CloseHandle(m_hEvent);
    if (m_hLibrary) FreeLibrary(m_hLibrary);
    m_hEvent = nullptr;
    m_hLibrary = nullptr;
    m_pSend = nullptr;
    std::ranges::fill(m_abAdapters, false);
}

bool AspiDevice::AskAdapter(SRB_HAInquiry& adapter, int number) const {
    adapter = {SC_HA_INQUIRY, SS_ERR, static_cast<BYTE>(number), SRB_DIR_IN};
    m_pSend(&adapter);
    return adapter.SRB_Status == SS_COMP;
}

void AspiDevice::AlignTo(const SRB_HAInquiry& adapter) {
    const unsigned mask = ReadAdapterValue<WORD>(adapter, 0);
    if (mask != 0 && mask >= m_nAlignment && mask < 257) m_nAlignment = mask + 1;
}

void AspiDevice::FindAdapters(int count) {
    m_nAlignment = 1;
    for (int number = 0; number < std::min(count, Adapters); ++number) {
        m_abAdapters[number] = true;
        SRB_HAInquiry adapter;
        if (!AskAdapter(adapter, number)) break;
        m_abAdapters[number] = adapter.HA_SCSI_ID != 0xFF;
        if (!m_abAdapters[number]) continue;
        SDKDebugPrint(GeneralLog, "Alignment: HA_Unique[0] = 0x%x, HA_Unique[1] = 0x%x\n", adapter.HA_Unique[0],
                      adapter.HA_Unique[1]);
        AlignTo(adapter);
    }
    if (m_nAlignment < 2) m_nAlignment = 16;
}

void AspiDevice::RescanBus() {
    if (!m_hLibrary) return;
    const HCURSOR before = SetCursor(LoadCursorA(nullptr, IDC_WAIT));
    for (int number = 0; number < Adapters; ++number) {
        SRB_RescanPort request{SC_RESCAN_SCSI_BUS, SS_PENDING, static_cast<BYTE>(number)};
        if (m_abAdapters[number]) m_pSend(&request);
    }
    SetCursor(before);
}

// ---- Opening a scanner ----

void AspiDevice::Open(const std::string& connection) {
    SDKDebugPrint(GeneralLog, "Open got [%s]", connection.c_str());
    m_Address = ScsiAddress::Parse(connection);
    m_Inquiry = {};
    if (!m_hLibrary) ThrowError(PixError::NoConnection);
    m_dwMaxTransfer = NoLimit;
    SRB_HAInquiry adapter;
    AskAdapter(adapter, m_Address.adapter);
    AlignTo(adapter);
    std::string identifier(adapter.HA_Identifier, sizeof adapter.HA_Identifier);
    SDKDebugPrint(GeneralLog, "Host Adapter ID is '%s'\n", identifier.c_str());
    for (char& letter : identifier)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    const bool isUnlimited = identifier.starts_with("adpu160m") || identifier.starts_with("kf650");
    if (m_dwFileVersion <= 0x40004 || isUnlimited) return;
    if (const unsigned limit = ReadPageLimit(adapter); limit != 0) m_dwMaxTransfer = limit;
}

int AspiDevice::AskMaxTransfer(int number) const {
    SRB_HAInquiry adapter;
    if (!m_hLibrary || !AskAdapter(adapter, number)) return static_cast<int>(m_dwMaxTransfer);
    std::string version;
    const bool countsPages = GetAspiVersion(version) && lstrcmpA(version.c_str(), "4.50") >= 0;
    return static_cast<int>(countsPages ? ReadPageLimit(adapter) : ReadAdapterValue<DWORD>(adapter, 4));
}

int AspiDevice::SetTimeout(int milliseconds) { return std::exchange(m_lTimeout, milliseconds); }

// ---- Looking for scanners ----

void AspiDevice::IterateBegin() {
    SDKDebugPrint(GeneralLog, "setting m_ucLun to zero in IterateBegin");
    m_Address = {};
    m_Inquiry = {};
    m_nNextAddress = 0;
    LogAddress("IterateBegin ends with", m_Address);
}

bool AspiDevice::StepToNextAddress() {
    LogAddress("IterateNext starts (1) with", m_Address);
    if (m_bWithUnits) SDKDebugPrint(GeneralLog, "IterateNext use Lun is on (%d)", m_Address.unit);
    const int units = m_bWithUnits ? Units : 1;
    for (; m_nNextAddress < Adapters * Targets * units; ++m_nNextAddress) {
        const int adapter = m_nNextAddress / units / Targets;
        if (!m_abAdapters[adapter]) continue;
        m_Address = {static_cast<BYTE>(adapter), static_cast<BYTE>(m_nNextAddress / units % Targets),
                     static_cast<BYTE>(m_nNextAddress % units)};
        ++m_nNextAddress;
        return true;
    }
    SDKDebugPrint(GeneralLog, "no more adapters.\n");
    return false;
}

bool AspiDevice::IterateNext(std::string& name, std::string& description) {
    LogAddress("IterateNext starts with", m_Address);
    SDKDebugPrint(GeneralLog, "IterateNext returns false here"); // it is not the simulated connection
    while (m_hLibrary && StepToNextAddress()) {
        name = m_Address.GetName(m_bWithUnits);
        LogAddress("IterateNext trying", m_Address);
        SDKDebugPrint(GeneralLog, "calling it [%s]", name.c_str());
        SDKDebugPrint(GeneralLog, "IterateNext sending inquiry");
        try {
            SendInquiry(36);
        } catch (int) {
            SDKDebugPrint(GeneralLog, "IterateNext inquiry failed\n");
            continue;
        }
        SDKDebugPrint(GeneralLog, "IterateNext inquire worked");
        SDKDebugPrint(GeneralLog, "IterateNext setting **lplpsz... to [%s]", name.c_str());
        char type[8];
        std::snprintf(type, sizeof type, "%03d", m_Inquiry[0]);
        description = type + std::string(m_Inquiry.begin() + 8, m_Inquiry.begin() + 36); // maker, product, revision
        return true;
    }
    return false;
}

void AspiDevice::SendInquiry(int length) {
    LogAddress("About to run Inquiry on", m_Address);
    SDKDebugPrint(GeneralLog, "Inquire here [%d]", m_Address.unit);
    length = std::clamp(length, 0, 255);
    m_Inquiry = {};
    m_InquiryArea.assign(length + m_nAlignment, 0);
    const size_t misplaced = reinterpret_cast<std::uintptr_t>(m_InquiryArea.data()) % m_nAlignment;
    const Bytes answer = Bytes(m_InquiryArea).subspan(misplaced == 0 ? 0 : m_nAlignment - misplaced, length);
    Command<InquiryCDB> cdb;
    cdb.Set<"AllocationLength">(length);
    SDKDebugPrint(GeneralLog, "Inquire here2 [%d]", m_Address.unit);
    ExecuteAndCheck(ScsiRequest::Read(cdb, answer));
    SDKDebugPrint(GeneralLog, "Inquire here3 [%d]", m_Address.unit);
    m_Inquiry = answer;
    LogInquiry(m_Inquiry);
}

bool AspiDevice::Match(const std::string& inquiryTemplate, const std::string& mask, int length) {
    SDKDebugPrint(GeneralLog, "Match called");
    if (!m_hLibrary) return false;
    SDKDebugPrint(GeneralLog, "Match here 1");
    if (!MatchStoredInquiry(inquiryTemplate, mask, length)) return false;
    SDKDebugPrint(GeneralLog, "Match here 2");
    if (static_cast<int>(m_Inquiry.size()) >= length) return true;
    try {
        SendInquiry(length);
    } catch (int) {
        return false;
    }
    return MatchStoredInquiry(inquiryTemplate, mask, length);
}

bool AspiDevice::MatchStoredInquiry(const std::string& inquiryTemplate, const std::string& mask, int length) const {
    for (size_t i = 0; i < std::min({m_Inquiry.size(), mask.size(), static_cast<size_t>(length)}); ++i) {
        char byte[4];
        std::snprintf(byte, sizeof byte, "%02X", m_Inquiry[i]);
        if (mask[i] == '1' && (inquiryTemplate.size() < 2 * i || inquiryTemplate.compare(2 * i, 2, byte) != 0))
            return false;
    }
    return true;
}

// ---- Commands ----

void AspiDevice::SendTimeout() {
    if (m_lTimeout == m_lSentTimeout) return;
    m_lSentTimeout = m_lTimeout;
    SRB_GetSetTimeouts request{SC_GETSET_TIMEOUTS, SS_PENDING, m_Address.adapter, SRB_DIR_OUT};
    request.SRB_Target = m_Address.target;
    request.SRB_Lun = m_Address.unit;
    request.SRB_Timeout = (m_lTimeout + 999) / 1000;
    SDKDebugPrint(GeneralLog, "About to set new timeout to %dms or %u seconds (why not half-seconds]\n", m_lTimeout,
                  request.SRB_Timeout);
    const DWORD answer = m_pSend(&request);
    SDKDebugPrint(GeneralLog, "Timeout set; return code %u SRB_Status %d\n", answer, request.SRB_Status);
}

void AspiDevice::FillRequestBlock(const ScsiRequest& request) {
    SRB_ExecSCSICmd& block = *m_pRequest;
    const BYTE directions[] = {0, SRB_DIR_IN, SRB_DIR_OUT};
    block = {SC_EXEC_SCSI_CMD, SS_PENDING, m_Address.adapter};
    block.SRB_Flags = directions[static_cast<int>(request.phase)] | SRB_EVENT_NOTIFY;
    block.SRB_Target = m_Address.target;
    block.SRB_Lun = m_Address.unit;
    block.SRB_BufLen = std::min<unsigned>(request.data.size(), m_dwMaxTransfer);
    block.SRB_BufPointer = request.data.data();
    block.SRB_SenseLen = SenseData.length;
    block.SRB_CDBLen = static_cast<BYTE>(request.cdb.size());
    block.SRB_PostProc = m_hEvent;
    std::ranges::copy(request.cdb, block.CDBByte);
}

bool AspiDevice::IsPending() const { // written by the bus
    return std::atomic_ref(m_pRequest->SRB_Status).load(std::memory_order_acquire) == SS_PENDING;
}

bool AspiDevice::WaitForEnd() {
    constexpr DWORD Grace = 10'000; // the layer itself should have ended the command long before
    constexpr DWORD WhenCancelled = 500;
    while (IsPending()) { // the event may be a cancel, or that of the command before, signalled late
        const DWORD limit = m_bCancelled ? WhenCancelled : m_lTimeout + Grace;
        if (WaitForSingleObject(m_hEvent, limit) != WAIT_OBJECT_0) return false;
        ResetEvent(m_hEvent);
    }
    return true;
}

void AspiDevice::Cancel() {
    if (!m_bCancelled.exchange(true)) SetEvent(m_hEvent);
}

void AspiDevice::Execute(const ScsiRequest& request, SDKDriverBaseC* driver) {
    if (!m_hLibrary) ThrowError(PixError::NoConnection);
    if (request.cdb.size() > sizeof m_pRequest->CDBByte) ThrowError(PixError::Parameter);
    const auto logRead = [&](const char* step) { // of plain bytes, as an image is
        if (request.phase == DataPhase::Read && !request.dataLayout)
            SDKDebugPrint(CommandLog, "ExecRead %s [%d]", step, m_Address.unit);
    };
    logRead("here");
    m_bCancelled = false;
    ResetEvent(m_hEvent);
    SendTimeout();
    FillRequestBlock(request);
    logRead("here1");
    m_pSend(m_pRequest.get());
    if (!WaitForEnd()) {
        AbortHungCommand(driver);
        ThrowError(PixError::TimedOut);
    }
    SDKDebugPrint(CommandLog, "Command done; status == 0x%x(srb), 0x%x(ha), 0x%x(targ)\n", m_pRequest->SRB_Status,
                  m_pRequest->SRB_HaStat, m_pRequest->SRB_TargStat);
    if (m_pRequest->SRB_Status != SS_COMP) SDKDebugPrint(CommandLog, "SCSI command did NOT complete successfully\n");
    logRead("here2");
}

void AspiDevice::ExecuteAndCheck(const ScsiRequest& request) {
    LogRequest(request);
    Execute(request, nullptr);
    CheckStatus(GetRequestBlock());
    LogAnswer(request);
}

void AspiDevice::AbortHungCommand(SDKDriverBaseC* driver) {
    SDKDebugPrint(GeneralLog, "timed out command; SHOULD NEVER HAPPEN.  about to abort\n");
    SRB_Abort abort{SC_ABORT_SRB, SS_PENDING, m_Address.adapter};
    abort.SRB_ToAbort = m_pRequest.get();
    m_pSend(&abort);
    while (IsPending()) {
        SDKDebugPrint(GeneralLog, "Prompting user for abort/retry\n");
        const std::string text = Translate(
            driver, "Retry means wait for command to abort, Cancel means exit loop.  Note that cancelling may cause "
                    "unexpected results including crashing your computer");
        const std::string caption = Translate(driver, "SCSI Command Hung");
        if (MessageBoxA(nullptr, text.c_str(), caption.c_str(), MB_RETRYCANCEL | MB_ICONWARNING) != IDRETRY)
            return AbandonHungCommand();
        SDKDebugPrint(GeneralLog, "User answered try again.\n");
        WaitForSingleObject(m_hEvent, 5000);
    }
}

// The bus may still write into the request and signal its event: they stay with that command for good.
void AspiDevice::AbandonHungCommand() {
    SDKDebugPrint(GeneralLog, "User answered cancel; this may not be safe.\n");
    static std::vector<std::unique_ptr<SRB_ExecSCSICmd>>& abandoned =
        *new std::vector<std::unique_ptr<SRB_ExecSCSICmd>>;
    static CCritSec lock;
    const CCritSecLock guard(lock);
    abandoned.push_back(std::exchange(m_pRequest, std::make_unique<SRB_ExecSCSICmd>()));
    m_hEvent = CreateEventA(nullptr, true, false, nullptr);
    if (!m_hEvent) Terminate();
}

void AspiDevice::CheckStatus(const unsigned char* requestBlock) {
    constexpr size_t Status = offsetof(SRB_ExecSCSICmd, SRB_Status), Adapter = offsetof(SRB_ExecSCSICmd, SRB_HaStat),
                     Target = offsetof(SRB_ExecSCSICmd, SRB_TargStat);
    if (requestBlock[Status] != SS_COMP) ThrowError(GetStatusError(requestBlock[Status]));
    if (requestBlock[Adapter] != 0) ThrowError(PixError::CommandFailed);
    switch (requestBlock[Target]) {
    case TARGET_GOOD: return;
    case TARGET_BUSY: ThrowError(PixError::NoConnection);
    case TARGET_RESERVED: ThrowError(PixError::DeviceReserved);
    default: ThrowError(PixError::CommandFailed);
    }
}
