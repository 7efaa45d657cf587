// What the framework keeps of one driver instance
#pragma once
#include "platform/windows.h"
#include "sdklib/controls/dialog_limits.h"
#include "sdklib/dispatch/module_record.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/stream/thresholder.h"
#include "sdklib/tags/journal.h"
#include <atomic>
#include <memory>
#include <string>
#include <vector>

class ControlBase;
class SDKControlClassesC;
class SDKDialogParamC;
class SDKTagBaseC;
struct TagRegistryEntry {
    SDKTagBaseC* tag;
    int id;
};

// The host's thread's. Other threads read the atomics, and what does not change while the driver is started.
struct FrameworkState {
    std::vector<TagRegistryEntry> m_Tags;
    int m_nIsisTags = 0;
    int m_nModelStringId = -1;
    bool m_bDeviceInitialized = false;
    std::string m_szConnection; // to the scanner that the started driver uses
    std::atomic<bool> m_bDriverStarted = false;
    Journal m_Journal;
    UnkeptTexts m_UnkeptTexts;
    struct {
        bool built = false;        // the list holds the scanners found last
        bool useConfigured = true; // any text goes: the scanners are not looked for
    } m_DeviceList;                // the choice of the tag Config_1
    SDKThresholderC m_Thresholder;
    InstanceRecord* m_lpInstance = nullptr;
    ModuleRecord m_aNextModule[4]{};
    int m_nLevel = 0;
    unsigned short m_wLastSetError = 0;
    std::atomic<unsigned> m_dwMessageTick = 0;
    intptr_t m_lpfnPaint = 0, m_lPaintData = 0;
    int m_aKeptCounters[4]{};   // tags 1763, 1770 to 1772
    std::string m_szModuleName; // capitals
    std::atomic<int> m_nLocaleNesting = 0;

    // Dialogs. The host's thread writes these; other threads may read the atomic ones.
    std::atomic<HWND> m_hDialog = nullptr; // the latest of those that are open
    std::atomic<unsigned> m_dwDialogFlags = 0;
    std::atomic<bool> m_bInDialog = false;
    DialogLimits m_ScanDialogLimits; // as they were when the scan began
    std::unique_ptr<SDKControlClassesC> m_pControlClasses;
    std::vector<SDKDialogParamC*> m_Dialogs; // in the order in which they opened
    std::vector<ControlBase*> m_Controls;    // of them all
    std::shared_ptr<SDKDialogParamC> m_pModelessDialog;
    bool m_bUpdatingControls = false;
};
