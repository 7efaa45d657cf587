// Scanners at the USB port, as STI.DLL offers them.
#include "platform/sti.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/library_table.h"
#include "platform/reset.h"
#include "platform/scanner_testing.h"
#include "platform/system/waits.h"
#include "platform/testing.h"

namespace {

using platform::Direction;
using platform::StillImageDevice;

constexpr DWORD LargeTransfer = 0x100000;
constexpr DWORD PlainTransfer = 0x10000;

struct UsbScanner {
    StillImageDevice device;
    platform::Scanner scanner;
    const void* owner = nullptr; // who has locked it; guarded by the wait lock

    explicit UsbScanner(StillImageDevice settings) : device(std::move(settings)), scanner(device.product) {}

    DWORD LargestTransfer() const {
        if (device.largeTransfers) {
            return LargeTransfer;
        }
        return device.largestTransfer != 0 ? device.largestTransfer : PlainTransfer;
    }
};

struct Port {
    std::mutex lock;
    std::vector<std::shared_ptr<UsbScanner>> scanners;
    bool failCreate = false;
    bool failLock = false;
};

Port& ThePort() {
    static Port& port = *new Port;
    return port;
}

void CopyWide(const std::string& text, WCHAR* field) {
    constexpr std::size_t Room = 128; // of every name
    const std::size_t length = std::min(text.size(), Room - 1);
    std::copy_n(text.begin(), length, field);
    field[length] = 0;
}

class OpenDevice final : public IStiDevice {
public:
    explicit OpenDevice(std::shared_ptr<UsbScanner> scanner) : m_Scanner(std::move(scanner)) {}
    ~OpenDevice() { UnLockDevice(); }

    ULONG Release() override {
        delete this;
        return 0;
    }

    HRESULT LockDevice(DWORD milliseconds) override {
        const bool fail = [] {
            const std::lock_guard guard(ThePort().lock);
            return ThePort().failLock;
        }();
        auto lock = platform::LockWaits();
        const auto isFree = [&] { return m_Scanner->owner == nullptr || m_Scanner->owner == this; };
        if (fail || !platform::WaitUntil(lock, platform::Deadline(milliseconds), isFree)) {
            return E_FAIL;
        }
        m_Scanner->owner = this;
        return S_OK;
    }

    HRESULT UnLockDevice() override {
        const auto lock = platform::LockWaits();
        if (m_Scanner->owner != this) {
            return E_FAIL;
        }
        m_Scanner->owner = nullptr;
        platform::WakeAll();
        return S_OK;
    }

    HRESULT GetLastErrorInfo(STI_ERROR_INFORMATIONW* error) override {
        *error = {sizeof *error};
        return S_OK;
    }

    HRESULT Escape(DWORD function, void* in, DWORD, void*, DWORD) override {
        if (!IsLocked()) {
            return E_FAIL;
        }
        switch (function) {
        case StiExecuteCommand: return Execute(*static_cast<StiCommandRecord*>(in));
        case StiAskLargeTransfers: *static_cast<DWORD*>(in) = m_Scanner->device.largeTransfers ? 1 : 0; return S_OK;
        case StiAskMaxTransfer: *static_cast<DWORD*>(in) = m_Scanner->device.largestTransfer; return S_OK;
        case StiNotify:
        case StiSetTimeout: return S_OK;
        default: return E_FAIL;
        }
    }

private:
    bool IsLocked() const {
        const auto lock = platform::LockWaits();
        return m_Scanner->owner == this;
    }

    HRESULT Execute(const StiCommandRecord& record) {
        if (record.cdbLength > sizeof record.cdb || record.dataLength > m_Scanner->LargestTransfer()) {
            return E_FAIL;
        }
        if (const int delay = m_Scanner->scanner.Delay()) {
            Sleep(static_cast<DWORD>(delay));
        }
        const Direction direction = record.direction == StiReadData    ? Direction::Read
                                    : record.direction == StiWriteData ? Direction::Write
                                                                       : Direction::None;
        const platform::Outcome outcome = m_Scanner->scanner.Execute(
            {record.cdb, record.cdbLength}, direction, static_cast<BYTE*>(record.data), record.dataLength);
        *record.statusAddress = outcome.good ? StiGood : StiCheck;
        return S_OK;
    }

    const std::shared_ptr<UsbScanner> m_Scanner;
};

class StillImage final : public IStillImage {
public:
    ULONG Release() override {
        delete this;
        return 0;
    }

    HRESULT GetDeviceList(DWORD, DWORD, DWORD* count, STI_DEVICE_INFORMATIONW** devices) override {
        const std::lock_guard guard(ThePort().lock);
        m_List.clear();
        for (const auto& scanner : ThePort().scanners) {
            STI_DEVICE_INFORMATIONW& record = m_List.emplace_back();
            CopyWide(scanner->device.internalName, record.szDeviceInternalName);
            CopyWide(scanner->device.description, record.szDeviceDescription);
        }
        *count = static_cast<DWORD>(m_List.size());
        *devices = m_List.data();
        return S_OK;
    }

    HRESULT GetSTILaunchInformation(WCHAR* device, DWORD*, WCHAR*) override {
        const std::lock_guard guard(ThePort().lock);
        for (const auto& scanner : ThePort().scanners) {
            if (scanner->device.startedProgram) {
                CopyWide(scanner->device.internalName, device);
                return S_OK;
            }
        }
        return E_FAIL;
    }

    HRESULT CreateDevice(const WCHAR* internalName, DWORD, IStiDevice** device, void*) override {
        const std::lock_guard guard(ThePort().lock);
        *device = nullptr;
        const std::u16string_view name = internalName;
        for (const auto& scanner : ThePort().scanners) {
            const std::string& known = scanner->device.internalName;
            if (!ThePort().failCreate && std::equal(name.begin(), name.end(), known.begin(), known.end())) {
                *device = new OpenDevice(scanner);
                return S_OK;
            }
        }
        return E_FAIL;
    }

private:
    std::vector<STI_DEVICE_INFORMATIONW> m_List;
};

HRESULT CreateStillImage(HINSTANCE, DWORD version, IStillImage** stillImage) {
    if (version != STI_VERSION) {
        return E_FAIL;
    }
    *stillImage = new StillImage;
    return S_OK;
}

constexpr char LibraryName[] = "STI.DLL";
[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {LibraryName, platform::SystemFolder, {{"StiCreateInstanceW", platform::Export(CreateStillImage)}}, false});

} // namespace

namespace platform {

void RemoveStillImageDevices() {
    Port& port = ThePort();
    const std::lock_guard guard(port.lock);
    const auto waits = LockWaits();
    for (const auto& scanner : port.scanners) {
        scanner->owner = nullptr;
    }
    port.scanners.clear();
}

void ResetStillImage() {
    RemoveLibrary(LibraryName);
    RemoveStillImageDevices();
    Port& port = ThePort();
    const std::lock_guard guard(port.lock);
    port.failCreate = port.failLock = false;
}

Scanner& AddStillImageDevice(StillImageDevice device) {
    InstallLibrary(LibraryName);
    const std::lock_guard guard(ThePort().lock);
    return ThePort().scanners.emplace_back(std::make_shared<UsbScanner>(std::move(device)))->scanner;
}

void FailCreateDevice(bool fail) {
    const std::lock_guard guard(ThePort().lock);
    ThePort().failCreate = fail;
}

void FailLockDevice(bool fail) {
    const std::lock_guard guard(ThePort().lock);
    ThePort().failLock = fail;
}

} // namespace platform
