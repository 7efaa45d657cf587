// The short commands around a scan
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"
#include "sdklib/setscan_ini.h"

int BexaDriver::TestUnitReadyWait() {
    for (DWORD pause = 100; pause <= 800; pause *= 2) {
        if (const int answer = TestUnitReady(); answer != PixError::NotReady) return answer;
        Sleep(pause);
    }
    return PixError::NotReady;
}

void BexaDriver::ModeSelect() {
    Command<ModeSelectUnitsPage> units;
    units.Set<"MeasurementUnitDivisor">(m_wBaseResolution);
    ExecuteWriteData(Command<ModeSelectCDB>(), units);
    WriteDriverLog("ModeSelect");
}

// For trials, the operator can say after each load that there was no sheet.
static bool ConfirmsPaper(const SDKDriverBaseC& driver) {
    if (ReadSetscanNumber(driver, "ObjectPosition", 0) == 0) return true;
    return MessageBoxA(GetActiveWindow(), "Paper is detected. Really?", "ObjectPosition", MB_YESNO) == IDYES;
}

void BexaDriver::ObjectPosition(SheetMove move) {
    Command<ObjectPositionCDB> cdb;
    cdb.Set<"PositionFunction">(static_cast<int>(move));
    WriteDriverLog("SCSI ObjectPosition Start");
    ExecuteCommand(cdb);
    if (move != SheetMove::Eject && !m_ScannerState.Is(bScan) && !ConfirmsPaper(*this)) ThrowError(PixError::NoPage);
    WriteDriverLog("SCSI ObjectPosition End");
}

void BexaDriver::ScanCommand(bool bothSides, bool front) {
    const int windows = bothSides ? 2 : 1;
    Command<ScanCDB> cdb;
    cdb.Set<"TransferLength">(windows);
    Command<::ScanData> list;
    list.Set<"Front">(bothSides || front ? 0 : 1);
    ExecuteWriteData(cdb, list, windows);
}

void BexaDriver::StopBatch() { ExecuteCommand(Command<BexaStopBatchCDB>()); }

// ---- No scan needs these ----

void BexaDriver::SendInitialSettings() {
    ModeSelect();
    SetDefaultWindow();
}

// Larger than the sheet by so much; the back has the front's margins.
void BexaDriver::AmountOfMargin() {
    if (!m_bFront) return;
    Command<AmountOfMarginCDBData> margins;
    try {
        ExecuteReadData(Command<AmountOfMarginCDB>(), margins);
    } catch (int code) {
        WriteDriverLog("SCSI READ Command ERROR!!!!  -->>  AmountOfMargin");
        ThrowError(code);
    }
    WriteDriverLogF("SCSI READ Command   -->>  AmountOfMargin  LeftMargin = %d : TopMargin = %d : RightMargin = %d : "
                    "BottomMargin = %d",
                    int(margins.Get<"LeftMargin">()), int(margins.Get<"TopMargin">()),
                    int(margins.Get<"RightMargin">()), int(margins.Get<"BottomMargin">()));
    WriteDriverLog("SCSI READ Command   -->>  AmountOfMargin Data Read END");
}
