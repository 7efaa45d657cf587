// SET WINDOW: the area of a side that is scanned, and the image that comes of it
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "KorClassLib/millimetres.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>
#include <cstdlib>

namespace {
enum Composition { LineArt, Halftone, Grey, Colour = 5 };
using WindowData = Command<BexaSetWindowData>;

// Contrast 1 to 7 lies between 1 and 255 for the scanner.
int ScannerContrast(int contrast) { return contrast ? (contrast - 1) * 254 / 6 + 1 : 0; }

void SetFormat(WindowData& window, Composition composition, int bits) {
    window.Set<"ImageComposition">(composition);
    window.Set<"BitsPerPixel">(bits);
}
void SetExposure(WindowData& window, int brightness, int contrast) {
    window.Set<"Brightness">(brightness);
    window.Set<"Threshold">(brightness);
    window.Set<"Contrast">(ScannerContrast(contrast));
}
void SetEnhancedText(Driver& driver, WindowData& window) {
    SetFormat(window, Grey, 8);
    const int brightness = ReadSetscanNumber(driver, "TextEnhancedBrightness", driver.m_lTextEnhancedBrightness);
    const int contrast = ReadSetscanNumber(driver, "TextEnhancedContrast", driver.m_lTextEnhancedContrast);
    SetExposure(window, std::clamp(brightness, 0, 255), std::clamp(contrast, 0, driver.m_lContrastMax));
}

void SetFormatOfSettings(Driver& driver, WindowData& window) {
    constexpr int JpegOfScanner = 0x80, AutomaticExposure = 3;
    const int samples = driver.SamplesPerPixel, bits = driver.BitsPerSample;
    if (bits != 1 && !driver.m_bInPanelPrescan && driver.Compression == Jpeg) {
        window.Set<"CompressionType">(JpegOfScanner);
        window.Set<"CompressionArgument">(driver.JpegCompressionFactor);
    }
    if (samples != 1 || bits != 1) {
        SetFormat(window, samples == 1 ? Grey : Colour, 8);
    } else if (driver.FilterTextEnhanced != 0) {
        SetEnhancedText(driver, window);
    } else {
        SetFormat(window, DitherPattern(driver) == DitherPatternOfScanner ? Halftone : LineArt, 1);
    }
    if (driver.FilterAsc == 1) window.Set<"AEmode">(AutomaticExposure);
}

void SetFormatOfCaller(Driver& driver, WindowData& window, int samples, int bits, int biLevelMode) {
    if (samples != 1 || bits != 1) return SetFormat(window, samples == 1 ? Grey : Colour, bits);
    if (biLevelMode == EnhancedText) return SetEnhancedText(driver, window);
    SetFormat(window, biLevelMode == Dithered ? Halftone : LineArt, 1);
}

// The text was found upside down or sideways: the image is turned so that it can be read, if the user's turn allows it.
Turn UprightRotation(Driver& driver) {
    const Turn ofUser = Turn::OfSetting(driver.TotalOrientation).Inverse();
    const Turn upright = ofUser + Turn::OfSetting(driver.RecognizedAngle).Inverse();
    return upright.IsSideways() == ofUser.IsSideways() ? upright : ofUser;
}

Turn WindowRotation(Driver& driver, bool front) {
    if (!driver.m_ScannerState.Is(bScan))
        return IsDirectionFound(driver) ? UprightRotation(driver) : driver.GetImageRotation(true);
    const bool sizeIsOpen = driver.TagAutoSize != 0 && !driver.m_Sides.of(front).area.bSizeNotice;
    return driver.GetImageRotation(!sizeIsOpen || driver.GetReSamplingAutoSizeOnly());
}

// All that the scanner can see, from some millimetres above the sheet
AreaPixels WholeField(Driver& driver, int unit) {
    int margin = driver.Deskew != 0 ? driver.GetDeskewMargin() : int(driver.Marginmm);
    // What is not scanned now cannot be looked at, or be sent again from the scanner's memory.
    if (driver.TagAutoSizeMedthod == SizeMethod::ByImage || driver.IsReSampled()) margin = std::max(margin, 0);
    const int above = PixelsFromMillimetres(margin, unit);
    return {0, -above, driver.GetInquiryWidthPixels(unit), driver.GetMaxLengthPixels(unit) + 2 * std::max(above, 0)};
}

AreaPixels WantedArea(Driver& driver, ScanAreaRecord& found, int unit, int x, int y) {
    const bool fixedSize = driver.TagAutoSize == 0;
    if (!fixedSize && !found.bSizeNotice) return WholeField(driver, unit);

    // A page that will be taken from the scanner's memory again is scanned with nothing cut off.
    const bool keptInScanner = fixedSize && driver.IsReSampled() && !driver.m_ScannerState.Is(bScan);
    const int margin = driver.Marginmm;
    const Selected cut(driver.Marginmm, keptInScanner ? std::max(margin, 0) : margin);
    const ImageTerritoryInfo territory = driver.ImageTerritoryPLUS_Margin(
        driver.GetPaperSizePixels(unit), driver.GetDeskewMargin(), unit, keptInScanner ? 0 : x);
    const AreaPixels area{territory.TrueImageXPositionPLUS, territory.TrueImageYPositionPLUS,
                          territory.TrueImageWidthPLUS, territory.TrueImageLengthPLUS};
    if (fixedSize) {
        found.lX = area.X * x / unit;
        found.lY = area.Y * y / unit;
        found.lWidth = area.Width * x / unit;
        found.lLength = area.Length * y / unit;
    }
    return area;
}

// The part of a kept page lies inside the area that was scanned. One that has grown since begins with it.
void MoveInside(AreaPixels& area, const RECT& scanned) {
    area.X = std::max(std::min(area.X, scanned.right - area.Width), scanned.left);
    area.Y = std::max(std::min(area.Y, scanned.bottom - area.Length), scanned.top);
}
} // namespace

void BexaDriver::SetWindow(bool back, int samples, int bits, int xResolution, int yResolution, int biLevelMode) {
    constexpr int ExposureOfScanner = 128;
    const int number = std::max(std::abs(Window), 1);
    const bool negative = back != (ReverseScanType != 0);
    const Selected selected(Window, TagReadPage & SidesCode::SkipBlank ? int(Window) : negative ? -number : number);

    ScanAreaRecord& found = m_Sides.of(!back).area;
    const bool scanning = m_ScannerState.Is(bScan);
    const ScopedValue side(m_bKor_Front, !back); // a page that lies sideways has its area elsewhere on its back
    const Turn rotation = WindowRotation(*this, !back);
    const int x = xResolution ? xResolution : XResolution.Dpi();
    const int y = yResolution ? yResolution : YResolution.Dpi();
    AreaPixels area = WantedArea(*this, found, m_wBaseResolution, x, y);
    RECT& scanned = m_WindowRect.of(!back);
    if (!scanning)
        scanned = {area.X, area.Y, area.X + area.Width, area.Y + area.Length};
    else if (TagAutoSize == 0 || found.bSizeNotice)
        MoveInside(area, scanned);
    WriteDriverLogF("SetWindowData  XAxisUpperLeft=%d, YAxisUpperLeft=%d, WindowWidth=%d, WindowLength=%d, "
                    "XAxisResolution=%d, YAxisResolution=%d",
                    area.X, area.Y, area.Width, area.Length, x, y);

    WindowData window;
    window.Set<"WindowIdentifier">((scanning ? 2 : 0) + back);
    window.Set<"XAxisResolution">(x);
    window.Set<"YAxisResolution">(y);
    window.Set<"XAxisUpperLeft">(area.X);
    window.Set<"YAxisUpperLeft">(area.Y);
    window.Set<"WindowWidth">(area.Width);
    window.Set<"WindowLength">(area.Length);
    window.Set<"Rotation">(rotation.Degrees());
    window.Set<"GRC">(Gamma != 0);
    SetExposure(window, FilterAsc != 0 ? ExposureOfScanner : int(Brightness), Contrast & 0xFF);
    if (samples == 0 && bits == 0)
        SetFormatOfSettings(*this, window);
    else
        SetFormatOfCaller(*this, window, samples, bits, biLevelMode);

    m_nWindowRotation = m_nSideRotation.of(!back) = rotation;
    const bool isSizeOpen = TagAutoSize != 0 && !found.bSizeNotice, isSideways = rotation.IsSideways();
    const int lines = isSizeOpen ? 0 : (isSideways ? area.Width * x : area.Length * y) / m_wBaseResolution;
    m_WindowFormat.of(!back) = {window.Get<"BitsPerPixel">(), window.Get<"CompressionType">() != 0, lines,
                                isSideways ? x : y};
    ExecuteWriteData(Command<SetWindowCDB>(), window);
    WriteDriverLog("SetWindow");
}

// No scan needs it: each sends windows of its own.
void BexaDriver::SetDefaultWindow() {
    WindowData window;
    window.Set<"XAxisResolution">(100);
    window.Set<"YAxisResolution">(100);
    window.Set<"WindowWidth">(10221);
    window.Set<"WindowLength">(14028);
    window.Set<"RGBFormat">(0);
    ExecuteWriteData(Command<SetWindowCDB>(), window);
    WriteDriverLog("SetWindow");
}
