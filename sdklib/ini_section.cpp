#include "sdklib/ini_section.h"
#include "platform/windows.h"
#include <cstring>
#include <map>

namespace {
struct WithoutCase {
    bool operator()(const std::string& left, const std::string& right) const {
        return lstrcmpiA(left.c_str(), right.c_str()) < 0;
    }
};

// Its lines "key=value". False: the file is there, but cannot be read.
bool ReadSection(const std::string& section, const char* file, std::vector<std::string>& lines) {
    constexpr size_t EndMarks = 2;
    std::string text(4096, '\0');
    for (;;) {
        SetLastError(ERROR_SUCCESS);
        const size_t length = GetPrivateProfileSectionA(section.c_str(), text.data(), DWORD(text.size()), file);
        if (GetLastError() != ERROR_SUCCESS && GetLastError() != ERROR_FILE_NOT_FOUND) return false;
        if (length < text.size() - EndMarks) break;
        text.resize(text.size() * 4); // perhaps cut off
    }
    for (const char* line = text.c_str(); *line; line += lines.back().size() + 1) lines.emplace_back(line);
    return true;
}
std::string KeyOf(const std::string& line) {
    const std::string key = line.substr(0, line.find('='));
    return key.substr(0, key.find_last_not_of(" \t") + 1);
}
// Whoever reads it takes blanks and one pair of quotes from its ends.
std::string Quoted(const std::string& value) {
    const bool loses = !value.empty() && (std::strchr(" \t\"'", value.front()) || std::strchr(" \t", value.back()));
    return loses ? '"' + value + '"' : value;
}
} // namespace

bool WriteIniValues(const std::string& section, const IniValues& values, const char* file,
                    const std::function<bool(const std::string& key)>& isReplaced) {
    std::vector<std::string> lines;
    if (!ReadSection(section, file, lines)) return false;
    if (isReplaced) std::erase_if(lines, [&](const std::string& line) { return isReplaced(KeyOf(line)); });
    std::map<std::string, size_t, WithoutCase> places;
    for (size_t i = 0; i < lines.size(); ++i) places.emplace(KeyOf(lines[i]), i);
    for (const auto& [key, value] : values) {
        const auto [place, isNew] = places.emplace(key, lines.size());
        if (isNew) lines.emplace_back();
        lines[place->second].assign(key).append("=").append(Quoted(value));
    }
    std::string text;
    for (const std::string& line : lines) text += line + '\0';
    return WritePrivateProfileSectionA(section.c_str(), text.c_str(), file);
}
