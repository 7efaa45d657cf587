// What the maker's libraries know of the host program
#pragma once
#include "platform/makers/korchkap.h"

class KorHostInfo : public HostAppInfo {
public:
    KorHostInfo(); // zeros without the library
    static int SetMultiStreamApp(int value);
    static int SetBatchSepApp(int value);
};
