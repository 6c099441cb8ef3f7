#pragma once
// Calls of foreign code that may crash. A fault that the code doesn't handle itself, such as an access violation, ends
// the call instead of the process. What the code had locked or changed by then stays as it is.
#include <cstdint>

// Calls a routine with up to any number of 8-byte arguments, of which at least four must be readable. Doubles and
// floats are passed by their bits. Result gets what integer routines return, and what floating-point ones return.
// Returns 0, or the system's code of the fault.
extern "C" uint32_t GuardedCallRoutine(void* routine, const uint64_t* args, uint64_t count, uint64_t result[2]);

// The same for a routine of our own. No C++ exception may leave it.
inline uint32_t GuardedCall(void (*routine)(void*), void* data) {
    const uint64_t args[4] = {reinterpret_cast<uint64_t>(data)};
    uint64_t result[2];
    return GuardedCallRoutine(reinterpret_cast<void*>(routine), args, 1, result);
}
