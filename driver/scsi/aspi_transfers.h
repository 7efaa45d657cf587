// Plain transfers over ASPI, for a device without commands of its own for them. No TQ scanner needs these.
#pragma once
#include "driver/scsi/aspi_device.h"

// Both throw the code of a failure. One command carries no more than the adapter allows.
size_t AspiRead(AspiDevice& device, Bytes data);    // answers how many bytes it asked for
void AspiSend(AspiDevice& device, ConstBytes data); // PixError::Parameter: too long

// Memory of the ASPI layer itself
class AspiTransferBuffer {
public:
    AspiTransferBuffer() = default;
    AspiTransferBuffer(const AspiTransferBuffer&) = delete;
    ~AspiTransferBuffer();

    // As much of the size as there is; 0: the largest. False: there is none.
    bool AllocateTransferBuffer(const AspiDevice& device, unsigned size);
    Bytes Get() const { return {m_Buffer.pointer, m_Buffer.length}; }

private:
    void Free();

    const HMODULE m_hLibrary = LoadLibraryA(AspiDevice::LibraryName);
    ASPI32BUFF m_Buffer{};
};
