// The scan queue: what the scan thread puts in comes out as the host expects it
#pragma once
#include "sdklib/queues.h"

class SDKStreamLayerC;

class ScanStream : public SDKScanAheadQueueC {
public:
    ScanStream();
    ~ScanStream() override;
    MsgPtr GetBuffer(bool wait = true, Yield yield = nullptr) override;
    void PutBuffer(MsgPtr message) override;
    void Clear() override;
private:
    std::unique_ptr<SDKStreamLayerC> m_pTopLayer;
};
