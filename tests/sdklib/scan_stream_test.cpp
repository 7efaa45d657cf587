#include "KorClassLib/throw_error.h"
#include "sdklib/stream/scan_stream.h"
#include "sdklib/stream/stream_thresholder.h"
#include "tests/sdklib/message_text.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
constexpr int WIDTH = 256, BITS = 258, COMPRESSION = 259, PHOTOMETRIC = 262, SAMPLES = 277, PLANAR = 284;
constexpr int COLOUR_REDUCTION = 4159, PACK_GREY = 30779, LINE_ALIGNMENT = 41055;

MsgPtr Tag(int id, int value) { return std::make_unique<SDKMsgTagLongC>(id, value); }
DataMsgPtr Data(const std::vector<int>& bytes, int plane = 0) {
    auto data = std::make_unique<SDKMsgDataC>(bytes.size(), plane);
    std::ranges::copy(bytes, data->GetData().begin());
    return data;
}

struct Stream : ScanStream {
    Stream() {
        SetMaxBytes(1'000'000);
        SetWindowLimit(10);
    }
    template <class... Messages> std::vector<std::string> Send(Messages... messages) {
        (PutBuffer(std::move(messages)), ...);
        std::vector<std::string> result;
        while (const MsgPtr message = GetBuffer(AtOnce)) result.push_back(Text(*message));
        return result;
    }
    // What a window with these tags makes of the data, without the window's frame and the tags themselves
    std::vector<std::string> SendWindow(const std::vector<std::pair<int, int>>& tags, std::vector<DataMsgPtr> data) {
        PutBuffer(std::make_unique<SDKMsgWindowStartC>());
        PutBuffer(Tag(PACK_GREY, 0));
        for (const auto& [id, value] : tags) PutBuffer(Tag(id, value));
        PutBuffer(std::make_unique<SDKMsgTagRatC>(282, 300));
        for (DataMsgPtr& message : data) PutBuffer(std::move(message));
        PutBuffer(std::make_unique<SDKMsgWindowDoneC>());
        std::vector<std::string> result = Send();
        result.erase(result.begin(), std::ranges::find(result, "282=300/1") + 1);
        result.pop_back();
        return result;
    }
};

template <class... Messages> std::vector<DataMsgPtr> List(Messages... messages) {
    std::vector<DataMsgPtr> list;
    (list.push_back(std::move(messages)), ...);
    return list;
}
auto Start() { return std::make_unique<SDKMsgWindowStartC>(); }
auto Done() { return std::make_unique<SDKMsgWindowDoneC>(); }
auto Error(int code) { return std::make_unique<SDKMsgErrorC>(code); }
} // namespace

TEST(ScanStream, AWindowThatFailsBeforeItsFirstDataNeverReachesTheReader) {
    Stream stream;
    EXPECT_THAT(stream.Send(Start(), Tag(266, 1)), ElementsAre());
    EXPECT_THAT(stream.Send(Error(PixError::NoPage)), ElementsAre("error -4401"));
    EXPECT_THAT(stream.Send(Tag(1448, 1), Start(), Tag(266, 1), Error(PixError::BatchSeparation)),
                ElementsAre("1448=1", "start", "266=1", "error -4464"));
}

TEST(ScanStream, GreyAndColourGetTheHostsPolarity) {
    struct Case {
        int samples, compression, photometric;
        std::vector<std::string> expected;
    };
    for (const Case& test : std::vector<Case>{
             {1, 1, 1, {"262=0", "data 255 0 127"}},
             {1, 1, 0, {"data 0 255 128"}},
             {3, 1, 0, {"262=2", "data 255 0 127"}},
             {3, 1, 2, {"262=2", "data 0 255 128"}},
             {1, 6, 1, {"data 0 255 128"}},
         }) {
        Stream stream;
        const auto result = stream.SendWindow(
            {{SAMPLES, test.samples}, {BITS, 8}, {COMPRESSION, test.compression}, {PHOTOMETRIC, test.photometric}},
            List(Data({0, 255, 128})));
        EXPECT_EQ(result, test.expected) << test.samples << " " << test.compression << " " << test.photometric;
    }
}

TEST(ScanStream, LinesOfPlanesBecomePixels) {
    Stream stream;
    EXPECT_THAT(stream.SendWindow({{SAMPLES, 3}, {BITS, 8}, {PHOTOMETRIC, 2}, {PLANAR, 5000}, {WIDTH, 2}},
                                  List(Data({1, 2, 11, 12}), Data({21, 22, 3, 4, 13, 14, 23}), Data({24}))),
                ElementsAre("262=2", "284=1", "data 1 11 21 2 12 22 3 13 23 4 14 24"));
    // One bit a colour: the pixels 101, 011 and 110
    EXPECT_THAT(stream.SendWindow({{BITS, 1}, {WIDTH, 3}}, List(Data({0b10100000, 0b01100000, 0b11000000}))),
                ElementsAre("262=2", "284=1", "data 175 0"));
}

TEST(ScanStream, PaddingOfLinesGoesWhereverTheDataAreCut) {
    Stream stream;
    EXPECT_THAT(
        stream.SendWindow({{SAMPLES, 1}, {BITS, 8}, {WIDTH, 5}, {LINE_ALIGNMENT, 4}},
                          List(Data({1, 2, 3, 4}), Data({5, 0, 0}), Data({0}), Data({6, 7, 8, 9, 10, 0, 0, 0, 11}))),
        ElementsAre("data 1 2 3 4", "data 5", "data 6 7 8 9 10 11"));
    EXPECT_THAT(stream.SendWindow({{WIDTH, 8}}, List(Data({1, 2, 3, 4, 5, 6, 7, 8}))),
                ElementsAre("data 1 2 3 4 5 6 7 8"));
}

TEST(ScanStream, GreyIsPackedLineByLine) {
    Stream stream;
    EXPECT_THAT(stream.SendWindow({{SAMPLES, 1}, {BITS, 8}, {WIDTH, 5}, {PACK_GREY, 1}},
                                  List(Data({0x12, 0x34, 0x56}), Data({0x78, 0x9A, 0xBC}))),
                ElementsAre("258=4", "data 19 87 144 176"));
}

TEST(ScanStream, ColourBecomesAPaletteIndex) {
    struct Case {
        int bits, width;
        std::vector<int> line;
        std::string expected;
    };
    for (const Case& test : std::vector<Case>{
             {8, 2, {255, 0, 0, 255, 255, 255}, "data 180 215"},
             {1, 3, {0b10001011, 0b00000000}, "data 66 96"}, // 100 010 110
             {2, 2, {0b11000001, 0b10110000}, "data 48 27"},
             {4, 1, {0xF2, 0x80}, "data 189"}, // levels 5, 1 and 3
         }) {
        Stream stream;
        const auto result = stream.SendWindow(
            {{SAMPLES, 3}, {BITS, test.bits}, {PHOTOMETRIC, 2}, {WIDTH, test.width}, {COLOUR_REDUCTION, 2}},
            List(Data(test.line)));
        EXPECT_THAT(result,
                    ElementsAre("262=2", "277=1", test.bits == 1 ? "258=4" : "258=8", "262=3", "320=0", test.expected));
    }
}

TEST(ScanStream, ColourPlanesLeaveInOrder) {
    Stream stream;
    EXPECT_THAT(stream.Send(Start(), Data({1}, 1), Data({2}, 2), Data({11}, 1), Data({3}, 3), Data({12}, 2),
                            Data({13}, 3), Done()),
                ElementsAre("start", "data 1", "data 2", "data 3", "data 11", "data 12", "data 13", "done"));
    // Planes of the next window come early; a window without data of its own gets them.
    EXPECT_THAT(stream.Send(Start(), Data({0}), Data({1}, -1), Data({2}, -2), Data({3}, -3), Data({9}, 1), Done()),
                ElementsAre("start", "data 0", "done"));
    EXPECT_THAT(stream.Send(Start(), Done()), ElementsAre("start", "data 1", "data 2", "data 3", "done"));
}

// Every second byte of a page is its result.
TEST(ScanStream, AThresholderReplacesThePage) {
    static std::vector<unsigned char> received;
    static std::vector<unsigned> opened;
    received.clear();
    opened.clear();
    SDKThresholderC thresholder;
    thresholder.m_hModule = &thresholder;
    thresholder.m_lMode = 5;
    thresholder.ThrClose = [](OpenThresholder*) { return 0; };
    thresholder.ThrOpen = [](OpenThresholder* open, unsigned flags) {
        opened.push_back(flags);
        open->ThrSetGeneric = [](OpenThresholder*, const void* settings) {
            return static_cast<const int*>(settings)[0] == 70 && static_cast<const int*>(settings)[2] == 2 ? 0 : 1;
        };
        open->ThrWrite = [](OpenThresholder*, void* page) {
            const auto& in = *static_cast<const ThresholderPage*>(page);
            const auto* const bytes = static_cast<const unsigned char*>(in.source);
            received.insert(received.end(), bytes, bytes + in.sourceBytes);
            return in.size == 24 && in.width == 16 && in.format == 0 && in.xResolution == 300 ? 0 : 1;
        };
        open->ThrRead = [](OpenThresholder*, void* page) {
            auto& out = *static_cast<ThresholderPage*>(page);
            auto* const output = static_cast<unsigned char*>(out.output);
            for (size_t i = 0; i < received.size(); i += 2) output[i / 2] = received[i];
            out.outputBytes = static_cast<int>(received.size() / 2);
            out.outputWidth = 8, out.outputLength = 2, out.outputXResolution = out.outputYResolution = 150;
            return 0;
        };
        return 0;
    };
    Stream stream;
    stream.PutBuffer(std::make_unique<SDKMsgThresholderC>(thresholder));
    EXPECT_THAT(
        stream.SendWindow({{4165, 3}, {1282, 70}, {COMPRESSION, 1}, {WIDTH, 16}}, List(Data({1, 2}), Data({3, 4}))),
        ElementsAre("277=1", "258=1", "262=0", "282=150/1", "283=150/1", "256=8", "257=2", "259=1", "284=1",
                    "data 1 3"));
    EXPECT_THAT(opened, ElementsAre(0x3000000));
    EXPECT_THROW(stream.SendWindow({{1282, 71}}, List(Data({1}))), int);
}
