#include "driver/scsi/sense_codes.h"
#include <algorithm>

namespace {

enum SenseKey { NotReady = 2, MediumError, HardwareError, IllegalRequest, UnitAttention, Aborted = 11, Differs = 14 };
constexpr int AnyCode = -1;

struct Row {
    SenseKey key;
    int senseCode; // additional code and its qualifier
    SenseMeaning meaning;
};
constexpr Row Rows[] = {
    {NotReady, AnyCode, {-4400}},
    {MediumError, 0x3600, {-4791, true}}, // out of ink
    {MediumError, 0x3A00, {-4401}},       // no paper
    {MediumError, 0x6000, {-4430}},       // lamp
    {MediumError, 0x8000, {-4426, true}}, // jam
    {MediumError, 0x8001, {-4429, true}}, // cover open
    {MediumError, 0x8002, {-4426, true}},
    {MediumError, 0x8101, {-4619, true}}, // double feed
    {MediumError, 0x8102, {-4710}},       // skew
    {MediumError, 0x8104, {-4707}},       // staple
    {MediumError, 0x8105, {-4709}},
    {HardwareError, 0x8001, {-4431}},
    {HardwareError, 0x8002, {-4431}},
    {HardwareError, 0x8003, {-4431}},
    {HardwareError, 0x8004, {-4431}},
    {IllegalRequest, 0x1A00, {-4408}},
    {IllegalRequest, 0x2000, {-4408}},
    {IllegalRequest, 0x2400, {-4408}},
    {IllegalRequest, 0x2500, {-4408}},
    {IllegalRequest, 0x2600, {-4408}},
    {IllegalRequest, 0x2C01, {-4408}},
    {IllegalRequest, 0x3D00, {-4408}},
    {IllegalRequest, 0x2C00, {-4438}}, // not at this moment
    {IllegalRequest, 0x3A00, {-4401}},
    {IllegalRequest, 0x5500, {-4708}}, // the scanner's memory is full
    {UnitAttention, 0x2900, {-4400}},
    {Aborted, 0x8000, {-4410}},
    {Differs, 0x3B0D, {-4761}}, // more sheets than told
    {Differs, 0x3B0E, {-4762}}, // fewer
};

} // namespace

SenseMeaning DecodeSense(const Command<SenseData>& sense) {
    if (sense.Get<"ILI">()) return {EndOfImage};
    const long key = sense.Get<"SenseKey">(), senseCode = sense.Get<"wSenseCodeQualifier">();
    const Row* const row = std::ranges::find_if(Rows, [&](const Row& each) {
        return each.key == key && (each.senseCode == AnyCode || each.senseCode == senseCode);
    });
    return row == std::end(Rows) ? SenseMeaning{-4523} : row->meaning;
}
