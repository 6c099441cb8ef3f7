// What is heard while something changes, and whether an impulse keeps its sound at every rate, against plain sums in
// double precision.
#include <windows.h>

#include <algorithm>
#include <complex>
#include <numbers>

#include "core/FileTools.h"
#include "dsp/EQCurves.h"
#include "host/PlugSounds.h"
#include "plugin/ImpulseBuilder.h"

using std::numbers::pi;

namespace {

// What the impulse makes of the input, on the left.
std::vector<double> Convolved(const TFrames& impulse, const TFrames& input) {
    std::vector<double> result(input.size() / 2);
    for (size_t i = 0; i < result.size(); ++i)
        if (input[2 * i] != 0)
            for (size_t k = 0; k < impulse.size() / 2 && i + k < result.size(); ++k)
                result[i + k] += double(input[2 * i]) * impulse[2 * k];
    return result;
}

// The same for a tone of full level, whose sum only grows by one term with each frame.
std::vector<double> ConvolvedTone(const TFrames& impulse, double step, size_t frames) {
    std::vector<double> result(frames);
    std::complex<double> sum;
    for (size_t i = 0; i < frames; ++i) {
        if (i < impulse.size() / 2) sum += double(impulse[2 * i]) * std::polar(1.0, -step * double(i));
        result[i] = std::imag(sum * std::polar(1.0, step * double(i)));
    }
    return result;
}

TFrames Tone(double step, size_t frames) {
    TFrames result(2 * frames);
    for (size_t i = 0; i < result.size(); ++i) result[i] = float(std::sin(step * double(i / 2)));
    return result;
}

// A setting of the plug-in, reached as a host reaches it.
struct TSetting {
    TPlugState State;
    int Rate = 44100;

    void Apply(TPlugHost& host) const {
        host.SetSampleRate(Rate);
        SetState(host, State);
    }
};

constexpr size_t Change = 150000, Fade = 10000, End = 300000;

// Renders through a change. No sample may lie outside what the old and the new setting alone make of the whole input.
double WorstSample(const TSetting& before, const TSetting& after, const TFrames& input, double toneStep) {
    const auto expected = [&](const TSetting& setting) {
        const auto host = MakeHost();
        setting.Apply(*host);
        const TFrames impulse = PlayedImpulse(*host, 140000);
        return toneStep > 0 ? ConvolvedTone(impulse, toneStep, input.size() / 2) : Convolved(impulse, input);
    };
    const std::vector<double> old = expected(before), next = expected(after);
    const auto host = MakeHost();
    before.Apply(*host);
    TFrames output = input;
    double worst = 0;
    for (size_t i = 0; i < End; i += 500) {
        if (i == Change) after.Apply(*host);
        host->Render(&output[2 * i], &output[2 * i], 500);
    }
    for (size_t i = 0; i < End; ++i) {
        const bool isOld = i<Change, isNew = i> Change + Fade;
        const double low = isOld ? old[i] : isNew ? next[i] : std::min(old[i], next[i]);
        const double high = isOld ? old[i] : isNew ? next[i] : std::max(old[i], next[i]);
        worst = std::max({worst, low - output[2 * i], output[2 * i] - high});
    }
    return worst;
}

constexpr int ChangeCount = 10;
class HeardChange : public testing::TestWithParam<int> {};

TEST_P(HeardChange, IsTheWayFromTheOldSoundToTheNewOne) {
    const auto host = MakeHost();
    const auto withImpulse = [&](const TFrames& impulse) {
        SaveFrames(impulse, L"change_ir.wav");
        EXPECT_TRUE(host->LoadImpulse(ExpandFileName(L"change_ir.wav")));
        TPlugState state = StateOf(*host);
        state.ByReference = false;
        TMemoryStream file;
        file.LoadFromFile(L"change_ir.wav");
        state.Impulse.assign(file.Contents().begin(), file.Contents().end());
        state.Flags = {false, false, false, false};
        state.Params = {0, 1000, 0, 0};
        return state;
    };
    const TPlugState room = withImpulse(Noise(3000, 1, 0.001)), hall = withImpulse(Noise(100000, 2, 0.00004));
    const auto with = [](TPlugState state, size_t knob, int value) {
        state.Knobs[knob] = value;
        return state;
    };
    const struct {
        const char* Name;
        TSetting Before, After;
    } cases[] = {
        {"pre-delay from none", {room}, {with(room, 1, 200)}},
        {"pre-delay across a power of two", {with(room, 1, 248)}, {with(room, 1, 252)}},
        {"pre-delay back to none", {with(room, 1, 1000)}, {room}},
        {"pre-delay of a hall", {with(hall, 1, 100)}, {with(hall, 1, 700)}},
        {"stretching", {room}, {with(room, 3, 300)}},
        {"self-convolution", {room}, {with(room, 2, 800)}},
        {"equaliser", {room}, {WithEQ(room, {0.3f, 0.7f, 0.2f})}},
        {"a room becomes a hall", {room}, {hall}},
        {"a hall becomes a room", {hall}, {with(room, 1, 500)}},
        {"rate", {room, 44100}, {room, 96000}},
    };
    static_assert(std::size(cases) == ChangeCount);
    const auto& [name, before, after] = cases[GetParam()];
    const double step = 2 * pi * 220 / 44100;
    const TFrames tone = Tone(step, End);
    TFrames noise(2 * End);
    const TFrames burst = Noise(4000, 3);
    std::copy(burst.begin(), burst.end(), noise.begin() + ptrdiff_t(2 * (Change - 2000)));
    EXPECT_LT(WorstSample(before, after, tone, step), 1e-4) << name << ", tone";
    EXPECT_LT(WorstSample(before, after, noise, 0), 1e-4) << name << ", noise";
}
INSTANTIATE_TEST_SUITE_P(Changes, HeardChange, testing::Range(0, ChangeCount));

}  // namespace

TEST(Changes, AProjectIsRenderedRightAtOnce) {
    const auto maker = MakeHost();
    TPlugState state = WithEQ(StateOf(*maker), {0.3f, 0.7f, 0.2f});
    state.Params = {300, 900, 200, 0};
    state.Knobs[1] = 400;
    const TFrames input = Noise(20000, 4);
    const auto render = [&](int wait) {
        const auto host = MakeHost(48000);
        SetState(*host, state);
        Sleep(DWORD(wait));
        TFrames output = input;
        host->Render(output.data(), output.data(), int(output.size() / 2));
        return output;
    };
    const TFrames now = render(0), later = render(1000);
    double worst = 0;  // instances differ in their rounding
    for (size_t i = 0; i < now.size(); ++i) worst = std::max<double>(worst, std::fabs(now[i] - later[i]));
    EXPECT_LT(worst, 1e-5);
}

// ---- Impulses at other rates and through the equaliser

static std::complex<double> Response(const TFrames& impulse, double frequency, double rate) {
    std::complex<double> sum;
    for (size_t i = 0; i < impulse.size() / 2; ++i)
        if (impulse[2 * i] != 0)
            sum += double(impulse[2 * i]) * std::polar(1.0, -2 * pi * frequency * double(i) / rate);
    return sum;
}

// A click, a cabinet and a hall; the first two begin with their first frame, as trimmed recordings do.
static std::vector<std::pair<const char*, TFrames>> ImpulsesAt(double rate) {
    TFrames click = {1, 1}, cabinet(size_t(rate * 0.04) * 2), hall = Noise(int(rate * 0.8), 5, 8 / rate);
    for (size_t i = 0; i < cabinet.size(); ++i) {
        const double t = double(i / 2) / rate;
        cabinet[i] = float(std::exp(-900 * t) * std::cos(2 * pi * 2400 * t) +
                           0.4 * std::exp(-300 * t) * std::cos(2 * pi * 130 * t));
    }
    const size_t fade = size_t(rate * 0.005);
    for (size_t i = 0; i < 2 * fade; ++i) hall[i] *= float(i / 2) / float(fade);
    return {{"click", click}, {"cabinet", cabinet}, {"hall", hall}};
}

TEST(Changes, AnImpulseKeepsItsLevelAndColourAtEveryRate) {
    for (const int fileRate : {44100, 48000, 96000})
        for (const auto& [name, impulse] : ImpulsesAt(fileRate)) {
            SaveFrames(impulse, L"rate_ir.wav", fileRate);
            const auto host = MakeHost();
            TPlugState state = StateOf(*host);
            state.Flags.Normalize = false;
            SetState(*host, state);
            ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"rate_ir.wav")));
            for (const int rate : {44100, 48000, 96000, 192000}) {
                host->SetSampleRate(rate);
                const TFrames played = PlayedImpulse(*host, size_t(rate));
                for (const double f : {60.0, 250.0, 1000.0, 1500.0, 4000.0, 9000.0, 16000.0}) {
                    // As a number with its phase: an added delay would show, and comb with the dry sound.
                    const std::complex<double> expected = Response(impulse, f, fileRate) * (44100.0 / fileRate);
                    EXPECT_LT(std::abs(Response(played, f, rate) / expected - 1.0), 0.05)
                        << name << " of " << fileRate << " Hz at " << rate << " Hz: " << f << " Hz";
                }
            }
        }
}

TEST(Changes, TheEqualiserDoesWhatItsCurveSaysToEveryImpulse) {
    const TValueMapping scale = MakeEQScale();
    for (const int fileRate : {44100, 96000})
        for (const auto& [name, impulse] : ImpulsesAt(fileRate)) {
            SaveFrames(impulse, L"eq_ir.wav", fileRate);
            const auto host = MakeHost();
            TPlugState state = StateOf(*host);
            state.Flags.Normalize = false;
            SetState(*host, state);
            ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"eq_ir.wav")));
            const TPlugState flat = StateOf(*host);
            for (const int rate : {44100, 96000})
                for (const int mix : {500, 1000}) {
                    host->SetSampleRate(rate);
                    SetState(*host, flat);
                    const TFrames plain = PlayedImpulse(*host, size_t(rate));
                    TPlugState dipped = WithEQ(flat, {0.5f, 0.5f, 0.02f, 0.5f, 0.6f});
                    dipped.Knobs[4] = mix;
                    SetState(*host, dipped);
                    const TFrames played = PlayedImpulse(*host, size_t(rate));
                    for (const double position : {0.3, 0.4, 0.47, 0.5, 0.6, 0.7, 0.9}) {
                        const double f = scale.ToValue(position);
                        const double value = position < 0.5    ? 0.5 - 0.48 * std::max(0.0, position - 0.25) / 0.25
                                             : position < 0.75 ? 0.02 + 0.48 * (position - 0.5) / 0.25
                                                               : 0.5 + 0.1 * (position - 0.75) / 0.25;
                        const double drawn = 1 + mix * 0.001 * (EQGain(value) - 1);
                        const double gain = std::abs(Response(played, f, rate)) / std::abs(Response(plain, f, rate));
                        EXPECT_LT(std::fabs(20 * std::log10(gain / drawn)), 0.5)
                            << name << " of " << fileRate << " Hz at " << rate << " Hz, mix " << mix << ": " << f
                            << " Hz";
                    }
                }
        }
}
