// Median, cleaning, reverse image, exposure and text enhancement as a host gets them
#include "platform/makers/brindle.h"
#include "platform/makers/korip_filters.h"
#include "platform/makers/lvlib32.h"
#include "tests/driver/scanning_host.h"
#include <bit>

namespace {
constexpr int Dpi = 100, Width = 413, Length = 582; // A6
using Picture = std::function<int(int x, int y)>;

// Strokes like lines of text
int Print(int x, int y) {
    return x > 20 && x < 390 && y % 20 < 9 && (x % 9 < 2 || (y % 20 < 2 && x % 27 < 18)) ? 10 : 250;
}
bool IsDot(int x, int y) { return x % 31 == 5 && y % 20 == 14; }
int DustyPrint(int x, int y) { return IsDot(x, y) ? 10 : Print(x, y); }
int ShadedPrint(int x, int y) { return Print(x, y) * (Width * 10 - x * 6) / (Width * 10); } // down to 40 %
int FaintPrint(int x, int y) { return std::max(Print(x, y), 180); }
int FaintBelowDark(int x, int y) { return y < Length / 2 ? Print(x, y) : FaintPrint(x, y); }
int LightOnDarkHead(int x, int y) { return y > 200 ? Print(x, y) : y < 60 && Print(x, y) < 128 ? 250 : 70; }
int PrintOnDarkSheet(int x, int y) { return Print(x, y) * 4 / 25; }
int LabelOnDarkSheet(int x, int y) { return x > 80 && y > 200 && y < 320 ? Print(x, y) : PrintOnDarkSheet(x, y); }
int DarkHeadAndFoot(int x, int y) { // the head's print is darker, the foot's is lighter
    const bool isFoot = y > 360;
    return y > 200 && !isFoot ? Print(x, y) : isFoot && Print(x, y) < 128 ? 250 : Print(x, y) * 7 / 25;
}
int FaintBesideField(int x, int y) { return x < Width / 2 ? FaintPrint(x, y) : std::min(Print(x, y), 160); }

struct Host : ScanningHost {
    explicit Host(int bits, const std::function<void()>& prepare = {}) : ScanningHost(prepare) {
        Set("SamplesPerPixel", 1);
        Set("BitsPerSample", bits);
        SetResolution(Dpi);
        SetText("PageSize", "A6 - 105 x 148 mm");
    }
    int Scan(const Picture& picture) {
        const auto painter = [=](platform::Side, int x, int y) {
            constexpr int Pixel = platform::UnitsPerInch / Dpi;
            const auto grey = static_cast<std::uint8_t>(picture(x / Pixel, y / Pixel));
            return platform::Rgb{grey, grey, grey};
        };
        scanner.AddSheet({.width = platform::UnitsFromMillimetres(105),
                          .length = platform::UnitsFromMillimetres(148),
                          .painter = painter});
        EXPECT_EQ(AskForPaper(), Paper);
        return ScanPage();
    }
    std::vector<unsigned char> Bytes(const Picture& picture) {
        EXPECT_EQ(Scan(picture), 0);
        EXPECT_EQ(page.data.size(), page.LineBytes() * Length);
        EXPECT_EQ(page.Tag("PhotoMetric"), page.Tag("SamplesPerPixel") == 3 ? 2 : 0);
        if (page.Tag("BitsPerSample") == 1) // the bits behind a line's last pixel mean nothing
            for (size_t end = page.LineBytes(); end <= page.data.size(); end += page.LineBytes())
                page.data[end - 1] &= 0xFF00 >> Width % 8;
        return page.data;
    }
};

// Of two 1-bit pages: 1 when their black pixels are the same
double FMeasure(const std::vector<unsigned char>& one, const std::vector<unsigned char>& other) {
    int both = 0, sum = 0;
    for (size_t i = 0; i < std::min(one.size(), other.size()); ++i) {
        both += std::popcount<unsigned>(one[i] & other[i]);
        sum += std::popcount(one[i]) + std::popcount(other[i]);
    }
    return 2.0 * both / sum;
}

TEST(SmoothingScan, DotsGoInEveryKindOfImage) {
    const auto bars = [](int, int y) { return y % 20 < 9 ? 10 : 250; };
    const auto dusty = [&](int x, int y) { return IsDot(x, y) ? 10 : bars(x, y); };
    for (const auto& [bits, samples, filter] :
         {std::tuple{1, 1, "TagGomiErase"}, {8, 1, "MedianFilter"}, {8, 3, "MedianFilter"}}) {
        Host host(bits);
        host.Set("SamplesPerPixel", samples);
        const auto clean = host.Bytes(bars);
        EXPECT_TRUE(host.Bytes(dusty) != clean);
        host.Set(filter, 1);
        EXPECT_TRUE(host.Bytes(dusty) == clean) << bits * samples << " bits";
    }
}

TEST(SmoothingScan, AutomaticExposureLeavesThePageToTheScanner) {
    Host host(1);
    const auto plain = host.Bytes(DustyPrint);
    host.Set("FilterAsc", 1);
    EXPECT_TRUE(host.Bytes(DustyPrint) == plain);
}

TEST(SmoothingScan, TwainHostGetsTheReverseImage) {
    Host host(1);
    const auto expected = host.Bytes([](int x, int y) { return 255 - Print(x, y); });
    host.BecomeTwainHost();
    host.Set("TransparencyType", 1);
    EXPECT_TRUE(host.Bytes(Print) == expected);
}

void UseTextMode(const char* mode) { WritePrivateProfileStringA("TQ7730X", "TextEnhancedMode", mode, "setscan.ini"); }

TEST(SmoothingScan, TextEnhancementFindsShadedAndFaintPrint) {
    for (const char* mode : {"0", "1", "7"}) {
        Host host(1, [=] { UseTextMode(mode); });
        const auto clean = host.Bytes(Print);
        const auto darkHead = host.Bytes(LightOnDarkHead);
        const auto darkFoot = host.Bytes([](int x, int y) { return y > 360 ? 255 - Print(x, y) : Print(x, y); });
        EXPECT_LT(FMeasure(host.Bytes(ShadedPrint), clean), 0.7);
        host.Set("FilterTextEnhanced", 1);
        EXPECT_GT(FMeasure(host.Bytes(LightOnDarkHead), darkHead), 0.95) << mode;
        EXPECT_GT(FMeasure(host.Bytes(DarkHeadAndFoot), darkFoot), 0.95) << mode;
        for (const auto& picture :
             {ShadedPrint, FaintPrint, FaintBelowDark, FaintBesideField, PrintOnDarkSheet, LabelOnDarkSheet})
            EXPECT_GT(FMeasure(host.Bytes(picture), clean), 0.95) << mode;
        host.Set("TagGomiErase", 1);
        EXPECT_GT(FMeasure(host.Bytes(DustyPrint), clean), 0.999) << mode;
        EXPECT_TRUE(platform::Boxes().empty());
    }
}

TEST(SmoothingScan, BrightnessOfTextEnhancementDecidesOnFaintPrint) {
    const auto fainter = [](int x, int y) { return std::max(Print(x, y), 205); };
    Host host(1);
    const auto clean = host.Bytes(Print);
    host.Set("FilterTextEnhanced", 1);
    host.Set("TextEnhanceBrightness", 1);
    EXPECT_GT(FMeasure(host.Bytes(fainter), clean), 0.95);
    host.Set("TextEnhanceBrightness", 255);
    EXPECT_EQ(FMeasure(host.Bytes(FaintPrint), clean), 0);
}

TEST(SmoothingScan, PageFailsWithoutItsLibraryAndTheNextOneIsGood) {
    const struct {
        int bits;
        const char *setting, *textMode, *library, *function; // no function: the whole library is missing
        int error;
    } cases[] = {{8, "MedianFilter", "1", korip::FileName, nullptr, PixError::NoLibrary},
                 {8, "MedianFilter", "1", korip::FileName, korip::MedianFuncFinish.name, PixError::NoMemory},
                 {1, "TagNotchErase", "1", korip::FileName, korip::BinFilter.name, PixError::NoMemory},
                 {1, "FilterTextEnhanced", "1", brindle::FileName, nullptr, PixError::NoMemory},
                 {1, "FilterTextEnhanced", "0", lvlib32::FileName, lvlib32::EndLMVNJOB32.name, PixError::NoMemory}};
    for (const auto& [bits, setting, textMode, library, function, error] : cases) {
        SCOPED_TRACE(setting);
        Host host(bits, [=] { UseTextMode(textMode); });
        const auto plain = host.Bytes(Print);
        host.Set(setting, 1);
        function ? platform::RemoveExport(library, function) : platform::RemoveLibrary(library);
        EXPECT_EQ(host.Scan(Print), error);
        EXPECT_EQ(platform::Boxes().size(), 1U);
        platform::InstallLibrary(library);
        host.Set(setting, 0);
        EXPECT_TRUE(host.Bytes(Print) == plain);
    }
}

} // namespace
