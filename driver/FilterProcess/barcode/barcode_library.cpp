#include "driver/FilterProcess/barcode/barcode_library.h"
#include "KorClassLib/shared_library.h"
#include "platform/makers/korbar.h"

BarcodeLibrary::BarcodeLibrary() : m_hModule(LoadSharedLibrary(korbar::FileName)) {}
BarcodeLibrary::~BarcodeLibrary() {
    if (m_hModule) FreeLibrary(m_hModule);
}
void BarcodeLibrary::SetRunZone(bool entered) {
    const std::lock_guard lock(m_Lock);
    if (!m_hModule || m_bInRunZone == entered) return;
    const FARPROC function =
        GetProcAddress(m_hModule, (entered ? korbar::KorBarEnterRunZone : korbar::KorBarLeaveRunZone).name);
    if (!function) return;
    function();
    m_bInRunZone = entered;
}

std::shared_ptr<BarcodeLibrary> BarcodeLibrary::Load() {
    static std::mutex lock;
    static std::weak_ptr<BarcodeLibrary> shared;
    const std::lock_guard guard(lock);
    if (auto loaded = shared.lock()) return loaded;
    auto library = std::make_shared<BarcodeLibrary>();
    if (library->m_hModule) shared = library;
    return library;
}
