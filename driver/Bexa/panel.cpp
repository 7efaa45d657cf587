// The operator panel of the scanner: keys, the light in the start button, the counter
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"

namespace {
using PanelData = Command<BexaPanelData>;

PanelData ReadPanel(Driver& driver, const char* dataName, int identification = 0) {
    Command<ReadPanelCDB> cdb;
    PanelData panel(dataName);
    cdb.Set<"DataTypeQualifier">(identification);
    cdb.Set<"TransferLength">(panel.GetLength());
    driver.ExecuteReadData(cdb, panel);
    return panel;
}

PanelData ReadKeys(Driver& driver, const char* reader, const char* dataName) {
    const PanelData panel = ReadPanel(driver, dataName);
    driver.NotePanelKeys(reader, panel.Get<"StartKey">(), panel.Get<"StopKey">());
    return panel;
}
} // namespace

// The scanner is asked once a second at most. Without paper there is nothing to press.
int BexaDriver::GetScannerStatus(int request) {
    constexpr int WithIdentification = 256;
    ScannerCache& cache = m_Device.GetCache();
    if (const auto known = cache.GetPanelStatus()) return *known;
    PanelData panel;
    try {
        panel = ReadPanel(*this, BexaPanelData.name, request == WithIdentification ? request : 0);
    } catch (int code) {
        if (code != PixError::NoPage) throw;
    }
    NotePanelKeys("GetScannerStatus", panel.Get<"StartKey">(), panel.Get<"StopKey">());
    const int status = panel.Get<"StartKey">() * PanelStart | panel.Get<"StopKey">() * PanelStop |
                       panel.Get<"NewFileKey">() * PanelSeparation;
    cache.StorePanelStatus(status);
    NotSeparateButton = panel.Get<"MFKey">();
    return status;
}

PanelReadRecord BexaDriver::GetReadPanel() {
    WriteDriverLog("GetReadPanel Start");
    if (!m_bDriverStarted) return {};
    const PanelData panel = ReadKeys(*this, "GetReadPanel", "ReadCDBData");
    PanelReadRecord record;
    record.StartKey = panel.Get<"StartKey">();
    record.StopKey = panel.Get<"StopKey">();
    record.NewFileKey = panel.Get<"NewFileKey">();
    record.CountOnlyKey = panel.Get<"CountOnlyKey">();
    record.MFKey = panel.Get<"MFKey">();
    record.StartLED = panel.Get<"StartLED">();
    record.PanelCounter = panel.Get<"PanelCounter">();
    WriteDriverLog("GetReadPanel End");
    return record;
}

OperationPanelRecord BexaDriver::ReadOperationPanel() {
    const PanelData panel = ReadKeys(*this, "ReadOperationPanel", "ReadData");
    return {panel.Get<"PanelCounter">(), panel.Get<"StartLED">(),     panel.Get<"StartKey">(), panel.Get<"StopKey">(),
            panel.Get<"NewFileKey">(),   panel.Get<"CountOnlyKey">(), panel.Get<"MFKey">()};
}

void BexaDriver::SendOperationPanel(const OperationPanelRecord& record) {
    PanelData panel("SendData");
    panel.Set<"NewFileKey">(record.NewFileKey != 0);
    panel.Set<"CountOnlyKey">(record.CountOnlyKey != 0);
    panel.Set<"MFKey">(record.MFKey != 0);
    panel.Set<"StartLED">(record.StartLED != 0);
    panel.Set<"PanelCounter">(record.PanelCounter);
    Command<SendPanelCDB> cdb;
    cdb.Set<"DataTypeCode">(PanelDataType);
    ExecuteWriteData(cdb, panel);
}

// Before a page. Whoever comes while the panel is being read goes on without it.
void BexaDriver::ScanReadPanel() {
    WriteDriverLog("ScanReadPanel Start");
    SDK_DRIVERC::ScanReadPanel();
    if (m_Device.IsNoDevice()) {
        const CCritSecLock lock(m_csReadPanel);
        m_PanelRead.Store({});
    } else if (!m_bReadingPanel.exchange(true)) {
        struct Done {
            std::atomic<bool>& reading;
            ~Done() { reading = false; }
        } const done{m_bReadingPanel};
        const CCritSecLock lock(m_csReadPanel);
        try {
            const PanelReadRecord panel = GetReadPanel();
            m_PanelRead.Store(panel);
            if (m_bDriverStarted) NotSeparateButton = panel.MFKey != 0;
        } catch (int) {
            WriteDriverLog("ScanReadPanel Error End");
            return;
        }
    }
    WriteDriverLog("ScanReadPanel End");
}

// ---- While the driver waits for its operator ----

namespace {
// The light in the start key asks for the operator. A scanner that refuses it keeps nobody waiting.
class StartLight {
public:
    explicit StartLight(Driver& driver) : m_Driver(driver), m_Before(Exchange(1)) {}
    StartLight(const StartLight&) = delete;
    ~StartLight() {
        if (m_Before) Exchange(*m_Before);
    }

private:
    std::optional<int> Exchange(int light) {
        try {
            return m_Driver.ExchangePanelValue(light);
        } catch (...) {
            return {};
        }
    }

    Driver& m_Driver;
    const std::optional<int> m_Before;
};

int LoadSheet(Driver& driver) { // 0 or the code
    try {
        driver.ObjectPosition(SheetMove::Load);
        return 0;
    } catch (int code) {
        return code;
    }
}

bool IsPaperInFeeder(Driver& driver) {
    try {
        return driver.GetReadPaperCheck();
    } catch (int) {
        return false;
    }
}

// The operator has TagScanWait seconds to put the stack straight.
bool HasPaperSettled(Driver& driver, DWORD now) {
    std::optional<DWORD>& seen = driver.m_dwPaperSeenTick;
    if (!IsPaperInFeeder(driver)) return seen.reset(), false;
    if (!seen) seen = now;
    if (now - *seen <= DWORD(int(driver.TagScanWait)) * 1000) return false;
    seen.reset();
    return true;
}

// True also for a sheet that jammed on its way in: the scan tells the host of it.
bool TakeSheetIn(Driver& driver, int keys, DWORD now) {
    driver.CheckSheetLost(); // no sheet is in: forgets how the last one was lost
    if (keys & PanelStart && LoadSheet(driver) != PixError::NoPage) return true;
    if (driver.ManualFeedEx == ManualFeeding) return driver.ProbeObjectPosition();
    if (driver.ManualFeedEx != AutomaticFeeding || !HasPaperSettled(driver, now)) return false;
    return LoadSheet(driver) == 0 || driver.m_nSheetLostBy != 0;
}
} // namespace

int BexaDriver::WaitOnPanel(int interval) {
    const StartLight light(*this);
    return SDK_DRIVERC::WaitOnPanel(interval);
}

// No sheet is taken in before the keys were seen up: the wait would not count it, and it would leave unscanned.
int BexaDriver::PollPaperFeed() {
    const DWORD now = GetTickCount();
    int keys = 0;
    try {
        keys = GetScannerStatus(0);
    } catch (int) { // the operator may be clearing a jam
    }
    if (ManualFeedEx == StandardFeeding) ManualFeedEx = AutomaticFeeding; // the key for feeding by hand was let go

    if (m_Keys.TakeStart()) keys |= PanelStart; // another thread has read it
    if (m_Keys.IsStopPressed()) {
        keys = PanelStop;
    } else if (m_bFirstPanelPoll) {
        m_bFirstPanelPoll = keys & (PanelStart | PanelStop);
    } else {
        m_bPageFed = TakeSheetIn(*this, keys, now); // the feeder may be empty now, and yet there is a sheet
        keys = (keys & PanelSeparation) | (m_bPageFed ? PanelStart : 0);
    }
    return m_bEnding ? keys | PanelStop : keys;
}

// An open dialog shows the settings: they must not change under the user's hands.
int BexaDriver::PollPanel() {
    if (!m_hDialog) ScanReadPanel();
    return 0;
}

void BexaDriver::Prescan() {
    const StartLight light(*this);
    SDK_DRIVERC::Prescan();
}

// The scanner's keys work the viewer too.
int BexaDriver::CheckPrescanStop(int& status) {
    if (const int code = SDK_DRIVERC::CheckPrescanStop(status)) return code;
    try {
        status = GetScannerStatus(0);
    } catch (int code) {
        status = 0;
        return code;
    }
    TestUnitReady();
    return 0;
}
