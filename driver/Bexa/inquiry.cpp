// What the scanner says of itself, and the sizes of lines and reads that follow from it
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scsi/inquiry_page.h"

// A scan is not disturbed: what is known has to do, even if that is nothing.
InquiryInfo BexaDriver::Inquiry(bool refresh) {
    ScannerCache& cache = m_Device.GetCache();
    const std::optional<InquiryInfo> known = cache.GetInquiry();
    if (m_ScannerState.Is(bScan)) return known.value_or(InquiryInfo());
    if (known && !refresh) return *known;

    Command<InquiryPageF0Data> page;
    ExecuteReadData(Command<InquiryPageF0CDB>(), page);
    WriteDriverLog("Inquiry");
    constexpr int Imprinter = 0x40;
    InquiryInfo info = DecodeInquiryPage(page);
    info.OptionFlags[0] = (info.InstalledOption & Imprinter) != 0;
    if (m_Device.IsNoDevice()) {
        info = {.Basic_X_Resolution = 600, .Basic_Y_Resolution = 600, .WindowWidth = 5104, .WindowLength = 10208};
        info.OptionFlags[0] = 1;
    }
    cache.StoreInquiry(info);
    return info;
}

int BexaDriver::GetInquiryWidthPixels(int resolution) {
    const InquiryInfo scanner = Inquiry(false);
    if (resolution == 0) resolution = XResolution.Dpi();
    return Rational(1LL * scanner.WindowWidth * resolution, scanner.GetBasicX()).IntegerPart();
}

// Text enhancement turns grey data into black and white: the scanner sends a byte for each pixel.
int BexaDriver::GetSyncFromWidth(int width, bool keepPixelBytes, int samples, int bits) {
    if (samples <= 0) samples = SamplesPerPixel;
    if (bits <= 0) bits = BitsPerSample;
    const bool enhancedText = !keepPixelBytes && FilterTextEnhanced != 0;
    const int bytes = !enhancedText && samples == 1 && bits == 1 ? (width + 7) / 8 : width;
    WriteDriverLogF("GetSyncFromWidth return %d", bytes);
    if (bytes <= 0) ThrowError(PixError::Software);
    return bytes;
}

int BexaDriver::GetByteSync(const ImageForm& form) {
    const auto width = [&] {
        if (IsSizeOpen(*this)) return GetMaxWidthPixels(form.resolution);
        const int resolution = form.resolution ? form.resolution : XResolution.Dpi();
        const PaperPixels paper = GetPaperSizePixels(resolution, form.asFed);
        return ImageTerritoryPLUS_Margin(paper, GetDeskewMargin(), form.resolution, 0, form.asFed).ImageWidthPLUS;
    };
    return GetSyncFromWidth(width(), form.keepPixelBytes, form.samples, form.bits);
}

// An even number of lines, with room for two more. Each side of a sheet comes in reads of its own.
TranStatus BexaDriver::ReadTransferByteCalc(int budget, const ImageForm& form) {
    WriteDriverLogF("ReadTransferByteCalc(%d, %d)", budget, form.resolution);
    const int lineBytes = GetByteSync(form) * (form.samples > 0 ? form.samples : int(SamplesPerPixel));
    WriteDriverLogF("ReadTransferByteCalc: PANLineByte = %d", lineBytes);
    int lines = budget / lineBytes;
    if (lines > 2) lines = (lines + 1) / 2 * 2 - 2;
    while (lines * lineBytes % m_lReadLineUnit != 0) --lines;
    if (lines <= 0) ThrowError(PixError::Software);
    const auto unsignedOf = [](int value) { return static_cast<unsigned>(value); };
    return {unsignedOf(lines), unsignedOf(lineBytes), unsignedOf(lines * lineBytes)};
}

// The length of a command's data has 24 bits, and stays even.
int BexaDriver::GetMaxTransferLength(int hostAdapter) {
    constexpr int Longest = 0xFFFFFE;
    return std::min(SDK_DRIVERC::GetMaxTransferLength(hostAdapter), Longest);
}
