// Patch codes, counters, JPEG and what the host program needs, in the order of the registry
#pragma once
#include "driver/tagdefs/address_tag.h"
#include "driver/tagdefs/member_tag.h"
#include "platform/windows.h"

class ScannerCounterC : public LongTag { // read from the scanner each time
public:
    using LongTag::LongTag, LongTag::operator=;
    void WriteCounter(int value); // to the scanner; an error is only logged
};

struct BatchSepDialogRequest {
    int size;
    HWND parent;
    const char* caption;
    int reserved;
};
static_assert(sizeof(void*) != 4 || sizeof(BatchSepDialogRequest) == 16);

class TwainBatchsepDlgC : public AddressTag { // a write opens the dialog
public:
    using AddressTag::AddressTag, AddressTag::operator=;
    const BatchSepDialogRequest* m_pDialogRequest = nullptr; // of the dialog that is open
private:
    void WriteOwn(int index, const int& address) override;
};

class WindowIndexedTagsC : public LongTag { // the numbers of all settings that each window has
public:
    using LongTag::LongTag, LongTag::operator=;
    void BuildTagList(); // from then on the host cannot change it
    bool IsList() override { return true; }
    void SetLength(int length) override;

private:
    void WriteOwn(int index, const int& id) override;
    bool m_bBuilt = false;
};

class DisableTagsC : public LongTag { // groups that are grey in the driver's dialogs
public:
    using LongTag::LongTag, LongTag::operator=;
    bool IsTagEnabled(int mask);

private:
    void WriteOwn(int index, const int& mask) override;
};

struct HostTags {
    explicit HostTags(Driver& driver);
    LongTag PatchcodeEnable, PatchOrientation, DetectPatchType, StartButtonColor;
    TextTag PanelStatusText;
    LongTag BrightnessManualFront, BrightnessAutoFront, BrightnessFront, BrightnessBackEnabled;
    LongTag BrightnessManualBack, BrightnessAutoBack, BrightnessBack, ContrastAutoUser, ContrastManualUser;
    LongTag ContrastUser;
    ScannerCounterC ScannerPanelCounter, ScannerTotalCounter;
    LongTag JpegCompressionFactor, TwainJpegQuality;
    TwainBatchsepDlgC TwainBatchsepDlg;
    RationalTag TwainBrightness;
    LongTag TwainMultistream;
    AddressTag TwainYieldProc;
    WindowIndexedTagsC WindowIndexedTags;
    DisableTagsC DisableTags;
};
