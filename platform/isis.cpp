#include "platform/isis.h"

#include "platform/reset.h"
#include "platform/testing.h"
#include "platform/windows.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <map>
#include <mutex>

namespace {

constexpr int SetNextMessage = 0x110, GetNextMessage = 0x112, SetTextMessage = 0x320, SetRationalMessage = 0x322,
              NewZoneMessage = 0x513, StartDriverMessage = 0x520, EndDriverMessage = 0x530, EndPageMessage = 0x532,
              NextPageMessage = 0x534, DataMessage = 0x602;
constexpr int NoMemory = -4500, CannotOpen = -4515, ReadFailed = -4546;

// The words of a ModuleRecord, whose declaration belongs to the driver.
struct Module {
    ModuleEntry entry;
    intptr_t unused;
    InstanceRecord* instance;
    intptr_t unused2;
};
static_assert(sizeof(void*) != 4 || sizeof(Module) == 16);

// A module finds its own data behind the fixed part of its instance, whose size stands at offset 16.
struct Instance {
    int words[4];
    int fixedSize;
    int reserved[15];
    Instance* pipe; // at offset 80: the instance that carries the pipe's data
    int reserved2[11];
    Module next; // of a filter; other modules keep what they like here
    int data[60];
};
static_assert(sizeof(void*) != 4 || (offsetof(Instance, pipe) == 80 && offsetof(Instance, next) == 128));

Module* AsModule(ModuleRecord* record) { return reinterpret_cast<Module*>(record); }
const Module* AsModule(const ModuleRecord* record) { return reinterpret_cast<const Module*>(record); }

int Send(const Module& module, int message, intptr_t parameter1, intptr_t parameter2) {
    return module.entry ? module.entry(module.instance, message, parameter1, parameter2) : 0;
}

// The one filter there is: it hands everything on.
int PassOn(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    Module& next = reinterpret_cast<Instance*>(record)->next;
    switch (message) {
    case SetNextMessage: next = parameter1 ? *reinterpret_cast<const Module*>(parameter1) : Module{}; return 0;
    case GetNextMessage: *reinterpret_cast<Module*>(parameter2) = next; return 0;
    case NewZoneMessage:
    case EndPageMessage:
    case NextPageMessage:
    case DataMessage: return Send(next, message, parameter1, parameter2);
    default:
        return message >= SetTextMessage && message <= SetRationalMessage ? Send(next, message, parameter1, parameter2)
                                                                          : 0;
    }
}

struct Language {
    std::mutex lock;
    std::map<std::string, std::string> dictionary;
    std::atomic<int> id{1033};
    std::atomic<int> contextsEntered{0}, contextsLeft{0};
};

Language& TheLanguage() {
    static Language& language = *new Language;
    return language;
}

struct OpenFiles {
    std::mutex lock;
    std::map<int, HANDLE> handles;
    int last = 0;
};

OpenFiles& TheFiles() {
    static OpenFiles& files = *new OpenFiles;
    return files;
}

} // namespace

namespace platform {

void ResetRuntimes() {
    const std::lock_guard guard(TheLanguage().lock);
    TheLanguage().dictionary.clear();
    TheLanguage().id = 1033;
    TheLanguage().contextsEntered = TheLanguage().contextsLeft = 0;
}

void AddTranslation(std::string english, std::string translation) {
    const std::lock_guard guard(TheLanguage().lock);
    TheLanguage().dictionary[std::move(english)] = std::move(translation);
}

std::pair<int, int> LocalisationContexts() { return {TheLanguage().contextsEntered, TheLanguage().contextsLeft}; }

} // namespace platform

namespace isis {

void* AllocateShared(std::size_t size, int) { return GlobalAlloc(GPTR, size); }
void* Allocate(std::size_t size, int) { return GlobalAlloc(GPTR, size); }
void FreeShared(void* block) { GlobalFree(block); }
void Free(void* block) { GlobalFree(block); }

int OpenFile(const char* path, int, int, int, int) {
    const HANDLE file = CreateFileA(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE) return CannotOpen;
    const std::lock_guard guard(TheFiles().lock);
    TheFiles().handles[++TheFiles().last] = file;
    return TheFiles().last;
}

int ReadFile(int file, void* data, int count) {
    const std::lock_guard guard(TheFiles().lock);
    const auto found = TheFiles().handles.find(file);
    DWORD done = 0;
    if (count < 0 || found == TheFiles().handles.end() || !::ReadFile(found->second, data, count, &done, nullptr))
        return ReadFailed;
    return static_cast<int>(done);
}

int CloseFile(int file) {
    const std::lock_guard guard(TheFiles().lock);
    const auto found = TheFiles().handles.extract(file);
    return found && CloseHandle(found.mapped()) ? 0 : -1;
}

int DefaultHandler(InstanceRecord*, int, intptr_t, intptr_t) { return 0; }

int ErrorText(int, InstanceRecord*, int code, char* text, int size) {
    constexpr int HostError = static_cast<int>(0xFF800000); // the low word is the error that the host has set
    if (code == HostError) return -1;
    const int high = code >> 16;
    const bool isPacked = high != -1 && high != HostError >> 16;
    return std::snprintf(text, size, "Error %d", static_cast<short>(isPacked ? high : code));
}

void CopyComplemented(const void* source, void* destination, unsigned short count) {
    const auto* const from = static_cast<const unsigned char*>(source);
    auto* const to = static_cast<unsigned char*>(destination);
    for (int i = 0; i < count; ++i) to[i] = static_cast<unsigned char>(~from[i]);
}

int CreateModule(int, ModuleEntry entry, ModuleRecord* module, int) {
    auto* const instance = static_cast<Instance*>(GlobalAlloc(GPTR, sizeof(Instance)));
    if (!instance) return NoMemory;
    instance->fixedSize = offsetof(Instance, next);
    instance->pipe = instance;
    *AsModule(module) = {entry, 0, reinterpret_cast<InstanceRecord*>(instance), 0};
    return 0;
}

int SetModuleValue(const ModuleRecord* module, int, void* value) {
    return Send(*AsModule(module), StartDriverMessage, 0, reinterpret_cast<intptr_t>(value));
}

int OpenChain(int, const char*, ModuleRecord* first, int) { return CreateModule(0, PassOn, first, 0); }

int CloseModule(ModuleRecord* record) {
    Module& module = *AsModule(record);
    if (!module.entry) return 0;
    Send(module, EndDriverMessage, 0, 0);
    GlobalFree(module.instance);
    module = {};
    return 0;
}

// A page takes its tags and data through the first module of the chain.
int OpenPage(const ModuleRecord* chain, void** page) {
    auto* const module = static_cast<Module*>(GlobalAlloc(GPTR, sizeof(Module)));
    if (!module) return NoMemory;
    *module = *AsModule(chain);
    *page = module;
    return Send(*module, NewZoneMessage, 0, 0);
}

ModuleRecord* PageModule(void* page) { return static_cast<ModuleRecord*>(page); }

int WritePage(void* page, const void* data, unsigned short count, int) {
    return Send(*static_cast<const Module*>(page), DataMessage, count, reinterpret_cast<intptr_t>(data));
}

int EndPage(void* page) {
    const int result = Send(*static_cast<const Module*>(page), EndPageMessage, 0, 0);
    GlobalFree(page);
    return result;
}

void SetLanguage(int language) { TheLanguage().id = language; }
int GetLanguage() { return TheLanguage().id; }
void SetLocalisationFile(const char*) {}

// The text stays where it is until the dictionary is cleared.
const char* FindTranslation(const char* english, int* length) {
    const std::lock_guard guard(TheLanguage().lock);
    const auto found = TheLanguage().dictionary.find(english);
    const char* const translation = found == TheLanguage().dictionary.end() ? nullptr : found->second.c_str();
    if (length) *length = static_cast<int>(std::strlen(translation ? translation : english));
    return translation;
}

const char16_t* FindTranslation(const char16_t* english, int* length) {
    if (length) *length = static_cast<int>(std::char_traits<char16_t>::length(english));
    return nullptr;
}

void CopyTranslation(char* destination, const char* translation, int length) {
    std::memcpy(destination, translation, length);
    destination[length] = 0;
}

void LocaliseWindow(void*) {}
void SetLocalisationContext(const char* module) {
    ++(module ? TheLanguage().contextsEntered : TheLanguage().contextsLeft);
}

} // namespace isis
