// The scanner models that this module drives: by what each is known, and what it has otherwise than the others
#pragma once
#include "sdklib/model/model_capabilities.h"
#include "sdklib/model/model_table.h"
#include <algorithm>
#include <iterator>
#include <string_view>

// The keys of their parameters and names, without a gap
enum ModelKey : int { TQ7730X = FIRST_MODEL, TQ3410, TQ5520 };

// What a scanner answers to INQUIRY, in hexadecimal digits, as the parameters have it
struct InquiryAnswer {
    // Maker, model and version, each filled up with blanks
    consteval InquiryAnswer(const char (&names)[8 + 16 + 4 + 1]) {
        char* next = std::ranges::copy(std::string_view("060002021F000010"), digits).out; // as all models begin
        for (const char letter : std::string_view(names)) {
            *next++ = "0123456789ABCDEF"[letter >> 4];
            *next++ = "0123456789ABCDEF"[letter & 15];
        }
    }
    char digits[2 * 36 + 1]{};
};

struct ScannerModel {
    ModelKey key;
    const char* name;                   // for users and hosts
    const char *scsiDevice, *usbDevice; // among the Still Image devices
    InquiryAnswer inquiry;
    ModelTableEntry own[1] = {}; // its own parameters: as many entries as any model needs
};

constexpr ModelTableEntry InColour{ModelParameter::OfKind(ModelParameter::Images, ImageKind::Colour), 1};

inline constexpr ScannerModel Models[] = {
    {TQ7730X, "Orvik TQ-7730X", "ORVIK TQ-7730X SCSI", "ORVIK TQ-7730X USB", "ORVIK   TQ-7730X        0.02", InColour},
    {TQ3410, "Orvik TQ-3410", "ORVIK TQ-3410 SCSI", "ORVIK TQ-3410 USB", "ORVIK   TQ-3410         0.02"},
    {TQ5520, "Orvik TQ-5520", "ORVIK TQ-5520 SCSI", "ORVIK TQ-5520 USB", "ORVIK   TQ-5520         0.02"},
};
