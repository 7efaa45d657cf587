#include "driver/tagdefs/page_size_store.h"
#include "KorClassLib/registry_key.h"
#include <algorithm>

PageSizeStore::PageSizeStore(const std::string& scannerKeyName) : m_szScanner(MakerKey + scannerKeyName) {}

static constexpr size_t LongestName = 255;

// The key of a size, or the one above all sizes
int PageSizeStore::Open(CRegistryKey& key, const std::string& name) const {
    return key.Open(HKEY_CURRENT_USER, m_szScanner + "\\PageSize" + (name.empty() ? "" : "\\" + name), KEY_ALL_ACCESS);
}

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
    CRegistryKey store;
    if (Open(store) != ERROR_SUCCESS) return sizes;
    for (const std::string& name : store.GetSubKeyNames(LongestName)) {
        CRegistryKey key;
        if (key.Open(store.Get(), name) != ERROR_SUCCESS) continue;
        const StoredPageSize size = ReadSize(key, name);
        if (size.width != 0 && size.length != 0) sizes.push_back(size);
    }
    const auto place = [](const StoredPageSize& size) { return std::pair(size.custom, size.index); };
    if (!std::ranges::count(sizes, -1, &StoredPageSize::index)) std::ranges::stable_sort(sizes, {}, place);
    return sizes;
}

int PageSizeStore::Save(StoredPageSize size) {
    if (size.name.empty()) return ERROR_INVALID_PARAMETER;
    CRegistryKey store, key;
    if (const int result = store.Create(HKEY_CURRENT_USER, m_szScanner + "\\PageSize")) return result;
    if (size.index == -1) size.index = static_cast<int>(store.GetSubKeyNames(LongestName).size());
    if (const int result = key.Create(store.Get(), size.name)) return result;

    const StoredPageSize before = ReadSize(key, size.name);
    const int result = WriteSize(key, size);
    if (result == ERROR_SUCCESS) return result;
    if (before.width == 0) { // there was none
        key.Close();
        store.DeleteSubKey(size.name);
        return result;
    }
    WriteSize(key, before);
    if (before.partner.empty()) key.DeleteValue("VsPageSize");
    return result;
}

int PageSizeStore::Delete(const std::string& name) {
    if (name.empty()) return ERROR_INVALID_PARAMETER;
    CRegistryKey store, deleted;
    if (const int result = Open(store)) return result;
    if (const int result = deleted.Open(store.Get(), name)) return result;
    const int index = static_cast<int>(deleted.GetDword("Index", 0));
    deleted.Close();
    if (const int result = store.DeleteSubKey(name)) return result;

    for (const std::string& other : store.GetSubKeyNames(LongestName)) {
        CRegistryKey key;
        if (key.Open(store.Get(), other, KEY_ALL_ACCESS) != ERROR_SUCCESS) continue;
        const int place = static_cast<int>(key.GetDword("Index", -1));
        if (place > index) key.SetDword(place - 1, "Index");
    }
    return ERROR_SUCCESS;
}

int PageSizeStore::DeleteAll() {
    CRegistryKey scanner;
    const int result = scanner.Open(HKEY_CURRENT_USER, m_szScanner, KEY_ALL_ACCESS);
    return result == ERROR_SUCCESS ? scanner.RecurseDeleteKey("PageSize") : result;
}

int PageSizeStore::SetPartner(const std::string& name, const std::string& partner) {
    if (name.empty()) return ERROR_INVALID_PARAMETER;
    CRegistryKey key;
    if (const int result = Open(key, name)) return result;
    return partner.empty() ? key.DeleteValue("VsPageSize") : key.SetString(partner, "VsPageSize");
}
