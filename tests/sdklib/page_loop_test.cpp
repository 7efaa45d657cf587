// The page loop on the thread of the test: what it puts into the scan queue, and which steps it takes
#include "sdklib/tag_ids.h"
#include "tests/sdklib/message_text.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::IsSupersetOf;

namespace {
using enum ScanSession::ScanFlag;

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
    std::string Scan(int pages, int flags = FromPageStart) {
        std::string code;
        try {
            driver->ScanPages(pages, flags);
        } catch (int thrown) {
            code = "thrown " + ErrorName(thrown);
        }
        std::string all;
        for (const std::string& word : Queued())
            if (word.find('=') == std::string::npos || word.starts_with("Window=") ||
                word.starts_with("JobSepDetected="))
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
             {ScanType::Feeder, 1, 2, "start data done Window=0 next start data done Window=0 "},
             {ScanType::Feeder, 2, 1, "start data done Window=2 next start data done Window=0 "},
             {ScanType::BackSide, 1, 1, "start data done Window=-1 "},
             {ScanType::BothSides, 2, 1, // an odd number of sides becomes even
              "start data done Window=2 next start data done Window=-1 next start data done Window=0 "},
             {ScanType::BothSidesBackFirst, 1, 2, "start data done Window=0 next start data done Window=-1 "},
             {ScanType::Feeder, 1, 0, ""},
         }) {
        PageLoopHost host;
        host.driver->feeder.assign(9, {1, 1});
        host.driver->TagSetLong(IdOf("ScanType"), 0, test.type);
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
             {1, "ScanPageStart", "start data done Window=0 JobSepDetected=1 next start data done Window=0 next ", 2},
             {2, "ScanPageStart", "JobSepDetected=1 start error BatchSeparation next start data done Window=0 next ",
              1},
             {3, "ScanPageStart", "start data done Window=0 JobSepDetected=1 next error NoPage thrown 0", 3},
             {4, "ScanPageStart", "JobSepDetected=1 start error BatchSeparation next error NoPage thrown 0", 2},
             {5, "ScanReadData", "start JobSepDetected=1 error BatchSeparation next start data done Window=0 next ", 2},
             {6, "ScanReadData", "start JobSepDetected=1 error BatchSeparation error NoPage thrown 0", 3},
             {7, "ScanPageStart", "start data done Window=0 next start data done Window=0 next ", 2},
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
        result = result.substr(0, result.find("thrown NoPage"));
        EXPECT_EQ(result, test.expected) << test.mode;
        EXPECT_EQ(host.driver->m_iNumberOfPages, test.pagesLeft) << test.mode;
    }
}

// A separator on the second side must not turn one remaining side into "no limit".
TEST(PageLoop, CountOfSidesEndsAtZero) {
    PageLoopHost host;
    host.driver->feeder.assign(9, {1, 1});
    host.driver->TagSetLong(IdOf("ScanType"), 0, ScanType::BothSides);
    host.driver->AtStep([&](const std::string& step) {
        if (step == "ScanReadData" && host.driver->m_nWindow == -1) ThrowError(PixError::BatchSeparation);
    });
    EXPECT_EQ(host.Scan(2), "start data done Window=-1 next start error BatchSeparation ");
}

TEST(PageLoop, AutomaticSourceTriesTheFeederAndThenTheFlatbed) {
    using namespace FeederBit;
    struct Case {
        int feeder, flags;
        std::string expected;
        int type;
    };
    for (const Case& test : std::initializer_list<Case>{
             {Feeder, FromPageStart, "thrown NoPage", ScanType::Feeder},
             {Flatbed, FromPageStart, "start data done Window=0 ", ScanType::Flatbed},
             {Feeder | Flatbed | AutoSource | FeederFirst, FromPageStart, "start data done Window=0 ",
              ScanType::Flatbed},
             {Feeder | Flatbed | AutoSource | FeederFirst, FromStackQuestion, "thrown NoPage", ScanType::Feeder},
             {Feeder | Flatbed | AutoSource, FromPageStart, "start data done Window=0 ", ScanType::Flatbed},
             {Feeder | Flatbed | AutoSource, FromStackQuestion, "thrown NoPage", ScanType::Automatic},
         }) {
        PageLoopHost host;
        host.driver->TagSetLong(IdOf("Feeder"), 0, test.feeder);
        host.driver->TagSetLong(IdOf("ScanType"), 0, ScanType::Automatic);
        host.driver->AtStep([&](const std::string& step) { // the feeder is empty, the flatbed is not
            if (step == "ScanPageStart" && host.driver->TagGetLong(IdOf("ScanType")) == ScanType::Flatbed)
                host.driver->feeder = {{1, 1}};
        });
        EXPECT_EQ(host.Scan(5, test.flags), test.expected) << test.feeder;
        EXPECT_EQ(host.driver->TagGetLong(IdOf("ScanType")), test.type) << test.feeder;
    }
}

TEST(PageLoop, StopEndsTheBatchAfterTheSheet) {
    PageLoopHost host;
    host.driver->feeder.assign(9, {2, 1});
    host.driver->TagSetLong(IdOf("Feeder"), 0, FeederBit::Feeder); // which cannot stop by itself
    host.driver->AtStep([&](const std::string& step) {
        if (step == "ScanReadData") host.driver->SetScanStop();
    });
    EXPECT_EQ(host.Scan(9), "start data data done Window=0 next thrown NoPage");
    EXPECT_EQ(host.Count("ScanStop"), 0);
    host.driver->TagSetLong(IdOf("Feeder"), 0, FeederBit::Feeder | FeederBit::StopStep);
    host.Scan(1);
    EXPECT_EQ(host.Count("ScanStop"), 1);
}

TEST(PageLoop, TheImageIsDescribedBeforeItsData) {
    struct Case {
        std::vector<std::pair<const char*, int>> settings;
        int rotationMode;
        bool isBack;
        std::vector<std::string> expected;
    };
    for (const Case& test : std::initializer_list<Case>{
             {{},
              0,
              false,
              {"SamplesPerPixel=1", "BitsPerSample=1", "Compression=1", "PhotoMetric=0", "FillOrder=1",
               "LineAlignment=1", "ImageWidth=64", "ImageLength=4", "XResolution=300/1", "YResolution=200/1",
               "ColorReductMethod=0", "PackGrey=0"}},
             {{{"DataOrientation", 2}},
              0,
              false,
              {"ImageWidth=4", "ImageLength=64", "XResolution=200/1", "YResolution=300/1"}},
             {{{"DataOrientation", 2}},
              1,
              false,
              {"Orientation=2", "ImageWidth=64", "ImageLength=4", "XResolution=300/1", "YResolution=200/1"}},
             {{{"DataOrientation", 2}}, 1, true, {"Orientation=4"}},
             {{{"DataOrientation", 3}}, 1, true, {"Orientation=3"}},
             {{{"BitsPerSample", 8}, {"PhotoMetric", 3}}, 0, false, {"ColorReductMethod=3"}},
         }) {
        PageLoopHost host;
        host.driver->FindTag(IdOf("YResolution")).SetRational(0, 200);
        for (const auto& [name, value] : test.settings) host.driver->TagSetLong(IdOf(name), 0, value);
        host.driver->m_lRotationMode = test.rotationMode;
        host.driver->m_bDuplexScanType = true;
        host.driver->m_bFront = !test.isBack;
        host.driver->ScanForwardTags(0);
        std::vector<std::string> tags = host.Queued();
        ASSERT_TRUE(tags.front().starts_with("Thresholder="));
        tags.erase(tags.begin());
        if (test.settings.empty()) {
            EXPECT_EQ(tags, test.expected);
        } else {
            EXPECT_THAT(tags, IsSupersetOf(test.expected));
        }
    }
}
