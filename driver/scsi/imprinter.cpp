// The imprinter's last text, and its counters between two starts of the driver
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/named_entries.h"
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

static constexpr char CounterEntry[] = "Endorser";
static NamedEntries EntriesOf(SDK_DRIVERC& driver) { return NamedEntries(MakerKey + driver.GetScannerKeyName()); }

void SDK_DRIVERC::SaveEndorserCounters() {
    int count = 0;
    int counters[] = {EndorserIncStart, EndorserIncStart2};
    if (!GetEndorserCounterDigits(count, counters[0], counters[1])) return;
    const int result = EntriesOf(*this).Save(CounterEntry, [&](CRegistryKey& key) {
        int written = ERROR_SUCCESS;
        for (int i = 0; i < count && written == ERROR_SUCCESS; ++i)
            written = key.SetDword(counters[i], ("Counter" + std::to_string(i + 1)).c_str());
        return written;
    });
    if (result != ERROR_SUCCESS) ThrowError(PixError::CannotWrite);
}

void SDK_DRIVERC::LoadEndorserCounters() {
    CRegistryKey key;
    if (m_ScannerState.Is(bScan) || EntriesOf(*this).Open(key, CounterEntry) != 0) return;
    DWORD counter1 = 0, counter2 = 0;
    const bool hasFirst = key.QueryDword(counter1, "Counter1") == 0;
    const bool hasSecond = key.QueryDword(counter2, "Counter2") == 0;
    if (!hasFirst && !hasSecond) return;
    try {
        DefineImprinter(counter1, counter2);
    } catch (int) { // it counts on from where it is
    }
}
