#include "driver/scan/prescan.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "driver/log/driver_log.h"
#include "driver/panel/panel_list.h"
#include "driver/panel/scan_panel.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/scan_settings.h"
#include "driver/scan/sheet_life.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "platform/makers/korpanel.h"
#include <array>

// Lives while the viewer is open. The viewer calls it from the panel's thread; the thread that scans waits meanwhile.
class PanelPrescan {
public:
    explicit PanelPrescan(Driver& driver) : m_Driver(driver), m_Running(driver.m_pPrescan, this) {}
    int Run();                                 // the viewer's code
    int PrescanFilterImage(IMAGEINFO* header); // the sheet with the settings as they are now
    void TakePicture();                        // the last one is the page, whatever was changed after it

private:
    using Exposure = std::pair<std::array<int, 5>, ImageParameterRecord>;
    Exposure GetExposure();
    void PrescanReadPage();
    void FilterPage();

    Driver& m_Driver;
    const ScopedValue<PanelPrescan*, PanelPrescan*> m_Running;
    std::optional<Exposure> m_Shown; // of the picture in the page buffer
};

namespace {
int ServeViewer(Driver& driver, int phase, WPARAM w, LPARAM l) {
    if (!driver.m_pPrescan) return PixError::NotStarted; // it is over
    switch (phase) {
    case KOR_PRESCAN_FILTERIMAGE:
        if (w != 0) *reinterpret_cast<int*>(w) = 0;
        return driver.m_pPrescan->PrescanFilterImage(reinterpret_cast<IMAGEINFO*>(l));
    case KOR_PRESCAN_TIMER: {
        int unheard = 0;
        return driver.CheckPrescanStop(l != 0 ? *reinterpret_cast<int*>(l) : unheard);
    }
    case KOR_PRESCAN_VIEWFINISH:
        if (w & PrescanWaitsForStart) driver.m_pKorPanel->SetState(PanelPhase::WaitsForStart, true);
        return 0;
    default: return 0; // the sheet is read with its first picture
    }
}

int DriverPrescanProc(void* driver, HWND, int phase, WPARAM w, LPARAM l) {
    constexpr const char* Names[] = {"READIMAGE", "FILTERIMAGE", "TIMER", "VIEWFINISH"};
    if (phase < KOR_PRESCAN_READIMAGE || phase > KOR_PRESCAN_VIEWFINISH) return PixError::NotSupported;
    const char* const name = Names[phase - KOR_PRESCAN_READIMAGE];
    const PanelCallback callback(driver);
    if (const int refusal = callback.GetRefusal()) return refusal;
    int code = 0;
    WriteDriverLogF("DriverPrescanProc(KOR_PRESCAN_%s) Start", name);
    try {
        code = ServeViewer(callback.GetPanel().GetDriver(), phase, w, l);
    } catch (...) {
        code = CaughtError();
    }
    WriteDriverLogF("DriverPrescanProc(KOR_PRESCAN_%s) End", name);
    return code;
}
} // namespace

int PanelPrescan::Run() {
    if (!m_Driver.m_pKorPanel) return 0;
    const ScopedValue running(m_Driver.m_bInPanelPrescan, true);
    WriteDriverLog("m_pKorPanel->Prescan start");
    const int result = m_Driver.m_pKorPanel->Prescan(DriverPrescanProc);
    WriteDriverLog("m_pKorPanel->Prescan finish");
    return result;
}

// ---- A picture for the viewer ----

PanelPrescan::Exposure PanelPrescan::GetExposure() {
    Driver& d = m_Driver;
    return {{d.Brightness, d.Contrast, d.AEAdjustment, d.TextEnhanceBrightness, d.FilterAscBrightness},
            GetImageParameters(d)};
}

// The scanner applies brightness and contrast, so each picture is a new transfer of the sheet that it keeps.
void PanelPrescan::PrescanReadPage() {
    Driver& d = m_Driver;
    if (!d.m_ScannerState.Is(bScan)) CreateFilterParams(d);
    d.DataErase(BothSidesOfSheet);
    ReScanNotice(d, Notice::Size, true);
    d.DataErase(BothSidesOfSheet);
    ReScanDirectionNotice(d);
    AskForImage(d);
    ReadPageToEnd(d);
}

void PanelPrescan::FilterPage() {
    Driver& d = m_Driver;
    if (d.TagSpreadSize != 0) return CopyPageToScanData(d);
    CPageImageBuffer& page = d.GetPageImageBuffer();
    FilterParameter& parameter = page.m_Parameter;
    d.SetupImageParameter(parameter);
    if (parameter.GetInputSync() == 0 || parameter.Length == 0) ThrowError(PixError::EmptyImage);
    d.GetEndorserString(&parameter);
    if (d.Margin != 0 && d.Marginmm >= 0) { // the size that was found is smaller by a negative one already
        parameter.BorderMode = BorderIsMargin;
        parameter.BoderMaginMM = d.Marginmm;
    }
    FilterPageData(d, page, parameter);
    if (!page.pPage) ThrowError(PixError::Software);
}

// The operator has changed the host's settings. They go to the scan's copy first; then this thread reads that copy, as
// every step of a scan does.
int PanelPrescan::PrescanFilterImage(IMAGEINFO* header) {
    Driver& d = m_Driver;
    if (!header || header->dwHeaderSize < sizeof *header) return PixError::Parameter;
    {
        const CCritSecLock lock(d.m_csPanelSettings);
        PutSettingToNextPage(d);
        d.m_pKorPanel->KeepPicture();
    }
    const ScopedValue scanSettings(d.m_dwScanThreadId, GetCurrentThreadId());
    if (const Exposure exposure = GetExposure(); m_Shown != exposure) {
        m_Shown.reset();
        PrescanReadPage();
        FilterPage();
        m_Shown = exposure;
    }
    CPageImageBuffer& page = d.GetPageImageBuffer();
    page.bPreScanData = true;
    page.pPage->CopyHeader(*header);
    return 0;
}

// ---- After the viewer ----

namespace {
void DropPicture(Driver& d) {
    d.DataErase(BothSidesOfSheet);
    d.AllReset(0, bReSamplingScan);
}

void ForgetSheet(Driver& d) {
    SheetIsGone(d);
    d.m_NewJob = {};
}
} // namespace

// A page in the buffer goes to the host as it is. One that is to be compressed or searched for codes is sent again.
void PanelPrescan::TakePicture() {
    Driver& d = m_Driver;
    if (!m_Shown) return DropPicture(d);
    d.m_pKorPanel->TakeBackSincePicture();
    if (d.Compression == Jpeg || d.BarcodeEnable != 0 || SeparatesByPatchCode(d)) DropPicture(d);
}

void SDK_DRIVERC::Prescan() {
    PanelPrescan prescan(*this);
    const int result = prescan.Run();
    if (result == 0) return DropPicture(*this);
    if (result == korpanel::PrescanImageTaken) return prescan.TakePicture();
    ForgetSheet(*this);
    if (result != korpanel::PrescanCancelled) ThrowError(result);
    ObjectPosition(SheetMove::Eject);
    ThrowError(PixError::CancelledAtPanel);
}

int SDK_DRIVERC::CheckPrescanStop(int& status) {
    if (!m_bScanCancel && !IsScanGivenUp(*this)) return 0;
    status = PanelStop;
    return PixError::Cancelled;
}

// ---- The step of the scan ----

// Until the batch begins, a scanner with feeder and flatbed may not know where the sheet lies.
bool IsPrescanDue(Driver& d, int procCode) {
    constexpr int FeederAndFlatbed = FeederBit::Feeder | FeederBit::Flatbed;
    const bool isPlaceOpen = d.ScanType == ScanTypeC::Automatic && (d.Feeder & FeederAndFlatbed) == FeederAndFlatbed;
    return d.TagPreScan != 0 && (!isPlaceOpen || procCode == BatchStart || procCode == Continuation);
}

// True: it was wanted for one side only
static bool EndSinglePrescan(Driver& d) {
    constexpr int Once = 1; // of PrescanMode
    const bool isSingle = d.PrescanMode == Once;
    if (isSingle)
        d.TagPreScan = 0;
    else
        WriteDriverLogF("%s : PrescanMode = %d",
                        d.m_pPageFrontImageBuffer.bPreScanData ? "m_pPageFrontImageBuffer" : "m_pPageBackImageBuffer",
                        int(d.PrescanMode));
    return isSingle;
}

// Each side comes by here up to three times: with the question for paper, the batch and the page.
void SDK_DRIVERC::PreScanFunction(int procCode) {
    if (!IsPrescanDue(*this, procCode)) return;
    WriteDriverLog("PreScanFunction Start");
    if (!m_pKorPanel || !m_pKorPanel->GetWindowHandle()) {
        TagPreScan = 0;
        return WriteDriverLog("PreScanFunction End(Prescan isn't done.)");
    }
    RefreshSide();
    if (m_ScannerState.Is(bPreScanDoneYes) && m_bPrescannedFront == m_bKor_Front) {
        if (EndSinglePrescan(*this)) PutBuffer(m_qNextPage, std::make_unique<SDKMsgTagLongC>(TagId::PreScan, 0));
        return;
    }
    if (PanelMode != 0) ShowScanPanel(SW_SHOWNORMAL, false);
    m_pKorPanel->SetState(PanelPhase::Prescanned, true);
    Prescan();
    EndSinglePrescan(*this);
    AllReset(bPreScanDoneYes, 0);
    m_bPrescannedFront = m_bKor_Front;
    m_ManualFeedPanelWait.SetTime();
    WriteDriverLog("PreScanFunction End");
}
