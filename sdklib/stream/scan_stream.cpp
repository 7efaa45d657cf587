#include "sdklib/stream/scan_stream.h"
#include "sdklib/debug_log.h"
#include "sdklib/stream/stream_layers.h"

ScanStream::ScanStream() {
    using Maker = LayerPtr (*)(ScanStream&, size_t);
    static constexpr Maker Order[] = {NewWindowGate,          NewThresholderLayer, NewPlaneSynchroniser,
                                      NewPhotometricInverter, NewPlaneConverter,   NewGreyPacker,
                                      NewColourReducer};
    static_assert(std::size(Order) == std::tuple_size_v<decltype(m_Layers)>);
    for (size_t i = 0; i < m_Layers.size(); ++i) m_Layers[i] = Order[i](*this, i);
}
ScanStream::~ScanStream() = default;

void ScanStream::Pass(MsgPtr message, size_t layer) {
    if (layer < m_Layers.size())
        m_Layers[layer]->Take(std::move(message));
    else
        m_Ready.push_back(std::move(message));
}

MsgPtr ScanStream::GetBuffer(int timeout, const Yield& yield, int logCategory) {
    while (m_Ready.empty()) {
        MsgPtr message = SDKScanAheadQueueC::GetBuffer(timeout, yield, logCategory);
        if (!message) return nullptr;
        Pass(std::move(message), 0);
    }
    MsgPtr message = std::move(m_Ready.front());
    m_Ready.pop_front();
    return message;
}

void ScanStream::PutBuffer(MsgPtr message) {
    LogMessage(MessageLog, "ScanQueue", *message);
    SDKDebugPrint(GeneralLog, "tqc got msg type %d", message->GetMsgType());
    SDKScanAheadQueueC::PutBuffer(std::move(message));
}

bool ScanStream::IsEmpty() { return m_Ready.empty() && SDKScanAheadQueueC::IsEmpty(); }

void ScanStream::Clear() {
    SDKScanAheadQueueC::Clear();
    m_Ready.clear();
    for (const LayerPtr& layer : m_Layers) layer->Drop();
}
