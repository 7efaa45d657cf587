#include "driver/tagdefs/user_preference.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/loaded_settings.h"
#include "KorClassLib/named_entries.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tags/settings_file.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"

static constexpr int LongestName = 32;

// ---- A preference as the registry holds it: the names of its values and their texts. A length is a number there.
using Values = std::vector<std::pair<std::string, std::string>>;

static void ForEachSaved(Driver& d, const std::function<void(SDKTagBaseC&, const std::string& key)>& visit) {
    for (const TagRegistryEntry& entry : d.m_Tags)
        if (entry.tag->IsSaveable()) entry.tag->ForEachVersion([&] { visit(*entry.tag, entry.tag->GetVersionKey()); });
}
// A single value may be derived from others, a list is as it was stored.
static std::string TextOf(SDKTagBaseC& tag) {
    if (tag.GetType() == TagType::Ascii) return static_cast<TextTag&>(tag).Read(0);
    if (tag.GetLength() != 1) return tag.StoredText();
    if (tag.GetType() == TagType::Rational) return ToText(static_cast<RationalTag&>(tag).Read(0));
    return ToText(static_cast<LongTag&>(tag).Read(0));
}
static Values SettingsNow(Driver& d) {
    Values values;
    ForEachSaved(d, [&](SDKTagBaseC& tag, const std::string& key) {
        if (tag.GetType() != TagType::Ascii && tag.GetLength() != 1)
            values.emplace_back(key + LengthSuffix, ToText(tag.GetLength()));
        values.emplace_back(key, TextOf(tag));
    });
    return values;
}
// A value of another type is none of the driver's.
static bool Holds(const CRegistryKey& key, const std::string& name, DWORD type) {
    DWORD found = 0;
    return RegQueryValueExA(key.Get(), name.c_str(), nullptr, &found, nullptr, nullptr) == ERROR_SUCCESS &&
           found == type;
}
static std::string ReadText(const CRegistryKey& key, const std::string& name) {
    if (!IsLengthKey(name.c_str())) return Holds(key, name, REG_SZ) ? key.GetString(name.c_str()) : "";
    return ToText(Holds(key, name, REG_DWORD) ? static_cast<int>(key.GetDword(name.c_str(), 1)) : 1);
}
static void LoadSetting(Driver& d, const CRegistryKey& key, SDKTagBaseC& tag) {
    const auto isFollower = [&] { return tag.IsWindowDependent() && d.Window == 0; }; // of all windows' values
    if (tag.GetType() == TagType::Ascii) { // the registry tells an empty one from none
        return tag.ForEachVersion([&] {
            const std::string name = tag.GetVersionKey();
            if (!Holds(key, name, REG_SZ) || isFollower()) return;
            const std::string text = key.GetString(name.c_str());
            SetLoaded(d, tag.GetName(), text);
            tag.StoreText(text);
        });
    }
    // Numbers come back as from a settings file, but each entry is read from the key.
    const auto read = [&](const char*, const char* value, const char*, char* buffer, int size, const char*) {
        if (isFollower()) return 0;
        const std::string text = ReadText(key, value);
        if (!IsLengthKey(value)) SetLoaded(d, tag.GetName(), text);
        CopyStringTruncated(buffer, text.c_str(), size);
        return std::min(static_cast<int>(text.size()), size - 1);
    };
    RestoreFromProfile(tag, read, "", nullptr);
}
static int WriteValues(CRegistryKey& key, const Values& values) {
    for (const auto& [name, text] : values) {
        const int result = IsLengthKey(name.c_str()) ? key.SetDword(ReadNumber(text), name.c_str())
                                                     : key.SetString(text, name.c_str());
        if (result != ERROR_SUCCESS) return result;
    }
    return ERROR_SUCCESS;
}

void UserPreferenceC::Open() { m_szKeyName = MakerKey + driver.GetScannerKeyName() + "\\UserPreference"; }
int UserPreferenceC::GetMaxCount() const { return ReadSetscanNumber(driver, "UserPreferenceMaxCount", 100); }

Choice UserPreferenceC::OwnChoice() {
    if (m_szKeyName.empty()) return TextTag::OwnChoice();
    std::vector<SDKChoiceAsciiEntryC> names = {{""}};
    for (std::string& name : NamedEntries(m_szKeyName).GetNames(LongestName)) names.push_back({std::move(name)});
    return Texts(std::move(names), "");
}

std::string UserPreferenceC::GetChoiceAscii(int entry, unsigned) {
    const Choice names = GetChoice();
    return entry >= 0 && entry < names.GetCount() ? names.GetAscii(entry) : "";
}

// While a preference is loaded, the changes that it brings about do not count.
void UserPreferenceC::OnSettingChanged() {
    if (Busy::Is(*this, Busy::Restore)) return;
    IsSelected() ? SetAscii("") : Confirm();
}
void UserPreferenceC::Select(const std::string& name) {
    Busy noLoad(*this, Busy::Restore);
    SetAscii(name);
}
void UserPreferenceC::WriteOwn(int index, const std::string& name) {
    Store(index, name);
    TellOfFailedLoad(LoadSelected());
}
int UserPreferenceC::SelectAndLoad(const std::string& name) {
    Select(name);
    return LoadSelected();
}
int UserPreferenceC::LoadSelected() {
    const std::string name = Stored(0);
    if (name.empty() || m_szKeyName.empty() || Busy::Is(*this, Busy::Restore)) return ERROR_SUCCESS;
    const Busy loading(*this, Busy::Restore);
    const int result = LoadPreference(name);
    if (result != ERROR_SUCCESS) SetAscii("");
    return result;
}
void UserPreferenceC::TellOfFailedLoad(int result) {
    if (result == ERROR_SUCCESS) return;
    const std::string message = TranslateFormat(&driver, "Could not load the specified setting. (Code %d)", result);
    MessageBoxA(GetActiveWindow(), message.c_str(), nullptr, MB_ICONWARNING);
}

int UserPreferenceC::LoadPreference(const std::string& name) {
    if (!NamedEntries::IsName(name)) return ERROR_INVALID_NAME;
    CRegistryKey key;
    if (const int result = NamedEntries(m_szKeyName).Open(key, name)) return result;

    {
        const IgnoreDisabled everyTag(driver);
        for (const TagRegistryEntry& entry : driver.m_Tags)
            if (entry.tag->IsSaveable() && entry.tag != this) LoadSetting(driver, key, *entry.tag);
    }
    SettleLoaded(driver);
    return ERROR_SUCCESS;
}

int UserPreferenceC::SavePreference(const std::string& name) {
    if (!NamedEntries::IsName(name)) return ERROR_INVALID_NAME;
    driver.SpreadBrightnessToWindows();
    const Values values = SettingsNow(driver);
    return NamedEntries(m_szKeyName).Save(name, [&](CRegistryKey& key) { return WriteValues(key, values); });
}
int UserPreferenceC::DeletePreference(const std::string& name) {
    if (!NamedEntries::IsName(name)) return ERROR_INVALID_NAME;
    return NamedEntries(m_szKeyName).Delete(name);
}
