// Repainting the knobs of the plug-in's window and the sliders of dialogs, as automation does.
#include <cstdio>
#include <cstdlib>
#include <new>

#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "core/Units.h"
#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/Units.h"

// Paints knobs and sliders into a bitmap at a thousand values in turn, and prints the time and the
// memory allocations for each painting. The replaced operator new counts into this variable, which
// Measure clears once a first run has passed. One control is measured several times, with its
// style changed in between.
static long allocations;
// A size of 0 is raised to 1, since malloc(0) may return null, which would be taken for a lack of
// memory.
void* operator new(size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
// Memory from the operator new above comes from malloc, so both forms of delete must give it back
// with free.
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}

static void Measure(const char* name, TCustomWheel& knob, TDIB& target) {
    constexpr int Times = 1000;
    const auto run = [&] {
        for (int i = 0; i < Times; i++) {
            // The values go from 0 to 999, within the maximum of 1000 set by main, and differ from
            // one painting to the next.
            knob.SetValue(i);
            PaintControlToDIB(&knob, target, 10, 10);
        }
    };
    // What is set up at the first painting is left out of both the time and the count.
    run();
    allocations = 0;
    const double best = BestSeconds(7, run);
    // The last divisor is the number of rounds passed to BestSeconds and must change with it: 7 *
    // 1000 paintings share the count. A best run of 0.05 s prints 50 us and 20000 a second.
    std::printf("%-28s%9.1f us%9.0f a second%9.2f allocations\n", name, best / Times * 1e6, Times / best,
                double(allocations) / Times / 7);
}

int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits()};
    TDIB target(256, 256, 32);
    for (const int size : {48, 96}) {
        const TOwned<TVectorWheel> knob(Create<TVectorWheel>(nullptr));
        knob->SetMax(1000);
        knob->SetBounds(0, 0, size, size);
        knob->SetStyles(VWR_FlatGauge, VWG_Cog, VWC_SoftBump, VWP_LongLine);
        Measure(size == 48 ? "level knob" : "  at 200 %", *knob, target);
        knob->SetStyles(VWR_RulerIn, VWG_None, VWC_Bevelled, VWP_LongLine);
        knob->VectorOptions = {vwFillRuler};
        Measure(size == 48 ? "width knob" : "  at 200 %", *knob, target);
    }
    for (const bool isLying : {true, false}) {
        const TOwned<TVectorSlider> slider(Create<TVectorSlider>(nullptr));
        if (isLying) slider->Orientation = trHorizontal;
        slider->SetMax(1000);
        slider->SetBounds(0, 0, isLying ? 200 : 30, isLying ? 24 : 200);
        slider->SetHandleStyle(isLying ? VSH_ChromeKnob : VSH_Classic);
        Measure(isLying ? "slider with a knob" : "fader", *slider, target);
        // This must follow the measurement above, which shows the same slider without the cached
        // picture.
        slider->CacheHandleSprite(1);
        Measure("  its handle from a picture", *slider, target);
    }
    return 0;
}
