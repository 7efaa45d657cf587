#include "driver/scsi/sti_device.h"
#include "driver/scsi/command_set.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include <algorithm>

namespace {

bool IsHeld(int key) { return GetAsyncKeyState(key) < 0; }
bool StartsWith(const std::string& text, const char* prefix) {
    return lstrcmpiA(text.substr(0, lstrlenA(prefix)).c_str(), prefix) == 0;
}
bool IsSuccess(DWORD status) {
    constexpr DWORD Successes[] = {StiGood, 3, 224, 228, 230};
    return std::ranges::find(Successes, status) != std::end(Successes);
}

} // namespace

void StiDevice::Initialize(int flags) {
    constexpr int FirstTimeout = 5000;
    m_pContext.reset();
    try {
        m_Aspi.Initialize(flags);
    } catch (int) { // then there are no addresses on a SCSI bus
    }
    SetTimeout(FirstTimeout);
}

void StiDevice::Terminate() {
    m_pContext.reset();
    m_Aspi.Terminate();
}

// A scanner may have been plugged in since the last time.
const std::vector<StiDeviceRecord>& StiDevice::FindStiDevices() {
    if (!m_pContext) m_pContext = std::make_unique<StiContext>();
    return m_pContext->FindDevices();
}

// ---- Opening a scanner ----

void StiDevice::Open(const std::string& connection) {
    SDKDebugPrint(GeneralLog, "Open got [%s]", connection.c_str());
    m_bNoDevice = lstrcmpiA(connection.c_str(), "None") == 0;
    const bool usesSti = StartsWith(connection, StiContext::ConnectionPrefix);
    if (!usesSti && m_pContext) m_pContext->CloseDevice(); // other programs may want it
    if (m_bNoDevice) return;
    m_bUseAspi = !usesSti;
    if (usesSti)
        OpenSti(connection);
    else
        m_Aspi.Open(connection);
}

void StiDevice::OpenSti(const std::string& connection) {
    const std::vector<StiDeviceRecord>& records = FindStiDevices();
    const auto record = std::ranges::find_if(records, [&](const StiDeviceRecord& each) {
        return each.HasConnection(connection) && MatchSTI(each.displayName);
    });
    // Commands for a scanner that is not there must not reach the one before.
    m_pContext->Choose(record == records.end() ? StiDeviceRecord() : *record);
    OpenChosen();
}

void StiDevice::OpenChosen() {
    try {
        m_pContext->OpenDevice();
    } catch (int) {
        ThrowError(PixError::NoConnection);
    }
    if (!m_pContext->IsOpen()) ThrowError(PixError::NoConnection);
}

void StiDevice::CloseStiDevice() {
    if (m_pContext) m_Lent = m_pContext->Choose({});
}
void StiDevice::OpenStiDevice() {
    if (m_bUseAspi || !m_pContext) return;
    m_pContext->Choose(m_Lent);
    TakeBack();
}
void StiDevice::TakeBack() {
    OpenChosen();
    NotifySti();
}
void StiDevice::NotifySti() {
    constexpr std::uintptr_t DriverIsHere = 1; // the value itself, not its address
    SendEscape(StiNotify, reinterpret_cast<void*>(DriverIsHere));
}
void StiDevice::SendEscape(DWORD function, void* in) {
    if (IsSti()) m_pContext->Escape(function, in);
}

std::string StiDevice::GetAddress() const {
    if (m_bNoDevice) return "None";
    return m_bUseAspi || !m_pContext ? m_Aspi.GetAddress().GetName(true) : m_pContext->GetChosenName();
}

int StiDevice::AskMaxTransfer(int hostAdapter) {
    if (!IsSti()) return m_Aspi.AskMaxTransfer(hostAdapter);
    if (m_pContext->IsLargeTransferDevice()) return 0x100000;
    DWORD length = 0;
    SendEscape(StiAskMaxTransfer, &length);
    return static_cast<int>(length);
}

// ---- Looking for scanners ----

void StiDevice::IterateBegin() {
    m_bFirstNext = m_bNoDevice = true;
    m_bStiFound = m_bAspiStarted = false;
    m_nNextRecord = 0;
    FindStiDevices();
}

bool StiDevice::IterateNext(std::string& name, std::string& description) {
    if (std::exchange(m_bFirstNext, false) && IsHeld(VK_SHIFT) && IsHeld(VK_CONTROL)) {
        SDKDebugPrint(GeneralLog, "IterateNext returns true here");
        name = "None";
        description = "Simulated Connection";
        return true;
    }
    m_bNoDevice = false;
    const std::vector<StiDeviceRecord>& records = m_pContext->GetRecords();
    while (m_nNextRecord < records.size()) {
        const StiDeviceRecord& record = records[m_nNextRecord++];
        if (!MatchSTI(record.displayName)) continue;
        const Probe probe = ProbeSti(record);
        if (probe != Probe::Missing) m_bStiFound = true;
        if (probe != Probe::Found) continue;
        name = record.GetConnection();
        return true;
    }
    description.clear();
    if (m_bStiFound) return false;
    m_bUseAspi = true;
    if (!std::exchange(m_bAspiStarted, true)) m_Aspi.IterateBegin();
    return m_Aspi.IterateNext(name, description);
}

StiDevice::Probe StiDevice::ProbeSti(const StiDeviceRecord& record) {
    StiContext& context = *m_pContext;
    m_bUseAspi = false;
    try {
        context.Choose(record);
        context.OpenDevice();
        if (!context.IsOpen()) return Probe::Missing;
        if (context.IsLargeTransferDevice()) return Probe::Found; // it has answered
        SDKDebugPrint(GeneralLog, "About to run Inquiry on Device %d Target %d", static_cast<int>(m_nNextRecord) - 1,
                      GetTargetId());
        const Command<InquiryCDB> cdb;
        unsigned char answer[36]{};
        const ScsiRequest request = ScsiRequest::Read(cdb, answer);
        LogRequest(request);
        ExecuteSti(request);
        StiDevice::CheckError(0, GetStatus()); // a driver's own scan has nothing to do with it
        LogAnswer(request);
        LogInquiry(answer);
        return Probe::Found;
    } catch (int code) {
        return code == PixError::DeviceLocked ? Probe::Locked : Probe::Missing;
    }
}

bool StiDevice::Match(const std::string& inquiryTemplate, const std::string& mask, int length) {
    return m_bNoDevice || IsSti() || m_Aspi.Match(inquiryTemplate, mask, length);
}

// ---- Commands ----

void StiDevice::Execute(const ScsiRequest& request) {
    LogRequest(request);
    if (m_bNoDevice) {
        if (request.phase == DataPhase::Read) std::ranges::fill(request.data, 0);
        return;
    }
    if (m_bUseAspi)
        m_Aspi.Execute(request, m_pDriver);
    else
        ExecuteSti(request);
    CheckError(0, GetStatus());
    LogAnswer(request);
}

const unsigned char* StiDevice::GetStatus() const {
    return m_bUseAspi ? m_Aspi.GetRequestBlock() : reinterpret_cast<const unsigned char*>(&m_dwStatus);
}

void StiDevice::SendRecord(const ScsiRequest& request) {
    static constexpr DWORD Directions[] = {StiNoData, StiReadData, StiWriteData};
    StiCommandRecord record{};
    if (request.cdb.size() > sizeof record.cdb) ThrowError(PixError::Parameter);
    record.direction = Directions[static_cast<int>(request.phase)];
    std::ranges::copy(request.cdb, record.cdb);
    record.cdbLength = static_cast<WORD>(request.cdb.size());
    record.dataLength = request.data.size();
    record.data = request.data.data();
    record.statusAddress = &record.status;
    m_pContext->Escape(StiExecuteCommand, &record);
    m_dwStatus = record.status; // 0 when the device has gone
    SDKDebugPrint(CommandLog, "Command done; status == 0x%x\n", m_dwStatus);
    if (m_dwStatus != StiGood) SDKDebugPrint(CommandLog, "SCSI command did NOT complete successfully\n");
}

void StiDevice::ExecuteSti(const ScsiRequest& request) {
    constexpr DWORD HasSense = 4;
    if (!m_pContext) ThrowError(PixError::NoConnection);
    if (!m_pContext->IsOpen()) TakeBack(); // another program may have had it
    SendRecord(request);
    if (m_dwStatus == StiGood) return;
    if (m_dwStatus == 0) { // it is unplugged, or was since the last command
        m_pContext->CloseDevice();
        ThrowError(PixError::NoConnection);
    }
    std::ranges::fill(m_abSense, 0);
    const Command<SenseCDB> cdb;
    const ScsiRequest sense = ScsiRequest::Read(cdb, Bytes(m_abSense).first(SenseData.length));
    LogRequest(sense);
    SendRecord(sense);
    if (!IsSuccess(m_dwStatus)) return; // that failure counts
    LogAnswer(sense);
    m_dwStatus = HasSense;
}

void StiDevice::RequestSense(SDKCmdC& sense) const {
    sense.CopyFrom(m_bUseAspi ? m_Aspi.GetSense() : ConstBytes(m_abSense));
    SDKDebugPrint(CommandLog, "Got Sense Data:\n");
    sense.DumpCdb(CommandDataLog);
}

void StiDevice::CheckError(int code, const unsigned char* request) {
    if (code != 0) ThrowError(code);
    if (!request) return;
    if (m_bUseAspi) return AspiDevice::CheckStatus(request);
    DWORD status;
    std::copy_n(request, sizeof status, reinterpret_cast<unsigned char*>(&status));
    if (!IsSuccess(status)) ThrowError(GetStatusError(status));
}
