// The host system's image-processing module: it reads barcodes and patch codes inside a filter chain.
#pragma once
#include "platform/windows.h"
#include <memory>
#include <string>
#include <utility>

class SDKDriverBaseC;

// ---- The module's COM objects, as far as the driver uses them ----

struct IIpUnknown {
    virtual HRESULT QueryInterface(const IID& face, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
    virtual HRESULT UnusedDispatch(int entry) = 0; // stands for the entries by which scripts call
protected:
    ~IIpUnknown() = default;
};
// A step of the processing, with its settings as one text
struct IIpItem : IIpUnknown {
    virtual HRESULT SetSettings(const WCHAR* text) = 0;
};
struct IIpObject : IIpUnknown {
    virtual HRESULT GetCount(int* count) = 0;
    virtual HRESULT GetItem(int index, IIpUnknown** item) = 0; // from 1
    virtual HRESULT Insert(int index, IIpItem* item) = 0;
    virtual HRESULT GetSettings(const WCHAR** text) = 0; // stays with the object
    virtual HRESULT SetSettings(const WCHAR* text) = 0;
    virtual HRESULT ShowDialog(HWND parent) = 0;
};

struct ReleaseIp {
    void operator()(IIpUnknown* object) const { object->Release(); }
};
template <class Face> using IpPtr = std::unique_ptr<Face, ReleaseIp>;

enum class IpKind { Barcode, PatchCode };
std::pair<IpPtr<IIpUnknown>, int> FindIpItem(IIpObject& object, IpKind kind); // the last one and its index; null, 0
void AddIpItem(SDKDriverBaseC& driver, IIpObject& object, IpKind kind);       // if it is wanted and not there
IpPtr<IIpObject> CreateIpObject(SDKDriverBaseC& driver);                      // with the settings of the driver
void StoreIpSettings(SDKDriverBaseC& driver, IIpObject& object);
void ShowPixipDialog(IpPtr<IIpObject> object, HWND parent);

// ---- In a filter chain ----

bool IsImageProcessingWanted(SDKDriverBaseC& driver); // a tag switches it on

// The module stays loaded as long as this lives. The thread has initialised COM.
class ImageProcessing {
public:
    explicit ImageProcessing(SDKDriverBaseC& driver); // makes an object that does what the tags ask for
    ImageProcessing(const ImageProcessing&) = delete;
    ~ImageProcessing();
    IIpObject* GetObject() const { return m_pObject.get(); } // for tag 5135 of the chain; null: not installed
private:
    void NameHelpFile(SDKDriverBaseC& driver);
    HMODULE m_hModule = nullptr;
    bool m_bLoaded = false; // here, not found loaded
    IpPtr<IIpObject> m_pObject;
};
