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
void DumpForwardTags(const ForwardTags& tags) {
    for (const ForwardedField& field : GetForwardedFields()) LogField("lpForwardTags", field.name, tags.*field.from);
    LogField("lpForwardTags", "lScannerState", int(tags.lScannerState));
    LogField("lpForwardTags", "lScannerState2", int(tags.lScannerState2));
    const auto logRatio = [](const char* name, const Rational& ratio) {
        WriteDriverLogF("lpForwardTags->%s = %d/%d", name, int(ratio.num), int(ratio.den));
    };
    logRatio("ratImageWidthPercentage", tags.ratImageWidthPercentage);
    logRatio("ratImageLengthPercentage", tags.ratImageLengthPercentage);
}
void DumpAddonInfo(const ADDONINFO& info) {
    for (const auto& [name, value] : AddonFields) LogField("lpAddonParam", name, info.*value);
    LogField("lpAddonParam", "bEndorserSmallFont", info.bEndorserSmallFont);
    WriteDriverLogF("lpAddonParam->stAddString = %s", info.stAddString);
}
} // namespace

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
    case SDK_MSG_DATA: {
        const auto* const data = static_cast<const SDKMsgDataC*>(message);
        return FormatText("SDKMsgDataC(Size = %u)", static_cast<unsigned>(data->GetSize())) +
               (data->GetSize() ? " : " + HexExcerpt(data->GetData(), 20, 10) : "");
    }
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

void DumpCarriedRecord(const SDKMsgC& message) {
    if (const auto* const tags = dynamic_cast<const SDKMsgTagRecordC<ForwardTags>*>(&message); tags && tags->m_pRecord)
        DumpForwardTags(*tags->m_pRecord);
    if (const auto* const info = dynamic_cast<const SDKMsgTagRecordC<ADDONINFO>*>(&message); info && info->m_pRecord)
        DumpAddonInfo(*info->m_pRecord);
}

namespace {
std::string FieldText(int number) { return std::to_string(number); }
std::string FieldText(unsigned bits) { return FormatText("0x%08x", bits); }
std::string FieldText(const Rational& ratio) { return FormatText("%d/%d", ratio.num, ratio.den); }
template <class Record> std::string FieldText(const std::shared_ptr<Record>& record) {
    return FormatText("0x%08zx", reinterpret_cast<size_t>(record.get()));
}

using P = FilterParameter;
template <auto field> std::string Text(const P& parameter) { return FieldText(parameter.*field); }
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
    {"XPosition", Text<&P::XPosition>},
    {"YPosition", Text<&P::YPosition>},
    {"Margin", Text<&P::Margin>},
    {"UpperOffsetLine", Text<&P::UpperOffsetLine>},
    {"LowerOffsetLine", Text<&P::LowerOffsetLine>},
    {"EdgeEmphasis", Text<&P::EdgeEmphasis>},
    {"FrontDropOut", Text<&P::FrontDropOut>},
    {"BackDropOut", Text<&P::BackDropOut>},
    {"ColorEmphasis", Text<&P::ColorEmphasis>},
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
