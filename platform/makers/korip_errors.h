// Inside korip: how a call that fails tells IpGetLastError
#pragma once
#include "platform/makers/korip.h"
#include <new>

namespace korip {

void SetError(Error error); // for this thread

inline void Require(bool condition) {
    if (!condition) throw BadArgument;
}

// The body of an export: no exception leaves a library. Answers 1 when the work is done, else 0.
template <class Work> int Attempt(Work work) {
    try {
        work();
        SetError(NoError);
        return 1;
    } catch (Error error) {
        SetError(error);
    } catch (const std::bad_alloc&) {
        SetError(NoMemory);
    }
    return 0;
}

} // namespace korip
