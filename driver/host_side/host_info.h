// What the maker's libraries know of the host program, and their log
#pragma once
#include "platform/windows.h"
#include <cstddef>
#include <string>

struct HostAppInfo {
    int lSize;
    int lReserved;
    int words1[115];
    int bNoSizeDetection; // nor direction recognition
    int words2[9];
    int bContrastAlways;
    int bPanelAsTwain;
    int bMultiStreamApp;  // a restore keeps the window counts
    int bBatchSepApp;     // a restore keeps DetectJobSep
    int lJpeg;            // 1: no JPEG
    int lHostKind;        // 1: ImageWidth comes from the framework; 2: no margin
    int bNoDialogClose;   // the dialogs have no Close in their title bar
    int bPageNeedsDialog; // no page while no dialog is open
    int words4[12];
};
static_assert(sizeof(HostAppInfo) == 588 && offsetof(HostAppInfo, bNoSizeDetection) == 468);
static_assert(offsetof(HostAppInfo, bContrastAlways) == 508 && offsetof(HostAppInfo, bPageNeedsDialog) == 536);

class KorHostInfo : public HostAppInfo {
public:
    KorHostInfo(); // zeros without the library
    static int SetMultiStreamApp(int value);
    static int SetBatchSepApp(int value);
};

class KorPanelLog {
public:
    KorPanelLog();
    KorPanelLog(const KorPanelLog&) = delete;
    ~KorPanelLog();
    void Enable() { m_bEnabled = true; }
    int WriteLog(const char* text);
    int WriteHandleMessageLog(void* instance, int message, intptr_t parameter1, intptr_t parameter2, const int* result);
    int GetConstantString(int value, char* buffer, int size, int kind, int extra);

private:
    HMODULE m_hModule = nullptr;
    bool m_bEnabled = false;
};
