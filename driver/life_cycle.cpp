// A driver from its creation to its end
#include "driver/driver_list.h"
#include "driver/FilterProcess/barcode/barcode_library.h"
#include "driver/FilterProcess/barcode/barcode_thread.h"
#include "driver/helper_library.h"
#include "driver/host_side/maintenance.h"
#include "driver/log/delete_trace.h"
#include "driver/log/driver_log.h"
#include "driver/panel/help.h"
#include "driver/panel/scan_panel.h"
#include "driver/scan/driver_timers.h"
#include "driver/scan/sheet_life.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/shared_library.h"
#include "platform/isis.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/text_helpers.h"
#include <algorithm>

SDK_DRIVERC::SDK_DRIVERC()
    : DeviceTags(*this), GeometryTags(*this), FormatTags(*this), BrightnessTags(*this), FeedingTags(*this),
      DetectionTags(*this), GammaTags(*this), PageTags(*this), FilterTags(*this), ColourTags(*this),
      SettingsTags(*this), EndorserTags(*this), ScannerTags(*this), BarcodeTags(*this), HostTags(*this),
      m_Listed(*this) {
    m_Device.SetDriver(this);
    SetThreadLogName("APPLI   ");
    HelperSetExceptionHandler();
}

SDK_DRIVERC::~SDK_DRIVERC() {
    ForgetMaintenanceWatch(*this);
    Join();              // its threads use what this class keeps
    m_pKorPanel.reset(); // and so do the panel's callbacks
    ClearThreadLogName();
}

SDKDeviceBaseC& SDK_DRIVERC::GetDevice() { return m_Device; }

// ---- Creation ----

// The installation may keep the driver from showing itself in some languages.
static bool IsLanguageAllowed(Driver& d, int languageId) {
    const std::string folder = GetSharedFolderPath(SharedFilesFolder), list = folder + "korlang.lst";
    if (folder.empty() || !FileExists(list)) return true; // a bare name would be a file of the host
    std::string keys[2] = {std::to_string(languageId), std::to_string(PrimaryLanguage(languageId))};
    for (std::string& key : keys) {
        char name[128];
        GetPrivateProfileStringA("Languages", key.c_str(), key.c_str(), name, sizeof name, list.c_str());
        key = name;
    }
    const auto isListed = [&](const std::string& section, int value, int whenMissing) {
        return std::ranges::any_of(keys, [&](const std::string& key) {
            return int(GetPrivateProfileIntA(section.c_str(), key.c_str(), whenMissing, list.c_str())) == value;
        });
    };
    const std::string own = d.GetModuleBaseName();
    if (isListed(own, 1, -1)) return true;
    return !isListed(own, 0, -1) && isListed("Common", 1, 0);
}

static void BeginLogs(Driver& driver) {
    constexpr int VersionText = -128;
    driver.m_PanelLog.Enable();
    if (const std::string version = driver.GetString(VersionText); !version.empty()) WriteDriverLog(version);
    WriteDriverLogF("Korpanel.dll Version %s", driver.m_pKorPanel->GetVersion().c_str());
    WriteDriverLog(KorPanelC::GetVersionText());
}

void SDK_DRIVERC::NewDriver() {
    constexpr int English = 1033;
    constexpr int BufferMegabytes = 64;
    WriteDriverLog("NewDriver Start");
    SDKDriverBaseC::NewDriver();
    isis::SetLanguage(ReadSetscanNumber(*this, "iLanguage", isis::GetLanguage()));

    m_pKorPanel = std::make_unique<KorPanelC>(*this, GetModuleBaseName());
    SetDriverLogMode(DriverLogMode(std::clamp(ReadSetscanNumber(*this, "WriteLog", 0), 0, 2)));
    SetImageDumps(ReadSetscanNumber(*this, "WriteImage", 0) != 0);
    if (IsDriverLogOn()) BeginLogs(*this);

    ClearPageBuffers(BothSidesOfSheet);
    int megabytes = ReadSetscanNumber(*this, "BufferSize", BufferMegabytes);
    if (megabytes < 0) megabytes = BufferMegabytes;
    constexpr int LargestLimit = 0xFFFFFFFF >> 20;
    for (CPageImageBuffer* buffer : {&m_pPageFrontImageBuffer, &m_pPageBackImageBuffer})
        buffer->SetMemoryLimit(static_cast<unsigned>(std::min(megabytes, LargestLimit)) << 20);

    m_lSavedLanguage = isis::GetLanguage();
    if (!IsLanguageAllowed(*this, m_lSavedLanguage)) isis::SetLanguage(English);
    m_bSettingsFilesEnabled = true;
    WriteDriverLog("NewDriver End");
}

// ---- Start ----

// Two marks for other programs: one for the model, one for the scanner. They exist while this driver runs.
static void TakeBusyMutexes(Driver& d) {
    if (!HelperIsMultiStartChecked()) return;
    const std::string name = "KOR_MUTEX_" + d.GetScannerKeyName();
    const std::string scanner = d.m_Device.IsNoDevice() ? "None" : std::to_string(d.m_Device.GetTargetId());
    const auto take = [&](std::shared_ptr<void>& mutex, const std::string& ownName) {
        mutex = TakeBusyMutex(ownName);
        if (mutex) return;
        WriteDriverLogF("PIX_ERR_DRIVERBUSY: mutex %s", ownName.c_str());
        ThrowError(PixError::DriverBusy);
    };
    take(d.m_hBusyMutex, name);
    take(d.m_hBusyDeviceMutex, name + "_" + scanner);
}
static void ReleaseBusyMutexes(Driver& d) {
    d.m_hBusyMutex.reset();
    d.m_hBusyDeviceMutex.reset();
}

// Bytes a read command asks for. Over ASPI no command moves more than the adapter says.
static void ChooseTransferSize(Driver& d) {
    constexpr int WithoutScanner = 0x10000, Reserve = 32;
    const bool none = d.m_Device.IsNoDevice();
    const int computed = (none ? WithoutScanner : d.GetMaxTransferLength(d.m_Device.GetHostAdapterId())) - Reserve;
    const int configured = ReadSetscanNumber(d, "MaxTransferBytes", computed);
    d.m_MaxTransferBytes = std::max(configured > 0 ? configured : computed, d.m_lReadLineUnit);
    if (!none && !d.IsStiConnection() && static_cast<unsigned>(d.m_MaxTransferBytes) > d.m_Device.GetMaxTransfer())
        d.m_MaxTransferBytes = int(d.m_Device.GetMaxTransfer());
    WriteDriverLogF("m_MaxTransferBytes = %d", d.m_MaxTransferBytes);
}

static void ReadModelLimits(Driver& d) {
    const auto hasBrightness = [&d](int imageKind) { return d.ModelHas(ModelParameter::Brightness, imageKind); };
    d.m_BrightnessRange = {};
    if (hasBrightness(ImageKind::BiLevel) || hasBrightness(ImageKind::Grey) || hasBrightness(ImageKind::Colour))
        d.m_BrightnessRange = {true, 1, d.m_lBrightnessMax, d.m_lBrightnessDefault};
    const auto largest = [](ResolutionC& tag) {
        const Choice choice = tag.GetChoice();
        return choice.GetRational(choice.GetCount() - 1);
    };
    const Rational width = Rational(d.m_lMaxWidthPixels) / largest(d.XResolution);
    const Rational length = Rational(d.m_lMaxLengthPixels) / largest(d.YResolution);
    d.m_MaxWidth = width;
    d.m_MaxLength = length;
    d.PageSize.SetInitialLimits(width, length);
    d.XResolution.UpdateAxisLengths();
    d.YResolution.UpdateAxisLengths();
}

// What an earlier start has left of its scans
static void ResetScanState(Driver& d) {
    static_cast<PageState&>(d) = PageState();
    static_cast<PageSides&>(d) = PageSides();
    SheetIsGone(d);
    d.m_bStoredCountersAreOld = false; // of another scanner, maybe
}

void SDK_DRIVERC::StartDriver() {
    WriteDriverLog("StartDriver Start");
    // It runs: settings and pages stay. Or the host asks once more from the message loop of the start's own dialog.
    if (m_bStarting || m_hBusyMutex || m_hBusyDeviceMutex) ThrowError(PixError::DriverBusy);
    const ScopedValue starting(m_bStarting, true);
    try {
        {
            const ScopedValue none(m_lPanelUpdateEnabled, 0); // the panel sees the settings when all are there
            SDKDriverBaseC::StartDriver();
            WindowIndexedTags.BuildTagList();
        }
        TakeBusyMutexes(*this);
        SendSettingsToPanel(TagId::All, PanelField::All & ~PanelField::Range);
        PrepareDriver();
    } catch (...) { // the next try may not take this one for another program, nor may that miss its scanner
        ReleaseBusyMutexes(*this);
        m_bDriverStarted = false;
        ReleaseStiDevice();
        throw;
    }
    WriteDriverLog("StartDriver End");
}

void SDK_DRIVERC::PrepareDriver() {
    constexpr int PollInterval = 300000, DefaultJpegQuality = 75;
    m_Device.NotifySti();
    ChooseTransferSize(*this);
    ResetScanState(*this);
    const int noPageTime = ReadSetscanNumber(*this, "NoPageTimer", 2000);
    WriteDriverLogF("m_NoPageTimer.TimerSet(%d)", noPageTime);
    m_NoPageTimer.SetDuration(static_cast<unsigned>(noPageTime));
    const int panelWait = ReadSetscanNumber(*this, "ManualFeedPaneWaitTimer", 10000);
    WriteDriverLogF("m_ManualFeedPanelWait.TimerSet(%d)", panelWait);
    m_ManualFeedPanelWait.SetDuration(static_cast<unsigned>(panelWait));
    const int quality = ReadSetscanNumber(*this, "JPEG_CompressionArgument", 0);
    m_lJpegQuality = quality ? quality : DefaultJpegQuality;
    JpegCompressionFactor = m_lJpegQuality;
    m_pBarcodeLibrary = BarcodeLibrary::Load();
    m_bBarcodeReaderAvailable = IsBarcodeReaderAvailable();
    if (!m_pBarcodeThread) m_pBarcodeThread = std::make_shared<BarcodeThread>();
    ReadModelLimits(*this);

    try { // which takes out a sheet; one of another driver of this host stays
        if (TakeScanner(*this, m_szConnection)) InitializeScanner();
    } catch (int code) {
        WriteDriverLogF("InitializeScanner throw %d at StartDriver", code);
    }
    InitializeVariable();
    UserPreference.Open();
    m_bEnding = false;

    ConnectPanel(*this);
    WriteDriverLog("StartDriver m_bUseAdditionalFilterThread = true");
    m_bUseAdditionalFilterThread = true;

    m_lpregGeneral = std::make_unique<CRegistryKey>();
    m_lpregGeneral->CreateUser(MakerKey + GetScannerKeyName() + "\\General");
    if (DWORD timeout = 0; m_lpregGeneral->QueryDword(timeout, "SCSI Timeout") == 0 && timeout != 0)
        m_Device.SetTimeout(int(std::min<DWORD>(timeout, 24 * 60 * 60 * 1000))); // a day

    ReadServiceInfo();
    m_bScanCancel = m_bScanStop = false;
    StartDriverTimer(*this, PollInterval);
    TagScannedPageCount = 0;
    TagFeedCount = 0;
    ReadServiceInfo(); // nothing has changed since, but a scanner sees the same commands at every start
    m_AsciiTagList.AddIfAscii(EndorserString);
}

// ---- End ----

// A sheet that was scanned ahead is dropped; the scan ends with the cancel request.
static void DropSheetsAhead(Driver& d) {
    if (!d.m_hScanThread) return;
    WriteDriverLogF("ScanAheadPages=%d, m_iDefScanAheadPages=%d", int(d.ScanAheadPages), d.m_lScanAheadWindows);
    WriteDriverLog("WaitForSingleObject(g_hScanThread)");
    if (d.m_hCustomFilterThread) WriteDriverLog("WaitForSingleObject(m_hFilterThread)");
    d.ScanAheadClearInternal();
}

// Behind a step that waits for somebody: the log of a host that hangs at its end tells in which.
static void MarkProgress(int line) { WriteDriverLogF("EndDriver(%d) : ", line); }

void SDK_DRIVERC::EndDriver() {
    WriteDriverLog("EndDriver Start");
    EndMaintenanceWatch(*this);
    m_bEnding = true;
    m_bScanCancel = true;
    m_Device.CancelCommand();
    DropSheetsAhead(*this);
    MarkProgress(__LINE__);
    if (m_pKorPanel) m_pKorPanel->LockNotificationMessage();
    StopDriverTimer(*this);
    m_OpenDialogs.SendToAll(WM_COMMAND, IDCANCEL, 0);
    CloseHelp(*this);
    MarkProgress(__LINE__);
    if (isis::GetLanguage() != m_lSavedLanguage) isis::SetLanguage(int(m_lSavedLanguage));
    if (m_bDeviceInitialized && m_bDriverStarted) {
        try {
            NotSeparateButton.SetDefault();
            ExchangePanelValue(0);
        } catch (int) { // a scanner that was switched off needs no goodbye
        }
    }
    SDKDriverBaseC::EndDriver();
    ReleaseBusyMutexes(*this); // no command disturbs the next program
    MarkProgress(__LINE__);
    DestroyScanPanel();
    TraceDelete("EndDriver", "m_pKorPanel", m_pKorPanel.get());
    m_pKorPanel.reset();
    m_pBarcodeThread.reset();
    MarkProgress(__LINE__);
    m_pBarcodeLibrary.reset();
    ClearPageBuffers(BothSidesOfSheet);
    TraceDelete("EndDriver", "m_lpregGeneral", m_lpregGeneral.get());
    m_lpregGeneral.reset();
    m_AsciiTagList.Clear();
    m_bEnding = false;
    WriteDriverLog("EndDriver End");
}

// ---- The model's table ----

std::span<const DeviceListEntry> SDK_DRIVERC::GetDeviceList() const { return {}; }
ModelTable SDK_DRIVERC::CreateModelTable() { return {GetModelParameterTable(), m_nModelStringId}; }
int SDK_DRIVERC::GetModelLong(int id, int whenMissing) { return CreateModelTable().GetLong(id, whenMissing); }
bool SDK_DRIVERC::ModelHas(int parameter, int imageKind) {
    return GetModelLong(ModelParameter::OfKind(parameter, imageKind), 0) != 0;
}

// ---- The Still Image device, which other programs borrow ----

void SDK_DRIVERC::ReleaseStiDevice() {
    const CCritSecLock afterTheCommand(GetCommandLock());
    m_Device.CloseStiDevice();
}
void SDK_DRIVERC::ReopenStiDevice() {
    const CCritSecLock beforeTheNextCommand(GetCommandLock());
    m_Device.OpenStiDevice();
}
