// What the scanner keeps for a batch: pages of settings for feeding, colours, detection and imprinter
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

namespace {
ScanSideCode GetScanSide(Driver& driver) {
    if (!driver.m_bBothSides) return driver.m_bKor_Front ? FrontSide : BackSide;
    return driver.ReverseScanType != 0 ? BackThenFront : BothSides;
}

// The window that is selected, and the one of the same number on the other side; the first one if there is none. Where
// blank pages are skipped, both sides have the selected one.
Sides<int> WindowsOfBothSides(Driver& driver) {
    const int selected = driver.Window, window = selected == 0 ? 1 : selected;
    if (SkipsBlankPages(driver)) return {window, window};
    if (window >= 0) return {window, window > driver.WindowCountBack ? -1 : -window};
    return {-window > driver.WindowCountFront ? 1 : -window, window};
}

// Colour images keep all their colours. One side can be in colour, and the other one not.
struct Colours {
    int dropOut = 0, emphasis = 0;
};
Colours ReadColours(Driver& driver, bool back, int samples) {
    const bool comesFirst = back == (driver.ReverseScanType != 0); // it has the front window
    const int window = WindowsOfBothSides(driver).of(comesFirst);
    const auto read = [&](LongTag& colour, bool perWindow) -> int {
        const Selected selected(driver.Window, perWindow ? window : window < 0 ? -1 : 1);
        return colour;
    };
    if ((samples > 0 ? samples : read(driver.SamplesPerPixel, true)) != 1) return {};
    return {read(driver.DropOut, driver.m_bDropOutPerWindow),
            read(driver.ColorEmphasis, driver.m_bColorEmphasisPerWindow)};
}

void SetColours(Driver& driver, Command<DefineScanModeDataDropOut>& page, int samples) {
    if (driver.m_bBothSides || driver.m_bKor_Front) {
        const Colours front = ReadColours(driver, false, samples);
        page.Set<"FrontDropOutColor">(front.dropOut);
        page.Set<"FrontEmphasisColor">(front.emphasis);
    }
    if (driver.m_bBothSides || !driver.m_bKor_Front) {
        const Colours back = ReadColours(driver, true, samples);
        page.Set<"BackDropOutColor">(back.dropOut);
        page.Set<"BackEmphasisColor">(back.emphasis);
    }
}

// One level for both sides: the back's when only the back has automatic exposure
int ExposureLevel(Driver& driver) {
    const int level = driver.FilterAscBrightness;
    if (!driver.m_bBothSides || driver.FilterAsc != 0) return level;
    const Selected selected(driver.Window, WindowsOfBothSides(driver).back);
    return driver.FilterAsc != 0 ? int(driver.FilterAscBrightness) : level;
}

template <const auto& Layout> Command<Layout> ReadPage(Driver& driver, const char* name, bool pageFormat) {
    Command<Layout> page(name);
    Command<GetScanModeCDB> cdb;
    cdb.Set<"PF">(pageFormat);
    cdb.Set<"PageCode">(page.GetBuffer()[4]);
    cdb.Set<"AllocationLength">(page.GetLength());
    driver.ExecuteReadData(cdb, page);
    return page;
}

void SendFeeding(Driver& driver, bool batch, bool scanning) {
    const bool separates = driver.m_NewJob.IsWanted();
    if (separates) driver.ExchangePanelField(&OperationPanelRecord::NewFileKey, 0); // the key has done its work
    const unsigned short sheets = LimitBatch(driver, scanning ? driver.m_bBatchMode.load() : batch);

    Command<BexaDefineScanModeData> page;
    page.Set<"Renewal">(scanning);
    page.Set<"ScanSide">(GetScanSide(driver));
    page.Set<"Platen">(driver.DocumentPlace == FlatbedPlace);
    page.Set<"AUTO_SIZE">(IsSizeOpen(driver));
    page.Set<"BATCH">(driver.m_bBatchMode);
    page.Set<"MF">(driver.ManualFeedEx == ManualFeeding);
    page.Set<"MaximumNumberOfDocumentsInBatchMode">(sheets);
    page.Set<"Separation">(separates);
    SendScanModePage(driver, page);
}

void SendAccessories(Driver& driver) {
    const bool kept = driver.IsReSampled();
    Command<BexaDefineScanModeDataAddon> page;
    page.Set<"Imprinter">(PrintsOnPaper(driver));
    page.Set<"Deskew">(driver.AutoDeskew);
    page.Set<"StapleDetect">(driver.DetectStaple);
    page.Set<"DFDultrasonic">(driver.DetectDoubleFeedUltrasonic);
    page.Set<"DFDthickness">(driver.DetectDoubleFeedThickness);
    page.Set<"DFDlength">(driver.DetectDoubleFeedLength);
    page.Set<"ReSampling">(kept);
    page.Set<"ReSamplingTraditional">(kept);
    page.Set<"VerifyScan">(driver.VerifyCount);
    SendScanModePage(driver, page);
    SendImprinterPages(driver);
}
} // namespace

// ---- Before a batch, and once more when a page is taken again from the scanner's memory ----

void BexaDriver::DefineScanMode(bool batch, int samples, int /*bits*/) {
    const bool scanning = m_ScannerState.Is(bScan);
    SendFeeding(*this, batch, scanning);

    Command<DefineScanModeDataDropOut> dropOut;
    dropOut.Set<"Renewal">(scanning);
    dropOut.Set<"EdgeEmphasisIntensity">(EdgeEmphasisIntensity);
    dropOut.Set<"AEIntensity">(ExposureLevel(*this));
    SetColours(*this, dropOut, samples);
    SendScanModePage(*this, dropOut);

    if (!scanning) SendAccessories(*this);
    WriteDriverLog("DefineScanMode");
}

// ---- Single settings ----

int BexaDriver::SetScanModeFlags(int value, bool query) {
    auto page = ReadPage<BexaDefineScanModeData>(*this, "ScanModeData", false);
    if (query) return page.Get<"MF">();
    page.Set<"MF">(value == 1);
    m_bBatchMode = page.Get<"BATCH">() != 0;
    SendScanModePage(*this, page);
    return value;
}

void BexaDriver::DefineImprinter(int counter1, int counter2) {
    const ImprinterText text = EndorserString.ToScannerString(counter1, counter2);
    if (text.HasFailed()) ThrowError(PixError::Parameter);
    const int orientation = EndorserOrientation;

    Command<ScanModeDataImprinter> page;
    const Bytes string = page.GetBytes<"String">();
    std::copy_n(text.text.begin(), std::min(text.text.size(), string.size()), string.begin());
    page.Set<"XoffsetPrintPosition">(EndorserXOffset);
    page.Set<"YoffsetPrintPosition">(EndorserYOffset);
    page.Set<"PrintTiming">(EndorserTiming);
    page.Set<"Font">(EndorserSmallFont != 0);
    page.Set<"Format">(EndorserAddonType);
    page.Set<"CharacterRotation">(orientation >= 1 && orientation <= 4 ? orientation - 1 : 0);
    page.Set<"PrintOrderStrings">(EndorserCharacterOrder != 0);
    page.Set<"CountupTimingCounter">(EndorserIncReason);
    page.Set<"CountupAmountCounter">(EndorserIncStep);
    page.Set<"ResetTimingCounter">(EndorserResetReason);
    page.Set<"ResetValueCounter">(EndorserIncRestart);
    page.Set<"CountupTimingCounter2">(EndorserIncReason2);
    page.Set<"CountupAmountCounter2">(EndorserIncStep2);
    page.Set<"ResetTimingCounter2">(EndorserResetReason2);
    page.Set<"ResetValueCounter2">(EndorserIncRestart2);
    SendScanModePage(*this, page);
}

// No zero ends a text that fills its field.
std::string BexaDriver::GetImprinterFormat() {
    const auto page = ReadPage<ScanModeDataImprinter>(*this, "GetScanModeDataAddonImprinter", true);
    const ConstBytes string = page.GetBytes<"String">();
    return {string.begin(), std::ranges::find(string, 0)};
}
