#include "driver/host_side/host_info.h"
#include "KorClassLib/optional_library.h"

namespace {
// The library keeps the value for the next driver, so it stays loaded.
int TellHostLibrary(ExportName<int(int)> function, int value) {
    const auto tell = FindFunction<int (*)(int)>(LoadSharedLibrary(korchkap::FileName), function.name);
    return tell ? tell(value) : int(GetLastError());
}
} // namespace

KorHostInfo::KorHostInfo() : HostAppInfo() {
    lSize = sizeof(HostAppInfo);
    const OptionalLibrary library(korchkap::FileName);
    if (const auto ask = library.Find(korchkap::GetApplicationInformationA)) ask(this);
}
int KorHostInfo::SetMultiStreamApp(int value) { return TellHostLibrary(korchkap::SetMultiStreamApp, value); }
int KorHostInfo::SetBatchSepApp(int value) { return TellHostLibrary(korchkap::SetBatchSepApp, value); }
