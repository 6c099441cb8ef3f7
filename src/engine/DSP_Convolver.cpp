#include "engine/DSP_Convolver.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "sample/WAV.h"

TConvolver::TConvolver(int numChannels, int headOffset)
    : UseFIR(headOffset == 0),
      FIR(UseFIR ? std::make_unique<TDirectFIR>(numChannels, HeadTaps) : nullptr),
      Worker(std::make_unique<TFFTConvWorkerThread>(numChannels, (UseFIR ? HeadTaps : headOffset) / 2)),
      Input(MaxChunk),
      Output(MaxChunk) {
    Worker->Start();
}

TConvolver::~TConvolver() {
    Worker->Stop();
    const std::scoped_lock running(ImpulseLock, ProcessLock);
}

void TConvolver::Process(const float* source, float* dest, int frames) {
    const std::lock_guard lock(ProcessLock);
    const float* const in[] = {Input.Left.get(), Input.Right.get()};
    float* const out[] = {Output.Left.get(), Output.Right.get()};
    while (frames > 0) {
        const int count = std::min(frames, MaxChunk);
        ippsCplxToReal_32fc(reinterpret_cast<const Ipp32fc*>(source), Input.Left.get(), Input.Right.get(), count);
        if (FIR)
            FIR->Filter(in, out, count);
        else
            for (float* channel : out) std::memset(channel, 0, count * sizeof(float));
        Worker->Process(in, out, count);
        ippsRealToCplx_32f(out[0], out[1], reinterpret_cast<Ipp32fc*>(dest), count);
        source += 2 * count;
        dest += 2 * count;
        frames -= count;
    }
}

void TConvolver::SetImpulse(const TWAVSample& sample) {
    const std::lock_guard oneAtATime(ImpulseLock);
    const int taps = UseFIR ? HeadTaps : 0, length = std::max(sample.Length, taps);
    const TStereoBuffer frames(length);
    if (sample.Length > 0)
        ippsCplxToReal_32fc(reinterpret_cast<const Ipp32fc*>(sample.FloatPtr()), frames.Left.get(), frames.Right.get(),
                            sample.Length);
    const float* const head[] = {frames.Left.get(), frames.Right.get()};
    const float* const body[] = {head[0] + taps, head[1] + taps};
    TFFTConvWorkerThread::TImpulse impulse = Worker->PrepareImpulse(body, length - taps);

    // What comes back in exchange is freed after the lock is released.
    const std::lock_guard lock(ProcessLock);
    if (FIR) FIR->SetTaps(head);
    Worker->UseImpulse(impulse);
}

void TConvolver::Reset() {
    const std::lock_guard lock(ProcessLock);
    if (FIR) FIR->ResetDelay();
    Worker->Reset();
}
