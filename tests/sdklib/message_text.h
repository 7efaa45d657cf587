// Messages as words: "start", "done", "PhotoMetric=0", "data 1 2 3", "error NoPage", "next", "end"
#pragma once
#include "KorClassLib/throw_error.h"
#include "sdklib/session/messages.h"
#include "tests/linked_driver.h"
#include <algorithm>
#include <span>

// Tags that travel with a page, but are no settings
inline const host::TagFacts PageOnlyTags[] = {{"Orientation", 274},
                                              {"ThresholderMode", 4165},
                                              {"Thresholder", 30775},
                                              {"PackGrey", 30779},
                                              {"LineAlignment", 41055}};

inline int QueuedId(const std::string& name) {
    const auto own = std::ranges::find(PageOnlyTags, name, &host::TagFacts::name);
    return own != std::end(PageOnlyTags) ? own->id : IdOf(name);
}

inline std::string QueuedName(int id) {
    for (const auto known : {std::span<const host::TagFacts>(PageOnlyTags), std::span(Tags().Reachable())})
        if (const auto tag = std::ranges::find(known, id, &host::TagFacts::id); tag != known.end()) return tag->name;
    return std::to_string(id);
}

inline std::string ErrorName(int code) {
    if (code == PixError::NoPage) return "NoPage";
    return code == PixError::BatchSeparation ? "BatchSeparation" : std::to_string(code);
}

inline std::string Text(const SDKMsgC& message) {
    switch (message.GetMsgType()) {
    case SDK_MSG_WINDOW_START: return "start";
    case SDK_MSG_WINDOW_DONE: return "done";
    case SDK_MSG_SCAN_DONE: return "end";
    case SDK_MSG_NEXTPAGE: return "next";
    case SDK_MSG_ERROR: return "error " + ErrorName(static_cast<const SDKMsgErrorC&>(message).m_nCode);
    case SDK_MSG_TAG_LONG: {
        const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
        return QueuedName(tag.m_wTagId) + "=" + std::to_string(tag.m_lValue);
    }
    case SDK_MSG_TAG_RAT: {
        const auto& tag = static_cast<const SDKMsgTagRatC&>(message);
        return QueuedName(tag.m_wTagId) + "=" + std::to_string(tag.m_Value.num) + "/" + std::to_string(tag.m_Value.den);
    }
    case SDK_MSG_TAG_ASCII: {
        const auto& tag = static_cast<const SDKMsgTagAsciiC&>(message);
        return QueuedName(tag.m_wTagId) + "=" + tag.m_Text;
    }
    case SDK_MSG_DATA: {
        std::string text = "data";
        for (const int byte : static_cast<const SDKMsgDataC&>(message).GetData()) text += " " + std::to_string(byte);
        return text;
    }
    default: return "type " + std::to_string(message.GetMsgType());
    }
}
