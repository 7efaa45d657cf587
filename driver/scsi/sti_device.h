// The way to a scanner: through Still Image when its connection is named "STI - 0001", else through ASPI
#pragma once
#include "driver/scsi/aspi_device.h"
#include "driver/scsi/sti_context.h"
#include "sdklib/device_base.h"

class StiDevice : public SDKDeviceBaseC {
public:
    void Initialize(int flags) override;
    void Terminate() override;
    void RescanBus() override { m_Aspi.RescanBus(); }
    void Open(const std::string& connection) override;
    int SetTimeout(int milliseconds) override { return m_Aspi.SetTimeout(milliseconds); }
    void IterateBegin() override;
    bool IterateNext(std::string& name, std::string& description) override;
    bool Match(const std::string& inquiryTemplate, const std::string& mask, int length) override;
    int Read(Bytes) override { return 0; }
    void CheckError(int code, const unsigned char* request = nullptr) override; // throws the code of a failure
    int GetAspiFileVersion() override { return static_cast<int>(m_Aspi.GetFileVersion()); }

    void Execute(const ScsiRequest& request); // ends in CheckError
    void RequestSense(SDKCmdC& sense) const;  // of the command that failed last
    void CancelCommand() { m_Aspi.Cancel(); } // another thread's, unless it ends soon

    bool IsSti() const { return !m_bUseAspi && m_pContext && m_pContext->IsOpen(); }
    void CloseStiDevice(); // for another program
    void OpenStiDevice();  // PixError::NoConnection: it still has it, and each command tries again
    void NotifySti();      // that this driver has it
    void SendEscape(DWORD function, void* in);

    ScsiAddress GetScsiAddress() const { return m_Aspi.GetAddress(); }
    int GetHostAdapterId() const { return m_Aspi.GetAddress().adapter; }
    int GetTargetId() const { return m_Aspi.GetAddress().target; }
    unsigned GetMaxTransfer() const { return m_Aspi.GetMaxTransfer(); } // over ASPI no command carries more
    int AskMaxTransfer(int hostAdapter); // what the device or the adapter says; 0 or less: nothing of use

protected:
    std::string GetAddress() const; // the same for every name of one scanner

private:
    enum class Probe { Missing, Locked, Found };

    const std::vector<StiDeviceRecord>& FindStiDevices();
    void OpenSti(const std::string& connection);
    void OpenChosen();
    void TakeBack();
    Probe ProbeSti(const StiDeviceRecord& record);
    void ExecuteSti(const ScsiRequest& request);
    void SendRecord(const ScsiRequest& request);
    const unsigned char* GetStatus() const; // as CheckError takes it

    AspiDevice m_Aspi;
    std::unique_ptr<StiContext> m_pContext;
    StiDeviceRecord m_Lent; // to another program
    bool m_bUseAspi = false;
    bool m_bFirstNext = false, m_bStiFound = false, m_bAspiStarted = false;
    size_t m_nNextRecord = 0;
    DWORD m_dwStatus = 0;
    unsigned char m_abSense[64]{};
};
