// The plug-in's window as a user waits for it: made, opened, sized, and left alone.
#include <cstdio>
#include <optional>

#include "core/Units.h"
#include "Measuring.h"
#include "support/HostWindow.h"

static void Print(const char* what, double seconds) {
    std::printf("%-34s %7.1f ms\n", what, seconds * 1000);
}

int main() {
    const TUnitsUser units({CoreUnits()});
    const String folder = ExtractFilePath(ExpandFileName(ParamStr(0)));
    std::optional<TPlugHost> host;
    const auto create = [&] {
        // From the second run on, this destroys the previous host within the measured time, so
        // "another one" includes taking one down.
        host.reset();
        host.emplace(folder + L"Halvorin_x64.dll", folder);
    };
    Print("first instance in the process", BestSeconds(1, create));
    Print("another one", BestSeconds(5, create));
    host->SetSampleRate(44100);

    std::optional<THostWindow> window;
    const auto open = [&] {
        window.reset();
        window.emplace(*host);
        TPlugHost::PumpMessages();  // until it is painted
    };
    Print("opening the window", BestSeconds(1, open));
    Print("opening it again", BestSeconds(5, open));

    int width = 714;
    Print("a step of sizing", BestSeconds(50, [&] {
              // The width grows with each run, 718, 722 and so on, so no step asks for the size
              // that the window already has.
              window->SetPlugSize(width += 4, 500);
              TPlugHost::PumpMessages();
          }));

    // What the host's own loop takes is left out.
    const auto idle = [] {
        // This second stays outside the measurement, so that work left over from before can run
        // out.
        THostWindow::Pump(1000);
        const double before = CpuSeconds();
        THostWindow::Pump(2000);
        // CPU seconds within two seconds, as a percentage: 0.02 s * 50 = 1 %.
        return (CpuSeconds() - before) * 50;
    };
    const double shown = idle();
    window->ShowPlug(false);
    // The second measurement runs with the plug-in hidden, and the difference is its share.
    std::printf("%-34s %7.1f %% of a core\n", "while nothing happens", shown - idle());
}
