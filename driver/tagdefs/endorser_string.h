// What the imprinter prints: a text with tokens for time, date, arrows and counters, "No.<C5> <MDY>"
#pragma once
#include "driver/tagdefs/member_tag.h"

struct ImprinterText {
    std::string text;         // as the scanner understands it
    bool wrongFormat = false; // it cannot print a character, or two counters
    bool tooLong = false;
    bool HasFailed() const { return wrongFormat || tooLong; }
    const char* GetMessage() const { return wrongFormat ? "Wrong Format" : tooLong ? "String too long" : ""; }
};

class EndorserStringC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    static constexpr int MaxScannerLength = 64, MaxPrintedLength = 32;
    ImprinterText ToScannerString(const std::string& text, int counter1, int counter2); // a text that is not set yet
    ImprinterText ToScannerString(int counter1, int counter2) {
        return ToScannerString(GetAscii(), counter1, counter2);
    }
};
