#include "KorClassLib/throw_error.h"
#include "sdklib/stream/scan_stream.h"
#include "sdklib/stream/stream_thresholder.h"
#include "tests/sdklib/message_text.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
constexpr int PlanePerLine = 5000;

MsgPtr Tag(const char* name, int value) { return std::make_unique<SDKMsgTagLongC>(QueuedId(name), value); }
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
    std::vector<std::string> SendWindow(const std::vector<std::pair<const char*, int>>& tags,
                                        std::vector<DataMsgPtr> data) {
        PutBuffer(std::make_unique<SDKMsgWindowStartC>());
        PutBuffer(Tag("PackGrey", 0));
        for (const auto& [name, value] : tags) PutBuffer(Tag(name, value));
        PutBuffer(std::make_unique<SDKMsgTagRatC>(IdOf("XResolution"), 300));
        for (DataMsgPtr& message : data) PutBuffer(std::move(message));
        PutBuffer(std::make_unique<SDKMsgWindowDoneC>());
        std::vector<std::string> result = Send();
        result.erase(result.begin(), std::ranges::find(result, "XResolution=300/1") + 1);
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
    EXPECT_THAT(stream.Send(Start(), Tag("FillOrder", 1)), ElementsAre());
    EXPECT_THAT(stream.Send(Error(PixError::NoPage)), ElementsAre("error NoPage"));
    EXPECT_THAT(stream.Send(Tag("JobSepDetected", 1), Start(), Tag("FillOrder", 1), Error(PixError::BatchSeparation)),
                ElementsAre("JobSepDetected=1", "start", "FillOrder=1", "error BatchSeparation"));
}

TEST(ScanStream, GreyAndColourGetTheHostsPolarity) {
    struct Case {
        int samples, compression, photometric;
        std::vector<std::string> expected;
    };
    for (const Case& test : std::vector<Case>{
             {1, 1, 1, {"PhotoMetric=0", "data 255 0 127"}},
             {1, 1, 0, {"data 0 255 128"}},
             {3, 1, 0, {"PhotoMetric=2", "data 255 0 127"}},
             {3, 1, 2, {"PhotoMetric=2", "data 0 255 128"}},
             {1, 6, 1, {"data 0 255 128"}},
         }) {
        Stream stream;
        const auto result = stream.SendWindow({{"SamplesPerPixel", test.samples},
                                               {"BitsPerSample", 8},
                                               {"Compression", test.compression},
                                               {"PhotoMetric", test.photometric}},
                                              List(Data({0, 255, 128})));
        EXPECT_EQ(result, test.expected) << test.samples << " " << test.compression << " " << test.photometric;
    }
}

TEST(ScanStream, LinesOfPlanesBecomePixels) {
    Stream stream;
    EXPECT_THAT(stream.SendWindow({{"SamplesPerPixel", 3},
                                   {"BitsPerSample", 8},
                                   {"PhotoMetric", 2},
                                   {"PlanarConfiguration", PlanePerLine},
                                   {"ImageWidth", 2}},
                                  List(Data({1, 2, 11, 12}), Data({21, 22, 3, 4, 13, 14, 23}), Data({24}))),
                ElementsAre("PhotoMetric=2", "PlanarConfiguration=1", "data 1 11 21 2 12 22 3 13 23 4 14 24"));
    // One bit a colour: the pixels 101, 011 and 110
    EXPECT_THAT(
        stream.SendWindow({{"BitsPerSample", 1}, {"ImageWidth", 3}}, List(Data({0b10100000, 0b01100000, 0b11000000}))),
        ElementsAre("PhotoMetric=2", "PlanarConfiguration=1", "data 175 0"));
}

TEST(ScanStream, PaddingOfLinesGoesWhereverTheDataAreCut) {
    Stream stream;
    EXPECT_THAT(
        stream.SendWindow({{"SamplesPerPixel", 1}, {"BitsPerSample", 8}, {"ImageWidth", 5}, {"LineAlignment", 4}},
                          List(Data({1, 2, 3, 4}), Data({5, 0, 0}), Data({0}), Data({6, 7, 8, 9, 10, 0, 0, 0, 11}))),
        ElementsAre("data 1 2 3 4", "data 5", "data 6 7 8 9 10 11"));
    EXPECT_THAT(stream.SendWindow({{"ImageWidth", 8}}, List(Data({1, 2, 3, 4, 5, 6, 7, 8}))),
                ElementsAre("data 1 2 3 4 5 6 7 8"));
}

TEST(ScanStream, GreyIsPackedLineByLine) {
    Stream stream;
    EXPECT_THAT(stream.SendWindow({{"SamplesPerPixel", 1}, {"BitsPerSample", 8}, {"ImageWidth", 5}, {"PackGrey", 1}},
                                  List(Data({0x12, 0x34, 0x56}), Data({0x78, 0x9A, 0xBC}))),
                ElementsAre("BitsPerSample=4", "data 19 87 144 176"));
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
        const auto result = stream.SendWindow({{"SamplesPerPixel", 3},
                                               {"BitsPerSample", test.bits},
                                               {"PhotoMetric", 2},
                                               {"ImageWidth", test.width},
                                               {"ColorReductMethod", 2}},
                                              List(Data(test.line)));
        EXPECT_THAT(result, ElementsAre("PhotoMetric=2", "SamplesPerPixel=1",
                                        test.bits == 1 ? "BitsPerSample=4" : "BitsPerSample=8", "PhotoMetric=3",
                                        "ColorMap=0", test.expected));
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
    EXPECT_THAT(stream.SendWindow({{"ThresholderMode", 3}, {"Brightness", 70}, {"Compression", 1}, {"ImageWidth", 16}},
                                  List(Data({1, 2}), Data({3, 4}))),
                ElementsAre("SamplesPerPixel=1", "BitsPerSample=1", "PhotoMetric=0", "XResolution=150/1",
                            "YResolution=150/1", "ImageWidth=8", "ImageLength=2", "Compression=1",
                            "PlanarConfiguration=1", "data 1 3"));
    EXPECT_THAT(opened, ElementsAre(0x3000000));
    EXPECT_THROW(stream.SendWindow({{"Brightness", 71}}, List(Data({1}))), int);
}
