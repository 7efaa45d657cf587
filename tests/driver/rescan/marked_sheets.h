// Sheets whose sides carry a number, and a host that reads it off the pages it gets
#pragma once
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/scanning_host.h"

// The number is the length of a bar, in steps of 5 mm. 0 leaves the side white.
platform::Sheet MarkedSheet(int front, int back); // A6
platform::Sheet MarkedSheet(int front, int back, CrookedPaper paper);

struct ImageKindOfScan {
    const char *name, *settings;
};
inline constexpr ImageKindOfScan Plain{"Plain", "BitsPerSample=1"}, Grey{"Grey", "BitsPerSample=8"},
    Colour{"Colour", "SamplesPerPixel=3"}, Compressed{"Jpeg", "BitsPerSample=8, Compression=6"};

double Millimetres(const DeliveredPage& page, const char* setting);
int NumberOn(const DeliveredPage& page, double margin = 0); // margin: where the paper begins

// Scans A6 at 100 dpi
class MarkedScans : public ScanningHost {
public:
    explicit MarkedScans(const std::string& settings, const std::function<void()>& prepare = {});
    void SetAll(const std::string& settings);                     // and what each scan here has in common
    void Feed(std::initializer_list<std::pair<int, int>> sheets); // named by their numbers: "12"
    std::string ScanNumbers();                                    // "1f 2b": with the side that the driver names
    std::vector<DeliveredPage> ScanAll();                         // and each kept side must have been let go
    int Count(const std::string& command);
};

// Each kind of image, with and without scan ahead
class EachKind : public testing::TestWithParam<std::tuple<ImageKindOfScan, bool>> {
public:
    static auto All() { return testing::Combine(testing::Values(Plain, Grey, Colour, Compressed), testing::Bool()); }
    static std::string Name(const testing::TestParamInfo<ParamType>& test) {
        return std::get<0>(test.param).name + std::string(std::get<1>(test.param) ? "Ahead" : "");
    }

protected:
    static std::string With(const std::string& settings) {
        const auto& [kind, isAhead] = GetParam();
        return std::string(kind.settings) + (isAhead ? ", ScanAhead=1, " : ", ") + settings;
    }
};
