#include "driver/scsi/scanner_cache.h"
#include "platform/windows.h"
#include <algorithm>
#include <map>

std::shared_ptr<ScannerCache> ScannerCache::Find(const std::string& address) {
    static std::mutex lock;
    static std::map<std::string, std::weak_ptr<ScannerCache>> caches;
    const std::lock_guard guard(lock);
    std::weak_ptr<ScannerCache>& known = caches[address];
    std::shared_ptr<ScannerCache> cache = known.lock();
    if (!cache) known = cache = std::make_shared<ScannerCache>();
    return cache;
}

ConstBytes ScannerCache::GetStandardInquiry() const {
    const std::lock_guard guard(m_Lock);
    return m_bStandardInquiry ? ConstBytes(m_StandardInquiry) : ConstBytes();
}

ConstBytes ScannerCache::StoreStandardInquiry(ConstBytes answer) {
    const std::lock_guard guard(m_Lock);
    if (!m_bStandardInquiry)
        std::copy_n(answer.begin(), std::min(answer.size(), m_StandardInquiry.size()), m_StandardInquiry.begin());
    m_bStandardInquiry = true;
    return m_StandardInquiry;
}

std::optional<InquiryInfo> ScannerCache::GetInquiry() const {
    const std::lock_guard guard(m_Lock);
    return m_Inquiry;
}

void ScannerCache::StoreInquiry(const InquiryInfo& info) {
    const std::lock_guard guard(m_Lock);
    m_Inquiry = info;
}

std::optional<int> ScannerCache::GetPanelStatus() const {
    constexpr DWORD Fresh = 1000;
    const std::lock_guard guard(m_Lock);
    return GetTickCount() - m_dwPanelStamp < Fresh ? m_PanelStatus : std::nullopt;
}

void ScannerCache::StorePanelStatus(int status) {
    const std::lock_guard guard(m_Lock);
    m_PanelStatus = status;
    m_dwPanelStamp = GetTickCount();
}
