// Records that the driver shares with the host and with the next module of its chain
#pragma once
#include <cstddef>

class SDKDriverBaseC;
struct InstanceRecord;

using ModuleEntry = long (*)(InstanceRecord*, long message, long parameter1, long parameter2);

struct ModuleRecord {
    ModuleEntry entry = nullptr; // null: no module
    long word1 = 0;
    InstanceRecord* instance = nullptr;
    long word2 = 0;
};
static_assert(sizeof(ModuleRecord) == 16);

struct InstanceRecord {
    ModuleRecord module;
    unsigned short size;
    unsigned char hostBytes1[26];
    unsigned short pageError; // low word of a packed answer to the paper question
    unsigned char hostBytes2[66];
    long pipeMode;
    unsigned char hostBytes3[416];
    SDKDriverBaseC* driver;
    void* memory;
};
static_assert(offsetof(InstanceRecord, pageError) == 44 && offsetof(InstanceRecord, pipeMode) == 112);
static_assert(offsetof(InstanceRecord, driver) == 532 && sizeof(InstanceRecord) == 540);
