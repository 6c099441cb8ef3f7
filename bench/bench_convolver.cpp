// CPU time of the convolution engine: bench_convolver [BLOCK IMPULSE_SECONDS AUDIO_SECONDS].
// The same work and the same line of results as convolver_peer.cpp; bench/compare_convolver runs both.
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "core/Units.h"
#include "plugin/DSP_Convolver.h"
#include "sample/WAV.h"

static double CpuSeconds() {  // of all threads
    FILETIME created, ended, kernel, user;
    GetProcessTimes(GetCurrentProcess(), &created, &ended, &kernel, &user);
    const auto ticks = [](FILETIME t) { return double(t.dwHighDateTime) * 4294967296.0 + t.dwLowDateTime; };
    return (ticks(kernel) + ticks(user)) * 1e-7;
}

static float Noise() {
    static uint32_t seed = 1;
    seed = seed * 1664525u + 1013904223u;
    return float(int32_t(seed) / 2147483648.0);
}

int main(int argc, char** argv) {
    const int block = argc > 1 ? std::atoi(argv[1]) : 512;
    const double impulseSeconds = argc > 2 ? std::atof(argv[2]) : 3.0, seconds = argc > 3 ? std::atof(argv[3]) : 60.0;
    const int rate = 44100, length = int(impulseSeconds * rate);
    const TUnitsUser units({CoreUnits()});

    TWAVSample impulse(2, sfFloat32, length, true);
    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < length; ++i) impulse.FloatPtr(i)[c] = float(Noise() * std::exp(-6.9 * i / length) * 0.05);
    TConvolver engine(2, 0);
    engine.SetImpulse(impulse);

    LARGE_INTEGER frequency, start, end;
    QueryPerformanceFrequency(&frequency);
    std::vector<float> audio(2 * block);
    std::vector<double> times;
    const int blocks = int(seconds * rate / block);
    times.reserve(blocks);
    const double cpu = CpuSeconds();
    for (int b = 0; b < blocks; ++b) {
        for (float& value : audio) value = Noise() * 0.25f;
        QueryPerformanceCounter(&start);
        engine.Process(audio.data(), audio.data(), block);
        QueryPerformanceCounter(&end);
        times.push_back(double(end.QuadPart - start.QuadPart) * 1e6 / double(frequency.QuadPart));
    }
    const double used = CpuSeconds() - cpu;
    std::sort(times.begin(), times.end());
    std::printf("block %d ir %.1fs: cpu/audio %.5f  median %.1f us  p99.9 %.1f us  worst %.1f us\n", block,
                impulseSeconds, used / seconds, times[times.size() / 2], times[size_t(double(times.size()) * 0.999)],
                times.back());
}
