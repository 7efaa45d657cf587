#include "KorClassLib/image_info.h"
#include "KorClassLib/image_info_list.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "platform/usage.h"
#include "tests/thrown_code.h"
#include <functional>
#include <gtest/gtest.h>
#include <random>

namespace {

struct Format {
    const char* name;
    int bps, spp, order;
};
constexpr Format kFormats[] = {{"line art", 1, 1, 0},         {"grey", 8, 1, 0},
                               {"grey of 16 bits", 16, 1, 1}, {"colour planes", 8, 3, 1},
                               {"colour pixels", 8, 3, 0},    {"colour planes of 16 bits", 16, 3, 1}};
constexpr Format kGrey = kFormats[1];

// Where a sample lies, told in another way than the class does it: by the number of its first bit.
struct Place {
    unsigned char* byte;
    int shift;
};
Place Find(const CImageInfo& image, int x, int y, int sample) {
    const int bps = image.GetBps(), sync = image.Sync();
    const bool planar = image.GetRGBOrder() == 1;
    const int bit = planar ? ((y * image.GetSpp() + sample) * sync * 8 + x * bps)
                           : (y * sync * 8 + (x * image.GetSpp() + sample) * bps);
    return {image.GetBuffer() + bit / 8, static_cast<int>(bps == 1 ? 7 - bit % 8 : 0)};
}
int Get(const CImageInfo& image, int x, int y, int sample) {
    const auto [byte, shift] = Find(image, x, y, sample);
    return image.GetBps() == 16 ? byte[0] | byte[1] << 8 : byte[0] >> shift & ((1 << image.GetBps()) - 1);
}

// The same picture without any layout
struct Picture {
    int width, height, samples;
    std::vector<int> values;

    int At(int x, int y, int sample) const { return values[(y * width + x) * samples + sample]; }
    bool operator==(const Picture&) const = default;
};
using Source = std::function<int(int x, int y, int sample)>;
Picture Make(int width, int height, int samples, const Source& source) {
    Picture picture{width, height, samples, {}};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int sample = 0; sample < samples; ++sample) picture.values.push_back(source(x, y, sample));
    return picture;
}
Picture Read(const CImageInfo& image) {
    return Make(image.GetWidth(), image.GetHeight(), image.GetSpp(),
                [&](int x, int y, int sample) { return Get(image, x, y, sample); });
}

CImageInfo Noise(const Format& format, int width = 37, int height = 11, int padding = 3) {
    const int bits = width * format.bps * (format.order == 1 ? 1 : format.spp);
    CImageInfo image(width, (bits + 7) / 8 + padding, height, format.bps, format.spp, format.order);
    std::mt19937 random(7);
    for (unsigned i = 0; i < image.GetSize(); ++i) image.GetBuffer()[i] = random();
    return image;
}

class Images : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }
};

TEST_F(Images, LineOperationsMovePixelsAndNothingElse) {
    constexpr int w = 37, h = 11;
    const struct {
        const char* name;
        void (*change)(CImageInfo& image);
        int width, height;
        POINT (*source)(int x, int y); // where a pixel of the result was before
    } cases[] = {
        {"pack", [](CImageInfo& i) { i.PackLines(); }, w, h,
         [](int x, int y) {
             return POINT{x, y};
         }},
        {"longer lines", [](CImageInfo& i) { i.AlignLines(128); }, w, h,
         [](int x, int y) {
             return POINT{x, y};
         }},
        {"cut columns", [](CImageInfo& i) { i.SetWidth(20), i.AlignLines(4, 16); }, 20, h,
         [](int x, int y) {
             return POINT{x + 16, y};
         }},
        {"one line out", [](CImageInfo& i) { i.DeleteLines(4, 1); }, w, h - 1,
         [](int x, int y) {
             return POINT{x, y < 4 ? y : y + 1};
         }},
        {"the last lines out", [](CImageInfo& i) { i.DeleteLines(8, 99); }, w, 8,
         [](int x, int y) {
             return POINT{x, y};
         }},
        {"no line out", [](CImageInfo& i) { i.DeleteLines(0, 0); }, w, h,
         [](int x, int y) {
             return POINT{x, y};
         }},
        {"upside down", [](CImageInfo& i) { i.FlipVertical(); }, w, h,
         [](int x, int y) {
             return POINT{x, h - 1 - y};
         }},
        {"mirror", [](CImageInfo& i) { i.Mirror(); }, w, h,
         [](int x, int y) {
             return POINT{w - 1 - x, y};
         }},
    };
    for (const Format& format : kFormats)
        for (const auto& each : cases) {
            CImageInfo image = Noise(format);
            const Picture before = Read(image);
            const bool isMirror = each.name == std::string("mirror");
            if (isMirror && (format.bps == 16 || (format.spp == 3 && format.order != 1))) {
                EXPECT_FALSE(image.Mirror()) << format.name;
                EXPECT_EQ(Read(image), before) << format.name;
                continue;
            }
            each.change(image);
            EXPECT_EQ(Read(image), Make(each.width, each.height, format.spp,
                                        [&](int x, int y, int sample) {
                                            const POINT from = each.source(x, y);
                                            return before.At(from.x, from.y, sample);
                                        }))
                << format.name << ": " << each.name;
            EXPECT_EQ(image.GetSize(), static_cast<unsigned>(image.GetLineBytes() * image.GetHeight()));
        }
}

TEST_F(Images, FillsStayInsideTheirArea) {
    const ImageArea area{5, 2, 20, 6}, beyond{30, 8, 100, 100};
    const auto isIn = [](const ImageArea& a, int x, int y) {
        return x >= a.x && x < a.x + a.width && y >= a.y && y < a.y + a.height;
    };
    constexpr int rgb[] = {0x11, 0x22, 0x33};
    for (const Format& format : kFormats) {
        if (format.bps == 16) continue;
        const Picture before = Read(Noise(format));
        const auto check = [&](const char* what, auto fill, auto isFilled, int bit) {
            CImageInfo image = Noise(format);
            fill(image);
            const auto expected = [&](int x, int y, int sample) {
                return !isFilled(x, y) ? before.At(x, y, sample) : format.bps == 1 ? bit : rgb[sample];
            };
            EXPECT_EQ(Read(image), Make(37, 11, format.spp, expected)) << format.name << ": " << what;
        };
        const unsigned value = format.spp == 3 ? 0x112233 : 0x11;
        check(
            "rectangle", [&](CImageInfo& i) { i.FillRect(area, 0x11, 0x22, 0x33); },
            [&](int x, int y) { return isIn(area, x, y); }, 0);
        check(
            "corner", [&](CImageInfo& i) { i.FillRect(beyond, 0x11, 0x22, 0x33); },
            [&](int x, int y) { return isIn(beyond, x, y); }, 0);
        check(
            "outside", [&](CImageInfo& i) { i.FillOutside(area, 0x11, 0x22, 0x33); },
            [&](int x, int y) { return !isIn(area, x, y); }, 0);
        check(
            "all",
            [&](CImageInfo& i) {
                i.FillOutside({0, 0, -1, 0}, 0x11, 0x22, 0x33);
            },
            [&](int, int) { return true; }, 0);
        check(
            "column", [&](CImageInfo& i) { i.FillColumn(9, 3, 4, value); },
            [&](int x, int y) {
                return isIn({9, 3, 1, 4}, x, y);
            },
            1);
        check(
            "row", [&](CImageInfo& i) { i.FillRow(9, 3, 14, value); },
            [&](int x, int y) {
                return isIn({9, 3, 14, 1}, x, y);
            },
            1);
    }
    EXPECT_TRUE(platform::Boxes().empty());
    Noise(kFormats[2]).FillRect(area, 0, 0, 0);
    ASSERT_EQ(platform::Boxes().size(), 1u);
    EXPECT_TRUE(platform::Boxes()[0].text.starts_with("No Code Here CImgInf : "));
}

TEST_F(Images, PastedPixelsAreClipped) {
    for (const Format& format : kFormats) {
        CImageInfo image = Noise(format), small = Noise(format, 13, 5);
        const Picture before = Read(image), pasted = Read(small);
        for (const POINT at : {POINT{7, 3}, POINT{-4, -2}, POINT{30, 9}}) {
            CImageInfo target = Noise(format);
            target.Paste(small, at.x, at.y);
            EXPECT_EQ(Read(target), Make(37, 11, format.spp,
                                         [&](int x, int y, int sample) {
                                             const int fromX = x - at.x, fromY = y - at.y;
                                             const bool isPasted = fromX >= 0 && fromX < 13 && fromY >= 0 && fromY < 5;
                                             return isPasted ? pasted.At(fromX, fromY, sample)
                                                             : before.At(x, y, sample);
                                         }))
                << format.name << " at " << at.x;
        }
    }
}

TEST_F(Images, PastedWholeLinesAreClipped) {
    for (const Format& format : kFormats)
        for (const int top : {-2, 3, 9, 11}) {
            CImageInfo target = Noise(format, 40, 11, 0), band = Noise(format, 40, 5, 0);
            const Picture before = Read(target), pasted = Read(band);
            target.Paste(band, 0, top);
            const auto expected = [&](int x, int y, int sample) {
                return y >= top && y < top + 5 ? pasted.At(x, y - top, sample) : before.At(x, y, sample);
            };
            EXPECT_EQ(Read(target), Make(40, 11, format.spp, expected)) << format.name << " at " << top;
        }
}

TEST_F(Images, AreTheSameWhenEveryPlaneIs) {
    for (const Format& format : kFormats) {
        const CImageInfo image = Noise(format);
        for (int sample = 0; sample < format.spp; ++sample) {
            ImagePtr other = image.Clone();
            other->AlignLines(64); // other padding, same pixels
            EXPECT_TRUE(CImageInfo::IsSameImage(image, *other)) << format.name;
            const auto [byte, shift] = Find(*other, 36, 10, sample);
            *byte ^= 1 << shift;
            EXPECT_FALSE(CImageInfo::IsSameImage(image, *other)) << format.name << sample;
        }
    }
}

TEST_F(Images, HeadersFollowTheirFormat) {
    const auto line = [](int width, int bps, int spp, int order) {
        return CImageInfo::Aligned(width, 1, bps, spp, order);
    };
    EXPECT_EQ(line(10, 1, 1, 1).Sync(), 4);
    EXPECT_EQ(line(10, 8, 3, 0).Sync(), 32);
    EXPECT_EQ(line(10, 8, 3, 1).Sync(), 12);
    EXPECT_EQ(line(10, 8, 3, 1).GetLineBytes(), 36);

    const struct { int sync, bps, after; } depths[] = {{12, 16, 24}, {100, 1, 12}, {90, 1, 12}};
    for (const auto& each : depths) {
        CImageInfo image(10, each.sync, 3, 8, 1, 0);
        image.SetBps(each.bps);
        EXPECT_EQ(image.Sync(), each.after);
        EXPECT_EQ(image.GetSize(), 3u * each.after);
    }
    const CImageInfo page = Noise(kGrey, 101, 51, 0);
    CImageInfo view = CImageInfo::View(page);
    view.CropCenter(0.5);
    EXPECT_EQ(view.GetBuffer(), page.GetPixelAddress(25, 12));
    EXPECT_EQ(view.GetWidth(), 51);
    EXPECT_EQ(view.GetHeight(), 27);
    CImageInfo wide = CImageInfo::OnBuffer(1000, 1000, 1, 8, 1, 0, nullptr, 0);
    wide.CropCenter(0.8);
    EXPECT_EQ(wide.GetWidth(), 802);
}

TEST_F(Images, PolarityInvertsOnce) {
    CImageInfo image = Noise(kGrey);
    const int before = image.GetByte(1, 1);
    EXPECT_TRUE(image.SetWhiteIsZero(5));
    EXPECT_EQ(image.GetByte(1, 1), 255 - before);
    EXPECT_FALSE(image.SetBlackIsZero(false));
    EXPECT_EQ(image.GetByte(1, 1), 255 - before);
    EXPECT_TRUE(image.SetBlackIsZero(true));
    EXPECT_EQ(image.GetByte(1, 1), before);
}

TEST_F(Images, OwnershipOfThePixelsIsClear) {
    CImageInfo image = Noise(kGrey);
    unsigned char other[4];
    EXPECT_EQ(image.SetBuffer(other), nullptr);
    EXPECT_NE(image.GetBuffer(), other);
    CImageInfo view = CImageInfo::View(image);
    EXPECT_EQ(view.DetachBuffer(), nullptr);
    EXPECT_EQ(view.SetBuffer(other), other);

    const Picture before = Read(image);
    IMAGEINFO header;
    image.CopyHeader(header);
    const BlockMemory pixels = image.DetachBuffer();
    {
        CImageInfo onHeader = CImageInfo::OnHeader(header);
        onHeader.AlignLines(256); // the longer lines belong to the object, the header to us
        EXPECT_EQ(Read(onHeader), before);
    }
    EXPECT_EQ(header.lpBuffer, nullptr);
    EXPECT_NE(pixels, nullptr);
}

TEST_F(Images, WithoutMemoryTheImageStays) {
    CImageInfo image = Noise(kGrey);
    const Picture before = Read(image);
    FreeSpareBlocks();
    platform::FailAllocation(1);
    EXPECT_THROW(image.AlignLines(256), int);
    EXPECT_EQ(Read(image), before);
    EXPECT_EQ(ThrownCode([] { CImageInfo(100'000, 100'000, 100'000, 8, 1, 0); }), PixError::NoMemory) << "10 GB";
}

TEST_F(Images, PixelsToFillLieInCleanPadding) {
    for (const Format& format : kFormats) {
        const CImageInfo form = Noise(format);
        {
            const ImagePtr used = form.Clone();
            std::fill_n(used->GetBuffer(), used->GetSize() + used->GetLineBytes(), 0xFF);
        }
        const ImagePtr image = form.CloneFormat(); // in the same memory
        const unsigned char* const spare = image->GetBuffer() + image->GetSize();
        for (const unsigned char* line = image->GetBuffer(); line < spare; line += image->Sync())
            EXPECT_EQ(std::count(line + image->Sync() - 3, line + image->Sync(), 0), 3) << format.name;
        EXPECT_EQ(std::count(spare, spare + image->GetLineBytes(), 0), image->GetLineBytes()) << format.name;
    }
}

TEST_F(Images, PagesOfOtherSizesDoNotClogTheSpareMemory) {
    constexpr size_t Megabyte = 0x100000;
    FreeSpareBlocks();
    const size_t before = platform::ReservedBytes();
    for (const size_t size : {47, 49, 1, 20}) AllocateBlock(size * Megabyte);
    EXPECT_EQ(platform::ReservedBytes() - before, (49 + 1 + 20) * Megabyte) << "the oldest gave way";
    FreeSpareBlocks();
}

CImageInfoList Pieces(const CImageInfo& page, std::initializer_list<int> heights) {
    CImageInfoList list;
    int first = 0;
    for (const int height : heights) {
        CImageInfo view = CImageInfo::View(page);
        view.SetWindow(0, first, page.GetWidth(), height);
        list.AddTail(view.Clone());
        first += height;
    }
    return list;
}

TEST_F(Images, PiecesReadAsOneImage) {
    CImageInfo page = Noise(kGrey, 10, 9, 0);
    page.SetResolution(300, 200);
    CImageInfoList list = Pieces(page, {2, 4, 3});
    EXPECT_EQ(list.GetTotalLines(), 9);
    unsigned offset = 20;
    EXPECT_EQ(list.FindPiece(offset), std::next(list.begin()));
    EXPECT_EQ(offset, 0u);

    std::vector<unsigned char> bytes(90, 0xAA);
    list.ReadBytes(bytes.data(), 15, 50);
    EXPECT_TRUE(std::equal(bytes.begin(), bytes.begin() + 50, page.GetBuffer() + 15));
    EXPECT_EQ(bytes[50], 0xAA);
    list.TakeFront(bytes.data(), 40); // the first piece and half of the second
    EXPECT_TRUE(std::equal(bytes.begin(), bytes.begin() + 40, page.GetBuffer()));
    EXPECT_EQ(list.GetCount(), 2);
    EXPECT_EQ(list.GetTotalLines(), 5);

    const ImagePtr rest = list.Join();
    EXPECT_TRUE(list.IsEmpty());
    page.DeleteLines(0, 4);
    EXPECT_TRUE(CImageInfo::IsSameImage(*rest, page));
    EXPECT_EQ(rest->GetYResolution(), 200);
    EXPECT_EQ(list.Join(), nullptr);
    const ImagePtr withRoom = (list = Pieces(page, {2, 3})).Join(3);
    EXPECT_TRUE(CImageInfo::IsSameImage(*withRoom, page));
    EXPECT_GE(withRoom->Sync(), page.GetWidth() + 3);
    list = Pieces(page, {2, 3});
    list.AddTail(Noise(kGrey, 11, 2, 0).Clone());
    EXPECT_THROW(list.Join(), int);
    EXPECT_EQ(list.GetCount(), 3);
}

} // namespace
