#include "driver/helper_library.h"
#include "KorClassLib/shared_library.h"
#include "platform/makers/tarnix.h"
#include "sdklib/setscan_ini.h"

namespace {
struct HelperBuffer {
    int size, bTwainExecBatchSep;
};
static_assert(sizeof(HelperBuffer) == 8);

// Null unless the library is loaded already
template <class Function> Function* FindInHelper(ExportName<Function> function) {
    return FindFunction<Function*>(GetModuleHandleA(tarnix::FileName), function.name);
}
} // namespace

void HelperSetExceptionHandler() {
    if (!IsSetscanOptionOn("ExceptionHandler")) return;
    const HMODULE helper = LoadSharedLibrary(tarnix::FileName); // stays loaded: the handler is part of it
    if (const auto set = FindInHelper(tarnix::TxSetExceptionHandler))
        set(1, 1, 1);
    else if (helper)
        FreeLibrary(helper);
}
void HelperSaveBuffer(bool twainExecBatchSep) {
    HelperBuffer buffer{sizeof buffer, twainExecBatchSep};
    if (const auto save = FindInHelper(tarnix::TxSaveBuffer)) save(&buffer, sizeof buffer);
}
void HelperRestoreBuffer(bool& twainExecBatchSep) {
    HelperBuffer buffer{};
    const auto restore = FindInHelper(tarnix::TxRestoreBuffer);
    if (!restore) return;
    restore(&buffer, sizeof buffer);
    twainExecBatchSep = buffer.bTwainExecBatchSep != 0;
}
bool HelperIsMultiStartChecked() {
    const auto ask = FindInHelper(tarnix::TxIsMultiStartChecked);
    return !ask || ask() != 0;
}
