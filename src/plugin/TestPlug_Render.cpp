// The audio thread.
#include <xmmintrin.h>

#include <algorithm>
#include <cstring>
#include <mutex>
#include <utility>

#include "core/SysTools.h"
#include "dsp/SoundProcs.h"
#include "plugin/TestPlug.h"

namespace {
// The sound code relies on tiny numbers becoming zero; the host's own setting comes back afterwards.
class TDenormalsOff {
public:
    TDenormalsOff() { ResetSSEState(); }
    ~TDenormalsOff() { _mm_setcsr(Saved); }

private:
    const unsigned Saved = _mm_getcsr();
};
}  // namespace

void TTestPlug::Rest() {
    BypassCountdown = 0;
    Resting = DryRests = true;
}

void TTestPlug::RenderWet(const float* source, float* dest, int length, bool silent) {
    if (std::exchange(Resting, false)) {  // what was heard last is long over
        Engine.Reset();
        InputMatrix.Reached = InputMatrix.Target;
        WetMatrix.Reached = WetMatrix.Target;
    }
    MatrixStereo(source, Work.data(), length, InputMatrix.Ramp(length, AudioRenderer.GainStep));
    // An effect before us that fails would be heard, or silence us, for as long as the impulse lasts.
    constexpr float loudest = 1e6f;
    SilenceBeyond(Work.data(), 2 * int64_t(length), loudest);
    Engine.Process(Work.data(), Work.data(), length);
    RenderDry(source, dest, length, silent);
    MatrixStereoAdd(Work.data(), dest, length, WetMatrix.Ramp(length, AudioRenderer.GainStep));
}

void TTestPlug::FadeWet(const float* source, float* dest, int length, bool silent) {
    const TStereoMatrix target = std::exchange(WetMatrix.Target, {.LL = 0, .RR = 0});
    RenderWet(source, dest, length, silent);
    WetMatrix.Target = target;
    if (WetMatrix.Reached.IsSilent()) LeaveOutEngine();
}

// For a recording. Afterwards the engine hears the input fade in: it would click if that began in mid-wave.
void TTestPlug::LeaveOutEngine() {
    Engine.Reset();
    Resting = false;
    InputMatrix.Reached = {.LL = 0, .RR = 0};
    WetMatrix.Reached = WetMatrix.Target;
}

void TTestPlug::RenderDry(const float* source, float* dest, int length, bool silent) {
    if (!silent) {
        if (std::exchange(DryRests, false)) DryCurrent = DryTarget;
        MixRamped(source, dest, length, DryTarget, DryCurrent, DryStep);
        return;
    }
    DryRests = true;
    if (dest != source) std::memset(dest, 0, size_t(length) * 8);
}

void TTestPlug::RenderEffect(const float* source, float* dest, int32_t length) {
    if (length <= 0) return;
    const TDenormalsOff denormalsOff;
    TakeLevels();
    if (Recording && Recorder.Append(source, length)) Window->Post(TPlugNews::Recorded);
    if (Work.size() < size_t(length) * 2) {
        // The host has made its blocks longer than any before.
        try {
            Work.resize(size_t(length) * 2);
        } catch (const Exception&) {
            std::memmove(dest, source, size_t(length) * 8);
            return;
        }
    }

    // The engine rests once the input has been silent for longer than the impulse lasts.
    const bool silent = IsSilentBlock(source, length * 2, 1e-6f);
    const int tail = BypassLength;
    // The sound of an impulse that has been replaced goes on: the longer one counts.
    if (!silent || (tail != KnownBypassLength && !Resting)) BypassCountdown = std::max(BypassCountdown, tail);
    KnownBypassLength = tail;
    BypassCountdown -= silent ? length : std::min(length, BypassCountdown - tail);

    if (BypassCountdown <= -length) {
        Rest();
        if (dest != source) std::memcpy(dest, source, size_t(length) * 8);
    } else if (Recording && Engine.HasHeard()) {
        FadeWet(source, dest, length, silent);
    } else if (Recording) {
        RenderDry(source, dest, length, silent);
        LeaveOutEngine();
    } else {
        RenderWet(source, dest, length, silent);
    }

    if (OneShotSample && !OneShotEnded) {
        const int count = OneShotResampler.Render(Work.data(), length, true);
        if (count > 0) AddStereoFrames(Work.data(), dest, count);
        if (OneShotResampler.Position >= OneShotResampler.End()) OneShotEnded = true;  // the user interface frees it
    }

    CutOff.Add(dest, length);
    if (!Preview.IsStopped() && !Recording) {
        Preview.Render(dest, Work.data(), length, AudioRenderer);
        if (Preview.HasEnded() && !Scrubbing) Window->Post(TPlugNews::PreviewEnded);
    }

    if (TriggerImpulse.exchange(false)) dest[0] = dest[1] = 1;
}
