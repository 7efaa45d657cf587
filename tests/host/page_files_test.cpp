// Each format holds the page as the driver delivered it
#include "host/page_files.h"
#include "platform/scanner/picture_files.h"
#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <numeric>
#include <sys/resource.h>
#include <tiffio.h>
#include <unistd.h>

using host::Page;

namespace {
struct Folder {
    Folder() : path(std::filesystem::temp_directory_path() / ("pages-" + std::to_string(getpid()))) {}
    ~Folder() { std::filesystem::remove_all(path); }
    const std::filesystem::path path;
};

class FullDisk {
public:
    explicit FullDisk(rlim_t largestFile = 100) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_Before);
        const rlimit full{largestFile, m_Before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_Before); }

private:
    rlimit m_Before;
};

// 11 x 3 pixels, black at the top left, white at the bottom right
struct Form {
    const char* name;
    int samples, bits, photometric;
};
constexpr Form Forms[] = {{"black and white", 1, 1, 0},
                          {"its opposite", 1, 1, 1},
                          {"grey", 1, 8, 0},
                          {"grey from black", 1, 8, 1},
                          {"colour", 3, 8, 2}};

Page MakePage(const Form& form) {
    Page page;
    page.width = 11;
    page.length = 3;
    page.samples = form.samples;
    page.bits = form.bits;
    page.photometric = form.photometric;
    page.xResolution = page.yResolution = 200;
    const unsigned char black = form.photometric == 0 ? 0xFF : 0, white = static_cast<unsigned char>(~black);
    page.data.assign(page.LineBytes() * 3, white);
    if (form.bits == 1)
        page.data[0] ^= 0x80;
    else
        std::fill_n(page.data.begin(), form.samples, black);
    return page;
}

void ExpectPicture(const platform::Bitmap& picture) {
    ASSERT_EQ(picture.width, 11);
    ASSERT_EQ(picture.height, 3);
    EXPECT_EQ(picture.pixels.front(), 0);
    EXPECT_EQ(picture.pixels[size_t(picture.samples)], 255);
    EXPECT_EQ(picture.pixels.back(), 255);
}
} // namespace

TEST(PageFiles, ShowThePage) {
    const Folder folder;
    for (const char* format : {"png", "pnm"})
        for (const Form& form : Forms) {
            SCOPED_TRACE(std::string(format) + ", " + form.name);
            Page page = MakePage(form);
            page.back = true;
            host::PageWriter::Create(format, folder.path)->Write(page, {3, page.back});
            const auto picture = platform::ReadPictureFile(folder.path / ("page-003-back." + std::string(format)));
            ExpectPicture(picture);
            EXPECT_EQ(picture.xResolution, 200);
        }
}

TEST(PageFiles, APinkPageIsNoJpegThoughItBeginsLikeOne) {
    const Folder folder;
    Page page = MakePage(Forms[4]);
    page.data = {0xFF, 0xD8, 0xFF};
    page.data.resize(page.LineBytes() * 3, 0xFF);
    host::PageWriter::Create("png", folder.path)->Write(page, {1});
    EXPECT_EQ(platform::ReadPictureFile(folder.path / "page-001-front.png").pixels[1], 0xD8);
}

TEST(PageFiles, OneTiffHoldsAllPages) {
    const Folder folder;
    {
        const auto writer = host::PageWriter::Create("tiff", folder.path);
        for (const Form& form : Forms) writer->Write(MakePage(form), {1});
    }
    TIFF* const tiff = TIFFOpen((folder.path / "pages.tif").c_str(), "r");
    ASSERT_NE(tiff, nullptr);
    for (const Form& form : Forms) {
        SCOPED_TRACE(form.name);
        uint16_t compression = 0;
        TIFFGetField(tiff, TIFFTAG_COMPRESSION, &compression);
        EXPECT_EQ(compression == COMPRESSION_CCITTFAX4, form.bits == 1);
        uint32_t pixels[11 * 3]; // bottom line first
        ASSERT_TRUE(TIFFReadRGBAImage(tiff, 11, 3, pixels, 1));
        EXPECT_EQ(pixels[2 * 11] & 0xFFFFFF, 0u);
        EXPECT_EQ(pixels[2 * 11 + 1] & 0xFFFFFF, 0xFFFFFFu);
        EXPECT_EQ(pixels[10] & 0xFFFFFF, 0xFFFFFFu);
        TIFFReadDirectory(tiff);
    }
    TIFFClose(tiff);
}

TEST(PageFiles, AJpegPageStaysAsTheScannerMadeIt) {
    const Folder folder;
    Page page = MakePage(Forms[2]);
    page.compression = 6;
    page.data = platform::EncodeJpeg(11, 3, 1, 90, [](uint8_t* line) { std::fill_n(line, 11, 255); });
    for (const char* format : {"png", "tiff"}) host::PageWriter::Create(format, folder.path)->Write(page, {1});
    const platform::Bitmap picture = platform::ReadPictureFile(folder.path / "page-001-front.jpg");
    EXPECT_EQ(picture.width, 11);
    TIFF* const tiff = TIFFOpen((folder.path / "pages.tif").c_str(), "r");
    ASSERT_NE(tiff, nullptr);
    uint32_t pixels[11 * 3];
    ASSERT_TRUE(TIFFReadRGBAImage(tiff, 11, 3, pixels, 1));
    EXPECT_EQ(pixels[0] & 0xFFFFFF, 0xFFFFFFu);
    TIFFClose(tiff);
    EXPECT_EQ(std::filesystem::file_size(folder.path / "page-001-front.jpg"), page.data.size());
}

TEST(PageFiles, PagesThatDoNotFitInOneTiffGoOnInTheNext) {
    const Folder folder;
    const auto writer = host::PageWriter::Create("tiff", folder.path);
    for (const char* name : {"pages.tif", "pages-2.tif"}) {
        writer->Write(MakePage(Forms[0]), {1});
        std::filesystem::resize_file(folder.path / (name + std::string(".part")), UINT32_MAX - 100); // with a hole
    }
    writer->Finish();
    for (const char* name : {"pages.tif", "pages-2.tif"}) {
        TIFF* const tiff = TIFFOpen((folder.path / name).c_str(), "r");
        ASSERT_NE(tiff, nullptr);
        EXPECT_EQ(TIFFNumberOfDirectories(tiff), 1);
        TIFFClose(tiff);
    }
}

TEST(PageFiles, ATiffOfAFullDiskHoldsThePagesBefore) {
    const Folder folder;
    for (const size_t left : {0, 9, 70, 150}) {
        SCOPED_TRACE(left);
        auto writer = host::PageWriter::Create("tiff", folder.path);
        writer->Write(MakePage(Forms[2]), {1});
        {
            const FullDisk full(file_size(folder.path / "pages.tif.part") + left);
            EXPECT_THROW(writer->Write(MakePage(Forms[2]), {2}), std::runtime_error);
            writer.reset();
        }
        TIFF* const tiff = TIFFOpen((folder.path / "pages.tif").c_str(), "r");
        ASSERT_NE(tiff, nullptr);
        EXPECT_TRUE(TIFFLastDirectory(tiff));
        TIFFClose(tiff);
        remove(folder.path / "pages.tif");
    }
}

// Nobody takes the file of an interrupted scan for a whole one; the pages before an error stay.
TEST(PageFiles, ATiffGetsItsNameWithTheLastPage) {
    const Folder folder;
    const std::string path = folder.path / "pages.tif";
    auto writer = host::PageWriter::Create("tiff", folder.path);
    writer->Write(MakePage(Forms[0]), {1});
    EXPECT_FALSE(std::filesystem::exists(path));
    writer.reset(); // without Finish, as behind an error
    EXPECT_TRUE(std::filesystem::exists(path));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

// A page that does not fit is told with the reason, and leaves the one of the scan before as it was.
TEST(PageFiles, AFullDiskIsTold) {
    const Folder folder;
    Page large = MakePage(Forms[0]);
    large.length = 20'000;
    large.data.resize(large.LineBytes() * size_t(large.length));
    std::iota(large.data.begin(), large.data.end(), 0);
    const std::pair<const char*, const char*> formats[] = {
        {"png", "page-001-front.png"}, {"pnm", "page-001-front.pnm"}, {"tiff", "pages-2.tif"}};
    for (const auto& [format, name] : formats) {
        SCOPED_TRACE(format);
        host::PageWriter::Create(format, folder.path)->Write(MakePage(Forms[2]), {1});
        std::string message;
        try {
            const FullDisk full;
            host::PageWriter::Create(format, folder.path)->Write(large, {1});
        } catch (const std::runtime_error& error) {
            message = error.what();
        }
        EXPECT_EQ(message, "Cannot write " + (folder.path / name).string() + ": File too large");
        if (format == std::string("png")) ExpectPicture(platform::ReadPictureFile(folder.path / name));
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 3);
}
