// The page loop on the thread of the test: what it puts into the scan queue, and which steps it takes
#include "tests/sdklib/message_text.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::IsSupersetOf;

namespace {
constexpr int FEEDER = 1283, SCAN_TYPE = 1300, SEPARATOR = PixError::BatchSeparation;

struct PageLoopHost : TestHost {
    PageLoopHost() {
        driver->m_qScan.SetMaxBytes(1'000'000);
        driver->m_qScan.SetWindowLimit(100);
    }
    std::vector<std::string> Queued() { // as the scan thread put it in
        std::vector<std::string> all;
        while (const MsgPtr message = driver->m_qScan.SDKScanAheadQueueC::GetBuffer(SDKQueueC::AtOnce))
            all.push_back(Text(*message));
        return all;
    }
    // The order of windows, separators and errors in one line, without what describes an image
    std::string Scan(int pages, int flags = 0x2000) {
        std::string code;
        try {
            driver->ScanPages(pages, flags);
        } catch (int thrown) {
            code = "thrown " + std::to_string(thrown);
        }
        std::string all;
        for (const std::string& word : Queued())
            if (word.find('=') == std::string::npos || word.starts_with("1690=") || word.starts_with("1448="))
                all += (word.starts_with("data") ? "data" : word) + " ";
        return all + code;
    }
    int Count(const char* step) {
        const auto steps = driver->Steps();
        return std::ranges::count(steps, step);
    }
};
} // namespace

TEST(PageLoop, WindowsOfASheetFollowEachOther) {
    struct Case {
        int type, frontWindows, pages;
        std::string expected;
    };
    for (const Case& test : std::initializer_list<Case>{
             {3, 1, 2, "start data done 1690=0 next start data done 1690=0 "},
             {3, 2, 1, "start data done 1690=2 next start data done 1690=0 "},
             {6, 1, 1, "start data done 1690=-1 "},
             {4, 2, 1, // an odd number of sides becomes even
              "start data done 1690=2 next start data done 1690=-1 next start data done 1690=0 "},
             {5, 1, 2, "start data done 1690=0 next start data done 1690=-1 "},
             {3, 1, 0, ""},
         }) {
        PageLoopHost host;
        host.driver->feeder.assign(9, {1, 1});
        host.driver->TagSetLong(SCAN_TYPE, 0, test.type);
        host.driver->m_pWindowCountFrontTag->SetLong(0, test.frontWindows);
        EXPECT_EQ(host.Scan(test.pages), test.expected) << test.type;
        EXPECT_EQ(host.Count("ScanBatchFinish"), 1);
    }
}

TEST(PageLoop, ASeparatorActsAsItsModeSays) {
    struct Case {
        int mode;
        const char* step; // in which the driver finds the separator
        std::string expected;
        int pagesLeft;
    };
    for (const Case& test : std::initializer_list<Case>{
             {1, "ScanPageStart", "start data done 1690=0 1448=1 next start data done 1690=0 next ", 2},
             {2, "ScanPageStart", "1448=1 start error -4464 next start data done 1690=0 next ", 1},
             {3, "ScanPageStart", "start data done 1690=0 1448=1 next error -4401 thrown 0", 3},
             {4, "ScanPageStart", "1448=1 start error -4464 next error -4401 thrown 0", 2},
             {5, "ScanReadData", "start 1448=1 error -4464 next start data done 1690=0 next ", 2},
             {6, "ScanReadData", "start 1448=1 error -4464 error -4401 thrown 0", 3},
             {7, "ScanPageStart", "start data done 1690=0 next start data done 1690=0 next ", 2},
         }) {
        PageLoopHost host;
        host.driver->feeder.assign(2, {1, 1});
        bool isFirst = true;
        host.driver->AtStep([&](const std::string& step) {
            if (step == "ScanPageStart" && host.driver->feeder.empty()) host.driver->m_bContinueBatch = false;
            if (step != test.step || !std::exchange(isFirst, false)) return;
            host.driver->m_nDetectJobSep = test.mode;
            host.driver->HandleBatchSep();
        });
        std::string result = host.Scan(4);
        result = result.substr(0, result.find("thrown -4401"));
        EXPECT_EQ(result, test.expected) << test.mode;
        EXPECT_EQ(host.driver->m_iNumberOfPages, test.pagesLeft) << test.mode;
    }
}

// A separator on the second side must not turn one remaining side into "no limit".
TEST(PageLoop, CountOfSidesEndsAtZero) {
    PageLoopHost host;
    host.driver->feeder.assign(9, {1, 1});
    host.driver->TagSetLong(SCAN_TYPE, 0, 4);
    host.driver->AtStep([&](const std::string& step) {
        if (step == "ScanReadData" && host.driver->m_nWindow == -1) ThrowError(SEPARATOR);
    });
    EXPECT_EQ(host.Scan(2), "start data done 1690=-1 next start error -4464 ");
}

TEST(PageLoop, AutomaticSourceTriesTheFeederAndThenTheFlatbed) {
    constexpr int HasFeeder = 1, HasFlatbed = 2, Automatic = 0x10000, FeederFirst = 0x40000;
    struct Case {
        int feeder, flags;
        std::string expected;
        int type;
    };
    for (const Case& test : std::initializer_list<Case>{
             {HasFeeder, 0x2000, "thrown -4401", 3},
             {HasFlatbed, 0x2000, "start data done 1690=0 ", 2},
             {HasFeeder | HasFlatbed | Automatic | FeederFirst, 0x2000, "start data done 1690=0 ", 2},
             {HasFeeder | HasFlatbed | Automatic | FeederFirst, 0x1000, "thrown -4401", 3},
             {HasFeeder | HasFlatbed | Automatic, 0x2000, "start data done 1690=0 ", 2},
             {HasFeeder | HasFlatbed | Automatic, 0x1000, "thrown -4401", 0},
         }) {
        PageLoopHost host;
        host.driver->TagSetLong(FEEDER, 0, test.feeder);
        host.driver->TagSetLong(SCAN_TYPE, 0, 0);
        host.driver->AtStep([&](const std::string& step) { // the feeder is empty, the flatbed is not
            if (step == "ScanPageStart" && host.driver->TagGetLong(SCAN_TYPE) == 2) host.driver->feeder = {{1, 1}};
        });
        EXPECT_EQ(host.Scan(5, test.flags), test.expected) << test.feeder;
        EXPECT_EQ(host.driver->TagGetLong(SCAN_TYPE), test.type) << test.feeder;
    }
}

TEST(PageLoop, StopEndsTheBatchAfterTheSheet) {
    PageLoopHost host;
    host.driver->feeder.assign(9, {2, 1});
    host.driver->TagSetLong(FEEDER, 0, 1); // which cannot stop by itself
    host.driver->AtStep([&](const std::string& step) {
        if (step == "ScanReadData") host.driver->SetScanStop();
    });
    EXPECT_EQ(host.Scan(9), "start data data done 1690=0 next thrown -4401");
    EXPECT_EQ(host.Count("ScanStop"), 0);
    host.driver->TagSetLong(FEEDER, 0, 0x8000001);
    host.Scan(1);
    EXPECT_EQ(host.Count("ScanStop"), 1);
}

TEST(PageLoop, TheImageIsDescribedBeforeItsData) {
    struct Case {
        std::vector<std::pair<int, int>> settings;
        int rotationMode;
        bool isBack;
        std::vector<std::string> expected;
    };
    for (const Case& test : std::initializer_list<Case>{
             {{},
              0,
              false,
              {"277=1", "258=1", "259=1", "262=0", "266=1", "41055=1", "256=64", "257=4", "282=300/1", "283=200/1",
               "4159=0", "30779=0"}},
             {{{276, 2}}, 0, false, {"256=4", "257=64", "282=200/1", "283=300/1"}},
             {{{276, 2}}, 1, false, {"274=2", "256=64", "257=4", "282=300/1", "283=200/1"}},
             {{{276, 2}}, 1, true, {"274=4"}},
             {{{276, 3}}, 1, true, {"274=3"}},
             {{{258, 8}, {262, 3}}, 0, false, {"4159=3"}},
         }) {
        PageLoopHost host;
        host.driver->FindTag(IdOf("YResolution")).SetRational(0, 200);
        for (const auto& [id, value] : test.settings) host.driver->TagSetLong(id, 0, value);
        host.driver->m_lRotationMode = test.rotationMode;
        host.driver->m_bDuplexScanType = true;
        host.driver->m_bFront = !test.isBack;
        host.driver->ScanForwardTags(0);
        std::vector<std::string> tags = host.Queued();
        ASSERT_TRUE(tags.front().starts_with("30775="));
        tags.erase(tags.begin());
        if (test.settings.empty()) {
            EXPECT_EQ(tags, test.expected);
        } else {
            EXPECT_THAT(tags, IsSupersetOf(test.expected));
        }
    }
}
