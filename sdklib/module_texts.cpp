// The driver's names, and the texts of its errors
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "platform/module_exports.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include "sdklib/localisation.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"

static constexpr int TEXT_SIZE = 128;

// Everything up to the first dot: a module may have several extensions.
std::string SDKDriverBaseC::GetModuleBaseName() const {
    const std::string file = GetModulePath(platform::DriverModule());
    if (file.empty()) ThrowError(PixError::Software);
    const std::string name = file.substr(file.find_last_of("\\:") + 1);
    return name.substr(0, name.find('.'));
}

std::string SDKDriverBaseC::GetScannerKeyName() {
    SDKTagBaseC* const scanner = FindTagNE(TagId::ScannerID);
    return GetModuleBaseName() + "-" + (scanner ? scanner->GetAscii() : "");
}

// A code is plain, or packed: the code in the high word and in the low one the error id of the module that set it.
std::string SDKDriverBaseC::GetString(int code) {
    if (code >> 16 == -1) code = static_cast<int>(static_cast<unsigned>(code) << 16);
    char text[2 * MAX_PATH] = {};
    const int setBy = code & 0xFFFF;
    if (setBy != 0 && setBy != m_wLastSetError) {
        const ModuleRecord& next = m_aNextModule[m_nLevel];
        const int answer = next.instance && next.entry
                               ? next.entry(next.instance, PixDrv::GetString, code, reinterpret_cast<intptr_t>(text))
                               : -1;
        if (answer >= 0) {
            SDKDebugPrint(MessageLog, "GetString (0x%x string=\"%s\")\n", code, text);
            return text;
        }
        code = setBy << 16;
    }
    std::string result;
    if (LoadStringA(platform::DriverModule(), -(code >> 16), text, TEXT_SIZE) > 0) {
        result = Translate(this, text);
    } else {
        text[0] = 0;
        isis::ErrorText(0, nullptr, code, text, TEXT_SIZE - 1);
        result = text;
    }
    SDKDebugPrint(MessageLog, "GetString (0x%x string=\"%s\")\n", code, result.c_str());
    return result;
}
