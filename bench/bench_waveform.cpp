// The display levels of ten minutes of stereo, beside a plain pass over the same memory.
#include <cstdio>
#include <functional>

#include "Measuring.h"
#include "sample/WAV.h"

static void Measure(const char* name, int64_t bytes, const std::function<void()>& run) {
    // Every call of run counts as a full pass over bytes, so the rate holds only if run touches
    // all of them once.
    const double best = BestSeconds(5, run);
    // Decimal gigabytes: 100,000,000 bytes in 0.01 s print as 10.0 ms and 10.0 GB/s.
    std::printf("%-28s%8.1f ms%8.1f GB/s\n", name, best * 1000, double(bytes) / best * 1e-9);
}

int main() {
    for (const int format : {sfInt16, sfFloat32}) {
        TWAVSample sample(2, format, 600 * 44100, true);
        std::printf("%s\n", format == sfInt16 ? "16-bit" : "32-bit float");
        // A volatile store must happen, so the compiler can't drop the sums as unused.
        volatile uint64_t sink;
        Measure("reading", sample.DataSize(), [&] {
            const uint64_t* words = reinterpret_cast<const uint64_t*>(sample.FramePtr(0));
            uint64_t sums[8] = {};
            // Eight sums that don't wait for each other; a tail of fewer than eight words is left
            // out.
            for (int64_t i = 0; i + 8 <= sample.DataSize() / 8; i += 8)
                for (int k = 0; k < 8; ++k) sums[k] += words[i + k];
            sink = sums[0] + sums[1] + sums[2] + sums[3] + sums[4] + sums[5] + sums[6] + sums[7];
        });
        for (const int size : {32, 256, 4096}) {
            char name[40];
            std::snprintf(name, sizeof name, "blocks of %d", size);
            Measure(name, sample.DataSize(), [&] {
                // Levels kept from the previous run could otherwise be handed out again.
                sample.ClearMipMaps();
                sample.GetMipMap(size, BothChannels);
            });
        }
    }
}
