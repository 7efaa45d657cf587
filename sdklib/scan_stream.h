// The scan queue. What the scan thread puts in as the scanner delivers it comes out as the host expects it.
#pragma once
#include "sdklib/queues.h"
#include <array>

class SDKStreamLayerC;

class ScanStream : public SDKScanAheadQueueC {
public:
    ScanStream();
    ~ScanStream() override;
    // An answer may be null although messages are queued: a layer may keep them until more has come.
    MsgPtr GetBuffer(long milliseconds = Forever, Yield yield = nullptr) override;
    void PutBuffer(MsgPtr message) override;
    bool IsEmpty() override;
    void Clear() override;

    static constexpr size_t LayerCount = 7;
    void Pass(MsgPtr message, size_t layer); // through the layers from this one on, to the reader
private:
    std::array<std::unique_ptr<SDKStreamLayerC>, LayerCount> m_Layers; // used by the reading thread alone
    std::deque<MsgPtr> m_Ready;
};
