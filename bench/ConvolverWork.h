#pragma once
// The work that bench_convolver.cpp and convolver_peer.cpp measure: stereo noise through a decaying impulse, block by
// block. Arguments: BLOCK IMPULSE_SECONDS AUDIO_SECONDS.
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "Measuring.h"

struct TConvolverWork {
    static constexpr int Rate = 44100;
    const int Block;
    const double ImpulseSeconds, Seconds;
    const int ImpulseLength = int(ImpulseSeconds * Rate);

    TConvolverWork(int argc, char** argv)
        : Block(argc > 1 ? std::atoi(argv[1]) : 512),
          ImpulseSeconds(argc > 2 ? std::atof(argv[2]) : 3.0),
          Seconds(argc > 3 ? std::atof(argv[3]) : 60.0) {}

    float ImpulseValue(int frame) const { return float(Noise() * std::exp(-6.9 * frame / ImpulseLength) * 0.05); }

    // Fill puts Noise() * 0.25f into a block, Process convolves it. Prints the line that bench/compare_convolver reads.
    template <class Fill, class Process>
    void Measure(Fill fill, Process process) const {
        std::vector<double> times;
        const int blocks = int(Seconds * Rate / Block);
        times.reserve(size_t(blocks));
        const double cpu = CpuSeconds();
        for (int b = 0; b < blocks; ++b) {
            fill();
            const double start = Now();
            process();
            times.push_back((Now() - start) * 1e6);
        }
        const double used = CpuSeconds() - cpu;
        std::sort(times.begin(), times.end());
        std::printf("block %d ir %.1fs: cpu/audio %.5f  median %.1f us  p99.9 %.1f us  worst %.1f us\n", Block,
                    ImpulseSeconds, used / Seconds, times[times.size() / 2],
                    times[size_t(double(times.size()) * 0.999)], times.back());
    }
};
