// Records that the driver shares with the host and with the next module of its chain
#pragma once
#include <cstddef>
#include <cstdint>

class SDKDriverBaseC;
struct InstanceRecord;

using ModuleEntry = int (*)(InstanceRecord*, int message, intptr_t parameter1, intptr_t parameter2);

struct ModuleRecord {
    ModuleEntry entry = nullptr; // null: no module
    intptr_t word1 = 0;
    InstanceRecord* instance = nullptr;
    intptr_t word2 = 0;
};
static_assert(sizeof(void*) != 4 || sizeof(ModuleRecord) == 16);

struct InstanceRecord {
    ModuleRecord module;
    unsigned short size;
    unsigned char hostBytes1[26];
    unsigned short pageError; // low word of a packed answer to the paper question
    unsigned char hostBytes2[66];
    int pipeMode;
    unsigned char hostBytes3[416];
    SDKDriverBaseC* driver;
    void* memory;
};
static_assert(sizeof(void*) != 4 ||
              (offsetof(InstanceRecord, pageError) == 44 && offsetof(InstanceRecord, pipeMode) == 112));
static_assert(sizeof(void*) != 4 || (offsetof(InstanceRecord, driver) == 532 && sizeof(InstanceRecord) == 540));
static_assert(sizeof(void*) != 8 || (sizeof(ModuleRecord) == 32 && sizeof(InstanceRecord) == 568));
