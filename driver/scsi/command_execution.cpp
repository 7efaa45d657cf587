// Every command of the driver, whatever form its data have
#include "driver/scsi/run_command.h"
#include "driver/sdk_driver.h"

// A driver that has not started may have been refused: the scanner is another program's.
static void RunCommand(SDK_DRIVERC& driver, const ScsiRequest& request) {
    if (!driver.m_bDriverStarted) ThrowError(PixError::NotStarted);
    RunCommand(driver.m_Device, request);
}

void SDK_DRIVERC::ExecuteCommand(const SDKCmdC& cdb) { RunCommand(*this, ScsiRequest::NoData(cdb)); }
void SDK_DRIVERC::ExecuteRead(const SDKCmdC& cdb, Bytes data) { RunCommand(*this, ScsiRequest::Read(cdb, data)); }
void SDK_DRIVERC::ExecuteReadData(const SDKCmdC& cdb, SDKCmdC& data, int count) {
    RunCommand(*this, ScsiRequest::Read(cdb, data, count));
}
void SDK_DRIVERC::ExecuteReadToBuffer(const SDKCmdC& cdb, SDKMsgDataC& data, int count) {
    const Bytes bytes = data.GetData();
    ExecuteRead(cdb, count == 0 ? bytes : bytes.first(std::min<size_t>(count, bytes.size())));
}
void SDK_DRIVERC::ExecuteWrite(const SDKCmdC& cdb, ConstBytes data) {
    RunCommand(*this, ScsiRequest::Write(cdb, data));
}
void SDK_DRIVERC::ExecuteWriteData(const SDKCmdC& cdb, const SDKCmdC& data, int count) {
    RunCommand(*this, ScsiRequest::Write(cdb, data, count));
}

void SDK_DRIVERC::ExecuteRawCommand(ConstBytes cdb) { RunCommand(*this, {cdb}); }
void SDK_DRIVERC::ExecuteRawRead(ConstBytes cdb, Bytes data) { RunCommand(*this, {cdb, DataPhase::Read, data}); }
void SDK_DRIVERC::ExecuteRawWrite(ConstBytes cdb, ConstBytes data) {
    RunCommand(*this, {cdb, DataPhase::Write, {const_cast<unsigned char*>(data.data()), data.size()}});
}

void SDK_DRIVERC::RequestSense(SDKCmdC& sense) { ReadSense(m_Device, sense); }
