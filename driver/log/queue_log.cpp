#include "driver/log/queue_log.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
std::string TagText(SDK_DRIVERC& driver, int id) {
    const std::string name = driver.GetTagName(id);
    return FormatText("%s(%#x)", name.empty() ? FormatText("%X", id).c_str() : name.c_str(), id);
}

using A = ADDONINFO;
struct AddonField {
    const char* name;
    int A::*value;
};
constexpr AddonField AddonFields[] = {{"lScannerOffsetX", &A::lScannerOffsetX},
                                      {"lScannerOffsetY", &A::lScannerOffsetY},
                                      {"lPaperOffsetX", &A::lPaperOffsetX},
                                      {"lPaperOffsetY", &A::lPaperOffsetY},
                                      {"lEndorserAddonType", &A::lEndorserAddonType},
                                      {"lDocumentOrientation", &A::lDocumentOrientation},
                                      {"lEndorserOrientation", &A::lEndorserOrientation},
                                      {"lEndorserCharacterOrder", &A::lEndorserCharacterOrder},
                                      {"lFont", &A::lFont}};

void LogField(const char* record, const char* name, int value) {
    WriteDriverLogF("%s->%s = %d (0x%08x)", record, name, value, static_cast<unsigned>(value));
}
// The fields that are no plain numbers stand between those that are. No page carries an OCR text, and the scanner
// applies shading and gamma itself: these three are always 0.
void DumpForwardTags(const ForwardTags& tags) {
    const auto log = [](const char* name, int value) { LogField("lpForwardTags", name, value); };
    const auto logRatio = [](const char* name, const Rational& ratio) {
        WriteDriverLogF("lpForwardTags->%s = %d/%d", name, int(ratio.num), int(ratio.den));
    };
    for (const ForwardedField& field : GetForwardedFields()) {
        log(field.name, tags.*field.from);
        if (field.from == &ForwardTags::lSamplesPerPixel) {
            log("lDetectBarcodeInfo", int(reinterpret_cast<intptr_t>(tags.lDetectBarcodeInfo.get())));
            log("lOcrStrPointer", 0);
        } else if (field.from == &ForwardTags::lImaneNegaPosiPolarity) {
            log("lScannerState", int(tags.lScannerState));
            log("lScannerState2", int(tags.lScannerState2));
        } else if (field.from == &ForwardTags::lColorEnhance) {
            log("lFrontBackShadingPointer", 0);
            log("lGammaDataPointer", 0);
        } else if (field.from == &ForwardTags::lAddScaleLength) {
            logRatio("ratImageWidthPercentage", tags.ratImageWidthPercentage);
            logRatio("ratImageLengthPercentage", tags.ratImageLengthPercentage);
        }
    }
}
void DumpAddonInfo(const ADDONINFO& info) {
    for (const auto& [name, value] : AddonFields) LogField("lpAddonParam", name, info.*value);
    LogField("lpAddonParam", "bEndorserSmallFont", info.bEndorserSmallFont);
    WriteDriverLogF("lpAddonParam->stAddString = %s", info.stAddString);
}

const char* GetQueueName(const SDK_DRIVERC& driver, const SDKQueueC& queue) {
    const struct {
        const SDKQueueC* queue;
        const char* name;
    } names[] = {{&driver.m_qScan, "m_qScan."},
                 {&driver.m_qDriver, "m_qDriver."},
                 {&driver.m_qExtra, "m_qExtra."},
                 {&driver.m_qNextPage, "m_qNextPage."},
                 {&driver.m_qExtInfo, "m_qExtInfo."}};
    for (const auto& known : names)
        if (known.queue == &queue) return known.name;
    return "Unknown.";
}

std::string DescribeMessage(SDK_DRIVERC& driver, const SDKMsgC* message) {
    if (!message) return "(null)";
    switch (message->GetMsgType()) {
    case SDK_MSG_WINDOW_START:
        return FormatText("SDKMsgWindowStartC(bStarted = %s)",
                          static_cast<const SDKMsgWindowStartC*>(message)->m_lStarted ? "TRUE" : "FALSE");
    case SDK_MSG_WINDOW_DONE: return "SDKMsgWindowDoneC";
    case SDK_MSG_SCAN_DONE: return "SDKMsgScanDoneC";
    case SDK_MSG_BARDATAREADY: return "SDKMsgBardataReadyC";
    case SDK_MSG_NEXTPAGE: return "SDKMsgNextPageC";
    case SDK_MSG_DATA:
        return FormatText("SDKMsgDataC(Size = %u)",
                          static_cast<unsigned>(static_cast<const SDKMsgDataC*>(message)->GetSize()));
    case SDK_MSG_ERROR: {
        const int code = static_cast<const SDKMsgErrorC*>(message)->m_nCode;
        return FormatText("SDKMsgErrorC(%s(%d))", driver.m_PanelLog.GetErrorName(code).c_str(), code);
    }
    case SDK_MSG_TAG_ASCII: {
        const auto* const tag = static_cast<const SDKMsgTagAsciiC*>(message);
        return FormatText("SDKMsgTagAsciiC(%s, \"%.127s\")", TagText(driver, tag->m_wTagId).c_str(),
                          tag->m_Text.c_str());
    }
    case SDK_MSG_TAG_RAT: {
        const auto* const tag = static_cast<const SDKMsgTagRatC*>(message);
        return FormatText("SDKMsgTagRatC(%s, %d/%d)", TagText(driver, tag->m_wTagId).c_str(), int(tag->m_Value.num),
                          int(tag->m_Value.den));
    }
    case SDK_MSG_TAG_LONG: {
        if (const auto* const carrier = dynamic_cast<const SDKMsgTagRecordC<SDKMsgC>*>(message))
            return "KorMsgPointerC(" + DescribeMessage(driver, carrier->m_pRecord.get()) + ")";
        const auto* const tag = static_cast<const SDKMsgTagLongC*>(message);
        return FormatText("SDKMsgTagLongC(%s, %d)", TagText(driver, tag->m_wTagId).c_str(), tag->m_lValue);
    }
    default: return "Unknown";
    }
}

// Data show their first and last bytes in the line; a page's description or imprint follows it, a line each field.
void LogWithContents(std::string line, const SDKMsgC* message) {
    constexpr size_t MostBytes = 20, FirstBytes = 10;
    if (message && message->GetMsgType() == SDK_MSG_DATA) {
        const ConstBytes data = static_cast<const SDKMsgDataC*>(message)->GetData();
        if (!data.empty()) line += " : " + HexExcerpt(data, MostBytes, FirstBytes);
    }
    WriteDriverLog(line);
    if (const auto* const tags = dynamic_cast<const SDKMsgTagRecordC<ForwardTags>*>(message); tags && tags->m_pRecord)
        DumpForwardTags(*tags->m_pRecord);
    if (const auto* const info = dynamic_cast<const SDKMsgTagRecordC<ADDONINFO>*>(message); info && info->m_pRecord)
        DumpAddonInfo(*info->m_pRecord);
}
} // namespace

void LogPutBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message) {
    if (&queue == &driver.m_qExtra) {
        const SDKFlowQueueC::Load load = driver.m_qExtra.GetLoad();
        WriteDriverLogF("m_qExtra.m_maxBytes: m_dwCount=%u, m_dwMaxCount=%u", load.bytes, load.limit);
    }
    LogWithContents(
        FormatText("%sPutBuffer(new %s)", GetQueueName(driver, queue), DescribeMessage(driver, message).c_str()),
        message);
}

// The driver's threads always wait without end, and yield to nobody.
void LogGetBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message) {
    const std::string call = FormatText("%sGetBuffer(%d, %08x, %08x) return ", GetQueueName(driver, queue),
                                        SDKQueueC::Forever, 0, FilterLog);
    LogWithContents(call + DescribeMessage(driver, message), message);
}

// ---- The record that the image steps read ----

namespace {
std::string FieldText(int number) { return std::to_string(number); }
std::string FieldText(unsigned bits) { return FormatText("0x%08x", bits); }
std::string FieldText(const Rational& ratio) { return FormatText("%d/%d", ratio.num, ratio.den); }
std::string FieldText(const void* record) { return FormatText("0x%08zx", reinterpret_cast<uintptr_t>(record)); }
template <class Record> std::string FieldText(const std::shared_ptr<Record>& record) { return FieldText(record.get()); }

using P = FilterParameter;
template <auto field> std::string Text(const P& parameter) { return FieldText(parameter.*field); }
// For what is the same for every image that is logged, and so has no field
template <auto value> std::string Always(const P&) { return FieldText(value); }
struct ImageField {
    const char* name;
    std::string (*text)(const P&);
};
constexpr ImageField ImageFields[] = {
    {"ScanPageWidth", Text<&P::ScanPageWidth>},
    {"ScanPageLength", Text<&P::ScanPageLength>},
    {"BitsPerSample", Text<&P::BitsPerSample>},
    {"SamplesPerPixel", Text<&P::SamplesPerPixel>},
    {"Photo", Text<&P::Photo>},
    {"Planar", Text<&P::Planar>},
    {"Comp", Text<&P::Comp>},
    {"bProcess", Always<0>},
    {"TransferWidthSync", Text<&P::TransferWidthSync>},
    {"Width", Text<&P::Width>},
    {"Length", Text<&P::Length>},
    {"XRes", Text<&P::XRes>},
    {"YRes", Text<&P::YRes>},
    {"Fillorder", Text<&P::Fillorder>},
    {"TrueWidth", Text<&P::TrueWidth>},
    {"TrueLength", Text<&P::TrueLength>},
    {"TrueBitsPerSample", Text<&P::TrueBitsPerSample>},
    {"TrueSamplesPerPixel", Text<&P::TrueSamplesPerPixel>},
    {"NegaPosi", Text<&P::NegaPosi>},
    {"NegaPosiJudge", Text<&P::NegaPosiJudge>},
    {"Brightness", Text<&P::Brightness>},
    {"Contrast", Text<&P::Contrast>},
    {"ScannerState", Text<&P::ScannerState>},
    {"ScannerState2", Text<&P::ScannerState2>},
    {"PresentTransferLine", Always<1>},
    {"XPosition", Text<&P::XPosition>},
    {"YPosition", Text<&P::YPosition>},
    {"Margin", Text<&P::Margin>},
    {"UpperOffsetLine", Text<&P::UpperOffsetLine>},
    {"LowerOffsetLine", Text<&P::LowerOffsetLine>},
    {"EdgeEmphasis", Text<&P::EdgeEmphasis>},
    {"FrontDropOut", Text<&P::FrontDropOut>},
    {"BackDropOut", Text<&P::BackDropOut>},
    {"ColorEmphasis", Text<&P::ColorEmphasis>},
    {"pbGammaData", Text<&P::pbGammaData>},
    {"pFrontBackShadingData", Text<&P::pFrontBackShadingData>},
    {"CondenserLensPosition", Text<&P::CondenserLensPosition>},
    {"UsedBitsPerSample", Text<&P::UsedBitsPerSample>},
    {"AEFaintAdjustment", Text<&P::AEFaintAdjustment>},
    {"BorderMode", Text<&P::BorderMode>},
    {"ImageSensorValidWidth", Text<&P::ImageSensorValidWidth>},
    {"AbsoluteXPosition", Text<&P::AbsoluteXPosition>},
    {"AbsoluteYPosition", Text<&P::AbsoluteYPosition>},
    {"CropDetect", Text<&P::CropDetect>},
    {"CropMethod", Text<&P::CropMethod>},
    {"TransparencyType", Text<&P::TransparencyType>},
    {"AddScaleWidth", Text<&P::AddScaleWidth>},
    {"AddScaleLength", Text<&P::AddScaleLength>},
    {"BoderMaginMM", Text<&P::BoderMaginMM>},
    {"lpDetectBarcodeInfo", Text<&P::lpDetectBarcodeInfo>},
    {"lpOcrArea", Always<nullptr>},
    {"ImageWidthRatio", Text<&P::ImageWidthRatio>},
    {"ImageLengthRatio", Text<&P::ImageLengthRatio>},
    {"TextEnhancedMode", Text<&P::TextEnhancedMode>},
    {"TextEnhancedBrightness", Text<&P::TextEnhancedBrightness>},
    {"Page_Packing_Mode", Text<&P::Page_Packing_Mode>},
    {"lpAddonInfo", Text<&P::lpAddonInfo>},
    {"FilterIndex", Text<&P::FilterIndex>},
};
} // namespace

void LogImageParameters(const FilterParameter& parameter) {
    WriteDriverLog("Parameters are");
    for (const auto& [name, text] : ImageFields) WriteDriverLogF("  %s=%s", name, text(parameter).c_str());
}
