// What a window's image will look like: told to the host and to the filters before its first data
#include "sdklib/driver_base.h"
#include "sdklib/stream/stream_thresholder.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"

namespace {
using namespace TagId;
constexpr int Palette = 3;
} // namespace

void SDKDriverBaseC::ScanForwardTags(int) {
    const auto put = [this](int id, int value) { m_qScan.PutBuffer(std::make_unique<SDKMsgTagLongC>(id, value)); };
    const auto putRational = [this](int id, SDKTagBaseC* tag) {
        m_qScan.PutBuffer(std::make_unique<SDKMsgTagRatC>(id, ValueOf(tag, Rational())));
    };
    const int samples = ValueOf(m_pSamplesPerPixelTag, 1), bits = ValueOf(m_pBitsPerSampleTag, 1);
    const int photometric = ValueOf(m_pPhotoMetricTag, 0);

    m_qScan.PutBuffer(std::make_unique<SDKMsgThresholderC>(m_Thresholder));
    put(SamplesPerPixel, samples);
    put(BitsPerSample, bits);
    put(Compression, ValueOf(m_pCompressionTag, 1));
    if (m_pGroup3OptionsTag) put(Group3Options, m_pGroup3OptionsTag->GetLong(0));
    put(PhotoMetric, photometric);
    if (SDKTagBaseC* const planar = FindTagNE(PlanarConfiguration); planar && samples == 3)
        put(PlanarConfiguration, planar->GetLong(0));
    put(FillOrder, TagGetLong(FillOrder));
    put(LineAlignment, m_lByteSync);

    // Either the host turns the image, or it comes turned and its axes are exchanged.
    const int turn = GetRotationStep();
    if (m_bAnyOrientation && m_lRotationMode == 1) {
        const bool isBack = m_bDuplexScanType && !m_bFront;
        const int seen = isBack && turn % 2 == 0 ? 6 - turn : turn;
        if (seen != 1) put(Orientation, seen);
    }
    const bool exchanged = m_bAnyOrientation && m_lRotationMode == 0 && m_lNoMirror != 1 && turn % 2 == 0;
    put(ImageWidth, ValueOf(exchanged ? m_pImageLengthTag : m_pImageWidthTag, 0));
    put(ImageLength, ValueOf(exchanged ? m_pImageWidthTag : m_pImageLengthTag, 0));
    putRational(XResolution, exchanged ? m_pYResolutionTag : m_pXResolutionTag);
    putRational(YResolution, exchanged ? m_pXResolutionTag : m_pYResolutionTag);

    const bool isPalette = samples == 1 && (bits == 8 || bits == 4) && photometric == Palette;
    put(ColorReductMethod, isPalette ? ValueOf(m_pColorReductMethodTag, 3) : 0);
    put(PackGrey, samples == 1 && bits == 4 && photometric != Palette && m_bGray4Forced);
}
