// The symbologies that a page is searched for, as a list of codes
#pragma once
#include "driver/tagdefs/member_tag.h"

// A list whose length is a setting of its own as well: BarTypeCount, BarOrientationCount
class CountedListC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    bool IsList() override { return true; }
    void SetLength(int length) override;

protected:
    void StoreAll(std::vector<int> values); // and reports a change
};

// That setting. Settings files get the list's length, whichever way the list came by it.
class ListCountC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    std::string StoredText() override;
};

class BarTypeC : public CountedListC {
public:
    using CountedListC::CountedListC, CountedListC::operator=;
    enum : int {
        NoType,
        Ean8,
        Ean13,
        Code39,
        Interleaved25,
        Codabar = 12,
        UpcE,
        Code128 = 15,
        UpcA = 18,
        Addon2 = 21,
        Addon5,
        AllTypes, // written only: it stands for the usual ones
        CodabarWithStartStop = 27,
        Code39Ascii
    };
    void AddType(int code);
    void RemoveType(int code);
    bool HasType(int code); // false while barcode reading is off
private:
    void WriteOwn(int index, const int& code) override;
};
