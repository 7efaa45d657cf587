// The way to a scanner: through Still Image when its connection is named "STI - 0001", else through ASPI
#pragma once
#include "driver/scsi/aspi_device.h"
#include "driver/scsi/sti_context.h"
#include "sdklib/device_base.h"

class StiDevice : public SDKDeviceBaseC {
public:
    static constexpr int SenseLength = 14;

    void Initialize(long flags) override;
    void Terminate() override;
    void RescanBus() override { m_Aspi.RescanBus(); }
    void Open(const std::string& connection) override;
    long SetTimeout(long milliseconds) override { return m_Aspi.SetTimeout(milliseconds); }
    void IterateBegin() override;
    bool IterateNext(std::string& name, std::string& description) override;
    bool Match(const std::string& inquiryTemplate, const std::string& mask, long length) override;
    long Read(Bytes) override { return 0; }
    void CheckError(int code, const unsigned char* request = nullptr) override; // throws the code of a failure
    long GetAspiFileVersion() override { return static_cast<long>(m_Aspi.GetFileVersion()); }

    void Execute(const ScsiRequest& request); // ends in CheckError
    void RequestSense(SDKCmdC& sense) const; // of the command that failed last

    bool IsSti() const { return m_pContext && m_pContext->IsOpen(); }
    void OpenStiDevice(); // the one chosen last; -1111: somebody else has locked it
    void CloseStiDevice();
    void SendEscape(DWORD function, void* in);
    bool IsLargeTransferDevice() { return m_pContext && m_pContext->IsLargeTransferDevice(); }

    int GetHostAdapterId() const { return m_Aspi.GetAddress().adapter; }
    int GetTargetId() const { return m_Aspi.GetAddress().target; }
    unsigned long GetMaxTransfer() const { return m_Aspi.GetMaxTransfer(); }

protected:
    std::string GetAddress() const; // the same for every name of one scanner

private:
    StiContext& GetContext();
    void OpenSti(const std::string& nameEnd);
    bool ProbeSti(const StiDeviceRecord& record);
    int ExecuteSti(const ScsiRequest& request);

    AspiDevice m_Aspi;
    std::unique_ptr<StiContext> m_pContext;
    bool m_bUseAspi = false;
    bool m_bFirstNext = false, m_bStiFound = false, m_bAspiStarted = false;
    size_t m_nNextRecord = 0;
    DWORD m_dwStatus = 0;
    unsigned char m_abSense[SenseLength]{};
};
