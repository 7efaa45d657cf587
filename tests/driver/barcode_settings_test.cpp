// The barcodes that are searched for, and how the barcode library is told
#include "driver/FilterProcess/barcode/barcode_info.h"
#include "tests/driver/settings_fixture.h"

using testing::ElementsAre;
using Codes = std::vector<int>;

class BarcodeTest : public SettingsTest {
protected:
    BarcodeTest() {
        d.m_bBarcodeReaderAvailable = true;
        d.BarcodeEnable = 1;
    }
    BarTypeC& types = d.BarType;
};

TEST_F(BarcodeTest, AreChosenInOneList) {
    const Codes usual = {1, 2, 3, 4, 12, 13, 15, 18};
    EXPECT_EQ(types.Stored(), usual);
    struct {
        const char* what;
        std::function<void()> change;
        Codes expected;
    } const cases[] = {
        {"removed", [&] { d.Barcode25 = 0; }, {1, 2, 3, 12, 13, 15, 18}},
        {"added at the end", [&] { d.Barcode25 = 0, d.Barcode25 = 7; }, {1, 2, 3, 12, 13, 15, 18, 4}},
        {"both of a pair", [&] { d.BarcodeUpc = 0; }, {1, 2, 3, 4, 12, 15}},
        {"a variant", [&] { d.Barcode39Ascii = 1; }, {1, 2, 4, 12, 13, 15, 18, 28}},
        {"off with its variant", [&] { d.BarcodeCodabarStSp = 1, d.BarcodeCodabarEx = 0; }, {1, 2, 3, 4, 13, 15, 18}},
        {"none", [&] { d.BarType.SetLong(5, 0); }, {0}},
        {"the first after none", [&] { d.BarType.SetLong(5, 0), d.Barcode128 = 1; }, {15}},
        {"the last of all", [&] { d.BarType.SetLong(5, 0), d.Barcode128 = 1, d.Barcode128 = 0; }, {0}},
        {"spare entries", [&] { d.BarTypeCount = 10, d.BarcodeEan8 = 0; }, {2, 3, 4, 12, 13, 15, 18, 0, 0}},
        {"shortened", [&] { d.BarTypeCount = 3; }, {1, 2, 3}},
        {"no such length", [&] { d.BarTypeCount = 15, d.BarTypeCount = 0; }, usual},
        {"popped", [&] { types.SaveValue(), d.BarTypeCount = 1, types.RestoreValue(); }, usual},
        {"all again", [&] { d.BarTypeCount = 1, d.BarType.SetLong(0, 23); }, usual},
    };
    for (const auto& [what, change, expected] : cases) {
        types.SetDefault();
        change();
        EXPECT_EQ(types.Stored(), expected) << what;
        EXPECT_EQ(+d.BarTypeCount, int(expected.size())) << what;
        EXPECT_EQ(d.BarTypeCount.StoredText(), std::to_string(expected.size())) << what;
    }
    types.SetDefault();
    d.BarcodeEnable = 0;
    EXPECT_EQ(+d.Barcode25, 0);
    d.Barcode25 = 0;
    EXPECT_EQ(types.Stored(), usual);
}

TEST_F(BarcodeTest, AreDescribedForTheLibrary) {
    using Row = std::tuple<unsigned, unsigned, unsigned>;
    struct {
        const char* what;
        Codes types;
        std::function<void()> set;
        std::vector<Row> expected;
    } const cases[] = {
        {"unchecked digits are put out", {3, 4, 12, 15}, [] {}, {{3, 8, 0}, {4, 8, 0}, {12, 8, 4}, {15, 0, 0}}},
        {"Codabar with start and stop",
         {27},
         [&] { d.BarChecksumCodabar = 1, d.BarOutputChecksumCodabar = 0, d.BarCodabarMethod = 1; },
         {{12, 0x14, 7}}},
        {"full ASCII", {28}, [&] { d.BarChecksumCode39 = 1, d.BarOutputChecksumCode39 = 0; }, {{3, 0x44, 0}}},
        {"add-on by itself", {13}, [&] { d.BarAddonUpc = 2; }, {{13, 0x83, 0}}},
        {"one add-on", {13, 22}, [&] { d.BarAddonUpc = 0; }, {{13, 2, 0}, {22, 0, 0}}},
    };
    for (const auto& [what, list, set, expected] : cases) {
        d.BarTypeCount = int(list.size());
        for (size_t i = 0; i < list.size(); ++i) types.SetLong(int(i), list[i]);
        set();
        const auto info = BuildBarcodeInfo(d);
        ASSERT_TRUE(info) << what;
        std::vector<Row> found;
        for (unsigned i = 0; i < info->dwBarTypeCount; ++i) {
            const BAR_TYPE_INFO& each = info->lpBarTypeInfo[i];
            found.emplace_back(each.dwBarType, each.dwOptions, each.dwCodabarMethod);
        }
        EXPECT_EQ(found, expected) << what;
    }
    types.SetLong(0, 0);
    EXPECT_FALSE(BuildBarcodeInfo(d));
    types.SetDefault();

    d.XResolution = 300;
    d.BarSearchArea = 1;
    d.BarSearchX = 10;
    d.BarSearchY = 25;
    d.BarSearchXEnd = 200;
    d.BarSearchYEnd = 250;
    d.BarSearchOrientationEx = 3;
    auto info = BuildBarcodeInfo(d);
    EXPECT_EQ(info->dwFlags, 3u);
    EXPECT_EQ(info->dwOrientation, 3u);
    EXPECT_EQ(info->dwMaxCount, 4u);
    const RECT& area = info->rcSearchArea;
    EXPECT_THAT(std::vector({area.left, area.top, area.right, area.bottom}), ElementsAre(118, 295, 2362, 2952));
    d.BarSearchX = 205;
    EXPECT_EQ(+d.BarSearchXEnd, 206); // never before its start
    d.BarSearchOrientationEx = 2;
    EXPECT_EQ(d.BarSearchOrientation.Stored(), Codes{2});
    EXPECT_EQ(BuildBarcodeInfo(d)->dwOrientation, 2u);
    d.BarSearchOrientation.SetLength(0);
    EXPECT_EQ(BuildBarcodeInfo(d)->dwOrientation, 0u);
    d.BarcodeEnable = 0;
    EXPECT_FALSE(BuildBarcodeInfo(d));
}

TEST_F(BarcodeTest, TextIsNoWordOfTheDriver) {
    platform::AddTranslation("Front", "Vorderseite");
    d.BarDataText = "Front";
    EXPECT_EQ(host.GetText("BarDataText"), "Front");
}
