// The layer of the scan queue that makes bi-level pages out of grey or JPEG pages, through the host system's
// thresholder
#include "sdklib/stream/stream_thresholder.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/stream/stream_layers.h"
#include "sdklib/tag_ids.h"

namespace {
using namespace TagId;
constexpr int MODE = 4165, FRAMES_OUTPUT = 30776, WINDOW_SWITCH = 30777, OUTPUT_PHOTOMETRIC = 30778;
constexpr int JPEG = 6;
constexpr size_t OUTPUT_SIZE = 8192;

class ThresholderLayer : public SDKStreamLayerC {
    using SDKStreamLayerC::SDKStreamLayerC;

    void Drop() override { m_pPage.reset(); }

    void Take(MsgPtr message) override {
        switch (message->GetMsgType()) {
        case SDK_MSG_WINDOW_START: Drop(); break;
        case SDK_MSG_TAG_LONG: {
            const auto& tag = static_cast<const SDKMsgTagLongC&>(*message);
            if (const auto* const carrier = dynamic_cast<const SDKMsgThresholderC*>(&tag))
                m_pContext = &carrier->m_Context;
            if (!TakeTag(tag.m_wTagId, tag.m_lValue)) return;
            break;
        }
        case SDK_MSG_TAG_RAT: {
            const auto& tag = static_cast<const SDKMsgTagRatC&>(*message);
            if (tag.m_wTagId == XResolution) m_lResolution = tag.m_Value.IntegerPart();
            break;
        }
        case SDK_MSG_DATA:
            if (m_lMode == 0 || m_lMode == -1) break;
            Write(static_cast<SDKMsgDataC&>(*message));
            if (!m_bFramesOutput) return;
            break;
        case SDK_MSG_WINDOW_DONE:
            if (m_pPage) ReadResult();
            break;
        default:
            if (EndsScan(*message)) Drop();
        }
        Pass(std::move(message));
    }

    bool TakeTag(int id, int value) { // true: it goes on
        switch (id) {
        case ImageWidth: m_lWidth = value; return true;
        case ImageLength:
            m_lLength = value;
            if (m_pPage) m_pPage->length = value;
            return true;
        case Compression: m_lCompression = value; return true;
        case MODE:
            if (m_pContext && !m_pContext->m_hModule) return true;
            m_lMode = value;
            return false;
        case Contrast: m_aSettings[1] = value; return false;
        case Brightness: m_aSettings[0] = value; return false;
        case Thresholder: return false;
        case FRAMES_OUTPUT: m_bFramesOutput = value != 0; return false;
        case WINDOW_SWITCH: m_lWindowSwitch = value; return false;
        case OUTPUT_PHOTOMETRIC: m_lPhotometric = value; return false;
        default: return true;
        }
    }

    [[noreturn]] void Fail(const char* format, int result) {
        SDKDebugPrint(GeneralLog, format, result);
        Drop();
        ThrowError(PixError::Software);
    }

    void Write(SDKMsgDataC& data) {
        const bool isFirst = !m_pPage;
        if (isFirst) OpenPage();
        m_pPage->source = data.GetData().data();
        m_pPage->sourceBytes = static_cast<int>(data.GetSize());
        if (const int result = Library().ThrWrite(&Library(), m_pPage.get()))
            Fail(isFirst ? "Thresh: returned %d on first ThrWrite call"
                         : "Thresh: returned %d on subsequent ThrWrite call",
                 result);
    }

    OpenThresholder& Library() { return m_pContext->m_Open; }

    void OpenPage() {
        if (!m_pContext || !m_pContext->m_hModule) ThrowError(PixError::Software);
        if (m_pContext->m_lMode != m_lMode) {
            SDKDebugPrint(GeneralLog, "Thresh: closing current thresholder, old=%08x, new=%08x", m_pContext->m_lMode,
                          m_lMode);
            m_pContext->ThrClose(&Library());
            m_pContext->m_lMode = 0;
            if (m_pContext->ThrOpen(&Library(), ThresholderFlags(m_lMode)) != 0)
                Fail("Thresh: failed to open new library", 0);
            m_pContext->m_lMode = m_lMode;
        }
        SDKDebugPrint(GeneralLog, "Thresh: set generic()");
        SDKDebugDump(EveryLog, "SetGeneric", {reinterpret_cast<const unsigned char*>(m_aSettings), sizeof m_aSettings});
        if (const int result = Library().ThrSetGeneric(&Library(), m_aSettings))
            Fail("Thresh: returned %d on ThrSetGeneric call", result);

        m_pPage = std::make_unique<ThresholderPage>();
        const bool isJpeg = m_lCompression == JPEG;
        if (isJpeg) {
            m_pPage->format = 0x4745504A; // "JPEG"
        } else {
            m_pPage->width = m_lWidth;
            m_pPage->length = m_lLength;
            m_pPage->bits = 8;
            m_pPage->kind = 3;
            m_pPage->unit = 2;
            m_pPage->xResolution = m_pPage->yResolution = m_lResolution;
        }
        SDKDebugPrint(GeneralLog, "Thresh: SrcWidth: %d  SrcLength: %d   %s", m_lWidth, m_lLength,
                      isJpeg ? "JPeg" : "None");
    }

    void ReadResult() {
        if (m_bFramesOutput) {
            Pass(std::make_unique<SDKMsgWindowDoneC>());
            if (m_lWindowSwitch == 0 || m_lWindowSwitch == 1) PassTag(Window, 2);
            if (m_lWindowSwitch == -1) PassTag(Window, -2);
            Pass(std::make_unique<SDKMsgNextPageC>());
        }
        for (bool isFirst = true;; isFirst = false) {
            auto data = std::make_unique<SDKMsgDataC>(OUTPUT_SIZE);
            m_pPage->output = data->GetData().data();
            m_pPage->outputSize = OUTPUT_SIZE;
            SDKDebugPrint(GeneralLog, "Thresh: entering ThrRead()");
            const int result = Library().ThrRead(&Library(), m_pPage.get());
            SDKDebugPrint(GeneralLog, "Thresh: out of ThrRead()");
            if (result != 0) Fail("Thresholder returned %d on ThrRead call", result);
            if (isFirst) DescribeResult();
            const size_t count = m_pPage->outputBytes;
            data->SetSize(count);
            if (count > 0) Pass(std::move(data));
            if (count < OUTPUT_SIZE) break;
        }
        Drop();
    }

    void DescribeResult() {
        if (m_bFramesOutput) Pass(std::make_unique<SDKMsgWindowStartC>());
        PassTag(SamplesPerPixel, 1);
        PassTag(BitsPerSample, 1);
        PassTag(PhotoMetric, m_lPhotometric);
        Pass(std::make_unique<SDKMsgTagRatC>(XResolution, m_pPage->outputXResolution));
        Pass(std::make_unique<SDKMsgTagRatC>(YResolution, m_pPage->outputYResolution));
        PassTag(ImageWidth, m_pPage->outputWidth);
        PassTag(ImageLength, m_pPage->outputLength);
        PassTag(Compression, 1);
        PassTag(LineAlignment, 1);
        PassTag(PlanarConfiguration, 1);
        SDKDebugPrint(GeneralLog, "Thresh: DstWidth: %d  DstLength: %d ", m_pPage->outputWidth, m_pPage->outputLength);
    }

    SDKThresholderC* m_pContext = nullptr; // the driver's
    std::unique_ptr<ThresholderPage> m_pPage;
    int m_lMode = 0; // 0 and -1: the page stays as it is
    int m_lWidth = 2544, m_lLength = 3300, m_lResolution = 300, m_lCompression = JPEG, m_lPhotometric = 0;
    int m_aSettings[8]{50, 50, 2}; // brightness, contrast
    bool m_bFramesOutput = false;
    int m_lWindowSwitch = 9999;
};
} // namespace

LayerPtr NewThresholderLayer(ScanStream& stream, size_t position) {
    return std::make_unique<ThresholderLayer>(stream, position);
}
