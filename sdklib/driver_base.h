// The framework's side of a driver: messages, settings, and the steps of a scan that a driver fills in
#pragma once
#include "sdklib/cached_tags.h"
#include "sdklib/device_base.h"
#include "sdklib/framework_state.h"
#include "sdklib/model/model_capabilities.h"
#include "sdklib/model/model_table.h"
#include "sdklib/session/scan_session.h"
#include "sdklib/tags/profile_access.h"
#include <string_view>
#include <utility>

class SDKTagBaseC;

struct AxisLimits {
    int minimum = 0, maximum = 0, step = 0, alignment = 0;
};

class SDKDriverBaseC : public FrameworkState,
                       public CachedTags,
                       public ModelCapabilities,
                       public LargestImage,
                       public ScanSession {
public:
    SDKDriverBaseC();
    SDKDriverBaseC(const SDKDriverBaseC&) = delete;
    virtual ~SDKDriverBaseC();                         // ends and joins the scan session
    virtual SDKDeviceBaseC& GetDevice();               // framework: a connection without scanner
    void RegisterTag(SDKTagBaseC& tag);                // every member tag while it is built
    SDKTagBaseC& FindTag(int id);                      // PixError::NoSuchTag when missing
    SDKTagBaseC* FindTagNE(int id);                    // null when missing
    SDKTagBaseC& FindTagByName(std::string_view name); // any letter case; PixError::NoSuchTag when missing
    SDKTagBaseC* FindTagByNameNE(std::string_view name);
    bool IsScanThread() const;        // this thread reads the scan copies
    bool IsImageKind(int kind);       // ImageKind; one bit is also grey
    int GetImageKind();               // reads the stored PhotoMetric
    int GetRotationStep();            // 1 none, 2 to 4 quarter turns
    void UpdateControls(bool reason); // refreshes all open dialog controls
    void ResetDialogTags(HWND dialog);

    // sdklib/dispatch/message_dispatch.cpp
    // Answers the packed result
    virtual int HandleMessage(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);
    int PackError(int code) const; // the host's form: beside the error id that it set last

    // sdklib/dispatch/tag_messages.cpp
    int TagGetLong(int id, int index = 0); // PixError::NoSuchTag when missing; id 0 enumerates
    int TagGetLongNE(int id, int index, int whenMissing);
    void TagSetLong(int id, int index, intptr_t value); // does nothing when missing
    void TagSetAscii(int id, const std::string& text);
    void TagSetDefault(int id); // 0: every tag
    void TagSaveValue(int id);  // 0: every tag, here and below
    void TagRestoreValue(int id);
    void TagFlushValue(int id);
    // Empty: the driver's own section, setscan.ini
    void SaveTagsToIni(const std::string& section, const std::string& file);
    void RestoreTagsFromIni(const std::string& section, const std::string& file);
    virtual void TagSaveFileEx(const WriteProfileProc& write, const char* file);
    virtual void TagRestoreFileEx(const ReadProfileProc& read, const char* file);

    // sdklib/session/queued_tags.cpp
    void ApplyTagMessage(MsgPtr message, bool passOn); // queued long, rational or text tag

    // sdklib/life_cycle.cpp
    virtual void NewDriver();                                    // PixDrv::NewDriver
    virtual void StartDriver();                                  // PixDrv::StartDriver
    virtual void EndDriver();                                    // PixDrv::EndDriver
    void DriverPerms(const std::string& model, int permissions); // PixDrv::Permissions
    void InitializeDevice();                                     // before anything is asked of it; once
    bool MatchesModel(); // the scanner that the connection has reached is m_nModelStringId
    bool IsModelAccepted();
    bool IsDeviceAccepted(const std::string& inquiryTemplate); // true

    // sdklib/model/model_capabilities.cpp
    virtual std::span<const ModelTableEntry> GetModelParameterTable() const = 0;
    void GetModelCapabilities();                          // fills ModelCapabilities
    void BuildPaperSizeTable();                           // also size limits, for m_nModelStringId
    bool CanRotatePageSize();                             // the page fits sideways
    std::pair<Rational, Rational> GetAxisRange(int axis); // smallest and largest, inches; 1 horizontal, 0 vertical
    AxisLimits GetAxisLimits(int axis);                   // {minimum, maximum, step, alignment} in pixels
    int GetAlignedAxisPixels(int axis, bool extent);      // false: position, true: size
    int GetRotatedAxisPixels(int axis, bool extent);      // the same after rotation

    // sdklib/dispatch/pipe_levels.cpp
    int SendNext(int message, intptr_t parameter1,
                 intptr_t parameter2);      // to the next module of this level; 0 without one
    void SetNext(const ModuleRecord* next); // PixDrv::SetNext; null detaches
    ModuleRecord GetNext() const;           // PixDrv::GetNext
    int NewLevel(InstanceRecord& record, int message, intptr_t parameter1,
                 ModuleRecord& out); // PixDrv::NewStack to PixDrv::NewZone
    int EndLevel(InstanceRecord& record, int message, intptr_t parameter1,
                 intptr_t parameter2); // PixDrv::EndStack to PixDrv::EndZone
    int NewData(InstanceRecord& record, int message, intptr_t parameter1, intptr_t parameter2); // PixDrv::NewData

    // sdklib/module_texts.cpp
    std::string GetString(int code);       // text of an error code, translated
    std::string GetModuleBaseName() const; // TQ7730X: the driver's ini section
    std::string GetScannerKeyName();       // base name, hyphen, ScannerID

    // sdklib/session/page_start.cpp
    int PageLoaded(int question);   // PixDrv::PageLoaded: 0 unknown, 1 none, 2 page
    void StartPage(bool start);     // PixDrv::StartPage true; false from PageLoaded
    virtual void CopyTagsForScan(); // with the dialogs, on which they depend
    void FreeTagScanCopies();       // called at the scan thread's end
    void KeepTagsForSheet();        // for steps while the sheet in work
    virtual bool ComesSheetAsScanned() const { return false; }
    virtual void ScanReadPanel() {} // before each start

    // sdklib/session/page_loop.cpp
    virtual void ScanPages(int pages, int flags); // scan thread's body; -1 all
    virtual void ScanBatchStart(int /*flags*/) {}
    virtual void ScanPageStart(int /*flags*/) {} // PixError::NoPage: feeder empty
    virtual void ScanForwardTags(int flags);
    virtual void ScanReadDataFirst(MsgPtr& /*message*/, int /*flags*/) {}
    // Ends with PixError::EndOfZone or PixError::BatchSeparation
    virtual void ScanReadData(MsgPtr& /*message*/, int /*flags*/) {}
    virtual void ScanPageFinish(int /*flags*/) {}
    virtual bool IsSheetUnfinished() { return false; } // a scan that ended now would lose a side: no limit ends it
    virtual NextSide GetNextSide() { return FromFeeder; }
    virtual void ScanBatchFinish(int /*flags*/) {}
    virtual bool ScanPageLoaded(int /*flags*/) { return true; } // or throws PixError::NoPage
    virtual void ScanCancel(int /*flags*/) {}                   // driver: always throws PixError::Cancelled
    virtual void ScanStop(int /*flags*/) {}
    virtual void HandleBatchSep(); // acts on m_nDetectJobSep

    // sdklib/session/data_delivery.cpp
    void Forward();                                   // PixDrv::Forward
    int PutData(Bytes buffer);                        // PixDrv::Data: bytes written; PixError::EndOfZone at the end
    void LookForEndOfWindow();                        // a host that has the whole image need not ask for more
    virtual void ScanPageToAppFinish(int /*code*/) {} // window left for the host
    virtual void SetScanCancel();
    virtual void SetScanStop();
    int ScanAheadClear();          // PixDrv::ScanAheadClear: windows that the drain before dropped
    void ScanAheadClearInternal(); // cancels, empties, joins; state is ScanIdle
    virtual void GiveUpSheets() {} // behind it, when the host drops pages: what the scanner still has of them
    // The next message that is no setting; null when the host has gone on by itself. Settings are taken over, and told
    // to the next module. Drains the scan when the host's callback aborts the wait.
    MsgPtr ReadAppQueue(bool passOn = true);
    MsgPtr WaitForMessage();
    void ResetWindowSelection(); // Window = 0
    void ResetScanArea();        // defaults of the four inch tags

    // sdklib/chain/image_processing.cpp
    std::string GetFilterChain(); // empty: no chain

    // sdklib/chain/filter_stages.cpp
    void FilterPages();               // the ISIS chain's thread
    virtual void CustomFilterPages(); // the driver's filter thread
    void PostFilterPages();

    // sdklib/dispatch/gamma_files.cpp
    int GammaFileDialog(SDKTagBaseC& table, SDKTagBaseC* count, HWND owner); // 0 or PixError::Cancelled
    int DitherFileDialog(SDKTagBaseC& pattern, SDKTagBaseC* height, SDKTagBaseC* width, HWND owner);
    int ReadGammaFile(int id, HWND owner);        // PixDrv::ReadGammaFile
    int ReadDitherFile(int id, HWND owner);       // PixDrv::ReadDitherFile
    int SendGamma(int id);                        // PixDrv::SendGamma: finds the tag, answers 0
    int SendDither(int id);                       // PixDrv::SendDither
    std::string GetCounterTags();                 // PixDrv::GetCounterTags
    void SetCounterTags(const std::string& text); // PixDrv::SetCounterTags

    // sdklib/controls/dialogs.cpp
    int DoModalDialog(HWND parent, const std::string& name, int flags = 0); // PixError::Cancelled, another error or 0
    int DoModelessDialog(HWND parent, const std::string& name, int flags = 0); // 0, or why it did not open
    int SetDialog(HWND parent, int flags);                                     // PixDrv::SetDialog
    void MoreDialog(HWND parent);                                              // PixDrv::MoreDialog
    void AreaDialog(HWND parent, int flags);                                   // PixDrv::AreaDialog
    int ExtendedDialog(HWND parent, int flags);                                // PixDrv::ExtendedDialog
    int WiaDialog(HWND parent, int flags);                                     // PixDrv::WiaDialog
    void AboutDialog(HWND parent);                                             // PixDrv::AboutDialog
    int ConfigureDialog(HWND parent);                                          // PixDrv::ConfigureDialog
    void CallDialogExitCancel(const std::string& name);
    bool IsSetupOnlyDialog() const;
    DialogLimits GetDialogLimits() const;     // for the threads of a scan: as they were when it began
    bool TestDialogFlag1() const;             // bi-level only
    bool TestDialogFlag10() const;            // standard formats only
    bool TestModeLimitOrDialogFlag40() const; // free mode list

    // Bodies that nothing calls
    int SimulateScanEvent();
    void QueueBatchSeparation();

private:
    bool IsReducedColour();
    SDKChoiceAsciiEntryC GetPageSizeEntry();
    int GetAxisGrid(const int (&inPixelsOrBytes)[2], int index);
    SDKDeviceBaseC m_NoScanner;
};
