// What a scanner has said of itself. Every driver that is connected to it shares this; it ends with their connections.
#pragma once
#include "driver/scsi/inquiry_info.h"
#include "KorClassLib/bytes.h"
#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

class ScannerCache {
public:
    static std::shared_ptr<ScannerCache> Find(const std::string& address);

    ConstBytes GetStandardInquiry() const;              // 400 bytes that stay where they are; empty: never read
    ConstBytes StoreStandardInquiry(ConstBytes answer); // the first one counts
    std::optional<InquiryInfo> GetInquiry() const;
    void StoreInquiry(const InquiryInfo& info);
    std::optional<int> GetPanelStatus() const; // PanelStatus bits, for a second
    void StorePanelStatus(int status);

private:
    mutable std::mutex m_Lock;
    std::array<unsigned char, 400> m_StandardInquiry{};
    bool m_bStandardInquiry = false;
    std::optional<InquiryInfo> m_Inquiry;
    std::optional<int> m_PanelStatus;
    unsigned m_dwPanelStamp = 0;
};
