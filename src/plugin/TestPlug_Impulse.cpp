// The preparation of the impulse, on a thread of its own.
#include <windows.h>

#include "core/AllTools.h"
#include "core/SysTools.h"
#include "plugin/TestPlug.h"

class TTestPlug::TUpdateImpulseThread : public TThread {
public:
    explicit TUpdateImpulseThread(TTestPlug& plug) : Plug(plug) {}
    ~TUpdateImpulseThread() override { WaitFor(); }

protected:
    void Execute() override {
        ResetFPUState();
        ResetSSEState();
        do {
            try {
                Plug.RebuildImpulse();
            } catch (const std::exception& error) {
                OutputDebugStringA(error.what());  // the engine keeps the impulse that it has
            }
        } while (LockedDecrement(Plug.UpdateRequests) > 0 && !Plug.Releasing);
    }

private:
    TTestPlug& Plug;
};

void TTestPlug::RequestImpulseUpdate() {
    if (Recording || Loading || Releasing) return;
    if (LockedExchange(UpdateRequests, 2) > 0) return;  // the running build is followed by one more
    LockedExchange(UpdateRequests, 1);
    try {
        UpdateThread = std::make_unique<TUpdateImpulseThread>(*this);
        UpdateThread->Start();
    } catch (const std::exception& error) {
        // The old impulse stays. Nothing is thrown: edits end here.
        UpdateRequests = 0;
        ShowError(Utf8ToString(error.what()));
    }
}

void TTestPlug::StopBuilding() {
    Releasing = true;
    if (UpdateThread) UpdateThread->WaitFor();
}

void TTestPlug::RebuildImpulse() {
    TImpulseSettings settings;
    {
        const std::lock_guard lock(EditLock);
        settings.Sample.Assign(Impulse, spAll);
        if (settings.Sample.Length != Impulse.Length) throw EOutOfMemory();
        settings.Envelopes.Assign(Window->AmpEnvelopes());
        settings.EQMap.Assign(EQMap);
        settings.HostRate = AudioRenderer.SampleRate;
        settings.Normalize = Flags.Normalize;
        settings.SelfConvAmount = SelfConvAmount;
        settings.ImpulseStretch = ImpulseStretch;
        settings.EQMix = EQMix;
        settings.PreDelayFrames = PreDelayFrames;
    }
    const TPreparedImpulse prepared = BuildImpulse(settings);
    if (prepared.HeadOffset == HeadOffset) {
        Engine->SetImpulse(settings.Sample);
    } else {
        // Made complete before the audio thread sees it; the old one goes without anybody waiting.
        auto engine = std::make_unique<TConvolver>(2, prepared.HeadOffset);
        engine->SetImpulse(settings.Sample);
        HeadOffset = prepared.HeadOffset;
        {
            const std::lock_guard lock(EngineLock);
            std::swap(Engine, engine);
        }
    }
    BypassLength = prepared.TailFrames;
}
