// A setting whose value is an address of the host: a callback or a request
#pragma once
#include "driver/tagdefs/member_tag.h"
#include <map>

// Settings hold 32 bits. This one stores the low half of the address and remembers the whole, so that pushed copies,
// scan copies and a host that writes back what it has read all lead to the address again.
class AddressTag : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    void SetLongOrAddress(int index, intptr_t value) override;
    intptr_t GetAddress() override { return WholeAddress(GetLong(0)); }
    template <class Pointer> Pointer AddressOf(int value) { return reinterpret_cast<Pointer>(WholeAddress(value)); }

private:
    intptr_t WholeAddress(int lowHalf);
    std::mutex m_AddressLock;
    std::map<int, intptr_t> m_Addresses;
};
