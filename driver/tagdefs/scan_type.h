// Paper source and sides in one value, folded from DocumentPlace and ScanningSide
#pragma once
#include "driver/tagdefs/member_tag.h"
#include "sdklib/tag_ids.h"

enum Place : int { AnyPlace, FlatbedPlace, FeederPlace }; // values of DocumentPlace

class ScanTypeC : public LongTag {
public:
    static constexpr int Automatic = ::ScanType::Automatic, Flatbed = ::ScanType::Flatbed, Feeder = ::ScanType::Feeder,
                         Duplex = ::ScanType::BothSides;
    using LongTag::LongTag, LongTag::operator=;
    int GetLongManualFeed(int index); // what the host sees: manual feeding is the feeder's
    void SetLongManualFeed(int index, int value);
    int Read(int index) override;

protected:
    void WriteOwn(int index, const int& value) override;
};
