#include "driver/log/queue_log.h"
#include "driver/log/driver_log.h"
#include "driver/log/record_log.h"
#include "driver/sdk_driver.h"

namespace {
std::string TagText(SDK_DRIVERC& driver, int id) {
    const std::string name = driver.GetTagName(id);
    return FormatText("%s(%#x)", name.empty() ? FormatText("%X", id).c_str() : name.c_str(), id);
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
    if (const auto* const page = dynamic_cast<const SDKMsgTagRecordC<FilterParameter>*>(message);
        page && page->m_pRecord)
        LogPageDescription(*page->m_pRecord);
    if (const auto* const info = dynamic_cast<const SDKMsgTagRecordC<ADDONINFO>*>(message); info && info->m_pRecord)
        LogAddonInfo(*info->m_pRecord);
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
