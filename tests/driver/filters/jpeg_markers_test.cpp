// The markers of streams that are whole, cut off or odd
#include "driver/FilterProcess/jpeg_markers.h"
#include "tests/driver/filters/jpeg_streams.h"
#include "tests/hex.h"
#include <gtest/gtest.h>
#include <sstream>

namespace {
JpegStream Stream(const std::string& hex) {
    std::istringstream text(hex);
    JpegStream bytes;
    for (unsigned byte = 0; text >> std::hex >> byte;) bytes.push_back(static_cast<unsigned char>(byte));
    return bytes;
}

const std::string Start = "FF D8 ", Scan = "FF DA 00 02 ", End = "FF D9 ";
const std::string OddTable = "FF DB 00 08 FF D9 FF C0 FF D8 "; // low qualities have such steps
std::string Frame(const std::string& heightAndWidth) { return "FF C0 00 0B 08 " + heightAndWidth + " 01 01 11 00 "; }
} // namespace

TEST(JpegMarkers, SizeIsWrittenIntoTheFrameHeader) {
    const auto whole = [](const char* size) { return Stream(Start + OddTable + Frame(size) + Scan + End); };
    JpegStream stream = whole("00 01 00 02");
    EXPECT_TRUE(JpegSof0Size(stream, 0, 2000));
    EXPECT_EQ(stream, whole("07 D0 00 02"));
    EXPECT_TRUE(JpegSof0Size(stream, 258, 0, true));
    EXPECT_EQ(stream, whole("07 D0 01 02"));

    const size_t frameEnd = Stream(Start + OddTable + Frame("00 00 00 00")).size();
    for (size_t size = 0; size < stream.size(); ++size) {
        JpegStream cut(stream.begin(), stream.begin() + size);
        EXPECT_EQ(JpegSof0Size(cut, 1, 1), size >= frameEnd) << size;
        EXPECT_FALSE(JpegSof0Size(cut, 1, 1, true)) << size;
    }
}

TEST(JpegMarkers, StreamReachesFromItsStartToItsEnd) {
    const struct {
        std::string data;
        int length;
    } cases[] = {{"00 FF 01 " + Start + OddTable + Scan + "FF 00 FF " + End + "00 " + End, 21},
                 {Start + OddTable, -1},
                 {End + Start, -1},
                 {"", -1}};
    for (const auto& [data, length] : cases) EXPECT_EQ(JpegStreamLength(Stream(data)), length) << data;
}

TEST(JpegMarkers, StreamEndsBehindTheLinesOfItsFrame) {
    const std::string restarts = "FF DD 00 04 00 01 "; // after each block
    const auto header = [&](const char* size) { return Start + restarts + Frame(size) + Scan; };
    const std::string plain = Start + OddTable + Frame("00 08 00 08") + Scan;
    const std::string twoBlocks = header("00 09 00 08"), wholeBand = header("00 20 00 08");
    const std::string eight = "01 FF D0 02 FF D1 03 FF D2 04 FF D3 05 FF D4 06 FF D5 07 FF D6 08 FF D7 ";
    const struct {
        std::string header, sent, ended;
    } cases[] = {
        {plain, "01 FF 00 ", "01 FF 00 " + End},
        {plain, "01 FF 12 7F FF " + End + "00", "01 FF 12 7F FF " + End + "00"},
        {twoBlocks, "01 FF D0 02 FF D1 03 FF D2 04 " + End, "01 FF D0 02 " + End}, // the band reaches further
        {twoBlocks, "01 FF D0 02 ", "01 FF D0 02 " + End},
        {header("00 48 00 08"), eight + "09 " + End, eight + "09 " + End}, // nine blocks: the first marker must stay
        {wholeBand, "01 FF D0 02 FF D1 03 FF D2 04 FF D3 " + End + "00", "01 FF D0 02 FF D1 03 FF D2 04 FF D3 " + End},
        {header("00 08 00 00"), "01 FF D7 02 " + End + "00", "01 FF D7 02 " + End},
    };
    for (const auto& [head, sent, ended] : cases) {
        JpegStream buffer = Stream(head + sent + " 00 00");
        CJpegParser parser(buffer, buffer.size() - 2);
        ASSERT_TRUE(parser.ParseFrame());
        parser.TerminateStream();
        buffer.resize(parser.GetLength());
        EXPECT_EQ(ToHex(buffer), ToHex(Stream(head + ended)));
    }
}
