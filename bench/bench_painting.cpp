// Repainting parts of a window as large and as full as the editor's, and scrolling in it. Needs a display.
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <new>

#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/Units.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Forms.h"

// Builds a window of 12 panels with 20 dials each, then times what it takes to repaint after
// various changes. Measure makes a change, has the root paint it at once, and repeats this 200
// times a run. The replaced operator new counts allocations from any thread in this variable,
// which is cleared after a first run.
static std::atomic<int> allocations;
void* operator new(size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
// Both forms of delete use free, to match the malloc above.
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}

namespace {

class TDial : public TQuickGraphicControl {
public:
    void Init() override {
        TQuickGraphicControl::Init();
        // Added to the flags that the inherited Init has left, so it must come after that call.
        SetQuickFlags(QuickFlags() | qfTransparent | qfDIBOnly);
    }
    void Paint() override {
        // At 48 pixels r is 24: the disc reaches 22 and the ring lies between 18 and 20. The width
        // alone sets the size, so the dials have to be square.
        const float r = float(Width()) / 2;
        QuickCanvas().DIB->FillCircle(r, r, 0, r - 2, TPixel(0xFF406080), 1);
        QuickCanvas().DIB->FillCircle(r, r, r - 6, r - 4, TPixel(0xFFE0A040), 1);
    }
};

// Without the Update after each change, invalidated areas would pile up and be painted together. A
// change that paints by itself passes false for isOnScreen.
void Measure(const char* name, TWinControl& root, const std::function<void()>& change, bool isOnScreen = true) {
    constexpr int times = 200;
    const auto run = [&] {
        for (int i = 0; i < times; i++) {
            change();
            if (isOnScreen) root.Update();
        }
    };
    run();
    allocations = 0;
    const double best = BestSeconds(7, run);
    // The 7 is the number of rounds given to BestSeconds above, and the two must stay equal.
    std::printf("%-44s%9.1f us%8.2f allocations\n", name, best / times * 1e6, double(allocations) / (7 * times));
}

}  // namespace

int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits()};
    const TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetBorderStyle(TFormBorderStyle::None);
    form->SetBounds(0, 0, 1200, 800);
    auto* root = Create<TWPControl>(form.get());
    root->SetBounds(0, 0, 1200, 800);
    root->SetColor(0x404040);
    SetBufferRoot(root, true);
    root->SetParent(form.get());

    // After the loops these point to the last panel and its last dial, at the bottom right, and
    // the measurements use them.
    TDial* dial = nullptr;
    TWPControl* panel = nullptr;
    for (int i = 0; i < 12; i++) {  // panels with dials
        panel = Create<TWPControl>(form.get());
        // Four columns and three rows: panel 5 is in column 1 of row 1, at 305, 270.
        panel->SetBounds(10 + i % 4 * 295, 10 + i / 4 * 260, 285, 250);
        panel->SetColor(TColor(0x303030 + i * 0x040302));
        panel->SetParent(root);
        for (int k = 0; k < 20; k++) {
            dial = Create<TDial>(form.get());
            // Five columns and four rows that don't overlap. The last dial ends at 276, 236,
            // inside the 285 x 250 of its panel.
            dial->SetBounds(8 + k % 5 * 55, 8 + k / 5 * 60, 48, 48);
            dial->SetParent(panel);
        }
    }
    form->Show();
    // At least 100 ms of handling messages, so that what comes with opening the window is over
    // before the clock starts.
    for (int i = 0; i < 50; i++) {
        Application->ProcessMessages();
        Sleep(2);
    }
    // The first dial of the first panel, at the top left. The casts hold because the root was
    // given panels alone, and the panels dials.
    auto* const other = static_cast<TDial*>(static_cast<TWinControl*>(root->Controls(0))->Controls(0));

    // The cost of Update with nothing to paint, to compare the others with.
    Measure("nothing", *root, [] {});
    Measure("one dial of 48 x 48", *root, [&] { dial->Invalidate(); });
    Measure("two dials in opposite corners", *root, [&] {
        dial->Invalidate();
        other->Invalidate();
    });
    Measure("a panel with 20 dials", *root, [&] { panel->Invalidate(); });
    Measure("the window, 1200 x 800 with 240 dials", *root, [&] { root->Invalidate(); });
    // Flipping the lowest bit moves the dial between 228 and 229, so it stays in place over all
    // the runs.
    Measure("a dial moves", *root, [&] { dial->SetLeft(dial->Left() ^ 1); });
    int step = 1;
    Measure("a panel scrolls by a pixel", *root, [&] {
        ScrollControlArea(panel, {0, 0, 285, 250}, 0, step, sfKeepUpdates);
        // The next scroll goes the other way, so the content doesn't drift out of the panel.
        step = -step;
    });

    // The same without Windows' part: what the controls and the walk over them take.
    TDIB picture(48, 48, 32, false);
    Measure(
        "one dial into a bitmap", *root, [&] { PaintWinControlToDIB(dial, picture, 0, 0); }, false);
}
