// Messages as words: "start", "done", "262=0", "data 1 2 3", "error -4401", "next", "end"
#pragma once
#include "sdklib/session/messages.h"

inline std::string Text(const SDKMsgC& message) {
    switch (message.GetMsgType()) {
    case SDK_MSG_WINDOW_START: return "start";
    case SDK_MSG_WINDOW_DONE: return "done";
    case SDK_MSG_SCAN_DONE: return "end";
    case SDK_MSG_NEXTPAGE: return "next";
    case SDK_MSG_ERROR: return "error " + std::to_string(static_cast<const SDKMsgErrorC&>(message).m_nCode);
    case SDK_MSG_TAG_LONG: {
        const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
        return std::to_string(tag.m_wTagId) + "=" + std::to_string(tag.m_lValue);
    }
    case SDK_MSG_TAG_RAT: {
        const auto& tag = static_cast<const SDKMsgTagRatC&>(message);
        return std::to_string(tag.m_wTagId) + "=" + std::to_string(tag.m_Value.num) + "/" +
               std::to_string(tag.m_Value.den);
    }
    case SDK_MSG_TAG_ASCII: {
        const auto& tag = static_cast<const SDKMsgTagAsciiC&>(message);
        return std::to_string(tag.m_wTagId) + "=" + tag.m_Text;
    }
    case SDK_MSG_DATA: {
        std::string text = "data";
        for (const int byte : static_cast<const SDKMsgDataC&>(message).GetData()) text += " " + std::to_string(byte);
        return text;
    }
    default: return "type " + std::to_string(message.GetMsgType());
    }
}
