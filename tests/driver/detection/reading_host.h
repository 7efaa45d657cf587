// A host that scans drawn sheets of A6 at 100 dpi and keeps what the driver tells of them
#pragma once
#include "host/page.h"
#include "tests/drawn_sheets.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/scanning_host.h"
#include <gmock/gmock.h>

class ReadingHost : public ScanningHost {
public:
    explicit ReadingHost(const std::string& settings, const std::function<void()>& prepare = {})
        : ScanningHost(prepare), m_Reader(*this) {
        Choose("PageSize=A6, XResolution=100, " + settings);
    }
    // Until the feeder is empty; no sheet may have left it unscanned
    std::vector<host::Page> ReadAll() {
        std::vector<host::Page> pages = ::ReadAll(m_Reader);
        EXPECT_THAT(SheetsOut(), testing::Not(testing::HasSubstr("?")));
        return pages;
    }

private:
    host::PageReader m_Reader;
};

// Each kind of image, with scan ahead and without
struct InEveryForm : testing::TestWithParam<const char*> {
    static auto Forms() {
        return testing::Values("BitsPerSample=1", "BitsPerSample=1, ScanAhead=1", "BitsPerSample=8",
                               "BitsPerSample=8, ScanAhead=1", "SamplesPerPixel=3", "SamplesPerPixel=3, ScanAhead=1",
                               "BitsPerSample=8, Compression=6", "SamplesPerPixel=3, Compression=6, ScanAhead=1");
    }
    static std::string With(const std::string& settings) { return GetParam() + (", " + settings); }
};

inline bool IsDarkAt(const platform::Bitmap& page, double x, double y) { // millimetres
    constexpr double Scale = 100 / MillimetresPerInch;
    return IsDark(page, int(x * Scale), int(y * Scale));
}
