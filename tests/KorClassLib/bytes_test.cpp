// Bits, bytes and texts, and the buffers made of them
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/kor_buffer.h"
#include "platform/testing.h"
#include <gtest/gtest.h>
#include <random>

namespace {

using Line = std::vector<unsigned char>;
using Bits = std::vector<bool>;

Bits ToBits(const Line& line) {
    Bits bits;
    for (const int byte : line)
        for (int i = 7; i >= 0; --i) bits.push_back(byte >> i & 1);
    return bits;
}

constexpr int kBytes = 45, kBits = 8 * kBytes; // two blocks of 16 and a rest

Line Noise(unsigned seed, std::size_t size = kBytes) {
    std::mt19937 random(seed);
    Line line(size);
    for (auto& byte : line) byte = random();
    return line;
}

TEST(BitLines, AgreeWithBitByBitWork) {
    std::mt19937 random(1);
    for (unsigned seed = 0; seed < 500; ++seed) {
        const Line before = Noise(seed), source = Noise(seed + 1000);
        const Bits bits = ToBits(before), sourceBits = ToBits(source);
        const int first = random() % kBits, count = random() % (kBits + 1 - first),
                  from = random() % (kBits + 1 - count);
        const int shift = static_cast<int>(random() % (2 * kBits)) - kBits;

        const auto check = [&](const char* name, auto change, auto bitAfter) {
            Line line = before;
            change(line.data());
            Bits expected;
            for (int i = 0; i < kBits; ++i) expected.push_back(bitAfter(i));
            EXPECT_EQ(ToBits(line), expected) << name << " " << first << " " << count << " " << from << " " << shift;
        };
        const auto in = [&](int i) { return i >= first && i < first + count; };
        check(
            "set", [&](auto* line) { SetBitRun(line, first, count); }, [&](int i) { return bits[i] || in(i); });
        check(
            "clear", [&](auto* line) { ClearBitRun(line, first, count); }, [&](int i) { return bits[i] && !in(i); });
        check(
            "copy", [&](auto* line) { CopyBitsAt(line, first, source.data(), from, count); },
            [&](int i) { return in(i) ? sourceBits[i - first + from] : bits[i]; });
        check(
            "shift", [&](auto* line) { ShiftBits(line, shift, kBytes); },
            [&](int i) { return i - shift >= 0 && i - shift < kBits && bits[i - shift]; });
        check(
            "reverse", [&](auto* line) { MirrorBitBlocks(line, kBytes, kBytes); },
            [&](int i) { return bits[kBits - 1 - i]; });
        EXPECT_EQ(CountBits(before.data(), count), std::count(bits.begin(), bits.begin() + count, true));
    }
    Line pixels(8, 9);
    const unsigned char mask = 0x81;
    MaskBytes(pixels.data(), &mask, 8);
    EXPECT_EQ(pixels, (Line{0, 9, 9, 9, 9, 9, 9, 0}));
}

TEST(ByteHelpers, InvertAndReverseAnyLength) {
    for (std::size_t size = 0; size < 70; ++size) {
        const Line before = Noise(size, size);
        Line inverted = before, reversed = before;
        InvertBytes(inverted.data(), size);
        ReverseBytes(reversed.data(), size);
        for (std::size_t i = 0; i < size; ++i) {
            EXPECT_EQ(inverted[i], 255 - before[i]);
            EXPECT_EQ(reversed[i], before[size - 1 - i]);
        }
    }
}

TEST(ByteHelpers, SearchesRespectTwoByteCharacters) {
    platform::Reset();
    platform::SetCodePage(932);
    const char path[] = "C:\\\x95\\\\x";
    EXPECT_EQ(StrRChrMB(path, '\\'), path + 5);
    EXPECT_EQ(StrChrMB("\x95\\", '\\'), nullptr);
    platform::SetCodePage(1252);
    EXPECT_EQ(StrRChrMB("\\x", '\\')[1], 'x');
    EXPECT_EQ(StrRChrMB("x", '\\'), nullptr);
    EXPECT_EQ(StrRChrMB(nullptr, '\\'), nullptr);
}

std::string Text(const CKorBuffer& buffer) { return {buffer.GetData(), buffer.GetData() + buffer.GetSize()}; }

TEST(KorBuffer, EditsAndKeepsItsBytes) {
    platform::Reset();
    CKorBuffer buffer;
    buffer.Append("adef", 4);
    EXPECT_TRUE(buffer.Insert(1, "bc", 2));
    EXPECT_FALSE(buffer.Insert(7, "x", 1));
    buffer += buffer;
    EXPECT_EQ(Text(buffer), "abcdefabcdef");
    char removed[9] = "";
    EXPECT_TRUE(buffer.Remove(9, removed, 8)); // clipped
    EXPECT_STREQ(removed, "def");
    EXPECT_TRUE(buffer.Remove(9, nullptr, 5));
    EXPECT_FALSE(buffer.Remove(10, nullptr, 1));
    EXPECT_EQ(Text(buffer), "abcdefabc");

    EXPECT_TRUE(buffer.SaveFile("C:\\made\\x.bin"));
    EXPECT_FALSE(buffer.SaveFile("C:\\made\\x.bin")); // never over another
    CKorBuffer loaded;
    EXPECT_TRUE(loaded.LoadFile("C:\\made\\x.bin"));
    EXPECT_EQ(Text(loaded), "abcdefabc");
    EXPECT_FALSE(loaded.LoadFile("C:\\none.bin"));
}

TEST(KorBuffer, CountersAddUp) {
    CUintBuffer counters;
    counters.SetCount(2);
    counters.Fill(0xFFFFFFFE);
    const unsigned char bytes[] = {1, 4, 9};
    counters.AddBytes(bytes, 3);
    EXPECT_EQ(counters.Sum(), 1u); // 0xFFFFFFFF and 2
    unsigned char low[3] = {7, 7, 7};
    counters.ToBytes(low, 3);
    EXPECT_EQ(low[0], 0xFF);
    EXPECT_EQ(low[2], 7);
}

} // namespace
