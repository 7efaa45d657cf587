#include "driver/tagdefs/scan_type.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"

int ScanTypeC::Read(int) {
    switch (driver.DocumentPlace) {
    case FlatbedPlace: return Flatbed;
    case FeederPlace: return driver.ScanningSide == 1 ? Duplex : Feeder;
    default: return Automatic;
    }
}
void ScanTypeC::WriteOwn(int index, const int& value) {
    WriteDriverLogF("ScanType.SetLong(%d)", value);
    if (driver.m_bScanTypeLocked) return WriteDriverLog("ScanType NoChange");
    switch (value) {
    case Automatic: driver.DocumentPlace = AnyPlace; break;
    case Flatbed: driver.DocumentPlace = FlatbedPlace; break;
    case Feeder:
        driver.DocumentPlace = FeederPlace;
        if (driver.ScanningSide == 1) driver.ScanningSide = 0;
        break;
    case Duplex:
        driver.DocumentPlace = FeederPlace;
        driver.ScanningSide = 1;
        break;
    default: break;
    }
    Store(index, Get(index));
}

// Manual feeding has no type of its own: the host sees the feeder, and leaves it when it chooses the flatbed.
int ScanTypeC::GetLongManualFeed(int index) {
    const int type = Get(index);
    return driver.ManualFeedEx != 0 && (type == Automatic || type == Flatbed) ? Feeder : type;
}
void ScanTypeC::SetLongManualFeed(int index, int value) {
    CheckIndex(index);
    const ChangesOf own(*this);
    if (GetLongManualFeed(index) != Get(index)) {
        if (value == Feeder) return;
        if (value == Flatbed) driver.ManualFeedEx = 0;
    }
    SetLong(index, value);
}
