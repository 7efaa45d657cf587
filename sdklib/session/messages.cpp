#include "sdklib/session/messages.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"
#include "sdklib/debug_log.h"
#include <algorithm>
#include <cstring>
#include <utility>

static constexpr const char* TypeNames[] = {
    "SDK_MSG_WINDOW_START, // 0", "SDK_MSG_WINDOW_DONE, // 1", "SDK_MSG_TAG_LONG, // 2",  "SDK_MSG_DATA, // 3",
    "SDK_MSG_ERROR, // 4",        "SDK_MSG_SCAN_DONE, // 5",   "SDK_MSG_TAG_ASCII, // 6", "SDK_MSG_TAG_RAT, // 7",
    "SDK_MSG_BARDATAREADY, // 8", "SDK_MSG_NEXTPAGE, // 9",
};

const char* GetMsgTypeName(int type) {
    return type >= 0 && type < int(std::size(TypeNames)) ? TypeNames[type] : "unknown message type";
}

bool IsTagMessage(const SDKMsgC& message) {
    const int type = message.GetMsgType();
    return type == SDK_MSG_TAG_LONG || type == SDK_MSG_TAG_RAT || type == SDK_MSG_TAG_ASCII;
}

bool EndsScan(const SDKMsgC& message) {
    const int type = message.GetMsgType();
    return type == SDK_MSG_SCAN_DONE ||
           (type == SDK_MSG_ERROR && static_cast<const SDKMsgErrorC&>(message).m_nCode != PixError::BatchSeparation);
}

void LogMessage(int category, const char* queue, const SDKMsgC& message) {
    const int type = message.GetMsgType();
    SDKDebugPrint(category, "%s got %s", queue, GetMsgTypeName(type));
    if (type == SDK_MSG_TAG_LONG) {
        const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
        SDKDebugPrint(category, "%s set tag %d to %d", queue, tag.m_wTagId, tag.m_lValue);
    } else if (type == SDK_MSG_ERROR)
        SDKDebugPrint(category, "%s got error %d", queue, static_cast<const SDKMsgErrorC&>(message).m_nCode);
}

SDKMsgErrorC::SDKMsgErrorC(int code, bool simulated)
    : m_nCode(code), m_dwTick(code == PixError::NoPage ? GetTickCount() : 0), m_bSimulated(simulated) {}

SDKMsgDataC::SDKMsgDataC(size_t capacity, int plane)
    : m_Bytes(AllocateBlock(capacity)), m_Capacity(capacity), m_Size(capacity), m_lPlane(plane) {}
SDKMsgDataC::SDKMsgDataC(BlockMemory bytes, size_t size)
    : m_Bytes(std::move(bytes)), m_Capacity(size), m_Size(size), m_lPlane(0) {}

bool SDKMsgDataC::CancelComplement() { return std::exchange(m_bComplementDue, false); }

Bytes SDKMsgDataC::Settled() const {
    const Bytes bytes(m_Bytes.get() + m_Offset, m_Size);
    if (std::exchange(m_bComplementDue, false)) InvertBytes(bytes.data(), bytes.size());
    return bytes;
}

BlockMemory SDKMsgDataC::Detach() {
    const Bytes bytes = Settled();
    if (m_Offset > 0) std::memmove(m_Bytes.get(), bytes.data(), bytes.size());
    m_Capacity = m_Size = m_Offset = 0;
    return std::move(m_Bytes);
}

void SDKMsgDataC::SetSize(size_t size) {
    if (size > GetCapacity()) ThrowError(PixError::Parameter);
    m_Size = size;
}

void SDKMsgDataC::Skip(size_t bytes) {
    if (bytes > m_Size) ThrowError(PixError::Parameter);
    m_Offset += bytes;
    m_Size -= bytes;
}

void SDKMsgDataListC::PutBufferData(DataMsgPtr message) {
    if (!message) return;
    m_TotalSize += message->GetSize();
    m_Messages.push_back(std::move(message));
}

DataMsgPtr SDKMsgDataListC::GetBufferData() {
    if (m_Messages.empty()) return nullptr;
    DataMsgPtr message = std::move(m_Messages.front());
    m_Messages.pop_front();
    m_TotalSize -= message->GetSize();
    return message;
}

DataMsgPtr SDKMsgDataListC::JoinBufferData(size_t padding) {
    DataMsgPtr joined = std::make_unique<SDKMsgDataC>(m_TotalSize + padding);
    auto end = joined->GetData().begin();
    while (const DataMsgPtr message = GetBufferData()) end = std::ranges::copy(message->GetData(), end).out;
    std::fill(end, joined->GetData().end(), 0);
    return joined;
}
