// How long single blocks take while the engine's impulse is replaced again and again, in real time: a minute of sound
// at 192 kHz, the most work that there is.
#include <windows.h>

#include <atomic>
#include <cmath>
#include <cstdio>
#include <thread>
#include <vector>

#include "core/Units.h"
#include "engine/DSP_Convolver.h"
#include "Measuring.h"
#include "sample/WAV.h"

// Plays noise through the engine on a second thread, paced like a sound card, and notes how long
// each block takes. Meanwhile this thread waits five seconds, then sets the same impulse eight
// times. The flag replacing tells the audio thread which list a time belongs to, and done ends it.
// Both lists belong to that thread until join returns.
int main() {
    constexpr int Rate = 192000, Block = 512, Impulses = 8;
    const TUnitsUser units({CoreUnits()});
    TWAVSample impulse(2, sfFloat32, 60 * Rate, false);
    // The index runs over both channels, to twice the length, so the decay ends at exp(-6), about
    // 0.0025.
    for (int i = 0; i < 2 * impulse.Length; ++i)
        impulse.FloatPtr()[i] = 0.001f * Noise() * std::exp(-3.0f * float(i) / float(impulse.Length));
    TConvolver engine;
    engine.SetImpulse(impulse);

    std::atomic<bool> done = false, replacing = false;
    std::vector<double> steady, replaced;
    std::thread audio([&] {
        SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_TIME_CRITICAL);
        std::vector<float> block(2 * Block);
        // Blocks are due every 512 / 192000 s, about 2.7 ms. After a stall the thread catches up
        // without waiting, but for no more than the last 0.1 s; an older backlog is dropped.
        for (double next = Now(); !done; next = std::max(next + double(Block) / Rate, Now() - 0.1)) {
            while (Now() < next) Sleep(1);
            // Making the noise stays outside the measured time.
            for (float& x : block) x = Noise() * 0.25f;
            const double start = Now();
            engine.Process(block.data(), block.data(), Block);
            (replacing ? replaced : steady).push_back((Now() - start) * 1000);
        }
    });
    Sleep(5000);
    replacing = true;
    const double start = Now();
    for (int i = 0; i < Impulses; ++i) {
        engine.SetImpulse(impulse);
        Sleep(200);  // it fades in
    }
    // The mean time of one SetImpulse, with the 0.2 s of sleep taken off.
    const double taken = (Now() - start) / Impulses - 0.2;
    done = true;
    audio.join();
    for (auto& [name, times] : {std::pair("steady", steady), std::pair("replaced", replaced)}) {
        // Sorted from the longest down, so the first five are the worst blocks and the middle one
        // is the median.
        std::vector<double> sorted = times;
        std::sort(sorted.rbegin(), sorted.rend());
        std::printf("%-9s blocks of %.1f ms: median %.2f ms, the longest %.1f, %.1f, %.1f, %.1f, %.1f ms\n", name,
                    1000.0 * Block / Rate, sorted[sorted.size() / 2], sorted[0], sorted[1], sorted[2], sorted[3],
                    sorted[4]);
    }
    std::printf("%.0f ms for each impulse\n", taken * 1000);
}
