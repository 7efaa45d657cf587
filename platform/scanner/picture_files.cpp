#include "platform/scanner/picture_files.h"
#include "platform/jpeg_errors.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <utility>

#include <png.h>

namespace platform {
namespace {

[[noreturn]] void FailDamaged(const char* detail) {
    throw std::runtime_error(std::string("the picture is damaged (") + detail + ")");
}

// The whole scan field at the best resolution; a picture file may claim any size.
constexpr std::int64_t MaxPixels = 7200 * 10218;

struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, FileCloser>;

Bitmap EmptyBitmap(std::int64_t width, std::int64_t height, int samples) {
    if (width < 1 || height < 1) {
        throw std::runtime_error("the picture is empty");
    }
    if (width > MaxPixels || height > MaxPixels || width * height > MaxPixels) {
        throw std::runtime_error("the picture is larger than the scanner's field at 600 dpi");
    }
    Bitmap bitmap{static_cast<int>(width), static_cast<int>(height), samples, {}};
    bitmap.pixels.resize(static_cast<std::size_t>(width * height * samples));
    return bitmap;
}

// PNG tells whole numbers a metre, of what mostly was a whole number an inch.
double PerInch(std::uint32_t perMetre) {
    constexpr double Metres = 0.0254;
    const double whole = std::round(perMetre * Metres);
    return std::lround(whole / Metres) == perMetre ? whole : perMetre * Metres;
}

// The chunk with the resolution stands before the pixels. The library's simple reader does not tell it.
void ReadPngResolution(std::FILE* file, Bitmap& bitmap) {
    const auto number = [](const std::uint8_t* bytes) {
        return std::uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    };
    std::fseek(file, 8, SEEK_SET);
    std::uint8_t chunk[8 + 9];
    while (std::fread(chunk, 1, 8, file) == 8 && std::memcmp(chunk + 4, "IDAT", 4) != 0) {
        if (std::memcmp(chunk + 4, "pHYs", 4) == 0 && std::fread(chunk + 8, 1, 9, file) == 9 && chunk[16] == 1) {
            bitmap.xResolution = PerInch(number(chunk + 8));
            bitmap.yResolution = PerInch(number(chunk + 12));
            return;
        }
        if (std::fseek(file, long{number(chunk)} + 4, SEEK_CUR) != 0) {
            return;
        }
    }
}

Bitmap ReadPng(std::FILE* file) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, decltype(&png_image_free)> release(&image, &png_image_free);
    if (!png_image_begin_read_from_stdio(&image, file)) {
        FailDamaged(image.message);
    }
    image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB; // else 16 bits count as linear and come too light
    const bool colour = (image.format & PNG_FORMAT_FLAG_COLOR) != 0;
    Bitmap bitmap = EmptyBitmap(image.width, image.height, colour ? 3 : 1);
    image.format = colour ? PNG_FORMAT_RGB : PNG_FORMAT_GRAY;
    const png_color paper{255, 255, 255};
    if (!png_image_finish_read(&image, &paper, bitmap.pixels.data(), 0, nullptr)) {
        FailDamaged(image.message);
    }
    ReadPngResolution(file, bitmap);
    return bitmap;
}

// 1 to 8, as cameras mark how they were held; 1 is upright. The mark stands in the first directory of a TIFF header.
int ReadOrientation(std::span<const std::uint8_t> exif) {
    constexpr std::string_view Name("Exif\0\0", 6);
    constexpr std::size_t EntrySize = 12;
    constexpr std::uint32_t Orientation = 0x112;
    if (exif.size() < Name.size() + 8 || std::memcmp(exif.data(), Name.data(), Name.size()) != 0) {
        return 1;
    }
    const std::span<const std::uint8_t> tiff = exif.subspan(Name.size());
    const auto number = [&, little = tiff[0] == 'I'](std::size_t offset, int size) {
        std::uint32_t value = 0;
        for (int i = 0; i < size && offset + i < tiff.size(); ++i) {
            value |= std::uint32_t{tiff[offset + i]} << 8 * (little ? i : size - 1 - i);
        }
        return value;
    };
    const std::size_t directory = number(4, 4);
    const std::size_t end = std::min(directory + 2 + number(directory, 2) * EntrySize, tiff.size());
    for (std::size_t entry = directory + 2; entry + EntrySize <= end; entry += EntrySize) {
        if (number(entry, 2) == Orientation) {
            return static_cast<int>(number(entry + 8, 2));
        }
    }
    return 1;
}

Bitmap Upright(Bitmap picture, int orientation) {
    if (orientation < 2 || orientation > 8) {
        return picture;
    }
    const bool lies = orientation >= 5; // its columns are the lines
    const bool fromRight = orientation == 2 || orientation == 3 || orientation >= 7;
    const bool fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    Bitmap upright = picture;
    if (lies) {
        std::swap(upright.width, upright.height);
        std::swap(upright.xResolution, upright.yResolution);
    }
    std::uint8_t* out = upright.pixels.data();
    for (int y = 0; y < upright.height; ++y) {
        for (int x = 0; x < upright.width; ++x, out += picture.samples) {
            const int column = lies ? y : x;
            const int line = lies ? x : y;
            const std::size_t pixel = std::size_t(fromBottom ? picture.height - 1 - line : line) * picture.width +
                                      (fromRight ? picture.width - 1 - column : column);
            std::copy_n(&picture.pixels[pixel * picture.samples], picture.samples, out);
        }
    }
    return upright;
}

void TakeResolution(const jpeg_decompress_struct& codec, Bitmap& bitmap) {
    constexpr int Inch = 1;
    constexpr int Centimetre = 2;
    if (codec.saw_JFIF_marker && (codec.density_unit == Inch || codec.density_unit == Centimetre)) {
        const double unit = codec.density_unit == Inch ? 1 : 2.54;
        bitmap.xResolution = codec.X_density * unit;
        bitmap.yResolution = codec.Y_density * unit;
    }
}

Bitmap ReadJpeg(std::FILE* file) {
    JpegErrors errors;
    jpeg_decompress_struct codec{};
    codec.err = &errors;
    Bitmap bitmap;
    int orientation = 1;
    if (!errors.Run([&codec] { jpeg_create_decompress(&codec); })) {
        throw std::runtime_error(errors.text);
    }
    const std::unique_ptr<jpeg_decompress_struct, decltype(&jpeg_destroy_decompress)> release(&codec,
                                                                                              &jpeg_destroy_decompress);
    codec.mem->max_memory_to_use = MaxDecoderMemory;
    const bool complete = errors.Run([&] {
        jpeg_stdio_src(&codec, file);
        jpeg_save_markers(&codec, JPEG_APP0 + 1, 0xFFFF);
        jpeg_read_header(&codec, TRUE);
        for (const jpeg_marker_struct* exif = codec.marker_list; exif && orientation == 1; exif = exif->next) {
            orientation = ReadOrientation({exif->data, std::size_t{exif->data_length}});
        }
        if (codec.jpeg_color_space == JCS_CMYK || codec.jpeg_color_space == JCS_YCCK) {
            throw std::runtime_error("the picture is in CMYK; only RGB and grey can be read");
        }
        codec.out_color_space = codec.num_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
        const int samples = codec.num_components == 1 ? 1 : 3;
        bitmap = EmptyBitmap(codec.image_width, codec.image_height, samples);
        TakeResolution(codec, bitmap);
        jpeg_start_decompress(&codec);
        while (codec.output_scanline < codec.output_height) {
            JSAMPROW line = bitmap.pixels.data() + std::size_t{codec.output_scanline} * codec.output_width * samples;
            jpeg_read_scanlines(&codec, &line, 1);
        }
        jpeg_finish_decompress(&codec);
    });
    if (!complete) {
        FailDamaged(errors.text);
    }
    if (errors.damaged) {
        FailDamaged("its data end early or are wrong");
    }
    return Upright(std::move(bitmap), orientation);
}

// The next number of a PNM header; '#' begins a comment that lasts to the end of the line.
int ReadPnmNumber(std::FILE* file) {
    int character = std::fgetc(file);
    while (character == '#' || (character != EOF && std::isspace(character))) {
        if (character == '#') {
            while (character != EOF && character != '\n') {
                character = std::fgetc(file);
            }
        }
        character = std::fgetc(file);
    }
    int value = 0;
    while (character >= '0' && character <= '9' && value < 100'000'000) {
        value = value * 10 + (character - '0');
        character = std::fgetc(file);
    }
    if (character == EOF || !std::isspace(character)) {
        throw std::runtime_error("the header is damaged");
    }
    return value;
}

// P4 holds eight pixels a byte, 1 = black.
void ReadBits(std::FILE* file, Bitmap& bitmap) {
    std::vector<std::uint8_t> packed((static_cast<std::size_t>(bitmap.width) + 7) / 8);
    auto pixel = bitmap.pixels.begin();
    for (int y = 0; y < bitmap.height; ++y) {
        if (std::fread(packed.data(), 1, packed.size(), file) != packed.size()) {
            throw std::runtime_error("the file is cut short");
        }
        for (int x = 0; x < bitmap.width; ++x) {
            *pixel++ = (packed[x / 8] >> (7 - x % 8) & 1) != 0 ? 0 : 255;
        }
    }
}

Bitmap ReadPnm(std::FILE* file) {
    std::fseek(file, 1, SEEK_SET);
    const int kind = std::fgetc(file);
    double xResolution = 0;
    double yResolution = 0;
    const bool isTold = std::fscanf(file, " # %lf x %lf dpi", &xResolution, &yResolution) == 2; // as host/ writes it
    std::fseek(file, 2, SEEK_SET);
    const int width = ReadPnmNumber(file);
    const int height = ReadPnmNumber(file);
    const int white = kind == '4' ? 1 : ReadPnmNumber(file);
    if (white < 1 || white > 255) {
        throw std::runtime_error("only 8 bits a sample can be read");
    }
    Bitmap bitmap = EmptyBitmap(width, height, kind == '6' ? 3 : 1);
    if (isTold) {
        bitmap.xResolution = xResolution;
        bitmap.yResolution = yResolution;
    }
    if (kind == '4') {
        ReadBits(file, bitmap);
        return bitmap;
    }
    if (std::fread(bitmap.pixels.data(), 1, bitmap.pixels.size(), file) != bitmap.pixels.size()) {
        throw std::runtime_error("the file is cut short");
    }
    if (white != 255) {
        for (std::uint8_t& sample : bitmap.pixels) {
            sample = static_cast<std::uint8_t>(std::min<int>(sample, white) * 255 / white);
        }
    }
    return bitmap;
}

using Reader = Bitmap (*)(std::FILE* file);

// What a file holds tells its first bytes, not its name.
std::pair<File, Reader> OpenPicture(const std::string& path) {
    // A pipe or a device could keep the feeder waiting for ever.
    std::error_code unknown;
    errno = 0;
    File file(std::filesystem::is_regular_file(path, unknown) ? std::fopen(path.c_str(), "rb") : nullptr);
    if (!file) {
        throw std::runtime_error("the file cannot be opened" +
                                 (errno != 0 ? std::string(": ") + std::strerror(errno) : ""));
    }
    char magic[3] = {};
    if (std::fread(magic, 1, 2, file.get()) == 0) {
        throw std::runtime_error("the file is empty");
    }
    std::rewind(file.get());
    constexpr std::pair<std::string_view, Reader> Readers[] = {
        {"\x89P", ReadPng}, {"\xFF\xD8", ReadJpeg}, {"P4", ReadPnm}, {"P5", ReadPnm}, {"P6", ReadPnm}};
    for (const auto& [beginning, reader] : Readers) {
        if (beginning == magic) {
            return {std::move(file), reader};
        }
    }
    throw std::runtime_error("only PNG, JPEG and binary PBM, PGM and PPM can be read");
}

} // namespace

bool IsPictureFile(const std::string& path) {
    try {
        OpenPicture(path);
        return true;
    } catch (const std::runtime_error&) {
        return false;
    }
}

Bitmap ReadPictureFile(const std::string& path) {
    const auto [file, read] = OpenPicture(path);
    return read(file.get());
}

std::vector<std::uint8_t> EncodeJpeg(int width, int height, int samples, int quality,
                                     const std::function<void(std::uint8_t* line)>& nextLine, int xResolution,
                                     int yResolution) {
    JpegErrors errors;
    jpeg_compress_struct codec{};
    codec.err = &errors;
    unsigned char* stream = nullptr;
    unsigned long length = 0; // the codec's type
    std::vector<std::uint8_t> line(static_cast<std::size_t>(width) * samples);
    const bool complete = errors.Run([&] {
        jpeg_create_compress(&codec);
        jpeg_mem_dest(&codec, &stream, &length);
        codec.image_width = static_cast<JDIMENSION>(width);
        codec.image_height = static_cast<JDIMENSION>(height);
        codec.input_components = samples;
        codec.in_color_space = samples == 1 ? JCS_GRAYSCALE : JCS_RGB;
        jpeg_set_defaults(&codec);
        jpeg_set_quality(&codec, quality, TRUE);
        codec.density_unit = xResolution > 0 ? 1 : 0; // an inch, or none
        codec.X_density = static_cast<UINT16>(std::max(xResolution, 1));
        codec.Y_density = static_cast<UINT16>(std::max(yResolution, 1));
        jpeg_start_compress(&codec, TRUE);
        while (codec.next_scanline < codec.image_height) {
            nextLine(line.data());
            JSAMPROW row = line.data();
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
    });
    jpeg_destroy_compress(&codec);
    const std::unique_ptr<unsigned char, decltype(&std::free)> release(stream, &std::free);
    if (!complete) {
        throw std::runtime_error(errors.text);
    }
    return {stream, stream + length};
}

} // namespace platform
