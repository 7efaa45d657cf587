// Ini files: sections, keys and their texts.
#include "platform/faults.h"
#include "platform/system/root.h"
#include "platform/windows.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>
#include <strings.h>

namespace {

struct Line {
    std::string text; // as it stands in the file, without its end
    std::string key;  // empty: a comment or an empty line
    std::string value;
};

struct Section {
    std::string name; // empty: what stands before the first section
    std::vector<Line> lines;
};

struct IniFile {
    std::string path; // on the host
    platform::FileStamp stamp{};
    std::vector<Section> sections; // empty: never read
};

struct IniFiles {
    std::mutex lock;
    std::map<std::string, IniFile> files; // by name as asked
};

IniFiles& AllIniFiles() {
    static IniFiles& files = *new IniFiles;
    return files;
}

bool IsSame(const std::string& left, const std::string& right) { return strcasecmp(left.c_str(), right.c_str()) == 0; }

std::string Trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(" \t\r\n");
    if (first == text.npos) return {};
    return std::string(text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1));
}

std::string Unquoted(std::string text) {
    const bool quoted = text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.back() == text[0];
    return quoted ? text.substr(1, text.size() - 2) : text;
}

Line ParseLine(std::string text) {
    const std::size_t equals = text.find('=');
    if (equals == text.npos || Trimmed(text)[0] == ';') return {std::move(text), {}, {}};
    return {text, Trimmed(text.substr(0, equals)), Unquoted(Trimmed(text.substr(equals + 1)))};
}

std::vector<Section> Parse(const std::string& path) {
    std::vector<Section> sections(1);
    std::ifstream file(path, std::ios::binary);
    for (std::string text; std::getline(file, text);) {
        if (text.ends_with('\r')) text.pop_back();
        const std::string trimmed = Trimmed(text);
        const std::size_t end = trimmed.find(']');
        if (trimmed.starts_with('[') && end != trimmed.npos)
            sections.push_back({Trimmed(trimmed.substr(1, end - 1)), {}});
        else
            sections.back().lines.push_back(ParseLine(std::move(text)));
    }
    return sections;
}

std::string Written(const std::vector<Section>& sections) {
    std::string text;
    for (const Section& section : sections) {
        if (&section != &sections.front()) text += "[" + section.name + "]\r\n";
        for (const Line& line : section.lines) text += line.text + "\r\n";
    }
    return text;
}

// The file's present content. Without a folder the name means one of the Windows folder.
IniFile& Current(LPCSTR name) {
    IniFile& file = AllIniFiles().files[name];
    if (file.path.empty() || !file.path.starts_with(platform::Root().native())) {
        const bool bare = std::strpbrk(name, "\\/:") == nullptr;
        file = {platform::HostPath(bare ? std::string("C:\\Windows\\") + name : name)};
    }
    const platform::FileStamp stamp = platform::StampOf(file.path);
    if (file.sections.empty() || stamp != file.stamp) file = {file.path, stamp, Parse(file.path)};
    return file;
}

Section* FindSection(IniFile& file, const std::string& name) {
    const auto found = std::find_if(file.sections.begin() + 1, file.sections.end(),
                                    [&](const Section& section) { return IsSame(section.name, name); });
    return found == file.sections.end() ? nullptr : &*found;
}

std::vector<Line>::iterator FindKey(Section& section, const std::string& key) {
    return std::find_if(section.lines.begin(), section.lines.end(),
                        [&](const Line& line) { return !line.key.empty() && IsSame(line.key, key); });
}

void Change(IniFile& file, const std::string& sectionName, const std::string& key, LPCSTR text) {
    Section* section = FindSection(file, sectionName);
    if (!section) {
        if (!text) return;
        section = &file.sections.emplace_back(Section{sectionName, {}});
    }
    const auto line = FindKey(*section, key);
    if (!text) {
        if (line != section->lines.end()) section->lines.erase(line);
        return;
    }
    Line fresh = ParseLine(key + "=" + text);
    if (line != section->lines.end()) {
        *line = std::move(fresh);
        return;
    }
    auto end = section->lines.end(); // before the empty lines that part the sections
    while (end != section->lines.begin() && Trimmed(std::prev(end)->text).empty()) --end;
    section->lines.insert(end, std::move(fresh));
}

bool HasLineEnd(LPCSTR text) { return text && std::strpbrk(text, "\r\n"); }

std::optional<std::string> ReadValue(LPCSTR section, LPCSTR key, LPCSTR file) {
    const std::lock_guard guard(AllIniFiles().lock);
    Section* const found = FindSection(Current(file), Trimmed(section));
    if (!found) return std::nullopt;
    const auto line = FindKey(*found, Trimmed(key));
    return line == found->lines.end() ? std::nullopt : std::optional(line->value);
}

} // namespace

DWORD GetPrivateProfileStringA(LPCSTR section, LPCSTR key, LPCSTR fallback, LPSTR text, DWORD size, LPCSTR file) {
    if (!section || !key || !file || size == 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        if (size) *text = 0;
        return 0;
    }
    const std::string value = ReadValue(section, key, file).value_or(fallback ? fallback : "");
    const DWORD length = std::min<DWORD>(value.size(), size - 1); // size - 1 tells that the text was cut
    std::copy_n(value.begin(), length, text);
    text[length] = 0;
    return length;
}

UINT GetPrivateProfileIntA(LPCSTR section, LPCSTR key, INT fallback, LPCSTR file) {
    const auto value = ReadValue(section, key, file);
    return value ? static_cast<UINT>(std::strtoll(value->c_str(), nullptr, 10)) : static_cast<UINT>(fallback);
}

// A null text removes the key, a null key the section.
BOOL WritePrivateProfileStringA(LPCSTR section, LPCSTR key, LPCSTR text, LPCSTR file) {
    if (!section || !file || HasLineEnd(section) || HasLineEnd(key) || HasLineEnd(text)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    const platform::RunLock oneWriter;
    const std::lock_guard guard(AllIniFiles().lock);
    IniFile& current = Current(file);
    IniFile changed = current;
    if (key)
        Change(changed, Trimmed(section), Trimmed(key), text);
    else
        std::erase_if(changed.sections, [&](const Section& each) {
            return &each != &changed.sections.front() && IsSame(each.name, Trimmed(section));
        });
    const DWORD fault = platform::TakeFault(platform::FileCall::Write);
    if (const DWORD error = fault ? fault : platform::ReplaceFile(changed.path, Written(changed.sections))) {
        SetLastError(error);
        return FALSE;
    }
    changed.stamp = platform::StampOf(changed.path);
    current = std::move(changed);
    return TRUE;
}
