// Resolution, orientation, page size and scan area, which follow each other
#include "tests/driver/settings_fixture.h"

using testing::Each, testing::ElementsAre;
using ScanAreaTest = SettingsTest;

namespace {

std::vector<Rational> ResolutionsOfAllWindows(Driver& d) {
    std::vector<Rational> resolutions;
    for (Selected window(d.Window, -2); window.value <= 2; ++window.value)
        if (window.value != 0) resolutions.push_back(d.XResolution);
    return resolutions;
}

TEST_F(ScanAreaTest, OneResolutionServesBothAxesOfAWindow) {
    d.XResolution = 200;
    EXPECT_THAT(ResolutionsOfAllWindows(d), Each(Rational(200)));
    d.Window = 2;
    d.YResolution = 600;
    EXPECT_EQ(d.XResolution.GetRational(0), 600);
    EXPECT_EQ(d.GetAxisRange(Horizontal).first, Rational(64, 600));
    d.Window = 0;
    EXPECT_EQ(d.ImageWidth.GetChoice().GetLong(Choice::First), 64) << "whichever resolution was set last";
    EXPECT_THAT(ResolutionsOfAllWindows(d), ElementsAre(200, 200, 200, 600));
    EXPECT_EQ(d.YResolution.GetRational(0), 200);

    d.XResolution = 250; // not on offer
    EXPECT_EQ(d.XResolution.GetRational(0), 300);
}

TEST_F(ScanAreaTest, IsAsSmallAsItsOwnWindowAllows) {
    host.SetNumbers("Window=1, XResolution=600, Window=-1, XResolution=100, Window=1, ImageWidth=100");
    EXPECT_EQ(host.Get("ImageWidth"), 100);
}

TEST_F(ScanAreaTest, ThePageSizeSetsTheScanArea) {
    d.XPositionInch = 1;
    d.PageSize = "A4 - 210 x 297 mm";
    EXPECT_EQ(d.XPositionInch.GetRational(0), 0);
    EXPECT_EQ(d.ImageWidthInch.GetRational(0), Rational(2100, 254));
    EXPECT_EQ(d.ImageLengthInch.GetRational(0), Rational(2970, 254));
    EXPECT_EQ(+d.ImageWidth, 2480);
    EXPECT_EQ(+d.PageWidth, 2480);

    d.DataOrientation = 2;
    d.PageSize = "Letter - 8.5 x 11 in";
    EXPECT_EQ(d.ImageWidthInch.GetRational(0), 11);
    EXPECT_EQ(d.ImageLengthInch.GetRational(0), Rational(17, 2));

    d.ImageWidth = 600;
    EXPECT_EQ(d.PageSizeEx.GetChoice().GetCount(), d.PageSize.GetChoice().GetCount() + 1);
    EXPECT_EQ(d.ImageWidthInch.GetRational(0), 2);
    d.TagAutoSize = 1; // the page may be as large as the scanner takes
    EXPECT_EQ(d.ImageWidthInch.GetValueAscii(0), "Auto");
    EXPECT_EQ(d.PageWidthInch.GetRational(0), 12);
    EXPECT_EQ(d.PageSizeEx.GetAscii(), "Auto-detection");
    d.PageSizeEx = "A4 - 210 x 297 mm";
    EXPECT_EQ(+d.TagAutoSize, 0);
    EXPECT_EQ(d.PageSize.GetAscii(), "A4 - 210 x 297 mm");

    d.XResolution = 600;
    d.PageSize = "Legal - 8.5 x 14 in";
    EXPECT_EQ(+d.ImageWidth, 8400) << "a page that comes sideways is wider than the scanner";
}

TEST_F(ScanAreaTest, EachPageSizeIsAsLargeAsItsNameTells) {
    for (const SDKChoiceAsciiEntryC& size : d.m_pPaperSizes) {
        const size_t numbers = size.text.rfind(" - ");
        if (numbers == std::string::npos) continue; // the scanner's maximum
        double width = 0, length = 0;
        char unit[3] = "";
        ASSERT_EQ(std::sscanf(&size.text[numbers], " - %lf x %lf %2s", &width, &length, unit), 3) << size.text;
        const auto measure = [&](unsigned packed) {
            const Rational inches = UnpackRational16(packed);
            return inches.num * (std::string_view(unit) == "mm" ? 25.4 : 1) / inches.den;
        };
        EXPECT_NEAR(measure(size.value), width, 0.01) << size.text;
        EXPECT_NEAR(measure(size.second), length, 0.01) << size.text;
    }
}

TEST_F(ScanAreaTest, OrientationsShowEachOther) {
    d.PageOrientation = 2;
    EXPECT_EQ(+d.DataOrientation, 2);
    EXPECT_EQ(+d.FeedOrientation, 2); // the page itself lies upright
    EXPECT_EQ(+d.TotalOrientation, 6);
    d.DataOrientation = 4;
    EXPECT_EQ(+d.PageOrientation, 2);
    d.PageOrientation.SetDefault();
    EXPECT_EQ(+d.DataOrientation, 1);
    d.DataOrientation = 3;
    d.RecognizeDirection = 1; // the pages come unturned
    EXPECT_EQ(+d.DataOrientation, 1);
}

TEST_F(ScanAreaTest, LengthsAreShownInTheUsersUnit) {
    d.XPositionInch = Rational(3, 2);
    d.Marginmm = 10;
    const struct {
        int unit;
        const char *position, *margin;
    } shown[] = {{0, "450", "118 "}, {1, "1 1/2\"", "0.39\""}, {2, "3.81cm", "1.0cm"}};
    for (const auto& [unit, position, margin] : shown) {
        d.Units = unit;
        EXPECT_EQ(d.XPositionInch.GetValueAscii(0), position);
        EXPECT_EQ(d.MarginLengthEx.GetChoiceAscii(20), margin);
        d.XPositionInch.SetValueAscii(position);
        EXPECT_EQ(d.XPositionInch.GetRational(0), Rational(3, 2));
    }
    platform::SetDecimalSeparator(',');
    EXPECT_EQ(d.XPositionInch.GetValueAscii(0), "3,81cm");
    d.XPositionInch.SetValueAscii("2,54");
    EXPECT_EQ(d.XPositionInch.GetRational(0), 1);
}

TEST_F(ScanAreaTest, ADefaultPageSizeThatIsGoneLeavesThatOfTheModel) {
    host.SetText("DefaultPageSize", "Deleted");
    EXPECT_EQ(host.Send(Message::SetDefault, "PageSize"), 0);
    EXPECT_EQ(host.GetText("PageSize"), "Letter - 8.5 x 11 in");
}

TEST_F(ScanAreaTest, TheUserMakesPageSizes) {
    PageSizeC& size = d.PageSize;
    const StoredPageSize receipt{
        .name = "Receipt", .width = PackRational16(3, 1), .length = PackRational16(8, 1), .units = 1, .custom = true};
    EXPECT_TRUE(size.IsReservedName("a4 - 210 X 297 MM"));
    EXPECT_FALSE(size.IsReservedName("Receipt"));
    ASSERT_EQ(size.SavePageSize(receipt), 0);
    size = "Receipt";
    EXPECT_EQ(d.ImageWidthInch.GetRational(0), 3);
    EXPECT_TRUE(d.DeletePageSizeEnabled.IsEnabled());
    const int place = size.GetCurrentIndex();
    EXPECT_EQ(place, size.GetChoice().GetCount() - 1);

    ASSERT_EQ(size.DeletePageSize("Receipt"), 0);
    EXPECT_EQ(size.GetCurrentIndex(), place - 1); // the one that is last now
    EXPECT_FALSE(d.DeletePageSizeEnabled.IsEnabled());
    EXPECT_EQ(size.DeletePageSize("Receipt"), ERROR_FILE_NOT_FOUND);
    ASSERT_EQ(size.DeleteAllPageSizes(), 0);
    EXPECT_EQ(size.GetChoice().GetCount(), place);
    EXPECT_EQ(size.GetAscii(), "Letter - 8.5 x 11 in");
}

} // namespace
