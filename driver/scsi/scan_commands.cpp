// Paper in the feeder, and reading the image
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/byte_helpers.h"

// ---- Paper in the feeder ----

bool SDK_DRIVERC::GetReadPaperCheck() {
    WriteDriverLog("GetReadPaperCheck Start");
    Command<ReadPaperData> answer;
    try {
        ExecuteReadData(Command<ReadPaperCDB>(), answer);
    } catch (int code) {
        if (code != PixError::NoPage) throw;
    }
    WriteDriverLog("GetReadPaperCheck End");
    return m_Device.IsNoDevice() || answer.Get<"DocDetected">();
}

bool SDK_DRIVERC::ProbeObjectPosition() {
    try {
        ObjectPosition(SheetMove::Load);
        ObjectPosition(SheetMove::Position);
    } catch (int code) {
        return code != PixError::NoPage; // the scan itself will meet any other error
    }
    return true;
}

// ---- Reading the image ----

static void LogTime(const char* event) {
    if (!IsDriverLogOn()) return;
    SYSTEMTIME now;
    GetSystemTime(&now);
    WriteDriverLogF("SCSI Command Read %s Time = %d (minute) %d (sec) %d (Milliseconds)", event, now.wMinute,
                    now.wSecond, now.wMilliseconds);
}

// Where these bytes are still found in a dump, the scanner has written nothing.
static void MarkUnread(Bytes destination) {
    constexpr unsigned char Mark = 0x6A;
    constexpr size_t First = 256, Step = 512;
    destination.front() = destination.back() = Mark;
    for (size_t offset = First; offset + First < destination.size(); offset += Step) destination[offset] = Mark;
}

int SDK_DRIVERC::ReadImageData(Bytes destination) {
    constexpr unsigned char Simulated = 0x80;
    int error = 0;
    Command<ReadImageCDB> cdb;
    cdb.Set<"TransferLength">(destination.size());
    MarkUnread(destination);
    try {
        LogTime("Start");
        ExecuteRead(cdb, destination);
        LogTime("End");
        if (m_Device.IsNoDevice()) std::ranges::fill(destination, Simulated);
    } catch (int code) {
        error = code;
    }
    // The last transfer of a page ends with an error, too. The host's black is the scanner's white.
    if (GetWindowFormat().bitsPerPixel == 1) InvertBytes(destination.data(), destination.size());
    return error;
}

// Into a message
int SDK_DRIVERC::ReadImageBuffer(SDKMsgDataC& data, int length) {
    data.SetSize(length);
    return ReadImageData(data.GetData());
}
