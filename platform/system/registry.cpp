// The registry: a tree in memory, kept in one file that processes share.
#include "platform/faults.h"
#include "platform/system/root.h"
#include "platform/windows.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iomanip>
#include <map>
#include <memory>
#include <mutex>
#include <sstream>
#include <strings.h>
#include <utility>

namespace {

struct WithoutCase {
    bool operator()(const std::string& left, const std::string& right) const {
        return strcasecmp(left.c_str(), right.c_str()) < 0;
    }
};

struct Value {
    DWORD type;
    std::string data;
};

struct Key {
    std::map<std::string, Value, WithoutCase> values;
    std::map<std::string, std::unique_ptr<Key>, WithoutCase> keys;
};

using Path = std::vector<std::string>;

constexpr std::array Hives{"HKEY_CLASSES_ROOT", "HKEY_CURRENT_USER", "HKEY_LOCAL_MACHINE"};
constexpr std::uintptr_t FirstHive = 0x80000000;

struct Registry {
    std::mutex lock;
    Key top;
    std::map<std::uintptr_t, Path> open;
    std::uintptr_t nextHandle = 4;
    std::string file;
    platform::FileStamp stamp{};
    std::size_t room = 0; // the file may grow so far before it is written anew
    platform::PlannedFault faults[3];
};

Registry& TheRegistry() {
    static Registry& registry = *new Registry;
    return registry;
}

// Character by character: the second byte of a two-byte one may look like a backslash.
Path Split(const std::string& text) {
    Path names(1);
    for (LPCSTR at = text.c_str(), next; *at; at = next) {
        next = CharNextA(at);
        if (*at == '\\')
            names.emplace_back();
        else
            names.back().append(at, next);
    }
    std::erase(names, "");
    return names;
}

Key* Walk(Key& from, const Path& path) {
    Key* key = &from;
    for (const std::string& name : path) {
        const auto next = key->keys.find(name);
        if (next == key->keys.end()) return nullptr;
        key = next->second.get();
    }
    return key;
}

// Answers the key and whether it is new.
std::pair<Key*, bool> Make(Key& from, const Path& path) {
    std::pair<Key*, bool> result{&from, false};
    for (const std::string& name : path) {
        auto& next = result.first->keys[name];
        result.second = !next;
        if (!next) next = std::make_unique<Key>();
        result.first = next.get();
    }
    return result;
}

void SetText(Key& top, const char* key, const char* name, const char* text) {
    Make(top, Split(key)).first->values[name] = {REG_SZ, std::string(text, std::strlen(text) + 1)};
}

// What an installed system has
void AddStartValues(Key& top) {
    constexpr char Version[] = "HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion";
    SetText(top, Version, "ProgramFilesDir", "C:\\Program Files");
    SetText(top, Version, "CommonFilesDir", "C:\\Program Files\\Common Files");
}

// ---- The file: a line "[path]" for each key, below it a line "type name data" for each value, in hexadecimal ----
constexpr char Deleted[] = "deleted"; // instead of a value: the key is gone

std::string ToHex(const std::string& data) {
    std::ostringstream text;
    text << '-' << std::hex << std::setfill('0'); // never empty
    for (const unsigned char byte : data) text << std::setw(2) << int{byte};
    return text.str();
}

std::string FromHex(const std::string& text) {
    std::string data;
    for (std::size_t i = 1; i + 1 < text.size(); i += 2)
        data += static_cast<char>(std::strtoul(text.substr(i, 2).c_str(), nullptr, 16));
    return data;
}

std::string LineOf(const std::string& name, const Value& value) {
    return std::to_string(value.type) + " " + ToHex(name) + " " + ToHex(value.data) + "\n";
}

void Write(const Key& key, const std::string& path, std::string& text) {
    if (!path.empty()) text += "[" + path + "]\n";
    for (const auto& [name, value] : key.values) text += LineOf(name, value);
    const std::string parent = path.empty() ? path : path + "\\";
    for (const auto& [name, child] : key.keys) Write(*child, parent + name, text);
}

// A file that is there but cannot be read gives an error and changes nothing, and so does a lack of memory: a part of
// the tree would be written over the whole.
LONG Load(Registry& registry, const std::string& file) {
    const platform::FileStamp stamp = platform::StampOf(file);
    std::string content;
    const LONG error = platform::ReadWholeFile(file, content);
    if (error && error != ERROR_FILE_NOT_FOUND) return error;
    Key top;
    for (const char* hive : Hives) Make(top, {hive});
    if (content.empty()) AddStartValues(top);
    if (!content.ends_with('\n')) registry.room = 0; // a program ended in the middle of a line: nothing goes behind it
    std::istringstream lines(content.substr(0, content.rfind('\n') + 1));
    Key* key = &top;
    Path path;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with('[') && line.ends_with(']')) {
            path = Split(line.substr(1, line.size() - 2));
            key = Make(top, path).first;
            continue;
        }
        if (line == Deleted && path.size() > 1) {
            key = Walk(top, {path.begin(), path.end() - 1});
            key->keys.erase(path.back());
            path.clear();
            continue;
        }
        std::istringstream parts(line);
        DWORD type = 0;
        std::string name, data;
        if (parts >> type >> name >> data) key->values[FromHex(name)] = {type, FromHex(data)};
    }
    registry.file = file;
    registry.stamp = stamp;
    registry.top = std::move(top);
    return ERROR_SUCCESS;
}

bool IsHive(std::uintptr_t handle) { return handle >= FirstHive && handle < FirstHive + Hives.size(); }

// Reads use the tree in memory; only a change looks whether another process has written the file.
class Access {
public:
    Registry& registry = TheRegistry();

    explicit Access(bool change = false) {
        if (change) m_OneWriter.emplace();
        m_Guard = std::unique_lock(registry.lock);
        const std::string file = platform::Root() / "registry.txt";
        if (registry.file != file || (change && platform::StampOf(file) != registry.stamp))
            m_Unread = Load(registry, file);
    }
    LONG WhyNotFound() const { return m_Unread ? m_Unread : ERROR_INVALID_HANDLE; }

    const Path* PathOf(HKEY handle) {
        const auto number = reinterpret_cast<std::uintptr_t>(handle);
        if (IsHive(number)) {
            m_Hive = {Hives[number - FirstHive]};
            return &m_Hive;
        }
        const auto found = registry.open.find(number);
        return found == registry.open.end() ? nullptr : &found->second;
    }

    // Null: no such handle, or its key was deleted, or the registry cannot be read.
    Key* Find(HKEY handle, LPCSTR path = nullptr) {
        const Path* const start = m_Unread ? nullptr : PathOf(handle);
        Key* const key = start ? Walk(registry.top, *start) : nullptr;
        return key && path ? Walk(*key, Split(path)) : key;
    }

    HKEY Open(HKEY parent, LPCSTR path) {
        Path full = *PathOf(parent);
        for (std::string& name : Split(path ? path : "")) full.push_back(std::move(name));
        registry.nextHandle += 4;
        registry.open[registry.nextHandle] = std::move(full);
        return reinterpret_cast<HKEY>(registry.nextHandle);
    }

    LONG Save() {
        std::string text;
        Write(registry.top, {}, text);
        registry.room = text.size() + 65536;
        return Keep(platform::ReplaceFile(registry.file, text));
    }

    // A new key or value, or the end of a key, stands at the end of the file, which costs far less than a new file. The
    // last one counts.
    LONG Add(HKEY handle, const Path& below, const std::string& line = {}) {
        std::string text;
        for (const Path& part : {*PathOf(handle), below})
            for (const std::string& name : part) text += (text.empty() ? "[" : "\\") + name;
        text += "]\n" + line;
        std::error_code missing;
        const auto size = std::filesystem::file_size(registry.file, missing);
        if (missing || size + text.size() > registry.room) return Save();
        return Keep(platform::AppendToFile(registry.file, text));
    }

private:
    LONG Keep(LONG error) {
        if (!error)
            registry.stamp = platform::StampOf(registry.file);
        else if (Load(registry, std::string(registry.file))) // what could not be kept did not happen
            registry.file.clear();                           // read it before anything else
        return error;
    }

    std::optional<platform::RunLock> m_OneWriter;
    std::unique_lock<std::mutex> m_Guard;
    Path m_Hive;
    LONG m_Unread = ERROR_SUCCESS;
};

LONG CopyData(const std::string& data, BYTE* to, DWORD* size) {
    const DWORD room = size ? *size : 0;
    if (size) *size = data.size();
    if (!to) return ERROR_SUCCESS;
    if (room < data.size()) return ERROR_MORE_DATA;
    std::copy(data.begin(), data.end(), to);
    return ERROR_SUCCESS;
}

} // namespace

namespace platform {

static PlannedFault& FaultOf(RegistryCall call) { return TheRegistry().faults[static_cast<int>(call)]; }
void FailNextRegistryCall(RegistryCall call, LONG error) { FaultOf(call).Once(error); }
void FailRegistryCalls(RegistryCall call, LONG error, int after) { FaultOf(call).Lasting(error, after); }
LONG TakeFault(RegistryCall call) { return FaultOf(call).Take(); }

} // namespace platform

LONG RegCreateKeyExA(HKEY parent, LPCSTR path, DWORD, LPSTR, DWORD, REGSAM, void*, HKEY* key, DWORD* disposition) {
    if (const LONG fault = platform::TakeFault(platform::RegistryCall::Create)) return fault;
    const bool existed = RegOpenKeyExA(parent, path, 0, KEY_READ, key) == ERROR_SUCCESS;
    if (disposition) *disposition = existed ? REG_OPENED_EXISTING_KEY : REG_CREATED_NEW_KEY;
    if (existed) return ERROR_SUCCESS;
    const std::string names = path ? path : "";
    if (std::any_of(names.begin(), names.end(), [](unsigned char c) { return c < ' '; }))
        return ERROR_INVALID_PARAMETER;
    Access access(true);
    Key* const start = access.Find(parent);
    if (!start) return access.WhyNotFound();
    const bool isNew = Make(*start, Split(names)).second;
    if (disposition) *disposition = isNew ? REG_CREATED_NEW_KEY : REG_OPENED_EXISTING_KEY;
    if (const LONG error = isNew ? access.Add(parent, Split(names)) : ERROR_SUCCESS) return error;
    *key = access.Open(parent, path);
    return ERROR_SUCCESS;
}

LONG RegOpenKeyExA(HKEY parent, LPCSTR path, DWORD, REGSAM, HKEY* key) {
    Access access;
    if (!access.Find(parent)) return access.WhyNotFound();
    if (!access.Find(parent, path)) return ERROR_FILE_NOT_FOUND;
    *key = access.Open(parent, path);
    return ERROR_SUCCESS;
}

// Destructors call it, so it must do without new memory.
LONG RegCloseKey(HKEY key) {
    Registry& registry = TheRegistry();
    const std::lock_guard guard(registry.lock);
    const auto number = reinterpret_cast<std::uintptr_t>(key);
    return IsHive(number) || registry.open.erase(number) ? ERROR_SUCCESS : ERROR_INVALID_HANDLE;
}

LONG RegQueryValueExA(HKEY handle, LPCSTR name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    Access access;
    const Key* const key = access.Find(handle);
    if (!key) return access.WhyNotFound();
    const auto value = key->values.find(name ? name : "");
    if (value == key->values.end()) return ERROR_FILE_NOT_FOUND;
    if (type) *type = value->second.type;
    return CopyData(value->second.data, data, size);
}

LONG RegSetValueExA(HKEY handle, LPCSTR name, DWORD, DWORD type, const BYTE* data, DWORD size) {
    if (const LONG fault = platform::TakeFault(platform::RegistryCall::Write)) return fault;
    Access access(true);
    Key* const key = access.Find(handle);
    if (!key) return access.WhyNotFound();
    Value& value = key->values[name ? name : ""];
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    if (value.type == type && value.data == bytes) return ERROR_SUCCESS;
    value = {type, bytes};
    return access.Add(handle, {}, LineOf(name ? name : "", value));
}

LONG RegDeleteValueA(HKEY handle, LPCSTR name) {
    if (const LONG fault = platform::TakeFault(platform::RegistryCall::Delete)) return fault;
    Access access(true);
    Key* const key = access.Find(handle);
    if (!key) return access.WhyNotFound();
    return key->values.erase(name ? name : "") ? access.Save() : ERROR_FILE_NOT_FOUND;
}

LONG RegDeleteKeyA(HKEY parent, LPCSTR path) {
    if (const LONG fault = platform::TakeFault(platform::RegistryCall::Delete)) return fault;
    Access access(true);
    Path names = Split(path ? path : "");
    Key* const start = access.Find(parent);
    if (!start || names.empty()) return start ? ERROR_INVALID_PARAMETER : access.WhyNotFound();
    const std::string last = names.back();
    names.pop_back();
    Key* const owner = Walk(*start, names);
    const auto key = owner ? owner->keys.find(last) : start->keys.end();
    if (!owner || key == owner->keys.end()) return ERROR_FILE_NOT_FOUND;
    if (!key->second->keys.empty()) return ERROR_ACCESS_DENIED;
    owner->keys.erase(key);
    return access.Add(parent, Split(path), std::string(Deleted) + "\n");
}

LONG RegQueryInfoKeyA(HKEY handle, LPSTR, DWORD*, DWORD*, DWORD* subkeys, DWORD* longestSubkey, DWORD*, DWORD* values,
                      DWORD* longestName, DWORD* longestValue, DWORD*, FILETIME*) {
    Access access;
    const Key* const key = access.Find(handle);
    if (!key) return access.WhyNotFound();
    std::size_t subkey = 0, name = 0, value = 0;
    for (const auto& each : key->keys) subkey = std::max(subkey, each.first.size());
    for (const auto& each : key->values) {
        name = std::max(name, each.first.size());
        value = std::max(value, each.second.data.size());
    }
    if (subkeys) *subkeys = key->keys.size();
    if (longestSubkey) *longestSubkey = subkey;
    if (values) *values = key->values.size();
    if (longestName) *longestName = name;
    if (longestValue) *longestValue = value;
    return ERROR_SUCCESS;
}

LONG RegEnumKeyExA(HKEY handle, DWORD index, LPSTR name, DWORD* size, DWORD*, LPSTR, DWORD*, FILETIME*) {
    Access access;
    const Key* const key = access.Find(handle);
    if (!key) return access.WhyNotFound();
    if (index >= key->keys.size()) return ERROR_NO_MORE_ITEMS;
    const std::string& found = std::next(key->keys.begin(), index)->first;
    if (found.size() >= *size) return ERROR_MORE_DATA;
    std::memcpy(name, found.c_str(), found.size() + 1);
    *size = found.size();
    return ERROR_SUCCESS;
}
