#include "driver/helper_library.h"
#include "KorClassLib/shared_library.h"
#include "platform/makers/tarnix.h"
#include "sdklib/setscan_ini.h"

namespace {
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
bool HelperIsMultiStartChecked() {
    const auto ask = FindInHelper(tarnix::TxIsMultiStartChecked);
    return !ask || ask() != 0;
}
