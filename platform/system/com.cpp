// COM, on a system where no component is installed.
#include "platform/windows.h"

namespace {
thread_local int t_Initialised = 0;
}

HRESULT CoInitialize(void*) { return t_Initialised++ == 0 ? S_OK : S_FALSE; }

void CoUninitialize() {
    if (t_Initialised > 0) --t_Initialised;
}

HRESULT CoCreateInstance(const CLSID&, void*, DWORD, const IID&, void** object) {
    *object = nullptr;
    return t_Initialised > 0 ? REGDB_E_CLASSNOTREG : CO_E_NOTINITIALIZED;
}
