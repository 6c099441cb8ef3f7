// The restoration plug-in on files of 32-bit floats at 44100 Hz, one channel, that bench_restoration.sh makes.
//
//     bench_restoration clean|clip|click SOURCE TARGET [NOISE]    what it takes out, by the plug-in's default settings
//     bench_restoration compare CLEAN FILE...                     the signal-to-noise ratio of each file in dB
#include <cmath>
#include <cstdio>
#include <cstring>
#include <vector>

#include "Measuring.h"
#include "sorrelby/Sorrelby.h"

// Reads raw floats, sends them through the plug-in DLL block by block and writes the result, or
// compares finished files with a clean one. Restore loads the plug-in, switches on the filter that
// was asked for, lets it hear the noise file if one is given, then times the run over the source.
// The target comes out as long as the source, with the latency cut off its front. Ratio is
// independent of the plug-in and works on the files alone.
static std::vector<float> Load(const char* name) {
    std::vector<float> data;
    if (FILE* const file = std::fopen(name, "rb")) {
        std::fseek(file, 0, SEEK_END);
        data.resize(size_t(std::ftell(file)) / sizeof(float));
        std::rewind(file);
        // Fewer floats may be read than the size promised, so the vector shrinks to what came.
        data.resize(std::fread(data.data(), sizeof(float), data.size(), file));
        std::fclose(file);
    }
    return data;
}

// Against the clean signal, at the delay where the file fits best: some filters shift it.
static double Ratio(const std::vector<float>& clean, const std::vector<float>& file) {
    // Kept free at both ends, so that i + delay stays inside both files: with 100000 samples, i
    // runs from 8192 to 91807 and reaches at most 99998. Files of 16384 samples or fewer leave
    // nothing to compare.
    constexpr int most = 8192;
    const int size = int(std::min(clean.size(), file.size())) - 2 * most;
    const auto ratio = [&](int delay, int step) {
        // The tiny noise to start with keeps an identical file from dividing by zero.
        double signal = 0, noise = 1e-30;
        for (int i = most; i < most + size; i += step) {
            const double error = double(file[size_t(i + delay)]) - clean[size_t(i)];
            signal += double(clean[size_t(i)]) * clean[size_t(i)];
            noise += error * error;
        }
        return 10 * std::log10(signal / noise);
    };
    int best = 0;
    // Every 97th sample is enough to find the delay; the ratio that is returned then takes all of
    // them.
    for (int delay = -64; delay < most; ++delay)
        if (ratio(delay, 97) > ratio(best, 97)) best = delay;
    return ratio(best, 1);
}

static int Restore(const char* what, const char* source, const char* target, const char* noiseName) {
    constexpr int rate = 44100, block = 16384;
    const HMODULE module = LoadLibraryW(L"Sorrelby_x64.dll");
    const auto entry =
        reinterpret_cast<CvPluginEntryFunction>(reinterpret_cast<void*>(GetProcAddress(module, "CvPluginEntry")));
    const CvPluginFunctions& f = *entry();
    const CvPluginHost host{};
    CvPlugin* const plugin = f.Create(&host);
    f.Setup(plugin, rate, block);
    f.Call(plugin, SorrelbyHostCode, 0, nullptr);
    f.Call(plugin, SorrelbyPrepare, 0, nullptr);
    // One of the three words turns on its own filter and turns the other two off.
    f.SetParam(plugin, spDenoise, !std::strcmp(what, "clean"));
    f.SetParam(plugin, spDeclip, !std::strcmp(what, "clip"));
    f.SetParam(plugin, spDeclick, !std::strcmp(what, "click"));
    std::vector<float> silence(block), other(block), output(block);
    const auto run = [&](std::vector<float>& data) {
        // Works in place, and the last block may be shorter. The plug-in gets two channels: the
        // second is silent and its output is dropped.
        for (size_t done = 0; done < data.size(); done += block) {
            const int frames = int(std::min<size_t>(block, data.size() - done));
            const float* const inputs[] = {&data[done], silence.data()};
            float* const outputs[] = {output.data(), other.data()};
            f.Process(plugin, inputs, outputs, frames);
            std::copy_n(output.begin(), frames, data.begin() + int(done));
        }
    };
    // Analysis has to be on while the noise plays and off again before the source, or the source
    // would be analysed too.
    f.SetParam(plugin, spAnalyse, 1);
    f.Reset(plugin);
    if (noiseName) {
        std::vector<float> noise = Load(noiseName);
        run(noise);
    }
    f.Reset(plugin);
    f.SetParam(plugin, spAnalyse, 0);
    f.Reset(plugin);
    CvPluginInfo info{};
    f.GetInfo(plugin, &info);
    std::vector<float> data = Load(source);
    // Zeros at the end push the last sounds out of the plug-in: 44100 samples and a latency of
    // 2048 make 46148 to process, of which the last 44100 are written.
    data.resize(data.size() + size_t(info.Latency));
    const double start = Now();
    run(data);
    std::printf("%-40s %5.1f times as fast as it sounds\n", target, double(data.size()) / rate / (Now() - start));
    f.Destroy(plugin);
    FILE* const file = std::fopen(target, "wb");
    if (!file) return 1;
    std::fwrite(&data[size_t(info.Latency)], sizeof(float), data.size() - size_t(info.Latency), file);
    return std::fclose(file);
}

int main(int argc, char** argv) {
    if (argc >= 4 && !std::strcmp(argv[1], "compare")) {
        const std::vector<float> clean = Load(argv[2]);
        for (int i = 3; i < argc; ++i) std::printf("%-40s %6.2f dB\n", argv[i], Ratio(clean, Load(argv[i])));
        return 0;
    }
    return argc >= 4 ? Restore(argv[1], argv[2], argv[3], argc > 4 ? argv[4] : nullptr) : 0;
}
