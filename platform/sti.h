// Still Image: the devices that STI.DLL lists, and the way to send them SCSI commands. `StiCreateInstanceW` is found
// with GetProcAddress. Results below 0 are failures.
#pragma once
#include <cstddef>

#include "platform/windows.h"

constexpr DWORD STI_VERSION = 2;
constexpr DWORD STI_DEVICE_CREATE_BOTH = 3; // status and data

struct STI_DEVICE_INFORMATIONW {
    WCHAR szDeviceInternalName[128];
    WCHAR szDeviceDescription[128];
};

struct STI_ERROR_INFORMATIONW {
    DWORD dwSize, dwGenericError, dwVendorError;
    WCHAR szExtendedErrorText[256];
};
static_assert(sizeof(STI_ERROR_INFORMATIONW) == 524);

constexpr DWORD StiExecuteCommand = 1;      // in: StiCommandRecord; the size is given as 0
constexpr DWORD StiAskLargeTransfers = 2;   // in: DWORD, becomes 1 when 1 MiB go with one command
constexpr DWORD StiNotify = 3;              // in: the value 1
constexpr DWORD StiSetTimeout = 0x8000;     // in: DWORD, milliseconds
constexpr DWORD StiAskMaxTransfer = 0x8001; // in: DWORD, becomes the largest transfer; 0 = unknown

constexpr DWORD StiNoData = 0, StiReadData = 1, StiWriteData = 2;
constexpr DWORD StiGood = 1, StiCheck = 2;

// A SCSI command for the device. The record's own status word is where the answer goes; its address lies in it.
struct StiCommandRecord {
    DWORD direction;
    BYTE cdb[10];
    WORD cdbLength;
    DWORD dataLength;
    void* data;
    DWORD* statusAddress;
    DWORD timeout;
    DWORD status;
    BYTE sense[64]; // for the host: the device does not fill it
};
static_assert(sizeof(void*) != 4 ||
              (sizeof(StiCommandRecord) == 100 && offsetof(StiCommandRecord, cdbLength) == 14 &&
               offsetof(StiCommandRecord, statusAddress) == 24 && offsetof(StiCommandRecord, sense) == 36));

class IStiDevice {
public:
    virtual ULONG Release() = 0;
    virtual HRESULT LockDevice(DWORD milliseconds) = 0;
    virtual HRESULT UnLockDevice() = 0;
    virtual HRESULT GetLastErrorInfo(STI_ERROR_INFORMATIONW* error) = 0;
    virtual HRESULT Escape(DWORD function, void* in, DWORD inSize, void* out, DWORD outSize) = 0;

protected:
    ~IStiDevice() = default;
};

class IStillImage {
public:
    virtual ULONG Release() = 0;
    // The records belong to this object and last until its next list or its release.
    virtual HRESULT GetDeviceList(DWORD type, DWORD flags, DWORD* count, STI_DEVICE_INFORMATIONW** devices) = 0;
    virtual HRESULT GetSTILaunchInformation(WCHAR* device, DWORD* eventCode, WCHAR* eventName) = 0;
    virtual HRESULT CreateDevice(const WCHAR* internalName, DWORD mode, IStiDevice** device, void* outer) = 0;

protected:
    ~IStillImage() = default;
};

using StiCreateInstanceWFunction = HRESULT (*)(HINSTANCE module, DWORD version, IStillImage** stillImage);
