// What the model can do, read from its parameter table; and the scan area in pixels, as the scanner's grid allows it
#include "sdklib/model/model_capabilities.h"
#include "KorClassLib/round_up.h"
#include "sdklib/driver_base.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/measurement.h"
#include "sdklib/tags/typed_tag.h"
#include <algorithm>
#include <sstream>

namespace {
using namespace ImageKind;
using namespace ModelParameter;

// Bits per sample, samples per pixel; a palette has a variant of 2 or more.
constexpr int PixelType(int bits, int samples) { return samples << 8 | bits; }
bool IsStandardPixelType(int type) {
    if ((type >> 16 & 0xFF) >= 2) return true;
    const int form = type & 0xFFF;
    return form == PixelType(1, 1) || form == PixelType(4, 1) || form == PixelType(8, 1) || form == PixelType(8, 3);
}

void ReadPixelTypes(const ModelTable& model, ModelCapabilities& out) {
    const bool hasGrey = model.GetLong(OfKind(Images, Grey), 0) != 0;
    if (hasGrey || model.GetLong(OfKind(Images, BiLevel), 0) != 0) {
        out.m_aSamplesPerPixel.push_back(1);
        out.m_aPixelTypes.push_back(PixelType(1, 1));
        out.m_aGrayBits.push_back(1);
        out.m_aStdGrayBits.push_back(1);
        out.m_dwImageTypeMask |= 1;
    }
    out.m_bGray4Forced = model.GetLong(13500, 0) != 0;
    const unsigned greyDepths = hasGrey ? model.GetLong(1105, 0) | (out.m_bGray4Forced ? 1 << 3 : 0) : 0;
    for (int bits = 1; bits <= 32; ++bits) {
        const unsigned bit = 1U << (bits - 1);
        if (!(greyDepths & bit)) continue;
        out.m_aGrayBits.push_back(bits);
        if (IsStandardPixelType(PixelType(bits, 1))) out.m_aStdGrayBits.push_back(bits);
        out.m_aPixelTypes.push_back(PixelType(bits, 1));
        out.m_dwImageTypeMask |= bit;
    }
    if (model.GetLong(OfKind(Images, Colour), 0) == 0) return;
    out.m_aSamplesPerPixel.push_back(3);
    const unsigned colourDepths = model.GetLong(1205, 0);
    for (int bits = 1; bits < 32; ++bits) {
        const unsigned bit = 1U << (bits - 1);
        if (!(colourDepths & bit)) continue;
        if (bits == 1) out.m_bColor1Bit = true;
        if (bits == 2) out.m_bColor2Bit = true;
        if (bits == 2 || bits == 4) out.m_bColorLowBits = true;
        if (IsStandardPixelType(PixelType(bits, 3))) out.m_aStdColorBits.push_back(bits);
        if (bits == 2) continue;
        out.m_aColorBits.push_back(bits);
        out.m_aPixelTypes.push_back(PixelType(bits, 3));
        out.m_dwImageTypeMask |= bit << 16;
    }
    if (out.m_bColorLowBits) out.m_dwImageTypeMask |= 0xC0000000;
    if (out.m_bColor1Bit) out.m_dwImageTypeMask |= 0x20000000;
}

// Few colours through a palette, made from images with more
void AddPalettes(const ModelTable& model, ModelCapabilities& out) {
    out.m_dwColorReduction = model.GetLong(13300, 0);
    if (!(out.m_dwColorReduction & 1)) return;
    const size_t before = out.m_aPixelTypes.size();
    if (out.m_bColor1Bit) out.m_aPixelTypes.push_back(0x03030104);
    if (out.m_bColorLowBits) {
        if (out.m_bColor2Bit) out.m_aPixelTypes.push_back(0x06030108);
        if (std::ranges::count(out.m_aPixelTypes, PixelType(4, 3))) out.m_aPixelTypes.push_back(0x0C030108);
        if (out.m_dwColorReduction & 2) out.m_aPixelTypes.push_back(0x00020108);
    }
    out.m_nExtraPixelTypes = static_cast<int>(out.m_aPixelTypes.size() - before);
}

void ReadFormats(const ModelTable& model, ModelCapabilities& out) {
    for (int kind : {BiLevel, Grey, Colour}) {
        out.m_aPhotometric[kind] = model.GetLong(OfKind(1003, kind), kind == BiLevel ? 0 : 1);
        std::vector<int>& offered = out.m_aCompression[kind];
        const int forms = model.GetLong(OfKind(1004, kind), 1);
        if (forms & 0x01) offered.push_back(1);
        if (forms & 0x06) offered.push_back(3);
        if (forms & 0x08) offered.push_back(4);
        if (forms & 0x10) offered.push_back(5);
        if (forms & 0x20) offered.push_back(34661);
        if (forms & 0x40) offered.push_back(6);
        out.m_bG3OneDim |= (forms & 0x02) != 0;
        out.m_bG3TwoDim |= (forms & 0x04) != 0;
        out.m_bBilevelJbig |= kind == BiLevel && (forms & 0x20);
        out.m_bGrayJbig |= kind == Grey && (forms & 0x20);
        out.m_bGrayJpeg |= kind == Grey && (forms & 0x40);
    }
    const int planes = model.GetLong(1206, 1);
    if (planes & 3) out.m_aPlanarConfig.push_back(1);
    if (planes & 4) out.m_aPlanarConfig.push_back(2);
    out.m_bChunkyDefault = planes & 1;
    for (int i = 0;; ++i) {
        const std::string name = model.GetText(HalftoneNames + i, i == 0 ? "None" : "");
        if (name.empty()) break;
        out.m_pHalftones.push_back({name, i + 1, 0});
    }
}

void ReadResolutions(const ModelTable& model, ModelCapabilities& out) {
    enum Form { InRange, InList };
    for (int group = 0; group < 6; ++group) { // horizontal for each kind of image, then vertical
        const int first = 5000 + 1000 * group;
        std::vector<Rational>& values = out.m_aResValues[group];
        out.m_aResType[group] = model.GetLong(first, InRange);
        if (out.m_aResType[group] != InRange && out.m_aResType[group] != InList) continue;
        values = {model.GetLong(first + 4, 200)};
        if (out.m_aResType[group] == InRange) {
            values.insert(values.end(), {model.GetLong(first + 1, 100), model.GetLong(first + 2, 1200),
                                         model.GetLong(first + 3, 100)});
        } else {
            for (int id = first + 10; model.GetLong(id, 0) != 0; ++id) values.push_back(model.GetLong(id, 0));
        }
    }
    for (int kind : {BiLevel, Grey, Colour}) {
        out.m_aPreviewRes[kind] = model.GetLong(OfKind(1007, kind), 0);
        out.m_aPreviewMode[kind] = model.GetLong(OfKind(1008, kind), 0);
    }
}

void ReadBrightness(const ModelTable& model, ModelCapabilities& out) {
    for (int kind : {BiLevel, Grey, Colour}) {
        out.m_bAutoBrightness[kind] = model.GetLong(OfKind(Brightness, kind), 1) != 0;
        out.m_bAutoContrast[kind] = model.GetLong(OfKind(Contrast, kind), kind == BiLevel ? 0 : 1) != 0;
    }
    out.m_lBrightnessMax = model.GetLong(4000, 255);
    out.m_lBrightnessDefault = model.GetLong(4002, 128);
    out.m_lContrastMax = model.GetLong(4100, 255);
}

void ReadFeeder(const ModelTable& model, ModelCapabilities& out) {
    using namespace ModelFeature;
    unsigned features = model.GetLong(11100, 0x25);
    const auto has = [&features](unsigned any) { return (features & any) != 0; };
    out.m_aFeeder = {ScanType::Automatic};
    if (has(Transparency)) out.m_aFeeder.push_back(ScanType::Transparency);
    if (!has(Feeder) || has(EachPlace)) out.m_aFeeder.push_back(ScanType::Flatbed);
    if (!has(Flatbed) || has(EachPlace)) out.m_aFeeder.push_back(ScanType::Feeder);
    if (has(BothSides)) out.m_aFeeder.push_back(ScanType::BothSides);
    if (has(BackFirst)) out.m_aFeeder.push_back(ScanType::BothSidesBackFirst);
    if (has(BackOnly)) out.m_aFeeder.push_back(ScanType::BackSide);
    if (has(Feeder) && !has(Flatbed | AutoSource)) features |= AutoSource | AutoFeederFirst;
    out.m_dwFeatures = features;

    // As the tag Feeder shows it
    static constexpr struct {
        unsigned features;
        int flag;
    } Shown[] = {
        {Feeder, FeederBit::Feeder},
        {Flatbed, FeederBit::Flatbed},
        {0x1000, 0x4},
        {AutoSource | AutoFeederFirst, FeederBit::AutoSource},
        {AutoFeederFirst, FeederBit::FeederFirst},
        {Centred, 0x80000},
        {StopStep, FeederBit::StopStep},
    };
    for (const auto& [any, flag] : Shown)
        if (has(any)) out.m_lFeederCapabilities |= flag;
    if (has(Feeder) && (!has(StopStep) || has(0x800))) out.m_lFeederCapabilities |= 0x200000;
}

void ReadLimits(const ModelTable& model, ModelCapabilities& out) {
    for (int axis = 0; axis < 2; ++axis) {
        out.m_aAlign[axis] = model.GetLong(3200 + 2 * axis, 1);
        out.m_aStep[axis] = model.GetLong(3201 + 2 * axis, 1);
    }
    out.m_lByteSync = model.GetLong(3300, 1);
    out.m_lScanAheadWindows = model.GetLong(11000, 5);
    out.m_dwQueueByteLimit = static_cast<unsigned>(model.GetLong(11001, 2048)) << 10;
    if (out.m_dwQueueByteLimit == 0) out.m_dwQueueByteLimit = 0x7FFFFFFF;
    out.m_lMaxPagesLimit = model.GetLong(11101, 500);
    out.m_lTimeoutDefault = model.GetLong(11104, 30);
    out.m_bAltRotation = model.GetLong(11105, 0) == 1;
    out.m_bAnyOrientation = model.GetLong(13000, 1) != 0;
    out.m_lRotationMode = model.GetLong(13001, 1);
    out.m_lNoMirror = out.m_lRotationMode == 1 ? 0 : model.GetLong(13002, 1);
    out.m_bSoftThreshold = model.GetLong(13400, 0) != 0;
}

Rational Inches(const std::string& text) { return ParseMeasurement(text, 1, 200); }
int Packed(const Rational& inches) { return static_cast<int>(PackRational16(inches.num, inches.den)); }

// "A5 - 148 x 210 mm,14.8cm,21.0cm"
SDKChoiceAsciiEntryC ParsePageSize(const std::string& text) {
    std::string name, width, length;
    std::istringstream fields(text);
    for (std::string* field : {&name, &width, &length}) std::getline(fields, *field, ',');
    return {name, Packed(Inches(width)), Packed(Inches(length))};
}
} // namespace

void SDKDriverBaseC::GetModelCapabilities() {
    const ModelTable model(GetModelParameterTable(), m_nModelStringId);
    ModelCapabilities& out = *this;
    out = {};
    ReadPixelTypes(model, out);
    std::ranges::copy_if(m_aPixelTypes, std::back_inserter(m_aStdPixelTypes), IsStandardPixelType);
    AddPalettes(model, out);
    ReadFormats(model, out);
    ReadResolutions(model, out);
    ReadBrightness(model, out);
    ReadFeeder(model, out);
    ReadLimits(model, out);
    BuildPaperSizeTable();
}

void SDKDriverBaseC::BuildPaperSizeTable() {
    static constexpr char Letter[] = "Letter - 8.5 x 11 in,8 1/2 in,11 in";
    const ModelTable model(GetModelParameterTable(), m_nModelStringId);
    m_pPaperSizes.clear();
    for (int id = 3001;; ++id) {
        const std::string text = model.GetText(id, id == 3001 ? Letter : "");
        if (text.empty()) break;
        m_pPaperSizes.push_back(ParsePageSize(text));
    }
    m_PaperSizeDefault = ParsePageSize(model.GetText(3000, Letter));

    m_lMinWidthPixels = model.GetLong(3101, 0);
    m_MinWidth = Inches(model.GetText(3100, "0"));
    m_lMaxWidthPixels = model.GetLong(3103, 0);
    m_MaxWidth = Inches(model.GetText(3102, "0"));
    m_lMinLengthPixels = model.GetLong(3105, 0);
    m_MinLength = Inches(model.GetText(3104, "0"));
    m_lMaxLengthPixels = model.GetLong(3107, 0);
    m_MaxLength = Inches(model.GetText(3106, "0"));
    m_lDefaultWidthPixels = model.GetLong(3108, 0);
    m_lDefaultLengthPixels = model.GetLong(3109, 0);
    m_pPaperSizes.push_back({"Scanner's Maximum", Packed(m_MaxWidth), Packed(m_MaxLength)});
}

// ---- The scan area. Axis 1 is horizontal, 0 vertical. ----

static int ScanOrientation(SDKDriverBaseC& driver) { return ValueOf(driver.m_pScanOrientationTag, 1); }
static int DataOrientation(SDKDriverBaseC& driver) { return ValueOf(driver.m_pDataOrientationTag, 1); }

// Whether the axis of the image runs along the scanner's width
static bool IsAlongWidth(SDKDriverBaseC& driver, int axis) {
    return (ScanOrientation(driver) ^ DataOrientation(driver) ^ axis) & 1;
}

// The selected page; zeros when it is not in the list
SDKChoiceAsciiEntryC SDKDriverBaseC::GetPageSizeEntry() {
    return m_pTag1294 ? m_pTag1294->GetChoice().FindAscii(m_pTag1294->GetAscii()) : SDKChoiceAsciiEntryC{};
}

bool SDKDriverBaseC::CanRotatePageSize() {
    if (!m_pTag1294 || !m_pTag1294->IsEnabled()) return false;
    return m_MaxWidth * Rational(105, 100) >= UnpackRational16(GetPageSizeEntry().second);
}

static Rational Resolution(SDKDriverBaseC& driver, int axis) {
    return ValueOf(axis == 1 ? driver.m_pXResolutionTag : driver.m_pYResolutionTag, Rational(300));
}

std::pair<Rational, Rational> SDKDriverBaseC::GetAxisRange(int axis) {
    const bool alongWidth = IsAlongWidth(*this, axis);
    const SDKChoiceAsciiEntryC page = GetPageSizeEntry();
    const Rational size = UnpackRational16((DataOrientation(*this) ^ axis) & 1 ? page.second : page.value);
    const Rational& limit = alongWidth ? m_MaxWidth : m_MaxLength;
    const int fewest = alongWidth ? m_lMinWidthPixels : m_lMinLengthPixels;
    const Rational smallest = fewest ? fewest / Resolution(*this, axis) : alongWidth ? m_MinWidth : m_MinLength;
    return {smallest, limit > 0 && limit < size ? limit : size};
}

// A negative number counts bytes.
int SDKDriverBaseC::GetAxisGrid(const int (&inPixelsOrBytes)[2], int index) {
    const int grid = inPixelsOrBytes[index];
    if (grid >= 0) return std::max(grid, 1);
    const int bits = ValueOf(m_pBitsPerSampleTag, 1);
    const int storageBits = bits == 3 ? 4 : bits < 5 ? std::max(bits, 1) : bits < 9 ? 8 : 16;
    return std::max(-grid * 8 / storageBits, 1);
}

AxisLimits SDKDriverBaseC::GetAxisLimits(int axis) {
    const Rational resolution = Resolution(*this, axis);
    const auto [smallest, largest] = GetAxisRange(axis);
    const Rational exact = smallest * resolution;
    int minimum = std::max(exact.IntegerPart() + (exact > exact.IntegerPart() ? 1 : 0), 1);
    int maximum = (largest * resolution).IntegerPart();

    const bool byWidth = IsAlongWidth(*this, axis);
    minimum = std::max(minimum, byWidth ? m_lMinWidthPixels : m_lMinLengthPixels);
    if (const int most = byWidth ? m_lMaxWidthPixels : m_lMaxLengthPixels) maximum = std::min(maximum, most);
    const int grid = byWidth ? 0 : 1;
    const int step = GetAxisGrid(m_aStep, grid);
    return {RoundUp(minimum, step), maximum / step * step, step, GetAxisGrid(m_aAlign, grid)};
}

int SDKDriverBaseC::GetAlignedAxisPixels(int axis, bool extent) {
    const Rational resolution = Resolution(*this, axis);
    const auto pixels = [&](SDKTagBaseC* inches) { return (ValueOf(inches, Rational(0)) * resolution).IntegerPart(); };
    const int position = pixels(axis == 1 ? m_pXPositionInchTag : m_pYPositionInchTag);
    const int size = pixels(axis == 1 ? m_pImageWidthInchTag : m_pImageLengthInchTag);
    const auto [minimum, maximum, step, alignment] = GetAxisLimits(axis);
    const int aligned = position / alignment * alignment;
    if (!extent) return aligned;
    const int wanted = RoundUp(std::max(size + position - aligned, minimum), step);
    return aligned + wanted > maximum ? (maximum - aligned) / step * step : wanted;
}

int SDKDriverBaseC::GetRotatedAxisPixels(int axis, bool extent) {
    if (m_lNoMirror == 1) return GetAlignedAxisPixels(axis, extent);
    const int scan = ScanOrientation(*this), data = DataOrientation(*this);
    const int scannedAxis = IsAlongWidth(*this, axis) ? 1 : 0;
    if (extent) return GetAlignedAxisPixels(scannedAxis, true);

    // Quarter turns between the two orientations. Half a turn mirrors the positions on both axes, a quarter on one.
    int turn = m_bAltRotation && scan % 2 == data - 1 ? (scan + 1) % 4 + 1 - data : scan - data;
    if (axis == 1) turn = -turn;
    const int position = GetAlignedAxisPixels(scannedAxis, false);
    const bool isMirrored = turn == -2 || turn == -1 || turn == 2 || turn == 3;
    if (!isMirrored) return position;
    const auto [minimum, maximum, step, alignment] = GetAxisLimits(scannedAxis);
    return (maximum - position - GetAlignedAxisPixels(scannedAxis, true)) / alignment * alignment;
}
