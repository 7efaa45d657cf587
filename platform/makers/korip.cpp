// Image processing of the filter steps. A grey page needs no function of it, but the library must load.
#include "platform/library_table.h"

[[maybe_unused]] static const bool registered = platform::RegisterLibrary({"korip.dll", platform::SharedFiles, {}});
