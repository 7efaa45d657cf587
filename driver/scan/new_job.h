// The operator's wish for a new job: it begins with the sheet that he puts in. The host is told first, by a page for
// each of its windows, and until then nobody looks at the sheet. The scanner learns it with the scan.
#pragma once

class NewJob {
public:
    // When he ends a wait. Until a sheet comes, he may do so more than once: it is still the same job.
    void Ask(bool tellsHost) {
        m_bIsWanted = true;
        if (tellsHost && m_Host == Unaware) m_Host = ToBeTold;
    }
    bool IsWanted() const { return m_bIsWanted; } // until the scan of its first sheet

    // The page in work
    bool IsHostToBeTold() const { return m_Host == ToBeTold; }
    void TellHost(bool inLastWindow) {
        m_bIsSeparator = true;
        if (inLastWindow) m_Host = Told;
    }
    bool IsSeparator() const { return m_bIsSeparator; } // until the next page begins
    void BeginPage() { m_bIsSeparator = false; }

private:
    enum { Unaware, ToBeTold, Told } m_Host = Unaware;
    bool m_bIsWanted = false, m_bIsSeparator = false;
};
