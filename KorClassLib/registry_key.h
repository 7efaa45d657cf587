// Owns one open registry key. Operations answer the registry's own code, 0 on success.
#pragma once
#include "platform/windows.h"
#include <string>
#include <vector>

constexpr char MakerKey[] = "Software\\Orvik Electronics Inc.\\"; // of a user; a key for each scanner lies below

class CRegistryKey {
public:
    CRegistryKey() = default;
    CRegistryKey(CRegistryKey&& other) noexcept : m_hKey(other.Detach()) {}
    CRegistryKey& operator=(CRegistryKey&& other) noexcept;
    ~CRegistryKey() { Close(); }

    // A failure keeps the key that was open before.
    int Create(HKEY parent, const std::string& name, DWORD* disposition = nullptr, DWORD access = KEY_ALL_ACCESS);
    int CreateUser(const std::string& name) { return Create(HKEY_CURRENT_USER, name); }
    int CreateMachine(const std::string& name) { return Create(HKEY_LOCAL_MACHINE, name); }
    int CreateClassesRoot(const std::string& name) { return Create(HKEY_CLASSES_ROOT, name); }
    int Open(HKEY parent, const std::string& name, DWORD access = KEY_READ);
    int Close();
    void Attach(HKEY key) { m_hKey = key; } // the key held so far is not closed
    HKEY Detach();
    HKEY Get() const { return m_hKey; }

    // Any type of value is accepted.
    int QueryDword(DWORD& value, const char* name) const;
    int QueryString(std::string& text, const char* name) const;
    int QueryBinary(void* buffer, const char* name, DWORD& size) const; // size: in the buffer's, out the value's
    int Query16(void* buffer, const char* name) const;                  // at most 16 bytes
    DWORD GetDword(const char* name, DWORD fallback) const;
    std::string GetString(const char* name, const std::string& fallback = {}) const;
    std::vector<std::string> GetSubKeyNames(size_t longest) const; // a longer name is passed over

    int SetDword(DWORD value, const char* name);
    int SetString(const std::string& text, const char* name);
    int SetBinary(const void* data, const char* name, DWORD size);
    int SetKeyValue(const std::string& subKey, const std::string& text, const char* name);
    static int SetValueAt(HKEY parent, const std::string& subKey, const std::string& text, const char* name);

    int DeleteValue(const char* name);
    int DeleteSubKey(const std::string& name);     // fails while it has subkeys
    int RecurseDeleteKey(const std::string& name); // with everything below it

private:
    int Replace(int result, HKEY key);
    int Set(const char* name, DWORD type, const void* data, DWORD size);

    HKEY m_hKey = nullptr;
};
