// With all features on, the driver gets over a lack of memory, and gives back what it takes.
// Each allocation, not a sample of them: JOBS_STRIDE=1 driver_jobs_tests --gtest_filter='*Allocation*'
// (twenty minutes with the sanitizers; four processes share it with JOBS_STRIDE=4 and JOBS_SEED=1 to 4)
// A longer stack: JOBS_SHEETS=500 driver_jobs_tests --gtest_filter='ManySheets.*'
#include "KorClassLib/block_memory.h"
#include "KorClassLib/large_buffer.h"
#include "KorClassLib/throw_error.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "platform/usage.h"
#include "sdklib/driver_base.h"
#include "tests/drawn_sheets.h"
#include "tests/driver/jobs/expected_pages.h"
#include "tests/environment.h"
#include "tests/watchdog.h"
#include <bit>
#include <climits>
#include <cstdlib>
#include <gtest/gtest.h>
#include <malloc.h>
#include <unistd.h>

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes(); // they have a heap of their own

namespace {
// The C library counts the freed blocks in its cache as used: ctest switches that cache off.
bool IsHeapExact() { return __sanitizer_get_current_allocated_bytes || std::getenv("GLIBC_TUNABLES"); }
size_t HeapBytes() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
}

size_t CountEntries(const std::filesystem::path& folder) {
    return size_t(std::distance(std::filesystem::recursive_directory_iterator(folder), {}));
}

// Of a driver that does not scan
std::string Holdings(JobHost& host) {
    host.Send(Message::ScanAheadClear); // its threads end
    host.scanner.ForgetCommands();
    FreeSpareBlocks();
    return std::to_string(platform::OpenHandles()) + " handles, " + std::to_string(CountEntries(platform::Root())) +
           " files, " + std::to_string(platform::ReservedBytes()) + " bytes reserved";
}

// The barcode thread lets go of its last image in its own time.
std::string HoldingsAtRest(JobHost& host, const std::string& expected) {
    for (int tries = 0; tries < 200 && Holdings(host) != expected; ++tries) usleep(10'000);
    return Holdings(host);
}

int ErrorOf(const std::function<void()>& scan) {
    try {
        scan();
        return 0;
    } catch (const host::DriverError& error) {
        return error.code;
    } catch (const std::bad_alloc&) { // the host's own
        return PixError::NoMemory;
    }
}

class EachAllocation : public testing::TestWithParam<Kind> {};
INSTANTIATE_TEST_SUITE_P(, EachAllocation, testing::Values(Kind::Plain, Kind::ColourJpeg),
                         [](const auto& test) { return test.param == Kind::Plain ? "Plain" : "JpegAhead"; });

TEST_P(EachAllocation, FailsOnce) {
    Job job = Job::WithAllOn(GetParam());
    job.ahead = job.form.kind != Kind::Plain;
    const Stack stack = StackOf("card");
    JobHost host(job);
    ASSERT_EQ(host.FaultOfScan(stack), "");
    ASSERT_EQ(host.FaultOfScan(StackOf("smallWhite")), ""); // it has no page, and leaves the barcode thread at rest
    const std::string holdings = Holdings(host);

    platform::FailAllocation(INT_MAX);
    ASSERT_EQ(host.FaultOfScan(stack), "");
    const int count = INT_MAX - platform::AllocationsUntilFailure();
    RecordProperty("allocations", count);
    const int stride = NumberFromEnvironment("JOBS_STRIDE", count / 12);
    for (int number = NumberFromEnvironment("JOBS_SEED", stride / 2); number <= count; number += stride) {
        const std::string what = "allocation " + std::to_string(number) + " of " + std::to_string(count);
        const Watchdog watchdog(what);
        host.Feed(stack);
        platform::FailAllocation(number);
        std::vector<host::Page> pages;
        const int error = ErrorOf([&] { pages = host.ReadAll(); });
        platform::FailAllocation(0);
        if (error == 0) {
            EXPECT_EQ(FaultOfPages(job, stack, pages, 0), "") << what;
        } else {
            EXPECT_EQ(error, PixError::NoMemory) << what;
            for (const Message message : {Message::EndZone, Message::EndPage, Message::EndStack}) host.Send(message);
            host.Send(Message::ScanAheadClear);
            host.scanner.EmptyFeeder();
        }
        EXPECT_EQ(host.FaultOfScan(stack), "") << "after " << what << ": " << host.scanner.CommandNames();
        ASSERT_EQ(HoldingsAtRest(host, holdings), holdings) << "after " << what;
    }
}

// Whichever of its allocations fails, the action ends. `check` gets its error.
void FailEachAllocation(const std::function<void()>& action, const std::function<void(int error)>& check) {
    for (int number = 1, left = 0; left == 0; ++number) {
        SCOPED_TRACE(number);
        platform::FailAllocation(number);
        const int error = ErrorOf(action);
        left = platform::AllocationsUntilFailure();
        platform::FailAllocation(0);
        check(error);
    }
}

// In a destructor an exception would end the process. A sample of a scan's allocations misses these few.
TEST(Destructors, OfTheFilterThreadNeedNoMemory) {
    JobHost host({});
    SDKDriverBaseC& driver = host.Inside();
    driver.m_pqExtraGet = &driver.m_qScan;
    const auto prepare = [&] {
        driver.Join();
        driver.m_qScan.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
    };
    prepare();
    FailEachAllocation([&] { driver.CustomFilterPages(); },
                       [&](int error) {
                           EXPECT_TRUE(error == PixError::NoMemory || !driver.m_qExtra.IsEmpty());
                           prepare();
                       });
}

TEST(Destructors, ThatTraceACommandNeedNoMemory) {
    JobHost host({.place = {.logs = true}});
    host.scanner.ForgetCommands();
    FailEachAllocation([&] { host.Inside().ScanReadPanel(); },
                       [](int error) { EXPECT_TRUE(error == 0 || error == PixError::NoMemory); });
    EXPECT_TRUE(host.scanner.CommandNames().ends_with("PANEL"));
}

// Pages are erased when nobody works on them any more.
TEST(PagesAhead, AreDroppedWithoutMemory) {
    JobHost host({.sides = JobSides::Both, .ahead = true});
    const Stack stack = StackOf("letter letter");
    const auto scanAhead = [&] {
        host.Feed(stack);
        int answer = 0;
        EXPECT_EQ(host.Send(Message::IsPaperLoaded, 1, &answer), 0);
    };
    scanAhead();
    FailEachAllocation([&] { host.Driver::Send(Message::ScanAheadClear); },
                       [&](int error) {
                           EXPECT_TRUE(error == 0 || error == PixError::NoMemory) << error;
                           EXPECT_EQ(host.Inside().m_hScanThread, nullptr);
                           scanAhead();
                       });
    host.Driver::Send(Message::ScanAheadClear);
    host.scanner.EmptyFeeder();
    EXPECT_EQ(host.FaultOfScan(stack), "");
}

TEST(LargeBuffer, LeavesNoFileWhenThereIsNoMemoryForItsName) {
    const FreshMachine machine;
    const std::filesystem::path folder = platform::HostPath("C:\\Windows\\Temp");
    FailEachAllocation([] { CLargeBuffer().SetTempPath("C:\\Windows\\Temp\\"); },
                       [&](int) { EXPECT_EQ(CountEntries(folder), 0u); });
}

TEST(ManySheets, NeedNoMoreThanTen) {
    constexpr double Width = 20, Length = 14;
    const platform::Sheet ticket = SheetOf("", DrawnSide(Width, Length).Barcode(korbar::Code128, "X", 4, 2));
    Job job = Job::WithAllOn(Kind::GreyJpeg);
    job.ahead = job.place.buffersInFiles = true;
    JobHost host(job);
    size_t mostHandles = 0;
    const auto scan = [&](int count) {
        host.Feed({});
        host.scanner.AddSheets(std::vector(count, ticket));
        int codes = 0;
        for (host::Page page; host.Read(page); codes += int(page.barcodes.size())) {
            mostHandles = std::max(mostHandles, platform::OpenHandles());
            host.scanner.ForgetCommands();
        }
        EXPECT_EQ(codes, count);
        EXPECT_EQ(host.FaultOfScan(StackOf("smallWhite")), ""); // no page: the barcode thread comes to rest
        return Holdings(host);
    };

    const std::string holdings = scan(10);
    const size_t heap = HeapBytes(), handles = mostHandles;
    constexpr int HandlesOfASheet = 10;
    const int sheets = NumberFromEnvironment("JOBS_SHEETS", 100);
    EXPECT_EQ(scan(sheets), holdings);
    EXPECT_LE(mostHandles, handles + HandlesOfASheet);
    // The scanner keeps a record of each sheet, and room for it in its feeder.
    const size_t tray = std::bit_ceil(host.scanner.Ejected().size()) * sizeof(platform::EjectedSheet);
    EXPECT_TRUE(!IsHeapExact() || HeapBytes() < heap + tray + sheets * 2 * sizeof(void*)) << HeapBytes() - heap;
}
} // namespace
