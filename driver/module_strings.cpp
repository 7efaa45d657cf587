#include "driver/module_strings.h"
#include "driver/scsi/models.h"
#include <algorithm>
#include <array>

// Each stands under its code without the sign.
static constexpr platform::ModuleString ErrorTexts[] = {
    {4400, "Scanner is not ready. (Power may have been cycled.) Try operation again."},
    {4401, "No page was found in the feeder."},
    {4408, "Scanner parameters are incorrect."},
    {4410, "Scanner timed out, check paper feeder."},
    {4426, "Paper jammed in scanner; clear paper and continue."},
    {4429, "Scanner cover is open."},
    {4430, "Lamp was over."},
    {4431, "Scanner hardware problem."},
    {4433, "Scanner control software detected error."},
    {4438, "Scanner command invalid in current state."},
    {4464, "This application does not support batch separation."},
    {4500, "Not enough memory."},
    {4510, "Invalid file handle."},
    {4512, "Can't write to file."},
    {4514, "File not found."},
    {4515, "Can't open file."},
    {4517, "Seek error."},
    {4523, "Unknown error."},
    {4526, "User cancelled operation."},
    {4536, "Can't locate device; check cable and power."},
    {4539, "Driver in use by another program."},
    {4557, "ASPI command aborted."},
    {4619, "A double paper-feed has occured. Please check the document and the scanned image on the display and scan "
           "the document again."},
    {4700, "None"},
    {4702, "Cannot found library."},
    {4703, "Illegal libray file."},
    {4707, "Staple detected."},
    {4708, "Scanner out of memory."},
    {4710, "A document was skewed. Please remove the document and scan it again."},
    {4716, "Power on Reset or Bus Device Reset"},
    {4761, "Verify count mismatch.  Too many pages found in the feeder."},
    {4762, "Verify count mismatch.  Too few pages found in the feeder."},
    {4791, "No ink cartridge in imprinter socket."},
};

// A model's name stands under its key.
static constexpr auto Strings = [] {
    std::array<platform::ModuleString, std::size(Models) + std::size(ErrorTexts)> strings{};
    const auto name = [](const ScannerModel& model) { return platform::ModuleString{UINT(model.key), model.name}; };
    std::ranges::copy(ErrorTexts, std::ranges::transform(Models, strings.begin(), name).out);
    return strings;
}();

std::span<const platform::ModuleString> ModuleStrings() { return Strings; }
