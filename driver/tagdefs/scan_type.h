// Paper source and sides in one value, folded from DocumentPlace and ScanningSide
#pragma once
#include "driver/tagdefs/member_tag.h"
#include "sdklib/tag_ids.h"

enum Place : long { AnyPlace, FlatbedPlace, FeederPlace }; // values of DocumentPlace

class ScanTypeC : public LongTag {
public:
    static constexpr long Automatic = ::ScanType::Automatic, Flatbed = ::ScanType::Flatbed, Feeder = ::ScanType::Feeder,
                          Duplex = ::ScanType::BothSides;
    using LongTag::LongTag, LongTag::operator=;
    long GetLongManualFeed(int index);  // what the host sees: manual feeding is the feeder's
    void SetLongManualFeed(int index, long value);
    long Read(int index) override;
protected:
    void WriteOwn(int index, const long& value) override;
};
