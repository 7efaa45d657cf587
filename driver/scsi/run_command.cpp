#include "driver/scsi/run_command.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <new>

namespace {

// "SCSI: R: ReadCDB: 28 00 ..."; of long data the beginning and the end
void TraceBytes(char letter, const SDKCmdC* layout, ConstBytes bytes) {
    if (!IsDriverLogOn()) return;
    try {
        const std::string name = layout ? layout->GetName() + std::string(": ") : "";
        WriteDriverLog(std::string("SCSI: ") + letter + ": " + name + HexExcerpt(bytes, 128, 118));
    } catch (const std::bad_alloc&) { // the line is lost: a destructor writes the answer's
    }
}

// The trace has its own idea of how long plain bytes are: it shows all that a vendor's command may have.
size_t GetTraceCdbLength(unsigned char operationCode) {
    switch (operationCode >> 4) {
    case 0x0:
    case 0x1:
    case 0xC:
    case 0xD: return 6;
    case 0x2:
    case 0x3:
    case 0xE: return 10;
    default: return 12;
    }
}

struct AnswerTrace { // also of a read that failed
    const ScsiRequest& request;
    ~AnswerTrace() {
        if (request.phase == DataPhase::Read) TraceBytes('r', request.dataLayout, request.data);
    }
};

} // namespace

void RunCommand(StiDevice& device, ScsiRequest request, CCommandStatistics& statistics) {
    constexpr char Letters[] = {'N', 'R', 'W'};
    constexpr unsigned char ReadOfData = 0x28;
    const bool hasData = request.phase != DataPhase::None;
    if (request.cdb.empty() || (hasData && request.data.empty())) ThrowError(PixError::NoMemory);
    const bool isRaw = hasData && !request.cdbLayout; // only the operation code tells how long it is
    const auto first = [&](size_t length) { return request.cdb.first(std::min(length, request.cdb.size())); };

    const CCritSecLock lock(GetCommandLock());
    TraceBytes(Letters[static_cast<int>(request.phase)], request.cdbLayout,
               isRaw ? first(GetTraceCdbLength(request.cdb[0])) : request.cdb);
    if (request.phase == DataPhase::Write) TraceBytes('w', request.dataLayout, request.data);
    const AnswerTrace answer{request};
    if (isRaw) request.cdb = first(GetCdbLength(request.cdb[0]));
    const bool timed = statistics.IsEnabled() && request.phase == DataPhase::Read && request.cdb[0] == ReadOfData;
    if (timed) statistics.Start();
    device.Execute(request);
    if (timed) statistics.Stop(request.data.size());
}

void ReadSense(const StiDevice& device, SDKCmdC& sense) {
    WriteDriverLog("SCSI: R: RequestSense: 03 00 00 00 0E 00");
    device.RequestSense(sense);
    TraceBytes('r', &sense, sense.GetBuffer());
}
