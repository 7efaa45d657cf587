// The two runtimes of the scanning interface that the driver module is linked to. The number behind a function is
// its ordinal there.
#pragma once
#include <cstddef>
#include <cstdint>

// Both are declared in sdklib/dispatch/module_record.h; the runtimes know only that a module record has four words:
// entry function, one unused, instance, one unused.
struct InstanceRecord;
struct ModuleRecord;
using ModuleEntry = int (*)(InstanceRecord*, int message, intptr_t parameter1, intptr_t parameter2);

namespace isis {

// ---- PIXDFLTN ----
void* AllocateShared(std::size_t size, int flags = 1);              // 1; null: no memory
void* Allocate(std::size_t size, int flags = 0);                    // 2
void FreeShared(void* block);                                       // 3
void Free(void* block);                                             // 4
int CloseFile(int file);                                            // 8
int OpenFile(const char* path, int = 0, int = 0, int = 0, int = 0); // 10; a file number, negative: failure
int ReadFile(int file, void* data, int count);                      // 11; 0: end, negative: failure
int DefaultHandler(InstanceRecord* instance, int message, intptr_t parameter1, intptr_t parameter2); // 23
int ErrorText(int reserved, InstanceRecord* instance, int code, char* text, int size); // 28; negative: there is none
int CreateModule(int reserved, ModuleEntry entry, ModuleRecord* module, int flags);    // 29
void CopyComplemented(const void* source, void* destination, unsigned short count);    // 53
int SetModuleValue(const ModuleRecord* module, int reserved, void* value);        // 70; the module gets it with 0x520
int OpenChain(int reserved, const char* chain, ModuleRecord* first, int flags);   // 71
int CloseModule(ModuleRecord* module);                                            // 72
ModuleRecord* PageModule(void* page);                                             // 87
int OpenPage(const ModuleRecord* chain, void** page);                             // 88
int WritePage(void* page, const void* data, unsigned short count, int flags = 0); // 89
int EndPage(void* page);                                                          // 90

// ---- DODEDIZ ----
// `length` is that of the answer, or of the English text when there is no translation, without the zero.
void SetLanguage(int language);                                               // 60
int GetLanguage();                                                            // 61
void SetLocalisationFile(const char* name);                                   // 62
const char* FindTranslation(const char* english, int* length);                // 64; null: none
const char16_t* FindTranslation(const char16_t* english, int* length);        // 65; null: none
void CopyTranslation(char* destination, const char* translation, int length); // 67; adds the zero
void LocaliseWindow(void* window);                                            // 68
void SetLocalisationContext(const char* module);                              // 76; null: leave it

} // namespace isis
