// The messages between scan thread, filter threads and host thread. A message owns what it carries.
#pragma once
#include "KorClassLib/block_memory.h"
#include "KorClassLib/bytes.h"
#include "KorClassLib/rational.h"
#include <deque>
#include <memory>
#include <string>

enum SDKMsgType : int {
    SDK_MSG_WINDOW_START,
    SDK_MSG_WINDOW_DONE,
    SDK_MSG_TAG_LONG,
    SDK_MSG_DATA,
    SDK_MSG_ERROR,
    SDK_MSG_SCAN_DONE,
    SDK_MSG_TAG_ASCII,
    SDK_MSG_TAG_RAT,
    SDK_MSG_BARDATAREADY,
    SDK_MSG_NEXTPAGE
};
const char* GetMsgTypeName(int type);

class SDKMsgC {
public:
    SDKMsgC() = default;
    SDKMsgC(const SDKMsgC&) = delete;
    virtual ~SDKMsgC() = default;
    virtual int GetMsgType() const = 0;
};
using MsgPtr = std::unique_ptr<SDKMsgC>;

bool IsTagMessage(const SDKMsgC& message); // of any type
bool EndsScan(const SDKMsgC& message);     // scan done, or any error but a batch separation
// In the framework's debug log
void LogMessage(int category, const char* queue, const SDKMsgC& message);

template <SDKMsgType Type> class SDKPlainMsgC : public SDKMsgC {
public:
    int GetMsgType() const override { return Type; }
};
using SDKMsgWindowDoneC = SDKPlainMsgC<SDK_MSG_WINDOW_DONE>;
using SDKMsgScanDoneC = SDKPlainMsgC<SDK_MSG_SCAN_DONE>;
using SDKMsgBardataReadyC = SDKPlainMsgC<SDK_MSG_BARDATAREADY>;
using SDKMsgNextPageC = SDKPlainMsgC<SDK_MSG_NEXTPAGE>;

class SDKMsgWindowStartC : public SDKPlainMsgC<SDK_MSG_WINDOW_START> {
public:
    explicit SDKMsgWindowStartC(int started = 1) : m_lStarted(started) {}
    const int m_lStarted;
};

class SDKMsgErrorC : public SDKPlainMsgC<SDK_MSG_ERROR> {
public:
    explicit SDKMsgErrorC(int code, bool simulated = false);
    const int m_nCode;
    const unsigned m_dwTick; // when the feeder was found empty; 0 for other codes
    const bool m_bSimulated; // the feeder was not asked
};

class SDKMsgTagBaseC : public SDKMsgC {
public:
    explicit SDKMsgTagBaseC(int id) : m_wTagId(static_cast<unsigned short>(id)) {}
    const unsigned short m_wTagId;
};

class SDKMsgTagLongC : public SDKMsgTagBaseC {
public:
    SDKMsgTagLongC(int id, int value) : SDKMsgTagBaseC(id), m_lValue(value) {}
    int GetMsgType() const override { return SDK_MSG_TAG_LONG; }
    int m_lValue;
};

// A private tag that hands a record from thread to thread. Whoever wants the record takes it out; else it goes with
// the message. SDKMsgTagRecordC<SDKMsgC> carries another message.
template <class Record> class SDKMsgTagRecordC : public SDKMsgTagLongC {
public:
    SDKMsgTagRecordC(int id, std::unique_ptr<Record> record) : SDKMsgTagLongC(id, 0), m_pRecord(std::move(record)) {}
    std::unique_ptr<Record> m_pRecord;
    // Null when the message is of another kind
    static std::unique_ptr<Record> Take(SDKMsgC& message) {
        auto* const carrier = dynamic_cast<SDKMsgTagRecordC*>(&message);
        return carrier ? std::move(carrier->m_pRecord) : nullptr;
    }
};

class SDKMsgTagRatC : public SDKMsgTagBaseC {
public:
    SDKMsgTagRatC(int id, const Rational& value) : SDKMsgTagBaseC(id), m_Value(value) {}
    int GetMsgType() const override { return SDK_MSG_TAG_RAT; }
    const Rational m_Value;
};

class SDKMsgTagAsciiC : public SDKMsgTagBaseC {
public:
    SDKMsgTagAsciiC(int id, std::string text) : SDKMsgTagBaseC(id), m_Text(std::move(text)) {}
    int GetMsgType() const override { return SDK_MSG_TAG_ASCII; }
    const std::string m_Text;
};

// Image bytes. The producer lowers the size to what it put in.
class SDKMsgDataC : public SDKPlainMsgC<SDK_MSG_DATA> {
public:
    explicit SDKMsgDataC(size_t capacity, int plane = 0); // the bytes are not cleared
    SDKMsgDataC(BlockMemory bytes, size_t size);          // takes them over
    BlockMemory Detach();                                 // gives them away, from the first one on
    Bytes GetData() { return Settled(); }
    ConstBytes GetData() const { return Settled(); }
    // Put off until somebody asks for the bytes: a reader that would complement them again saves both passes.
    void Complement() { m_bComplementDue = !m_bComplementDue; }
    bool CancelComplement(); // true: one was due
    size_t GetSize() const { return m_Size; }
    size_t GetCapacity() const { return m_Capacity - m_Offset; }
    void SetSize(size_t size); // PixError::Parameter above the capacity
    void Skip(size_t bytes);   // drops bytes at the front
    // 0: no single plane; 1 to 3: red, green, blue; negative: the same of a later window
    int GetPlane() const { return m_lPlane; }
    void SetPlane(int plane) { m_lPlane = plane; }

private:
    Bytes Settled() const;
    BlockMemory m_Bytes;
    size_t m_Capacity, m_Size, m_Offset = 0;
    mutable bool m_bComplementDue = false;
    int m_lPlane;
};
using DataMsgPtr = std::unique_ptr<SDKMsgDataC>;

// The data messages of a page that must become one. Used by one thread.
class SDKMsgDataListC {
public:
    void PutBufferData(DataMsgPtr message);
    DataMsgPtr GetBufferData(); // null: empty
    bool IsEmpty() const { return m_Messages.empty(); }
    size_t GetTotalSize() const { return m_TotalSize; }
    DataMsgPtr JoinBufferData(size_t padding = 0); // empties the list; the padding is zeros behind the data
private:
    std::deque<DataMsgPtr> m_Messages;
    size_t m_TotalSize = 0;
};
