// What a window's image will look like: told to the host and to the filters before its first data
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"

namespace {
constexpr int WIDTH = 256, LENGTH = 257, BITS = 258, COMPRESSION = 259, PHOTOMETRIC = 262, FILL_ORDER = 266,
              ORIENTATION = 274, SAMPLES = 277, X_RESOLUTION = 282, Y_RESOLUTION = 283, PLANAR = 284,
              GROUP3_OPTIONS = 292, COLOUR_REDUCTION = 4159;
constexpr int THRESHOLDER = 30775, PACK_GREY = 30779, LINE_ALIGNMENT = 41055; // for the layers of the scan queue alone
constexpr long Palette = 3;

Rational RationalOf(SDKTagBaseC* tag) { return tag ? tag->GetRational(0) : Rational(); }
} // namespace

void SDKDriverBaseC::ScanForwardTags(long) {
    const auto put = [this](int id, long value) { m_qScan.PutBuffer(std::make_unique<SDKMsgTagLongC>(id, value)); };
    const auto putRational = [this](int id, SDKTagBaseC* tag) {
        m_qScan.PutBuffer(std::make_unique<SDKMsgTagRatC>(id, RationalOf(tag)));
    };
    const long samples = ValueOf(m_pSamplesPerPixelTag, 1), bits = ValueOf(m_pBitsPerSampleTag, 1);
    const long photometric = ValueOf(m_pPhotoMetricTag, 0);

    put(THRESHOLDER, reinterpret_cast<long>(&m_Thresholder));
    put(SAMPLES, samples);
    put(BITS, bits);
    put(COMPRESSION, ValueOf(m_pCompressionTag, 1));
    if (m_pGroup3OptionsTag) put(GROUP3_OPTIONS, m_pGroup3OptionsTag->GetLong(0));
    put(PHOTOMETRIC, photometric);
    if (SDKTagBaseC* const planar = FindTagNE(PLANAR); planar && samples == 3) put(PLANAR, planar->GetLong(0));
    put(FILL_ORDER, TagGetLong(FILL_ORDER));
    put(LINE_ALIGNMENT, m_lByteSync);

    // Either the host turns the image, or it comes turned and its axes are exchanged.
    const int turn = GetRotationStep();
    if (m_bAnyOrientation && m_lRotationMode == 1) {
        const bool isBack = m_bDuplexScanType && !m_bFront;
        const int seen = isBack && turn % 2 == 0 ? 6 - turn : turn;
        if (seen != 1) put(ORIENTATION, seen);
    }
    const bool exchanged = m_bAnyOrientation && m_lRotationMode == 0 && m_lNoMirror != 1 && turn % 2 == 0;
    put(WIDTH, ValueOf(exchanged ? m_pImageLengthTag : m_pImageWidthTag, 0));
    put(LENGTH, ValueOf(exchanged ? m_pImageWidthTag : m_pImageLengthTag, 0));
    putRational(X_RESOLUTION, exchanged ? m_pYResolutionTag : m_pXResolutionTag);
    putRational(Y_RESOLUTION, exchanged ? m_pXResolutionTag : m_pYResolutionTag);

    const bool isPalette = samples == 1 && (bits == 8 || bits == 4) && photometric == Palette;
    put(COLOUR_REDUCTION, isPalette ? ValueOf(m_pColorReductMethodTag, 3) : 0);
    put(PACK_GREY, samples == 1 && bits == 4 && photometric != Palette && m_bGray4Forced);
}
