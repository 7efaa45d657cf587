#pragma once

// Memory that wnaspi32.dll lends for large transfers. Not every version exports these two functions.

#include "platform/windows.h"

struct ASPI32BUFF {
    BYTE* pointer;
    DWORD length, zeroFill, reserved;
};
static_assert(sizeof(void*) != 4 || sizeof(ASPI32BUFF) == 16);

using ASPI32BufferFunction = BOOL (*)(ASPI32BUFF* buffer); // GetASPI32Buffer and FreeASPI32Buffer
