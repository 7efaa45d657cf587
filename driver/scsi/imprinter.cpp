// The imprinter's last text, and its counters between two starts of the driver
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/named_entries.h"
#include <algorithm>
#include <array>
#include <optional>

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

static NamedEntries EntriesOf(SDK_DRIVERC& driver) { return NamedEntries(MakerKey + driver.GetScannerKeyName()); }

static constexpr char CounterEntry[] = "Endorser";
static constexpr const char* CounterNames[] = {"Counter1", "Counter2"};
using Counters = std::array<std::optional<DWORD>, std::size(CounterNames)>;

static Counters GetStoredCounters(SDK_DRIVERC& driver) {
    Counters counters;
    CRegistryKey key;
    if (EntriesOf(driver).Open(key, CounterEntry) != ERROR_SUCCESS) return counters;
    for (size_t i = 0; i < counters.size(); ++i)
        if (DWORD value = 0; key.QueryDword(value, CounterNames[i]) == ERROR_SUCCESS) counters[i] = value;
    return counters;
}

int SDK_DRIVERC::SaveEndorserCounters() {
    int count = 0, counter1 = EndorserIncStart, counter2 = EndorserIncStart2;
    if (!GetEndorserCounterDigits(count, counter1, counter2)) return 0;
    Counters counters;
    if (count >= 1) counters[0] = counter1;
    if (count == 2) counters[1] = counter2;
    const bool isStored = counters == GetStoredCounters(*this); // a scan that prints no numbers writes nothing
    const int result = isStored ? ERROR_SUCCESS : EntriesOf(*this).Save(CounterEntry, [&](CRegistryKey& key) {
        int written = ERROR_SUCCESS;
        for (size_t i = 0; i < counters.size() && written == ERROR_SUCCESS; ++i)
            if (counters[i]) written = key.SetDword(*counters[i], CounterNames[i]);
        return written;
    });
    m_bStoredCountersAreOld = result != ERROR_SUCCESS;
    return m_bStoredCountersAreOld ? PixError::CannotWrite : 0;
}

void SDK_DRIVERC::LoadEndorserCounters() {
    if (m_ScannerState.Is(bScan) || m_bStoredCountersAreOld) return;
    const auto [counter1, counter2] = GetStoredCounters(*this);
    if (!counter1 && !counter2) return;
    try {
        DefineImprinter(counter1.value_or(0), counter2.value_or(0));
    } catch (int) { // it counts on from where it is
    }
}
