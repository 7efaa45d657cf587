#include "driver/tagdefs/page_size_store.h"
#include <algorithm>

PageSizeStore::PageSizeStore(const std::string& scannerKeyName) : m_Entries(MakerKey + scannerKeyName + "\\PageSize") {}

static constexpr size_t LongestName = 255;

static bool ReadFlag(const CRegistryKey& key, const char* name) {
    BYTE flag = 0;
    DWORD size = sizeof flag;
    key.QueryBinary(&flag, name, size);
    return flag != 0;
}

static StoredPageSize ReadSize(const CRegistryKey& key, const std::string& name) {
    return {.name = name,
            .width = key.GetDword("Width", 0),
            .length = key.GetDword("Length", 0),
            .units = static_cast<int>(key.GetDword("Units", 0)),
            .custom = ReadFlag(key, "Custom"),
            .rotated = ReadFlag(key, "Rotation"),
            .partner = key.GetString("VsPageSize"),
            .index = static_cast<int>(key.GetDword("Index", -1))};
}
static int WriteSize(CRegistryKey& key, const StoredPageSize& size) {
    for (const int result : {key.SetDword(size.width, "Width"), key.SetDword(size.length, "Length"),
                             key.SetDword(size.units, "Units"), key.SetBinary(&size.custom, "Custom", 1),
                             key.SetDword(size.index, "Index"), key.SetBinary(&size.rotated, "Rotation", 1),
                             size.partner.empty() ? 0 : key.SetString(size.partner, "VsPageSize")})
        if (result != 0) return result;
    return ERROR_SUCCESS;
}

std::vector<StoredPageSize> PageSizeStore::Read() const {
    std::vector<StoredPageSize> sizes;
    for (const std::string& name : m_Entries.GetNames(LongestName)) {
        CRegistryKey key;
        if (m_Entries.Open(key, name) != ERROR_SUCCESS) continue;
        const StoredPageSize size = ReadSize(key, name);
        if (size.width != 0 && size.length != 0) sizes.push_back(size);
    }
    const auto place = [](const StoredPageSize& size) { return std::pair(size.custom, size.index); };
    if (!std::ranges::count(sizes, -1, &StoredPageSize::index)) std::ranges::stable_sort(sizes, {}, place);
    return sizes;
}

static void CloseGap(const NamedEntries& entries, int index) {
    for (const std::string& other : entries.GetNames(LongestName)) {
        CRegistryKey key;
        if (entries.Open(key, other, KEY_ALL_ACCESS) != ERROR_SUCCESS) continue;
        const int place = static_cast<int>(key.GetDword("Index", -1));
        if (place > index) key.SetDword(place - 1, "Index");
    }
}

int PageSizeStore::Save(StoredPageSize size) {
    if (size.name.empty()) return ERROR_INVALID_PARAMETER;
    const bool isAppended = size.index == -1;
    if (isAppended) size.index = static_cast<int>(m_Entries.GetNames(LongestName).size());
    int oldPlace = -1;
    if (CRegistryKey before; m_Entries.Open(before, size.name) == ERROR_SUCCESS) {
        const StoredPageSize old = ReadSize(before, size.name);
        oldPlace = old.index;
        if (size.partner.empty()) size.partner = old.partner;
    }
    const int result = m_Entries.Save(size.name, [&](CRegistryKey& key) { return WriteSize(key, size); });
    if (result == ERROR_SUCCESS && isAppended && oldPlace != -1) CloseGap(m_Entries, oldPlace);
    return result;
}

int PageSizeStore::Delete(const std::string& name) {
    if (name.empty()) return ERROR_INVALID_PARAMETER;
    CRegistryKey deleted;
    if (const int result = m_Entries.Open(deleted, name)) return result;
    const int index = static_cast<int>(deleted.GetDword("Index", 0));
    deleted.Close();
    if (const int result = m_Entries.Delete(name)) return result;

    CloseGap(m_Entries, index);
    return ERROR_SUCCESS;
}

int PageSizeStore::DeleteAll() { return m_Entries.DeleteAll(); }

int PageSizeStore::SetPartner(const std::string& name, const std::string& partner) {
    if (name.empty()) return ERROR_INVALID_PARAMETER;
    CRegistryKey key;
    if (const int result = m_Entries.Open(key, name, KEY_ALL_ACCESS)) return result;
    return partner.empty() ? key.DeleteValue("VsPageSize") : key.SetString(partner, "VsPageSize");
}
