#include "driver/scsi/scsi_request.h"
#include "driver/scsi/command_set.h"
#include "KorClassLib/throw_error.h"
#include "platform/aspi.h"
#include "sdklib/debug_log.h"
#include <algorithm>

static size_t CountOf(const SDKCmdC& data, size_t count) {
    return count == 0 ? data.GetLength() : std::min(count, data.GetLength());
}

ScsiRequest ScsiRequest::Read(const SDKCmdC& cdb, SDKCmdC& data, size_t count) {
    ScsiRequest request = Read(cdb, data.GetBuffer().first(CountOf(data, count)));
    request.dataLayout = &data;
    return request;
}

ScsiRequest ScsiRequest::Write(const SDKCmdC& cdb, const SDKCmdC& data, size_t count) {
    ScsiRequest request = Write(cdb, data.GetBuffer().first(CountOf(data, count)));
    request.dataLayout = &data;
    return request;
}

size_t GetCdbLength(unsigned char operationCode) {
    static constexpr size_t Lengths[] = {6, 10, 10, 0, 0, 12, 6, 10}; // by group
    const size_t length = Lengths[operationCode >> 5];
    if (length != 0) return length;
    SDKDebugPrint(CommandLog, "throwing PIX_ERR_PARAM.  Couldn't calculate CDB Length.  must specify\n");
    ThrowError(PixError::Parameter);
}

int GetStatusError(unsigned status) {
    switch (status) {
    case SS_PENDING: return PixError::CommandPending;
    case SS_ABORTED: return PixError::CommandAborted;
    case SS_INVALID_CMD: return PixError::InvalidRequest;
    case SS_INVALID_HA: return PixError::NoAdapter;
    case SS_NO_DEVICE: return PixError::NoDevice;
    default: return PixError::CommandFailed;
    }
}

CCritSec& GetCommandLock() {
    static CCritSec lock; // has no destructor: late threads may still need it
    return lock;
}

void LogRequest(const ScsiRequest& request) {
    static constexpr const char* Titles[] = {"Exececute Commmand:\n", "Read Data Command:\n", "Write Command:\n"};
    if (request.cdbLayout || request.phase == DataPhase::Read)
        SDKDebugPrint(CommandLog, "%s", Titles[static_cast<int>(request.phase)]);
    if (request.cdbLayout) request.cdbLayout->DumpCdb(CommandLog);
    const bool writes = request.phase == DataPhase::Write;
    if (writes && request.dataLayout) {
        SDKDebugPrint(CommandLog, "Write Data:\n");
        request.dataLayout->DumpCdb(CommandDataLog);
    } else if (writes) {
        SDKDebugDump(CommandDataLog, "Write Data", request.data);
    }
    if (request.dataLayout)
        SDKDebugPrint(CommandLog, "** Attempting to %s %u bytes\n", writes ? "write" : "read",
                      static_cast<unsigned>(request.data.size()));
}

void LogAnswer(const ScsiRequest& request) {
    if (request.phase != DataPhase::Read) return;
    if (!request.dataLayout) return SDKDebugDump(CommandDataLog, "Read Data", request.data);
    SDKDebugPrint(CommandLog, "Returned Data:\n");
    request.dataLayout->DumpCdb(CommandDataLog);
}

void LogInquiry(ConstBytes answer) {
    Command<InquiryData> data;
    data.CopyFrom(answer);
    data.DumpCdb(CommandDataLog);
}
