// How far the scanner and the page in work are
#pragma once
#include "driver/scan/new_job.h"
#include "driver/scan/scan_records.h"
#include "driver/scan/scanner_state.h"

// What a page is prepared for; also why the panels are looked at
enum ProcCode : int { BatchStart = 1, PaperQuestion = 2, Continuation = 3, BlankSkipPrescan = 4, BatchSeparation = 5 };

// The scan thread's, and between two scans the host's
struct PageState {
    ScannerState m_ScannerState;                 // written through AllReset
    void AllReset(unsigned set, unsigned clear); // its flags; sets first
    TranStatus m_ImageTransfer;                  // how the image that comes from the scanner is read
    NewJob m_NewJob;
    bool m_bEndorserStringBuilt = false; // the page's endorser text is on its way
};
