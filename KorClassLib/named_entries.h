// What a user has saved under names: a registry key for each entry. Whenever the registry fails, and for however
// long, an entry stays whole: the old one or the new one.
#pragma once
#include "KorClassLib/registry_key.h"
#include <functional>

// The registry cannot exchange a key in one step. So a new entry is written as a draft beside the store first, and the
// draft stands in for the entry until that is whole again. Operations answer the registry's own code, 0 on success.
class NamedEntries {
public:
    using Writer = std::function<int(CRegistryKey&)>;

    explicit NamedEntries(std::string path)
        : m_szStore(std::move(path)), m_szDrafts(m_szStore + ".New") {} // of the user

    static bool IsName(const std::string& name);             // one that can be the name of a registry key
    std::vector<std::string> GetNames(size_t longest) const; // a longer name is passed over
    int Open(CRegistryKey& key, const std::string& name, DWORD access = KEY_READ) const;
    int Save(const std::string& name, const Writer& write); // replaces one of that name; a failure changes nothing
    int Delete(const std::string& name);
    int DeleteAll();

private:
    std::string GetEntryPath(const std::string& name) const { return m_szStore + "\\" + name; }
    std::string GetDraftPath(const std::string& name) const { return m_szDrafts + "\\" + name; }
    bool HasWholeDraft(const std::string& name) const;

    const std::string m_szStore, m_szDrafts;
};
