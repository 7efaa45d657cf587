// The layers of the scan queue that change how pixels are stored
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/round_up.h"
#include "sdklib/stream/stream_layers.h"
#include "sdklib/tag_ids.h"
#include <algorithm>
#include <cstring>

namespace {
using namespace TagId;
constexpr int PLANE_PER_LINE = 5000; // each line comes as a line of red, one of green and one of blue

size_t BytesOf(long long bits) { return bits > 0 ? static_cast<size_t>((bits + 7) / 8) : 0; }
size_t Aligned(size_t bytes, int alignment) { return RoundUp(bytes, std::max(alignment, 1)); }

// ---- Colour planes become pixels; the padding of lines goes ----

class PlaneConverter : public SDKLineLayerC {
public:
    PlaneConverter(ScanStream& stream, size_t position)
        : SDKLineLayerC(stream, position,
                        {{ImageWidth, 1728},
                         {BitsPerSample, 1},
                         {Compression, 1},
                         {SamplesPerPixel, 1},
                         {PlanarConfiguration, 1},
                         {LineAlignment, 1, Tag::StopsHere}},
                        65536) {}

private:
    bool Begin() override {
        if (Value(Compression) != 1) return false;
        const int samples = Value(SamplesPerPixel), alignment = Value(LineAlignment);
        const bool isPlanar = Value(PlanarConfiguration) == PLANE_PER_LINE;
        m_lBits = Value(BitsPerSample);
        m_lWidth = Value(ImageWidth);
        const long long lineBits = static_cast<long long>(m_lWidth) * m_lBits;
        m_bMakesPixels = isPlanar && samples == 3 && lineBits > 0;
        if (m_bMakesPixels) {
            PassTag(PlanarConfiguration, 1);
            m_PlaneBytes = Aligned(BytesOf(lineBits), alignment);
            m_Pixels.assign(Aligned(BytesOf(3 * lineBits), alignment), 0);
            SetLineBytes(3 * m_PlaneBytes);
            return true;
        }
        m_ImageBytes = BytesOf(isPlanar ? lineBits : lineBits * samples);
        m_PaddedBytes = Aligned(m_ImageBytes, alignment);
        m_InLine = 0;
        return m_PaddedBytes != m_ImageBytes;
    }
    void Change(DataMsgPtr data) override {
        if (m_bMakesPixels) return SDKLineLayerC::Change(std::move(data));
        data->SetSize(RemovePadding(data->GetData()));
        if (data->GetSize() > 0) Pass(std::move(data));
    }
    void ChangeLine(ConstBytes line) override {
        if (line.size() < 3 * m_PlaneBytes) return; // a colour is missing
        for (int colour = 0; colour < 3; ++colour) {
            const unsigned char* const plane = line.data() + colour * m_PlaneBytes;
            if (m_lBits == 8)
                for (int x = 0; x < m_lWidth; ++x) m_Pixels[3 * x + colour] = plane[x];
            else
                for (int x = 0; x < m_lWidth; ++x)
                    CopyBitsAt(m_Pixels.data(), (3 * x + colour) * m_lBits, plane, x * m_lBits, m_lBits);
        }
        Put(m_Pixels);
    }
    // In place; answers what is left.
    size_t RemovePadding(Bytes bytes) {
        size_t left = 0;
        for (size_t at = 0; at < bytes.size();) {
            const bool inImage = m_InLine < m_ImageBytes;
            const size_t run = std::min((inImage ? m_ImageBytes : m_PaddedBytes) - m_InLine, bytes.size() - at);
            if (inImage) {
                std::memmove(bytes.data() + left, bytes.data() + at, run);
                left += run;
            }
            at += run;
            m_InLine = (m_InLine + run) % m_PaddedBytes;
        }
        return left;
    }
    bool m_bMakesPixels = false;
    int m_lBits = 1, m_lWidth = 0;
    size_t m_PlaneBytes = 0;
    std::vector<unsigned char> m_Pixels;
    size_t m_ImageBytes = 0, m_PaddedBytes = 0, m_InLine = 0;
};

// ---- Grey with 8 bits becomes grey with 4 ----

class GreyPacker : public SDKLineLayerC {
public:
    GreyPacker(ScanStream& stream, size_t position)
        : SDKLineLayerC(stream, position,
                        {{ImageWidth, 1728},
                         {BitsPerSample, 1},
                         {Compression, 1},
                         {SamplesPerPixel, 1},
                         {PackGrey, 1, Tag::StopsHere}},
                        65536) {}

private:
    bool Begin() override {
        if (Value(SamplesPerPixel) != 1 || Value(BitsPerSample) != 8 || Value(Compression) != 1 || !Value(PackGrey) ||
            Value(ImageWidth) <= 0)
            return false;
        PassTag(BitsPerSample, 4);
        SetLineBytes(Value(ImageWidth));
        return true;
    }
    void ChangeLine(ConstBytes line) override {
        m_Packed.assign((line.size() + 1) / 2, 0);
        for (size_t x = 0; x < line.size(); ++x) m_Packed[x / 2] |= x % 2 ? line[x] >> 4 : line[x] & 0xF0;
        Put(m_Packed);
    }
    std::vector<unsigned char> m_Packed;
};

// ---- Colour becomes an index into a palette, whose colours are ordered red slowest ----

class ColourReducer : public SDKLineLayerC {
public:
    ColourReducer(ScanStream& stream, size_t position)
        : SDKLineLayerC(
              stream, position,
              {{ImageWidth, 1728}, {BitsPerSample, 1}, {SamplesPerPixel, 1}, {ColorReductMethod, 0, Tag::StopsHere}},
              8192) {}

private:
    bool Begin() override {
        m_nBits = Value(BitsPerSample);
        m_lWidth = Value(ImageWidth);
        const bool isKnown = m_nBits == 1 || m_nBits == 2 || m_nBits == 4 || m_nBits == 8;
        if (Value(ColorReductMethod) <= 1 || Value(SamplesPerPixel) != 3 || !isKnown || m_lWidth <= 0) return false;
        PassTag(SamplesPerPixel, 1);
        PassTag(BitsPerSample, m_nBits == 1 ? 4 : 8);
        PassTag(PhotoMetric, 3);
        PassTag(ColorMap, 0);
        SetLineBytes(BytesOf(3LL * m_lWidth * m_nBits));
        return true;
    }
    void ChangeLine(ConstBytes line) override {
        const int pixels = std::min(m_lWidth, static_cast<int>(line.size() * 8 / (3 * m_nBits)));
        m_Indexes.assign(m_nBits == 1 ? (pixels + 1) / 2 : pixels, 0);
        for (int x = 0; x < pixels; ++x) {
            const int index = IndexOf(Sample(line, 3 * x), Sample(line, 3 * x + 1), Sample(line, 3 * x + 2));
            if (m_nBits == 1)
                m_Indexes[x / 2] |= x % 2 ? index : index << 4;
            else
                m_Indexes[x] = static_cast<unsigned char>(index);
        }
        Put(m_Indexes);
    }
    int Sample(ConstBytes line, int number) const {
        const int bit = number * m_nBits;
        return line[bit / 8] >> (8 - m_nBits - bit % 8) & ((1 << m_nBits) - 1);
    }
    int IndexOf(int red, int green, int blue) const {
        const auto inCube = [=](int levels, auto levelOf) {
            return (levelOf(red) * levels + levelOf(green)) * levels + levelOf(blue);
        };
        switch (m_nBits) {
        case 1: return inCube(2, [](int value) { return value; });
        case 2: return inCube(4, [](int value) { return value; });
        case 4: return inCube(6, [](int value) { return (value + 1) / 3; }); // the nearest of six levels
        default: return inCube(6, [](int value) { return value * 6 >> 8; });
        }
    }
    int m_nBits = 1;
    int m_lWidth = 0;
    std::vector<unsigned char> m_Indexes;
};
} // namespace

LayerPtr NewPlaneConverter(ScanStream& stream, size_t position) {
    return std::make_unique<PlaneConverter>(stream, position);
}
LayerPtr NewGreyPacker(ScanStream& stream, size_t position) { return std::make_unique<GreyPacker>(stream, position); }
LayerPtr NewColourReducer(ScanStream& stream, size_t position) {
    return std::make_unique<ColourReducer>(stream, position);
}
