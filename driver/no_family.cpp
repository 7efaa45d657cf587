// For a scanner that no family of models describes. Each family has its own of these, so no scan runs them: look into
// Bexa/ for what the TQ scanners get.
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/scsi/inquiry_page.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/millimetres.h"
#include "KorClassLib/round_up.h"
#include <algorithm>

// ---- The scanner ----

int SDK_DRIVERC::TestUnitReadyWait() { return 0; }

InquiryInfo SDK_DRIVERC::Inquiry(bool refresh) {
    constexpr unsigned char FunctionBit = 0x10;
    ScannerCache& cache = m_Device.GetCache();
    const std::optional<InquiryInfo> known = cache.GetInquiry();
    if (known && !refresh) return *known;
    Command<InquiryPageF0Data> page;
    if (m_bDriverStarted) ExecuteReadData(Command<InquiryPageF0CDB>(), page);
    WriteDriverLog("Inquiry");
    InquiryInfo info = DecodeInquiryPage(page);
    if (m_Device.IsNoDevice()) {
        constexpr int Resolution = 600;
        info.Basic_X_Resolution = info.Basic_Y_Resolution = Resolution;
        info.WindowWidth = (Resolution * m_MaxWidth).IntegerPart();
        info.WindowLength = (Resolution * m_MaxLength).IntegerPart();
        info.InstalledOption = 0xFF;
    }
    if ((info.Function & FunctionBit) || (known && known->FunctionFlag)) info.FunctionFlag = 1; // once there, for good
    WriteDriverLogF("WindowWidth=%u, WindowLength=%u", info.WindowWidth, info.WindowLength);
    if (m_bDriverStarted) cache.StoreInquiry(info);
    return info;
}

// ---- Its commands ----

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

// Whole lines, an even number of them, in the units that a transfer must have
TranStatus SDK_DRIVERC::ReadTransferByteCalc(int budget, const ImageForm& form) {
    const int samples = form.samples > 0 ? form.samples : int(SamplesPerPixel);
    const unsigned lineBytes = GetByteSync(form) * samples * (m_bBothSides ? 2 : 1);
    unsigned lines = budget / lineBytes & ~1u;
    while (lines * lineBytes % m_lReadLineUnit != 0) --lines;
    if (lines == 0) ThrowError(PixError::Software);
    return {lines, lineBytes, lines * lineBytes};
}

int SDK_DRIVERC::GetByteSync(const ImageForm&) {
    const int bytes = RoundUp(int(Inquiry().WindowWidth), 4);
    if (bytes <= 0) ThrowError(PixError::Software);
    return bytes;
}

// ---- Where the page lies: in the middle ----

namespace {
// scale: what the margin and the limits of the image measure on this field
AreaPixels FieldAround(SDK_DRIVERC& driver, const PaperPixels& paper, int resolution, int resolution2,
                       const Rational& scale) {
    const Rational r = resolution ? Rational(resolution) : Rational(driver.XResolution);
    const auto inPixels = [&](InchTagC& tag) {
        return ToPixels(driver.IsNoPageDetection() ? tag.GetScaledRational(0) : tag.GetChoice().defaultValue, r);
    };
    const AreaPixels window{inPixels(driver.XPositionInch), inPixels(driver.YPositionInch),
                            inPixels(driver.ImageWidthInch), inPixels(driver.ImageLengthInch)};
    int margin = driver.TagAutoSize != 0
                     ? 0
                     : (Rational(PixelsFromMillimetres(driver.Marginmm, r.IntegerPart())) * scale).IntegerPart();
    if (resolution2 != 0) margin = ToPixels({ToPixels({margin * resolution2}, 1 / r), resolution2}, r);

    const bool isTurned = driver.IsPageRotationOn();
    const int fullWidth = ToPixels({SensorDots, driver.Inquiry().GetBasicX()}, r);
    int mostWidth = (driver.m_MaxWidth * scale * r).IntegerPart(),
        mostLength = (driver.m_MaxLength * scale * r).IntegerPart();
    if (isTurned && !Turn::OfSetting(driver.ScanOrientation).IsSideways()) std::swap(mostWidth, mostLength);
    const auto limited = [&](int size, int most, const Rational& leastInches, int leastPixels) {
        return std::max({std::min(size + 2 * margin, most), ToPixels(leastInches, r), leastPixels});
    };
    return {fullWidth / 2 - (isTurned ? paper.OutLength : paper.OutWidth) / 2 + window.X - margin, window.Y - margin,
            limited(window.Width, mostWidth, driver.GetAxisRange(Horizontal).first, driver.m_lMinWidthPixels),
            limited(window.Length, mostLength, driver.GetAxisRange(Vertical).first, driver.m_lMinLengthPixels)};
}
} // namespace

void SDK_DRIVERC::GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool,
                                    int resolution2) {
    const AreaPixels field = FieldAround(*this, paper, resolution, resolution2, 1);
    territory.ImageXPositionPLUS = field.X;
    territory.ImageYPositionPLUS = field.Y;
    territory.ImageWidthPLUS = field.Width;
    territory.ImageLengthPLUS = field.Length;
}

void SDK_DRIVERC::GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool,
                                   int resolution2) {
    const AreaPixels field = FieldAround(*this, paper, resolution, resolution2, PageSize.PageToPaper(1));
    territory.TrueImageXPositionPLUS = std::max(field.X, 0);
    territory.TrueImageYPositionPLUS = std::max(field.Y, 0);
    territory.TrueImageWidthPLUS = field.Width;
    territory.TrueImageLengthPLUS = field.Length;
}

void SDK_DRIVERC::SetPageSizeLimits(RationalLimits& width, RationalLimits& length) {
    width = {GetAxisRange(Horizontal).first, m_MaxWidth};
    length = {GetAxisRange(Vertical).first, m_MaxLength};
}
int SDK_DRIVERC::GetInquiryWidthPixels(int) { return int(Inquiry().WindowWidth); }
