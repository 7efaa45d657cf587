// A host that sends messages from within the driver's callbacks, at any moment of a scan: each is answered, and the
// next scan is complete.
#include "host/page.h"
#include "KorClassLib/throw_error.h"
#include "platform/makers/korpanel_operator.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_base.h"
#include "tests/environment.h"
#include "tests/hostile_host.h"
#include "tests/linked_driver.h"
#include "tests/watchdog.h"
#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <random>
#include <sstream>

namespace {

enum class Callback { Yield, NextModule, Viewer, Dialog, SettingsFile };
constexpr const char* CallbackNames[] = {"yield", "next module", "viewer", "dialog", "settings file"};
constexpr const char* Jobs[] = {"ScanAhead=0", "ScanAhead=1, ScanType=4", "TagBlankSkip=1, ScanAhead=0",
                                "TagBlankSkip=1, ScanAhead=1", "ScanAhead=0, TagAutoSize=1, ScanType=4"};

struct Sent {
    int message;
    intptr_t parameter1;
};

struct Case {
    Callback callback;
    int moment; // which call of it
    std::string job;
    std::vector<Sent> messages;
};
std::string Describe(const Case& c) {
    std::ostringstream text;
    text << CallbackNames[int(c.callback)] << " " << c.moment << " (" << c.job << "):" << std::hex;
    for (const Sent& sent : c.messages) text << " " << sent.message << "(" << sent.parameter1 << ")";
    return text.str();
}

class Host {
public:
    explicit Host(const Case& c) : m_Case(c) {
        s_Current = this;
        Create();
    }
    ~Host() { s_Current = nullptr; }

    void Run() {
        PutSheets();
        m_IsActive = true;
        if (m_Case.callback == Callback::Dialog) {
            platform::UseDialog([this](HWND) { Called(Callback::Dialog); });
            constexpr Message Dialogs[] = {Message::SetDialog, Message::ExtendedDialog, Message::AreaDialog,
                                           Message::MoreDialog, Message::ConfigureDialog};
            Send(int(Dialogs[m_Case.moment % std::size(Dialogs)]));
        }
        if (m_Case.callback == Callback::Viewer)
            for (int side = 0; side < 8; ++side)
                platform::panel::UseViewer([this](platform::panel::Viewer&) {
                    if (!m_Driver->Inside().m_bScanning) Called(Callback::Viewer); // else the host's thread is free
                    return 0;
                });
        if (m_Case.callback == Callback::SettingsFile) {
            m_Driver->Send(Message::SaveFileEx, reinterpret_cast<intptr_t>(WriteSetting));
            m_Driver->Send(Message::RestoreFileEx, reinterpret_cast<intptr_t>(ReadSetting));
        }
        for (int page = 0; page < 3; ++page) {
            for (const int message : {0x604, 0x511, 0x512, 0x513, 0x603, 0x602, 0x602, 0x602})
                if (Send(message, message == 0x602 ? 20'000 : 1) < 0) break;
            for (const int message : {0x533, 0x532, 0x531}) Send(message);
        }
        m_IsActive = false;
    }

    std::string NextScan() {
        if (m_IsEnded) Create();
        for (int level = 0; level < 3; ++level) Send(0x531);
        Send(0x606);
        m_Driver->SetNextModule({});
        Prepare();
        m_Driver->Set("YieldProc", 0);
        if (m_Case.callback == Callback::Viewer) m_Driver->Set("TagPreScan", 0);
        PutSheets();
        std::string pages;
        try {
            host::PageReader reader(*m_Driver);
            for (host::Page page; reader.Read(page);) {
                const auto sum = page.data.empty() ? 0 : page.data[page.data.size() / 2];
                pages += std::to_string(page.photometric == 0 ? 255 - sum : sum) +
                         (page.data.size() == page.LineBytes() * page.length ? " " : "! ");
            }
        } catch (const host::DriverError& error) {
            pages += error.what() + std::to_string(error.code);
        }
        return pages;
    }

    std::vector<std::string> wrong;

private:
    void Create() {
        m_Driver.emplace();
        m_IsEnded = false;
        m_Driver->Start();
        Prepare();
        m_Driver->Set("YieldProc", reinterpret_cast<intptr_t>(+[] { return s_Current->Called(Callback::Yield), 0; }));
        m_Driver->SetNextModule({Listen, 0, m_Driver->Record(), 0});
        if (m_Case.callback == Callback::Viewer) m_Driver->Set("TagPreScan", 1);
    }
    void Prepare() {
        m_Driver->Send(Message::SetDefault, 0);
        m_Driver->SetResolution(100);
        m_Driver->SetNumbers("BitsPerSample=8, ImageWidth=104, ImageLength=64");
        m_Driver->SetNumbers(m_Case.job);
        platform::FreezeClock();
    }
    void PutSheets() {
        platform::Advance(3000);
        platform::Scanner& scanner = platform::TheScanner();
        scanner.EmptyFeeder();
        for (const std::uint8_t grey : {50, 100}) {
            platform::Sheet sheet{.width = 12 * platform::UnitsPerInch, .length = platform::UnitsPerInch * 2 / 3};
            for (const std::uint8_t side : {grey, std::uint8_t(grey + 20)})
                sheet.pictures[side != grey] = std::make_shared<platform::Bitmap>(1, 1, 1, std::vector{side});
            scanner.AddSheet(std::move(sheet));
        }
    }

    static int Listen(InstanceRecord* self, int message, intptr_t, intptr_t parameter2) {
        if (message >= 0x511 && message <= 0x513) *reinterpret_cast<ModuleRecord*>(parameter2) = {Listen, 0, self, 0};
        if (s_Current) s_Current->Called(Callback::NextModule);
        return 0;
    }

    static int WriteSetting(const char*, const char*, const char*, const char*) {
        s_Current->Called(Callback::SettingsFile);
        return 0;
    }
    static int ReadSetting(const char*, const char*, const char*, char* value, int, const char*) {
        s_Current->Called(Callback::SettingsFile);
        return *value = 0;
    }

    void Called(Callback callback) {
        if (!m_IsActive || callback != m_Case.callback) return;
        if (m_nCalls++ != m_Case.moment && callback != Callback::Dialog) return;
        m_IsActive = false; // the messages that it sends are no moments
        for (const Sent& sent : m_Case.messages) Send(sent.message, sent.parameter1);
        m_IsActive = true;
    }

    int Send(int message, intptr_t parameter1 = 0) {
        static std::vector<int> buffer(0x4000 + 4);
        if (m_IsEnded) return 0;
        if (message == 0x530) {
            m_IsEnded = true;
            return m_Driver->End();
        }
        const int code = m_Driver->Send(Message(message), parameter1, buffer.data());
        if (code < 0 && !hostile::IsErrorCode(code)) wrong.push_back(std::to_string(message));
        return code;
    }

    static inline Host* s_Current = nullptr;
    const Case m_Case;
    const FreshMachine m_Machine{[this] {
        if (m_Case.callback == Callback::Viewer) platform::InstallLibrary(korpanel::FileName);
    }};
    std::optional<LinkedDriver> m_Driver;
    bool m_IsActive = false, m_IsEnded = false;
    int m_nCalls = 0;
};

Case Draw(std::mt19937& random) {
    const auto pick = [&](const auto& list) { return list[random() % std::size(list)]; };
    constexpr int Scans[] = {0x511, 0x512, 0x513, 0x520, 0x521, 0x522, 0x523, 0x530,
                             0x531, 0x532, 0x533, 0x600, 0x602, 0x603, 0x604, 0x606};
    Case c{Callback(random() % std::size(CallbackNames)), int(random() % 30), pick(Jobs), {}};
    if (c.callback == Callback::Viewer) c.moment %= 4;
    if (c.callback == Callback::SettingsFile) c.moment *= 24; // it has some 700 calls
    for (int count = 1 + random() % 3; count > 0; --count) {
        int message = random() % 4 ? pick(Scans) : pick(hostile::Messages).number;
        if (message == 0x510 || message == -1 || message == 0x348 || message == 0x349) message = 0x604;
        const bool isPage = message >= 0x600 && message <= 0x606;
        const bool isSetting = message >= 0x310 && message <= 0x415;
        c.messages.push_back(
            {message, message == 0x602 ? (random() % 2 ? 60'000 : 1000)
                      : isPage         ? 1
                      : isSetting
                          ? IdOf(pick(std::to_array({"Brightness", "ScanType", "Window", "ScanAhead", "XResolution"})))
                          : 0});
        if (message >= 0x346 && message <= 0x347) c.messages.back().parameter1 = 0;
    }
    return c;
}
} // namespace

TEST(MessagesFromWithinCallbacks, AreAnsweredAndSpoilNoScan) {
    std::map<std::string, std::string> complete;
    const int first = NumberFromEnvironment("CALLBACKS_SEED", 140),
              count = NumberFromEnvironment("CALLBACKS_COUNT", 20);
    for (int seed = first; seed < first + count; ++seed) {
        std::mt19937 random(seed);
        const Case c = Draw(random);
        const std::string what = std::to_string(seed) + ": " + Describe(c);
        SCOPED_TRACE(what);
        const Watchdog watchdog(what);
        if (std::getenv("CALLBACKS_SEED")) std::cerr << what << std::endl;
        if (!complete.contains(c.job)) {
            Host good({Callback::Yield, -1, c.job, {}});
            good.Run();
            complete[c.job] = good.NextScan();
            std::cout << c.job << ": " << complete[c.job] << "\n";
        }
        Host host(c);
        host.Run();
        EXPECT_TRUE(host.wrong.empty());
        EXPECT_EQ(host.NextScan(), complete[c.job]);
    }
}
