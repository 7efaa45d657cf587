// The scanner driver: its state, its settings and all that it does, by theme.
// A family of models derives from it and overrides single steps.
#pragma once
#include "driver/driver_list.h"
#include "driver/driver_locks.h"
#include "driver/FilterProcess/filter_threads.h"
#include "driver/FilterProcess/image_request.h"
#include "driver/host_side/host_state.h"
#include "driver/model_settings.h"
#include "driver/panel/panel_state.h"
#include "driver/scan/batch_state.h"
#include "driver/scan/driver_timers.h"
#include "driver/scan/geometry/window_geometry.h"
#include "driver/scan/page_buffers.h"
#include "driver/scan/page_sides.h"
#include "driver/scan/page_state.h"
#include "driver/scan/rescan/heavy_image.h"
#include "driver/scan/sheet.h"
#include "driver/scsi/connection_state.h"
#include "driver/scsi/inquiry_info.h"
#include "driver/tagdefs/barcode_tags.h"
#include "driver/tagdefs/brightness_tags.h"
#include "driver/tagdefs/colour_tags.h"
#include "driver/tagdefs/detection_tags.h"
#include "driver/tagdefs/device_tags.h"
#include "driver/tagdefs/dialogs/open_dialogs.h"
#include "driver/tagdefs/endorser_tags.h"
#include "driver/tagdefs/feeding_tags.h"
#include "driver/tagdefs/filter_tags.h"
#include "driver/tagdefs/format_tags.h"
#include "driver/tagdefs/gamma_tags.h"
#include "driver/tagdefs/geometry_tags.h"
#include "driver/tagdefs/host_tags.h"
#include "driver/tagdefs/page_tags.h"
#include "driver/tagdefs/scanner_tags.h"
#include "driver/tagdefs/settings_tags.h"
#include "sdklib/driver_base.h"
#include <optional>

struct DeviceListEntry {
    const char* name;
    int model;
    enum Bus : int { Scsi = 1, Usb } bus;
};
struct PaperSizeEntry {
    const char* name;
    const char *width, *length; // "8.5in"; empty: in proportion to the other
};
struct PageSizeAlias {
    const char *name, *otherName;
};
enum class SheetMove { Eject, Load, Position }; // as the scanner numbers them

// The groups of settings are bases: a setting is reached by its own name (driver.Window). They are built in this order.
// Every thread reads settings: the scan thread its own copies, the others the live values.
class SDK_DRIVERC : public SDKDriverBaseC,
                    public HostState,
                    public BatchState,
                    public PageState,
                    public SheetInWork,
                    public PageSides,
                    public WindowGeometry,
                    public PanelState,
                    public DriverLocks,
                    public ConnectionState,
                    public PageBuffers,
                    public FilterThreads,
                    public DriverTimers,
                    public ModelSettings,
                    public DeviceTags,
                    public GeometryTags,
                    public FormatTags,
                    public BrightnessTags,
                    public FeedingTags,
                    public DetectionTags,
                    public GammaTags,
                    public PageTags,
                    public FilterTags,
                    public ColourTags,
                    public SettingsTags,
                    public EndorserTags,
                    public ScannerTags,
                    public BarcodeTags,
                    public HostTags {
public:
    SDK_DRIVERC();
    ~SDK_DRIVERC() override;
    OpenDialogRegistry m_OpenDialogs{*this};
    SheetInWork& Sheet() { return *this; }
    SideOfSheet& Side() { return m_Sides.of(m_bKor_Front); } // in work

    // The framework's steps
    SDKDeviceBaseC& GetDevice() override;
    int HandleMessage(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) override;
    void TagSaveFileEx(const WriteProfileProc& write, const char* file) override;
    void TagRestoreFileEx(const ReadProfileProc& read, const char* file) override;
    void NewDriver() override;
    void StartDriver() override;
    void EndDriver() override;
    std::span<const ModelTableEntry> GetModelParameterTable() const override;
    void CopyTagsForScan() override;
    bool ComesSheetAsScanned() const override { return m_bComesAsScanned; }
    void ScanReadPanel() override;
    void ScanPages(int pages, int flags) override;
    void ScanBatchStart(int flags) override;
    void ScanPageStart(int flags) override;
    void ScanForwardTags(int flags) override;
    void ScanReadDataFirst(MsgPtr& message, int flags) override;
    void ScanReadData(MsgPtr& message, int flags) override;
    void ScanPageFinish(int flags) override;
    bool IsSheetUnfinished() override;
    NextSide GetNextSide() override;
    void ScanBatchFinish(int flags) override;
    bool ScanPageLoaded(int flags) override;
    void ScanCancel(int flags) override;
    void ScanStop(int flags) override;
    void ScanPageToAppFinish(int code) override;
    void SetScanCancel() override;
    void SetScanStop() override;
    void GiveUpSheets() override;
    void CustomFilterPages() override;

    // driver/life_cycle.cpp
    virtual std::span<const DeviceListEntry> GetDeviceList() const; // common: empty
    ModelTable CreateModelTable();                                  // view for the driver's model
    int GetModelLong(int id, int whenMissing);
    bool ModelHas(int parameter, int imageKind = ImageKind::BiLevel); // its number is not 0
    void ReleaseStiDevice();
    void ReopenStiDevice();

    // driver/scsi/command_execution.cpp
    void ExecuteCommand(const SDKCmdC& cdb); // no data phase
    void ExecuteRead(const SDKCmdC& cdb, Bytes data);
    void ExecuteReadData(const SDKCmdC& cdb, SDKCmdC& data, int count = 0); // 0: the whole layout
    void ExecuteWrite(const SDKCmdC& cdb, ConstBytes data);
    void ExecuteWriteData(const SDKCmdC& cdb, const SDKCmdC& data, int count = 0); // 0: the whole layout
    void RequestSense(SDKCmdC& sense);                                             // inside the failed command's lock
    // For a command without a layout, and a read into a message; no scan needs these four
    void ExecuteRawCommand(ConstBytes cdb);
    void ExecuteRawRead(ConstBytes cdb, Bytes data);
    void ExecuteRawWrite(ConstBytes cdb, ConstBytes data);
    void ExecuteReadToBuffer(const SDKCmdC& cdb, SDKMsgDataC& data, int count = 0);

    // driver/scsi/scanner_facts.cpp
    int TestUnitReady();                               // 0 or the code
    ConstBytes StandardInquiry();                      // 400 bytes, the first 36 filled
    virtual int GetMaxTransferLength(int hostAdapter); // bytes a command
    std::optional<ServiceInfo> ReadServiceInfo();      // none: failed; fills m_abServiceData
    bool SendServiceInfo(const ServiceInfo& info);     // counters and lamp times only
    std::string GetHardwareErrorText(int code);

    // driver/no_family.cpp: what each family of models has of its own
    virtual int TestUnitReadyWait();                   // 0 or PixError::NotReady after four tries
    virtual InquiryInfo Inquiry(bool refresh = false); // page F0, cached
    virtual void ModeSelect();                         // measurement unit
    virtual void SetDefaultWindow();
    virtual void SendInitialSettings(); // ModeSelect, then SetDefaultWindow; no scan needs it
    virtual void SetWindow(bool back, int samples = 0, int bits = 0, int xResolution = 0, int yResolution = 0,
                           int biLevelMode = 0);
    virtual void DefineScanMode(bool batch, int samples = 0, int bits = 0);
    virtual void ObjectPosition(SheetMove move);
    virtual void ScanCommand(bool bothSides, bool front); // SCAN
    virtual void StopBatch();
    virtual TranStatus ReadTransferByteCalc(int budget, const ImageForm& form = {}); // lines and bytes a read
    virtual int GetByteSync(const ImageForm& form = {});                             // bytes a line of one plane
    virtual void GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                                  int resolution2); // the next one needs its result
    virtual void GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                                   int resolution2);
    virtual void SetPageSizeLimits(RationalLimits& width, RationalLimits& length); // fills both, writes no member
    virtual int GetInquiryWidthPixels(int resolution = 0);

    // driver/scsi/scan_commands.cpp
    int ReadImageData(Bytes destination); // 0 or the code; inverts 1-bit data
    bool GetReadPaperCheck();             // paper lies in the feeder
    bool ProbeObjectPosition();           // false only for PixError::NoPage
    // No scan needs these two.
    int ReadImageBuffer(SDKMsgDataC& data, int length);
    virtual void AmountOfMargin() {}

    // driver/scan/scan_steps.cpp
    void ScanPageStartProc(int flags);
    bool ScanPageLoadedProc(int flags);
    void EndScanAhead(); // the host gets what was scanned, and goes on page by page

    // driver/scan/batch.cpp
    void CheckElapsedTime(); // PixError::NoPage where the operator has stopped the stack

    // driver/scan/page_sequence.cpp
    void PageScan(int procCode); // gets the next page ready, as far as that step needs it
    void AskForPage();           // SCAN, or RESCAN of a kept sheet; loads one that is not loaded

    // driver/scan/feed_and_read.cpp
    void InitializeScanner();  // ready, eject; gives up quietly after ten tries
    void InitializeVariable(); // sides, latches, page buffers, scanner state
    void CheckSheetLost();     // throws what took the fed sheet out of the scanner
    void FeedPage();
    void ScanConditionSetup();                                    // unit, windows, scan mode
    void ScanSheet(bool bothSides, bool front);                   // SCAN; marks the sides in process
    int ReadRound(SDKMsgDataC& data, const TranStatus& transfer); // 0 goes on; else the ending code
    virtual int GetSyncFromWidth(int width, bool keepPixelBytes, int samples = 0, int bits = 0) = 0; // the same
    bool EraseLostPages();          // another thread has met a jam since the last step
    int WaitForPaper(int interval); // PanelStatus bits

    // driver/scan/scan_settings.cpp
    void TakeSettings();       // what follows from them for the sheets to come
    void BuildBatchScanSize(); // areas of all windows
    void DataEraseIfChanged();

    // driver/scan/separator_page.cpp
    void PatchCodeBatchPartitionProc(); // new job here? may throw PixError::BatchSeparation, PixError::EndOfZone

    // driver/scan/windows_and_sides.cpp
    const WindowFormat& GetWindowFormat() const { return m_WindowFormat.of(m_bKor_Front); }
    bool IsFirstScanSide();    // also true for one side
    bool HasMultipleWindows(); // window counts of the tags
    bool IsFrontBackSameSetting();
    bool IsNoPageDetection(); // no size, spread or direction detection
    bool IsPageRotationOn();
    virtual int GetDuplexType() { return EachLine; }
    int ImageCountToPageCount(int images, bool bothSides); // sheets, rounded up
    void CountPage();                                      // the two page counters, unless re-sampled
    void IncrementPageCounters(bool front);
    void RefreshSide(); // takes the chosen side into work
    void MarkSidesInProcess(bool bothSides, bool front);
    void PutPageProcessingTags(); // ends a side, queues its result tags
    void LogWindowGeometry(const char* title);

    // driver/scan/geometry/paper_size.cpp
    virtual PaperSizeInfo GetPaperSize(bool asFed = false); // inches
    PaperPixels GetPaperSizePixels(int resolution = 0, bool asFed = false);
    virtual std::span<const PaperSizeEntry> GetPaperSizeTable() const { return {}; } // where paper and page differ
    virtual std::span<const PageSizeAlias> GetPageSizeAliasTable() const { return {}; }

    // driver/scan/geometry/scan_field.cpp: delivered image and scanned area
    ImageTerritoryInfo ImageTerritory(const PaperPixels& paper, int resolution = 0, bool asFed = false);
    ImageTerritoryInfo ImageTerritoryPLUS_Margin(const PaperPixels& paper, int marginMm, int resolution = 0,
                                                 int resolution2 = 0, bool asFed = false); // clipped to the scanner
    int GetDeskewMargin() { return Deskew != 0 ? 10 : 0; } // millimetres around a page that will be set straight

    // driver/scan/geometry/scan_area.cpp
    void RestoreScanArea(int window); // area back into the inch tags
    Turn GetImageRotation(bool useDetection);
    int GetScanOrientation(); // DataOrientation with 2 and 4 exchanged
    void SetScanOrientation(int code);
    int MapBackSideOrientation(int code); // DuplexOrientation on the back
    int GetMaxWidthPixels(int resolution = 0);
    int GetMaxLengthPixels(int resolution = 0);
    Rational GetMaxWidthInches();
    virtual Rational GetMaxLengthInches();
    bool IsAutoFeedMode(); // ManualFeedEx is 3

    // driver/panel/stops.cpp
    void CheckPanelStop(int reason); // panel and scanner keys; PixError::NoPage, PixError::Cancelled or ScanStop
    virtual int GetScannerStatus(int request = 0); // PanelStatus bits; common 0
    void MeasureAheadonpagescanByScanPageStart();  // throws Cancelled while the driver ends
    void MeasureAheadonpagescanByScanReadData();   // the same
    void ScanCancelCommon();                       // scanner, state and panel after a cancel

    // driver/scan/page_data.cpp
    void ScanReadDataProc(int flags); // sends one block

    // driver/scan/forward_tags.cpp
    void ScanForwardTagsProc(int flags); // describes the page to the filter thread
    void SetupImageParameter(FilterParameter& parameter, const ImageForm& form = {}); // the same for other steps
    virtual int GetPagePackingMode() { return 2; }

    // driver/scan/queue_traffic.cpp
    void PutBuffer(SDKQueueC& queue, MsgPtr message); // m_qScan: PixError::Cancelled once the filter thread died
    MsgPtr GetBuffer(SDKQueueC& queue);               // waits without end
    void PutThreadMessage(MsgPtr message);            // behind the page's data, from either worker

    // driver/scan/endorser_text.cpp
    bool IsTextPutIntoImage(); // what the imprinter prints stands in the image of this side too
    void GetEndorserString(FilterParameter* page = nullptr); // once a page; null: into m_qScan

    // driver/scan/rescan/heavy_image.cpp
    virtual HEAVYIMAGEINFO MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second);

    // driver/scan/rescan/re_sampling.cpp
    bool GetReSamplingAutoSizeOnly();
    virtual bool IsImageAnalysable() { return false; } // the normal image will do
    virtual bool IsImageAutoSize() { return false; }
    virtual std::pair<int, int> GetPreDetectThresholds() { return {2000, 2000}; } // for finding the paper in an image
    virtual bool IsImageBlankSkip() { return false; }
    virtual bool CanReScanSize() { return false; } // the scanner measures its sheets

    // driver/scan/rescan/size_detection.cpp
    void MirrorDetectedArea(); // a size found on one side

    // driver/panel/scan_panel.cpp
    bool CreateScanPanel(PanelPhase phase = PanelPhase::None); // true: a panel exists
    bool DestroyScanPanel();
    int ShowScanPanel(int showCommand, bool place);
    void SendSettingsToPanel(int tagId, unsigned fields = PanelField::All); // or TagId::All

    // driver/panel/panel_wait.cpp
    virtual int WaitOnPanel(int interval);    // PanelStatus bits
    virtual int PollPaperFeed() { return 0; } // the same of the scanner, every interval; may take a sheet in
    virtual int PollPanel() { return 0; }     // the panel on the screen asks for news of the scanner's

    // driver/scan/prescan.cpp
    void PreScanFunction(int procCode);        // once for a side, while TagPreScan is on
    virtual void Prescan();                    // the viewer; PixError::CancelledAtPanel
    virtual int CheckPrescanStop(int& status); // 0, or the code with which the viewer must close

    // driver/scsi/panel_commands.cpp
    virtual PanelReadRecord GetReadPanel();                              // sets the key flags
    void NotePanelKeys(const char* reader, bool startKey, bool stopKey); // as this reading of the panel found them
    virtual OperationPanelRecord ReadOperationPanel() { return {}; }     // hold m_csPanelValue until sent
    virtual void SendOperationPanel(const OperationPanelRecord&) {}
    int ExchangePanelValue(int startLed);                                // answers the value before, as the next one
    int ExchangePanelField(int OperationPanelRecord::*field, int value); // all others are sent as they were read
    virtual int SetScanModeFlags(int /*value*/, bool /*query*/) { return 0; } // MF bit of the scan mode
    void SendPanelSetting(int item, int value, int counter = 0);              // counter only for CounterItem

    // driver/scsi/imprinter.cpp
    void LoadEndorserCounters(); // registry to scanner; not during a scan
    int SaveEndorserCounters();  // scanner to registry; 0 or the code, on which no scan depends
    virtual void DefineImprinter(int /*counter1*/, int /*counter2*/) {} // PixError::Parameter: text cannot be printed
    virtual std::string GetImprinterFormat() { return {}; }             // text in the scanner
    std::string ReadImprinterData();                                    // text last printed

    // driver/scsi/endorser_counters.cpp
    bool GetEndorserCounterDigits(int& count, int& counter1, int& counter2); // preload both; values, not digits
    int SetEndorserCounters(int counter1, int counter2);                     // 0 or the code
    virtual Choice GetEndorserIncReasonChoice(int defaultValue);
    virtual Choice GetEndorserResetReasonChoice(int defaultValue);

    // driver/tagdefs/window_values.cpp
    void WriteAllWindows(LongTag& tag, int index, int value); // without the enable rule
    void SpreadBrightnessToWindows();                         // when a preference or dialog is saved
    void StoreFrontWindowBrightness();                        // when a preference is loaded

    // driver/tagdefs/filter_tags.cpp
    bool IsAutoBrightness();
    int GetTextEnhancedMode(); // setscan.ini

    // driver/tagdefs/tag_names.cpp
    std::string GetTagName(int id); // empty: unknown

    // driver/scsi/table_transfers.cpp
    int SendGammaData(int tagId); // 0 or the code
    // No scan reads a table back.
    int ReadGammaData(int tagId);
    virtual std::vector<unsigned char> ShadingRead(int type, Rational resolution); // empty: failed
    virtual std::vector<unsigned char> ShadingReadEx(int type, Rational resolution);

private:
    void PrepareDriver(); // once the scanner is this driver's
    void RunStep(void (SDK_DRIVERC::*step)(int), int flags);
    void AbandonLoadedPage();
    void FinishPage(int flags);
    void StartBatch(int flags);
    void FinishBatch(int flags);
    void BeginAtPanel();
    void SendUserGamma();
    void CorrectJpegSize(Bytes data);
    int ReadTransfer(Bytes destination);
    ListedDriver m_Listed;
};
