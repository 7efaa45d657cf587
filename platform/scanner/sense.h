// Why a command ended with CHECK CONDITION. Thrown by whatever part of the scanner refuses or fails.
#pragma once
#include <cstdint>

namespace platform {

struct Sense {
    std::uint8_t key = 0;
    std::uint8_t code = 0;
    std::uint8_t qualifier = 0;
    bool endOfImage = false;
    std::uint32_t missingBytes = 0; // asked for but not delivered, at the end of an image

    bool operator==(const Sense&) const = default;
};

inline constexpr Sense NoPaper{0x3, 0x3A, 0x00};
inline constexpr Sense PaperJam{0x3, 0x80, 0x00};
inline constexpr Sense CoverOpen{0x3, 0x80, 0x01};
inline constexpr Sense JamInside{0x3, 0x80, 0x02};
inline constexpr Sense DoubleFeed{0x3, 0x81, 0x01};
inline constexpr Sense UnknownCommand{0x5, 0x20, 0x00};
inline constexpr Sense BadCommandField{0x5, 0x24, 0x00};
inline constexpr Sense BadParameter{0x5, 0x26, 0x00};
inline constexpr Sense WrongState{0x5, 0x2C, 0x00};
inline constexpr Sense NotReady{0x2, 0x04, 0x01};
inline constexpr Sense UnitAttention{0x6, 0x29, 0x00};

} // namespace platform
