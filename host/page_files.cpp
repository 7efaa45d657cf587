#include "host/page_files.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <png.h>
#include <tiffio.h>

namespace host {

namespace {
using File = std::unique_ptr<FILE, int (*)(FILE*)>;

[[noreturn]] void Fail(const std::string& name) { throw std::runtime_error("Cannot write " + name); }

File CreateFile(const std::string& name) {
    File file(std::fopen(name.c_str(), "wb"), std::fclose);
    if (!file) Fail(name);
    return file;
}
void Finish(File file, const std::string& name) { // a full disk may show only here
    const bool failed = std::ferror(file.get()) != 0;
    if (std::fclose(file.release()) != 0 || failed) Fail(name);
}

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
        const std::string name = '/' + number.FileName() + '.';
        if (page.IsJpeg()) { // as the scanner made it
            const std::string path = m_Folder + name + "jpg";
            File file = CreateFile(path);
            std::fwrite(page.data.data(), 1, page.data.size(), file.get());
            return Finish(std::move(file), path);
        }
        WritePixels(page, m_Folder + name + m_Extension);
    }

private:
    virtual void WritePixels(const Page& page, const std::string& path) = 0;
    std::string m_Folder;
    const char* m_Extension;
};

class PngFiles : public SeparateFiles {
public:
    explicit PngFiles(std::string folder) : SeparateFiles(std::move(folder), "png") {}

private:
    void WritePixels(const Page& page, const std::string& path) override {
        File file = CreateFile(path);
        png_structp png = png_create_write_struct(
            PNG_LIBPNG_VER_STRING, const_cast<std::string*>(&path),
            [](png_structp self, png_const_charp) { Fail(*static_cast<const std::string*>(png_get_error_ptr(self))); },
            [](png_structp, png_const_charp) {});
        png_infop info = png ? png_create_info_struct(png) : nullptr;
        const auto destroy = [&](void*) { png_destroy_write_struct(&png, &info); };
        const std::unique_ptr<void, decltype(destroy)> owner(&png, destroy);
        if (!info) throw std::bad_alloc();

        png_init_io(png, file.get());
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
        Finish(std::move(file), path);
    }
};

class PnmFiles : public SeparateFiles {
public:
    explicit PnmFiles(std::string folder) : SeparateFiles(std::move(folder), "pnm") {}

private:
    void WritePixels(const Page& page, const std::string& path) override {
        File file = CreateFile(path);
        const bool bitmap = page.bits == 1 && page.samples == 1;
        const int kind = bitmap ? 4 : page.samples == 3 ? 6 : 5;
        std::fprintf(file.get(), "P%d\n%d %d\n", kind, page.width, CompleteLines(page));
        if (!bitmap) std::fprintf(file.get(), "%d\n", (1 << page.bits) - 1);
        const size_t size = page.LineBytes();
        const bool invert = bitmap ? page.photometric != 0 : page.photometric == 0; // here 1 is black
        for (int line = 0; line < CompleteLines(page); ++line) {
            const unsigned char* pixels = page.data.data() + size_t(line) * size;
            std::fwrite(invert ? Inverted(pixels, size).data() : pixels, 1, size, file.get());
        }
        Finish(std::move(file), path);
    }
};

// ---- One file for all ----
class TiffFile : public PageWriter {
public:
    explicit TiffFile(const std::string& folder) : m_Path(folder + "/pages.tif"), m_Tiff(nullptr, TIFFClose) {}
    void Write(const Page& page, const PageNumber&) override {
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
        if (!TIFFWriteDirectory(m_Tiff.get())) Fail(m_Path); // the pages so far stay readable whatever comes
    }

private:
    void Open() { // with the first page: a scan without any leaves the file of the scan before
        TIFFSetWarningHandler(nullptr);
        TIFFSetErrorHandler(nullptr);
        m_Tiff.reset(TIFFOpen(m_Path.c_str(), "w"));
        if (!m_Tiff) Fail(m_Path);
    }
    template <class Value> void Set(uint32_t field, Value value) { TIFFSetField(m_Tiff.get(), field, value); }
    std::string m_Path;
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
