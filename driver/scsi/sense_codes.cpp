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
// clang-format off
constexpr Row Rows[] = {
    {NotReady, AnyCode, {PixError::NotReady}},
    {MediumError, 0x3600, {PixError::NoInk, true}},
    {MediumError, 0x3A00, {PixError::NoPage}},
    {MediumError, 0x6000, {PixError::Lamp}},
    {MediumError, 0x8000, {PixError::Jam, true}},
    {MediumError, 0x8001, {PixError::CoverOpen, true}},
    {MediumError, 0x8002, {PixError::Jam, true}},
    {MediumError, 0x8101, {PixError::DoubleFeed, true}},
    {MediumError, 0x8102, {PixError::Skew}},
    {MediumError, 0x8104, {PixError::Staple}},
    {MediumError, 0x8105, {PixError::OtherFeedError}},
    {HardwareError, 0x8001, {PixError::Hardware}},
    {HardwareError, 0x8002, {PixError::Hardware}},
    {HardwareError, 0x8003, {PixError::Hardware}},
    {HardwareError, 0x8004, {PixError::Hardware}},
    {IllegalRequest, 0x1A00, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2000, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2400, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2500, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2600, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2C01, {PixError::ScannerParameter}},
    {IllegalRequest, 0x3D00, {PixError::ScannerParameter}},
    {IllegalRequest, 0x2C00, {PixError::WrongState}},
    {IllegalRequest, 0x3A00, {PixError::NoPage}},
    {IllegalRequest, 0x5500, {PixError::ScannerMemoryFull}},
    {UnitAttention, 0x2900, {PixError::NotReady, true}}, // switched on again: without its sheet
    {Aborted, 0x8000, {PixError::TimedOut}},
    {Differs, 0x3B0D, {PixError::TooManySheets}},
    {Differs, 0x3B0E, {PixError::TooFewSheets}},
};
// clang-format on

} // namespace

SenseMeaning DecodeSense(const Command<SenseData>& sense) {
    if (sense.Get<"ILI">()) return {PixError::EndOfImage};
    const int key = sense.Get<"SenseKey">(), senseCode = sense.Get<"wSenseCodeQualifier">();
    const Row* const row = std::ranges::find_if(Rows, [&](const Row& each) {
        return each.key == key && (each.senseCode == AnyCode || each.senseCode == senseCode);
    });
    return row == std::end(Rows) ? SenseMeaning{PixError::Unknown} : row->meaning;
}
