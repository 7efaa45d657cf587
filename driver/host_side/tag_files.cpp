// Settings files: where they lie, how texts are kept in them, and what a restored setting brings about
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "KorClassLib/shared_library.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>
#include <strings.h>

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

// "DropOut(-1).Length" is the number of values that "DropOut(-1)" has.
static bool IsLengthKey(const char* key) {
    const char* const point = std::strchr(key, '.');
    return point && strcasecmp(point, ".Length") == 0;
}
static std::string TagOfKey(const char* key) { return std::string(key, std::strcspn(key, "(.")); }
static bool IsStringTag(SDK_DRIVERC& driver, const std::string& name) {
    const SDKTagBaseC* const tag = driver.FindTagByNameNE(name);
    return tag && driver.m_AsciiTagList.Contains(*tag);
}

void SDK_DRIVERC::TagSaveFileEx(const WriteProfileProc& write, const char* file) {
    if (!m_bDriverStarted) {
        WriteDriverLog("saverestore(397) : Skip TagSaveFileEx because of not DriverStarted");
        return;
    }
    LogStart("TagSaveFileEx", write);
    if (!m_bInPanelPrescan) ScanReadPanel();
    std::string ownFile;
    const auto writeEscaped = [&](const char* section, const char* key, const char* value, const char* toFile) {
        WriteDriverLogF("  %s=%.255s", key, value);
        return IsStringTag(*this, TagOfKey(key)) ? write(section, key, EscapeText(value).c_str(), toFile)
                                                 : write(section, key, value, toFile);
    };
    SDKDriverBaseC::TagSaveFileEx(writeEscaped, ChooseFile(*this, file, ownFile));
}

// Settings with a part outside of the settings, or that others follow, take their value through their own setter. The
// window that the key names is selected.
static void SetRestored(SDK_DRIVERC& driver, const std::string& name, const std::string& value) {
    const auto isOneOf = [&](std::initializer_list<const char*> names) { return std::ranges::count(names, name) > 0; };
    if (value.empty()) return;
    const int number = ReadNumber(value);
    if (name == "PageSize")
        driver.PageSize.SetAscii(value);
    else if (name == "TagPreScan") {
        if (std::isdigit(static_cast<unsigned char>(value[0]))) driver.TagPreScan.SetLong(0, number);
    } else if (name == "BrightnessAuto")
        driver.BrightnessAuto.Write(0, number);
    else if (name == "BrightnessManual")
        driver.BrightnessManual.Write(0, number);
    else if (name == "ContrastAuto" && driver.ContrastAuto.IsEnabled())
        driver.ContrastAuto.Write(0, number);
    else if (name == "ContrastManual" && driver.ContrastManual.IsEnabled())
        driver.ContrastManual.Write(0, number);
    else if (isOneOf({"ScanType", "TagBlankSkip", "ManualFeedEx", "NotSeparateButton", "BarTypeCount",
                      "BarOrientationCount"}))
        driver.FindTagByName(name).SetLong(0, number);
}

// What follows from the settings as they are now
static void SettleRestored(SDK_DRIVERC& driver) {
    driver.StoreFrontWindowBrightness();
    driver.SendSettingsToPanel(TagId::All);
    const int rotation = driver.TagRotationPage;
    driver.PanelMode.ApplyPanelSetting();
    driver.XResolution.UpdateAxisLengths();
    driver.YResolution.UpdateAxisLengths();
    for (LongTag* tag : {&driver.TwainScanModeEx, &driver.TagSpreadSize, &driver.DocumentPlace}) *tag = int(*tag);
    driver.m_lApplyPageRotation = 1;
    driver.TagRotationPage = rotation;
    SettleForHost(driver);
}

void SDK_DRIVERC::TagRestoreFileEx(const ReadProfileProc& read, const char* file) {
    if (!m_bDriverStarted) {
        WriteDriverLog("saverestore(372) : Skip TagRestoreFileEx because of not DriverStarted");
        return;
    }
    LogStart("TagRestoreFileEx", read);
    std::string ownFile;
    int preferenceResult = ERROR_SUCCESS;
    std::map<std::string, std::string> texts; // what the settings get, by key
    const auto readAndSet = [&](const char* section, const char* key, const char* whenMissing, char* buffer, int size,
                                const char* fromFile) {
        buffer[0] = '\0';
        const int count = read(section, key, whenMissing, buffer, size, fromFile); // by the host, which may scan here
        const CCritSecLock panelWaits(m_csReadPanel);
        buffer[size - 1] = '\0';
        WriteDriverLogF("  %s=%.255s (default=%s)", key, buffer, whenMissing);
        const std::string name = TagOfKey(key);
        if (IsStringTag(*this, name)) std::strcpy(buffer, UnescapeText(buffer).c_str());
        if (count >= 0) texts[key] = buffer;
        if (IsLengthKey(key) || count < 0 || count >= size - 1) return count;
        if (name == UserPreference.GetName())
            preferenceResult = UserPreference.SelectAndLoad(buffer); // empty: none is selected
        else
            SetRestored(*this, name, buffer);
        return count;
    };
    SDKDriverBaseC::TagRestoreFileEx(readAndSet, ChooseFile(*this, file, ownFile));

    // A setter, and most of all a preference, changes settings that were read before it. The file's values count.
    const auto readAgain = [&](auto, const char* key, auto, char* buffer, int size, auto) {
        const std::string& text = texts[key];
        lstrcpynA(buffer, text.c_str(), size);
        return std::min(int(text.size()), size - 1);
    };
    SDKDriverBaseC::TagRestoreFileEx(readAgain, nullptr);
    if (preferenceResult != ERROR_SUCCESS) UserPreference.Select("");
    {
        const Busy preferenceStays(UserPreference, Busy::Restore);
        SettleRestored(*this);
    }
    UserPreference.TellOfFailedLoad(preferenceResult); // no other thread waits for the user now
}
