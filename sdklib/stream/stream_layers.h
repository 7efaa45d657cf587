// The layers of the scan queue. Each reshapes one side of the image that the scanner cannot deliver as it was asked
// for.
#pragma once
#include "sdklib/stream/scan_stream.h"
#include <vector>

class SDKStreamLayerC {
public:
    SDKStreamLayerC(ScanStream& stream, size_t position) : m_Stream(stream), m_Next(position + 1) {}
    SDKStreamLayerC(const SDKStreamLayerC&) = delete;
    virtual ~SDKStreamLayerC() = default;
    virtual void Take(MsgPtr message) = 0; // passes on what comes of it
    virtual void Drop() = 0;               // what it still holds
protected:
    void Pass(MsgPtr message) { m_Stream.Pass(std::move(message), m_Next); }
    void PassTag(int id, int value) { Pass(std::make_unique<SDKMsgTagLongC>(id, value)); }

private:
    ScanStream& m_Stream;
    const size_t m_Next;
};

// A layer that changes the data of a window, as the tags before them describe it
class SDKDataLayerC : public SDKStreamLayerC {
public:
    void Take(MsgPtr message) override;
    void Drop() override {}

protected:
    enum class Tag : bool { PassesOn, StopsHere };
    struct Watched {
        int id;
        int value; // until a window says otherwise
        Tag tag = Tag::PassesOn;
    };
    SDKDataLayerC(ScanStream& stream, size_t position, std::vector<Watched> tags)
        : SDKStreamLayerC(stream, position), m_Tags(std::move(tags)) {}
    int Value(int id) const;  // of a watched tag
    virtual bool Begin() = 0; // before a window's first data; false: they can stay as they are
    virtual void Change(DataMsgPtr data) = 0;
    virtual void Finish() {} // the window has no more data
private:
    std::vector<Watched> m_Tags;
    bool m_bBegun = false, m_bChanges = false;
};

// A layer that makes new data, line by line
class SDKLineLayerC : public SDKDataLayerC {
public:
    void Drop() override;

protected:
    SDKLineLayerC(ScanStream& stream, size_t position, std::vector<Watched> tags, size_t outputSize)
        : SDKDataLayerC(stream, position, std::move(tags)), m_OutputSize(outputSize) {}
    void SetLineBytes(size_t bytes) { m_LineBytes = bytes; } // in Begin, more than 0
    virtual void ChangeLine(ConstBytes line) = 0;            // the last one may be shorter
    void Change(DataMsgPtr data) override;
    void Finish() override;
    void Put(ConstBytes bytes);

private:
    const size_t m_OutputSize;
    size_t m_LineBytes = 0, m_OutputUsed = 0;
    std::vector<unsigned char> m_PartOfLine; // the rest comes with the next data
    DataMsgPtr m_pOutput;
};

using LayerPtr = std::unique_ptr<SDKStreamLayerC>;
LayerPtr NewWindowGate(ScanStream& stream, size_t position);
LayerPtr NewThresholderLayer(ScanStream& stream, size_t position);
LayerPtr NewPlaneSynchroniser(ScanStream& stream, size_t position);
LayerPtr NewPhotometricInverter(ScanStream& stream, size_t position);
LayerPtr NewPlaneConverter(ScanStream& stream, size_t position);
LayerPtr NewGreyPacker(ScanStream& stream, size_t position);
LayerPtr NewColourReducer(ScanStream& stream, size_t position);
