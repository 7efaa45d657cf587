#include "sdklib/tags/tag_text.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <bit>
#include <climits>
#include <cstdlib>

// A number that is too large reads as the largest one.
static int ReadClamped(const char* text, char** end = nullptr) {
    return static_cast<int>(std::clamp<long long>(std::strtoll(text, end, 10), INT_MIN, INT_MAX));
}
int ReadNumber(const std::string& text) { return ReadClamped(text.c_str()); }
Rational ReadRational(const std::string& text) {
    char* end = nullptr;
    const int numerator = ReadClamped(text.c_str(), &end);
    return {numerator, *end == '/' ? ReadClamped(end + 1) : 1};
}
std::string ToText(int value) { return std::to_string(value); }
std::string ToText(const Rational& value) {
    return value.den == 1 ? ToText(value.num) : ToText(value.num) + "/" + ToText(value.den);
}

static int BitField(int value, unsigned mask) { return static_cast<int>(value & mask) >> std::countr_zero(mask); }

static std::string LongText(SDKTagBaseC& tag, int index) {
    const int value = tag.GetLong(index);
    const Choice choice = tag.GetChoice();
    if (choice.kind == ChoiceKind::List) {
        for (int entry = 0; entry < choice.GetCount(); ++entry)
            if (choice.GetLong(entry) == value) return tag.GetChoiceAscii(entry);
    }
    const long long step = choice.kind == ChoiceKind::Range ? choice.GetLong(Choice::Step) : 0;
    if (step == 0) return ToText(value);
    const int entry = static_cast<int>((1LL * value - choice.GetLong(Choice::First)) / step);
    const bool namesRole = entry == Choice::Step || entry == Choice::Last || entry == Choice::First;
    return namesRole ? ToText(value) : tag.GetChoiceAscii(entry);
}
static std::string RationalText(SDKTagBaseC& tag, int index) {
    const Rational value = tag.GetRational(index);
    const Choice choice = tag.GetChoice();
    if (choice.kind == ChoiceKind::List) {
        for (int entry = 0; entry < choice.GetCount(); ++entry)
            if (choice.GetRational(entry) == value) return tag.GetChoiceAscii(entry);
    }
    return ToText(value);
}
// A text that any value may replace is translated while it is still the driver's own. Where the default is whatever was
// stored, as with a barcode's text, it is data.
static bool HasOwnDefault(const Choice& choice) { return choice.kind == ChoiceKind::Any && !choice.defaultIsCurrent; }
static std::string FreeText(SDKTagBaseC& tag, const Choice& choice) {
    const std::string text = tag.GetAscii();
    return HasOwnDefault(choice) && text == choice.defaultText ? Translate(&tag.GetDriver(), text) : text;
}
static std::string AsciiText(SDKTagBaseC& tag) {
    const Choice choice = tag.GetChoice();
    if (choice.kind == ChoiceKind::List) {
        const std::string text = tag.GetAscii();
        for (int entry = 0; entry < choice.GetCount(); ++entry)
            if (choice.GetAscii(entry) == text) return tag.GetChoiceAscii(entry);
    }
    return FreeText(tag, choice);
}

std::string SDKTagBaseC::GetValueAscii(int index, unsigned mask) {
    switch (GetType()) {
    case TagType::Ascii: return AsciiText(*this);
    case TagType::Rational: return RationalText(*this, index);
    default: return mask ? ToText(BitField(GetLong(index), mask)) : LongText(*this, index);
    }
}
std::string SDKTagBaseC::GetChoiceAscii(int entry, unsigned mask) {
    const Choice choice = GetChoice();
    switch (GetType()) {
    case TagType::Ascii:
        return choice.kind == ChoiceKind::List ? Translate(&GetDriver(), choice.GetAscii(entry))
                                               : FreeText(*this, choice);
    case TagType::Rational: return ToText(choice.GetRational(entry));
    default: return ToText(mask ? BitField(choice.GetLong(entry), mask) : choice.GetLong(entry));
    }
}

void SDKTagBaseC::SetValueAsciiAt(int index, const std::string& text, unsigned mask) {
    if (mask && GetType() == TagType::Long) {
        const unsigned field = static_cast<unsigned>(ReadNumber(text)) << std::countr_zero(mask);
        return SetLong(index, static_cast<int>(field | (GetLong(index) & ~mask)));
    }
    const Choice choice = GetChoice();
    if (GetType() == TagType::Long && SetFromEvenSteps(index, choice, text)) return;
    const bool mayBeEntry =
        choice.kind == ChoiceKind::List || (GetType() == TagType::Long && choice.GetCount() < 10000);
    for (int entry = 0; mayBeEntry && entry < choice.GetCount(); ++entry)
        if (SetFromEntry(index, choice, entry, text)) return;
    switch (GetType()) {
    case TagType::Ascii: {
        const bool isDefault = HasOwnDefault(choice) && text == Translate(&GetDriver(), choice.defaultText);
        return SetAscii(isDefault ? choice.defaultText : text);
    }
    case TagType::Rational: return SetRational(index, ReadRational(text));
    default: return SetLong(index, ReadNumber(text));
    }
}
// Users pick a value by the text that they were shown for it.
bool SDKTagBaseC::SetFromEntry(int index, const Choice& choice, int entry, const std::string& text) {
    if (GetChoiceAscii(entry) != text) return false;
    switch (GetType()) {
    case TagType::Ascii: SetAscii(choice.GetAscii(entry)); break;
    case TagType::Rational: SetRational(index, choice.GetRational(entry)); break;
    default: SetLong(index, choice.GetLong(entry));
    }
    return true;
}
// Finds the entry of a long row of evenly spaced values at once.
bool SDKTagBaseC::SetFromEvenSteps(int index, const Choice& choice, const std::string& text) {
    if (choice.GetCount() <= 10) return false;
    const long long first = ReadNumber(GetChoiceAscii(0)), second = ReadNumber(GetChoiceAscii(1));
    if (first == second) return false;
    const long long entry = (ReadNumber(text) - first) / (second - first);
    return entry >= 0 && entry < choice.GetCount() && SetFromEntry(index, choice, static_cast<int>(entry), text);
}
