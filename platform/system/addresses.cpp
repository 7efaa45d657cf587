// Checks of the addresses that a caller hands in. As in the system, the memory is simply tried, which costs next to
// nothing while it is good; a fault goes on where the try began.
#include "platform/windows.h"

#include <csetjmp>
#include <csignal>

namespace {

constexpr std::uintptr_t Page = 4096;

[[gnu::tls_model("initial-exec")]] thread_local sigjmp_buf* volatile t_Landing = nullptr;

class FaultHandler {
public:
    FaultHandler() {
        struct sigaction action {};
        action.sa_sigaction = OnFault;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        for (Replaced& each : g_Replaced) sigaction(each.signal, &action, &each.before);
    }
    ~FaultHandler() {
        for (const Replaced& each : g_Replaced) {
            struct sigaction current {};
            sigaction(each.signal, nullptr, &current);
            if (current.sa_sigaction == OnFault) sigaction(each.signal, &each.before, nullptr);
        }
    }

private:
    struct Replaced {
        int signal;
        struct sigaction before;
    };
    static inline Replaced g_Replaced[] = {{SIGSEGV, {}}, {SIGBUS, {}}};

    // Other faults are the host's: whoever handled them goes on doing so.
    static void OnFault(int signal, siginfo_t* info, void* context) {
        if (t_Landing) {
            pthread_sigmask(SIG_SETMASK, &static_cast<ucontext_t*>(context)->uc_sigmask, nullptr); // as it was
            siglongjmp(*t_Landing, 1);
        }
        const struct sigaction& before = g_Replaced[signal == SIGBUS].before;
        if (before.sa_flags & SA_SIGINFO) return before.sa_sigaction(signal, info, context);
        if (before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN) return before.sa_handler(signal);
        sigaction(signal, &before, nullptr); // the access is repeated, and ends the process
    }
} const g_FaultHandler;

using Try = void(std::uintptr_t address);

// The sanitizers would end the process where the try is to fail.
[[gnu::no_sanitize("address", "thread", "undefined")]] void Read(std::uintptr_t address) {
    *reinterpret_cast<const volatile char*>(address);
}
[[gnu::no_sanitize("address", "thread", "undefined")]] void Write(std::uintptr_t address) { // what is there already
    volatile char& byte = *reinterpret_cast<volatile char*>(address);
    byte = byte;
}

bool IsBad(const void* memory, std::size_t size, Try access) {
    if (size == 0) return false;
    const auto first = reinterpret_cast<std::uintptr_t>(memory);
    const std::uintptr_t last = first + size - 1;
    if (last < first) return true;

    sigjmp_buf landing;
    if (sigsetjmp(landing, 0) != 0) {
        t_Landing = nullptr;
        return true;
    }
    t_Landing = &landing;
    access(first);
    for (std::uintptr_t page = first / Page; page != last / Page;) access(++page * Page);
    t_Landing = nullptr;
    return false;
}

} // namespace

BOOL IsBadReadPtr(const void* address, std::size_t size) { return IsBad(address, size, Read); }
BOOL IsBadWritePtr(void* address, std::size_t size) { return IsBad(address, size, Write); }

BOOL IsBadStringPtrA(LPCSTR text, std::size_t limit) {
    for (std::size_t i = 0; i < limit; ++i) {
        const bool isNextPage = reinterpret_cast<std::uintptr_t>(text + i) % Page == 0;
        if ((i == 0 || isNextPage) && IsBadReadPtr(text + i, 1)) return TRUE;
        if (text[i] == 0) return FALSE;
    }
    return FALSE;
}
