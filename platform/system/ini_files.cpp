// Ini files: sections, keys and their texts.
#include "platform/faults.h"
#include "platform/system/root.h"
#include "platform/windows.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <sstream>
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
    std::string path;            // on the host
    platform::FileStamp stamp{}; // zeros: there was none, or it could not be read yet
    std::vector<Section> sections{1};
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

std::vector<Section> Parse(const std::string& content) {
    std::vector<Section> sections(1);
    std::istringstream lines(content);
    for (std::string text; std::getline(lines, text);) {
        if (text.ends_with('\r')) text.pop_back();
        const std::string trimmed = Trimmed(text);
        const std::size_t end = trimmed.rfind(']');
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

// The file's present content. Without a folder the name means one of the Windows folder. A file that is there but
// cannot be read gives an error: whoever took it for an empty one would write over all that it holds. What was read of
// it before still serves those who only read.
IniFile& Current(LPCSTR name, DWORD& error) {
    IniFile& file = AllIniFiles().files[name];
    if (file.stamp == platform::FileStamp{} || !file.path.starts_with(platform::Root().native())) {
        const bool bare = std::strpbrk(name, "\\/:") == nullptr;
        file = {platform::HostPath(bare ? std::string("C:\\Windows\\") + name : name)};
    }
    const platform::FileStamp stamp = platform::StampOf(file.path);
    error = ERROR_SUCCESS;
    if (stamp != platform::FileStamp{} && stamp == file.stamp) return file;
    std::string content;
    error = platform::ReadWholeFile(file.path, content);
    if (error == ERROR_FILE_NOT_FOUND) error = ERROR_SUCCESS;
    if (!error) file = {file.path, stamp, Parse(content)};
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

// Before the empty lines that part the sections
std::vector<Line>::iterator EndOfText(Section& section) {
    auto end = section.lines.end();
    while (end != section.lines.begin() && Trimmed(std::prev(end)->text).empty()) --end;
    return end;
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
    section->lines.insert(EndOfText(*section), std::move(fresh));
}

bool HasLineEnd(LPCSTR text) { return text && std::strpbrk(text, "\r\n"); }

std::optional<std::string> ReadValue(LPCSTR section, LPCSTR key, LPCSTR file) {
    const std::lock_guard guard(AllIniFiles().lock);
    DWORD error = 0;
    Section* const found = FindSection(Current(file, error), Trimmed(section));
    if (error) SetLastError(error);
    if (!found) return std::nullopt;
    const auto line = FindKey(*found, Trimmed(key));
    return line == found->lines.end() ? std::nullopt : std::optional(line->value);
}

// The file gets its change in one step, or keeps what it has.
template <class Change> BOOL ChangeFile(LPCSTR name, Change change) {
    const platform::RunLock oneWriter;
    const std::lock_guard guard(AllIniFiles().lock);
    DWORD error = 0;
    IniFile& current = Current(name, error);
    IniFile changed = current;
    change(changed);
    if (!error) error = platform::TakeFault(platform::FileCall::Write);
    if (!error) error = platform::ReplaceFile(changed.path, Written(changed.sections));
    if (error) {
        SetLastError(error);
        return FALSE;
    }
    changed.stamp = platform::StampOf(changed.path);
    current = std::move(changed);
    return TRUE;
}

BOOL RefuseParameter() {
    SetLastError(ERROR_INVALID_PARAMETER);
    return FALSE;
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
    if (!section || !file || HasLineEnd(section) || HasLineEnd(key) || HasLineEnd(text)) return RefuseParameter();
    return ChangeFile(file, [&](IniFile& changed) {
        if (key) return Change(changed, Trimmed(section), Trimmed(key), text);
        std::erase_if(changed.sections, [&](const Section& each) {
            return &each != &changed.sections.front() && IsSame(each.name, Trimmed(section));
        });
    });
}

// The texts "key=value" of a section, each with its zero, and one more behind the last.
DWORD GetPrivateProfileSectionA(LPCSTR section, LPSTR text, DWORD size, LPCSTR file) {
    if (!section || !file || size < 2) {
        RefuseParameter();
        return 0;
    }
    std::string lines;
    {
        const std::lock_guard guard(AllIniFiles().lock);
        DWORD error = 0;
        const Section* const found = FindSection(Current(file, error), Trimmed(section));
        SetLastError(error);
        for (const Line& line : found ? found->lines : std::vector<Line>())
            if (!line.key.empty()) lines += Trimmed(line.text) + '\0';
    }
    const DWORD length = std::min<DWORD>(lines.size(), size - 2); // size - 2 tells that the text was cut
    std::copy_n(lines.begin(), length, text);
    text[length] = text[length + 1] = 0;
    return length;
}

// These keys take the place of all that the section has. Its comments stay.
BOOL WritePrivateProfileSectionA(LPCSTR section, LPCSTR lines, LPCSTR file) {
    if (!section || !lines || !file || HasLineEnd(section)) return RefuseParameter();
    std::vector<Line> fresh;
    for (; *lines; lines += std::strlen(lines) + 1) {
        if (HasLineEnd(lines)) return RefuseParameter();
        fresh.push_back(ParseLine(lines));
    }
    return ChangeFile(file, [&](IniFile& changed) {
        const std::string name = Trimmed(section);
        if (!FindSection(changed, name)) changed.sections.push_back({name, {}});
        Section& all = *FindSection(changed, name);
        std::erase_if(all.lines, [](const Line& line) { return !line.key.empty(); });
        all.lines.insert(EndOfText(all), fresh.begin(), fresh.end());
    });
}
