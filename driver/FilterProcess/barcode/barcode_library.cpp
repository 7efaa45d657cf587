#include "driver/FilterProcess/barcode/barcode_library.h"
#include "driver/sdk_driver.h"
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

// A library that is missing is looked for again at the next start.
void SDK_DRIVERC::LoadBarcodeLibrary() {
    static std::mutex lock;
    static std::weak_ptr<BarcodeLibrary> shared;
    const std::lock_guard guard(lock);
    m_pBarcodeLibrary = shared.lock();
    if (m_pBarcodeLibrary) return;
    m_pBarcodeLibrary = std::make_shared<BarcodeLibrary>();
    if (m_pBarcodeLibrary->IsLoaded()) shared = m_pBarcodeLibrary;
}
void SDK_DRIVERC::FreeBarcodeLibrary() { m_pBarcodeLibrary.reset(); }

void SDK_DRIVERC::EnterBarcodeRunZone() {
    if (m_pBarcodeLibrary && !m_bEnding) m_pBarcodeLibrary->EnterRunZone();
}
void SDK_DRIVERC::LeaveBarcodeRunZone() {
    if (m_pBarcodeLibrary && !m_bEnding) m_pBarcodeLibrary->LeaveRunZone();
}
