// The panel library without a picture: its window keeps what it is told, and tests play its operator.
#include "platform/library_table.h"
#include "platform/makers/korpanel_operator.h"
#include "platform/reset.h"

#include <deque>
#include <mutex>
#include <thread>
#include <utility>

using namespace platform::panel;

namespace {

constexpr int Viewing = 0x10; // a state beside the phases: the viewer's controls are free

struct Edit {
    int value;
    std::string text;
};

struct Panel : View {
    std::map<PanelControl, Edit> edits; // that the driver has not fetched
    Edit fetched;                       // it reads the text after the call
    int polls = 0;
    std::function<void(int)> whileWaiting;
    std::deque<std::function<int(Viewer&)>> viewers;
    std::vector<std::string> log;
    int largestLog = 0;
};

Panel& ThePanel() {
    static Panel& panel = *new Panel;
    return panel;
}

// The lock is never held while the driver or the operator acts.
std::mutex g_Lock;
template <class Action> auto With(Action action) {
    const std::lock_guard guard(g_Lock);
    return action(ThePanel());
}

int OnPanelThread(const std::function<int()>& action) {
    thread_local bool isPanelThread = false;
    if (isPanelThread) return action();
    int answer = 0;
    std::thread([&] {
        isPanelThread = true;
        answer = action();
    }).join();
    return answer;
}

thread_local PanelScannerInfo t_Told;    // by the driver that will open something on this thread
thread_local PanelScannerInfo t_Scanner; // of the viewer that runs on this thread

bool IsList(PanelControl control) { return control >= PanelControl::ScanSide && control <= PanelControl::Resolution; }

// ---- The window ----

HANDLE CreateWithFlags(const char* name, unsigned flags) {
    const HWND window = CreateWindowExA(0, "KorPanel", name, 0, 40, 40, 240, 160, nullptr, nullptr, nullptr, nullptr);
    With([&](Panel& panel) {
        panel.window = window;
        panel.name = name;
        panel.flags = flags;
        panel.scanner = t_Told;
        panel.state = static_cast<int>(PanelPhase::Idle);
    });
    Send(PanelCommand::Localise, 0, reinterpret_cast<LPARAM>(window));
    return window;
}
HANDLE Create(const char* name) { return CreateWithFlags(name, 0); }

BOOL Destroy(HANDLE handle) {
    With([&](Panel& panel) {
        if (panel.window != handle) return;
        panel.window = nullptr;
        panel.state = panel.buttons = 0;
        panel.controls.clear();
        panel.edits.clear();
    });
    return DestroyWindow(static_cast<HWND>(handle));
}

HWND WindowOf(int kind) {
    return With([=](Panel& panel) { return kind == korpanel::MainWindow ? panel.window : nullptr; });
}

BOOL SetState(HWND, PanelPhase phase) {
    return With([=](Panel& panel) {
        panel.buttons &= phase == PanelPhase::Idle ? ~(PanelStart | PanelStop) : ~PanelStart;
        panel.polls = 0;
        return std::exchange(panel.state, static_cast<int>(phase)) != static_cast<int>(phase);
    });
}

int GetState(HWND, korpanel::Selector selector) {
    if (selector == korpanel::State) return With([](Panel& panel) { return panel.state; });
    const auto [person, poll] = With([](Panel& panel) {
        return std::pair(panel.Phase() == PanelPhase::WaitsForStart ? panel.whileWaiting : nullptr, panel.polls++);
    });
    if (person) OnPanelThread([act = person, poll = poll] { return act(poll), 0; });
    return With([](Panel& panel) { return panel.buttons; });
}

void SetScannerInfo(const PanelScannerInfo* info) { t_Told = *info; }
void ForgetScannerInfo(void* driver) {
    With([=](Panel& panel) {
        if (panel.scanner.driver == driver) panel.scanner = {};
    });
}

BOOL Version(char* text, int size) { return lstrcpynA(text, "1.0", size) != nullptr; }

// ---- The controls ----

void ShowRange(Control& control, const PanelControlInfo& info) {
    if (!IsList(info.control)) {
        const auto& range = *static_cast<const PanelRangeInfo*>(info.range);
        control.minimum = range.minimum;
        control.maximum = range.maximum;
        return;
    }
    const auto* const list = static_cast<const PanelChoiceList*>(info.range);
    const auto* const choices = reinterpret_cast<const PanelChoice*>(list + 1);
    control.choices.clear();
    for (int i = 0; i < list->count; ++i) control.choices.emplace_back(choices[i].text, choices[i].value);
}

void ShowControl(Panel& panel, const PanelControlInfo& info) {
    Control& control = panel.controls[info.control];
    if (info.label) control.label = info.label;
    if (info.fields & PanelField::Enabled) control.isEnabled = info.isEnabled;
    if (info.fields & PanelField::Range && info.range) ShowRange(control, info);
    if (!(info.fields & (PanelField::Value | PanelField::Text))) return;
    const std::string text = info.text ? info.text : "";
    // Between scans the driver tells what the host has set; during one, what the scan began with.
    const bool isOther = info.control == PanelControl::PageSize ? text != control.text : info.value != control.value;
    if (isOther && panel.Phase() == PanelPhase::Idle) panel.edits.erase(info.control);
    control.value = info.value;
    control.text = text;
}

int FetchEdit(Panel& panel, PanelControlInfo& info) {
    if (panel.edits.empty()) return PanelNoMoreChanges;
    const auto edit = panel.edits.extract(panel.edits.begin());
    panel.fetched = edit.mapped();
    info.control = edit.key();
    info.value = panel.fetched.value;
    info.text = panel.fetched.text.c_str();
    return 0;
}

int Notify(void*, PanelNotice notice, WPARAM w, LPARAM l) {
    return With([=](Panel& panel) {
        if (notice == PanelNotice::Control) return ShowControl(panel, *reinterpret_cast<PanelControlInfo*>(l)), 0;
        if (notice == PanelNotice::NextChange) return FetchEdit(panel, *reinterpret_cast<PanelControlInfo*>(l));
        panel.notices.push_back(notice);
        if (notice == PanelNotice::PaperWait) panel.offersSeparation = w != 0;
        if (notice == PanelNotice::Separation && w == 0) panel.buttons &= ~PanelSeparation;
        return notice == PanelNotice::StartsDialog ? int{panel.Phase() == PanelPhase::Idle} : 0;
    });
}

int MakeEdit(PanelControl id, const Edit& edit) {
    const bool isMade = With([&](Panel& panel) {
        Control& control = panel.controls[id];
        if (!control.isEnabled) return false;
        control.value = edit.value;
        control.text = edit.text;
        panel.edits[id] = edit;
        return true;
    });
    const PanelControlInfo info{.control = id, .value = edit.value, .text = edit.text.c_str()};
    return isMade ? Send(PanelCommand::Change, 0, reinterpret_cast<LPARAM>(&info)) : ControlIsOff;
}

// ---- The prescan viewer ----

// The settings are saved first, so that an operator who cancels has changed nothing.
int RunViewer(korpanel::PrescanProc* callback) {
    const auto person = With([](Panel& panel) {
        panel.state = Viewing;
        std::function<int(Viewer&)> next;
        if (!panel.viewers.empty()) {
            next = std::move(panel.viewers.front());
            panel.viewers.pop_front();
        }
        return next;
    });
    Viewer viewer(t_Scanner.driver, callback);
    Send(PanelCommand::SaveSettings);
    int result = viewer.Call(KOR_PRESCAN_READIMAGE);
    if (result == 0) result = viewer.Refresh();
    if (result == 0 && person) result = person(viewer);
    const bool isAccepted = result == 0 || result == korpanel::PrescanImageTaken;
    Send(PanelCommand::RestoreSettings, !isAccepted);
    viewer.Call(KOR_PRESCAN_VIEWFINISH);
    With([](Panel& panel) { panel.edits.clear(); });
    return result;
}
int Prescan(HWND, korpanel::PrescanProc* callback) {
    return OnPanelThread([=, scanner = t_Told] {
        t_Scanner = scanner;
        return RunViewer(callback);
    });
}

// ---- The log ----

int WriteLine(const char* text) {
    return With([=](Panel& panel) { return panel.log.emplace_back(text ? text : ""), 0; });
}
int SetLogFile(const char* name) {
    return With([=](Panel& panel) { return panel.log = {name}, 0; });
}
int GetLogFile(char* name, int size) {
    return With(
        [=](Panel& panel) { return lstrcpynA(name, panel.log.empty() ? "" : panel.log.front().c_str(), size), 0; });
}
int SetLargestLog(int bytes) {
    return With([=](Panel& panel) { return panel.largestLog = bytes, 0; });
}
int GetLargestLog() {
    return With([](Panel& panel) { return panel.largestLog; });
}
int WriteMemory(const void* block, int bytes) {
    return WriteLine(std::string(static_cast<const char*>(block), bytes).c_str());
}
int WriteMessage(void*, WORD message, intptr_t, intptr_t, const int* result) {
    return WriteLine((std::to_string(message) + (result ? " -> " + std::to_string(*result) : "")).c_str());
}
int NameOfConstant(int, char*, int, korpanel::ConstantKind, int) { return -1; }

using platform::Export;
[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({.fileName = korpanel::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {Export(korpanel::CreatePanelA, Create),
                                           Export(korpanel::CreatePanelExA, CreateWithFlags),
                                           Export(korpanel::DestroyPanel, Destroy),
                                           Export(korpanel::GetWindowHandle, WindowOf),
                                           Export(korpanel::ShowPanel, ShowWindow),
                                           Export(korpanel::SetPanelState, SetState),
                                           Export(korpanel::GetPanelState, GetState),
                                           Export(korpanel::SetScannerInfoW, SetScannerInfo),
                                           Export(korpanel::DeleteScannerInfo, ForgetScannerInfo),
                                           Export(korpanel::NotifyPanel, Notify),
                                           Export(korpanel::GetVersionA, Version),
                                           Export(korpanel::PrescanA, Prescan),
                                           Export(korpanel::SetLogFileA, SetLogFile),
                                           Export(korpanel::GetLogFileA, GetLogFile),
                                           Export(korpanel::SetLogMaxSize, SetLargestLog),
                                           Export(korpanel::GetLogMaxSize, GetLargestLog),
                                           Export(korpanel::WriteMemoryLog, WriteMemory),
                                           Export(korpanel::WriteLogA, WriteLine),
                                           Export(korpanel::WriteHandleMessageLog, WriteMessage),
                                           Export(korpanel::GetConstantStringA, NameOfConstant)},
                               .installed = false}); // with it a scan may wait for a person

} // namespace

void platform::ResetPanel() {
    With([](Panel& panel) { panel = {}; });
}

// ---- The operator ----

namespace platform::panel {

View Look() {
    return With([](Panel& panel) -> View { return panel; });
}
std::vector<std::string> Log() {
    return With([](Panel& panel) { return panel.log; });
}

void Press(int buttons) {
    With([=](Panel& panel) {
        int taken = PanelStop;
        if (panel.Phase() == PanelPhase::Idle) taken = 0;
        if (panel.Phase() == PanelPhase::WaitsForStart) taken |= PanelStart;
        if (panel.offersSeparation) taken |= PanelSeparation;
        panel.buttons |= buttons & taken;
    });
    if (buttons & PanelStart) Send(PanelCommand::ButtonPressed, static_cast<WPARAM>(PanelControl::Start));
}

int Change(PanelControl control, int value) { return MakeEdit(control, {value, std::to_string(value)}); }

int Choose(PanelControl list, const std::string& text) {
    View view = Look();
    for (const auto& [offered, value] : view.controls[list].choices)
        if (offered == text) return MakeEdit(list, {value, text});
    return ControlIsOff;
}

int Send(PanelCommand command, WPARAM w, LPARAM l) {
    const auto [scanner, window] =
        With([](Panel& panel) { return std::pair(t_Scanner.driver ? t_Scanner : panel.scanner, panel.window); });
    if (!scanner.commandProc) return ControlIsOff;
    return OnPanelThread([&, &to = scanner, from = window] { return to.commandProc(to.driver, from, command, w, l); });
}

int AskText(PanelTextRequest request) {
    const PanelScannerInfo scanner = Look().scanner;
    request.driver = scanner.driver;
    return scanner.textProc ? OnPanelThread([&] { return scanner.textProc(&request); }) : 0;
}

void WhileWaiting(std::function<void(int poll)> person) {
    With([&](Panel& panel) { panel.whileWaiting = std::move(person); });
}

void UseViewer(std::function<int(Viewer& viewer)> person) {
    With([&](Panel& panel) { panel.viewers.push_back(std::move(person)); });
}

int Viewer::Call(int phase, WPARAM w, LPARAM l) const { return m_Callback(m_Driver, Look().window, phase, w, l); }

// The driver's pixels last until it is called again.
int Viewer::Refresh() {
    header = {};
    const int code = Call(KOR_PRESCAN_FILTERIMAGE, 0, reinterpret_cast<LPARAM>(&header));
    if (code == 0) pixels.assign(header.lpBuffer, header.lpBuffer + header.lSync * header.lHeight);
    header.lpBuffer = nullptr;
    return code;
}

int Viewer::Tick(int& keys) const { return Call(KOR_PRESCAN_TIMER, 0, reinterpret_cast<LPARAM>(&keys)); }

} // namespace platform::panel
