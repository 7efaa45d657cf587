// The operator's wish for a new job: it begins with the sheet that he puts in. The host is told first, by a page for
// each of its windows, and until then nobody looks at the sheet. The scanner learns it with the scan.
// The log calls it m_ScannerSeparation: SetNextPage while the host is to be told, SetThisPage for the sheet's own page.
#pragma once
#include "driver/log/driver_log.h"

class NewJob {
public:
    NewJob() { WriteDriverLog("m_ScannerSeparation.SetNone"); }
    // When he ends a wait. Until a sheet comes, he may do so more than once: it is still the same job.
    void Ask(bool tellsHost) {
        m_bIsWanted = true;
        if (tellsHost && m_Host == Unaware) m_Host = ToBeTold;
        LogPage();
    }
    bool IsWanted() const { return m_bIsWanted; } // until the scan of its first sheet

    // The page in work
    bool IsHostToBeTold() const { return m_Host == ToBeTold; }
    void TellHost(bool inLastWindow) {
        m_bIsSeparator = true;
        if (!inLastWindow) return;
        m_Host = Told;
        LogPage();
    }
    bool IsSeparator() const { return m_bIsSeparator; } // until the next page begins
    void BeginPage() { m_bIsSeparator = false; }

private:
    void LogPage() const {
        WriteDriverLog(IsHostToBeTold() ? "m_ScannerSeparation.SetNextPage" : "m_ScannerSeparation.SetThisPage");
    }
    enum { Unaware, ToBeTold, Told } m_Host = Unaware;
    bool m_bIsWanted = false, m_bIsSeparator = false;
};
