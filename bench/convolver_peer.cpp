// The yardstick for bench_convolver: the same work done by the free library zita-convolver. A native Linux program,
// built and run by bench/compare_convolver; nothing that ships uses it.
#include <zita-convolver.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <vector>

static float Noise() {
    static uint32_t seed = 1;
    seed = seed * 1664525u + 1013904223u;
    return float(int32_t(seed) / 2147483648.0);
}

int main(int argc, char** argv) {
    const int block = argc > 1 ? std::atoi(argv[1]) : 512;
    const double impulseSeconds = argc > 2 ? std::atof(argv[2]) : 3.0, seconds = argc > 3 ? std::atof(argv[3]) : 60.0;
    const int rate = 44100, length = int(impulseSeconds * rate);

    Convproc engine;
    if (engine.configure(2, 2, length, block, std::max(64, block), Convproc::MAXPART, 0.0f) != 0) return 1;
    std::vector<float> impulse(length);
    for (int c = 0; c < 2; ++c) {
        for (int i = 0; i < length; ++i) impulse[i] = float(Noise() * std::exp(-6.9 * i / length) * 0.05);
        engine.impdata_create(c, c, 1, impulse.data(), 0, length);
    }
    engine.start_process(0, 0);

    using Clock = std::chrono::steady_clock;
    std::vector<double> times;
    const int blocks = int(seconds * rate / block);
    times.reserve(blocks);
    const std::clock_t cpu = std::clock();  // of all threads
    for (int b = 0; b < blocks; ++b) {
        for (int c = 0; c < 2; ++c)
            for (int i = 0; i < block; ++i) engine.inpdata(c)[i] = Noise() * 0.25f;
        const Clock::time_point start = Clock::now();
        engine.process(true);
        times.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count());
    }
    const double used = double(std::clock() - cpu) / CLOCKS_PER_SEC;
    engine.stop_process();
    std::sort(times.begin(), times.end());
    std::printf("block %d ir %.1fs: cpu/audio %.5f  median %.1f us  p99.9 %.1f us  worst %.1f us\n", block,
                impulseSeconds, used / seconds, times[times.size() / 2], times[size_t(double(times.size()) * 0.999)],
                times.back());
}
