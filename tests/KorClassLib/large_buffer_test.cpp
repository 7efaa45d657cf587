#include "KorClassLib/large_buffer.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "tests/thrown_code.h"
#include <algorithm>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>
#include <random>

namespace fs = std::filesystem;

namespace {

class LargeBuffer : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static std::string ReadAll(CLargeBuffer& buffer) {
        std::string text(buffer.GetSize(), '?');
        buffer.SetPointer(0);
        buffer.Read(text.data(), text.size());
        return text;
    }
    static int Leftovers() {
        return std::distance(fs::directory_iterator(platform::HostPath("C:\\Windows\\Temp")), {});
    }
};

int MemoryInUse() { // bytes of this process that no file backs
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (int kilobytes; word == "RssAnon:" && status >> kilobytes) return kilobytes * 1024;
    return 0;
}

TEST_F(LargeBuffer, HoldsAPageOfAnySizeWithinItsMemory) {
    constexpr unsigned size = 300 << 20, limit = 5 << 20, step = 1'000'003;
    std::vector<unsigned> noise(step / 4 + 1 + size / step);
    std::ranges::generate(noise, std::mt19937());
    const auto piece = [&](unsigned at) { return &noise[at / step]; }; // each begins elsewhere in the noise
    CLargeBuffer buffer;
    buffer.SetMemoryLimit(limit);
    const int before = MemoryInUse();
    int most = 0;
    for (unsigned at = 0; at < size; at += step) {
        buffer.Write(piece(at), step);
        most = std::max(most, MemoryInUse() - before);
    }
    EXPECT_GE(buffer.GetSize(), size);
    EXPECT_GT(most, 1 << 20); // it is measured
    EXPECT_LT(most, static_cast<int>(limit) + (1 << 20));
    buffer.SetPointer(0);
    std::vector<char> read(step);
    for (unsigned at = 0; at < size; at += step) {
        buffer.Read(read.data(), step);
        ASSERT_EQ(std::memcmp(read.data(), piece(at), step), 0) << at;
    }
    EXPECT_EQ(Leftovers(), 0);
}

TEST_F(LargeBuffer, IsTheSameStreamInMemoryAndInTheFile) {
    for (const unsigned limit : {1000, 8}) {
        CLargeBuffer buffer;
        buffer.SetMemoryLimit(limit);
        buffer.Write("0123456789", 10);
        EXPECT_EQ(buffer.SetPointer(-7, FILE_END), 3u);
        buffer.Write("abc", 3);
        char next[3] = "";
        buffer.Read(next, 2);
        EXPECT_STREQ(next, "67");
        buffer.Write("X", 1, true);
        buffer.Read(next, 2);
        EXPECT_STREQ(next, "01");
        buffer.Write("Y", 1);
        EXPECT_EQ(ReadAll(buffer), "01Yabc67X9") << limit;
        EXPECT_EQ(ThrownCode([&] { buffer.Read(next, 1); }), PixError::PastEnd);
        EXPECT_EQ(ThrownCode([&] { buffer.SetPointer(-1); }), PixError::CannotSeek);

        buffer.Clear(); // the next page begins in memory again
        buffer.Write("next", 4);
        buffer.Write("page!", 5);
        EXPECT_EQ(ReadAll(buffer), "nextpage!") << limit;
        buffer.Reset();
        EXPECT_EQ(buffer.GetSize(), 0u);
        buffer.Write("third", 5);
        EXPECT_EQ(ReadAll(buffer), "third") << limit;

        char others[] = "memory of another";
        buffer.AttachMemory(others, 6);
        EXPECT_EQ(ReadAll(buffer), "memory") << limit;
    }
}

TEST_F(LargeBuffer, AFailureLeavesDataAndPosition) {
    CLargeBuffer buffer;
    buffer.SetMemoryLimit(10);
    buffer.Write("0123456789", 10);
    platform::FailNextFileCall(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_EQ(ThrownCode([&] { buffer.Write("a", 1); }), PixError::CannotWrite);
    EXPECT_EQ(buffer.GetPointer(), 10u);
    EXPECT_EQ(ReadAll(buffer), "0123456789");
    platform::WriteShort(3); // a short write is carried on with
    buffer.Write("a", 1);
    platform::FailNextFileCall(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_EQ(ThrownCode([&] { buffer.Write("b", 1); }), PixError::CannotWrite);
    EXPECT_EQ(ReadAll(buffer), "0123456789a");
    platform::FailNextFileCall(platform::FileCall::Read, ERROR_ACCESS_DENIED);
    EXPECT_EQ(ThrownCode([&] { ReadAll(buffer); }), PixError::CannotRead);
    EXPECT_EQ(Leftovers(), 0);
}

TEST_F(LargeBuffer, WithoutAFileTheMemoryIsTheLimit) {
    CLargeBuffer buffer;
    EXPECT_FALSE(buffer.SetTempPath("C:\\none\\"));
    buffer.SetMemoryLimit(10);
    buffer.Write("0123456789", 10);
    EXPECT_EQ(ThrownCode([&] { buffer.Write("a", 1); }), PixError::NoMemory);
    EXPECT_EQ(ReadAll(buffer), "0123456789");
    CLargeBuffer other;
    platform::FailAllocation(1);
    EXPECT_EQ(ThrownCode([&] { other.Write("a", 1); }), PixError::NoMemory);
}

} // namespace
