#include "sdklib/tags/settings_file.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/tags/tag_base.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>
#include <cctype>
#include <cstring>
#include <strings.h>

static int ThrowIfFailed(int result) {
    if (result < 0) ThrowError(result);
    return result;
}

bool IsLengthKey(const char* key) {
    const char* const point = std::strchr(key, '.');
    return point && strcasecmp(point, LengthSuffix) == 0;
}

std::string TagOfKey(const std::string& key) { return key.substr(0, key.find_first_of("(.")); }

void SaveToProfile(SDKTagBaseC& tag, const WriteProfileProc& write, const char* section, const char* file) {
    tag.ForEachVersion([&] {
        const auto put = [&](const std::string& key, const std::string& value) {
            ThrowIfFailed(write(section, key.c_str(), value.c_str(), file));
        };
        const std::string key = tag.GetVersionKey();
        const std::string value = tag.StoredText(); // an empty one looks like a missing key
        const int length = tag.GetType() == TagType::Ascii ? !value.empty() : tag.GetLength();
        if (length != 1) put(key + LengthSuffix, ToText(length));
        put(key, value);
    });
}

// Never more than there are values: the length may be that of an earlier list.
static int LengthOf(const std::string& values, const std::string& toldLength) {
    if (values.empty()) return 0;
    const int told = ReadNumber(toldLength), count = static_cast<int>(std::ranges::count(values, ' ')) + 1;
    return std::min({count, told > 0 ? told : count, int{SDKTagBaseC::MaxLength}});
}

void RestoreFromProfile(SDKTagBaseC& tag, const ReadProfileProc& read, const char* section, const char* file) {
    constexpr size_t LongestValue = size_t{SDKTagBaseC::MaxLength} * 32; // a full list of numbers
    std::string buffer(64, '\0');
    const auto get = [&](const std::string& key) {
        for (;;) {
            buffer.front() = '\0';
            const int count =
                ThrowIfFailed(read(section, key.c_str(), "", buffer.data(), static_cast<int>(buffer.size()), file));
            buffer.back() = '\0';
            if (count < static_cast<int>(buffer.size()) - 1) return std::string(buffer.c_str());
            if (buffer.size() > LongestValue) ThrowError(PixError::Parameter); // its count means nothing
            buffer.resize(buffer.size() * 2);                                  // perhaps cut off
        }
    };
    tag.ForEachVersion([&] {
        const std::string key = tag.GetVersionKey();
        const std::string length = get(key + LengthSuffix), value = get(key);
        const bool mayBeEmpty = tag.GetType() == TagType::Ascii || tag.IsList();
        if (value.empty() && !(mayBeEmpty && length == "0")) return;
        if (tag.IsList()) tag.SetLength(LengthOf(value, length));
        tag.StoreText(value);
    });
}
