// Settings files: where they lie, and how texts are kept in them
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/loaded_settings.h"
#include "KorClassLib/shared_library.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tags/settings_file.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>
#include <cstring>

// Below the user's application data, so that every host of a TWAIN layer has a file of its own. Empty: no such file.
static std::string GetTwainSettingFilePath(const SDK_DRIVERC& driver) {
    if (ReadSetscanNumber(driver, "TwainSettingFile", 0) == 0) return {};
    std::string name = GetModulePath(nullptr);
    const size_t folderEnd = name.rfind('\\');
    if (folderEnd == name.npos) return {};
    name.erase(0, folderEnd + 1);
    name = name.substr(0, name.rfind('.')) + ".ini";
    const std::string folder = GetUserFolderPath("Twain");
    return folder.empty() ? folder : folder + name;
}
static const char* ChooseFile(SDK_DRIVERC& driver, const char* file, std::string& ownFile) {
    if (file || !driver.IsTwainHost()) return file;
    ownFile = GetTwainSettingFilePath(driver);
    return ownFile.empty() ? nullptr : ownFile.c_str();
}

template <class Callback> static void LogStart(const char* operation, const std::function<Callback>& callback) {
    Callback* const* const function = callback.template target<Callback*>();
    WriteDriverLogF("%s: lpfnCallback=0x%08zx", operation, function ? reinterpret_cast<intptr_t>(*function) : 0);
}

// ---- Texts: the host may keep them in an ini file of its own. That takes quotes and blanks from their ends and knows
// no control characters, so a text that has them is escaped behind a mark. Some are escaped always.
static constexpr char EscapedMark = '=';

static bool IsPlain(const std::string& text) {
    const auto isControl = [](unsigned char character) { return character < ' '; };
    return text.empty() ||
           (!std::strchr(" \"'=", text.front()) && text.back() != ' ' && std::ranges::none_of(text, isControl));
}
static bool IsStringTag(SDK_DRIVERC& driver, const std::string& key) {
    const SDKTagBaseC* const tag = driver.FindTagByNameNE(TagOfKey(key));
    return tag && driver.m_AsciiTagList.Contains(*tag);
}
static std::string ToFile(SDK_DRIVERC& driver, const char* key, const std::string& text) {
    if (IsStringTag(driver, key)) return EscapeText(text);
    return IsPlain(text) ? text : EscapedMark + EscapeText(text);
}
static std::string FromFile(SDK_DRIVERC& driver, const char* key, const std::string& text) {
    if (IsStringTag(driver, key)) return UnescapeText(text);
    return text.starts_with(EscapedMark) ? UnescapeText(text.substr(1)) : text;
}

void SDK_DRIVERC::TagSaveFileEx(const WriteProfileProc& write, const char* file) {
    if (!m_bDriverStarted) {
        WriteDriverLog("saverestore(397) : Skip TagSaveFileEx because of not DriverStarted");
        return;
    }
    LogStart("TagSaveFileEx", write);
    if (!m_bInPanelPrescan && !IsScanOpen()) ScanReadPanel(); // a scan wants the operator's keys and changes itself
    std::string ownFile;
    const auto writeEscaped = [&](const char* section, const char* key, const char* value, const char* toFile) {
        WriteDriverLogF("  %s=%.255s", key, value);
        return write(section, key, ToFile(*this, key, value).c_str(), toFile);
    };
    SDKDriverBaseC::TagSaveFileEx(writeEscaped, ChooseFile(*this, file, ownFile));
}

void SDK_DRIVERC::TagRestoreFileEx(const ReadProfileProc& read, const char* file) {
    if (!m_bDriverStarted) {
        WriteDriverLog("saverestore(372) : Skip TagRestoreFileEx because of not DriverStarted");
        return;
    }
    LogStart("TagRestoreFileEx", read);
    std::string ownFile;
    const char* const chosen = ChooseFile(*this, file, ownFile);
    const auto readText = [&](const char* section, const char* key, const char* whenMissing, char* buffer, int size,
                              const char* fromFile) {
        buffer[0] = '\0';
        const int count = read(section, key, whenMissing, buffer, size, fromFile);
        buffer[size - 1] = '\0';
        WriteDriverLogF("  %s=%.255s (default=%s)", key, buffer, whenMissing);
        std::strcpy(buffer, FromFile(*this, key, buffer).c_str()); // never longer
        return count;
    };
    // What else the file holds counts over the preference, so that comes first.
    const char* const preference = UserPreference.GetName();
    char selected[128]; // also while each character is escaped
    const int count = readText(GetScannerKeyName().c_str(), preference, "", selected, sizeof selected, chosen);
    if (count < 0) ThrowError(count);
    const int preferenceResult = UserPreference.SelectAndLoad(selected); // empty: none is selected

    const auto readAndSet = [&](const char* section, const char* key, const char* whenMissing, char* buffer, int size,
                                const char* fromFile) {
        const std::string name = TagOfKey(key);
        if (name == preference) return 0;
        const int length = readText(section, key, whenMissing, buffer, size, fromFile); // the host may scan here
        const CCritSecLock panelWaits(m_csReadPanel);
        if (!IsLengthKey(key) && length >= 0 && length < size - 1) SetLoaded(*this, name, buffer);
        return length;
    };
    {
        const Busy preferenceStays(UserPreference, Busy::Restore);
        SDKDriverBaseC::TagRestoreFileEx(readAndSet, chosen);
        SettleLoaded(*this);
    }
    UserPreference.TellOfFailedLoad(preferenceResult); // no other thread waits for the user now
}
