// Whole scans: a host that behaves, and hosts and drivers that do not. Whatever happened, the next scan must work.
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::Contains;

namespace {

struct ScanningHost : TestHost {
    size_t oddBytes = 0; // asked for beyond a line
    ~ScanningHost() { driver->m_lpfnYield = nullptr; }
    void Load(int pages, ScriptedPage page = {}) { driver->feeder.assign(pages, page); }
    void Set(int id, int value) { ASSERT_EQ(Send(Message::SetLong, id, value), 0); }
    int Ask() {
        int answer = -1;
        return Send(Message::IsPaperLoaded, 1, &answer) ? -1 : answer;
    }
    // The error code of the packed answer; 0 when there is none
    int Code(Message message) {
        ModuleRecord module;
        const int answer = Send(message, 0, &module);
        return answer < 0 ? static_cast<int>(answer >> 16) : 0;
    }
    // Open stack, page and zone
    int Open() {
        for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone})
            if (const int code = Code(message)) return code;
        return 0;
    }
    // The window's lines as text, "0123", each checked to be whole; then the code that ended it
    std::string Read(size_t lineBytes = 8) {
        std::string all, lines;
        std::string buffer(lineBytes + oddBytes, 0);
        int answer;
        while ((answer = Send(Message::Data, static_cast<int>(buffer.size()), buffer.data())) > 0)
            all.append(buffer, 0, answer);
        for (size_t i = 0; i < all.size(); i += lineBytes) {
            EXPECT_EQ(all.substr(i, lineBytes), std::string(lineBytes, all[i]));
            lines += static_cast<char>('0' + all[i]);
        }
        const int code = static_cast<int>(answer >> 16);
        return code == PixError::EndOfZone ? lines : lines + " " + std::to_string(code);
    }
    int Close() {
        for (const Message message : {Message::EndZone, Message::EndPage}) EXPECT_EQ(Code(message), 0);
        return Code(Message::EndStack);
    }
    std::string ScanPage(size_t lineBytes = 8) {
        if (const int code = Open()) return std::to_string(code);
        std::string result = Read(lineBytes);
        if (const int code = Close()) result += " " + std::to_string(code);
        return result;
    }
    void ExpectGoodScan(const std::string& after) {
        driver->AtStep([](const std::string&) {});
        driver->m_lpfnYield = nullptr;
        Load(2);
        EXPECT_EQ(ScanPage(), "0123") << after;
        EXPECT_EQ(Ask(), 2) << after;
        EXPECT_EQ(ScanPage(), "0123") << after;
        EXPECT_EQ(Ask(), 1) << after;
    }
};

enum Stages { None = 0, Custom = 1, Chain = 2, Post = 4 };
void UseStages(TestDriver& driver, int stages) {
    driver.m_bUseAdditionalFilterThread = stages & Custom;
    driver.m_bUsePostFilterThread = stages & Post;
    driver.m_lRotationMode = stages & Chain ? 1 : 0;
    driver.TagSetLong(IdOf("DataOrientation"), 0, stages & Chain ? 2 : 1);
}
} // namespace

TEST(ScanSession, PagesReachTheHostThroughEveryStage) {
    for (int stages : {int{None}, int{Custom}, int{Chain}, Custom | Chain | Post}) {
        ScanningHost host;
        host.oddBytes = 3;
        UseStages(*host.driver, stages);
        for (ScriptedPage page : {ScriptedPage{4, 8}, ScriptedPage{2, 40'000}}) {
            host.Load(2, page);
            const std::string lines = std::string("0123").substr(0, page.lines);
            EXPECT_EQ(host.Ask(), 2) << stages;
            EXPECT_EQ(host.ScanPage(page.lineBytes), lines) << stages;
            EXPECT_EQ(host.ScanPage(page.lineBytes), lines) << stages;
            EXPECT_EQ(host.Ask(), 1) << stages;
            EXPECT_EQ(host.ScanPage(), "-4401") << stages;
        }
    }
}

TEST(ScanSession, ScanAheadGoesOnWhileTheHostReads) {
    for (int stages : {int{None}, int{Custom}}) {
        ScanningHost host;
        UseStages(*host.driver, stages);
        host.Set(IdOf("ScanAhead"), 1);
        host.Load(12);
        for (int page = 0; page < 12; ++page) {
            EXPECT_EQ(host.Ask(), 2) << page;
            EXPECT_EQ(host.ScanPage(), "0123") << page;
        }
        EXPECT_EQ(host.Ask(), 1);
        EXPECT_EQ(std::ranges::count(host.driver->Steps(), "ScanBatchStart"), 1);
    }
}

TEST(ScanSession, ANextModuleMayAnswerWhatItLikesButErrors) {
    ScanningHost host;
    const ModuleRecord next{[](InstanceRecord*, int, intptr_t, intptr_t) { return 1; }, 0, nullptr, 0};
    host.Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&next));
    host.driver->AtStep([&queue = host.driver->m_qScan, blocks = 0](const std::string& step) mutable {
        if (step != "ScanReadData" || ++blocks != 2) return;
        queue.PutBuffer(std::make_unique<SDKMsgTagLongC>(IdOf("Brightness"), 1));
        queue.PutBuffer(std::make_unique<SDKMsgBardataReadyC>());
    });
    host.Load(1);
    EXPECT_EQ(host.ScanPage(), "0123");
}

// The settings that the host made last are those that the next page is scanned with, however quickly it follows.
TEST(ScanSession, AQuickNextPageHasItsOwnSettings) {
    ScanningHost host;
    std::atomic<int> seen = -1;
    host.driver->AtStep([&](const std::string& step) {
        if (step == "ScanPageStart") seen = host.driver->TagGetLong(IdOf("Brightness"));
    });
    for (int page = 0; page < 60; ++page) {
        host.Load(1, {1, 8});
        host.Set(IdOf("Brightness"), page);
        if (page % 2) {
            EXPECT_EQ(host.Ask(), 2);
        }
        EXPECT_EQ(host.Open(), 0);
        EXPECT_EQ(seen, page);
        EXPECT_EQ(host.Read(), "0");
        if (page % 3) {
            EXPECT_EQ(host.Close(), 0);
        }
    }
}

TEST(ScanSession, ErrorOfAnyStepReachesTheHostOnce) {
    struct Case {
        const char* step;
        const char* page; // what the host gets
    };
    for (int stages : {int{None}, int{Custom}, int{Chain}}) {
        for (const Case& test : std::initializer_list<Case>{
                 {"ScanBatchStart", "-4426"},
                 {"ScanPageStart", "-4426"},
                 {"ScanForwardTags", "-4426"}, // no window was opened yet
                 {"ScanReadData", " -4426"},
                 {"ScanPageFinish", "0123 -4426"},
                 {"ScanBatchFinish", "0123"}, // the page is complete
             }) {
            ScanningHost host;
            UseStages(*host.driver, stages);
            host.Load(3);
            host.driver->FailAt(test.step, PixError::Jam);
            const std::string page = host.ScanPage();
            if (stages == None) {
                EXPECT_EQ(page, test.page) << test.step;
            }
            if (std::string(test.step) != "ScanBatchFinish") {
                EXPECT_THAT(page, testing::EndsWith("-4426")) << test.step << stages;
            }
            host.ExpectGoodScan(test.step);
        }
    }
}

TEST(ScanSession, AnyExceptionOfTheScanThreadBecomesACode) {
    ScanningHost host;
    host.Load(1);
    host.driver->AtStep([](const std::string& step) {
        if (step == "ScanReadData") throw std::bad_alloc();
    });
    EXPECT_EQ(host.ScanPage(), " -4500");
    host.ExpectGoodScan("no memory");
}

// Clearing the scan ahead, an early end of the zone, and the end of the driver: each in every state and with a thread
// that waits for room
TEST(ScanSession, AScanCanEndInEveryState) {
    enum State { Idle, PageAsked, PageOpen, Tags, Data };
    const auto bringTo = [](ScanningHost& host, State state) {
        host.Load(8, {50, 8});
        host.Set(IdOf("ScanAhead"), 1);
        host.driver->m_dwQueueByteLimit = 100;
        char buffer[20];
        if (state >= PageAsked) host.Ask();
        if (state >= PageOpen) {
            EXPECT_EQ(host.Open(), 0);
        }
        if (state >= Tags) {
            EXPECT_EQ(host.Send(Message::ForwardTags), 0);
        }
        if (state >= Data) {
            EXPECT_EQ(host.Send(Message::Data, sizeof buffer, buffer), 20);
        }
    };
    for (int stages : {int{None}, Custom | Post, int{Chain}})
        for (State state : {Idle, PageAsked, PageOpen, Tags, Data}) {
            ScanningHost host;
            UseStages(*host.driver, stages);
            for (const Message message : {Message::ScanAheadClear, Message::EndZone, Message::EndStack}) {
                bringTo(host, state);
                EXPECT_EQ(host.Send(message) >> 16, 0) << state;
                EXPECT_EQ(host.driver->m_hScanThread, nullptr) << state;
                host.Set(IdOf("ScanAhead"), 0);
                host.ExpectGoodScan("state " + std::to_string(state));
            }
            bringTo(host, state);
        }
}

TEST(ScanSession, TheHostsCallbackCancels) {
    ScanningHost host;
    host.Load(2);
    host.driver->AtStep([&](const std::string& step) {
        while (step == "ScanReadData" && !host.driver->m_bScanCancel) Sleep(1);
    });
    host.driver->m_lpfnYield = [] { return int{PixError::Cancelled}; };
    EXPECT_EQ(host.Open(), PixError::Cancelled);
    host.driver->m_lpfnYield = nullptr;
    EXPECT_EQ(host.Open(), 0);
    host.driver->m_lpfnYield = [] { return int{PixError::Cancelled}; };
    EXPECT_EQ(host.Read(), " -4526");
    EXPECT_THAT(host.driver->Steps(), Contains("ScanCancel"));
    host.ExpectGoodScan("cancel");
}

TEST(ScanSession, TheHostsCallbackMayClearTheScanItself) {
    static ScanningHost* current;
    ScanningHost host;
    current = &host;
    host.Load(1);
    host.driver->AtStep([&](const std::string& step) {
        while (step == "ScanReadData" && !host.driver->m_bScanCancel) Sleep(1);
    });
    EXPECT_EQ(host.Open(), 0);
    host.driver->m_lpfnYield = [] { return current->Send(Message::ScanAheadClear); };
    EXPECT_EQ(host.Read(), " -4526");
    host.ExpectGoodScan("clear from inside");
}

// The host closes the zone before it has heard of the error that ended the scan.
TEST(ScanSession, AnErrorThatNobodyFetchedEndsTheDrain) {
    ScanningHost host;
    host.Load(1);
    host.driver->FailAt("ScanReadData", PixError::Jam);
    EXPECT_EQ(host.Open(), 0);
    EXPECT_EQ(host.Send(Message::ForwardTags), 0);
    EXPECT_EQ(host.Close(), 0);
    host.ExpectGoodScan("held error");
}

// A reader that gives up leaves a scan thread that waits for room, and messages that belong to no page.
TEST(ScanSession, NothingOfABrokenScanReachesTheNextPage) {
    for (int stages : {int{None}, int{Custom}}) {
        ScanningHost host;
        UseStages(*host.driver, stages);
        host.Load(3);
        host.driver->m_dwQueueByteLimit = 10;
        std::atomic<bool> isBroken = true;
        host.driver->AtStep([&](const std::string& step) {
            if (isBroken && step == "ScanReadData") host.driver->m_qScan.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
        });
        EXPECT_EQ(host.Open(), 0);
        EXPECT_EQ(host.Read(), " -4433");
        isBroken = false;
        EXPECT_EQ(host.ScanPage(), "0123");
        host.ExpectGoodScan("broken order");
    }
}

TEST(ScanSession, ClearingTellsOfTheWindowsDroppedBefore) {
    ScanningHost host;
    host.Set(IdOf("ScanAhead"), 1);
    host.Set(IdOf("ScanAheadMaxPages"), 3);
    host.Load(3);
    EXPECT_EQ(host.Open(), 0);
    while (host.driver->m_qScan.GetWindowsAhead() < 3 || host.driver->m_bScanning) Sleep(1);
    EXPECT_EQ(host.Send(Message::ScanAheadClear), 0);
    EXPECT_EQ(host.Send(Message::ScanAheadClear), 3);
    EXPECT_EQ(host.Send(Message::ScanAheadClear), 0);
}

TEST(PaperQuestion, IsAnsweredWithoutTheScannerWhereThatIsPossible) {
    ScanningHost host;
    const auto questions = [&] { return std::ranges::count(host.driver->Steps(), "ScanPageLoaded"); };
    int answer = -1;
    EXPECT_EQ(host.Send(Message::IsPaperLoaded, 0, &answer), 0);
    EXPECT_EQ(answer, 0) << "it was not about the feeder";
    host.Set(IdOf("NopageTimeout"), 1000);
    platform::FreezeClock();
    EXPECT_EQ(host.Ask(), 1);
    platform::Advance(999);
    host.Load(1);
    EXPECT_EQ(host.Ask(), 1) << "from memory";
    EXPECT_EQ(questions(), 1);
    platform::Advance(1);
    EXPECT_EQ(host.Ask(), 2);
    EXPECT_EQ(questions(), 2);
    host.driver->FailAt("ScanPageLoaded", PixError::Jam);
    EXPECT_EQ(host.Send(Message::IsPaperLoaded, 1, &answer) >> 16, PixError::Jam);
}

TEST(PaperQuestion, BeforeTheLastPageIsClosedLosesNoPage) {
    ScanningHost host;
    host.Set(IdOf("ScanAhead"), 1);
    host.Load(3);
    for (int page = 0; page < 3; ++page) {
        EXPECT_EQ(host.Open(), 0) << page;
        EXPECT_EQ(host.Read(), "0123") << page;
        EXPECT_EQ(host.Ask(), -1) << page;
        EXPECT_EQ(host.Close(), 0) << page;
    }
    EXPECT_EQ(host.Ask(), 1);
}
