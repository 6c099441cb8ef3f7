// How long the audio thread waits for the commands of the sample editor, on an impulse of 60 s that is being played: 1
// ms at most. Needs a display.
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <thread>

#include "core/Units.h"
#include "formats/WAVFiles.h"
#include "Measuring.h"
#include "support/HostWindow.h"

// Plays the sound card and the user at once. A thread of high priority renders blocks at the pace
// of real time, while the main thread loads an impulse and sends editor commands to the plug-in.
// Around each command, measure prints how long it took, how long the sound waited for a lock and
// the longest block. The figures are printed, not checked against a limit.
static constexpr int Rate = 44100, Block = 256;

int main() {
    const TUnitsUser units({CoreUnits()});
    const String folder = ExtractFilePath(ExpandFileName(ParamStr(0)));
    TPlugHost host(folder + L"Halvorin_x64.dll", folder);
    host.SetSampleRate(Rate);
    THostWindow window(host);
    {
        // In a scope of its own, so that its 21 MB are freed before the measuring begins.
        TWAVSample impulse(2, sfFloat32, 60 * Rate, false);
        for (int i = 0; i < 2 * impulse.Length; i++) impulse.FloatPtr()[i] = 0.25f * Noise();
        SaveWAVFile(impulse, L"bench_minute.wav");
    }

    std::atomic<bool> isDone = false;
    std::atomic<double> longestBlock = 0;
    std::thread audio([&] {
        SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_TIME_CRITICAL);
        std::vector<float> block(2 * Block);
        double next = Now();
        while (!isDone) {
            // A block is due every 5.8 ms (256 / 44100). After a late one the clock starts from
            // now, so missed blocks are not made up in a burst.
            next = std::max(next + double(Block) / Rate, Now());
            while (Now() < next) Sleep(1);
            for (float& x : block) x = Noise() * 0.25f;
            const double start = Now();
            host.Render(block.data(), block.data(), Block);
            longestBlock = std::max(longestBlock.load(), Now() - start);
        }
    });

    const auto measure = [&](const char* what, auto&& run) {
        // Cleared first, so that the maxima belong to this command.
        host.LongestLock = longestBlock = 0;
        const double start = Now();
        run();
        const double taken = Now() - start;
        // Comes after the time is taken: the milliseconds cover the command alone, the waits also
        // what it sets off.
        host.Plug().HandleHostMessage(hmReset, 0, 0);  // until the new impulse is there
        std::printf("%-24s %7.1f ms, the sound waited %6.3f ms, longest block %6.2f ms\n", what, taken * 1000,
                    host.LongestLock * 1000, longestBlock * 1000);
    };
    const auto command = [&](int number) {
        // The number is copied, as the parameter is gone by the time the function runs.
        return [&host, number] { host.Plug().HandleHostMessage(hmCommand, number, 1); };
    };
    measure("loading", [&] { host.LoadImpulse(ExpandFileName(L"bench_minute.wav")); });
    measure("nothing", [] { Sleep(2000); });
    measure("playing the impulse", command(hcPlay));
    const struct {
        const char* Name;
        int Number;
    } commands[] = {{"fading in", hcFadeIn}, {"fading out", hcFadeOut}, {"normalising", hcNormalize},
                    {"slicing", hcSlice},    {"trimming", hcTrim},      {"changing the selection", hcSelectRegion}};
    for (const auto& [name, number] : commands) {
        measure(name, command(number));
        measure("  undoing it", command(hcUndo));
        // Undo for the second time brings the change back, so the next command works on the
        // changed impulse.
        measure("  redoing it", command(hcUndo));
    }
    measure("recording", command(hcRecord));
    measure("stopping", command(hcStop));
    // Has to be set before join, which would otherwise wait for ever.
    isDone = true;
    audio.join();
    std::filesystem::remove(L"bench_minute.wav");
}
