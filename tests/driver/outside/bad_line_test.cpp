// The scanner's answers come over a cable: whatever arrives, the driver lives on, and a page is as large as it is told.
#include "tests/driver/scanning_host.h"
#include "tests/watchdog.h"
#include <gmock/gmock.h>
#include <random>

namespace {

constexpr const char* Jobs[] = {"ScanType=4", "ScanType=4, FilterEnhancedColor=1",
                                "ScanType=4, TagAutoSize=1, Deskew=1", "ScanType=3, TagBlankSkip=1, ScanAhead=1"};

class BadLine : public ScanningHost {
public:
    explicit BadLine(const char* job) {
        platform::FreezeClock();
        SetResolution(100);
        SetNumbers("BitsPerSample=8, ImageWidth=104, ImageLength=64");
        SetNumbers(job);
    }
    void PutSheets() {
        platform::Advance(3000); // an empty feeder is remembered for a while
        scanner.EmptyFeeder();
        for (int sheet = 0; sheet < 2; ++sheet)
            scanner.AddSheet({.width = 4 * platform::UnitsPerInch, .length = 2 * platform::UnitsPerInch});
    }
    // The pages, or the error that ended them
    int Scan() {
        constexpr int LongestPage = 20'000, Jpeg = 6;
        PutSheets();
        for (int pages = 0; pages < 20; ++pages) {
            const int answer = AskForPaper();
            if (answer == NoPaper) return pages;
            if (answer < 0) return answer;
            if (const int error = ScanPage()) return error;
            if (page.Tag("Compression") != Jpeg) {
                EXPECT_EQ(page.data.size(), page.LineBytes() * page.Tag("ImageLength"));
            }
            EXPECT_LE(page.Tag("ImageLength"), LongestPage);
        }
        ADD_FAILURE() << "more pages than sheets";
        return 0;
    }
};

// SEARCH_CASES in the environment searches on: it is the number of cases for each job.
TEST(ScannerAnswers, WithOneWrongByteDoNoHarm) {
    const char* const search = std::getenv("SEARCH_CASES");
    const int cases = search ? std::atoi(search) : 10;
    std::minstd_rand random(search ? std::random_device()() : 1);
    for (const char* job : Jobs) {
        std::optional<BadLine> host(job);
        std::atomic<int> answers = 0;
        host->scanner.SetLine([&](auto&, auto answer, auto&) { answers += !answer.empty(); });
        const int pages = host->Scan();
        ASSERT_GT(pages, 0) << job;
        const int count = answers;
        for (int i = 0; i < cases; ++i) {
            const unsigned number = random() % count, place = random(), bits = random() % 255 + 1;
            std::string what = std::string(job) + ": answer " + std::to_string(number) + " byte ";
            const Watchdog watchdog(what + std::to_string(place) + " bits " + std::to_string(bits));
            answers = 0;
            host->scanner.SetLine([&](const std::string& name, std::span<std::uint8_t> answer, auto&) {
                if (answer.empty() || unsigned(answers++) != number) return;
                const size_t byte = place % answer.size();
                what += std::to_string(byte) + " of " + name + " ^ " + std::to_string(bits);
                answer[byte] ^= bits;
            });
            host->Scan();
            host->scanner.SetLine({});
            host->Send(Message::ScanAheadClear);
            if (testing::Test::HasFailure()) FAIL() << what;
            if (host->Scan() != pages) { // what it has been told at its start counts until its end
                host.reset();
                host.emplace(job);
                ASSERT_EQ(host->Scan(), pages) << what;
            }
        }
        host->scanner.SetLine({});
    }
}

// The scanner says with a status that a page has ended. Without it the next page would follow in the same one, and
// behind the last sheet the feeder would be empty.
TEST(LostEndOfPage, IsAnError) {
    for (const std::string kind :
         {"", "Compression=6, ", "BitsPerSample=1, TagAutoSize=1, ",
          "BitsPerSample=1, TagAutoSize=1, TagAutoSizeMedthod=1, Deskew=1, ", "BitsPerSample=1, TagBlankSkip=1, "})
        for (const char* scan : {"ScanType=4", "ScanType=3, ScanAhead=1", "ScanType=4, ScanAhead=1"}) {
            const std::string job = kind + scan;
            const Watchdog watchdog(job);
            BadLine host(job.c_str());
            const int pages = host.Scan();
            for (int spared = 0; spared < pages; ++spared) {
                std::atomic<int> ends = 0;
                host.scanner.SetLine([&](const std::string& name, auto, platform::Outcome& outcome) {
                    if (name == "IMAGE" && !outcome.good && ends++ == spared) outcome = {.moved = outcome.moved};
                });
                const int result = host.Scan();
                host.scanner.SetLine({});
                EXPECT_TRUE(result < 0 && result != PixError::NoPage) << job << ", end " << spared << ": " << result;
                host.Send(Message::ScanAheadClear);
            }
            EXPECT_EQ(host.Scan(), pages) << job;
        }
}

} // namespace
