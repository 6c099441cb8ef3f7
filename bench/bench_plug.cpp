// The built plug-in in a host: what it costs beside the bare engine, how long an impulse takes to prepare, and how long
// single blocks take while impulses are replaced all the time.
#include <windows.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <thread>

#include "core/Units.h"
#include "engine/DSP_Convolver.h"
#include "formats/WAVFiles.h"
#include "Measuring.h"
#include "support/PlugStates.h"

// Runs three tests on one plug-in host: its processor time beside the bare engine, the time to
// take over a state, and the times of single blocks in real time. Impulses are made from noise and
// reach the host through a WAV file, while the engine gets the same samples directly. All the
// tests load their own impulse first, so none depends on the one before for it.
static constexpr int Rate = 44100, Block = 512;

static const String ImpulseFile = L"bench_ir.wav";

static void LoadImpulse(TPlugHost& host, double seconds, TConvolver* engine = nullptr) {
    TWAVSample impulse(2, sfFloat32, int(seconds * Rate), false);
    // The index runs to twice the length, so the decay ends at exp(-6.9), about 0.001 or 60 dB
    // down.
    for (int i = 0; i < 2 * impulse.Length; ++i)
        impulse.FloatPtr()[i] = float(Noise() * std::exp(-3.45 * i / impulse.Length));
    SaveWAVFile(impulse, ImpulseFile);
    // The file is written anew for each impulse and must be complete before the host is told to
    // load it.
    host.LoadImpulse(ExpandFileName(ImpulseFile));
    if (engine) engine->SetImpulse(impulse);
}

// CPU time for a second of audio.
template <class TRender>
static double CostOf(const std::vector<float>& sound, TRender render) {
    // Rendering happens in this copy, so sound stays as it was and both sides get the same input.
    // The length of sound must be a multiple of the block's 1024 values, or the last copy would
    // read past its end.
    std::vector<float> block(2 * Block);
    const double start = CpuSeconds();
    for (size_t done = 0; done < sound.size(); done += block.size()) {
        std::copy_n(&sound[done], block.size(), block.begin());
        render(block.data());
    }
    // Two values make a frame: 20480000 of them are 10240000 frames, or about 232 s of audio.
    return (CpuSeconds() - start) / (double(sound.size()) / 2 / Rate);
}

static void CompareWithEngine(TPlugHost& host) {
    std::vector<float> sound(size_t(2 * Block) * 20000);  // processor time is counted in 10 ms
    for (float& x : sound) x = Noise() * 0.25f;
    for (const double seconds : {0.5, 3.0, 10.0}) {
        TConvolver engine;
        LoadImpulse(host, seconds, &engine);
        double plug = 1, bare = 1;  // the best of several turns
        // Host and engine take turns, so a slow spell of the machine is likely to touch both.
        for (int turn = 0; turn < 5; ++turn) {
            plug = std::min(plug, CostOf(sound, [&](float* block) { host.Render(block, block, Block); }));
            bare = std::min(bare, CostOf(sound, [&](float* block) { engine.Process(block, block, Block); }));
        }
        // 0.012 in the host against 0.010 for the engine prints as +20 %.
        std::printf("impulse of %4.1f s: cpu/audio %.5f in the host, %.5f the engine alone: %+.0f %%\n", seconds, plug,
                    bare, 100 * (plug / bare - 1));
    }
}

static void TimePreparation(TPlugHost& host) {
    LoadImpulse(host, 10);
    // Taken after loading, so the state is that of the host with the 10 s impulse. The lambda
    // below changes two knobs in it and leaves the equaliser as it is.
    TPlugState state = WithEQ(StateOf(host), {0.3f, 0.7f});
    const auto time = [&](const char* what, int selfConvolution, int stretch) {
        state.Knobs[2] = selfConvolution;
        state.Knobs[3] = stretch;
        const double best = BestSeconds(5, [&] { SetState(host, state); });
        std::printf("preparing 10 s with %s: %.0f ms\n", what, best * 1000);
    };
    time("equaliser", 0, 0);
    time("equaliser and stretching", 0, 300);
    time("equaliser, stretching and self-convolution", 500, 300);
}

// In real time, while the user interface asks for one impulse after the other.
static void TimeBlocks(TPlugHost& host, bool replace) {
    constexpr double Seconds = 20;
    LoadImpulse(host, 3);
    SetState(host, WithEQ(StateOf(host), {0.3f, 0.7f}));
    std::atomic<bool> done = false;
    std::vector<double> times;
    std::thread audio([&] {
        SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_TIME_CRITICAL);
        std::vector<float> block(2 * Block);
        // Due times count from the start, not from the block before, so a late block doesn't shift
        // the others and the thread catches up.
        const double start = Now();
        // 20 s at 44100 Hz come to 1723 blocks of 512 frames.
        for (int i = 0; i < Seconds * Rate / Block; ++i) {
            while (Now() < start + double(i) * Block / Rate) Sleep(1);
            for (float& x : block) x = Noise() * 0.25f;
            const double before = Now();
            host.Render(block.data(), block.data(), Block);
            times.push_back((Now() - before) * 1e6);
        }
        done = true;
    });
    int impulses = 0;
    while (!done) {
        if (!replace) {
            Sleep(10);
            continue;
        }
        // The count is raised first, so the rate goes to 48000, back to 44100 and so on, and each
        // call brings a change. The blocks keep their pace of 44100 Hz meanwhile.
        ++impulses;
        host.SetSampleRate(impulses % 2 ? 48000 : Rate);
    }
    // The times belong to the audio thread until it has ended, so sorting has to wait for this.
    audio.join();
    std::sort(times.begin(), times.end());
    // With 1723 blocks, p99.9 is at index 1721, the second-longest time.
    std::printf("blocks of %d frames (%.0f us), %d impulses meanwhile: median %.0f us, p99.9 %.0f us, worst %.0f us\n",
                Block, 1e6 * Block / Rate, impulses, times[times.size() / 2], times[times.size() * 999 / 1000],
                times.back());
}

int main() {
    const TUnitsUser units({CoreUnits()});
    const String folder = ExtractFilePath(ExpandFileName(ParamStr(0)));
    // The plug-in is looked for in the program's own folder, whatever the current one is.
    TPlugHost host(folder + L"Halvorin_x64.dll", folder);
    CompareWithEngine(host);
    TimePreparation(host);
    TimeBlocks(host, false);
    // An odd number of changes leaves the host at 48000 Hz; no test comes after this one.
    TimeBlocks(host, true);
    std::filesystem::remove(ImpulseFile);
}
