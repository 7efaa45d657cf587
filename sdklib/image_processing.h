// The host system's image-processing module: it reads barcodes and patch codes inside a filter chain.
#pragma once
#include "platform/windows.h"

class SDKDriverBaseC;
struct IIpObject;

bool IsImageProcessingWanted(SDKDriverBaseC& driver); // a tag switches it on

// The module stays loaded as long as this lives. The thread has initialised COM.
class ImageProcessing {
public:
    explicit ImageProcessing(SDKDriverBaseC& driver); // makes an object that does what the tags ask for
    ImageProcessing(const ImageProcessing&) = delete;
    ~ImageProcessing();
    IIpObject* GetObject() const { return m_pObject; } // for tag 5135 of the chain; null: not installed
private:
    HMODULE m_hModule = nullptr;
    bool m_bLoaded = false; // here, not found loaded
    IIpObject* m_pObject = nullptr;
};
