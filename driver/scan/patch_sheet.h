// The patch code on the sheet in work. Codes I, II and III begin a new job with their own sheet: its pages follow the
// separator. The others only separate, and DetectJobSep tells what becomes of their sheet.
#pragma once
#include "driver/FilterProcess/detect/patch_code.h"
#include "sdklib/session/batch_separation.h"

class PatchSheet {
public:
    // Found on the side that is scanned first; 0: there is none. A sheet that stays in its job may separate behind its
    // other side.
    void Note(int code, int jobSepMode, bool hasOtherSide) {
        m_bBeginsJob = StartsJobItself(code);
        const int mode = m_bBeginsJob ? int(JobSep::NoStopEject) : code != 0 ? jobSepMode : int(JobSep::Off);
        const bool waits = hasOtherSide && !m_bBeginsJob && JobSep::KeepsSheet(mode);
        m_Mode = waits ? int(JobSep::Off) : mode;
        m_OtherSidesMode = waits ? mode : int(JobSep::Off);
        m_Stage = LookedAt;
    }
    bool IsLookedAt() const { return m_Stage != Open; }
    bool IsSeparator() const { return m_Stage == LookedAt && m_Mode != JobSep::Off; }
    bool TakesPlaceOfPage() const { return m_Stage == LookedAt && m_Mode == JobSep::NoStopEject; }

    // The first data step of a page: the mode in which it separates. The next window is looked at anew.
    int Tell() {
        const int mode = IsSeparator() ? m_Mode : int(JobSep::Off);
        m_Stage = !TakesPlaceOfPage() ? Open : m_bBeginsJob ? OwnPagesFollow : Dropped;
        return mode;
    }
    bool DoOwnPagesFollow() const { return m_Stage == OwnPagesFollow; }
    bool IsDropped() const { return m_Stage == Dropped; } // no side of it gives a page

    void EndSide() {
        const int mode = m_OtherSidesMode;
        *this = {};
        if (mode != JobSep::Off) m_Stage = LookedAt, m_Mode = mode;
    }

private:
    enum { Open, LookedAt, OwnPagesFollow, Dropped } m_Stage = Open;
    int m_Mode = JobSep::Off, m_OtherSidesMode = JobSep::Off;
    bool m_bBeginsJob = false;
};
