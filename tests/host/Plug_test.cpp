#include <gtest/gtest.h>
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <functional>
#include <limits>
#include <random>
#include <thread>
#include <utility>

#include "core/FileTools.h"
#include "dsp/EQCurves.h"
#include "formats/WAVFiles.h"
#include "host/PlugSounds.h"
#include "plugin/ImpulseBuilder.h"
#include "plugin/ZP_VeskPlug.h"
#include "support/Resources.h"
#include "support/SharedFolder.h"

static double Difference(const TFrames& a, const std::vector<double>& b) {
    double worst = 0;
    for (size_t i = 0; i < a.size(); ++i) worst = std::max(worst, std::fabs(a[i] - b[i]));
    return worst;
}

TEST(Plug, SoundIsTheDryInputPlusItsConvolution) {
    const TFrames impulse = Noise(3000, 1, 0.001), input = Noise(4000, 2);
    for (const int rate : {44100, 48000, 96000}) {
        SaveFrames(impulse, L"reference_ir.wav", rate);
        const auto host = MakeHost(rate);
        TPlugState state = StateOf(*host);
        state.Flags.Normalize = false;
        SetState(*host, state);
        ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"reference_ir.wav")));
        host->SetParam(0, 700);
        host->SetParam(1, 800);
        host->SetParam(2, 300);
        host->SetParam(3, -500);
        const size_t frames = 8000;
        const TFrames output = RenderAll(*host, input, frames);

        const double dry = (std::pow(11, 0.7) - 1) / 10, wet = (std::pow(1001, 0.8) - 1) / 1000 * 44100 / rate;
        const double in = (std::pow(5, 0.3) - 1) / 4 / 2, out = -0.25;  // how much of the other channel is mixed in
        std::vector<double> expected(frames * 2), narrowed(input.size());
        for (size_t i = 0; i < input.size(); ++i) {
            narrowed[i] = (1 - in) * input[i] + in * input[i ^ 1];
            expected[i] = dry * input[i];
        }
        for (size_t n = 0; n < frames; ++n) {
            double sum[2] = {};
            for (size_t k = 0; k < impulse.size() / 2 && k <= n; ++k)
                if (n - k < input.size() / 2)
                    for (size_t c = 0; c < 2; ++c) sum[c] += double(impulse[2 * k + c]) * narrowed[2 * (n - k) + c];
            for (size_t c = 0; c < 2; ++c) expected[2 * n + c] += wet * ((1 - out) * sum[c] + out * sum[1 - c]);
        }
        EXPECT_LT(Difference(output, expected), 2e-5) << rate;
    }
}

// In the short blocks of a host that answers at once.
TEST(Plug, ASoftDryLevelIsTurnedOffWithoutAClick) {
    const auto host = MakeHost();
    host->SetParam(0, 100);
    host->SetParam(1, 0);
    host->Plug().HandleHostMessage(hmReset, 0, 0);
    const TFrames input(2 * 32, 1.0f);
    TFrames output(input.size());
    host->Render(input.data(), output.data(), 32);
    const float soft = output.back();
    EXPECT_NEAR(soft, 0.027, 0.001);
    host->SetParam(0, 0);
    float level = soft, steepest = 0;
    for (int i = 0; i < 50; ++i) {
        host->Render(input.data(), output.data(), 32);
        for (const float next : output) steepest = std::max(steepest, std::abs(next - std::exchange(level, next)));
    }
    EXPECT_LT(steepest, soft / 500);
    EXPECT_EQ(level, 0);

    host->Render(TFrames(input.size()).data(), output.data(), 32);
    host->SetParam(0, 100);
    host->Render(input.data(), output.data(), 32);
    EXPECT_EQ(output.front(), soft) << "nothing was heard that could click";
}

TEST(Plug, WhatIsSetRightAfterAResetCountsAtOnce) {
    const auto host = MakeHost();
    const TFrames input = Noise(1000, 3);
    const auto play = [&](int levels) {
        host->Plug().HandleHostMessage(hmReset, 0, 0);
        for (int param = 0; param < 4; ++param) host->SetParam(param, levels);
        TFrames output(input.size());
        host->Render(input.data(), output.data(), 1000);
        return output;
    };
    play(900);
    const TFrames first = play(300);
    EXPECT_LT(Difference(play(300), {first.begin(), first.end()}), 1e-6);
}

TEST(Plug, EachImpulseKnobDoesWhatItSays) {
    SaveFrames(Noise(4410, 3), L"knobs_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"knobs_ir.wav")));
    const TPlugState start = StateOf(*host);
    const auto playedWith = [&](size_t knob, int value) {
        TPlugState state = start;
        state.Flags.Normalize = false;
        state.Knobs[knob] = value;
        SetState(*host, state);
        return PlayedImpulse(*host, 30000);
    };
    const auto lengthOf = [](const TFrames& frames) {
        size_t last = frames.size() - 1;
        while (last > 0 && std::fabs(frames[last]) < 1e-6) --last;
        return last / 2 + 1;
    };
    const auto startOf = [](const TFrames& frames) {
        size_t first = 0;
        while (std::fabs(frames[first]) < 1e-6) ++first;
        return first / 2;
    };
    const TFrames plain = playedWith(4, 1000);
    EXPECT_EQ(lengthOf(plain), 4410u);
    EXPECT_EQ(startOf(plain), 0u);

    const size_t delay = size_t(std::lround((std::sqrt(7) - 1) / 12 * 44100));
    EXPECT_EQ(startOf(playedWith(1, 500)), delay);

    // Twice as long, with the pitch an octave down.
    EXPECT_NEAR(double(lengthOf(playedWith(3, 1000))), 8820, 520);  // the resampler rings out

    // The half of the impulse that is convolved with itself reaches further than the impulse would.
    const TFrames folded = playedWith(2, 1000);
    EXPECT_NEAR(folded[0], plain[0] / 2, 0.02);
    EXPECT_GT(std::fabs(folded[2 * 4000] - plain[2 * 4000] / 2), 1e-3);
}

// The level of one frequency.
static double LevelAt(const TFrames& frames, double frequency) {
    double re = 0, im = 0;
    for (size_t i = 0; i < frames.size() / 2; ++i) {
        const double angle = 2 * 3.141592653589793 * frequency * double(i) / 44100;
        re += frames[2 * i] * std::cos(angle);
        im += frames[2 * i] * std::sin(angle);
    }
    return std::hypot(re, im);
}

TEST(Plug, TheEqualiserFollowsItsCurve) {
    TFrames click(2 * 2000);
    click[2000] = click[2001] = 0.25f;
    SaveFrames(click, L"eq_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"eq_ir.wav")));
    const TPlugState start = StateOf(*host);
    const auto played = [&](std::initializer_list<float> values, int mix) {
        TPlugState state = WithEQ(start, values);
        state.Flags.Normalize = false;
        state.Knobs[4] = mix;
        SetState(*host, state);
        return PlayedImpulse(*host, 8000);
    };
    EXPECT_NEAR(played({1, 1}, 1000)[2000], 1, 1e-4);  // flat at the top: four times
    EXPECT_NEAR(played({1, 1}, 0)[2000], 0.25, 1e-5);

    // From silence at 0 Hz to four times at the upper end of the scale.
    const TFrames slope = played({0, 1}, 1000);
    const TValueMapping scale = MakeEQScale();
    for (const double frequency : {200.0, 1000.0, 5000.0, 15000.0})
        EXPECT_NEAR(LevelAt(slope, frequency), 0.25 * EQGain(scale.FromValue(frequency)), 0.01) << frequency;
}

TEST(Plug, ALongerImpulseDoesNotBringBackWhatHasDiedAway) {
    TFrames late(2 * 120000);
    late[0] = late[2 * 119999] = 1;
    SaveFrames(late, L"late_ir.wav");
    SaveFrames(Noise(40000, 9), L"short_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"short_ir.wav")));
    EXPECT_EQ(RenderAll(*host, Noise(60000, 10), 150000).back(), 0);
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"late_ir.wav")));
    TFrames silence(2 * 200000);
    for (size_t i = 0; i < silence.size(); i += 1000) host->Render(&silence[i], &silence[i], 500);
    EXPECT_TRUE(silence == TFrames(silence.size()));
}

TEST(Plug, TheOldTailFadesUnderAShorterImpulse) {
    SaveFrames(Noise(60000, 4, 0.00005), L"long_ir.wav");
    SaveFrames(Noise(100, 5), L"short_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"long_ir.wav")));
    PlayedImpulse(*host, 5000);
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"short_ir.wav")));
    TFrames tail(2 * 20000);
    for (size_t i = 0; i < tail.size(); i += 500) host->Render(&tail[i], &tail[i], 250);
    const auto loudest = [&](ptrdiff_t frame) {
        return *std::max_element(tail.begin() + 2 * frame, tail.begin() + 2 * frame + 400);
    };
    EXPECT_GT(loudest(0), 0.05);
    EXPECT_GT(loudest(800), 0.02);  // it doesn't stop within a frame
    EXPECT_LT(loudest(800), loudest(0));
    EXPECT_LT(loudest(5000), 1e-5);
}

// A WAV file whose last value is another one, which our own files wouldn't have.
static std::vector<uint8_t> ImageOf(const TFrames& frames, double rate, float last) {
    TWAVSample sample(2, sfFloat32, int(frames.size() / 2), false);
    std::memcpy(sample.FloatPtr(), frames.data(), frames.size() * 4);
    sample.SampleRate = rate;
    TMemoryStream image;
    SaveWAVToStream(sample, image, 0, sample.Length - 1, wwNoMetadata, wmStored);
    image.SetPosition(image.GetSize() - 4);
    image.WriteValue(last);
    return {image.Contents().begin(), image.Contents().end()};
}

TEST(Plug, AnImpulseThatIsNoSoundIsRefused) {
    SaveFrames(Noise(2000, 8), L"sound_ir.wav");
    TMemoryStream(ImageOf(Noise(2000, 9), 44100, NAN)).SaveToFile(L"broken_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"sound_ir.wav")));
    const TFrames good = PlayedImpulse(*host, 3000);
    host->LoadImpulse(ExpandFileName(L"broken_ir.wav"));
    const TFrames played = PlayedImpulse(*host, 3000);
    EXPECT_LT(Difference(played, {good.begin(), good.end()}), 1e-5);
    EXPECT_NE(host->LastError.find("no numbers"), std::string::npos) << host->LastError;
}

TEST(Plug, ABrokenValueInTheInputIsSoonOver) {
    SaveFrames(Noise(20000, 20, 0.0002), L"long_ir.wav");
    const auto host = MakeHost(), other = MakeHost();
    for (TPlugHost* each : {host.get(), other.get()}) ASSERT_TRUE(each->LoadImpulse(ExpandFileName(L"long_ir.wav")));
    TFrames sound = Noise(4000, 21);
    for (const size_t at : {1000, 1001, 1500, 1501, 1502, 1600}) sound[at] = 0;
    const TFrames expected = RenderAll(*other, sound, 30000);
    // What a filter does that gets out of hand.
    sound[1000] = NAN;
    sound[1001] = -INFINITY;
    for (int i = 0; i < 3; ++i) sound[size_t(1500 + i)] = std::pow(1e12f, float(i + 1));
    sound[1600] = 3e38f;
    TFrames played = RenderAll(*host, sound, 30000);
    for (size_t i = 2000; i < played.size(); ++i) ASSERT_NEAR(played[i], expected[i], 1e-5) << i;
}

TEST(Plug, ARecordingOfNothingLeavesTheImpulseInTune) {
    SaveFrames(Noise(4000, 10), L"tuned_ir.wav");
    const auto host = MakeHost(), other = MakeHost(88200);
    for (TPlugHost* each : {host.get(), other.get()}) ASSERT_TRUE(each->LoadImpulse(ExpandFileName(L"tuned_ir.wav")));
    host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    host->SetSampleRate(88200);
    host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    const TFrames expected = PlayedImpulse(*other, 9000);
    EXPECT_LT(Difference(PlayedImpulse(*host, 9000), {expected.begin(), expected.end()}), 1e-5);
}

static std::array<int32_t, NumStored> SomeKnobs() {
    auto knobs = StoredDefaults();
    std::ranges::copy(std::array{0, 10, 20, -30, 400}, knobs.begin());
    return knobs;
}

TEST(Plug, AStateComesBackAsItWasSaved) {
    SaveFrames(Noise(1000, 4), L"state_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"state_ir.wav")));
    TPlugState state = StateOf(*host);
    EXPECT_TRUE(state.ByReference);  // an untouched file is only named
    state.Params = {1, 2, -3, 4};
    state.Knobs = SomeKnobs();
    state.Flags = {true, true, true, false};
    state.LatencyFrames = 77;
    state.View = {0.001, 0.002, 0, 0.01, 0.5f};
    SetState(*host, state);
    EXPECT_EQ(host->LastError, "");
    const std::vector<uint8_t> saved = host->SaveState();
    const TPlugState back = StateOf(*host);
    EXPECT_EQ(back.Params, state.Params);
    EXPECT_EQ(back.Knobs, state.Knobs);
    EXPECT_EQ(back.LatencyFrames, 77);
    EXPECT_FALSE(back.Flags.Normalize);

    const auto other = MakeHost();
    other->LoadState(saved);
    EXPECT_EQ(other->SaveState(), saved);

    // Embedded: the audio travels inside the project.
    state = back;
    state.Flags.NoEmbed = false;
    SetState(*host, state);
    const std::vector<uint8_t> embedded = host->SaveState();
    EXPECT_GT(embedded.size(), 8000u);
    std::filesystem::remove(L"state_ir.wav");
    other->LoadState(embedded);
    EXPECT_EQ(other->LastError, "");
    EXPECT_EQ(other->SaveState(), embedded);

    // However damaged it is, nothing plays louder than the knobs go.
    state.Params = {INT32_MAX, 5000, -5000, 4};
    SetState(*host, state);
    EXPECT_EQ(StateOf(*host).Params, (std::array<int32_t, NumParams>{1000, 1000, -1000, 4}));
}

TEST(Plug, ProjectsOfTheFirstVersionOpen) {
    const auto host = MakeHost();
    TPlugState state = StateOf(*host);
    state.Knobs = SomeKnobs();
    state.LatencyFrames = 77;
    SetState(*host, state);
    std::vector<uint8_t> old = host->SaveState();
    const uint32_t version = 10;
    std::memcpy(old.data(), &version, 4);
    const auto latency = old.end() - 4 * (NumStored + 1);
    old.erase(latency, latency + 4);                                      // it had neither the latency
    old.resize(old.size() - 4 * (NumStored - 4));                         // nor more than four knobs
    old.erase(old.begin() + 4 + 4 * 4, old.begin() + 4 + 4 * NumParams);  // and as many parameters
    host->LoadState(old);
    EXPECT_EQ(host->LastError, "");
    const TPlugState loaded = StateOf(*host);
    auto knobs = StoredDefaults();
    std::copy_n(state.Knobs.begin(), 4, knobs.begin());
    EXPECT_EQ(loaded.Knobs, knobs);
    EXPECT_EQ(loaded.LatencyFrames, 0);
}

TEST(Plug, AProjectKeepsNamingAnImpulseThatIsMissingToday) {
    SaveFrames(Noise(1000, 5), L"missing_ir.wav");
    std::unique_ptr<TPlugHost> host;
    const auto newInstance = [&] {
        host = MakeHost();
        host->PathToProject = [](const std::string&) { return std::string("%Project%/missing_ir.wav"); };
        host->PathFromProject = [](const std::string&) { return StringToUtf8(ExpandFileName(L"missing_ir.wav")); };
    };
    newInstance();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"missing_ir.wav")));
    const std::vector<uint8_t> saved = host->SaveState();
    MoveFileW(L"missing_ir.wav", L"moved_ir.wav");
    newInstance();
    host->LoadState(saved);
    EXPECT_NE(host->LastError.find("missing_ir.wav"), std::string::npos);
    const std::vector<uint8_t> again = host->SaveState();
    EXPECT_EQ(StateOf(*host).FileName, L"%Project%/missing_ir.wav");
    EXPECT_TRUE(StateOf(*host).ByReference);
    MoveFileW(L"moved_ir.wav", L"missing_ir.wav");
    host->LoadState(again);
    EXPECT_EQ(host->LastError, "");
    EXPECT_EQ(host->SaveState(), saved);
    std::filesystem::remove(L"missing_ir.wav");
}

TEST(Plug, AHostWithoutAnswersGetsTheImpulseBack) {
    SaveFrames(Noise(1000, 5), L"unanswered_ir.wav");
    const auto host = MakeHost(), other = MakeHost();
    for (TPlugHost* each : {host.get(), other.get()})
        each->PathToProject = each->PathFromProject = [](const std::string&) { return std::string(); };
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"unanswered_ir.wav")));
    const std::vector<uint8_t> saved = host->SaveState();
    other->LoadState(saved);
    EXPECT_EQ(other->LastError, "");
    EXPECT_EQ(other->SaveState(), saved);
    EXPECT_EQ(StateOf(*other).FileName, ExpandFileName(L"unanswered_ir.wav"));
}

// Whatever is heard instead of a missing file is saved, unless nothing is lost with it.
TEST(Plug, NoDeadLinkIsSavedInPlaceOfASoundThatLiesInNoFile) {
    const String file = ExpandFileName(L"own_ir.wav");
    const auto host = MakeHost();
    TPlugState preset = StateOf(*host), embedded = preset;
    preset.FileName = ExpandFileName(L"nowhere_ir.wav");
    embedded.ByReference = false;
    const auto embed = [&](int frames) {
        TWAVSample sample(2, sfFloat32, frames, true);
        TMemoryStream image;
        SaveWAVToStream(sample, image, 0, frames - 1, 0, wmStored);
        embedded.Impulse.assign(image.Contents().begin(), image.Contents().end());
        SetState(*host, embedded);
    };
    const auto remove = [&] { DeleteFileW(file.c_str()); };
    const auto overwrite = [&] { SaveFrames(Noise(500, 6), file); };
    const auto moveToTemp = [&] {
        const String temporary = GetTempFolder() + L"own_ir.wav";
        MoveFileExW(file.c_str(), temporary.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_COPY_ALLOWED);
        ASSERT_TRUE(host->LoadImpulse(temporary));
    };
    const struct {
        const char* Name;
        std::function<void()> Before, After;  // the preset
        bool StandsIn;
    } cases[] = {{"in its file", {}, {}, true},
                 {"empty", [&] { embed(0); }, remove, true},
                 {"from a project", [&] { embed(1000); }, {}, false},
                 {"in a temporary one", moveToTemp, {}, false},
                 {"deleted before", remove, {}, false},
                 {"overwritten before", overwrite, {}, false},
                 {"deleted after", {}, remove, false},
                 {"overwritten after", {}, overwrite, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        SaveFrames(Noise(1000, 5), file);
        ASSERT_TRUE(host->LoadImpulse(file));
        if (c.Before) c.Before();
        SetState(*host, preset);
        EXPECT_NE(host->LastError, "");
        if (c.After) c.After();
        const TPlugState saved = StateOf(*host);
        EXPECT_EQ(saved.ByReference, c.StandsIn);
        EXPECT_EQ(saved.FileName == preset.FileName, c.StandsIn);
        TWAVSample sound;
        LoadWAVFromMemory(sound, saved.Impulse);
        EXPECT_EQ(sound.Length, c.StandsIn ? 0 : 1000);
    }
}

TEST(Plug, DamagedStatesChangeNothingAndSaySo) {
    const auto host = MakeHost();
    TPlugState state = StateOf(*host);
    state.Flags.NoEmbed = false;
    SetState(*host, state);
    const std::vector<uint8_t> good = host->SaveState();
    for (size_t size = 0; size < good.size(); size += size < 200 ? 1 : good.size() / 37) {
        host->LoadState({good.begin(), good.begin() + ptrdiff_t(size)});
        EXPECT_NE(host->LastError, "") << size;
    }
    const uint32_t newest = good[2];
    for (const uint32_t version : {0u, 9u, newest + 1, (newest + 1) << 16 | 3, newest << 16 | 4}) {
        std::vector<uint8_t> other = good;
        std::memcpy(other.data(), &version, 4);
        host->LoadState(other);
        EXPECT_NE(host->LastError, "") << version;
    }
    EXPECT_EQ(host->SaveState(), good);
}

TEST(Plug, ADamagedImpulseTakesNoOtherSettingsAlong) {
    const auto host = MakeHost();
    TPlugState state = WithEQ(StateOf(*host), {0.2f, 0.7f});
    state.ByReference = false;
    state.Flags.NoEmbed = false;
    state.Knobs = SomeKnobs();
    for (const auto& [rate, last] : {std::pair(44.0, 0.5f), {44100.0, INFINITY}, {44100.0, 1e38f}}) {
        state.Impulse = ImageOf(Noise(3000, 22), rate, last);
        const auto other = MakeHost();
        SetState(*other, state);
        EXPECT_EQ(other->LastError, "");
        TWAVSample impulse;
        ASSERT_EQ(LoadWAVFromMemory(impulse, StateOf(*other).Impulse), lrOk);
        EXPECT_EQ(impulse.Length, 3000) << "the frames are still there";
        EXPECT_LE(impulse.GetPeak(0, 2999), 0.5f);
        EXPECT_EQ(StateOf(*other).Knobs, state.Knobs);
    }
    state.Impulse = ImageOf(Noise(3000, 22), 44100, 8e6f);  // never scaled, but whole
    SetState(*host, state);
    TWAVSample loud;
    ASSERT_EQ(LoadWAVFromMemory(loud, StateOf(*host).Impulse), lrOk);
    EXPECT_EQ(loud.GetPeak(0, 2999), 8e6f);
    state.Impulse.assign(1000, 7);
    SetState(*host, state);
    EXPECT_NE(host->LastError.find("damaged"), std::string::npos);
    EXPECT_EQ(StateOf(*host).Knobs, state.Knobs);
    EXPECT_EQ(StateOf(*host).Curves[3], state.Curves[3]);
}

static void Record(TPlugHost& host, const TFrames& sound) {
    host.Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    TFrames output(1024);
    for (size_t done = 0; done + 512 <= sound.size() / 2; done += 512) {
        host.Render(&sound[2 * done], output.data(), 512);
        if (done % 4096 == 0) TPlugHost::PumpMessages();
    }
    TPlugHost::PumpMessages();
    host.Plug().HandleHostMessage(hmCommand, hcStop, 1);  // unless the silence has ended it already
}

TEST(Plug, AReverbThatSoundsFadesOutWhenARecordingBegins) {
    const auto host = MakeHost();
    SaveFrames(Noise(44100, 1), L"long_ir.wav");
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"long_ir.wav")));
    RenderAll(*host, Noise(20000, 2), 22000);
    const auto loudest = [&](int frames) {
        TFrames block(size_t(frames) * 2);
        host->Render(block.data(), block.data(), frames);
        return std::ranges::max(block);
    };
    const float before = loudest(512);
    EXPECT_GT(before, 1e-3f);
    host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    EXPECT_GT(loudest(128), before / 2);
    for (int i = 0; i < 20; ++i) loudest(128);
    EXPECT_EQ(loudest(1024), 0);
    host->Plug().HandleHostMessage(hmCommand, hcStop, 1);
}

TEST(Plug, ABrokenValueInTheInputDoesNotCostTheRecording) {
    const auto host = MakeHost();
    TFrames sound = Noise(2 * 44100, 6);
    sound[60000] = std::numeric_limits<float>::quiet_NaN();
    sound[60001] = std::numeric_limits<float>::infinity();
    Record(*host, sound);
    TWAVSample recorded;
    ASSERT_EQ(LoadWAVFromMemory(recorded, StateOf(*host).Impulse), lrOk);
    EXPECT_GT(recorded.Length, 44100);
    EXPECT_NE(recorded.GetSample(40000, 0), 0);
    EXPECT_EQ(host->LastError, "");
}

TEST(Plug, AClickSentWhileRecordingYieldsTheRoomAtItsLevel) {
    for (const int rate : {44100, 96000, 192000}) {
        const auto host = MakeHost(rate);
        // What a room answers to a click: the click itself, a pause, the reverberation.
        TFrames sound(size_t(rate) * 2 * 4);
        const TFrames room = Noise(24000, 6, 0.0003);
        sound[2 * 20000] = sound[2 * 20000 + 1] = 0.9f;
        for (size_t i = 0; i < room.size(); ++i) sound[2 * 22000 + i] = room[i] * 0.4f;
        SaveFrames(Noise(4800, 1), L"short_ir.wav", 48000);
        ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"short_ir.wav")));
        Record(*host, sound);

        const TPlugState state = StateOf(*host);
        EXPECT_FALSE(state.ByReference);
        TWAVSample recorded;
        ASSERT_EQ(LoadWAVFromMemory(recorded, state.Impulse), 0);
        EXPECT_EQ(recorded.SampleRate, rate);
        EXPECT_NEAR(recorded.Length, 24000, 10);
        EXPECT_EQ(state.View.ViewStart, 0);
        EXPECT_NEAR(state.View.ViewEnd, 48000.0 / rate, 0.01) << "all of it is shown, in half seconds";
        // The pause became the pre-delay, the level the wet knob.
        EXPECT_NEAR((std::pow(7, state.Knobs[1] / 1000.0) - 1) * 1000 / 12, (2000.0 - 1) * 1000 / rate, 0.3);
        EXPECT_EQ(state.Params[0], 1000);

        TFrames click(2 * 40000);
        click[0] = click[1] = 0.9f;
        const TFrames played = RenderAll(*host, click, 40000);
        size_t start = 1;
        while (std::fabs(played[2 * start]) < 1e-5f && start < 3000) ++start;
        double heard = 0, expected = 0;
        for (size_t i = 0; i < 20000; ++i) {
            heard += std::pow(played[2 * (start + i)], 2);
            expected += std::pow(room[2 * i] * 0.4, 2);
        }
        EXPECT_NEAR(10 * std::log10(heard / expected), 0, 0.5) << rate;
    }
}

// At the levels of the room, any other sound would be 50 dB too loud.
TEST(Plug, TheLevelsOfARoomEndWithItInAReopenedProjectToo) {
    TFrames sound = Noise(100000, 3, 0.0002);
    std::fill_n(sound.begin(), 4000, 0.0f);
    sound[0] = sound[1] = 2.9f;
    for (float& x : sound) x *= 0.3f;
    const auto host = MakeHost();
    Record(*host, sound);
    host->SetParam(0, 0);  // as on a send
    const TPlugState room = StateOf(*host);
    ASSERT_FALSE(room.Flags.Normalize);

    const auto reopened = MakeHost();
    TPlugState fresh = StateOf(*reopened);
    fresh.Params[0] = 0;
    SetState(*reopened, room);
    EXPECT_FALSE(StateOf(*reopened).Flags.Normalize);
    EXPECT_EQ(StateOf(*reopened).Params, room.Params);
    SaveFrames(Noise(4800, 1), L"short_ir.wav");
    ASSERT_TRUE(reopened->LoadImpulse(ExpandFileName(L"short_ir.wav")));
    EXPECT_TRUE(StateOf(*reopened).Flags.Normalize);
    EXPECT_EQ(StateOf(*reopened).Params, fresh.Params);
    EXPECT_EQ(StateOf(*reopened).Knobs, fresh.Knobs);
}

// As when the song is closed in the middle of it.
TEST(Plug, AProjectSavedDuringARecordingIsNoLouderThanOthers) {
    const auto host = MakeHost();
    TPlugState state = StateOf(*host);
    state.Flags.Normalize = false;
    SetState(*host, state);
    host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    TFrames sound = Noise(44100, 23);
    host->Render(sound.data(), sound.data(), 44100);
    TPlugHost::PumpMessages();
    const TPlugState saved = StateOf(*host);
    EXPECT_FALSE(saved.ByReference);
    EXPECT_TRUE(saved.Flags.Normalize);
    host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    host->Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    EXPECT_FALSE(StateOf(*host).Flags.Normalize);
}

// Dragged out of a ZIP folder, for instance.
TEST(Plug, AProjectHoldsWhatComesFromATemporaryFile) {
    const String file = GetTempFolder() + L"temporary_ir.wav";
    SaveFrames(Noise(1000, 5), file);
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(file));
    EXPECT_FALSE(StateOf(*host).ByReference);
    EXPECT_EQ(host->Plug().HandleHostMessage(hmFileReference, 0, 0), 0);
    DeleteFileW(file.c_str());
}

// Its end is soft beside the click, but not beside the room.
TEST(Plug, ASoftRoomKeepsItsTail) {
    TFrames sound = Noise(110000, 3);
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] *= i < 2 * 21000 ? 0 : 0.006f * float(std::exp(-4 * (double(i / 2) - 21000) / 44100));
    sound[2 * 20000] = sound[2 * 20000 + 1] = 0.8f;
    const auto host = MakeHost();
    Record(*host, sound);
    TWAVSample recorded;
    ASSERT_EQ(LoadWAVFromMemory(recorded, StateOf(*host).Impulse), lrOk);
    EXPECT_NEAR(recorded.Length, 110000 - 21000, 600);
}

// All that hiss would be reverb, and the room far too loud.
TEST(Plug, ARoomEndsWhereOnlyTheNoiseOfTheMicrophoneGoesOn) {
    using TSound = std::function<double(double, double)>;  // of the time since the click and a noise
    const auto hall = [](double t, double noise) { return 0.1 * std::exp(-6 * t) * noise; };
    const auto hiss = [](double, double noise) { return 0.002 * noise; };
    const auto burst = [](double t, double at, double noise) { return t < at ? 0 : std::exp(-200 * (t - at)) * noise; };
    const struct {
        const char* Name;
        double Seconds, Expected;  // from the click on; what is longer is kept whole, as music
        TSound Room, Always;
    } sounds[] = {
        {"hiss", 5, 1.5, hall, hiss},
        {"rumble and an offset", 5, 1.7, hall,
         [rumble = 0.0](double, double noise) mutable {
             return 0.003 + 0.02 * (rumble += 0.001 * (noise - rumble)) + 0.0005 * noise;
         }},
        {"a tick before it", 5, 1.5, hall,
         [&](double t, double noise) { return hiss(t, noise) + 0.01 * burst(t, -0.06, noise); }},
        {"the hand that stops it", 5, 1.5, hall,
         [&](double t, double noise) { return hiss(t, noise) + 0.05 * burst(t, 4.6, noise); }},
        {"a short recording", 1, 1, hall, hiss},
        {"an echo", 5, 4, [&](double t, double noise) { return hall(t, noise) + 0.05 * burst(t, 3, noise); }, hiss},
        {"rumble, and a long wait", 12, 1.5, hall,
         [rumble = 0.0](double, double noise) mutable { return 0.27 * (rumble += 0.003 * (noise - rumble)); }},
        {"music hardly louder than the hiss, after one", 12, 12.2,
         [](double t, double) { return 0.002 * std::sin(2000 * t); },
         [](double, double noise) { return 0.001 * noise; }},
        {"soft music after a plug's pop", 5, 5,
         [](double t, double) { return t < 1 ? 0 : 0.01 * std::exp(-3 * std::fmod(t, 0.5)) * std::sin(2000 * t * t); },
         hiss},
    };
    const auto host = MakeHost();
    for (const auto& [name, seconds, expected, room, always] : sounds) {
        constexpr size_t at = 22050;
        const TFrames noise = Noise(at + size_t(seconds * 44100), 5);
        TFrames sound(noise.size());
        for (size_t i = 0; i < sound.size(); ++i) {
            const double t = (double(i / 2) - at) / 44100;
            sound[i] = float((t < 0.002 ? 0 : room(t, 2 * noise[i])) + always(t, 2 * noise[i ^ 1]));
        }
        sound[2 * at] = sound[2 * at + 1] = 0.9f;
        Record(*host, sound);
        TWAVSample recorded;
        ASSERT_EQ(LoadWAVFromMemory(recorded, StateOf(*host).Impulse), lrOk);
        EXPECT_NEAR(recorded.Length / 44100.0, expected, 0.15) << name;
        EXPECT_EQ(StateOf(*host).Flags.Normalize, expected > seconds) << name;
    }
}

// What the recording of a click makes of the sound around it.
TEST(Plug, OnlyARoomIsCutOutAndPlaysAtItsOwnLevel) {
    enum TExpected {
        Whole,     // nobody loses music
        WithHum,   // the click goes, or it would be an echo
        OwnLevel,  // the same, however long the click was
    };
    const auto wave = [](double frequency, double t) { return std::sin(2 * 3.141592653589793 * frequency * t); };
    const auto chord = [&](double t) { return wave(220, t) + wave(277.18, t) + wave(329.63, t); };
    const auto beat = [&](double t, double noise) {
        const double hit = std::fmod(t + 9, 0.5);
        return 0.5 * std::exp(-10 * hit) * wave(55, hit) + 0.3 * std::exp(-40 * hit) * noise;
    };
    const auto speech = [&](double t, double) {
        double voice = 0;
        for (int i = 1; i < 20; ++i) voice += wave(120 * i, t + 0.01 * wave(3, t)) / (1 + std::pow(i - 5, 2));
        return 0.2 * voice * std::max(wave(2, t), 0.0);
    };
    const auto nothing = [](double, double) { return 0.0; };
    const auto hall = [](double t, double noise) { return 0.1 * std::exp(-4 * t) * noise; };
    using TSound = std::function<double(double, double)>;  // of the time since the click and a noise
    const struct {
        const char* Name;
        TExpected Expected;
        TSound Room, Always;  // what the click makes sound, and what sounds without it
    } sounds[] = {
        {"a small dead room", OwnLevel, [](double t, double noise) { return 0.3 * std::exp(-70 * t) * noise; },
         nothing},
        {"a hall", OwnLevel, hall, nothing},
        {"a cathedral", OwnLevel, [](double t, double noise) { return 0.1 * std::exp(-1.2 * t) * noise; }, nothing},
        {"a plate", OwnLevel, [](double t, double noise) { return 0.2 * std::exp(-3 * t) * noise; }, nothing},
        {"a spring", OwnLevel,
         [&](double t, double) { return 0.1 * std::exp(-3 * t) * wave(300 + 3000 * std::fmod(t, 0.05), t); }, nothing},
        {"a resonant cellar", OwnLevel,
         [&](double t, double noise) {
             return 0.05 * std::exp(-5 * t) * noise +
                    0.004 * std::exp(-4 * t) * (wave(43, t) + wave(61, t) + wave(75, t));
         },
         nothing},
        {"a noisy microphone", OwnLevel, hall, [](double, double noise) { return 0.002 * noise; }},
        {"a very noisy one", OwnLevel, hall, [](double, double noise) { return 0.01 * noise; }},
        {"the host stops first", OwnLevel, [&](double t, double noise) { return t < 1.5 ? hall(t, noise) : 0; },
         [](double t, double noise) { return t < 1.5 ? 0.01 * noise : 0; }},
        {"rumble", OwnLevel, hall,
         [rumble = 0.0](double, double noise) mutable { return 0.02 * (rumble += 0.006 * (noise - rumble)); }},
        {"a tick before it", OwnLevel, hall,
         [](double t, double noise) { return t < -0.3 ? 0 : 0.02 * std::exp(-800 * (t + 0.3)) * noise; }},
        {"mains hum", WithHum, hall, [&](double t, double noise) { return 0.003 * wave(50, t) + 0.0003 * noise; }},
        {"buzz", WithHum, hall, [&](double t, double) { return 0.003 * (wave(60, t) + wave(180, t) + wave(300, t)); }},
        {"a chord", Whole, nothing, [&](double t, double) { return 0.15 * chord(t); }},
        {"a soft chord", Whole, nothing, [&](double t, double) { return 0.02 * chord(t); }},
        {"a plucked chord", Whole, nothing,
         [&](double t, double) { return t < -0.2 ? 0 : 0.2 * std::exp(-3 * t) * chord(t); }},
        {"one after it", Whole, nothing,
         [&](double t, double) { return t < 0.01 ? 0 : 0.2 * std::exp(-3 * t) * chord(t); }},
        {"drums", Whole, nothing, beat},
        {"speech", Whole, nothing, speech},
        {"claps", Whole, nothing,
         [](double t, double noise) { return 0.9 * std::exp(-60 * std::fmod(t + 9.2, 0.4)) * noise; }},
        {"a chord before it", Whole, nothing,
         [&](double t, double noise) { return t < 0 ? 0.15 * chord(t) : 0.001 * noise; }},
        {"a soft intro before it", Whole, hall,
         [&](double t, double noise) { return t < 0 ? 0.01 * chord(t) : 0.001 * noise; }},
        {"drums before it", Whole, hall,
         [&](double t, double noise) { return t < 0 ? beat(t, noise) : 0.001 * noise; }},
    };
    const auto host = MakeHost();
    for (const auto& [name, expected, room, always] : sounds) {
        double bass = 0;
        for (const int click : {1, -88}) {  // frames; upside down
            constexpr size_t length = 200 * 512, at = 22050, pause = 300;
            const auto width = size_t(std::abs(click));
            const TFrames noise = Noise(length, 3);
            std::vector<double> sum(length + 1);  // of the room, for a click that goes on
            for (size_t i = 0; i < length; ++i) sum[i + 1] = sum[i] + room(double(i) / 44100, 2 * noise[2 * i]);
            TFrames sound(2 * length);
            for (size_t i = 0; i < length; ++i) {
                const size_t since = i < at + pause ? 0 : i - at - pause + 1;
                const double answer = (sum[since] - sum[since - std::min(since, width)]) / std::sqrt(width);
                const bool isClick = i >= at && i < at + width;
                const bool rings = i + 1 == at || i == at + width;  // as between two frames of a converter
                sound[2 * i] = sound[2 * i + 1] = float((isClick ? 0.8
                                                         : rings ? -0.2
                                                                 : 0) +
                                                        0.8 * answer) *
                                                      (click < 0 ? -1.0f : 1.0f) +
                                                  float(always((double(i) - at) / 44100, 2 * noise[2 * i + 1]));
            }
            Record(*host, sound);
            const TPlugState after = StateOf(*host);
            TWAVSample recorded;
            ASSERT_EQ(LoadWAVFromMemory(recorded, after.Impulse), lrOk);
            const int behind = int(length - at - width);
            EXPECT_EQ(after.Flags.Normalize, expected != OwnLevel) << name << ", " << click;
            EXPECT_EQ(recorded.Length <= behind, expected != Whole) << name << ", " << click;
            if (expected != OwnLevel) continue;
            host->SetParam(0, 0);
            const double level = 20 * std::log10(LevelAt(RenderAll(*host, {1, 1}, length), 100));
            if (click == 1) bass = level;
            EXPECT_NEAR(level, bass - 10 * std::log10(width), 3) << name << ", " << click;
        }
    }
}

// Nothing tells how loud a clap was in the room: it gets the loudness of every other impulse.
TEST(Plug, AClapRecordedWithoutTheClickIsNoLouderThanTheHall) {
    const auto host = MakeHost();
    const TPlugState before = StateOf(*host);
    const auto loudness = [&] {  // of steady noise
        TFrames sound = RenderAll(*host, Noise(100000, 12), 100000);
        double sum = 0;
        for (size_t i = 100000; i < sound.size(); ++i) sum += std::pow(sound[i], 2);
        return 10 * std::log10(sum);
    };
    host->SetParam(0, 0);
    const double hall = loudness();
    for (unsigned seed = 0; seed < 8; ++seed) {
        TFrames sound(2 * 44100 * 3);
        const TFrames clap = Noise(20000, seed, 0.002);
        std::copy(clap.begin(), clap.end(), sound.begin() + 2 * 20000);
        Record(*host, sound);
        TPlugState after = StateOf(*host);
        EXPECT_TRUE(after.Flags.Normalize);
        EXPECT_EQ(after.Params[1], before.Params[1]);
        EXPECT_EQ(after.Knobs[1], before.Knobs[1]);
        EXPECT_NEAR(loudness(), hall, 8) << seed;
    }
}

TEST(Plug, NoToneComesOutFarLouderThanItCameIn) {
    // Sounds that people take as impulses, with their loudest tone.
    const auto wave = [](double frequency, double t) { return std::sin(2 * 3.141592653589793 * frequency * t); };
    const struct {
        const char* Name;
        double Tone, Seconds;
        std::function<double(double)> Value;
    } sounds[] = {
        {"a held chord", 220, 3.09, [&](double t) { return 1.1 * wave(220, t) + wave(277.18, t) + wave(329.63, t); }},
        {"a bell", 523.3, 4,
         [&](double t) { return std::exp(-t) * wave(523.3, t) + std::exp(-3 * t) * wave(1414, t); }},
        {"a drum loop", 56, 4, [&](double t) { return std::exp(-8 * std::fmod(t, 0.5)) * wave(56, t); }},
    };
    for (const auto& [name, tone, seconds, value] : sounds) {
        TFrames impulse(2 * size_t(seconds * 44100));
        for (size_t i = 0; i < impulse.size(); ++i) impulse[i] = float(0.3 * value(double(i / 2) / 44100));
        SaveFrames(impulse, L"tones_ir.wav");
        const auto host = MakeHost();
        ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"tones_ir.wav")));
        const double defaultWet = (std::sqrt(1001) - 1) / 1000;
        const auto answer = [&](bool normalize, int selfConvolution) {  // in dB
            TPlugState state = StateOf(*host);
            state.Flags.Normalize = normalize;
            state.Knobs[2] = selfConvolution;
            SetState(*host, state);
            return 20 * std::log10(LevelAt(PlayedImpulse(*host, impulse.size() / 2), tone) * defaultWet);
        };
        const double loudest = answer(true, 0);
        const double convolved = answer(true, 1000);
        EXPECT_LE(loudest, 12) << name;
        EXPECT_GT(loudest, 11) << name;
        EXPECT_LE(convolved, 18) << name;
        EXPECT_GT(convolved, 17) << name;
        EXPECT_LT(answer(true, 500), convolved) << name;
        EXPECT_NEAR(answer(false, 1000) - answer(false, 0), convolved - loudest, 0.1) << name;
    }
}

// All of its energy lies in the notes that the user goes on to play.
TEST(Plug, AChordRecordedWhileItIsHeldAnswersItselfAtMost12DBLouder) {
    for (const int rate : {44100, 192000}) {
        const auto host = MakeHost(rate);
        TFrames chord(size_t(rate) * 2 * 5);
        for (size_t i = 0; i < chord.size(); ++i)
            for (const double note : {220.0, 277.18, 329.63, 440.0})
                chord[i] += float(0.2 * std::sin(2 * 3.141592653589793 * note * double(i / 2) / rate));
        const auto loudness = [](const TFrames& frames) {
            double sum = 0;
            for (const float x : frames) sum += double(x) * x;
            return 10 * std::log10(sum);
        };
        host->SetParam(0, 0);
        Record(*host, chord);
        EXPECT_TRUE(StateOf(*host).Flags.Normalize);
        // The answer grows until the chord ends: a third of the energy that it would have from the start.
        EXPECT_NEAR(loudness(RenderAll(*host, chord, chord.size() / 2)) - loudness(chord), 12 - 10 * std::log10(3), 1)
            << rate;
    }
}

TEST(Plug, ARecordingThatEndsWhileSoundComesInDoesNotClick) {
    SaveFrames(Noise(2000, 1, 0.002), L"room_ir.wav");
    for (const bool hasHeard : {false, true}) {
        const auto host = MakeHost();
        ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"room_ir.wav")));
        host->SetParam(0, 0);
        auto play = [&, position = 0](int frames) mutable {
            TFrames sound(2 * size_t(frames));
            for (size_t i = 0; i < sound.size(); ++i)
                sound[i] = float(std::cos(2 * 3.141592653589793 * 100 * (position + double(i / 2)) / 44100));
            position += frames;
            host->Render(sound.data(), sound.data(), frames);
            return sound;
        };
        if (hasHeard) play(441 * 20);
        host->Plug().HandleHostMessage(hmCommand, hcRecord, 1);
        for (int i = 0; i < 100; ++i) play(441);
        host->Plug().HandleHostMessage(hmCommand, hcStop, 1);
        // A sine has next to nothing left after some differences; a click has.
        const auto roughness = [](const TFrames& sound) {
            double worst = 0;
            for (size_t i = 6; i < sound.size(); ++i)
                worst =
                    std::max<double>(worst, std::fabs(sound[i] - 3 * sound[i - 2] + 3 * sound[i - 4] - sound[i - 6]));
            return worst;
        };
        TFrames begin = play(4410);
        begin.insert(begin.begin(), 6, 0.0f);  // only the dry sound was heard, which is off
        play(44100);
        EXPECT_LT(roughness(begin), 2 * roughness(play(4410))) << hasHeard;
    }
}

TEST(Plug, ALatencyLastsAsLongAtEveryRate) {
    const auto host = MakeHost();
    TPlugState state = StateOf(*host);
    state.LatencyFrames = 441;  // 10 ms
    SetState(*host, state);
    const auto told = [&] {
        const auto last = std::find_if(host->Messages.rbegin(), host->Messages.rend(),
                                       [](const TPlugMessage& message) { return message.Id == pmLatency; });
        return last == host->Messages.rend() ? -1 : int(last->Value);
    };
    for (const auto& [rate, frames] : {std::pair{96000, 960}, {22050, 220}, {44100, 441}}) {
        host->SetSampleRate(rate);
        EXPECT_EQ(told(), frames);
        EXPECT_EQ(StateOf(*host).LatencyFrames, frames);
    }
}

TEST(Plug, SoundsAtOnceWhenTheHostLiesElsewhere) {
    TPlugHost host(BinFolder() + L"Halvorin_x64.dll", GetTempFolder());
    EXPECT_EQ(host.LastError, "");
    host.SetSampleRate(44100);
    const TFrames played = PlayedImpulse(host, 10000);
    EXPECT_GT(*std::max_element(played.begin(), played.end()), 0.01f);
}

TEST(Plug, ThePreviewPlaysTheImpulseAndStartsOver) {
    const TFrames impulse = Noise(5000, 11);
    SaveFrames(impulse, L"preview_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"preview_ir.wav")));
    for (int turn = 0; turn < 2; ++turn) {
        host->Plug().HandleHostMessage(hmCommand, hcPlay, 1);
        TFrames output(2 * 8000);
        for (size_t i = 0; i < output.size(); i += 500) host->Render(&output[i], &output[i], 250);
        TFrames expected = impulse;
        expected.resize(output.size());
        EXPECT_LT(Difference(output, {expected.begin(), expected.end()}), 1e-5) << turn;
        TPlugHost::PumpMessages();
    }
}

TEST(Plug, RewindingEndsInSilenceAndWithStop) {
    SaveFrames(TFrames(2 * 20000, 0.5f), L"steady_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"steady_ir.wav")));
    const auto loudest = [&] {  // of the end of a second
        float peak = 0;
        for (int i = 0; i < 100; ++i) {
            TFrames output(2 * 441);
            host->Render(output.data(), output.data(), 441);
            TPlugHost::PumpMessages();
            if (i >= 90) peak = std::max(peak, std::fabs(*std::ranges::max_element(output)));
        }
        return peak;
    };
    host->Plug().HandleHostMessage(hmCommand, hcRewind, 2);  // whose release never comes
    EXPECT_LT(loudest(), 1e-6f);
    host->Plug().HandleHostMessage(hmCommand, hcStop, 1);
    host->Plug().HandleHostMessage(hmCommand, hcPlay, 1);
    TFrames output(2 * 10000);
    for (size_t i = 0; i < output.size(); i += 500) host->Render(&output[i], &output[i], 250);
    EXPECT_NEAR(output.back(), 0.5f, 1e-3f) << "it plays again at its speed";
}

TEST(Plug, TheHistoryBeginsWithWhatTheUserFinds) {
    const auto host = MakeHost();
    TPlugState state = StateOf(*host);
    state.Flags.NoEmbed = false;
    for (int turn = 0; turn < 2; turn++) {  // a new instance, then a project that was opened
        const std::vector<uint8_t> found = StateOf(*host).Impulse;
        host->Plug().HandleHostMessage(hmCommand, hcUndo, 1);
        EXPECT_EQ(StateOf(*host).Impulse, found);
        SaveFrames(Noise(3000, 8), L"project_ir.wav");
        TFileStream file(L"project_ir.wav", fmOpenRead);
        state.Impulse.resize(size_t(file.GetSize()));
        file.ReadBuffer(state.Impulse.data(), state.Impulse.size());
        state.ByReference = false;
        SetState(*host, state);
    }
}

TEST(Plug, SoundGoesOnWhileTheImpulseIsEdited) {
    SaveFrames(Noise(20 * 44100, 6), L"edited_ir.wav");
    const auto host = MakeHost();
    ASSERT_TRUE(host->LoadImpulse(ExpandFileName(L"edited_ir.wav")));
    constexpr int fadeOut = 61;
    for (const int command : {fadeOut, int(hcUndo)}) {
        host->LongestLock = 0;
        const auto start = std::chrono::steady_clock::now();
        host->Plug().HandleHostMessage(hmCommand, command, 1);
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        EXPECT_LT(host->LongestLock, taken.count() / 4) << "command " << command;
    }
}

TEST(Plug, RefusesToStartWithHalfASignalLibrary) {
    const SharedFolder folder(SharedFolder::Beside(L"incomplete"));
    try {
        MakeHost();
        ADD_FAILURE();
    } catch (const Exception& error) {
        EXPECT_NE(error.Message().find(L"Kelvara_x64.dll"), String::npos) << error.what();
    }
}

// The system gives out the lowest handle that is free: leaked ones push it up.
static intptr_t NextHandle() {
    const HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    CloseHandle(event);
    return reinterpret_cast<intptr_t>(event) / 4;
}

TEST(Plug, ComingAndGoingLeavesNothingBehind) {
    for (int i = 0; i < 3; ++i) MakeHost();  // what Windows itself keeps after the first use
    const int threads = CountThreads();
    const intptr_t handle = NextHandle();
    for (int i = 0; i < 100; ++i) MakeHost(i % 2 ? 48000 : 44100);  // released while the impulse is being built
    EXPECT_EQ(GetModuleHandleW(L"Halvorin_x64.dll"), nullptr);
    EXPECT_LE(CountThreads(), threads);
    EXPECT_LT(NextHandle(), handle + 10);
}

TEST(Plug, SettingsChangeWhileAudioRuns) {
    SaveFrames(Noise(60000, 7, 0.0001), L"busy_ir.wav");
    const auto host = MakeHost(), other = MakeHost();
    std::atomic<bool> done = false;
    float peak = 0;
    std::thread audio([&] {
        TFrames block = Noise(256, 8);
        while (!done) {
            TFrames output = block;
            host->Render(output.data(), output.data(), 256);
            other->Render(output.data(), output.data(), 256);
            for (const float x : output) peak = std::isfinite(x) ? std::max(peak, std::fabs(x)) : 1e9f;
        }
    });
    const TPlugState state = StateOf(*host);
    for (int i = 0; i < 60; ++i) {
        TPlugState next = state;
        next.Knobs = {0, i * 37 % 1000, i % 3 ? 0 : 500, i * 71 % 800 - 400, 1000};
        SetState(i % 2 ? *host : *other, next);
        host->SetParam(i % 4, i * 13);
        if (i % 10 == 0) host->LoadImpulse(ExpandFileName(L"busy_ir.wav"));
        if (i % 7 == 0) host->Plug().HandleHostMessage(hmReset, 0, 0);
        host->Plug().HandleHostMessage(hmCommand, hcPlay, 1);  // preview on and off
        TPlugHost::PumpMessages();
        Sleep(5);
    }
    done = true;
    audio.join();
    EXPECT_LT(peak, 100);
}
