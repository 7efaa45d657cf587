#include "KorClassLib/registry_key.h"
#include <utility>

CRegistryKey& CRegistryKey::operator=(CRegistryKey&& other) noexcept {
    std::swap(m_hKey, other.m_hKey);
    return *this;
}

int CRegistryKey::Replace(int result, HKEY key) {
    if (result != ERROR_SUCCESS) return result;
    const int closed = Close();
    m_hKey = key;
    return closed;
}

int CRegistryKey::Create(HKEY parent, const std::string& name, DWORD* disposition, DWORD access) {
    HKEY key = nullptr;
    const int result =
        RegCreateKeyExA(parent, name.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE, access, nullptr, &key, disposition);
    return Replace(result, key);
}

int CRegistryKey::Open(HKEY parent, const std::string& name, DWORD access) {
    HKEY key = nullptr;
    const int result = RegOpenKeyExA(parent, name.c_str(), 0, access, &key);
    return Replace(result, key);
}

int CRegistryKey::Close() { return m_hKey ? RegCloseKey(Detach()) : ERROR_SUCCESS; }

HKEY CRegistryKey::Detach() { return std::exchange(m_hKey, nullptr); }

int CRegistryKey::QueryDword(DWORD& value, const char* name) const {
    DWORD size = sizeof value;
    return QueryBinary(&value, name, size);
}

int CRegistryKey::QueryString(std::string& text, const char* name) const {
    DWORD size = 0;
    if (const int result = QueryBinary(nullptr, name, size); result != ERROR_SUCCESS) return result;
    std::string read(size, '\0');
    if (const int result = QueryBinary(read.data(), name, size); result != ERROR_SUCCESS) return result;
    text = read.c_str(); // stored with its zero or without
    return ERROR_SUCCESS;
}

int CRegistryKey::QueryBinary(void* buffer, const char* name, DWORD& size) const {
    return RegQueryValueExA(m_hKey, name, nullptr, nullptr, static_cast<BYTE*>(buffer), &size);
}

int CRegistryKey::Query16(void* buffer, const char* name) const {
    DWORD size = 16;
    return QueryBinary(buffer, name, size);
}

DWORD CRegistryKey::GetDword(const char* name, DWORD fallback) const {
    DWORD value = 0;
    return QueryDword(value, name) == ERROR_SUCCESS ? value : fallback;
}

std::string CRegistryKey::GetString(const char* name, const std::string& fallback) const {
    std::string text;
    return QueryString(text, name) == ERROR_SUCCESS ? text : fallback;
}

int CRegistryKey::Set(const char* name, DWORD type, const void* data, DWORD size) {
    return RegSetValueExA(m_hKey, name, 0, type, static_cast<const BYTE*>(data), size);
}

std::vector<std::string> CRegistryKey::GetSubKeyNames(size_t longest) const {
    std::vector<std::string> names;
    std::string name(longest + 1, '\0');
    for (DWORD i = 0;; ++i) {
        DWORD size = DWORD(name.size());
        const int result = RegEnumKeyExA(m_hKey, i, name.data(), &size, nullptr, nullptr, nullptr, nullptr);
        if (result == ERROR_SUCCESS)
            names.push_back(name.c_str());
        else if (result != ERROR_MORE_DATA)
            return names;
    }
}

int CRegistryKey::SetDword(DWORD value, const char* name) { return Set(name, REG_DWORD, &value, sizeof value); }

int CRegistryKey::SetString(const std::string& text, const char* name) {
    return Set(name, REG_SZ, text.c_str(), text.size() + 1);
}

int CRegistryKey::SetBinary(const void* data, const char* name, DWORD size) {
    return Set(name, REG_BINARY, data, size);
}

int CRegistryKey::SetKeyValue(const std::string& subKey, const std::string& text, const char* name) {
    return SetValueAt(m_hKey, subKey, text, name);
}

int CRegistryKey::SetValueAt(HKEY parent, const std::string& subKey, const std::string& text, const char* name) {
    CRegistryKey key;
    const int result = key.Create(parent, subKey);
    return result == ERROR_SUCCESS ? key.SetString(text, name) : result;
}

int CRegistryKey::DeleteValue(const char* name) { return RegDeleteValueA(m_hKey, name); }

int CRegistryKey::DeleteSubKey(const std::string& name) { return RegDeleteKeyA(m_hKey, name.c_str()); }

int CRegistryKey::RecurseDeleteKey(const std::string& name) {
    CRegistryKey key;
    if (const int result = key.Open(m_hKey, name, KEY_READ | KEY_CREATE_SUB_KEY | KEY_SET_VALUE)) return result;
    char child[256];
    for (DWORD size = sizeof child; !RegEnumKeyExA(key.m_hKey, 0, child, &size, nullptr, nullptr, nullptr, nullptr);
         size = sizeof child)
        if (const int result = key.RecurseDeleteKey(child)) return result;
    key.Close();
    return DeleteSubKey(name);
}
