// One command on its way to the scanner, whatever the bus
#pragma once
#include "driver/scsi/command_layout.h"
#include "KorClassLib/critical_section.h"

enum class DataPhase { None, Read, Write };

struct ScsiRequest {
    ConstBytes cdb;
    DataPhase phase = DataPhase::None;
    Bytes data;                         // a write leaves it as it is
    const SDKCmdC* cdbLayout = nullptr; // what the traces name; null: plain bytes
    const SDKCmdC* dataLayout = nullptr;

    static ScsiRequest NoData(const SDKCmdC& cdb) { return {cdb.GetBuffer(), DataPhase::None, {}, &cdb}; }
    static ScsiRequest Read(const SDKCmdC& cdb, Bytes data) { return {cdb.GetBuffer(), DataPhase::Read, data, &cdb}; }
    static ScsiRequest Write(const SDKCmdC& cdb, ConstBytes data) {
        return {cdb.GetBuffer(), DataPhase::Write, {const_cast<unsigned char*>(data.data()), data.size()}, &cdb};
    }
    // The data are a layout themselves. Count 0: all of it.
    static ScsiRequest Read(const SDKCmdC& cdb, SDKCmdC& data, size_t count = 0);
    static ScsiRequest Write(const SDKCmdC& cdb, const SDKCmdC& data, size_t count = 0);
};

// How long the command is that begins with this operation code; PixError::Parameter: that is not known
size_t GetCdbLength(unsigned char operationCode);

// What a bus tells of a command that did not reach its end. Still Image uses the numbers of ASPI for it.
int GetStatusError(unsigned status);

// Held for the whole of a command, its sense data included: one command at a time in this process
CCritSec& GetCommandLock();

// The framework's debug log
void LogRequest(const ScsiRequest& request);
void LogAnswer(const ScsiRequest& request);
void LogInquiry(ConstBytes answer);
