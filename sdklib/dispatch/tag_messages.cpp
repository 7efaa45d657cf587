// What the host asks of single settings, and what a scan tells them
#include "sdklib/dispatch/tag_messages.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/ini_section.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/settings_file.h"
#include "sdklib/tags/tag_base.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

namespace {
using namespace TagId;

// A value for the first front window also goes to the first back window of a setting that has one.
template <class Set> void SetWithBackWindow(SDKDriverBaseC& driver, SDKTagBaseC& tag, Set set) {
    set();
    SDKTagBaseC* const window = driver.m_pWindowTag;
    if (!window || !tag.IsWindowDependent() || window->GetLong(0) != 1) return;
    if (window->GetChoice().GetLong(Choice::First) > -1) return;
    const Selected backWindow(*window, -1);
    set();
}

// For its default in one type. Where any value goes, a foreign type has a neutral one.
Choice ChoiceOf(SDKTagBaseC& tag, bool ofText) {
    Choice choice = tag.GetChoice();
    if (choice.ofText == ofText) return choice;
    if (choice.kind != ChoiceKind::Any) ThrowError(PixError::Parameter);
    SDKDebugPrint(GeneralLog, "bad; called SDKChoiceAnyC::%s", ofText ? "GetAsciiDefault" : "GetLongDefault");
    return AnyText("bad");
}
// The default as the user reads it
std::string DefaultText(SDKTagBaseC& tag, int (*compare)(const char*, const char*)) {
    const Choice choice = ChoiceOf(tag, true);
    for (int entry = 0; choice.kind == ChoiceKind::List && entry < choice.GetCount(); ++entry)
        if (compare(choice.GetAscii(entry).c_str(), choice.defaultText.c_str()) == 0) return tag.GetChoiceAscii(entry);
    return choice.defaultText;
}

using TagOperation = void (SDKTagBaseC::*)();
// Before the driver's start, "all" are those that serve the choice of a scanner.
void ForAll(SDKDriverBaseC& driver, TagOperation operation) {
    for (const TagRegistryEntry& entry : driver.m_Tags)
        if (entry.tag->IsInitialized()) (entry.tag->*operation)();
}
void ForOneOrAll(SDKDriverBaseC& driver, int id, const char* name, TagOperation operation) {
    SDKDebugPrint(MessageLog, "%s (wTagID=0x%x)\n", name, id);
    if (id == 0) {
        SDKDebugPrint(MessageLog, "%s (ALL)\n", name);
        return ForAll(driver, operation);
    }
    SDKTagBaseC& tag = driver.FindTag(id);
    static constexpr int SetTooOften[] = {XPosition, YPosition, Window, SubWindow};
    if (std::ranges::count(SetTooOften, id) == 0) SDKDebugPrint(MessageLog, "%s (   %s)\n", name, tag.GetName());
    (tag.*operation)();
}
} // namespace

// ---- Values ----

// Id 0 numbers the settings that hosts can reach.
static int GetTagIdAt(SDKDriverBaseC& driver, int index) {
    if (index < driver.m_nIsisTags)
        for (const TagRegistryEntry& entry : driver.m_Tags)
            if (entry.id != 0 && index-- == 0) return entry.id;
    ThrowError(PixError::Parameter);
}
int SDKDriverBaseC::TagGetLong(int id, int index) {
    SDKDebugPrint(MessageLog, "TagGetLong(wTagID=%d, wIndex=%d)\n", id, index);
    if (id == 0) return GetTagIdAt(*this, index);
    SDKTagBaseC& tag = FindTag(id);
    const int value = tag.GetLong(index);
    SDKDebugPrint(MessageLog, "TagGetLong(   %s Return=%d (0x%08x)\n", tag.GetName(), value, value);
    return value;
}
int SDKDriverBaseC::TagGetLongNE(int id, int index, int whenMissing) {
    SDKTagBaseC* const tag = FindTagNE(id);
    if (!tag) {
        SDKDebugPrint(MessageLog, "TagGetLongNE(Can't find tag wTagID=0x%0x)\n", id);
        return whenMissing;
    }
    const int value = tag->GetLong(index);
    SDKDebugPrint(MessageLog, "TagGetLongNE(%s wTagID=0x%0x, wIndex=%d, Return=%d (0x%08x))\n", tag->GetName(), id,
                  index, value, value);
    return value;
}
void SDKDriverBaseC::TagSetLong(int id, int index, intptr_t value) {
    SDKTagBaseC* const tag = FindTagNE(id);
    if (!tag) return SDKDebugPrint(MessageLog, "TagSetLong(Can't find tag wTagID=0x%0x)\n", id);
    SDKDebugPrint(MessageLog, "TagSetLong(%s wTagID=0x%0x, wIndex=%d, lValue=%d (0x%zx))\n", tag->GetName(), id, index,
                  static_cast<int>(value), value);
    SetWithBackWindow(*this, *tag, [&] { tag->SetLongOrAddress(index, value); });
}

Rational TagGetRational(SDKDriverBaseC& driver, int id, int index) {
    SDKDebugPrint(MessageLog, "TagGetRational(wTagID=0x%0x, wIndex=%d)\n", id, index);
    SDKTagBaseC& tag = driver.FindTag(id);
    const Rational value = tag.GetRational(index);
    SDKDebugPrint(MessageLog, "TagGetRational(   %s Return=%d/%d)\n", tag.GetName(), value.num, value.den);
    return value;
}
void TagSetRational(SDKDriverBaseC& driver, int id, int index, const Rational& value) {
    SDKTagBaseC* const tag = driver.FindTagNE(id);
    if (!tag) return SDKDebugPrint(MessageLog, "TagSetRational(Can't find tag wTagID=0x%0x)\n", id);
    SDKDebugPrint(MessageLog, "TagSetRational(wTagID=0x%0x, wIndex=%d, Value=%d/%d)\n", id, index, value.num,
                  value.den);
    SetWithBackWindow(driver, *tag, [&] { tag->SetRational(index, value); });
}

std::string TagGetAscii(SDKDriverBaseC& driver, int id, int length) {
    SDKDebugPrint(MessageLog, "TagGetAscii(wTagID=0x%0x, wLength=%d)\n", id, length);
    SDKTagBaseC& tag = driver.FindTag(id);
    const std::string text = tag.GetValueAscii(0);
    SDKDebugPrint(MessageLog, "TagGetAscii(   %s Return=\"%s\")\n", tag.GetName(), text.c_str());
    return text;
}
void SDKDriverBaseC::TagSetAscii(int id, const std::string& text) {
    SDKTagBaseC* const tag = FindTagNE(id);
    if (!tag) return SDKDebugPrint(MessageLog, "TagSetAscii(Can't find tag wTagID=0x%0x)\n", id);
    SDKDebugPrint(MessageLog, "TagSetAscii(%s wTagID=0x%0x, lpszValue=\"%s\")\n", tag->GetName(), id, text.c_str());
    SetWithBackWindow(*this, *tag, [&] { tag->SetValueAscii(text); });
}

int TagGetLength(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "TagGetLength (wTagID=0x%x)\n", id);
    if (id == 0) return driver.m_nIsisTags;
    SDKTagBaseC& tag = driver.FindTag(id);
    const int length =
        tag.GetType() == TagType::Ascii ? static_cast<int>(tag.GetValueAscii(0).size()) + 1 : tag.GetLength();
    SDKDebugPrint(MessageLog, "TagGetLength (   %s Return=%d)\n", tag.GetName(), length);
    return length;
}
void TagSetLength(SDKDriverBaseC& driver, int id, int length) {
    SDKTagBaseC* const tag = driver.FindTagNE(id);
    if (!tag) return SDKDebugPrint(MessageLog, "TagSetLength (Can't find tag wTagID=0x%x)\n", id);
    SDKDebugPrint(MessageLog, "TagSetLength (%s wTagID=0x%x leng=%d)\n", tag->GetName(), id, length);
    if (length != 1 && tag->GetType() != TagType::Ascii && !tag->IsList()) ThrowError(PixError::Parameter);
    tag->SetLength(length);
}
int TagGetTwainInfo(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "TagGetTwainInfo(wTagID=0x%0x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const int info = tag.GetTwainInfo();
    SDKDebugPrint(MessageLog, "TagGetTwainInfo(   %s Return=%d (0x%08x)\n", tag.GetName(), info, info);
    return info;
}
int GetType(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "GetType (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    SDKDebugPrint(MessageLog, "GetType (   %s Return Type=%d)\n", tag.GetName(), tag.GetType());
    return tag.GetType();
}

// ---- Defaults ----

void SDKDriverBaseC::TagSetDefault(int id) {
    if (id == 0) {
        SDKDebugPrint(MessageLog, "TagSetDefault (wTagID=0)\n");
        return ForAll(*this, &SDKTagBaseC::SetDefault);
    }
    SDKTagBaseC* const tag = FindTagNE(id);
    if (!tag) return SDKDebugPrint(MessageLog, "TagSetDefault (Can't find tag wTagID=0x%x)\n", id);
    tag->SetDefault();
    SDKDebugPrint(MessageLog, "TagSetDefault (%s wTagID=0x%x)\n", tag->GetName(), id);
}
int TagGetLongDefault(SDKDriverBaseC& driver, int id, int) {
    SDKDebugPrint(MessageLog, "TagGetLongDefault (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const int value = ChoiceOf(tag, false).defaultValue.IntegerPart();
    SDKDebugPrint(MessageLog, "TagGetLongDefault (   %s Return=%d (0x%x))\n", tag.GetName(), value, value);
    return value;
}
Rational TagGetRationalDefault(SDKDriverBaseC& driver, int id, int) {
    SDKDebugPrint(MessageLog, "TagGetRationalDefault (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const Rational value = ChoiceOf(tag, false).defaultValue;
    SDKDebugPrint(MessageLog, "TagGetRationalDefault (   %s Return=%d/%d)\n", tag.GetName(), value.num, value.den);
    return value;
}
std::string TagGetAsciiDefault(SDKDriverBaseC& driver, int id, int) {
    SDKDebugPrint(MessageLog, "TagGetAsciiDefault (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const std::string text = DefaultText(tag, lstrcmpA);
    SDKDebugPrint(MessageLog, "TagGetAsciiDefault (   %s Return=\"%s\")\n", tag.GetName(), text.c_str());
    return text;
}
int TagGetLengthDefault(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "TagGetLengthDefault (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const int length = tag.GetType() == TagType::Ascii ? static_cast<int>(DefaultText(tag, lstrcmpiA).size()) + 1
                                                       : tag.GetDefaultLength();
    SDKDebugPrint(MessageLog, "TagGetLengthDefault (   %s Return=%d)\n", tag.GetName(), length);
    return length;
}

// ---- Choices ----

int GetChoiceCount(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "GetChoiceCount (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    SDKDebugPrint(MessageLog, "GetChoiceCount (found tag)");
    const int count = tag.GetChoice().GetCount();
    SDKDebugPrint(MessageLog, "got count");
    SDKDebugPrint(MessageLog, "GetChoiceCount (   %s Return=%d)\n", tag.GetName(), count);
    return count;
}
int GetChoiceFlags(SDKDriverBaseC& driver, int id) {
    SDKDebugPrint(MessageLog, "GetChoiceFlags (wTagID=0x%x)\n", id);
    SDKTagBaseC& tag = driver.FindTag(id);
    const int flags = static_cast<int>(tag.GetChoice().GetFlags());
    SDKDebugPrint(MessageLog, "GetChoiceFlags (   %s Return Flags=0x%08x)\n", tag.GetName(), flags);
    return flags;
}
int GetChoiceLong(SDKDriverBaseC& driver, int id, int entry) {
    SDKDebugPrint(MessageLog, "GetChoiceLong (wTagID=0x%x) wIndex=%d)\n", id, entry);
    SDKTagBaseC& tag = driver.FindTag(id);
    const int value = tag.GetChoice().GetLong(entry);
    SDKDebugPrint(MessageLog, "GetChoiceLong (   %s Return=%d (0x%x))\n", tag.GetName(), value, value);
    return value;
}
Rational GetChoiceRational(SDKDriverBaseC& driver, int id, int entry) {
    SDKDebugPrint(MessageLog, "GetChoiceRational (wTagID=0x%x wIndex=%d)\n", id, entry);
    SDKTagBaseC& tag = driver.FindTag(id);
    const Rational value = tag.GetChoice().GetRational(entry);
    SDKDebugPrint(MessageLog, "GetChoiceRational (   %s Return=%d/%d)\n", tag.GetName(), value.num, value.den);
    return value;
}
std::string GetChoiceAscii(SDKDriverBaseC& driver, int id, int entry) {
    SDKDebugPrint(MessageLog, "GetChoiceAscii (wTagID=0x%x wIndex=%d)\n", id, entry);
    SDKTagBaseC& tag = driver.FindTag(id);
    const std::string text = tag.GetChoiceAscii(entry);
    SDKDebugPrint(MessageLog, "GetChoiceAscii (   %s Return=\"%s\")\n", tag.GetName(), text.c_str());
    return text;
}
int GetChoiceAsciiLen(SDKDriverBaseC& driver, int id, int entry) {
    SDKDebugPrint(MessageLog, "GetChoiceAsciiLen (wTagID=0x%x) wIndex=%d)\n", id, entry);
    const int length = static_cast<int>(GetChoiceAscii(driver, id, entry).size()) + 1;
    SDKDebugPrint(MessageLog, "GetChoiceAsciiLen (   %s Return Length=%d)\n", driver.FindTag(id).GetName(), length);
    return length;
}

// ---- What else changes with a setting ----

static std::span<const int> AffectedBy(int id) {
    static constexpr int ByBits[] = {Compression, PhotoMetric}, ByCompression[] = {PhotoMetric};
    static constexpr int BySamples[] = {BitsPerSample, Compression, PhotoMetric};
    switch (id) {
    case BitsPerSample: return ByBits;
    case Compression: return ByCompression;
    case SamplesPerPixel: return BySamples;
    default: return {};
    }
}
int TagGetAffectCount(SDKDriverBaseC&, int id) {
    SDKDebugPrint(MessageLog, "TagGetAffectCount (wTagID=0x%x)\n", id);
    return static_cast<int>(AffectedBy(id).size());
}
// Hosts may ask beyond the count and get the first one again.
int TagGetAffect(SDKDriverBaseC&, int id, int index) {
    SDKDebugPrint(MessageLog, "TagGetAffect (wTagID=0x%x  wIndex=%d)\n", id, index);
    const std::span<const int> affected = AffectedBy(id);
    if (affected.empty()) return 0;
    return affected[index < static_cast<int>(affected.size()) ? index : 0];
}

// ---- Pushed copies, settings files ----

void SDKDriverBaseC::TagSaveValue(int id) { ForOneOrAll(*this, id, "TagSaveValue", &SDKTagBaseC::SaveValue); }
void SDKDriverBaseC::TagRestoreValue(int id) { ForOneOrAll(*this, id, "TagRestoreValue", &SDKTagBaseC::RestoreValue); }
void SDKDriverBaseC::TagFlushValue(int id) { ForOneOrAll(*this, id, "TagFlushValue", &SDKTagBaseC::FlushValue); }

static const char* IniFile(const char* file) { return file ? file : "SETSCAN.INI"; }
static const char* OrNull(const std::string& file) { return file.empty() ? nullptr : file.c_str(); }

void SDKDriverBaseC::SaveTagsToIni(const std::string& section, const std::string& file) {
    const std::string ownSection = section.empty() ? GetScannerKeyName() : section;
    IniValues values;
    std::string path; // as the walk through the settings chooses it
    const auto keep = [&](const char*, const char* key, const char* value, const char* to) {
        path = IniFile(to);
        values.emplace_back(key, value);
        return 0;
    };
    TagSaveFileEx(keep, OrNull(file));
    const auto isSetting = [&](const std::string& key) { // what this save leaves out is gone
        const SDKTagBaseC* const tag = FindTagByNameNE(TagOfKey(key));
        return tag && tag->IsSaveable();
    };
    if (!values.empty() && !WriteIniValues(ownSection, values, path.c_str(), isSetting))
        ThrowError(PixError::CannotWrite);
}
void SDKDriverBaseC::RestoreTagsFromIni(const std::string& section, const std::string& file) {
    const std::string ownSection = section.empty() ? GetScannerKeyName() : section;
    const auto read = [&](const char*, const char* key, const char* whenMissing, char* value, int size,
                          const char* from) -> int {
        SetLastError(ERROR_SUCCESS);
        const DWORD length = GetPrivateProfileStringA(ownSection.c_str(), key, whenMissing, value, size, IniFile(from));
        const bool isReadable = GetLastError() == ERROR_SUCCESS || GetLastError() == ERROR_FILE_NOT_FOUND;
        return isReadable ? int(length) : PixError::CannotRead;
    };
    TagRestoreFileEx(read, OrNull(file));
}

void SDKDriverBaseC::TagSaveFileEx(const WriteProfileProc& write, const char* file) {
    const std::string section = GetScannerKeyName();
    SDKDebugPrint(MessageLog, "TagSaveFileEx: (%s) section=[%s]\n", file ? file : "null", section.c_str());
    const IgnoreDisabled everyTag(*this);
    for (const TagRegistryEntry& entry : m_Tags)
        if (entry.tag->IsSaveable()) SaveToProfile(*entry.tag, write, section.c_str(), file);
}
void SDKDriverBaseC::TagRestoreFileEx(const ReadProfileProc& read, const char* file) {
    const std::string section = GetScannerKeyName();
    SDKDebugPrint(MessageLog, "TagRestoreFileEx (%.128s) section=[%s]\n", file ? file : "null", section.c_str());
    const IgnoreDisabled everyTag(*this);
    for (const TagRegistryEntry& entry : m_Tags)
        if (entry.tag->IsSaveable()) RestoreFromProfile(*entry.tag, read, section.c_str(), file);
}
