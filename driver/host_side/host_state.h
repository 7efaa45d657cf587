// What the driver knows of its host
#pragma once
#include "driver/host_side/host_info.h"
#include "sdklib/tags/string_tag_list.h"
#include <atomic>

// The host's thread's. Other threads read only the atomics, and m_HostAppInfo, which never changes.
struct HostState {
    std::atomic<bool> m_bTwainHost = false;
    bool m_bStackEnded = false, m_bNewStackPending = false;
    unsigned m_dwStackEndTick = 0;
    bool m_bFrameworkImageSize = false, m_bWaitFilterThread = false;
    std::string m_szPermText;
    bool m_bSettingsFilesEnabled = false;
    KorHostInfo m_HostAppInfo;
    StringTagList m_AsciiTagList;
    int m_lSavedLanguage = 0;
};
