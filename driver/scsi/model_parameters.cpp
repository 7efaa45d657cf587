#include "driver/scsi/model_parameters.h"
#include "driver/scsi/models.h"
#include <algorithm>
#include <array>

namespace {

// What the three models have in common
// clang-format off
constexpr ModelTableEntry Common[] = {
    {999, 32767},
    // Kinds of image, a hundred numbers each: bi-level, grey, colour. Whether colour exists stands with the models.
    {1000, 1}, {1001, 1}, {1002, 1}, {1003, 0}, {1004, 1}, {1007, 100}, {1008, 0},
    {1100, 1}, {1101, 1}, {1102, 1}, {1103, 1}, {1104, 65}, {1105, 128}, {1107, 100}, {1108, 0},
    {1201, 1}, {1202, 1}, {1203, 1}, {1204, 65}, {1205, 128}, {1206, 2}, {1207, 100}, {1208, 0},
    // Halftone patterns
    {1050, 0, "None"}, {1051, 0, "Error Diffusion"},
    // Page sizes: the default, then the list
    {3000, 0, "Letter - 8.5 x 11 in,8.5in, 11in"},
    {3001, 0, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
    {3002, 0, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
    {3003, 0, "A4 (Rotated) - 297 x 210 mm,29.7cm,21.0cm"},
    {3004, 0, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
    {3005, 0, "A5 (Rotated) - 210 x 148 mm,21.0cm,14.8cm"},
    {3006, 0, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
    {3007, 0, "A6 (Rotated) - 148 x 105 mm,14.8cm,10.5cm"},
    {3008, 0, "B4 (ISO) - 250 x 353 mm,25.0cm,35.3cm"},
    {3009, 0, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
    {3010, 0, "B5 (ISO) - 176 x 250 mm,17.6cm,25.0cm"},
    {3011, 0, "B5 (ISO) (Rotated) - 250 x 176 mm,25.0cm,17.6cm"},
    {3012, 0, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
    {3013, 0, "B5 (JIS) (Rotated) - 257 x 182 mm,25.7cm,18.2cm"},
    {3014, 0, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
    {3015, 0, "B6 (ISO) (Rotated) - 176 x 125 mm,17.6cm,12.5cm"},
    {3016, 0, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
    {3017, 0, "B6 (JIS) (Rotated) - 182 x 128 mm,18.2cm,12.8cm"},
    {3018, 0, "Double Letter - 11 x 17 in,11in,17in"},
    {3019, 0, "Legal - 8.5 x 14 in,8.5in,14in"},
    {3020, 0, "Letter - 8.5 x 11 in,8.5in,11in"},
    {3021, 0, "Letter (Rotated) - 11 x 8.5 in,11in,8.5in"},
    // The scan area: widths and lengths, its grid in pixels
    {3100, 0, "0"}, {3102, 0, "30.48cm"}, {3104, 0, "0"}, {3106, 0, "43.25cm"}, {3101, 64}, {3103, 7200}, {3105, 64},
    {3107, 10218},
    {3200, 1}, {3201, 1}, {3202, 1}, {3203, 1}, {3300, 1}, {3301, 1}, {3302, 1}, {3303, 0},
    // Brightness and contrast
    {4000, 255}, {4001, 160}, {4002, 128}, {4003, 96}, {4005, 1}, {4100, 7}, {4101, 0},
    // Resolutions of each kind, horizontal, then vertical: form, limits, step, default; then the list
    {5000, 1}, {5001, 100}, {5002, 600}, {5003, 5}, {5004, 300},
    {5010, 100}, {5011, 150}, {5012, 200}, {5013, 240}, {5014, 300}, {5015, 400}, {5016, 600},
    {6000, 1}, {6001, 100}, {6002, 1200}, {6003, 100}, {6004, 300},
    {6010, 100}, {6011, 150}, {6012, 200}, {6013, 240}, {6014, 300}, {6015, 400}, {6016, 600},
    {7000, 1}, {7001, 2}, {7002, 1200}, {7003, 100}, {7004, 300},
    {7010, 100}, {7011, 150}, {7012, 200}, {7013, 240}, {7014, 300}, {7015, 400}, {7016, 600},
    {8000, 2}, {8001, 100}, {8002, 600}, {8003, 10}, {8004, 300},
    {8010, 150}, {8011, 200}, {8012, 240}, {8013, 300},
    {9000, 2}, {9001, 100}, {9002, 1200}, {9003, 100}, {9004, 300},
    {9010, 150}, {9011, 200}, {9012, 240}, {9013, 300},
    {10000, 2}, {10001, 100}, {10002, 1200}, {10003, 100}, {10004, 200},
    {10010, 100}, {10011, 200},
    // Scan-ahead, features, time-outs
    {11000, 5}, {11001, 65536}, {11002, 0}, {11100, 0xFFB4}, {11101, 500}, {11102, 1}, {11103, 30}, {11104, 10},
    // How the scanner is found. The template of its answer stands with the models.
    {12000, 36}, {12002, 0, "100000001111111111111111111111110000"}, {12003, 1000}, {12004, 30000},
    // Rotation and options
    {13000, 1}, {13001, 0}, {13002, 0}, {13100, 0}, {13200, 0}, {13300, 0}, {13500, 0}, {14000, 3},
    {14001, 0, "Orvik Electronics Inc."},
};
// clang-format on

constexpr auto Parameters = [] {
    std::array<ModelTableEntry, std::size(Models) * (2 + std::size(Models[0].own) + std::size(Common))> table{};
    auto next = table.begin();
    for (const ScannerModel& model : Models) {
        *next++ = {ModelTableEntry::Group, model.key};
        *next++ = {ModelParameter::InquiryTemplate, 0, model.inquiry.digits};
        next = std::ranges::copy(model.own, next).out; // of two entries with one number the first counts
        next = std::ranges::copy(Common, next).out;
    }
    return table;
}();

} // namespace

std::span<const ModelTableEntry> ModelParameters() { return Parameters; }
