#include "tests/sdklib/test_driver.h"
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
constexpr int GammaId = 1387, PatternId = 1352, HeightId = 1304, WidthId = 1336;

struct GammaHost : TestHost {
    TestTag<SDKTagLongC> pattern{*driver, "DitherA", PatternId, Any(0)};
    TestTag<SDKTagLongC> height{*driver, "DitherAHeight", HeightId, List({4, 8})};
    TestTag<SDKTagLongC> width{*driver, "DitherAWidth", WidthId, List({4, 8})};
    GammaHost() : TestHost(Later) { Send(Message::StartDriver); }

    // The user picks a file with these lines.
    int Read(Message message, int id, const std::vector<std::string>& lines) {
        std::ofstream file(platform::HostPath("C:\\table.txt"), std::ios::binary);
        for (const std::string& line : lines) file << line << "\r\n";
        file.close();
        platform::AnswerFileDialog("C:\\table.txt");
        return Send(message, id);
    }
    std::vector<int> Values(int id) { return dynamic_cast<SDKTagLongC&>(driver->FindTag(id)).Stored(); }
};
} // namespace

TEST(GammaFiles, FillTheTableAndItsLength) {
    GammaHost host;
    std::vector<std::string> lines = {"a comment", "16 entries"};
    for (int i = 0; i < 16; ++i) lines.push_back(std::to_string(70'000 + i) + " x");
    EXPECT_EQ(host.Read(Message::ReadGammaFile, GammaId, lines), 0);
    EXPECT_EQ(host.driver->TagGetLong(IdOf("GammaGrayLength")), 16);
    ASSERT_EQ(host.Values(GammaId).size(), 16u);
    EXPECT_EQ(host.Values(GammaId)[1], 4465) << "the low 16 bits";

    lines[4] = "x";
    EXPECT_EQ(host.Read(Message::ReadGammaFile, GammaId, lines), Packed(PixError::Parameter));
    EXPECT_EQ(host.Send(Message::ReadGammaFile, GammaId), PixError::Cancelled) << "cancelled";
    platform::AnswerFileDialog("C:\\missing.pxg");
    EXPECT_EQ(host.Send(Message::ReadGammaFile, GammaId), Packed(PixError::CannotOpen));
}

TEST(GammaFiles, DamagedHeadersChangeNothing) {
    GammaHost host;
    const std::vector<int> before = host.Values(GammaId);
    for (const char* header : {"17", "99999999999", "-16", ""})
        EXPECT_EQ(host.Read(Message::ReadGammaFile, GammaId, {"", header, "1"}), Packed(PixError::Parameter)) << header;
    EXPECT_EQ(host.Read(Message::ReadGammaFile, GammaId, {std::string(78, 'x'), "16"}), Packed(PixError::Parameter))
        << "a line too long";
    EXPECT_EQ(host.Values(GammaId), before);
    for (const char* header : {"1024 1024", "65537 65537", "8 16"})
        EXPECT_EQ(host.Read(Message::ReadDitherFile, PatternId, {"", header, "1"}), Packed(PixError::Parameter))
            << header;
    EXPECT_EQ(host.Values(PatternId).size(), 1u);
}

TEST(GammaFiles, PatternsComeRowByRow) {
    GammaHost host;
    EXPECT_EQ(host.Read(Message::ReadDitherFile, PatternId,
                        {"", "8 4", "1 2 3 4 5 6 7 8", "9,9,9,9,9,9,9,9,", "0 0 0 0 0 0 0 0", "1 1 1 1 1 1 1 70001"}),
              0);
    EXPECT_EQ(host.driver->TagGetLong(WidthId), 8);
    EXPECT_EQ(host.driver->TagGetLong(HeightId), 4);
    const std::vector<int> values = host.Values(PatternId);
    ASSERT_EQ(values.size(), 32u);
    EXPECT_THAT(std::vector(values.begin() + 6, values.begin() + 10), ElementsAre(7, 8, 9, 9));
    EXPECT_EQ(values.back(), 4465);
}

TEST(GammaFiles, APatternGoesIntoNoOtherSetting) {
    GammaHost host;
    EXPECT_EQ(host.Read(Message::ReadDitherFile, HeightId, {"", "4 4", "1 2 3 4"}), Packed(PixError::Parameter));
    EXPECT_EQ(host.Values(HeightId), std::vector{4});
}

TEST(CounterTags, AreOneText) {
    TestHost host(TestHost::Later);
    TestTag<SDKTagLongC> mode(*host.driver, "CounterMode", 5777, List({0, 1, 2}));
    std::vector<std::unique_ptr<SDKTagBaseC>> counters;
    for (int id : {1412, 1770, 1771, 1772})
        counters.push_back(std::make_unique<TestTag<SDKTagLongC>>(*host.driver, "Counter", id, Any(0)));
    host.Send(Message::StartDriver);
    char text[16] = "unchanged";
    EXPECT_EQ(host.Send(Message::GetCounterTags, sizeof text, text), 0);
    EXPECT_STREQ(text, "unchanged") << "without the mode";

    mode.SetLong(0, 1);
    for (const auto& [id, value] : {std::pair(1763, 0), {1770, 4}, {1771, 5}, {1772, 6}})
        host.driver->ApplyTagMessage(std::make_unique<SDKMsgTagLongC>(id, value), false);
    host.Send(Message::GetCounterTags, sizeof text, text);
    EXPECT_STREQ(text, "1,5,5,6");
    std::ranges::fill(text, '#');
    host.Send(Message::GetCounterTags, 3, text);
    EXPECT_EQ(std::string(text, 4), "1,5#");

    mode.SetLong(0, 2);
    EXPECT_EQ(host.Send(Message::SetCounterTags, 0, "12,3,0"), 0);
    host.Send(Message::GetCounterTags, sizeof text, text);
    EXPECT_STREQ(text, "12,3,0,6");
}
