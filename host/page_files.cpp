#include "host/page_files.h"
#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <png.h>
#include <tiffio.h>
#include <unistd.h>
#include <utility>

namespace host {

namespace {
[[noreturn]] void Fail(const std::string& path) {
    throw std::runtime_error("Cannot write " + path + (errno ? std::string(": ") + std::strerror(errno) : ""));
}

// It gets its name when it is whole: what an interrupted scan leaves behind does not look like a page.
class PageFile {
public:
    explicit PageFile(const std::string& path)
        : m_Path(path), m_Unfinished(path + ".part"), m_File(std::fopen(m_Unfinished.c_str(), "w+b")) {
        if (!m_File) Fail(m_Path);
    }
    PageFile(const PageFile&) = delete;
    ~PageFile() {
        if (m_File) std::fclose(m_File);
        std::remove(m_Unfinished.c_str());
    }
    operator FILE*() const { return m_File; }
    const std::string& Path() const { return m_Path; }
    void Finish() { // a full disk may show only here
        const bool failed = std::ferror(m_File) != 0;
        if (std::fclose(std::exchange(m_File, nullptr)) != 0 || failed) Fail(m_Path);
        if (std::rename(m_Unfinished.c_str(), m_Path.c_str()) != 0) Fail(m_Path);
    }

private:
    std::string m_Path, m_Unfinished;
    FILE* m_File;
};

int CompleteLines(const Page& page) {
    const size_t line = page.LineBytes();
    return line ? int(std::min(size_t(std::max(page.length, 0)), page.data.size() / line)) : 0;
}
std::vector<unsigned char> Inverted(const unsigned char* line, size_t size) {
    std::vector<unsigned char> inverted(line, line + size);
    for (unsigned char& byte : inverted) byte = static_cast<unsigned char>(~byte);
    return inverted;
}

// ---- One file for each page ----
class SeparateFiles : public PageWriter {
public:
    SeparateFiles(std::string folder, const char* extension) : m_Folder(std::move(folder)), m_Extension(extension) {}
    void Write(const Page& page, const PageNumber& number) override {
        PageFile file(m_Folder + '/' + number.FileName() + '.' + (page.IsJpeg() ? "jpg" : m_Extension));
        if (page.IsJpeg()) // as the scanner made it
            std::fwrite(page.data.data(), 1, page.data.size(), file);
        else
            WritePixels(page, file);
        file.Finish();
    }
    int LastSheet() const override { return HighestNumber(m_Folder, "page-"); }

private:
    virtual void WritePixels(const Page& page, const PageFile& file) = 0;
    std::string m_Folder;
    const char* m_Extension;
};

class PngFiles : public SeparateFiles {
public:
    explicit PngFiles(std::string folder) : SeparateFiles(std::move(folder), "png") {}

private:
    void WritePixels(const Page& page, const PageFile& file) override {
        png_structp png = png_create_write_struct(
            PNG_LIBPNG_VER_STRING, const_cast<std::string*>(&file.Path()),
            [](png_structp self, png_const_charp) { Fail(*static_cast<const std::string*>(png_get_error_ptr(self))); },
            [](png_structp, png_const_charp) {});
        png_infop info = png ? png_create_info_struct(png) : nullptr;
        const auto destroy = [&](void*) { png_destroy_write_struct(&png, &info); };
        const std::unique_ptr<void, decltype(destroy)> owner(&png, destroy);
        if (!info) throw std::bad_alloc();

        png_init_io(png, file);
        png_set_compression_level(png, 3); // a scan produces pages faster than the best level packs them
        png_set_IHDR(png, info, png_uint_32(page.width), png_uint_32(CompleteLines(page)), page.bits,
                     page.samples == 3 ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_NONE,
                     PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        const auto perMetre = [](double perInch) { return png_uint_32(std::lround(perInch / 0.0254)); };
        png_set_pHYs(png, info, perMetre(page.xResolution), perMetre(page.yResolution), PNG_RESOLUTION_METER);
        png_write_info(png, info);
        if (page.photometric == 0) png_set_invert_mono(png);
        for (int line = 0; line < CompleteLines(page); ++line)
            png_write_row(png, page.data.data() + size_t(line) * page.LineBytes());
        png_write_end(png, info);
    }
};

class PnmFiles : public SeparateFiles {
public:
    explicit PnmFiles(std::string folder) : SeparateFiles(std::move(folder), "pnm") {}

private:
    void WritePixels(const Page& page, const PageFile& file) override {
        const bool bitmap = page.bits == 1 && page.samples == 1;
        const int kind = bitmap ? 4 : page.samples == 3 ? 6 : 5;
        std::fprintf(file, "P%d\n# %g x %g dpi\n%d %d\n", kind, page.xResolution, page.yResolution, page.width,
                     CompleteLines(page));
        if (!bitmap) std::fprintf(file, "%d\n", (1 << page.bits) - 1);
        const size_t size = page.LineBytes();
        const bool invert = bitmap ? page.photometric != 0 : page.photometric == 0; // here 1 is black
        for (int line = 0; line < CompleteLines(page); ++line) {
            const unsigned char* pixels = page.data.data() + size_t(line) * size;
            std::fwrite(invert ? Inverted(pixels, size).data() : pixels, 1, size, file);
        }
    }
};

// ---- One file for all, or a further one where the pages are too many ----
class TiffFile : public PageWriter {
public:
    explicit TiffFile(std::string folder) : m_Folder(std::move(folder)), m_Tiff(nullptr, TIFFCleanup) {}
    TiffFile(const TiffFile&) = delete;
    ~TiffFile() override {
        try {
            Finish();
        } catch (const std::exception&) { // the scan has ended with an error, which is told
        }
    }
    void Write(const Page& page, const PageNumber&) override {
        errno = 0; // the library does not always tell a reason
        if (m_Tiff && std::filesystem::file_size(m_Path + ".part") > HalfOfATiff) Finish(); // the next one goes on
        if (!m_Tiff) Open();
        const bool colour = page.samples == 3;
        const int compression = page.IsJpeg()    ? COMPRESSION_JPEG
                                : page.bits == 1 ? COMPRESSION_CCITTFAX4
                                                 : COMPRESSION_LZW;
        const int lines = page.IsJpeg() ? page.length : CompleteLines(page);
        Set(TIFFTAG_IMAGEWIDTH, page.width);
        Set(TIFFTAG_IMAGELENGTH, lines);
        Set(TIFFTAG_SAMPLESPERPIXEL, page.samples);
        Set(TIFFTAG_BITSPERSAMPLE, page.bits);
        Set(TIFFTAG_COMPRESSION, compression);
        if (page.IsJpeg()) // its black is 0, whatever the driver's own grey is
            Set(TIFFTAG_PHOTOMETRIC, colour ? PHOTOMETRIC_YCBCR : PHOTOMETRIC_MINISBLACK);
        else
            Set(TIFFTAG_PHOTOMETRIC, colour ? PHOTOMETRIC_RGB : page.photometric);
        Set(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        Set(TIFFTAG_ROWSPERSTRIP, lines);
        Set(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        Set(TIFFTAG_XRESOLUTION, page.xResolution);
        Set(TIFFTAG_YRESOLUTION, page.yResolution);
        auto* data = const_cast<unsigned char*>(page.data.data());
        if (page.IsJpeg()) {
            if (TIFFWriteRawStrip(m_Tiff.get(), 0, data, tmsize_t(page.data.size())) < 0) Fail(m_Path);
        } else {
            for (int line = 0; line < lines; ++line)
                if (TIFFWriteScanline(m_Tiff.get(), data + size_t(line) * page.LineBytes(), uint32_t(line), 0) < 0)
                    Fail(m_Path);
        }
        if (!TIFFWriteDirectory(m_Tiff.get())) Fail(m_Path);
        NoteWholePage();
    }
    void Finish() override {
        m_Tiff.reset();
        const auto file = std::exchange(m_File, nullptr);
        if (!file || !m_WholePages) return;
        // A page that failed, as on a full disk, has left a part of itself, and the last whole one leads there.
        constexpr uint32_t None = 0;
        if (pwrite(fileno(*file), &None, sizeof None, m_LinkToNext) < 0 || ftruncate(fileno(*file), m_WholePages) != 0)
            Fail(m_Path);
        file->Finish();
    }

private:
    // pages.tif, then pages-2.tif, ...: whatever an earlier scan has left, be it unfinished
    std::string FreeName() const {
        const int last = HighestNumber(m_Folder, "pages-");
        const auto isThere = [&](const char* name) { return std::filesystem::exists(m_Folder + '/' + name); };
        if (last == 0 && !isThere("pages.tif") && !isThere("pages.tif.part")) return "pages.tif";
        return "pages-" + std::to_string(std::max(last, 1) + 1) + ".tif";
    }
    void Open() { // with the first page: a scan without any leaves no file
        m_Path = m_Folder + '/' + FreeName();
        TIFFSetWarningHandler(nullptr);
        TIFFSetErrorHandler(nullptr);
        m_WholePages = 0;
        m_LinkToNext = 4; // in the header
        m_File = std::make_unique<PageFile>(m_Path);
        m_Tiff.reset(TIFFFdOpen(fileno(*m_File), m_Path.c_str(), "w"));
        if (!m_Tiff) Fail(m_Path);
    }
    void NoteWholePage() {
        uint32_t directory = 0;
        uint16_t fields = 0;
        constexpr int FieldSize = 12;
        const int file = fileno(*m_File);
        if (pread(file, &directory, sizeof directory, m_LinkToNext) < 0 ||
            pread(file, &fields, sizeof fields, directory) < 0)
            Fail(m_Path);
        m_LinkToNext = off_t(directory) + off_t(sizeof fields) + fields * FieldSize;
        m_WholePages = lseek(file, 0, SEEK_END);
    }
    static constexpr auto HalfOfATiff = UINT32_MAX / 2; // the largest page has room in the other half
    template <class Value> void Set(uint32_t field, Value value) { TIFFSetField(m_Tiff.get(), field, value); }
    std::string m_Folder, m_Path;
    std::unique_ptr<PageFile> m_File;
    off_t m_WholePages = 0; // where they end
    off_t m_LinkToNext = 0; // the place that holds where the next page's fields begin; 0 there: it was the last
    std::unique_ptr<TIFF, void (*)(TIFF*)> m_Tiff;
};
} // namespace

std::unique_ptr<PageWriter> PageWriter::Create(const std::string& format, const std::string& folder) {
    const bool tiff = format == "tiff", pnm = format == "pnm";
    if (!tiff && !pnm && format != "png") return nullptr;
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) throw std::runtime_error("Cannot create the folder \"" + folder + "\": " + error.message());
    if (tiff) return std::make_unique<TiffFile>(folder);
    if (pnm) return std::make_unique<PnmFiles>(folder);
    return std::make_unique<PngFiles>(folder);
}

} // namespace host
