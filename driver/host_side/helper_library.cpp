// The maker's optional helper: it keeps a few bytes for the next driver of the process
#include "driver/sdk_driver.h"
#include "KorClassLib/shared_library.h"

namespace {
constexpr char Helper[] = "tarnix.dll";

struct HelperBuffer {
    int size, bTwainExecBatchSep;
};
static_assert(sizeof(HelperBuffer) == 8);

using BufferFunction = int (*)(HelperBuffer*, int);
} // namespace

void SDK_DRIVERC::HelperSetExceptionHandler() {
    if (!GetPrivateProfileIntA("Options", "ExceptionHandler", 0, "setscan.ini")) return;
    const HMODULE helper = LoadSharedLibrary(Helper); // stays loaded: the handler is part of it
    if (const auto set = FindFunction<int (*)(int, int, int)>(helper, "TxSetExceptionHandler"))
        set(1, 1, 1);
    else if (helper)
        FreeLibrary(helper);
}
void SDK_DRIVERC::HelperSaveBuffer() {
    HelperBuffer buffer{sizeof buffer, m_bTwainExecBatchSep};
    if (const auto save = FindFunction<BufferFunction>(GetModuleHandleA(Helper), "TxSaveBuffer"))
        save(&buffer, sizeof buffer);
}
void SDK_DRIVERC::HelperRestoreBuffer() {
    HelperBuffer buffer{};
    const auto restore = FindFunction<BufferFunction>(GetModuleHandleA(Helper), "TxRestoreBuffer");
    if (!restore) return;
    restore(&buffer, sizeof buffer);
    m_bTwainExecBatchSep = buffer.bTwainExecBatchSep != 0;
}
bool SDK_DRIVERC::HelperIsMultiStartChecked() {
    const auto ask = FindFunction<int (*)()>(GetModuleHandleA(Helper), "TxIsMultiStartChecked");
    return !ask || ask() != 0;
}
