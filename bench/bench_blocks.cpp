// The routines that run on every audio block, beside a plain copy of the same frames: a block that is still in the
// cache, and one that comes from memory.
#include <cstdio>
#include <cstring>
#include <functional>
#include <vector>

#include "dsp/DSP_Mixing.h"
#include "dsp/SoundProcs.h"
#include "Measuring.h"

// Runs eight routines through one signature, on buffers of 512 and of 8 million frames, and prints
// a row for each routine. One buffer takes 4 KB in the first case and 64 MB in the second.
int main() {
    constexpr TStereoMatrix plain{.LL = 0.7f, .RR = 0.8f}, crossed{.LL = 0.7f, .RR = 0.8f, .LR = 0.1f, .RL = 0.2f};
    constexpr TStereoMatrix ramped{0.7f, 0.8f, 0.1f, 0.2f, 1e-9f, 1e-9f, 1e-9f, 1e-9f};
    using Routine = std::function<void(const float*, float*, int)>;
    const std::pair<const char*, Routine> routines[] = {
        {"memcpy", [](auto src, auto dst, int n) { std::memcpy(dst, src, 8 * size_t(n)); }},
        {"CopyScaled", [](auto src, auto dst, int n) { CopyScaled(src, dst, 2 * n, 0.5f); }},
        {"AddScaled", [](auto src, auto dst, int n) { AddScaled(src, dst, 2 * n, 1e-9f); }},
        {"CopyStereoRamped", [](auto src, auto dst, int n) { CopyStereoRamped(src, dst, n, 0.5f, 1e-9f); }},
        {"MatrixStereo", [=](auto src, auto dst, int n) { MatrixStereo(src, dst, n, plain); }},
        {"MatrixStereo, crossed", [=](auto src, auto dst, int n) { MatrixStereo(src, dst, n, crossed); }},
        {"MatrixStereo, ramped", [=](auto src, auto dst, int n) { MatrixStereo(src, dst, n, ramped); }},
        {"MatrixStereoAdd, ramped", [=](auto src, auto dst, int n) { MatrixStereoAdd(src, dst, n, ramped); }},
    };
    std::printf("million frames a second     512 frames    8 million frames\n");
    for (const auto& [name, run] : routines) {
        std::printf("%-24s", name);
        for (const int frames : {512, 1 << 23}) {
            std::vector<float> src(2 * size_t(frames), 0.25f), dst(2 * size_t(frames), 0.25f);
            // 16384 repeats of 512 frames or one of 8388608: both columns cover equally many
            // frames.
            const int repeats = (1 << 23) / frames;
            // Since run is a structured binding, which not every compiler lets the default &
            // capture, it is captured by name.
            const double best = BestSeconds(7, [&, &run = run] {
                for (int i = 0; i < repeats; i++) run(src.data(), dst.data(), frames);
            });
            std::printf("%14.0f", 1e-6 * repeats * frames / best);
        }
        std::printf("\n");
    }
}
