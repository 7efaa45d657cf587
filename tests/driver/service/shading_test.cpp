// Shading data from the scanner, and the file of records that keeps them
#include "driver/Bexa/chunk_file.h"
#include "driver/Bexa/shading.h"
#include "tests/driver/started_driver.h"
#include "tests/file_content.h"
#include "tests/hex.h"

using namespace std::string_literals;
using testing::Each, testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

namespace {

using Line = std::vector<unsigned char>;

struct RecordFile : testing::Test {
    static constexpr char Path[] = "C:\\records.dat";
    RecordFile() { platform::Reset(); }

    void Open(const std::string& content) {
        file.Close();
        std::ofstream(platform::HostPath(Path), std::ios::binary) << content;
        ASSERT_TRUE(file.Open(Path));
    }
    static std::string Record(char type, char name, const std::string& data) {
        return std::string{type, name, 0, 0, 0, 1, 0, 0, 0, char(data.size()), 0, 0, 0} + data;
    }
    const std::string header = "\x04\x03\x02\x01";
    const Line data{'n', 'e', 'w'};
    CChunkFile file;
};

struct Shading : StartedDriver {
    static constexpr char Path[] = "C:\\Program Files\\Orvik Electronics\\TQ7730X\\Shading3.dat";

    std::vector<platform::CommandRecord> TakeReads() {
        std::vector<platform::CommandRecord> reads = scanner.Commands();
        std::erase_if(reads, [](const auto& command) { return command.name != "SHADING"; });
        scanner.ForgetCommands();
        return reads;
    }
    void Adjust(unsigned char stamp) { // as the adjustment program leaves the scanner
        const std::uint8_t sendServiceData[] = {0x2A, 0, 0x8C, 0, 0, 0, 0, 0, 0x80, 0};
        std::uint8_t data[128]{};
        data[66] = stamp;
        ASSERT_TRUE(scanner.Execute(sendServiceData, platform::Direction::Write, data, sizeof data).good);
    }
};

} // namespace

TEST_F(RecordFile, FindsTheFirstOfATypeAndFraction) {
    Open(header + Record(7, 30, "") + Record(9, 60, "no") + Record(7, 60, "ab") + Record(7, 60, "cd"));
    EXPECT_EQ(file.GetHeader(), 0x01020304u);
    Line buffer(3, '-');
    EXPECT_TRUE(file.ReadRecord(buffer, 7, {120, 2}));
    EXPECT_THAT(buffer, ElementsAre('a', 'b', '-'));
    EXPECT_FALSE(file.ReadRecord(Bytes(buffer).first(1), 7, {60, 1}));
    EXPECT_TRUE(file.Find(7, {30, 1}));
    EXPECT_FALSE(file.Find(9, {30, 1}));
}

TEST_F(RecordFile, ReplacesAllOfThatNameOrNone) {
    const std::string before = header + Record(7, 60, "ab") + Record(9, 60, "stays") + Record(7, 60, "cd");
    Open(before);
    platform::FailFileCalls(platform::FileCall::Write, ERROR_ACCESS_DENIED);
    EXPECT_FALSE(file.ReplaceRecord(data, 7, {60, 1}));
    EXPECT_EQ(FileContent(Path), before);

    platform::FailFileCalls(platform::FileCall::Write, 0);
    EXPECT_TRUE(file.ReplaceRecord(data, 7, {60, 1}));
    EXPECT_EQ(FileContent(Path), header + Record(9, 60, "stays") + Record(7, 60, "new"));
}

TEST_F(RecordFile, ADamagedEndIsNotFoundAndIsWrittenOver) {
    const std::string sound = header + Record(9, 60, "stays"), record = Record(7, 60, "a long old line");
    const std::pair<std::string, std::string> files[] = {
        // what is there, what stays of it
        {"", "\0\0\0\0"s},
        {"\x04\x03", "\x04\x03\0\0"s},
        {header, header},
        {sound + record.substr(0, 9), sound},
        {sound + record.substr(0, record.size() - 1), sound},
        {sound + record.substr(0, 9) + "\xF3\xFF\xFF\xFF", sound}}; // its size leads back to itself
    for (const auto& [content, kept] : files) {
        SCOPED_TRACE(testing::PrintToString(content));
        Open(content);
        EXPECT_FALSE(file.Find(7, {60, 1}));
        EXPECT_TRUE(file.ReplaceRecord(data, 7, {60, 1}));
        EXPECT_EQ(FileContent(Path), kept + Record(7, 60, "new"));
    }
}

TEST(ShadingData, PairsAreTakenApart) {
    Line even{1, 2, 3, 4, 5, 6}, odd{1, 2, 3, 4, 5};
    ConvertShadingData(even);
    ConvertShadingData(odd);
    EXPECT_THAT(even, ElementsAre(1, 3, 5, 2, 4, 6));
    EXPECT_THAT(odd, ElementsAre(1, 2, 3, 4, 5));
}

TEST_F(Shading, IsReadOnceAndThenFoundInTheFile) {
    const std::tuple<int, int, const char*> rows[] = {{ShadingData::Black, 600, "28 00 90 00 00 3C"},
                                                      {ShadingData::Gray, 240, "28 00 91 00 07 18"},
                                                      {ShadingData::ColorR, 150, "28 00 91 00 0C 0F"},
                                                      {ShadingData::DropOutG, 150, "28 00 91 00 0A 0F"},
                                                      {ShadingData::ColorB, 100, "28 00 91 00 09 0A"}};
    for (const auto& [type, dpi, command] : rows) {
        SCOPED_TRACE(command);
        const Line line = driver.ShadingReadEx(type, dpi);
        EXPECT_THAT(line, SizeIs(2 * driver.GetByteSync({.resolution = dpi})));
        EXPECT_THAT(line, Each(type == ShadingData::Black ? 0x00 : 0xFF));
        EXPECT_EQ(driver.ShadingReadEx(type, dpi), line);
        const auto reads = TakeReads();
        ASSERT_THAT(reads, SizeIs(1));
        EXPECT_THAT(ToHex(reads[0].cdb), testing::StartsWith(command));
    }
    const size_t size = FileContent(Path).size();
    EXPECT_THAT(driver.ShadingRead(ShadingData::DropOutR, 150), Not(IsEmpty()));
    EXPECT_EQ(FileContent(Path).size(), size) << "it takes the record of red";
}

TEST_F(Shading, FailuresGiveNoLine) {
    EXPECT_THAT(driver.ShadingReadEx(ShadingData::DropOutB + 1, 100), IsEmpty());
    EXPECT_THAT(TakeReads(), IsEmpty());
    scanner.SetFault({"SHADING", {4, 0x80, 0x03}});
    EXPECT_THAT(driver.ShadingRead(ShadingData::Gray, 100), IsEmpty());
    EXPECT_EQ(FileContent(Path), "");

    CKorFile otherWriter(Path);
    ASSERT_TRUE(otherWriter.Open());
    EXPECT_THAT(driver.ShadingRead(ShadingData::Gray, 100), IsEmpty());
}

TEST_F(Shading, IsLoadedAnewWhenTheStampHasChanged) {
    const ShadingData& data = driver.m_ShadingData;
    for (const unsigned char stamp : {1, 2}) {
        Adjust(stamp);
        LoadShadingTable(driver);
        EXPECT_THAT(TakeReads(), Not(IsEmpty()));
        EXPECT_EQ(FileContent(Path).substr(0, 4), (std::string{0, char(stamp), 0, 0}));
        LoadShadingTable(driver);
        EXPECT_THAT(TakeReads(), IsEmpty());
    }
    EXPECT_EQ(data.resolution, Rational(100));
    EXPECT_THAT(data.lines[ShadingData::DropOutB], SizeIs(2 * data.lineLength));
    EXPECT_THAT(data.lines[ShadingData::DropOutB + 1], IsEmpty());
}

// After an adjustment the scanner refuses one line: the one from before it is no longer kept.
TEST_F(Shading, OfAnEarlierAdjustmentIsNotFound) {
    for (const unsigned char stamp : {1, 2}) {
        Adjust(stamp);
        CheckShadingChanged(driver);
        if (stamp == 1) driver.ShadingRead(ShadingData::Gray, 100);
        driver.ShadingRead(ShadingData::Black, 100);
    }
    TakeReads();
    EXPECT_THAT(driver.ShadingReadEx(ShadingData::Black, 100), Not(IsEmpty()));
    EXPECT_THAT(TakeReads(), IsEmpty());
    EXPECT_THAT(driver.ShadingReadEx(ShadingData::Gray, 100), Not(IsEmpty()));
    EXPECT_THAT(TakeReads(), SizeIs(1));
}
