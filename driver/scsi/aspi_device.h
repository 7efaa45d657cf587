// Scanners on a SCSI bus, through ASPI. Their connections are named "SCSI 3", "SCSI 1-5" (adapter) or "SCSI 3:1" (unit).
#pragma once
#include "driver/scsi/scsi_request.h"
#include "platform/windows.h"
#include <memory>
#include <string>
#include <vector>

struct SRB_ExecSCSICmd;
class SDKDriverBaseC;

struct ScsiAddress {
    unsigned char adapter = 0, target = 0, unit = 0;
    static ScsiAddress Parse(const std::string& connection); // -4501: no such name
    std::string GetName(bool withUnit) const;
};

class AspiDevice {
public:
    static constexpr unsigned long NoLimit = 0xFFFFFFFF;

    AspiDevice();
    AspiDevice(const AspiDevice&) = delete;
    ~AspiDevice();

    void Initialize(long flags); // 1: enumerate logical units too
    void Terminate();
    void RescanBus();
    void Open(const std::string& connection); // -4437: no ASPI here
    void IterateBegin();
    bool IterateNext(std::string& name, std::string& description);
    bool Match(const std::string& inquiryTemplate, const std::string& mask, long length);
    long SetTimeout(long milliseconds); // answers the time-out before

    // 0 when the command ended: CheckStatus judges it. Else the code for a command that did not.
    int Execute(const ScsiRequest& request, SDKDriverBaseC* driver);
    const unsigned char* GetRequestBlock() const;
    static void CheckStatus(const unsigned char* requestBlock); // throws the code of a failure
    ConstBytes GetSense() const;

    bool IsAvailable() const { return m_hLibrary != nullptr; }
    bool HasAdapters() const;
    const ScsiAddress& GetAddress() const { return m_Address; }
    unsigned long GetMaxTransfer() const { return m_dwMaxTransfer; }
    unsigned long GetFileVersion() const { return m_dwFileVersion; }

private:
    static constexpr int Adapters = 8, Targets = 16, Units = 8;

    void FindAdapters(int count);
    bool StepToNextAddress();
    void SendInquiry(long length);
    bool MatchStoredInquiry(const std::string& inquiryTemplate, const std::string& mask, long length) const;
    void SendTimeout();
    bool WaitForEnd();
    void AbandonHungCommand(SDKDriverBaseC* driver);
    bool IsPending() const;
    void NewRequestBlock();

    HMODULE m_hLibrary = nullptr;
    unsigned long (*m_pSend)(void* request) = nullptr;
    bool m_abAdapters[Adapters]{};
    bool m_bWithUnits = false, m_bLargeTransfers = false;
    unsigned long m_dwFileVersion = 0, m_dwMaxTransfer = NoLimit;
    long m_lTimeout = 0, m_lSentTimeout = 0;
    ScsiAddress m_Address;
    int m_nNextAddress = 0;
    std::vector<unsigned char> m_Inquiry;
    std::unique_ptr<SRB_ExecSCSICmd> m_pRequest;
    HANDLE m_hEvent = nullptr;
};
