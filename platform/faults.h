#pragma once

// The faults that tests ask for, as the platform's own functions see them.

#include "platform/testing.h"

namespace platform {

bool AllocationFails();

// The error that the next call of this kind shall give, taken once; 0: none.
DWORD TakeFault(FileCall call);
LONG TakeFault(RegistryCall call);

} // namespace platform
