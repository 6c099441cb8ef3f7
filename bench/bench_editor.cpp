// The sample editor: how long it takes to open, and to show each step while the user scrolls and zooms through an hour
// of audio. 60 pictures a second leave 16 ms for each. Needs a display.
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <new>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "controls/Units.h"
#include "editor/EditorParts.h"
#include "editor/Units.h"
#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/Units.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

// Opens a window with the editor, gives it an hour of audio, and times repaints, scrolling and
// zooming. Measure does the timing: it runs 500 steps, each followed by Update, and reports the
// average, the longest, and the allocations per step. Those come from this counter, which the
// replaced operator new raises for the whole program; it is atomic because other threads may
// allocate, too.
static std::atomic<int> allocations;
[[gnu::noinline]] void* operator new(size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}
// The compiler may call this form when it knows the size, so it has to match the malloc above as
// well.
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}

namespace {

class TEditorForm : public TForm {
public:
    // Null until Build has run; main reads it after Show.
    TMEnvEditor* Editor = nullptr;
    void Build() override {
        SetClientSize(1500, 700);
        Editor = Make<TMEnvEditor>(this, L"Editor", {0, 0, 1500, 700});
        SetBufferRoot(Editor, true);
    }
};

// The step gets its place in the run, from 0 to 0.998, and turns it into a position or a zoom of
// its own.
template <class Step>
void Measure(const char* what, TMEnvEditor& editor, Step&& step) {
    constexpr int steps = 500;
    double worst = 0;
    const int before = allocations;
    const double start = Now();
    for (int i = 0; i < steps; i++) {
        const double begin = Now();
        step(double(i) / steps);
        editor.Update();
        worst = std::max(worst, Now() - begin);
    }
    std::printf("%-28s %6.2f ms a step, the longest %6.2f ms, %4.1f allocations\n", what,
                (Now() - start) * 1000 / steps, worst * 1000, double(allocations - before) / steps);
}

// Repaints of what a drag changes, with as much else in view as there may be.
void MeasureRepaints(TMEnvEditor& editor) {
    std::printf("Repainting 20 columns\n");
    const auto repaint = [&](double at) {
        const int x = int(at * editor.EnvVisual->Width());
        editor.EnvVisual->InvalidateRect({x, 0, x + 20, editor.EnvVisual->Height()});
    };
    Measure("  waveform, 100 regions", editor, repaint);
    // The sample makes room for the envelope and comes back at the end, since main goes on to
    // scroll through it.
    TWAVSample* const sample = editor.Sample;
    const auto envelope = CreateEnvelope<TMEnvelope>();
    // The values climb from 0 to 0.99 and drop again every 100 points, so neighbouring points
    // differ and there are lines to draw.
    for (int i = 0; i < 10000; i++) envelope->AddPoint(0.001, float(i % 100) / 100, 0.5f);
    envelope->Prepare();
    editor.SetSample(nullptr);
    editor.SetEnvelope(envelope.get());
    editor.Update();
    Measure("  10,000 points", editor, repaint);
    // The editor has only a plain pointer to the envelope, which dies with this function, so it
    // must let go first.
    editor.SetEnvelope(nullptr);
    editor.SetSample(sample);
}

}  // namespace

int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits(), ControlUnits(), EditorUnits()};
    constexpr int hour = 3600 * 44100;
    // Declared before the form and so destroyed after it: the editor is given a pointer to it.
    TWAVSample sample(1, sfInt16, hour, true);
    // A sawtooth that grows louder with each second of a minute. Its peak is 500 * 59 = 29500,
    // which still fits 16 bits.
    for (int i = 0; i < hour; i++) *sample.Int16Ptr(i) = int16_t((i % 1000 - 500) * (i / 44100 % 60));
    for (int i = 0; i < 100; i++) sample.AddRegion("Region", i * (hour / 100), MarkerEnd);

    double start = Now();
    const TOwned<TEditorForm> form(Create<TEditorForm>(nullptr));
    form->Show();
    form->Update();
    std::printf("%-28s %6.2f ms\n", "opening the window", (Now() - start) * 1000);
    TMEnvEditor& editor = *form->Editor;
    start = Now();
    editor.SetSample(&sample);
    editor.Update();
    std::printf("%-28s %6.2f ms\n", "showing an hour of audio", (Now() - start) * 1000);

    MeasureRepaints(editor);

    TQuickScroller& bar = *editor.TimeScroller;
    for (const int mode : {0, 1}) {
        editor.View->SetMode(mode);
        editor.View->SetDraftSpectrum(mode == 1);  // as while the user drags
        std::printf("%s\n", mode ? "Spectrum" : "Waveform");
        for (const double length : {600.0, 10.0, 0.1}) {
            char name[40];
            std::snprintf(name, sizeof name, "  scrolling, %g s in view", length);
            // The bar counts in half seconds: 10 s in view are a range of 20.
            bar.SetSelRange(0, length * 2, true, 0);
            editor.Update();
            // Each step moves on by a hundredth of the view. With 600 s in view the last one
            // starts at 5988 and ends at 7188, still within the 7200 half seconds of the hour.
            Measure(name, editor, [&](double at) { bar.ScrollTo(at * length * 10, true, 0); });
        }
        Measure("  zooming", editor, [&](double at) {
            // From the whole hour down to about 0.05 half seconds, each step shrinking the view by
            // the same factor, around a point 25 minutes in.
            const double length = 7200 * std::exp(-12 * at);
            bar.SetSelRange(3000 - length / 2, 3000 + length / 2, true, 0);
        });
    }
    return 0;
}
