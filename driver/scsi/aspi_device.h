// Scanners on a SCSI bus, through ASPI. Connections are named "SCSI 3", "SCSI 1-5" (adapter) or "SCSI 3:1" (unit).
#pragma once
#include "driver/scsi/scsi_request.h"
#include "platform/aspi.h"
#include <atomic>
#include <memory>
#include <string>
#include <vector>

class SDKDriverBaseC;

struct ScsiAddress {
    unsigned char adapter = 0, target = 0, unit = 0;
    static ScsiAddress Parse(const std::string& connection); // PixError::Parameter: no such name
    std::string GetName(bool withUnit) const;
};

class AspiDevice {
public:
    static constexpr char LibraryName[] = "wnaspi32.dll";
    static constexpr unsigned NoLimit = 0xFFFFFFFF;

    AspiDevice() = default;
    AspiDevice(const AspiDevice&) = delete;
    ~AspiDevice() { Terminate(); }

    void Initialize(int flags); // 1: enumerate logical units too
    void Terminate();
    void RescanBus();
    void Open(const std::string& connection); // PixError::NoConnection: no ASPI here
    void IterateBegin();
    bool IterateNext(std::string& name, std::string& description);
    bool Match(const std::string& inquiryTemplate, const std::string& mask, int length);
    int SetTimeout(int milliseconds); // answers the time-out before

    // PixError::TimedOut: it hung. Else CheckStatus tells the end.
    void Execute(const ScsiRequest& request, SDKDriverBaseC* driver);
    void ExecuteAndCheck(const ScsiRequest& request); // traced; throws the code of the status, without asking for sense
    void Cancel();                                    // for another thread: a command that does not end soon is aborted
    const unsigned char* GetRequestBlock() const { return &m_pRequest->SRB_Cmd; }
    static void CheckStatus(const unsigned char* requestBlock); // throws the code of a failure
    ConstBytes GetSense() const { return m_pRequest->SenseArea; }

    const ScsiAddress& GetAddress() const { return m_Address; }
    unsigned GetMaxTransfer() const { return m_dwMaxTransfer; } // a command carries no more
    int AskMaxTransfer(int adapter) const;                      // what the adapter says of itself
    unsigned GetFileVersion() const { return m_dwFileVersion; }

private:
    static constexpr int Adapters = 8, Targets = 16, Units = 8;

    void FindAdapters(int count);
    bool AskAdapter(SRB_HAInquiry& adapter, int number) const;
    void AlignTo(const SRB_HAInquiry& adapter);
    bool StepToNextAddress();
    void SendInquiry(int length);
    bool MatchStoredInquiry(const std::string& inquiryTemplate, const std::string& mask, int length) const;
    void SendTimeout();
    void FillRequestBlock(const ScsiRequest& request);
    bool IsPending() const;
    bool WaitForEnd();
    void AbortHungCommand(SDKDriverBaseC* driver);
    void AbandonHungCommand();

    HMODULE m_hLibrary = nullptr; // null: no ASPI here
    SendASPI32CommandFunction m_pSend = nullptr;
    bool m_abAdapters[Adapters]{};
    bool m_bWithUnits = false;
    unsigned m_dwFileVersion = 0, m_dwMaxTransfer = NoLimit;
    int m_lTimeout = 0, m_lSentTimeout = 0;
    ScsiAddress m_Address;
    int m_nNextAddress = 0;    // counts units, targets and adapters
    unsigned m_nAlignment = 1; // of the memory that the adapter reads into
    std::vector<unsigned char> m_InquiryArea;
    Bytes m_Inquiry;
    std::unique_ptr<SRB_ExecSCSICmd> m_pRequest = std::make_unique<SRB_ExecSCSICmd>();
    std::atomic<HANDLE> m_hEvent = nullptr;
    std::atomic<bool> m_bCancelled = false;
};
