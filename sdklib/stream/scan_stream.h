// The scan queue. What the scan thread puts in as the scanner delivers it comes out as the host expects it.
#pragma once
#include "sdklib/session/queues.h"
#include <array>

class SDKStreamLayerC;

class ScanStream : public SDKScanAheadQueueC {
public:
    ScanStream();
    ~ScanStream() override;
    // Null with AtOnce although messages were queued: a layer may keep them until more has come.
    MsgPtr GetBuffer(int milliseconds = Forever, const Yield& yield = {}, int logCategory = FilterLog) override;
    void PutBuffer(MsgPtr message) override;
    bool IsEmpty() override;
    void Clear() override;

    void Pass(MsgPtr message, size_t layer); // through the layers from this one on, to the reader
private:
    // Used by the reading thread alone
    std::array<std::unique_ptr<SDKStreamLayerC>, 7> m_Layers;
    std::deque<MsgPtr> m_Ready;
};
