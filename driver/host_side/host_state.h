// What the driver knows of its host
#pragma once
#include "driver/host_side/host_info.h"
#include "sdklib/tags/string_tag_list.h"
#include <atomic>

// The host's thread's. Other threads use only the atomics, and m_HostAppInfo, which never changes.
struct HostState {
    std::atomic<bool> m_bTwainHost = false;          // it has sent PixDrv::GetTwainInfo
    std::atomic<bool> m_bFrameworkImageSize = false; // it has just set PageSize: it is told the size in the settings
    bool m_bStackEnded = false;                      // from then on a TWAIN host does not set the endorser's counters
    unsigned m_dwStackEndTick = 0;                   // the panel stays open for a while behind it
    bool m_bNewStackPending = false;      // the next question for paper enters the stack that was scanned ahead
    bool m_bWaitFilterThread = false;     // setscan.ini, read at each stack
    bool m_bSettingsFilesEnabled = false; // from the end of NewDriver on
    KorHostInfo m_HostAppInfo;
    StringTagList m_AsciiTagList; // settings whose text is escaped in a settings file
    int m_lSavedLanguage = 0;     // of the process, put back by EndDriver

    bool IsTwainHost() const { return m_bTwainHost; }
    bool IsNotTwain() const { return !m_bTwainHost; }
};
