// How long a popup menu takes from the call to its picture on the screen. Needs a display.
#include <algorithm>
#include <cstdio>

#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/menus/QuickPopupWindow.h"
#include "ui/Units.h"
#include "vcl/Application.h"

// Opens a popup menu twenty times for each of three lengths and takes the time until its window is
// painted. Popup has to run the idle handler before it returns: the handler notes the times in
// these two variables and closes the menu, and main reads them after the call.
static double opened, painting;

struct TClose {
    void Idle(TObject*, bool& done) {
        // Asks for further idle calls instead of a wait for the next message.
        done = false;
        TQuickPopupMenuWindow* const window = GetOpenQuickPopupMenu()->Windows()[0];
        // Paints the window now, so that the time taken next includes its picture.
        window->Update();
        opened = Now();
        TDIB picture(window->Width(), window->Height(), 32, false);
        // Painted again into a bitmap after opened is taken, so this adds nothing to the opening
        // time.
        painting = BestSeconds(3, [&] { PaintWinControlToDIB(window, picture, 0, 0); });
        CloseQuickPopupMenu();
    }
};

int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits()};
    TClose close;
    Application->OnIdle = Bind<&TClose::Idle>(&close);
    for (const int count : {10, 500, 2000}) {
        auto* const menu = Create<TQuickPopupMenu>(Application);
        for (int i = 0; i < count; i++) AddQuickMenuItem(menu->Items(), -1, L"Sample " + IntToStr(i), {});
        double first = 0, best = 1e9, bestPainting = 1e9;
        for (int run = 0; run < 20; run++) {
            const double start = Now();
            menu->Popup(10, 10);
            if (run == 0) first = opened - start;
            // The first run counts here too, so the best can't be above it.
            best = std::min(best, opened - start);
            bestPainting = std::min(bestPainting, painting);
        }
        std::printf("%5d items: the first time %6.1f ms, then %5.1f ms, of which %5.1f ms for the picture\n", count,
                    first * 1000, best * 1000, bestPainting * 1000);
        // The application owns the menu, so without this it would stay until the program ends.
        menu->Free();
    }
    return 0;
}
