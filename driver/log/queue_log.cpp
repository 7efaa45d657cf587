#include "driver/log/queue_log.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
std::string TagText(SDK_DRIVERC& driver, int id) {
    const std::string name = driver.GetTagName(id);
    return FormatText("%s(%#x)", name.empty() ? FormatText("%X", id).c_str() : name.c_str(), id);
}
std::string ErrorName(SDK_DRIVERC& driver, int code) {
    char name[256] = "";
    return driver.m_PanelLog.GetConstantString(code, name, sizeof name, 4, 0) < 0 ? "" : name;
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
        return FormatText("SDKMsgErrorC(%s(%d))", ErrorName(driver, code).c_str(), code);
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

using P = FilterParameter;
struct ImageField {
    const char* name;
    int P::*value;
};
constexpr ImageField ImageFields[] = {{"ScanPageWidth", &P::ScanPageWidth},
                                      {"ScanPageLength", &P::ScanPageLength},
                                      {"BitsPerSample", &P::BitsPerSample},
                                      {"SamplesPerPixel", &P::SamplesPerPixel},
                                      {"Photo", &P::Photo},
                                      {"Planar", &P::Planar},
                                      {"Comp", &P::Comp},
                                      {"TransferWidthSync", &P::TransferWidthSync},
                                      {"Width", &P::Width},
                                      {"Length", &P::Length},
                                      {"TrueWidth", &P::TrueWidth},
                                      {"TrueLength", &P::TrueLength},
                                      {"TrueBitsPerSample", &P::TrueBitsPerSample},
                                      {"TrueSamplesPerPixel", &P::TrueSamplesPerPixel},
                                      {"Brightness", &P::Brightness},
                                      {"Contrast", &P::Contrast},
                                      {"XPosition", &P::XPosition},
                                      {"YPosition", &P::YPosition},
                                      {"Margin", &P::Margin},
                                      {"EdgeEmphasis", &P::EdgeEmphasis},
                                      {"FrontDropOut", &P::FrontDropOut},
                                      {"BackDropOut", &P::BackDropOut},
                                      {"ColorEmphasis", &P::ColorEmphasis},
                                      {"CropDetect", &P::CropDetect},
                                      {"CropMethod", &P::CropMethod},
                                      {"TransparencyType", &P::TransparencyType},
                                      {"BoderMaginMM", &P::BoderMaginMM},
                                      {"TextEnhancedMode", &P::TextEnhancedMode},
                                      {"TextEnhancedBrightness", &P::TextEnhancedBrightness}};

void LogImageParameters(const FilterParameter& parameter) {
    WriteDriverLog("Parameters are");
    for (const auto& [name, value] : ImageFields) WriteDriverLogF("  %s=%d", name, parameter.*value);
    WriteDriverLogF("  XRes=%d/%d  YRes=%d/%d", parameter.XRes.num, parameter.XRes.den, parameter.YRes.num,
                    parameter.YRes.den);
    WriteDriverLogF("  ScannerState=0x%08x  ScannerState2=0x%08x", parameter.ScannerState, parameter.ScannerState2);
}
