#include "driver/FilterProcess/steps/jpeg_page.h"
#include "driver/FilterProcess/jpeg_markers.h"
#include "driver/FilterProcess/libraries/jpeg_codec.h"
#include "driver/FilterProcess/pipeline.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/kor_file.h"
#include "KorClassLib/throw_error.h"

namespace {
using namespace JpegCode;

// Of a generated page the codec takes only the headers from here. The tables are the standard's examples at quality 75.
// clang-format off
constexpr unsigned char JpegTemplate[] = {
    Mark, SOI,
    Mark, APP0, 0, 16, 'J', 'F', 'I', 'F', 0, 1, 1, 1, 0, 200, 0, 200, 0, 0,
    Mark, DQT, 0, 67, 0,
         8,  6,  6,  7,  6,  5,  8,  7,  7,  7,  9,  9,  8, 10, 12, 20, 13, 12, 11, 11, 12, 25, 18, 19, 15, 20, 29, 26,
        31, 30, 29, 26, 28, 28, 32, 36, 46, 39, 32, 34, 44, 35, 28, 28, 40, 55, 41, 44, 48, 49, 52, 52, 52, 31, 39, 57,
        61, 56, 50, 60, 46, 51, 52, 50,
    Mark, DQT, 0, 67, 1,
         9,  9,  9, 12, 11, 12, 24, 13, 13, 24, 50, 33, 28, 33, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50,
        50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50, 50,
        50, 50, 50, 50, 50, 50, 50, 50,
    Mark, SOF0, 0, 17, 8, 0, 8, 0, 8, 3, 1, 0x22, 0, 2, 0x11, 1, 3, 0x11, 1,
    Mark, DHT, 0, 20, 0x00, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8,
    Mark, DHT, 0, 20, 0x10, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    Mark, DHT, 0, 20, 0x01, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    Mark, DHT, 0, 20, 0x11, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    Mark, SOS, 0, 12, 3, 1, 0x00, 2, 0x11, 3, 0x11, 0, 63, 0, 0x9F, 0xC0, 0x07,
    Mark, EOI, 0};
// clang-format on
static_assert(sizeof JpegTemplate == 285);

// Takes the image of a scanned stream through the steps.
class CJpegPageCodec final : public CJpegCodec {
public:
    CJpegPageCodec(FilterParameter& parameter, FilterContext& context) : m_Parameter(parameter), m_Context(context) {}

private:
    void OnImageData(IMAGEINFO& header) override {
        if (!header.lpBuffer) ThrowError(PixError::NoMemory);
        auto page = std::make_unique<CImageInfo>(CImageInfo::View(CImageInfo::OnHeader(header)));
        if (header.lXResolution == 0)
            page->SetResolution(m_Parameter.XRes.IntegerPart(), m_Parameter.YRes.IntegerPart());
        m_pPage = JpegFilterProcess(std::move(page), m_Parameter, m_Context);
        m_pPage->CopyHeader(header);
    }

    FilterParameter& m_Parameter;
    FilterContext& m_Context;
    ImagePtr m_pPage; // what the library encodes: in its own memory still, unless a step made a new image
};

void DumpStream(ConstBytes stream, const FilterContext& context, const char* name) {
    const std::string path = context.NextDumpPath(name);
    CKorFile file;
    if (!path.empty() && file.SetCreateAlways().Open((path + ".jpg").c_str())) file.Write(stream.data(), stream.size());
}

bool NeedsJpegDecode(const FilterParameter& page) {
    return page.Is(FilterState2::AddOn) || page.Is(FilterState::AutoSize) || page.Is(FilterState::Deskew) ||
           page.CropDetect != 0 || page.Is(FilterState::Barcode);
}

// In the room that the message has behind its data
void MakeJfif(SDKMsgDataC& page, const FilterParameter& parameter) {
    CJpegParser parser({page.GetData().data(), page.GetCapacity()}, page.GetSize());
    if (!parser.InsertApp0(parameter.XRes.IntegerPart(), parameter.YRes.IntegerPart()) || !parser.ParseFrame())
        ThrowError(PixError::Software);
    parser.TerminateStream();
    page.SetSize(parser.GetLength());
}

DataMsgPtr JpegPageProcess(DataMsgPtr page, FilterParameter& parameter, FilterContext& context) {
    DumpStream(page->GetData(), context, "JpegInDebug");
    MakeJfif(*page, parameter);
    if (NeedsJpegDecode(parameter)) page = CJpegPageCodec(parameter, context).Run(page->GetData());
    DumpStream(page->GetData(), context, "JpegOutDebug");
    return page;
}

DataMsgPtr Join(SDKMsgDataListC& data, size_t padding) {
    try {
        return data.JoinBufferData(padding);
    } catch (...) {
        WriteDriverLog("korutl.cpp(201) : PIX_ERR_NOMEM"); // known to whoever reads these logs
        throw;
    }
}
} // namespace

DataMsgPtr JpegDataToImage(SDKMsgDataListC& data, FilterParameter& parameter, FilterContext& context) {
    constexpr size_t RoomToGrow = 1024;
    const size_t size = data.GetTotalSize();
    DataMsgPtr page = Join(data, RoomToGrow);
    page->SetSize(size);
    return JpegPageProcess(std::move(page), parameter, context);
}

DataMsgPtr CreateJpegPageMsg(int width, int height, int bits, int samples) {
    CJpegImageCodec codec(width, height, bits, samples);
    const CImageInfo& image = codec.GetImage();
    for (unsigned i = 0; i + 2 < image.GetSize(); i += 2) image.GetBuffer()[i] = 0xFF;
    return codec.Run(JpegTemplate);
}
