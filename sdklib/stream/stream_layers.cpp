#include "sdklib/stream/stream_layers.h"
#include "sdklib/debug_log.h"
#include "sdklib/tag_ids.h"
#include <algorithm>
#include <cstring>
#include <iterator>

// ---- Layers that change data ----

int SDKDataLayerC::Value(int id) const { return std::ranges::find(m_Tags, id, &Watched::id)->value; }

void SDKDataLayerC::Take(MsgPtr message) {
    switch (message->GetMsgType()) {
    case SDK_MSG_TAG_LONG: {
        const auto& tag = static_cast<const SDKMsgTagLongC&>(*message);
        const auto watched = std::ranges::find(m_Tags, tag.m_wTagId, &Watched::id);
        if (watched == m_Tags.end()) break;
        watched->value = tag.m_lValue;
        if (watched->tag == Tag::StopsHere) return;
        break;
    }
    case SDK_MSG_WINDOW_START:
        m_bBegun = false;
        Drop();
        break;
    case SDK_MSG_DATA:
        if (!m_bBegun) {
            m_bBegun = true;
            m_bChanges = Begin();
        }
        if (!m_bChanges) break;
        return Change(DataMsgPtr(static_cast<SDKMsgDataC*>(message.release())));
    case SDK_MSG_WINDOW_DONE:
    case SDK_MSG_ERROR:
    case SDK_MSG_SCAN_DONE:
        if (EndsScan(*message))
            Drop();
        else
            Finish();
        break;
    }
    Pass(std::move(message));
}

void SDKLineLayerC::Drop() {
    m_PartOfLine.clear();
    m_pOutput.reset();
}

void SDKLineLayerC::Change(DataMsgPtr data) {
    ConstBytes rest = data->GetData();
    if (!m_PartOfLine.empty()) {
        const size_t missing = std::min(m_LineBytes - m_PartOfLine.size(), rest.size());
        std::ranges::copy(rest.first(missing), std::back_inserter(m_PartOfLine));
        rest = rest.subspan(missing);
        if (m_PartOfLine.size() < m_LineBytes) return;
        ChangeLine(m_PartOfLine);
        m_PartOfLine.clear();
    }
    for (; rest.size() >= m_LineBytes; rest = rest.subspan(m_LineBytes)) ChangeLine(rest.first(m_LineBytes));
    m_PartOfLine.assign(rest.begin(), rest.end());
}

void SDKLineLayerC::Finish() {
    if (!m_PartOfLine.empty()) ChangeLine(m_PartOfLine);
    m_PartOfLine.clear();
    if (!m_pOutput) return;
    m_pOutput->SetSize(m_OutputUsed);
    Pass(std::move(m_pOutput));
}

void SDKLineLayerC::Put(ConstBytes bytes) {
    while (!bytes.empty()) {
        if (!m_pOutput) {
            m_pOutput = std::make_unique<SDKMsgDataC>(m_OutputSize);
            m_OutputUsed = 0;
        }
        const size_t count = std::min(bytes.size(), m_OutputSize - m_OutputUsed);
        std::memcpy(m_pOutput->GetData().data() + m_OutputUsed, bytes.data(), count);
        bytes = bytes.subspan(count);
        m_OutputUsed += count;
        if (m_OutputUsed == m_OutputSize) Pass(std::move(m_pOutput));
    }
}

// ---- Window gate: a window whose scan fails before its first data never reaches the reader ----

namespace {
class WindowGate : public SDKStreamLayerC {
    using SDKStreamLayerC::SDKStreamLayerC;
    void Drop() override { m_Held.clear(); }
    void Take(MsgPtr message) override {
        const int type = message->GetMsgType();
        if (type == SDK_MSG_WINDOW_START || (type == SDK_MSG_TAG_LONG && !m_Held.empty()))
            return m_Held.push_back(std::move(message));
        if (EndsScan(*message)) m_Held.clear();
        for (MsgPtr& held : m_Held) Pass(std::move(held));
        m_Held.clear();
        Pass(std::move(message));
    }
    std::vector<MsgPtr> m_Held;
};

// ---- Colour planes that come in messages of their own leave as red, green, blue ----

class PlaneSynchroniser : public SDKStreamLayerC {
    using SDKStreamLayerC::SDKStreamLayerC;
    void Drop() override {
        DropPlanes();
        m_ForNextWindow.clear();
    }
    void Take(MsgPtr message) override {
        switch (message->GetMsgType()) {
        case SDK_MSG_WINDOW_START:
            m_bHasData = false;
            DropPlanes();
            break;
        case SDK_MSG_DATA: m_bHasData = true; return TakeData(DataMsgPtr(static_cast<SDKMsgDataC*>(message.release())));
        case SDK_MSG_WINDOW_DONE:
            if (!m_bHasData) TakeKeptData();
            DropPlanes();
            break;
        default:
            if (EndsScan(*message)) Drop();
        }
        Pass(std::move(message));
    }
    void TakeData(DataMsgPtr data) {
        const int plane = data->GetPlane();
        if (plane < 0) return m_ForNextWindow.push_back(std::move(data));
        if (plane < 1 || plane > 3) return Pass(std::move(data));
        m_Planes[plane - 1].push_back(std::move(data));
        if (std::ranges::any_of(m_Planes, [](const auto& queue) { return queue.empty(); })) return;
        for (auto& queue : m_Planes) {
            Pass(std::move(queue.front()));
            queue.pop_front();
        }
    }
    void TakeKeptData() {
        for (DataMsgPtr& data : std::exchange(m_ForNextWindow, {})) {
            data->SetPlane(-data->GetPlane());
            TakeData(std::move(data));
        }
    }
    void DropPlanes() {
        for (size_t plane = 0; plane < std::size(m_Planes); ++plane) {
            for (size_t i = 0; i < m_Planes[plane].size(); ++i)
                SDKDebugPrint(EveryLog, "cleaning up m_anRGBMsgs[%zu][j=%zu]=%p\n", i, plane, m_Planes[plane][i].get());
            m_Planes[plane].clear();
        }
    }
    std::deque<DataMsgPtr> m_Planes[3];
    std::vector<DataMsgPtr> m_ForNextWindow;
    bool m_bHasData = false;
};

// ---- Photometric inverter: the host gets grey with 0 as white, and colour with 0 as black ----

class PhotometricInverter : public SDKDataLayerC {
public:
    PhotometricInverter(ScanStream& stream, size_t position)
        : SDKDataLayerC(stream, position,
                        {{TagId::Compression, 1}, {TagId::PhotoMetric, 0}, {TagId::SamplesPerPixel, 1}}) {}

private:
    bool Begin() override {
        if (Value(TagId::Compression) != 1) return false;
        const int photometric = Value(TagId::PhotoMetric), samples = Value(TagId::SamplesPerPixel);
        const bool inverts = (samples == 3 && photometric == 0) || (samples == 1 && photometric == 1);
        if (inverts || samples == 3) PassTag(TagId::PhotoMetric, !inverts ? photometric : samples == 3 ? 2 : 0);
        return inverts;
    }
    void Change(DataMsgPtr data) override {
        data->Complement();
        Pass(std::move(data));
    }
};
} // namespace

LayerPtr NewWindowGate(ScanStream& stream, size_t position) { return std::make_unique<WindowGate>(stream, position); }
LayerPtr NewPlaneSynchroniser(ScanStream& stream, size_t position) {
    return std::make_unique<PlaneSynchroniser>(stream, position);
}
LayerPtr NewPhotometricInverter(ScanStream& stream, size_t position) {
    return std::make_unique<PhotometricInverter>(stream, position);
}
