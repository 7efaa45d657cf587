// The imprinter's last text, and its counters between two starts of the driver
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/registry_key.h"
#include <algorithm>

std::string SDK_DRIVERC::ReadImprinterData() {
    Command<ImprinterReadCDBData> data;
    try {
        ExecuteReadData(Command<ImprinterReadCDB>(), data);
    } catch (int) {
        WriteDriverLog("SCSI READ Command ERROR!!!!  -->>  ImprinterDataReadCDB");
        throw;
    }
    const Bytes text = data.GetBytes<"String">(); // without a zero when it fills the field
    return {text.begin(), std::ranges::find(text, 0)};
}

static std::string GetCounterKey(SDK_DRIVERC& driver) { return MakerKey + driver.GetScannerKeyName() + "\\Endorser"; }

void SDK_DRIVERC::SaveEndorserCounters() {
    int count = 0;
    int counters[] = {EndorserIncStart, EndorserIncStart2};
    CRegistryKey key;
    if (!GetEndorserCounterDigits(count, counters[0], counters[1])) return;
    if (key.Create(HKEY_CURRENT_USER, GetCounterKey(*this), nullptr, KEY_WRITE) != 0) return;
    for (int i = 0; i < 2; ++i) {
        const std::string name = "Counter" + std::to_string(i + 1);
        if (i < count)
            key.SetDword(counters[i], name.c_str());
        else
            key.DeleteValue(name.c_str()); // the text has no such counter
    }
}

void SDK_DRIVERC::LoadEndorserCounters() {
    CRegistryKey key;
    if (m_ScannerState.Is(bScan) || key.Open(HKEY_CURRENT_USER, GetCounterKey(*this)) != 0) return;
    DWORD counter1 = 0, counter2 = 0;
    const bool hasFirst = key.QueryDword(counter1, "Counter1") == 0;
    const bool hasSecond = key.QueryDword(counter2, "Counter2") == 0;
    if (!hasFirst && !hasSecond) return;
    try {
        DefineImprinter(counter1, counter2);
    } catch (int) { // it counts on from where it is
    }
}
