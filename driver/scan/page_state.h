// How far the scanner is, and where the next job begins
#pragma once
#include "driver/FilterProcess/image_request.h"
#include "driver/scan/scan_records.h"
#include "driver/scan/scanner_state.h"
#include <optional>

// A new job: it was asked for, or it begins with the next page
enum class NewFile { None, Asked, NextPage };

// What a page is prepared for; also why the panels are looked at
enum ProcCode : int { BatchStart = 1, PaperQuestion = 2, Continuation = 3, BlankSkipPrescan = 4, BatchSeparation = 5 };

// The scan thread's, and between two scans the host's
struct PageState {
    ScannerState m_ScannerState;                 // written through AllReset
    void AllReset(unsigned set, unsigned clear); // its flags; sets first
    NewFile m_NewFile = NewFile::None;
    CScannerSeparation m_ScannerSeparation;
    bool m_bBatchSepRequested = false;   // a new job begins at this page; each page begins without
    bool m_bDeferredBatchSep = false;    // the framework is still to be told of it
    bool m_bTwainExecBatchSep = false;   // the same for a TWAIN host, told while the page is read
    bool m_bTwainPageEndDone = false;    // the page's end is dealt with for a TWAIN host
    int m_lPanelBatchSep = 0;            // asked for at the panel; the page that starts next uses it up
    bool m_bEndorserStringBuilt = false; // the page's endorser text is on its way
};
