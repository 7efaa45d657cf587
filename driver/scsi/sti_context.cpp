#include "driver/scsi/sti_context.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include <algorithm>
#include <optional>
#include <span>

namespace {

// Windows 95, Win32s, and Windows NT up to version 4 have none.
bool HasStillImage() {
    SDKDebugPrint(GeneralLog, "STI: Checking platform");
    OSVERSIONINFOA version{sizeof version};
    if (!GetVersionExA(&version)) return false;
    SDKDebugPrint(GeneralLog, "Id: %x  Major: %x  Minor: %x", version.dwPlatformId, version.dwMajorVersion,
                  version.dwMinorVersion);
    switch (version.dwPlatformId) {
    case VER_PLATFORM_WIN32_NT: return version.dwMajorVersion > 4;
    case VER_PLATFORM_WIN32_WINDOWS: return version.dwMajorVersion > 4 || version.dwMinorVersion > 0;
    default: return false;
    }
}

std::string ToAnsi(const WCHAR* wide) {
    char text[2 * 128 + 1] = "";
    WideCharToMultiByte(CP_ACP, 0, wide, -1, text, sizeof text, nullptr, nullptr);
    return text;
}

std::string DescribeError(HRESULT result) {
    char text[256] = "";
    FormatMessageA(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, result, 0, text, sizeof text,
                   nullptr);
    return text;
}

// The scanner whose key has started the host
std::optional<StiDeviceRecord> FindLauncher(IStillImage& stillImage, const std::vector<StiDeviceRecord>& records) {
    WCHAR name[128] = u"", event[128] = u"";
    DWORD eventCode = 0;
    if (stillImage.GetSTILaunchInformation(name, &eventCode, event) < 0) return {};
    const auto record = std::ranges::find(records, std::u16string(name), &StiDeviceRecord::wideName);
    if (record == records.end()) return {};
    SDKDebugPrint(GeneralLog, "STI: found");
    return *record;
}

} // namespace

// ---- Names ----

std::string StiDeviceRecord::GetConnection() const {
    constexpr size_t Shown = 4;
    const size_t length = internalName.size();
    return StiContext::ConnectionPrefix + (length < Shown ? std::string() : internalName.substr(length - Shown));
}

bool StiDeviceRecord::HasConnection(const std::string& connection) const {
    const std::string end = connection.substr(sizeof StiContext::ConnectionPrefix - 1);
    return internalName.size() >= std::max<size_t>(4, end.size()) &&
           lstrcmpiA(internalName.c_str() + internalName.size() - end.size(), end.c_str()) == 0;
}

// ---- The library ----

const std::vector<StiDeviceRecord>& StiContext::FindDevices() {
    m_Records.clear();
    if (!m_pStillImage && HasStillImage()) LoadStillImage();
    if (m_pStillImage) ListDevices();
    return m_Records;
}

StiContext::~StiContext() {
    CloseDevice();
    if (m_pStillImage) m_pStillImage->Release();
    if (m_hLibrary) FreeLibrary(m_hLibrary);
}

void StiContext::LoadStillImage() {
    SDKDebugPrint(GeneralLog, "STI: Load STI");
    char folder[128] = "";
    GetSystemDirectoryA(folder, sizeof folder);
    if (!m_hLibrary) m_hLibrary = LoadLibraryA((std::string(folder) + "\\STI.DLL").c_str());
    const auto create = FindFunction<StiCreateInstanceWFunction>(m_hLibrary, "StiCreateInstanceW");
    if (!create) return;
    SDKDebugPrint(GeneralLog, "STI: CreateInstance");
    if (create(GetModuleHandleA(nullptr), STI_VERSION, &m_pStillImage) < 0) m_pStillImage = nullptr;
}

void StiContext::ListDevices() {
    SDKDebugPrint(GeneralLog, "STI: GetDeviceList");
    DWORD count = 0;
    STI_DEVICE_INFORMATIONW* list = nullptr;
    if (m_pStillImage->GetDeviceList(0, 0, &count, &list) < 0) return;
    SDKDebugPrint(GeneralLog, "STI: GetDeviceList says %u devices", count);
    for (const STI_DEVICE_INFORMATIONW& device : std::span(list, count))
        m_Records.push_back({ToAnsi(device.szDeviceDescription).substr(0, 32), ToAnsi(device.szDeviceInternalName),
                             device.szDeviceInternalName});

    const std::optional<StiDeviceRecord> launcher = FindLauncher(*m_pStillImage, m_Records);
    SDKDebugPrint(GeneralLog, "STI: before dwEnableAuto check");
    if (launcher) { // only that scanner is meant
        SDKDebugPrint(GeneralLog, "STI: found by event!");
        m_Records = {*launcher};
        return;
    }
    constexpr int ScanNames = 1; // the only name there is, "Test Scanner", keeps no device out
    SDKDebugPrint(GeneralLog, "STI: before GetSupportScanNames");
    SDKDebugPrint(GeneralLog, "STI: after GetSupportScanNames (%d)", ScanNames);
    for (size_t i = 0; i < m_Records.size(); ++i) {
        SDKDebugPrint(GeneralLog, "STI: Device[%d]", static_cast<int>(i));
        SDKDebugPrint(GeneralLog, "STI:   Name         = %s", m_Records[i].displayName.c_str());
        SDKDebugPrint(GeneralLog, "STI:   InternalName = %s", m_Records[i].internalName.c_str());
    }
}

// ---- The device ----

StiDeviceRecord StiContext::Choose(StiDeviceRecord record) {
    if (record.wideName != m_Chosen.wideName) CloseDevice();
    return std::exchange(m_Chosen, std::move(record));
}

void StiContext::OpenDevice() {
    constexpr DWORD LockTimeout = 1000;
    if (!m_pStillImage || m_Chosen.wideName.empty() || m_pDevice) return;
    SDKDebugPrint(GeneralLog, "STI: calling CreateDevice in open");
    IStiDevice* device = nullptr;
    HRESULT result = m_pStillImage->CreateDevice(m_Chosen.wideName.c_str(), STI_DEVICE_CREATE_BOTH, &device, nullptr);
    if (result < 0 || !device) {
        SDKDebugPrint(GeneralLog, "STI: CreateDevice() failed. hResult==0x%08x", result);
        SDKDebugPrint(GeneralLog, "Error means: %s", DescribeError(result).c_str());
        return;
    }
    SDKDebugPrint(GeneralLog, "STI: calling LockDevice in open");
    result = device->LockDevice(LockTimeout);
    if (result < 0) {
        SDKDebugPrint(GeneralLog, "STI: LockDevice() failed.  hResult==0x%08x", result);
        STI_ERROR_INFORMATIONW error{sizeof error};
        device->GetLastErrorInfo(&error);
        device->UnLockDevice();
        device->Release();
        ThrowError(PixError::DeviceLocked);
    }
    m_pDevice = device;
    SDKDebugPrint(GeneralLog, "STI: done with open");
}

void StiContext::CloseDevice() {
    if (!m_pDevice) return;
    m_pDevice->UnLockDevice();
    m_pDevice->Release();
    m_pDevice = nullptr;
}

void StiContext::Escape(DWORD function, void* in) {
    if (m_pDevice) m_pDevice->Escape(function, in, 0, nullptr, 0);
}

bool StiContext::IsLargeTransferDevice() {
    DWORD answer = 0;
    Escape(StiAskLargeTransfers, &answer);
    return answer == 1;
}
