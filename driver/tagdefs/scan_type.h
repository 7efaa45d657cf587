// Paper source and sides in one value, folded from DocumentPlace and ScanningSide
#pragma once
#include "driver/tagdefs/member_tag.h"

class ScanTypeC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    long GetLongManualFeed(int index);  // what the host sees: manual feeding is the feeder's
    void SetLongManualFeed(int index, long value);
    long Read(int index) override;
protected:
    void WriteOwn(int index, const long& value) override;
};
