// Both ways to a scanner, with the simulated one at the end
#include "driver/log/driver_log.h"
#include "driver/scsi/run_command.h"
#include "driver/scsi/sense_codes.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/thrown_code.h"
#include <fstream>
#include <gmock/gmock.h>
#include <thread>

using namespace testing;

namespace {

constexpr char Aspi[] = "SCSI 3", Sti[] = "STI - 0001";

class Connection : public StiDevice {
public:
    explicit Connection(const char* name = nullptr) {
        Initialize(0);
        if (name) Open(name);
    }
    bool MatchSTI(const std::string& device) override { return device.starts_with("ORVIK"); }
    void CheckError(int code, const unsigned char* request) override {
        try {
            StiDevice::CheckError(code, request);
        } catch (int failure) {
            if (failure != PixError::CommandFailed) throw;
            ReadSense(*this, sense);
            throw DecodeSense(sense).code;
        }
    }
    int Run(const ScsiRequest& request) {
        return ThrownCode([&] { RunCommand(*this, request); });
    }
    int TestUnitReady() { return Run(ScsiRequest::NoData(Command<TestUnitReadyCDB>())); }
    int Load() { return Run(ScsiRequest::NoData(Command<ObjectPositionCDB>())); }
    std::string GetProduct() {
        unsigned char answer[36];
        const int code = Run(ScsiRequest::Read(Command<InquiryCDB>(), answer));
        return code == 0 ? std::string(answer + 16, answer + 24) : std::to_string(code);
    }
    std::vector<std::string> List() {
        std::vector<std::string> names;
        std::string name, description;
        for (IterateBegin(); IterateNext(name, description);) names.push_back(name + description);
        return names;
    }
    Command<SenseData> sense;
};

struct ScsiConnection : Test {
    ScsiConnection() { platform::Reset(); }
    ~ScsiConnection() override { SetDriverLogMode(DriverLogMode::Off); }
};
struct EitherConnection : ScsiConnection, WithParamInterface<const char*> {
    platform::Scanner& scanner = GetParam() == Aspi ? platform::TheScanner() : platform::AddStillImageDevice();
};
INSTANTIATE_TEST_SUITE_P(Scsi, EitherConnection, Values(Aspi, Sti),
                         [](const auto& connection) { return std::string(connection.param).substr(0, 3); });

TEST_P(EitherConnection, CarriesCommandsAndData) {
    scanner.AddSheet();
    Connection connection(GetParam());
    EXPECT_EQ(connection.IsSti(), GetParam() == Sti);
    EXPECT_EQ(connection.GetProduct(), "TQ-7730X");
    EXPECT_EQ(connection.Load(), 0);

    Command<SetWindowData> window;
    window.Set<"WindowWidth">(1200);
    window.Set<"WindowLength">(120); // 300 x 30 dots of one byte
    window.Set<"ImageComposition">(2);
    window.Set<"BitsPerPixel">(8);
    EXPECT_EQ(connection.Run(ScsiRequest::Write(Command<SetWindowCDB>(), window)), 0);
    EXPECT_EQ(connection.Run(ScsiRequest::Write(Command<ScanCDB>(), Command<ScanData>(), 1)), 0);
    std::vector<unsigned char> image(10'000);
    Command<ReadImageCDB> read;
    read.Set<"TransferLength">(image.size());
    EXPECT_EQ(connection.Run(ScsiRequest::Read(read, image)), PixError::EndOfImage);
    EXPECT_EQ(connection.sense.Get<"dwInformationBytes">(), 1000);
    EXPECT_THAT(scanner.CommandNames(), HasSubstr("INQ, POS 1, WINDOW, SCAN, IMAGE"));
}

TEST_P(EitherConnection, TellsWhyACommandFailed) {
    Connection connection(GetParam());
    EXPECT_EQ(connection.Load(), PixError::NoPage); // no paper
    scanner.SetNotReady(2);
    EXPECT_EQ(connection.TestUnitReady(), PixError::NotReady);
    EXPECT_EQ(connection.TestUnitReady(), PixError::NotReady);
    EXPECT_EQ(connection.TestUnitReady(), 0);
    scanner.SetFault({"TUR", {0xB, 0x80, 0x00}});
    EXPECT_EQ(connection.TestUnitReady(), PixError::TimedOut);

    const unsigned char unknownLength[] = {0x65, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, longCommand[17]{};
    unsigned char data[6]{};
    scanner.ForgetCommands();
    EXPECT_EQ(connection.Run({unknownLength, DataPhase::Read, data}), PixError::Parameter);
    EXPECT_EQ(connection.Run({longCommand}), PixError::Parameter);
    EXPECT_EQ(connection.Run({{}, DataPhase::None}), PixError::NoMemory);
    EXPECT_EQ(connection.Run(ScsiRequest::Read(Command<InquiryCDB>(), Bytes())), PixError::NoMemory);
    EXPECT_THAT(scanner.Commands(), IsEmpty());
}

TEST_P(EitherConnection, SeveralThreadsTakeTurns) {
    Connection connection(GetParam()), other(GetParam() == Aspi ? Aspi : "None");
    std::vector<std::thread> threads;
    for (StiDevice* device : {&connection, &connection, &other})
        threads.emplace_back([&scanner = *device] {
            for (int i = 0; i < 50; ++i) {
                unsigned char answer[36];
                RunCommand(scanner, ScsiRequest::Read(Command<InquiryCDB>(), answer));
                RunCommand(scanner, ScsiRequest::NoData(Command<TestUnitReadyCDB>()));
            }
        });
    for (std::thread& thread : threads) thread.join();
}

TEST_F(ScsiConnection, FindsTheScannersOfABus) {
    platform::AddScanner({.adapter = 1, .target = 5}, "TQ-3410");
    Connection connection;
    EXPECT_THAT(connection.List(),
                ElementsAre("SCSI 3006ORVIK   TQ-7730X        0.02", "SCSI 1-5006ORVIK   TQ-3410         0.02"));
    connection.Open("SCSI 1-5:0");
    EXPECT_EQ(connection.GetProduct(), "TQ-3410 ");
    EXPECT_EQ(connection.GetHostAdapterId(), 1);
    EXPECT_EQ(connection.GetTargetId(), 5);

    connection.Initialize(1); // with logical units
    EXPECT_THAT(connection.List(), ElementsAre(StartsWith("SCSI 3:0"), StartsWith("SCSI 1-5:0")));

    for (const char* wrong :
         {"scsi 3", "SCSI", "SCSI ", "SCSI 3 ", "SCSI 3:", "SCSI 1-", "SCSI 1-2-3", "SCSI 300", "USB"})
        EXPECT_EQ(ThrownCode([&] { connection.Open(wrong); }), PixError::Parameter) << wrong;
}

TEST_F(ScsiConnection, FindsTheScannersAtTheUsbPort) {
    Connection connection;
    EXPECT_THAT(connection.List(), ElementsAre(StartsWith("SCSI 3")));
    platform::AddStillImageDevice(); // plugged in since
    platform::AddStillImageDevice({.internalName = "camera\\0009", .description = "A CAMERA"});
    platform::AddStillImageDevice(
        {.internalName = "x\\abcd", .description = "ORVIK TQ-3410 USB", .product = "TQ-3410", .largeTransfers = false});
    connection.Open("STI - abcd");
    EXPECT_EQ(connection.GetProduct(), "TQ-3410 ");
    EXPECT_THAT(connection.List(), ElementsAre("STI - 0001", "STI - abcd"));

    // Each name leads to its own scanner, also after the other one was open.
    connection.Open("STI - 0001");
    EXPECT_EQ(connection.GetProduct(), "TQ-7730X");
    connection.Open("sti - ABCD");
    EXPECT_EQ(connection.GetProduct(), "TQ-3410 ");
    EXPECT_EQ(ThrownCode([&] { connection.Open("STI - 0009"); }), PixError::NoConnection); // no scanner
    EXPECT_EQ(connection.GetProduct(), "-4437");

    platform::FreezeClock(); // somebody else has it, and waiting does not help
    Connection other("STI - 0001");
    EXPECT_EQ(ThrownCode([&] { connection.Open("STI - 0001"); }), PixError::NoConnection);
    EXPECT_THAT(connection.List(), ElementsAre("STI - abcd"));
    other.Open(Aspi);
    connection.Open("STI - 0001");

    platform::FailCreateDevice();
    connection.CloseStiDevice();
    EXPECT_EQ(ThrownCode([&] { connection.Open("STI - 0001"); }), PixError::NoConnection);
    EXPECT_EQ(connection.TestUnitReady(), PixError::NoConnection);
    EXPECT_THAT(connection.List(), ElementsAre(StartsWith("SCSI 3")));
}

TEST_F(ScsiConnection, AUsbScannerThatIsPluggedInAgain) {
    platform::AddStillImageDevice();
    Connection connection(Sti);
    platform::RemoveStillImageDevices();
    EXPECT_EQ(connection.TestUnitReady(), PixError::NoConnection);
    EXPECT_EQ(connection.TestUnitReady(), PixError::NoConnection);
    platform::AddStillImageDevice();
    EXPECT_EQ(connection.TestUnitReady(), 0);
}

TEST_F(ScsiConnection, OffersOnlyTheScannerWhoseKeyStartedTheProgram) {
    platform::AddStillImageDevice();
    platform::AddStillImageDevice({.internalName = "0002", .startedProgram = true});
    EXPECT_THAT(Connection().List(), ElementsAre("STI - 0002"));
}

TEST_F(ScsiConnection, OldSystemsHaveNoStillImage) {
    const struct {
        DWORD major, minor, family;
        bool hasIt;
    } systems[] = {{4, 0, VER_PLATFORM_WIN32_NT, false},
                   {5, 1, VER_PLATFORM_WIN32_NT, true},
                   {4, 0, VER_PLATFORM_WIN32_WINDOWS, false},
                   {4, 10, VER_PLATFORM_WIN32_WINDOWS, true},
                   {3, 11, VER_PLATFORM_WIN32s, false}};
    platform::AddStillImageDevice();
    for (const auto& [major, minor, family, hasIt] : systems) {
        platform::SetWindowsVersion(major, minor, family);
        EXPECT_THAT(Connection().List(), ElementsAre(StartsWith(hasIt ? "STI" : "SCSI"))) << major << "." << minor;
    }
}

TEST_F(ScsiConnection, WithoutAScanner) {
    platform::HoldKey(VK_SHIFT);
    platform::HoldKey(VK_CONTROL);
    Connection connection;
    EXPECT_EQ(connection.List().front(), "NoneSimulated Connection");
    connection.Open("none");
    unsigned char answer[36] = {1, 2, 3};
    EXPECT_EQ(connection.Run(ScsiRequest::Read(Command<InquiryCDB>(), answer)), 0);
    EXPECT_THAT(answer, Each(0));
    EXPECT_TRUE(connection.Match("FF", "1", 1));
    EXPECT_THAT(platform::TheScanner().Commands(), Each(Field(&platform::CommandRecord::name, "INQ"))); // the list's

    platform::RemoveLibrary("wnaspi32.dll");
    connection.Initialize(0);
    EXPECT_EQ(ThrownCode([&] { connection.Open(Aspi); }), PixError::NoConnection);
    EXPECT_EQ(connection.TestUnitReady(), PixError::NoConnection);
}

TEST_F(ScsiConnection, MatchesTheAnswerWithATemplate) {
    Connection connection(Aspi);
    const std::string answer = "060002021F0000104F5256494B20202054512D37373330582020202020202020302E3032";
    const std::string mask = "100000001111111111111111111111110000";
    std::string other = answer;
    other[2 * 20] = '4';
    EXPECT_TRUE(connection.Match(answer, mask, 36));
    EXPECT_FALSE(connection.Match(other, mask, 36));
    EXPECT_TRUE(connection.Match(other, mask.substr(0, 16), 36));
    EXPECT_FALSE(connection.Match("", mask, 36));
}

TEST_F(ScsiConnection, KnowsHowMuchACommandCarries) {
    const struct {
        WORD major, minor;
        platform::AspiAdapter adapter;
        unsigned limit;
        int asked;
    } cases[] = {
        {4, 60, {}, 65536, 65536},
        {4, 60, {.identifier = "ADPU160M"}, AspiDevice::NoLimit, 65536},
        {4, 60, {.pages = 1}, AspiDevice::NoLimit, 0},
        {4, 60, {.pages = 9}, 32768, 32768},
        {4, 1, {.largestTransfer = 0x8000}, AspiDevice::NoLimit, 0x8000},
    };
    for (const auto& [major, minor, adapter, limit, asked] : cases) {
        platform::SetAspiVersion(major, minor);
        platform::SetAspiAdapters(adapter);
        Connection connection(Aspi);
        EXPECT_EQ(connection.GetMaxTransfer(), limit) << adapter.identifier << adapter.pages;
        EXPECT_EQ(connection.AskMaxTransfer(0), asked) << adapter.identifier << adapter.pages;
    }
    platform::AddStillImageDevice();
    platform::AddStillImageDevice({.internalName = "0002", .largeTransfers = false});
    platform::AddStillImageDevice({.internalName = "0003", .largeTransfers = false, .largestTransfer = 0x4000});
    Connection connection;
    for (const auto& [name, asked] : {std::pair("STI - 0001", 0x100000), {"STI - 0002", 0}, {"STI - 0003", 0x4000}}) {
        connection.Open(name);
        EXPECT_EQ(connection.AskMaxTransfer(0), asked);
    }
}

TEST_F(ScsiConnection, AScannerThatVanishes) {
    Connection connection(Aspi);
    platform::RemoveScanner({});
    EXPECT_EQ(connection.TestUnitReady(), PixError::NoDevice);
    EXPECT_THAT(connection.List(), IsEmpty());
    platform::AddScanner({});
    connection.Open(Aspi);
    EXPECT_EQ(connection.TestUnitReady(), 0);
}

TEST_F(ScsiConnection, ACommandThatHangs) {
    platform::FreezeClock(); // each wait runs out at once
    Connection connection(Aspi);
    connection.SetTimeout(2500);
    platform::HangCommand("TUR");
    EXPECT_EQ(connection.TestUnitReady(), PixError::TimedOut);
    EXPECT_EQ(platform::AspiTimeout(), 3u); // whole seconds
    EXPECT_THAT(platform::Boxes(), IsEmpty());

    platform::HangCommand("TUR", true);
    platform::AnswerBox(IDRETRY);
    platform::AnswerBox(IDCANCEL);
    EXPECT_EQ(connection.TestUnitReady(), PixError::TimedOut);
    ASSERT_EQ(platform::Boxes().size(), 2u);
    EXPECT_EQ(platform::Boxes()[0].caption, "SCSI Command Hung");

    // Its late end is not taken for that of the next one.
    platform::HangCommand("INQ", true);
    platform::FinishHungCommands();
    EXPECT_EQ(connection.GetProduct(), "-4410");
    platform::FinishHungCommands();
    EXPECT_EQ(connection.GetProduct(), "TQ-7730X");
}

TEST_F(ScsiConnection, ACommandThatHangsWhileTheDriverEnds) {
    Connection connection(Aspi);
    connection.SetTimeout(30'000);
    platform::HangCommand("TUR");
    std::thread scan([&] { EXPECT_EQ(connection.TestUnitReady(), PixError::TimedOut); });
    while (platform::AspiTimeout() != 30) std::this_thread::yield(); // goes out just before the command
    const DWORD start = GetTickCount();
    connection.CancelCommand();
    scan.join();
    EXPECT_LT(GetTickCount() - start, 20'000u);
}

TEST_F(ScsiConnection, TracesAndTimesCommands) {
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    Connection connection(Aspi);
    CCommandStatistics statistics(true);
    const auto read = [&](size_t size) {
        std::vector<unsigned char> data(size);
        Command<ReadImageCDB> cdb;
        cdb.Set<"TransferLength">(size);
        return ThrownCode([&] { RunCommand(connection, ScsiRequest::Read(cdb, data), statistics); });
    };
    platform::TheScanner().AddSheet();
    connection.Load();
    RunCommand(connection, ScsiRequest::Write(Command<ScanCDB>(), Command<ScanData>(), 1), statistics);
    EXPECT_EQ(read(200), 0);
    EXPECT_EQ(read(100), 0);
    EXPECT_EQ(read(200), 0);
    platform::TheScanner().SetFault({"IMAGE", platform::PaperJam});
    EXPECT_EQ(read(200), PixError::Jam);
    ASSERT_EQ(statistics.GetEntries().size(), 2u);
    EXPECT_EQ(statistics.GetEntries()[0].bytes, 200u);
    EXPECT_EQ(statistics.GetEntries()[0].commands, 2u);
    EXPECT_EQ(statistics.GetEntries()[1].bytes, 100u);
    statistics.Report(nullptr);
    EXPECT_THAT(platform::Boxes().back().text, MatchesRegex("200 bytes x 2: total [0-9]+ ms: [0-9.]+ KB/s\r\n"
                                                            "100 bytes x 1: total [0-9]+ ms: [0-9.]+ KB/s\r\n"));

    char folder[MAX_PATH];
    GetTempPathA(sizeof folder, folder);
    std::ifstream file(platform::HostPath(folder + std::string("Bexa_Driver.LOG")));
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);)
        if (const size_t start = line.find("SCSI: "); start != line.npos) lines.push_back(line.substr(start));
    ASSERT_GE(lines.size(), 5u);
    EXPECT_EQ(lines[0], "SCSI: N: ObjectPositionCDB: 31 01 00 00 00 00 00 00 00 00 \r");
    EXPECT_EQ(lines[1], "SCSI: W: ScanCDB: 1B 00 00 00 01 00 \r");
    EXPECT_EQ(lines[2], "SCSI: w: ScanData: 00 \r");
    EXPECT_EQ(lines[3], "SCSI: R: ReadCDB: 28 00 00 00 00 00 00 00 C8 00 \r");
    EXPECT_THAT(lines[4], MatchesRegex("SCSI: r: ([0-9A-F]{2} ){118}\\.\\.\\. ([0-9A-F]{2} ){10}\r"));
    EXPECT_THAT(lines, Contains("SCSI: R: RequestSense: 03 00 00 00 0E 00\r"));
}

TEST(ScsiSense, TellsTheError) {
    const struct {
        int key, senseCode, code;
        bool losesPages;
    } cases[] = {{0, 0x0000, PixError::Unknown},
                 {1, 0x3A00, PixError::Unknown},
                 {2, 0x1234, PixError::NotReady},
                 {3, 0x3600, PixError::NoInk, true},
                 {3, 0x3A00, PixError::NoPage},
                 {3, 0x8001, PixError::CoverOpen, true},
                 {3, 0x8101, PixError::DoubleFeed, true},
                 {3, 0x8103, PixError::Unknown},
                 {3, 0x8104, PixError::Staple},
                 {4, 0x8001, PixError::Hardware},
                 {4, 0x8004, PixError::Hardware},
                 {4, 0x8005, PixError::Unknown},
                 {5, 0x2C00, PixError::WrongState},
                 {5, 0x2C01, PixError::ScannerParameter},
                 {5, 0x5500, PixError::ScannerMemoryFull},
                 {5, 0x3A00, PixError::NoPage},
                 {6, 0x2900, PixError::NotReady, true},
                 {6, 0x2800, PixError::Unknown},
                 {11, 0x8000, PixError::TimedOut},
                 {14, 0x3B0D, PixError::TooManySheets},
                 {14, 0x3B0E, PixError::TooFewSheets},
                 {15, 0x8000, PixError::Unknown}};
    for (const auto& [key, senseCode, code, losesPages] : cases) {
        Command<SenseData> sense;
        sense.Set<"SenseKey">(key);
        sense.Set<"wSenseCodeQualifier">(senseCode);
        const SenseMeaning meaning = DecodeSense(sense);
        EXPECT_EQ(meaning.code, code) << key << " " << std::hex << senseCode;
        EXPECT_EQ(meaning.losesPages, losesPages) << key << " " << std::hex << senseCode;
        sense.Set<"ILI">(1); // wins over any key
        EXPECT_EQ(DecodeSense(sense).code, PixError::EndOfImage);
    }
}

} // namespace
