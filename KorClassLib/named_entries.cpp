#include "KorClassLib/named_entries.h"
#include "KorClassLib/byte_helpers.h"
#include <algorithm>

namespace {
constexpr char WholeMark[] = "Draft.Whole"; // the last value that a draft gets

int DeleteKey(const std::string& path) { return RegDeleteKeyA(HKEY_CURRENT_USER, path.c_str()); }
int UnlessMissing(int result) { return result == ERROR_FILE_NOT_FOUND ? ERROR_SUCCESS : result; }

// Nothing of an earlier key stays, not even the case of its name's letters.
int WriteAfresh(const std::string& path, const NamedEntries::Writer& write) {
    if (const int result = UnlessMissing(DeleteKey(path))) return result;
    CRegistryKey key;
    if (const int result = key.CreateUser(path)) return result;
    return write(key);
}

std::vector<std::string> GetNamesBelow(const std::string& path, size_t longest) {
    CRegistryKey key;
    return key.Open(HKEY_CURRENT_USER, path) == ERROR_SUCCESS ? key.GetSubKeyNames(longest)
                                                              : std::vector<std::string>();
}
} // namespace

bool NamedEntries::IsName(const std::string& name) { return !name.empty() && !StrRChrMB(name.c_str(), '\\'); }

bool NamedEntries::HasWholeDraft(const std::string& name) const {
    CRegistryKey draft;
    return draft.Open(HKEY_CURRENT_USER, GetDraftPath(name)) == ERROR_SUCCESS && draft.GetDword(WholeMark, 0) != 0;
}

std::vector<std::string> NamedEntries::GetNames(size_t longest) const {
    std::vector<std::string> names = GetNamesBelow(m_szStore, longest);
    for (std::string& draft : GetNamesBelow(m_szDrafts, longest)) {
        const auto isSame = [&](const std::string& name) { return lstrcmpiA(name.c_str(), draft.c_str()) == 0; };
        if (HasWholeDraft(draft) && std::ranges::none_of(names, isSame)) names.push_back(std::move(draft));
    }
    return names;
}

int NamedEntries::Open(CRegistryKey& key, const std::string& name, DWORD access) const {
    return key.Open(HKEY_CURRENT_USER, HasWholeDraft(name) ? GetDraftPath(name) : GetEntryPath(name), access);
}

int NamedEntries::Save(const std::string& name, const Writer& write) {
    const auto replaceDraft = [&] {
        const int result = WriteAfresh(GetEntryPath(name), write);
        return result == ERROR_SUCCESS ? DeleteKey(GetDraftPath(name)) : result;
    };
    if (HasWholeDraft(name)) return replaceDraft(); // an earlier one stands in already

    const int result = WriteAfresh(GetDraftPath(name), [&](CRegistryKey& draft) {
        const int written = write(draft);
        return written == ERROR_SUCCESS ? draft.SetDword(1, WholeMark) : written;
    });
    if (result == ERROR_SUCCESS)
        replaceDraft(); // the entry is saved, even if the draft has to stay
    else
        DeleteKey(GetDraftPath(name));
    return result;
}

int NamedEntries::Delete(const std::string& name) {
    const int result = DeleteKey(GetEntryPath(name));
    return HasWholeDraft(name) && UnlessMissing(result) == ERROR_SUCCESS ? DeleteKey(GetDraftPath(name)) : result;
}

int NamedEntries::DeleteAll() {
    CRegistryKey user;
    if (const int result = user.Open(HKEY_CURRENT_USER, "", KEY_ALL_ACCESS)) return result;
    const int ofStore = user.RecurseDeleteKey(m_szStore);
    if (UnlessMissing(ofStore) != ERROR_SUCCESS) return ofStore;
    const int ofDrafts = user.RecurseDeleteKey(m_szDrafts);
    return ofDrafts == ERROR_FILE_NOT_FOUND ? ofStore : ofDrafts;
}
