// Renders a sound file through the plug-in, faster than real time. "./run" calls it.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <vector>

#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "support/PlugHost.h"
#include "support/Program.h"

namespace {
// Params has the plug-in's own order, and its index goes straight to SetParam. IsParamSet is
// needed because no number can mean "not given": -1 is a valid width.
struct TOptions {
    String Input, Output, Impulse, State, SaveState;
    int Params[4] = {-1, -1, 0, 0};  // dry, wet: as the plug-in has them
    bool IsParamSet[4] = {};
    int Block = 512;
};

int NumberOf(const String& text, const String& option, int min, int max) {
    // Text that isn't a number becomes min - 1 and so fails the range check as well. With --block,
    // "abc" turns into 0, which is below 1.
    const int value = StrToIntDef(text, min - 1);
    if (value < min || value > max)
        throw Exception(option + L" needs a number from " + IntToStr(min) + L" to " + IntToStr(max));
    return value;
}

TOptions ParseOptions() {
    // The position of a name is the index of its parameter, so "--width" sets parameter 2. The
    // first two take 0 to 1000, the others -1000 to 1000.
    static constexpr std::wstring_view paramNames[] = {L"--dry", L"--wet", L"--width", L"--wet-width"};
    TOptions options;
    const std::vector<String> files = ReadArguments([&](const String& option, const TTakeValue& takeValue) {
        const String value = takeValue();
        const auto* param = std::find(std::begin(paramNames), std::end(paramNames), option);
        if (param != std::end(paramNames)) {
            const auto index = param - paramNames;
            options.Params[index] = NumberOf(value, option, index < 2 ? 0 : -1000, 1000);
            options.IsParamSet[index] = true;
        } else if (option == L"--block")
            options.Block = NumberOf(value, option, 1, 1 << 20);
        else if (option == L"--impulse")
            options.Impulse = value;
        else if (option == L"--state")
            options.State = value;
        else if (option == L"--save-state")
            options.SaveState = value;
        else
            throw Exception(L"Unknown option " + option);
    });
    if (files.size() != 2) throw Exception(L"One input and one output file, please");
    options.Input = files[0];
    options.Output = files[1];
    return options;
}

// The input, then silence until the reverb has died away.
std::vector<float> RenderAll(TPlugHost& host, const TWAVSample& input, int block) {
    // Sizes and positions here count single floats, two to a frame. Ten seconds at 44100 Hz are
    // 882000 of them.
    const size_t inputSize = size_t(input.Length) * 2;
    const size_t quietEnd = size_t(input.SampleRate) * 2 * 10;  // a longer pause inside an impulse isn't expected
    const size_t longest = size_t(input.SampleRate) * 2 * 180;  // the longest impulse, stretched, and its delay
    std::vector<float> output, buffer(size_t(block) * 2);
    size_t soundEnd = inputSize;
    // The whole input always goes through. After it, rendering ends at ten seconds without sound
    // or 180 seconds past the input, whichever comes first. Once the input is done, soundEnd is
    // never beyond output.size(), so the unsigned subtractions can't wrap.
    while (output.size() < inputSize || (output.size() - soundEnd < quietEnd && output.size() - inputSize < longest)) {
        const size_t position = output.size();
        // The buffer still holds the output of the last block. Without clearing it, that would be
        // fed back wherever the input no longer fills the block.
        std::fill(buffer.begin(), buffer.end(), 0.0f);
        if (position < inputSize)
            std::memcpy(buffer.data(), input.FloatPtr() + position, std::min(buffer.size(), inputSize - position) * 4);
        host.Render(buffer.data(), buffer.data(), block);
        output.insert(output.end(), buffer.begin(), buffer.end());
        // The end of the sound is rounded up to a whole frame: i = 4 and i = 5 both give 6.
        for (size_t i = 0; i < buffer.size(); ++i)
            if (std::fabs(buffer[i]) > 0x1p-24f) soundEnd = std::max(soundEnd, position + (i | 1) + 1);
    }
    // soundEnd began at the input's size and only grows, so the result is at least as long as the
    // input and loses just the quiet tail.
    output.resize(soundEnd);
    return output;
}

void Run(const TOptions& options, const String& folder) {
    TWAVSample input;
    LoadSound(input, options.Input);

    TPlugHost host(folder + L"Halvorin_x64.dll", folder);
    // Keeps what follows the first '|'. Without one, find returns npos, adding 1 gives 0, and the
    // whole text remains.
    const auto error = [&] { return Utf8ToString(host.LastError.substr(host.LastError.find('|') + 1)); };
    const auto check = [&] {
        if (!host.LastError.empty()) throw Exception(error());
    };
    check();
    // The order matters: the state comes first, then the impulse and the parameters, so that
    // single options are applied on top of it. The state is saved when all of them are in.
    host.SetSampleRate(Round(input.SampleRate));
    if (!options.State.empty()) {
        TMemoryStream state;
        state.LoadFromFile(options.State);
        host.LoadState(state.Contents());
        check();
    }
    if (!options.Impulse.empty() && !host.LoadImpulse(options.Impulse))
        throw Exception(L"Can't load the impulse " + ExtractFileName(options.Impulse) + L". " + error());
    for (int i = 0; i < 4; ++i)
        if (options.IsParamSet[i]) host.SetParam(i, options.Params[i]);
    if (!options.SaveState.empty()) {
        const std::vector<uint8_t> state = host.SaveState();
        check();
        TSafeFileStream file(options.SaveState);
        file.WriteBuffer(state.data(), state.size());
        file.Commit();
    }
    const std::vector<float> rendered = RenderAll(host, input, options.Block);
    // The constructor takes frames, hence half the number of floats. The check must come before
    // the copy, which needs the memory.
    TWAVSample output(2, sfFloat32, int(rendered.size() / 2), false);
    if (output.IsEmpty()) throw EOutOfMemory();
    std::memcpy(output.FloatPtr(), rendered.data(), rendered.size() * 4);
    output.SampleRate = output.StoredRate = input.SampleRate;
    SaveWAVFile(output, options.Output);
}
}  // namespace

int main() {
    return RunProgram({CoreUnits(), FormatUnits()},
                      [] { Run(ParseOptions(), ExtractFilePath(ExpandFileName(ParamStr(0)))); });
}
