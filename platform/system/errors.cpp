// Each thread's last error, and the system's texts for errors.
#include "platform/windows.h"

#include <cstdio>

namespace {
thread_local DWORD t_LastError = 0;
}

DWORD GetLastError() { return t_LastError; }
void SetLastError(DWORD error) { t_LastError = error; }

DWORD FormatMessageA(DWORD, const void*, DWORD error, DWORD, LPSTR text, DWORD size, void*) {
    static constexpr struct {
        DWORD error;
        const char* text;
    } Texts[] = {
        {ERROR_SUCCESS, "The operation completed successfully."},
        {ERROR_FILE_NOT_FOUND, "The system cannot find the file specified."},
        {ERROR_PATH_NOT_FOUND, "The system cannot find the path specified."},
        {ERROR_ACCESS_DENIED, "Access is denied."},
        {ERROR_INVALID_HANDLE, "The handle is invalid."},
        {ERROR_NOT_ENOUGH_MEMORY, "Not enough storage is available to process this command."},
        {ERROR_DISK_FULL, "There is not enough space on the disk."},
        {ERROR_MOD_NOT_FOUND, "The specified module could not be found."},
        {ERROR_PROC_NOT_FOUND, "The specified procedure could not be found."},
        {ERROR_TOO_MANY_POSTS, "Too many posts were made to a semaphore."},
    };
    if (size == 0) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    int length = -1;
    for (const auto& known : Texts)
        if (known.error == error) length = std::snprintf(text, size, "%s\r\n", known.text);
    if (length < 0) length = std::snprintf(text, size, "System error %u.\r\n", error);
    if (static_cast<DWORD>(length) < size) return static_cast<DWORD>(length);
    text[0] = 0;
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return 0;
}
