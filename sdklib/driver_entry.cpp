// The module's entry: makes, serves and ends the driver instances of the host
#include "sdklib/driver_entry.h"
#include "KorClassLib/critical_section.h"
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/host_memory.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/localisation.h"
#include <atomic>
#include <map>

namespace {
constexpr char ErrorCaption[] = "TAVRO Error";

void Release(InstanceRecord* record) {
    const HGLOBAL memory = record->memory;
    GlobalUnlock(memory);
    GlobalFree(memory);
}

int Forward(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    try {
        return record->driver->HandleMessage(record, message, parameter1, parameter2);
    } catch (...) {
        return record->driver->PackError(CaughtError());
    }
}

void EndDriver(InstanceRecord* record) {
    Forward(record, PixDrv::EndDriver, 0, 0);
    record->driver->Join(); // the end may have failed, and the threads use what the derived classes own
}

// The host may end a driver from the message loop of one of its dialogs. It is deleted when the last call has left it.
struct Instance {
    explicit Instance(InstanceRecord* own) : record(own) {}
    Instance(const Instance&) = delete;
    ~Instance() {
        if (!ended) return; // its creation has failed
        if (endsInStep) EndDriver(record);
        delete record->driver;
        Release(record);
    }
    InstanceRecord* const record;
    bool ended = false;
    bool endsInStep = false; // which still needs all that the end would take
};

// A host may keep its driver in a global object, which ends after this module's own: then there is no driver any more.
constinit std::atomic<bool> g_IsModuleOver = false;

// The host names an instance by the address of its record; an old or wrong one must do no harm.
class Instances {
public:
    // A host may exit, or unload the module, without an end of its drivers: no thread of theirs may run on.
    ~Instances() {
        g_IsModuleOver = true;
        for (const auto& [record, instance] : m_Records) {
            record->driver->Join(); // now: a host that exits from a callback keeps the driver
            instance->ended = true;
        }
    }
    void Add(InstanceRecord* record) {
        const CCritSecLock lock(m_Lock);
        m_Records.emplace(record, std::make_shared<Instance>(record));
    }
    void End(Instance& instance) {
        const CCritSecLock lock(m_Lock);
        instance.ended = true;
        m_Records.erase(instance.record);
    }
    std::shared_ptr<Instance> Find(InstanceRecord* record) {
        const CCritSecLock lock(m_Lock);
        const auto found = m_Records.find(record);
        return found == m_Records.end() ? nullptr : found->second;
    }

private:
    CCritSec m_Lock;
    std::map<InstanceRecord*, std::shared_ptr<Instance>> m_Records;
};
Instances& AllInstances() {
    static Instances instances;
    return instances;
}

int OutOfMemoryHandler(size_t size) {
    static thread_local bool isShowing = false; // the texts need memory too
    if (isShowing) return 0;
    isShowing = true;
    try {
        const std::string text =
            TranslateFormat(nullptr, "TAVRO: Out of Memory (allocation size %d)", static_cast<int>(size));
        MessageBoxA(nullptr, text.c_str(), Translate(nullptr, ErrorCaption).c_str(), MB_ICONINFORMATION);
    } catch (const std::bad_alloc&) {
    }
    isShowing = false;
    return 0;
}

// What moves paper or pages. Within a step that the host's thread runs there is no other.
bool NeedsScanner(int message) {
    return message >= PixDrv::NewStack || message == PixDrv::ConfigureDialog || message == PixDrv::SwapWindows;
}

int CreateInstance(int message, intptr_t parameter1, intptr_t parameter2) {
    _set_new_handler(OutOfMemoryHandler);
    auto* const creation = reinterpret_cast<ModuleRecord*>(parameter2);
    if (!creation || IsBadWritePtr(creation, sizeof *creation)) return PixError::Parameter;
    const HGLOBAL memory = GlobalAlloc(GHND, sizeof(InstanceRecord));
    if (!memory) return PixError::NoMemory;

    auto* const record = static_cast<InstanceRecord*>(GlobalLock(memory));
    creation->instance = record;
    record->module = *creation;
    record->size = sizeof(InstanceRecord);
    record->memory = memory;
    try {
        record->driver = CreateDriver().release();
        record->driver->m_lpInstance = record;
        AllInstances().Add(record);
    } catch (...) {
        const int code = CaughtError();
        delete record->driver;
        creation->instance = nullptr;
        Release(record);
        return code;
    }
    return Forward(record, message, parameter1, parameter2);
}

int EndInstance(InstanceRecord* record) {
    const auto instance = AllInstances().Find(record);
    if (!instance) return 0;
    SDKDebugPrint(GeneralLog, "beginning of edriver, count = %d", GlobalFlags(record->memory) & 0xFF);
    instance->endsInStep = record->driver->IsHostInStep();
    if (instance->endsInStep)
        record->driver->SetScanCancel();
    else
        EndDriver(record);
    AllInstances().End(*instance);
    return 0;
}
} // namespace

extern "C" int PixMain(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    if (g_IsModuleOver) return PixError::NotStarted;
    message &= 0xFFFF;
    if (message == PixDrv::NewDriver) return CreateInstance(message, parameter1, parameter2);
    if (message == PixDrv::EndDriver) return EndInstance(record);
    const auto held = HoldInstance(record);
    if (!held) return 0;
    if (record->driver->IsHostInStep() && NeedsScanner(message)) return record->driver->PackError(PixError::DriverBusy);
    return Forward(record, message, parameter1, parameter2);
}

std::shared_ptr<void> HoldInstance(InstanceRecord* record) {
    return g_IsModuleOver ? nullptr : AllInstances().Find(record);
}

int FormatPixError(SDKDriverBaseC* driver, int code, std::string& text) {
    if (code >= 0) return 0;
    const bool isPlain = code >> 16 == -1;
    const short shown = static_cast<short>(isPlain ? code : code >> 16);
    static thread_local bool isFormatting = false; // the runtime may ask the driver for the text
    text.clear();
    if (isFormatting) return shown;
    const ScopedValue scope(isFormatting, true);

    char message[132] = "", detail[256] = "";
    if (!driver || isPlain) {
        isis::ErrorText(0, nullptr, shown, message, sizeof message);
        text = std::string(message) + " (" + std::to_string(shown) + ")";
        return shown;
    }
    isis::ErrorText(0, driver->m_lpInstance, code, message, sizeof message);
    const int setByHost = static_cast<int>(0xFF800000 | (code & 0xFFFF));
    text = message;
    if (isis::ErrorText(0, driver->m_lpInstance, setByHost, detail, sizeof detail) >= 0)
        text += " [" + std::string(detail) + "]";
    text += " (" + std::to_string(shown) + ")";
    return shown;
}

int ShowPixError(SDKDriverBaseC* driver, int code) {
    if (code >= 0) return 0;
    const LocaleContextGuard context(driver);
    std::string text;
    const int shown = FormatPixError(driver, code, text);
    const HWND owner = driver && driver->m_bInDialog ? driver->m_hDialog.load() : nullptr;
    MessageBoxA(owner, text.c_str(), Translate(driver, ErrorCaption).c_str(), MB_ICONINFORMATION);
    return shown;
}
