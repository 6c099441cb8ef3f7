#include "tools/Stretch.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "editor/ClickFree.h"
#include "tools/RegionsFollow.h"

double MulWheelFactor(double value) {
    return std::exp2(value / 10000);
}

double IntervalFactor(int semitones, int cents, int mulWheel) {
    return std::exp2((100 * semitones + cents) / 1200.0) * MulWheelFactor(mulWheel);
}

// ---- The new sound

void InitStretcher(TTimeStretcher& stretcher, const TWAVSample& sample, int method) {
    constexpr int blockSize = 256;
    if (!stretcher.Init(blockSize, sample.Channels, sample.SampleRate, method))
        throw Exception(L"The time-stretching library is missing or doesn't work. Nothing has been changed.");
}

static void StretchWithLibrary(TWAVSample& source, TWAVSample& sound, const TStretchSettings& settings, double pitch) {
    TTimeStretcher stretcher;
    InitStretcher(stretcher, source, settings.Method);
    if (settings.Method == smE3Generic || settings.Method == smE2Generic)
        stretcher.SetFormant(settings.Formant, settings.FormantOrder);
    ThreadProgress().Caption = L"Stretching...";
    stretcher.ProgressTotal = sound.Length;
    stretcher.StretchBlock(source.FloatPtr(), sound.FloatPtr(), source.Length, sound.Length, pitch, source.Channels,
                           true);
}

static std::unique_ptr<TWAVSample> NewSound(const TWAVSample& like, int length) {
    auto sound = std::make_unique<TWAVSample>(like.Channels, sfFloat32, length, false);
    sound->SampleRate = sound->StoredRate = like.SampleRate;
    return sound;
}

// The range as a sound of its own, stretched, without regions.
static std::unique_ptr<TWAVSample> MakeStretched(TWAVSample& sample, int first, int last,
                                                 const TStretchSettings& settings) {
    double time = settings.Time, pitch = settings.Pitch;
    const bool isResampling = settings.Method == smResample;
    if (isResampling)
        time = std::clamp(time / pitch, 0.01, 100.0);
    else
        ClampStretchFactors(time, pitch);
    const int count = last - first + 1;
    const int64_t length = std::max<int64_t>(Round64(count * time), 1);
    RequireLength(double(length), sample.Channels);
    if (!sample.EnsureInMemory()) throw EOutOfMemory();
    std::unique_ptr<TWAVSample> source = NewSound(sample, count);
    sample.ReadFrames(source->FloatPtr(), first, last, sample.Channels, sfFloat32);
    if (isResampling) {
        constexpr int quality = 9;
        ThreadProgress().Caption = L"Resampling...";
        source->Resample(double(length) / count, quality);
        return source;
    }
    std::unique_ptr<TWAVSample> sound = NewSound(sample, int(length));
    StretchWithLibrary(*source, *sound, settings, pitch);
    return sound;
}

// ---- Its place

static void FadeEnds(TWAVSample& sound, bool fadeIn, bool fadeOut) {
    const int last = sound.Length - 1, count = std::min(Round(sound.MsToFrames(EdgeMilliseconds)), sound.Length / 2);
    if (fadeIn) sound.Fade(0, count - 1, 0, 1, fsRaisedCosine, 0);
    if (fadeOut) sound.Fade(last - count + 1, last, 1, 0, fsRaisedCosine, 0);
}

// Puts silence in place of the range, and the sound over it and what follows.
static int PutSound(TWAVSample& sample, int first, int removed, int opened, TWAVSample& sound, bool fadeEdges,
                    const std::function<void()>& open) {
    const int64_t soundEnd = int64_t(first) + sound.Length;
    RequireLength(double(std::max(int64_t(sample.Length) - removed + opened, soundEnd)), sample.Channels);
    std::unique_ptr<TWAVSample> edges;
    const bool keepsEdges = fadeEdges && (removed > 0 || opened > 0);
    if (keepsEdges)
        CrossfadeEdges(edges, sample, removed > 0 ? CaptureEdges : CapturePlace, first, first + removed - 1);
    open();
    if (keepsEdges) CrossfadeEdges(edges, sample, FadeBack, first, first + opened - 1);
    if (fadeEdges) FadeEnds(sound, first > 0, soundEnd < sample.Length);
    int to = first, toLast;
    sample.PasteSample(sound, to, toLast, TPasteMode::Mix);
    return toLast;
}

int StretchRange(TWAVSample& sample, int first, int last, const TStretchSettings& settings) {
    if (!sample.ClipRange(first, last)) return last;
    const std::unique_ptr<TWAVSample> sound = MakeStretched(sample, first, last, settings);
    const int count = last - first + 1, opened = settings.Insert ? sound->Length : count;
    const bool isWhole = count == sample.Length;
    const double time = double(sound->Length) / count;
    const int newLast = PutSound(sample, first, count, opened, *sound, settings.FadeEdges, [&] {
        const auto resize = [&] {
            if (opened > count) sample.InsertSilence(last + 1, first + opened - 1);
            if (opened < count) sample.DeleteFrames(first + opened, last);
            sample.ClearRange(first, first + opened - 1);
        };
        EditWithRegions(sample, first, last, resize, [&](int frame, TRangeEdge edge) {
            if (frame < first) return frame;
            if (frame > last) return frame + opened - count;
            const int isEnd = edge == TRangeEdge::End;
            return first + Round((frame + isEnd - first) * time) - isEnd;
        });
    });
    if (isWhole && sample.Tempo > 0) sample.Tempo /= time;
    return newLast;
}

static void RaiseRate(TWAVSample& sample, double rate) {
    if (rate <= sample.SampleRate) return;
    constexpr int quality = 9;
    ThreadProgress().Caption = L"Resampling to " + IntToStr(Round64(rate)) + L"Hz";
    sample.SetSampleRate(rate, quality);
}

void MatchRates(TWAVSample& sample, int& first, int& last, TWAVSample& clip) {
    const double ratio = std::max(clip.SampleRate / sample.SampleRate, 1.0);
    RaiseRate(clip, sample.SampleRate);
    RaiseRate(sample, clip.SampleRate);
    first = Round(first * ratio);
    last = Round((last + 1) * ratio) - 1;
}

int PasteStretched(TWAVSample& sample, int first, TWAVSample& clip, const TStretchSettings& settings) {
    if (clip.IsEmpty()) throw Exception(L"There is no audio to paste.");
    RaiseRate(clip, sample.SampleRate);
    const std::unique_ptr<TWAVSample> sound = MakeStretched(clip, 0, clip.Length - 1, settings);
    sound->Assign(clip, spRegions);
    sound->ScalePositions(double(sound->Length) / clip.Length);
    int last = first;
    MatchRates(sample, first, last, clip);
    first = std::clamp(first, 0, sample.Length);
    const int opened = settings.Insert ? sound->Length : 0;
    return PutSound(sample, first, 0, opened, *sound, settings.FadeEdges,
                    [&] { sample.InsertSilence(first, first + opened - 1); });
}
