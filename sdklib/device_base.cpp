#include "sdklib/device_base.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

bool SDKDeviceBaseC::IterateNext(std::string& name, std::string& description) {
    if (m_bIterationDone) return false;
    m_bIterationDone = true;
    name = "None";
    description = "n/a";
    return true;
}

int SDKDeviceBaseC::Read(Bytes buffer) {
    std::ranges::fill(buffer, 0);
    return 0;
}

void SDKDeviceBaseC::CheckError(int code, const unsigned char*) {
    if (code < 0) ThrowError(code);
}
