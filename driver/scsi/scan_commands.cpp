// Paper in the feeder, reading the image, and how a scan is prepared where no family of models does it in its own way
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

// ---- For a scanner that no family describes. The models have their own: no scan needs these. ----

void SDK_DRIVERC::ModeSelect() {
    Command<ModeSelectUnitsPage> page;
    page.Set<"MeasurementUnitDivisor">(XResolution.Dpi()); // positions and sizes are pixels from now on
    ExecuteWriteData(Command<ModeSelectCDB>(), page);
    WriteDriverLog("ModeSelect");
}
void SDK_DRIVERC::SetDefaultWindow() {}
void SDK_DRIVERC::SendInitialSettings() {}

// Pages lie in the middle of the scanner's field.
static int GetCenteredOffset(Driver& d, int width, int offset, int resolution) {
    constexpr int Percent = 100;
    const InquiryInfo scanner = d.Inquiry();
    const int scale = scanner.Basic_X_Resolution * Percent / std::max(resolution, 1);
    if (scale == 0) ThrowError(PixError::Software);
    return offset + (int(scanner.WindowWidth) * Percent / scale - width) / 2;
}

void SDK_DRIVERC::SetWindow(bool, int, int, int, int, int) {
    enum ImageComposition { LineArt = 0, Halftone = 1, Grey = 2, Colour = 5 };
    Command<SetWindowData> window;
    window.Set<"XAxisResolution">(XResolution.Dpi());
    window.Set<"YAxisResolution">(YResolution.Dpi());
    window.Set<"WindowWidth">(ImageWidth);
    window.Set<"WindowLength">(ImageLength);
    window.Set<"YAxisUpperLeft">(YPosition);
    window.Set<"Brightness">(Brightness);
    const int pageWidth = (PageSize.GetPageDimensions().width * Rational(XResolution)).IntegerPart();
    window.Set<"XAxisUpperLeft">(GetCenteredOffset(*this, pageWidth, XPosition, XResolution.Dpi()));

    if (SamplesPerPixel != 1) {
        window.Set<"ImageComposition">(Colour);
        window.Set<"BitsPerPixel">(8);
    } else if (BitsPerSample != 1) {
        window.Set<"ImageComposition">(Grey);
        window.Set<"BitsPerPixel">(8);
        window.Set<"Contrast">(Rational((Contrast - 1) * 254, 6).IntegerPart() + 1); // 1 to 7 become 1 to 255
    } else if (const int pattern = DitherPattern(*this); pattern > 0) {
        window.Set<"ImageComposition">(Halftone);
        window.Set<"HalftonePattern">(pattern);
    } else {
        window.Set<"ImageComposition">(LineArt);
        window.Set<"Threshold">(Brightness);
    }
    m_WindowFormat.front = m_WindowFormat.back = {window.Get<"BitsPerPixel">()};
    ExecuteWriteData(Command<SetWindowCDB>(), window);
    WriteDriverLog("SetWindow");
}

void SDK_DRIVERC::DefineScanMode(bool batch, int, int) {
    Command<DefineScanModeData> page;
    page.Set<"BATCH">(batch);
    m_bBatchMode = batch;
    ExecuteWriteData(Command<DefineScanModeCDB>(), page);
    WriteDriverLog("DefineScanMode");
}

void SDK_DRIVERC::ObjectPosition(SheetMove move) {
    Command<ObjectPositionCDB> cdb;
    cdb.Set<"PositionFunction">(static_cast<int>(move));
    ExecuteCommand(cdb);
    WriteDriverLog("ObjectPosition");
}

void SDK_DRIVERC::ScanCommand(bool bothSides, bool) {
    Command<ScanCDB> cdb;
    const int windows = bothSides ? 2 : 1;
    cdb.Set<"TransferLength">(windows);
    WriteDriverLog(bothSides ? "Scan command Duplex" : "Scan command Simplex");
    ExecuteWriteData(cdb, Command<::ScanData>(), windows);
    WriteDriverLog("Scan command end");
}

void SDK_DRIVERC::StopBatch() { ExecuteCommand(Command<StopBatchCDB>()); }

// Into a message
int SDK_DRIVERC::ReadImageBuffer(SDKMsgDataC& data, int length) {
    data.SetSize(length);
    return ReadImageData(data.GetData());
}
