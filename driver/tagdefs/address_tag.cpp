// A setting whose value is an address of the host
#include "driver/tagdefs/address_tag.h"

void AddressTag::SetLongOrAddress(int index, intptr_t value) {
    const int lowHalf = static_cast<int>(value);
    // What a host has read comes back with or without its sign, and stands for the address that is known.
    const bool isLowHalf = value == lowHalf || static_cast<uintptr_t>(value) == static_cast<unsigned>(lowHalf);
    {
        const std::lock_guard lock(m_AddressLock);
        if (!isLowHalf || !m_Addresses.contains(lowHalf)) m_Addresses[lowHalf] = value;
    }
    SetLong(index, lowHalf);
}

intptr_t AddressTag::WholeAddress(int lowHalf) {
    const std::lock_guard lock(m_AddressLock);
    const auto known = m_Addresses.find(lowHalf);
    return lowHalf == 0 || known == m_Addresses.end() ? 0 : known->second;
}
