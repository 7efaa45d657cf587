// Image files for the developer: BMP up to 8 bits a sample, TIFF for 8 and 16
#include "KorClassLib/handle_holder.h"
#include "KorClassLib/image_info.h"
#include <algorithm>
#include <cstring>
#include <vector>

namespace {
class DumpFile {
public:
    explicit DumpFile(const char* path)
        : m_hFile(CreateFileA(path, GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr)),
          m_bComplete(!m_hFile.IsInvalid()) {}

    bool IsComplete() const { return m_bComplete; }
    void Write(const std::vector<unsigned char>& bytes) {
        DWORD done = 0;
        m_bComplete =
            m_bComplete && WriteFile(m_hFile.Get(), bytes.data(), bytes.size(), &done, nullptr) && done == bytes.size();
    }

private:
    CHandleHolder m_hFile;
    bool m_bComplete;
};

struct Header : std::vector<unsigned char> {
    Header& Put16(int value) {
        push_back(value & 0xFF);
        push_back(value >> 8 & 0xFF);
        return *this;
    }
    Header& Put32(int value) { return Put16(value).Put16(value >> 16); }
};

// One line, pixel after pixel whatever the image's order, blue first when `reversed`
void GetLine(const CImageInfo& image, int y, bool reversed, std::vector<unsigned char>& row) {
    const unsigned char* const line = image.GetPixelAddress(0, y);
    const int samples = image.GetSpp(), bytes = image.GetBps() / 8;
    const bool planar = image.GetRGBOrder() == 1;
    if (samples == 1) {
        std::memcpy(row.data(), line, std::min<size_t>(image.Sync(), row.size()));
        return;
    }
    for (int sample = 0; sample < samples; ++sample) {
        const unsigned char* source = line + sample * (planar ? image.Sync() : bytes);
        unsigned char* target = row.data() + (reversed ? samples - 1 - sample : sample) * bytes;
        for (int x = 0; x < image.GetWidth();
             ++x, source += planar ? bytes : samples * bytes, target += samples * bytes)
            std::copy_n(source, bytes, target);
    }
}

Header MakeBmpHeader(const CImageInfo& image, int rowBytes) {
    const int bits = image.GetBitsPerPixel(), colours = bits == 1 ? 2 : bits == 8 ? 256 : 0;
    const int offset = 54 + 4 * colours, size = rowBytes * image.GetHeight();
    Header header;
    header.Put16('B' | 'M' << 8).Put32(offset + size).Put32(0).Put32(offset);
    header.Put32(40).Put32(image.GetWidth()).Put32(image.GetHeight()).Put16(1).Put16(bits);
    header.Put32(0).Put32(size).Put32(0).Put32(0).Put32(colours).Put32(colours);
    for (int i = 0; i < colours; ++i) {
        const int shade = bits == 8 ? i : (i == 0) == image.IsWhiteZero() ? 0xFF : 0;
        header.Put32(shade * 0x010101);
    }
    return header;
}

Header MakeTiffHeader(const CImageInfo& image, int rowBytes) {
    constexpr int shortType = 3, longType = 4, rationalType = 5;
    const bool colour = image.GetSpp() == 3;
    const struct {
        int tag, type;
        int count, value;
    } entries[] = {
        {254, longType, 1, 0}, // one whole picture
        {256, longType, 1, image.GetWidth()},
        {257, longType, 1, image.GetHeight()},
        {258, shortType, image.GetSpp(), colour ? 224 : image.GetBps()}, // bits a sample
        {259, shortType, 1, 1},                                          // not compressed
        {262, shortType, 1, colour ? 2 : 1},                             // RGB, or 0 is black
        {273, longType, 1, 256},                                         // where the pixels begin
        {277, shortType, 1, image.GetSpp()},
        {279, longType, 1, image.GetHeight() * rowBytes},
        {282, rationalType, 1, 160}, // where the resolutions stand
        {283, rationalType, 1, 168},
        {296, shortType, 1, 2}, // dots an inch
    };
    Header header;
    header.Put16('I' | 'I' << 8).Put16(42).Put32(8).Put16(std::size(entries));
    for (const auto& entry : entries) header.Put16(entry.tag).Put16(entry.type).Put32(entry.count).Put32(entry.value);
    header.resize(160);
    header.Put32(image.GetXResolution() & 0xFFFF).Put32(1).Put32(image.GetYResolution() & 0xFFFF).Put32(1);
    header.resize(224);
    if (colour) header.Put16(image.GetBps()).Put16(image.GetBps()).Put16(image.GetBps());
    header.resize(256);
    return header;
}
} // namespace

bool CImageInfo::SaveBmp(const char* path) const {
    if (GetSize() == 0) return false;
    DumpFile file(path);
    const int bits = GetBitsPerPixel();
    if (!file.IsComplete() || (bits != 1 && bits != 8 && bits != 24)) return false;

    std::vector<unsigned char> row(WholeBytes(1LL * bits * GetWidth(), 4));
    file.Write(MakeBmpHeader(*this, row.size()));
    for (int y = GetHeight() - 1; y >= 0; --y) {
        GetLine(*this, y, true, row);
        file.Write(row);
    }
    return file.IsComplete();
}

bool CImageInfo::SaveTiff(const char* path) const {
    if (GetSize() == 0) return false;
    DumpFile file(path);
    if (!file.IsComplete()) return false;
    if (GetBps() != 8 && GetBps() != 16) {
        ShowNoCodeHere();
        return false;
    }

    std::vector<unsigned char> row(GetWidth() * GetBitsPerPixel() / 8);
    file.Write(MakeTiffHeader(*this, row.size()));
    for (int y = 0; y < GetHeight(); ++y) {
        GetLine(*this, y, false, row);
        if (GetBps() == 16) // samples of 12 bits, brought to the full range
            for (size_t i = 0; i < row.size(); i += 2) {
                const int sample = (row[i] | row[i + 1] << 8) << 4;
                row[i] = sample & 0xFF;
                row[i + 1] = sample >> 8 & 0xFF;
            }
        file.Write(row);
    }
    return file.IsComplete();
}
