#pragma once
// What the benchmarks share. Also compiles natively, for convolver_peer.cpp.
#ifdef _WIN32
#include <windows.h>
#endif

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <ctime>

inline double Now() {  // in seconds
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// The shortest time that Run took in several rounds, in seconds: other programs run here, too.
template <class Run>
double BestSeconds(int rounds, Run&& run) {
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
        const double start = Now();
        run();
        best = std::min(best, Now() - start);
    }
    return best;
}

inline double CpuSeconds() {  // of all threads
#ifdef _WIN32
    FILETIME created, ended, kernel, user;
    GetProcessTimes(GetCurrentProcess(), &created, &ended, &kernel, &user);
    const auto ticks = [](FILETIME t) { return double(t.dwHighDateTime) * 4294967296.0 + t.dwLowDateTime; };
    return (ticks(kernel) + ticks(user)) * 1e-7;
#else
    return double(std::clock()) / CLOCKS_PER_SEC;
#endif
}

inline float Noise() {  // -1..1
    static uint32_t seed = 1;
    seed = seed * 1664525u + 1013904223u;
    return float(int32_t(seed) / 2147483648.0);
}
