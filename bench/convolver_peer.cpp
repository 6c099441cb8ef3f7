// The yardstick for bench_convolver: the same work done by the free library zita-convolver. A native Linux program,
// built and run by bench/compare_convolver; nothing that ships uses it.
#include <zita-convolver.h>

#include "ConvolverWork.h"

int main(int argc, char** argv) {
    const TConvolverWork work(argc, argv);
    Convproc engine;
    if (engine.configure(2, 2, work.ImpulseLength, work.Block, std::max(64, work.Block), Convproc::MAXPART, 0.0f) != 0)
        return 1;
    std::vector<float> impulse(size_t(work.ImpulseLength));
    for (int c = 0; c < 2; ++c) {
        for (int i = 0; i < work.ImpulseLength; ++i) impulse[size_t(i)] = work.ImpulseValue(i);
        engine.impdata_create(c, c, 1, impulse.data(), 0, work.ImpulseLength);
    }
    engine.start_process(0, 0);
    work.Measure(
        [&] {
            for (int c = 0; c < 2; ++c)
                for (int i = 0; i < work.Block; ++i) engine.inpdata(c)[i] = Noise() * 0.25f;
        },
        [&] { engine.process(true); });
    engine.stop_process();
}
