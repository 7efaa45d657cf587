// Every message on purpose, in each state of the driver: it gets an answer or a code, and a refusal loses nothing.
#include "host/page.h"
#include "KorClassLib/throw_error.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"
#include "tests/hostile_host.h"
#include "tests/linked_driver.h"
#include <gmock/gmock.h>
#include <thread>

namespace {

enum class State { BeforeStart, NoScannerFound, ScannerBusy, BetweenPages, PagesWait };
constexpr const char* StateNames[] = {"BeforeStart", "NoScannerFound", "ScannerBusy", "BetweenPages", "PagesWait"};
void PrintTo(State state, std::ostream* out) { *out << StateNames[static_cast<int>(state)]; }
constexpr char Model[] = "Orvik TQ-7730X";
constexpr int Sheets = 3;

// A host that has brought its driver into a state
class Session {
public:
    explicit Session(State state) : m_State(state) {
        if (state == State::BeforeStart) return;
        if (state == State::NoScannerFound) {
            platform::RemoveScanner({});
            EXPECT_EQ(Send(Message::StartDriver), PixError::NoScanner);
        } else if (state == State::ScannerBusy) {
            m_OtherProgram = CreateMutexA(nullptr, FALSE, (std::string("KOR_MUTEX_TQ7730X-") + Model).c_str());
            EXPECT_EQ(Send(Message::StartDriver), PixError::DriverBusy);
        } else {
            ReadFirstPage();
        }
    }
    ~Session() { EndOtherProgram(); }

    int Send(Message message, intptr_t parameter1 = 0, intptr_t parameter2 = 0) { // the error, or 0
        return std::min(m_Host.SendNumber(message, parameter1, parameter2), 0);
    }

    // All that the host could lose
    std::vector<std::string> Belongings() {
        std::vector<std::string> all = {"pages ahead " + std::to_string(d.m_qScan.GetWindowsAhead())};
        if (IsScanning()) all.push_back("sheets out " + std::to_string(platform::TheScanner().Ejected().size()));
        for (const TagRegistryEntry& entry : d.m_Tags) {
            SDKTagBaseC& tag = *entry.tag;
            if (tag.IsInitialized())
                tag.ForEachVersion([&] { all.push_back(tag.GetVersionKey() + "=" + tag.StoredText()); });
        }
        return all;
    }

    // The host goes on as if nothing had happened.
    void ExpectAllOtherPages() {
        if (!IsScanning()) {
            EndOtherProgram();
            if (m_State == State::NoScannerFound) platform::AddScanner({}, "TQ-7730X");
            ReadFirstPage();
        }
        host::PageReader reader(m_Host);
        int pages = 1;
        for (host::Page page; reader.Read(page); ++pages) EXPECT_EQ(page.data.size(), page.LineBytes() * page.length);
        EXPECT_EQ(pages, Sheets);
    }

private:
    bool IsScanning() const { return m_State >= State::BetweenPages; }
    void EndOtherProgram() {
        if (m_OtherProgram) CloseHandle(std::exchange(m_OtherProgram, nullptr));
    }
    void ReadFirstPage() {
        m_Host.Start();
        m_Host.SetResolution(100);
        m_Host.Set("ImageLength", 50);
        m_Host.Set("ScanAhead", m_State == State::PagesWait);
        for (int sheet = 0; sheet < Sheets; ++sheet)
            platform::TheScanner().AddSheet({.length = platform::UnitsPerInch});
        host::Page page;
        EXPECT_TRUE(m_Reader.Read(page));
        while (d.m_bScanning) std::this_thread::yield();
    }

    const State m_State;
    const FreshMachine m_Machine{[] { platform::FreezeClock(); }};
    LinkedDriver m_Host;
    host::PageReader m_Reader{m_Host};
    SDKDriverBaseC& d = m_Host.Inside();
    HANDLE m_OtherProgram = nullptr;
};

// What a parameter of that kind may be; the wrong ones first
std::vector<intptr_t> Parameters(hostile::Kind kind) {
    constexpr intptr_t Nowhere = 1, AllTags = 0, UnknownTag = 0x7FF0, NinthValue = 9 << 16;
    static std::vector<int> buffer(0x4000, 1);
    static const ModuleRecord noModule{};
    const auto address = [](auto* memory) { return reinterpret_cast<intptr_t>(memory); };
    switch (kind) {
    case hostile::Setting: return {UnknownTag, IdOf("ScanType") | NinthValue, AllTags, IdOf("Brightness")};
    case hostile::Text: return {Nowhere, address(Model)};
    case hostile::Buffer: return {Nowhere, address(buffer.data())};
    case hostile::Module: return {Nowhere, address(&noModule)};
    case hostile::Writer:
        return {0, address(+[](const char*, const char*, const char*, const char*) { return PixError::CannotWrite; })};
    case hostile::Reader:
        return {0, address(+[](const char*, const char*, const char*, char*, int, const char*) {
                    return PixError::CannotRead;
                })};
    default: return {1};
    }
}

// Once the driver has taken one of these, it is in another state.
bool LeavesTheState(Message message) {
    using enum Message;
    constexpr Message Steps[] = {StartDriver, NewStack, NewPage, NewZone, StartPage, IsPaperLoaded, ScanAheadClear};
    return std::ranges::count(Steps, message) > 0;
}

// With all parameters, unless one leaves the state. Answers whether the state is still the same.
bool SendOnPurpose(Session& session, const hostile::Message& message) {
    std::vector<std::string> before = session.Belongings();
    for (const intptr_t parameter1 : Parameters(message.first))
        for (const intptr_t parameter2 : Parameters(message.second)) {
            SCOPED_TRACE(testing::Message()
                         << std::hex << message.number << " (" << parameter1 << ", " << parameter2 << ")");
            const int code = session.Send(Message(message.number), parameter1, parameter2);
            if (code == 0 && LeavesTheState(Message(message.number))) return false;
            std::vector<std::string> after = session.Belongings();
            if (code != 0) {
                EXPECT_TRUE(hostile::IsErrorCode(code)) << code;
                EXPECT_THAT(after, testing::ContainerEq(before)) << code;
            }
            before = std::move(after);
        }
    return true;
}

class EveryMessage : public testing::TestWithParam<State> {};

TEST_P(EveryMessage, IsAnsweredAndLosesNothing) {
    // The end of a stack that is not open drops the pages that wait, and says so.
    const auto isTried = [](Message message) {
        return message > Message{} && message != Message::NewDriver &&
               !(message == Message::EndStack && GetParam() == State::PagesWait);
    };
    for (const hostile::Message& message : hostile::Messages) {
        if (!LeavesTheState(Message(message.number))) continue;
        Session session(GetParam());
        if (SendOnPurpose(session, message)) session.ExpectAllOtherPages();
    }
    Session session(GetParam());
    for (const hostile::Message& message : hostile::Messages)
        if (isTried(Message(message.number)) && !LeavesTheState(Message(message.number)))
            SendOnPurpose(session, message);
    session.ExpectAllOtherPages();
}

INSTANTIATE_TEST_SUITE_P(Driver, EveryMessage,
                         testing::Values(State::BeforeStart, State::NoScannerFound, State::ScannerBusy,
                                         State::BetweenPages, State::PagesWait),
                         testing::PrintToStringParamName());

} // namespace
