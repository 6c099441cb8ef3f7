#include "engine/DSP_Convolver.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <utility>

#include "engine/DSP_Convolver_FIR.h"
#include "engine/DSP_Convolver_Thread.h"
#include "sample/WAV.h"

// ---- One impulse

static constexpr int HeadTaps = 128;

class TConvolver::TVoice {
public:
    TVoice(const float* const* impulse, int length, int headOffset)  // HeadTaps frames or more
        : Head(headOffset ? nullptr : std::make_unique<TDirectFIR>(impulse, 2, HeadTaps)),
          Body(Behind(impulse, headOffset).data(), 2, headOffset ? length : length - HeadTaps,
               (headOffset ? headOffset : HeadTaps) / 2) {
        if (Body.NeedsThread()) Body.Start();
    }
    ~TVoice() { Body.Stop(); }

    void Process(const float* const* in, float* const* out, int count) {
        if (Head)
            Head->Filter(in, out, count);
        else
            for (int c = 0; c < 2; ++c) std::memset(out[c], 0, count * sizeof(float));
        Body.Process(in, out, count);
        ApplyLevel(out, count);
    }
    void Follow(const TVoice& other) {
        Body.Follow(other.Body);
        if (!Head) return;
        float past[2][HeadTaps], unheard[2][HeadTaps];
        for (int c = 0; c < 2; ++c) Body.CopyLatest(c, past[c], HeadTaps);
        const float* const in[] = {past[0], past[1]};
        float* const out[] = {unheard[0], unheard[1]};
        Head->Filter(in, out, HeadTaps);
    }
    // Comes as near to one that goes on playing as it can.
    void CatchUp(const TVoice& other) {
        constexpr uint32_t Near = 1024;  // frames that the audio thread makes up for in no time
        constexpr int MostRounds = 6;    // a host that renders as fast as it can stays ahead
        for (int round = 0; round < MostRounds; ++round) {
            Follow(other);
            Body.FinishWork();
            if (Body.FramesBehind(other.Body) <= Near) return;
        }
    }
    void Reset() {
        if (Head) Head->ResetDelay();
        Body.Reset();
    }
    bool HasHeard() const { return Body.HeardFrames() > 0; }
    void SetLevel(float level) {
        constexpr int frames = 1024;  // for small changes, too: most levels are far below 1
        if (level != Level) RampLeft = frames;
        Level = level;
    }
    void SettleLevel() {
        ReachedLevel = Level;
        RampLeft = 0;
    }

private:
    void ApplyLevel(float* const* out, int count) {
        int done = 0;
        for (; done < count && RampLeft > 0; ++done, --RampLeft) {
            ReachedLevel += (Level - ReachedLevel) / float(RampLeft);
            for (int c = 0; c < 2; ++c) out[c][done] *= ReachedLevel;
        }
        if (Level != 1 && done < count)
            for (int c = 0; c < 2; ++c) ippsMulC_32f_I(Level, out[c] + done, count - done);
    }
    static std::array<const float*, 2> Behind(const float* const* impulse, int headOffset) {
        const int taps = headOffset ? 0 : HeadTaps;
        return {impulse[0] + taps, impulse[1] + taps};
    }

    std::unique_ptr<TDirectFIR> Head;
    TFFTConvWorkerThread Body;
    float Level = 1, ReachedLevel = 1;
    int RampLeft = 0;  // frames until Level is reached
};

// ---- The engine

TConvolver::TConvolver() : Input(MaxChunk), Output(MaxChunk), ComingOutput(MaxChunk) {
    const float silence[HeadTaps] = {};
    const float* const impulse[] = {silence, silence};
    Playing = std::make_unique<TVoice>(impulse, HeadTaps, 0);
}

TConvolver::~TConvolver() {
    const std::scoped_lock running(ImpulseLock, ProcessLock);
}

void TConvolver::BeginFade() {
    std::swap(Coming, Waiting);
    HasWaiting = false;
    Coming->Follow(*Playing);
    FadeLeft = FadeFrames;
}

// The output of the new impulse rises while that of the old one falls.
void TConvolver::MixFade(int count) {
    const float* const from[] = {ComingOutput.Left.get(), ComingOutput.Right.get()};
    float* const to[] = {Output.Left.get(), Output.Right.get()};
    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < count; ++i)
            to[c][i] += (from[c][i] - to[c][i]) * (float(FadeFrames - FadeLeft + i) / FadeFrames);
    FadeLeft -= count;
    if (FadeLeft == 0) std::swap(Playing, Coming);
}

void TConvolver::Process(const float* source, float* dest, int frames) {
    const std::lock_guard lock(ProcessLock);
    const float* const in[] = {Input.Left.get(), Input.Right.get()};
    float* const out[] = {Output.Left.get(), Output.Right.get()};
    float* const comingOut[] = {ComingOutput.Left.get(), ComingOutput.Right.get()};
    while (frames > 0) {
        if (FadeLeft == 0 && HasWaiting) BeginFade();
        const int count = std::min(frames, FadeLeft > 0 ? FadeLeft : MaxChunk);
        ippsCplxToReal_32fc(reinterpret_cast<const Ipp32fc*>(source), Input.Left.get(), Input.Right.get(), count);
        Playing->Process(in, out, count);
        if (FadeLeft > 0) {
            Coming->Process(in, comingOut, count);
            MixFade(count);
        }
        ippsRealToCplx_32f(out[0], out[1], reinterpret_cast<Ipp32fc*>(dest), count);
        source += 2 * count;
        dest += 2 * count;
        frames -= count;
    }
}

void TConvolver::SetImpulse(const TWAVSample& sample, int headOffset, float level) {
    const std::lock_guard oneAtATime(ImpulseLock);
    const int length = std::max(sample.Length, HeadTaps);
    const TStereoBuffer frames(length);
    if (sample.Length > 0)
        ippsCplxToReal_32fc(reinterpret_cast<const Ipp32fc*>(sample.FloatPtr()), frames.Left.get(), frames.Right.get(),
                            sample.Length);
    const float* const impulse[] = {frames.Left.get(), frames.Right.get()};

    std::unique_ptr<TVoice> next, over[2];  // freed without the lock
    const TVoice* playing = nullptr;        // what the next one has followed; only this operation frees it
    for (uint32_t resets = 0;;) {
        bool isUsable;
        {
            const std::lock_guard lock(ProcessLock);
            isUsable = next && resets == Resets;
            if (isUsable && playing == Playing.get()) {
                if (Playing->HasHeard()) {
                    std::swap(Waiting, next);
                    HasWaiting = true;
                } else {
                    next->Reset();
                    std::swap(Playing, next);
                }
                return;
            }
            // A fade may have ended meanwhile: what played before has stopped, and is behind.
            resets = Resets;
            playing = Playing.get();
            if (FadeLeft == 0 && !over[0]) over[0] = std::move(Coming);
            if (!HasWaiting && !over[1]) over[1] = std::move(Waiting);
        }
        if (!isUsable) {
            next = std::make_unique<TVoice>(impulse, length, headOffset);
            next->SetLevel(level);
            next->SettleLevel();
        }
        next->CatchUp(*playing);
    }
}

void TConvolver::SetLevel(float level) {
    const std::lock_guard lock(ProcessLock);
    Latest().SetLevel(level);
}

bool TConvolver::HasHeard() {
    const std::lock_guard lock(ProcessLock);
    return Playing->HasHeard();
}

void TConvolver::Reset() {
    const std::lock_guard lock(ProcessLock);
    const bool hasHeard = Playing->HasHeard();  // the others come only after that
    if (HasWaiting)
        std::swap(Playing, Waiting);
    else if (FadeLeft > 0)
        std::swap(Playing, Coming);
    HasWaiting = false;
    FadeLeft = 0;
    Playing->SettleLevel();
    if (!hasHeard) return;
    Playing->Reset();
    ++Resets;
}
