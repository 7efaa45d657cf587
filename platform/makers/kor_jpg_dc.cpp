// KorJpgDC.dll over libjpeg-turbo
#include "platform/makers/kor_jpg_dc.h"
#include "platform/jpeg_errors.h"
#include "platform/library_table.h"

#include <algorithm>
#include <new>

namespace {

constexpr std::int64_t LargestImage = 1 << 30; // bytes; a damaged header may claim twelve times as many
constexpr int DotsPerInch = 1;                 // a unit of JFIF

intptr_t Tell(const JpgCallback& callback, int event, const void* a, intptr_t b = 0) {
    return callback.routine(callback.context, event, reinterpret_cast<intptr_t>(a), b);
}

J_COLOR_SPACE ColourSpace(int samples) { return samples == 1 ? JCS_GRAYSCALE : JCS_RGB; }

class Decoder {
public:
    Decoder() { m_Codec.err = &m_Errors; }
    Decoder(const Decoder&) = delete;
    ~Decoder() {
        jpeg_destroy_decompress(&m_Codec);
        if (m_Pixels) VirtualFree(m_Pixels, 0, MEM_RELEASE);
    }

    bool ReadHeader(const unsigned char* stream, unsigned length, IMAGEINFO& image) {
        return m_Errors.Run([&] {
            jpeg_create_decompress(&m_Codec);
            m_Codec.mem->max_memory_to_use = platform::MaxDecoderMemory;
            jpeg_mem_src(&m_Codec, stream, length);
            jpeg_read_header(&m_Codec, TRUE);
            image.lWidth = int(m_Codec.image_width);
            image.lHeight = int(m_Codec.image_height);
            image.lBps = 8;
            image.lSpp = m_Codec.num_components == 1 ? 1 : 3;
            image.lSync = (image.lWidth * image.lSpp + 3) & ~3;
            if (m_Codec.density_unit != DotsPerInch) return;
            image.lXResolution = m_Codec.X_density;
            image.lYResolution = m_Codec.Y_density;
        });
    }

    // What a cut-off or damaged stream has lost becomes grey, as in any viewer. After a failure the image stays empty.
    void ReadPixels(IMAGEINFO& image) {
        const std::int64_t size = std::int64_t{image.lSync} * image.lHeight;
        if (size > LargestImage) return;
        m_Pixels = static_cast<JSAMPLE*>(VirtualAlloc(nullptr, size, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE));
        if (!m_Pixels) return;
        m_Errors.Run([&] {
            m_Codec.out_color_space = ColourSpace(image.lSpp);
            jpeg_start_decompress(&m_Codec);
            while (m_Codec.output_scanline < m_Codec.output_height) {
                JSAMPROW line = m_Pixels + std::size_t{m_Codec.output_scanline} * image.lSync;
                jpeg_read_scanlines(&m_Codec, &line, 1);
            }
            image.lpBuffer = m_Pixels;
            image.dwBufferSize = unsigned(size);
        });
    }

    const jpeg_decompress_struct& Stream() const { return m_Codec; }

private:
    platform::JpegErrors m_Errors;
    jpeg_decompress_struct m_Codec{};
    JSAMPLE* m_Pixels = nullptr;
};

// Hands the new stream to the callback, piece by piece
struct Output : jpeg_destination_mgr {
    const JpgCallback& callback;
    JOCTET piece[0x10000];

    explicit Output(const JpgCallback& receiver) : jpeg_destination_mgr{}, callback(receiver) {
        init_destination = [](j_compress_ptr codec) { Of(codec).Rewind(); };
        empty_output_buffer = [](j_compress_ptr codec) -> boolean {
            Of(codec).HandOn(sizeof piece);
            return TRUE;
        };
        term_destination = [](j_compress_ptr codec) { Of(codec).HandOn(sizeof piece - codec->dest->free_in_buffer); };
    }
    static Output& Of(j_compress_ptr codec) { return *static_cast<Output*>(codec->dest); }
    void Rewind() {
        next_output_byte = piece;
        free_in_buffer = sizeof piece;
    }
    void HandOn(std::size_t count) {
        Tell(callback, JpgEvent::Output, piece, intptr_t(count));
        Rewind();
    }
};

bool CanEncode(const IMAGEINFO& image) {
    return image.lpBuffer && image.lBps == 8 && (image.lSpp == 1 || (image.lSpp == 3 && image.lRGBOrder == 0)) &&
           std::int64_t{image.lWidth} * image.lSpp <= image.lSync &&
           std::int64_t{image.lHeight} * image.lSync <= image.dwBufferSize;
}

// With the tables of its source a page keeps its quality, and blocks that nobody touched come out nearly as they were.
void TakeQuality(jpeg_compress_struct& codec, const jpeg_decompress_struct& source) {
    for (int i = 0; i < std::min(codec.num_components, source.num_components); ++i) {
        const jpeg_component_info& from = source.comp_info[i];
        jpeg_component_info& to = codec.comp_info[i];
        if (from.quant_tbl_no >= NUM_QUANT_TBLS || !source.quant_tbl_ptrs[from.quant_tbl_no]) continue;
        // The encoder divides by the steps, and a baseline stream has a byte for each.
        std::ranges::transform(source.quant_tbl_ptrs[from.quant_tbl_no]->quantval,
                               codec.quant_tbl_ptrs[to.quant_tbl_no]->quantval,
                               [](UINT16 step) { return std::clamp<UINT16>(step, 1, 255); });
        if (codec.num_components != source.num_components) continue;
        to.h_samp_factor = from.h_samp_factor;
        to.v_samp_factor = from.v_samp_factor;
    }
}

void Encode(const IMAGEINFO& image, const jpeg_decompress_struct& source, const JpgCallback& callback) {
    if (!CanEncode(image)) return;
    platform::JpegErrors errors;
    Output output(callback);
    jpeg_compress_struct codec{};
    codec.err = &errors;
    errors.Run([&] {
        jpeg_create_compress(&codec);
        codec.dest = &output;
        codec.image_width = JDIMENSION(image.lWidth);
        codec.image_height = JDIMENSION(image.lHeight);
        codec.input_components = image.lSpp;
        codec.in_color_space = ColourSpace(image.lSpp);
        jpeg_set_defaults(&codec);
        TakeQuality(codec, source);
        const bool hasResolution = image.lXResolution > 0 && image.lYResolution > 0;
        codec.density_unit = hasResolution ? DotsPerInch : source.density_unit;
        codec.X_density = hasResolution ? UINT16(image.lXResolution) : source.X_density;
        codec.Y_density = hasResolution ? UINT16(image.lYResolution) : source.Y_density;
        jpeg_start_compress(&codec, TRUE);
        while (codec.next_scanline < codec.image_height) {
            JSAMPROW line = image.lpBuffer + std::size_t{codec.next_scanline} * image.lSync;
            jpeg_write_scanlines(&codec, &line, 1);
        }
        jpeg_finish_compress(&codec);
    });
    jpeg_destroy_compress(&codec);
}

class Codec final : public IKorJpgDC {
public:
    void Release() override { delete this; }
    void Register(const JpgCallback* callback) override { m_Callback = *callback; }
    void Run(const unsigned char* stream, unsigned length) override {
        Decoder decoder;
        IMAGEINFO image;
        if (!m_Callback.routine || !decoder.ReadHeader(stream, length, image)) return;
        Tell(m_Callback, JpgEvent::Header, &image);
        decoder.ReadPixels(image);
        m_Callback.routine(m_Callback.context, JpgEvent::Progress, decoder.Stream().output_scanline, image.lHeight);
        if (m_Callback.flag == JpgCallback::WantsImage && Tell(m_Callback, JpgEvent::Image, &image) == 0) return;
        Encode(image, decoder.Stream(), m_Callback);
    }

private:
    JpgCallback m_Callback{};
};

IKorJpgDC* CreateCodec() { return new (std::nothrow) Codec; }

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {korjpgdc::FileName, platform::SharedFiles, {platform::Export(korjpgdc::CreateJpgDCClassObject, CreateCodec)}});

} // namespace
