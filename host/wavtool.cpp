// Trims, fades, normalises and resamples a sound file: the sample operations from the command line.
#include <cmath>
#include <cstdio>

#include "core/Units.h"
#include "formats/SmpLoader.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"

static constexpr char Help[] =
    "wavtool IN OUT.wav [operation...]     applied in this order; times are in seconds\n"
    "    --trim START END                  keeps what lies between them\n"
    "    --trim-silence DB                 cuts both ends off up to the first frame that is louder, as -60\n"
    "    --fade-in TIME  --fade-out TIME\n"
    "    --normalize DB                    the level of the peak, as -1\n"
    "    --rate HZ                         resamples\n"
    "    --quality 1..10                   of the --rate operations after it (9)\n"
    "IN may have any format that the system reads. An older OUT is replaced only by a complete file.\n";

// The words after the file names, taken one by one.
class TArguments {
public:
    bool AtEnd() const { return Next > ParamCount(); }
    String Take() { return ParamStr(Next++); }
    double TakeNumber(const String& option, double min, double max) {
        double value;
        if (AtEnd() || !TryStrToFloat(ParamStr(Next), value) || value < min || value > max)
            throw Exception(option + L" needs a number from " + FloatToStr(min) + L" to " + FloatToStr(max));
        ++Next;
        return value;
    }

private:
    int Next = 3;
};

static double GainOf(double decibels) {
    return std::pow(10, decibels / 20);
}

static void Apply(TWAVSample& sample, const String& option, TArguments& arguments, int& quality) {
    const double seconds = sample.Length / sample.SampleRate;
    const auto takeFrames = [&](double min) {
        return Round(arguments.TakeNumber(option, min, seconds) * sample.SampleRate);
    };
    int first = 0, last = sample.Length - 1;
    if (option == L"--trim") {
        first = takeFrames(0);
        last = takeFrames(first / sample.SampleRate) - 1;
        if (last < first) throw Exception(L"--trim would leave nothing");
        sample.Crop(first, last);
    } else if (option == L"--trim-silence") {
        sample.TrimSilence(first, last, float(GainOf(arguments.TakeNumber(option, -200, 0))));
    } else if (option == L"--fade-in") {
        sample.Fade(0, takeFrames(0) - 1, 0, 1, fsRaisedCosine, 0);
    } else if (option == L"--fade-out") {
        sample.Fade(last - takeFrames(0) + 1, last, 1, 0, fsRaisedCosine, 0);
    } else if (option == L"--normalize") {
        sample.Normalize(first, last, float(GainOf(arguments.TakeNumber(option, -200, 0))), false, false, true);
    } else if (option == L"--rate") {
        sample.SetSampleRate(std::round(arguments.TakeNumber(option, 1000, 1000000)), quality);
    } else if (option == L"--quality") {
        quality = Round(arguments.TakeNumber(option, 1, 10));
    } else {
        throw Exception(L"Unknown operation " + option);
    }
}

static void Run() {
    TWAVSample sample;
    const String input = ParamStr(1), output = ParamStr(2);
    if (!FileExists(input)) throw Exception(L"There is no file " + input);
    const TLoadResult result = LoadSampleFile(sample, input);
    if (result != lrOk) throw Exception(LoadFailure(result, L"Can't read " + input + L"."));
    sample.RegionsLocked = false;
    TArguments arguments;
    for (int quality = 9; !arguments.AtEnd();) Apply(sample, arguments.Take(), arguments, quality);
    SaveWAVFile(sample, output);
    std::printf("%s\n", StringToUtf8(sample.GetDescription(1)).c_str());
}

int main() {
    if (ParamCount() < 2) {
        std::fputs(Help, stderr);
        return 2;
    }
    try {
        const TUnitsUser units({CoreUnits(), FormatUnits()});
        Run();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
