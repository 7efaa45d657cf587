// The keys, settings and counter of the scanner's operator panel
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/scsi/panel_items.h"
#include "driver/sdk_driver.h"

// ---- Reading ----

void PanelReadCache::Store(const PanelReadRecord& state) {
    m_State = state;
    m_dwStamp = GetTickCount();
    m_bValid = true;
}
bool PanelReadCache::IsFresh() {
    constexpr unsigned Second = 1000;
    return m_bValid = m_bValid && GetTickCount() - m_dwStamp < Second;
}

PanelReadRecord SDK_DRIVERC::GetReadPanel() {
    WriteDriverLog("GetReadPanel Start");
    if (!m_bDriverStarted) return {};
    if (m_PanelRead.IsFresh()) return m_PanelRead.GetStored();
    Command<ReadPanelCDB> cdb;
    Command<ReadPanelData> data;
    cdb.Set<"TransferLength">(data.GetLength());
    ExecuteReadData(cdb, data);

    PanelReadRecord state{.StartKey = data.Get<"StartKey">(),
                          .StopKey = data.Get<"StopKey">(),
                          .AE = data.Get<"AE">(),
                          .NPNegative = data.Get<"NPNegative">(),
                          .NPPositive = data.Get<"NPPositive">(),
                          .NPAuto = data.Get<"NPAuto">(),
                          .BorderNone = data.Get<"BorderNone">(),
                          .BorderFraming = data.Get<"BorderFraming">(),
                          .BorderErase = data.Get<"BorderErase">(),
                          .BorderMargin = data.Get<"BorderMargin">()};
    state.Brightness = data.Get<"Brightness">();
    state.AEIntensity = data.Get<"AEIntensity">();
    state.NumberOfPages = data.Get<"NumberOfPages">();
    state.Rotation = data.Get<"Rotation">();
    NotePanelKeys("GetReadPanel", state.StartKey, state.StopKey);
    m_PanelRead.Store(state);
    WriteDriverLog("GetReadPanel End");
    return state;
}

void SDK_DRIVERC::NotePanelKeys(const char* reader, bool startKey, bool stopKey) {
    if (startKey) {
        WriteDriverLogF("%s StartKey Check  StartKey ON", reader);
        m_Keys.NoteStart();
    }
    if (!stopKey) return;
    WriteDriverLogF("%s StopKey Check  StopKey ON", reader);
    m_Keys.NoteStop();
}

// ---- Locking the keys ----

static constexpr int AllKeys = 0xFE0007;

template <const auto& Layout> static Command<Layout> KeysOf(int keys) {
    Command<Layout> data;
    data.template Set<"StartKey">(keys & 0x1 ? 1 : 0);
    data.template Set<"StopKey">(keys & 0x2 ? 1 : 0);
    data.template Set<"AEKey">(keys & 0x4 ? 1 : 0);
    data.template Set<"MinusKey">(keys & 0x20000 ? 1 : 0);
    data.template Set<"PlusKey">(keys & 0x40000 ? 1 : 0);
    data.template Set<"BorderKey">(keys & 0x80000 ? 1 : 0);
    data.template Set<"LightenKey">(keys & 0x100000 ? 1 : 0);
    data.template Set<"DarkenKey">(keys & 0x200000 ? 1 : 0);
    data.template Set<"NPKey">(keys & 0x400000 ? 1 : 0);
    data.template Set<"Rotation">(keys & 0x800000 ? 1 : 0);
    return data;
}

static void SetLockKey(Driver& d, int keys) {
    if (!d.m_bDriverStarted || !d.m_bKeyLocked) return;
    WriteDriverLog("before SetLockKey");
    try {
        d.ExecuteWriteData(Command<LockKeyCDB>(), KeysOf<LockKeyCDBData>(keys));
    } catch (int) {
        WriteDriverLog("error SetLockKey");
        throw;
    }
    WriteDriverLog("after SetLockKey");
}

static void SetUnlockKey(Driver& d, int keys) {
    if (!d.m_bDriverStarted || !d.m_bKeyLocked) return;
    const auto data = KeysOf<UnlockKeyCDBData>(keys);
    WriteDriverLog("before SetUnlockKey");
    try {
        d.ExecuteWriteData(Command<UnlockKeyCDB>(), data);
        WriteDriverLog("after SetUnlockKey");
    } catch (int) { // nobody could use the panel any more
        WriteDriverLog("SetUnlockKey error");
        d.ExecuteWriteData(Command<UnlockKeyCDB>(), data);
    }
}

// ---- Settings ----

namespace {

// Puts the setting into the panel's state; false: it is there already, or there is no such item. Of the border's and of
// the negative's kinds just one is chosen.
bool ChangeSetting(PanelReadRecord& panel, int item, unsigned char value) {
    const auto set = [value](auto& field, unsigned char newValue) {
        const bool changes = field != value;
        if (changes) field = newValue;
        return changes;
    };
    const auto choose = [value](int& field, std::initializer_list<int*> group) {
        if (field == value) return false;
        if (value != 0) {
            for (int* const each : group) *each = 0;
            field = 1;
        }
        return true;
    };
    const auto border = {&panel.BorderMargin, &panel.BorderErase, &panel.BorderFraming, &panel.BorderNone};
    const auto negative = {&panel.NPAuto, &panel.NPPositive, &panel.NPNegative};
    switch (item) {
    case AEItem: return set(panel.AE, value != 0);
    case BorderMarginItem: return choose(panel.BorderMargin, border);
    case BorderEraseItem: return choose(panel.BorderErase, border);
    case BorderFramingItem: return choose(panel.BorderFraming, border);
    case BorderNoneItem: return choose(panel.BorderNone, border);
    case NPAutoItem: return choose(panel.NPAuto, negative);
    case NPPositiveItem: return choose(panel.NPPositive, negative);
    case NPNegativeItem: return choose(panel.NPNegative, negative);
    case BrightnessItem: return set(panel.Brightness, value);
    case AEIntensityItem: return set(panel.AEIntensity, value);
    default: return false;
    }
}

} // namespace

static void SendPanel(Driver& d, const PanelReadRecord& panel) {
    Command<SendPanelCDB> cdb;
    cdb.Set<"DataTypeCode">(PanelDataType);
    Command<SendPanelData> data;
    data.Set<"AE">(panel.AE);
    data.Set<"BorderMargin">(panel.BorderMargin);
    data.Set<"BorderErase">(panel.BorderErase);
    data.Set<"BorderFraming">(panel.BorderFraming);
    data.Set<"BorderNone">(panel.BorderNone);
    data.Set<"NPAuto">(panel.NPAuto);
    data.Set<"NPPositive">(panel.NPPositive);
    data.Set<"NPNegative">(panel.NPNegative);
    data.Set<"Brightness">(panel.Brightness);
    data.Set<"AEIntensity">(panel.AEIntensity);
    data.Set<"PanelCounter">(panel.PanelCounter);
    WriteDriverLog("before Send");
    try {
        d.ExecuteWriteData(cdb, data);
    } catch (int) {
        WriteDriverLog("Send error");
        throw;
    }
    WriteDriverLog("after Send");
}

// The counter goes with the keys' lamps and latches: they are sent back as they were read.
static void SetPanelCounter(Driver& d, int counter) {
    const CCritSecLock lock(d.m_csPanelValue);
    OperationPanelRecord panel = d.ReadOperationPanel();
    if (panel.PanelCounter == counter) return;
    panel.PanelCounter = counter;
    d.SendOperationPanel(panel);
}

void SDK_DRIVERC::SendPanelSetting(int item, int value, int counter) {
    if (!m_bDriverStarted) return;
    SetLockKey(*this, AllKeys);
    if (item == CounterItem)
        SetPanelCounter(*this, counter);
    else if (PanelReadRecord panel = GetReadPanel(); ChangeSetting(panel, item, static_cast<unsigned char>(value)))
        SendPanel(*this, panel);
    SetUnlockKey(*this, AllKeys);
}

int SDK_DRIVERC::ExchangePanelField(int OperationPanelRecord::*field, int value) {
    const CCritSecLock lock(m_csPanelValue);
    OperationPanelRecord panel = ReadOperationPanel();
    const int before = std::exchange(panel.*field, value);
    SendOperationPanel(panel);
    return before;
}
int SDK_DRIVERC::ExchangePanelValue(int startLed) {
    return ExchangePanelField(&OperationPanelRecord::StartLED, startLed);
}
