// The SCSI adapters and the scanners on them, as wnaspi32.dll offers them.
#include "platform/aspi.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/library_table.h"
#include "platform/reset.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"

namespace {

using platform::Scanner;
using platform::ScannerAddress;

constexpr BYTE OwnId = 7;
constexpr BYTE NoAdapter = 0xFF;

struct HungCommand {
    SRB_ExecSCSICmd* request;
    std::shared_ptr<Scanner> scanner;
    bool stubborn;
    bool aborted = false;
};

// The scanner on the desk is the one that the system is set up for.
std::string ConfiguredProduct() {
    char model[64] = "";
    GetPrivateProfileStringA("TQ7730X", "Model", "", model, sizeof model, "setscan.ini");
    const std::string name = std::string(model).substr(std::string(model).rfind(' ') + 1);
    const bool isKnown = std::ranges::count(platform::Products, name) != 0;
    return isKnown ? name : platform::Products[0];
}

struct Bus {
    std::mutex lock;
    std::map<ScannerAddress, std::shared_ptr<Scanner>> scanners;
    platform::AspiAdapter adapter;
    unsigned timeout = 0;
    std::string hangs; // the name of the command that shall hang
    bool stubborn = false;
    std::vector<HungCommand> hung;

    Bus() { Fill(); }

    void Fill() {
        const auto first = std::make_shared<Scanner>(ConfiguredProduct());
        const char* folder = std::getenv("SCANNER_SHEETS");
        if (folder != nullptr && *folder != '\0') {
            first->AddSheets(platform::SheetsFromFolder(folder));
        }
        scanners = {{ScannerAddress{}, first}};
        adapter = {};
        timeout = 0;
        hangs.clear();
        hung.clear();
    }

    int Adapters() const { return scanners.empty() ? 1 : scanners.rbegin()->first.adapter + 1; }

    bool HasAdapter(int number) const {
        return number == 0 || std::any_of(scanners.begin(), scanners.end(),
                                          [=](const auto& each) { return each.first.adapter == number; });
    }
};

Bus& TheBus() {
    static Bus& bus = *new Bus; // a thread of the host may outlive the program's static objects
    return bus;
}

// The host may look at the status from another thread at any time: it comes last.
void Finish(SRB_ExecSCSICmd& request, BYTE status) {
    const HANDLE event = (request.SRB_Flags & SRB_EVENT_NOTIFY) != 0 ? request.SRB_PostProc : nullptr;
    std::atomic_ref(request.SRB_Status).store(status);
    if (event != nullptr) {
        SetEvent(event);
    }
}

platform::Direction DirectionOf(const SRB_ExecSCSICmd& request) {
    if ((request.SRB_Flags & SRB_DIR_IN) != 0) {
        return platform::Direction::Read;
    }
    return (request.SRB_Flags & SRB_DIR_OUT) != 0 ? platform::Direction::Write : platform::Direction::None;
}

void Run(Scanner& scanner, SRB_ExecSCSICmd& request) {
    if (const int delay = scanner.Delay()) {
        Sleep(static_cast<DWORD>(delay));
    }
    const platform::Outcome outcome = scanner.Execute({request.CDBByte, request.SRB_CDBLen}, DirectionOf(request),
                                                      request.SRB_BufPointer, request.SRB_BufLen);
    request.SRB_HaStat = 0;
    request.SRB_TargStat = outcome.good ? TARGET_GOOD : TARGET_CHECK;
    if (!outcome.good) {
        const std::size_t room = std::min<std::size_t>(request.SRB_SenseLen, sizeof request.SenseArea);
        std::memcpy(request.SenseArea, outcome.sense.data(), std::min(room, outcome.sense.size()));
    }
    Finish(request, outcome.good ? SS_COMP : SS_ERR);
}

void Execute(SRB_ExecSCSICmd& request) {
    Bus& bus = TheBus();
    std::shared_ptr<Scanner> scanner;
    BYTE refusal = 0;
    {
        const std::lock_guard guard(bus.lock);
        const auto found = bus.scanners.find({request.SRB_HaId, request.SRB_Target, request.SRB_Lun});
        if (!bus.HasAdapter(request.SRB_HaId)) {
            refusal = SS_INVALID_HA;
        } else if (found == bus.scanners.end()) {
            refusal = SS_NO_DEVICE;
        } else if (request.SRB_BufLen > bus.adapter.largestTransfer) {
            refusal = SS_BUFFER_TO_BIG;
        } else if (request.SRB_CDBLen > sizeof request.CDBByte) {
            refusal = SS_INVALID_SRB;
        } else {
            scanner = found->second;
            const auto name = Scanner::CommandName({request.CDBByte, request.SRB_CDBLen}, DirectionOf(request),
                                                   {request.SRB_BufPointer, request.SRB_BufLen});
            if (!bus.hangs.empty() && name == bus.hangs) {
                bus.hangs.clear();
                bus.hung.push_back({&request, std::move(scanner), bus.stubborn});
                return;
            }
        }
    }
    refusal != 0 ? Finish(request, refusal) : Run(*scanner, request);
}

void Abort(SRB_Abort& request) {
    Bus& bus = TheBus();
    const std::lock_guard guard(bus.lock);
    const auto command = std::find_if(bus.hung.begin(), bus.hung.end(),
                                      [&](const HungCommand& each) { return each.request == request.SRB_ToAbort; });
    if (command != bus.hung.end()) {
        command->aborted = true;
        if (!command->stubborn) {
            Finish(*command->request, SS_ABORTED);
            bus.hung.erase(command);
        }
    }
    request.SRB_Status = SS_COMP;
}

void InquireAdapter(SRB_HAInquiry& request) {
    Bus& bus = TheBus();
    const std::lock_guard guard(bus.lock);
    if (request.SRB_HaId >= bus.Adapters()) {
        request.SRB_Status = SS_INVALID_HA;
        return;
    }
    const platform::AspiAdapter& adapter = bus.adapter;
    request.HA_Count = static_cast<BYTE>(bus.Adapters());
    request.HA_SCSI_ID = bus.HasAdapter(request.SRB_HaId) ? OwnId : NoAdapter;
    const auto copyText = [](const std::string& text, char(&field)[16]) {
        std::fill(std::begin(field), std::end(field), ' ');
        text.copy(field, sizeof field);
    };
    copyText("ASPI for Win32", request.HA_ManagerId);
    copyText(adapter.identifier, request.HA_Identifier);
    const DWORD words[4] = {adapter.alignmentMask, adapter.largestTransfer, adapter.pages, 0};
    std::memcpy(request.HA_Unique, words, sizeof words);
    request.SRB_Status = SS_COMP;
}

DWORD SendAspiCommand(void* request) {
    auto& header = *static_cast<SRB_Header*>(request);
    header.SRB_Status = SS_PENDING;
    switch (header.SRB_Cmd) {
    case SC_HA_INQUIRY: InquireAdapter(*static_cast<SRB_HAInquiry*>(request)); break;
    case SC_EXEC_SCSI_CMD:
        Execute(*static_cast<SRB_ExecSCSICmd*>(request));
        return SS_PENDING; // its block may belong to another command by now
    case SC_ABORT_SRB: Abort(*static_cast<SRB_Abort*>(request)); break;
    case SC_GETSET_TIMEOUTS: {
        const std::lock_guard guard(TheBus().lock);
        TheBus().timeout = static_cast<SRB_GetSetTimeouts*>(request)->SRB_Timeout;
        header.SRB_Status = SS_COMP;
        break;
    }
    case SC_RESCAN_SCSI_BUS: header.SRB_Status = SS_COMP; break;
    default: header.SRB_Status = SS_INVALID_CMD;
    }
    return header.SRB_Status;
}

DWORD GetAspiSupportInfo() {
    const std::lock_guard guard(TheBus().lock);
    return DWORD{SS_COMP} << 8 | static_cast<DWORD>(TheBus().Adapters());
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({"wnaspi32.dll",
                               platform::SystemFolder,
                               {{"GetASPI32SupportInfo", platform::Export(GetAspiSupportInfo)},
                                {"SendASPI32Command", platform::Export(SendAspiCommand)}}});

} // namespace

namespace platform {

void ResetScanners() {
    {
        const std::lock_guard guard(TheBus().lock);
        TheBus().Fill();
    }
    ResetStillImage();
}

Scanner& TheScanner() {
    const std::lock_guard guard(TheBus().lock);
    return *TheBus().scanners.at({});
}

Scanner& AddScanner(ScannerAddress address, std::string product) {
    const std::lock_guard guard(TheBus().lock);
    return *(TheBus().scanners[address] = std::make_shared<Scanner>(std::move(product)));
}

void RemoveScanner(ScannerAddress address) {
    const std::lock_guard guard(TheBus().lock);
    TheBus().scanners.erase(address);
}

void SetAspiAdapters(AspiAdapter adapter) {
    const std::lock_guard guard(TheBus().lock);
    TheBus().adapter = std::move(adapter);
}

unsigned AspiTimeout() {
    const std::lock_guard guard(TheBus().lock);
    return TheBus().timeout;
}

void HangCommand(std::string name, bool stubborn) {
    const std::lock_guard guard(TheBus().lock);
    TheBus().hangs = std::move(name);
    TheBus().stubborn = stubborn;
}

void FinishHungCommands() {
    std::vector<HungCommand> late;
    {
        const std::lock_guard guard(TheBus().lock);
        late.swap(TheBus().hung);
    }
    for (const HungCommand& command : late) {
        command.aborted ? Finish(*command.request, SS_COMP) : Run(*command.scanner, *command.request);
    }
}

} // namespace platform
