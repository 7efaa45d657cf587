// Global and virtual memory, and allocations that tests make fail.
#include "platform/faults.h"
#include "platform/testing.h"
#include "platform/usage.h"
#include "platform/windows.h"

#include <sys/mman.h>

#include <atomic>
#include <cstdlib>
#include <map>
#include <mutex>
#include <new>

namespace {

std::atomic<int> g_AllocationsUntilFailure{0};
std::atomic<NewHandler> g_NewHandler{nullptr};

constexpr std::uintptr_t Page = 4096;

std::uintptr_t PageDown(std::uintptr_t address) { return address & ~(Page - 1); }
std::uintptr_t PageUp(std::uintptr_t address) { return PageDown(address + Page - 1); }

// Address and size of every block of VirtualAlloc: a release names the address alone.
struct Reservations {
    std::mutex lock;
    std::map<std::uintptr_t, std::size_t> blocks;

    bool Contain(std::uintptr_t address, std::size_t size) {
        auto next = blocks.upper_bound(address);
        if (next == blocks.begin()) return false;
        const auto [start, length] = *std::prev(next);
        return address - start <= length && size <= length - (address - start);
    }
};

Reservations& AllReservations() {
    static Reservations& all = *new Reservations;
    return all;
}

// A large block begins where a page of 2 MB can: the system hands those out several times faster.
void* Map(std::size_t length, bool accessible) {
    constexpr std::size_t LargePage = 2 << 20;
    const bool isLarge = length >= LargePage && length <= SIZE_MAX - LargePage;
    void* const block =
        mmap(nullptr, length + (isLarge ? LargePage : 0), accessible ? PROT_READ | PROT_WRITE : PROT_NONE,
             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (block == MAP_FAILED || !isLarge) return block;
    char* const start = static_cast<char*>(block);
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(block) % LargePage;
    if (before > 0) munmap(start, before);
    munmap(start + before + length, LargePage - before);
    madvise(start + before, length, MADV_HUGEPAGE);
    return start + before;
}

void* Reserve(std::size_t size, bool accessible) {
    if (size == 0 || size > SIZE_MAX - Page) {
        SetLastError(size == 0 ? ERROR_INVALID_PARAMETER : ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    const std::size_t length = PageUp(size);
    void* const block = platform::AllocationFails() ? MAP_FAILED : Map(length, accessible);
    if (block == MAP_FAILED) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    Reservations& all = AllReservations();
    const std::lock_guard guard(all.lock);
    all.blocks[reinterpret_cast<std::uintptr_t>(block)] = length;
    return block;
}

// Commits or gives back every page that holds a byte of the range.
bool ChangePages(void* address, std::size_t size, bool commit) {
    const auto start = reinterpret_cast<std::uintptr_t>(address);
    Reservations& all = AllReservations();
    const std::lock_guard guard(all.lock);
    if (size == 0 || !all.Contain(start, size)) {
        SetLastError(ERROR_INVALID_ADDRESS);
        return false;
    }
    void* const pages = reinterpret_cast<void*>(PageDown(start));
    const std::size_t length = PageUp(start + size) - PageDown(start);
    if (commit ? platform::AllocationFails() : madvise(pages, length, MADV_DONTNEED) != 0) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return false;
    }
    if (mprotect(pages, length, commit ? PROT_READ | PROT_WRITE : PROT_NONE) == 0) return true;
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return false;
}

// Blocks come from the process's own operator, so that any `delete` may free them.
template <class Allocate> void* NewOrThrow(std::size_t size, Allocate allocate) {
    try {
        if (!platform::AllocationFails()) return allocate(size);
    } catch (const std::bad_alloc&) {
    }
    if (const NewHandler handler = g_NewHandler) handler(size);
    throw std::bad_alloc();
}

} // namespace

HGLOBAL GlobalAlloc(UINT, std::size_t size) {
    void* const block = platform::AllocationFails() ? nullptr : std::calloc(size ? size : 1, 1);
    if (!block) SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return block;
}

void* GlobalLock(HGLOBAL block) { return block; }
BOOL GlobalUnlock(HGLOBAL) { return FALSE; } // no lock is left
UINT GlobalFlags(HGLOBAL) { return 0; }

HGLOBAL GlobalFree(HGLOBAL block) {
    std::free(block);
    return nullptr;
}

void* VirtualAlloc(void* address, std::size_t size, DWORD type, DWORD protection) {
    if (!address) return Reserve(size, type & MEM_COMMIT && protection != PAGE_NOACCESS);
    return ChangePages(address, size, true) ? address : nullptr;
}

BOOL VirtualFree(void* address, std::size_t size, DWORD type) {
    if (type & MEM_DECOMMIT) return ChangePages(address, size, false);
    Reservations& all = AllReservations();
    const std::lock_guard guard(all.lock);
    const auto block = all.blocks.find(reinterpret_cast<std::uintptr_t>(address));
    if (size != 0 || block == all.blocks.end()) {
        SetLastError(size ? ERROR_INVALID_PARAMETER : ERROR_INVALID_ADDRESS);
        return FALSE;
    }
    munmap(address, block->second);
    all.blocks.erase(block);
    return TRUE;
}

NewHandler _set_new_handler(NewHandler handler) { return g_NewHandler.exchange(handler); }

namespace platform {

bool AllocationFails() {
    int left = g_AllocationsUntilFailure.load(std::memory_order_relaxed);
    while (left > 0 && !g_AllocationsUntilFailure.compare_exchange_weak(left, left - 1)) {
    }
    return left == 1;
}

void FailAllocation(int number) { g_AllocationsUntilFailure = number; }
int AllocationsUntilFailure() { return g_AllocationsUntilFailure; }

std::size_t ReservedBytes() {
    Reservations& all = AllReservations();
    const std::lock_guard guard(all.lock);
    std::size_t bytes = 0;
    for (const auto& [address, size] : all.blocks) bytes += size;
    return bytes;
}

} // namespace platform

// The driver's objects are linked with --wrap, which turns their calls of `operator new` into these; the host's `new`
// stays as it is.
#if UINTPTR_MAX > UINT32_MAX // their names hold the type of size_t
#define WRAPPED_NEW __wrap__Znwm
#define WRAPPED_NEW_ARRAY __wrap__Znam
#else
#define WRAPPED_NEW __wrap__Znwj
#define WRAPPED_NEW_ARRAY __wrap__Znaj
#endif
extern "C" void* WRAPPED_NEW(std::size_t size) {
    return NewOrThrow(size, [](std::size_t bytes) { return ::operator new(bytes); });
}
extern "C" void* WRAPPED_NEW_ARRAY(std::size_t size) {
    return NewOrThrow(size, [](std::size_t bytes) { return ::operator new[](bytes); });
}
