// What the maker's libraries know of the host program, and their log
#pragma once
#include "platform/windows.h"
#include <cstddef>
#include <string>

struct HostAppInfo {
    long lSize;
    long lReserved;
    long words1[115];
    long bNoSizeDetection; // nor direction recognition
    long words2[9];
    long bContrastAlways;
    long bPanelAsTwain;
    long bMultiStreamApp; // a restore keeps the window counts
    long bBatchSepApp;    // a restore keeps DetectJobSep
    long lJpeg;           // 1: no JPEG
    long lHostKind;       // 1: ImageWidth comes from the framework; 2: no margin
    long word3;
    long bPageNeedsDialog; // no page while no dialog is open
    long words4[12];
};
static_assert(sizeof(HostAppInfo) == 588 && offsetof(HostAppInfo, bNoSizeDetection) == 468);
static_assert(offsetof(HostAppInfo, bContrastAlways) == 508 && offsetof(HostAppInfo, bPageNeedsDialog) == 536);

class KorHostInfo : public HostAppInfo {
public:
    KorHostInfo(); // zeros without the library
    static long SetMultiStreamApp(long value);
    static long SetBatchSepApp(long value);
};

class KorPanelLog {
public:
    KorPanelLog();
    KorPanelLog(const KorPanelLog&) = delete;
    ~KorPanelLog();
    void Enable() { m_bEnabled = true; }
    long WriteLog(const char* text);
    long WriteHandleMessageLog(void* instance, long message, long parameter1, long parameter2, const long* result);
    long GetConstantString(long value, char* buffer, long size, long kind, long extra);
private:
    HMODULE m_hModule = nullptr;
    bool m_bEnabled = false;
};
