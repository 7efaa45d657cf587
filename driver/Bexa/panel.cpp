// The operator panel of the scanner: keys, the light in the start button, the counter
#include "driver/Bexa/bexa_commands.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/log/driver_log.h"

namespace {
using PanelData = Command<BexaPanelData>;

PanelData ReadPanel(Driver& driver, int identification = 0) {
    Command<ReadPanelCDB> cdb;
    PanelData panel;
    cdb.Set<"DataTypeQualifier">(identification);
    cdb.Set<"TransferLength">(panel.GetLength());
    driver.ExecuteReadData(cdb, panel);
    return panel;
}

PanelData ReadKeys(Driver& driver, const char* reader) {
    const PanelData panel = ReadPanel(driver);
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
        panel = ReadPanel(*this, request == WithIdentification ? request : 0);
    } catch (int code) {
        if (code != PixError::NoPage) throw;
    }
    const int status = panel.Get<"StartKey">() * PanelStart | panel.Get<"StopKey">() * PanelStop |
                       panel.Get<"NewFileKey">() * PanelSeparation;
    cache.StorePanelStatus(status);
    NotSeparateButton = panel.Get<"MFKey">();
    return status;
}

PanelReadRecord BexaDriver::GetReadPanel() {
    if (!m_bDriverStarted) return {};
    WriteDriverLog("GetReadPanel Start");
    const PanelData panel = ReadKeys(*this, "GetReadPanel");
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
    const PanelData panel = ReadKeys(*this, "ReadOperationPanel");
    return {panel.Get<"PanelCounter">(), panel.Get<"StartLED">(),     panel.Get<"StartKey">(), panel.Get<"StopKey">(),
            panel.Get<"NewFileKey">(),   panel.Get<"CountOnlyKey">(), panel.Get<"MFKey">()};
}

void BexaDriver::SendOperationPanel(const OperationPanelRecord& record) {
    constexpr int PanelDataType = 0x84;
    PanelData panel;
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
