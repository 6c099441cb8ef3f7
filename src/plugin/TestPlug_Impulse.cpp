// The preparation of the impulse, on a thread of its own.
#include <utility>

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
            std::unique_lock lock(Plug.HandoverLock);
            const auto settings = std::exchange(Plug.NewSettings, nullptr);
            lock.unlock();
            try {
                if (settings) Plug.RebuildImpulse(*settings);
            } catch (const Exception& error) {
                // The engine keeps the impulse that it has.
                Plug.ShowErrorLater(error.Message());
            }
            Plug.SendLevel();  // the knob may have moved
        } while (LockedDecrement(Plug.UpdateRequests) > 0 && !Plug.Releasing);
    }

private:
    TTestPlug& Plug;
};

// Runs on the UI thread, the only one that changes what is copied here and below.
std::shared_ptr<const TWAVSample> TTestPlug::TakeSnapshot() {
    if (Snapshot) return Snapshot;
    if (!Impulse.EnsureInMemory()) throw EOutOfMemory();
    auto copy = std::make_shared<const TWAVSample>(Impulse, true);
    if (copy->Length != Impulse.Length) throw EOutOfMemory();
    Snapshot = std::move(copy);
    return Snapshot;
}

std::unique_ptr<const TImpulseSettings> TTestPlug::CollectImpulseSettings() {
    auto settings = std::make_unique<TImpulseSettings>();
    settings->Source = TakeSnapshot();
    if (!Impulse.Regions.empty()) {
        settings->First = Impulse.Regions[0].SampleStart;
        settings->Last = Impulse.Regions[0].SampleEnd;
    }
    settings->Envelopes.Assign(Window->AmpEnvelopes());
    settings->EQMap.Assign(EQMap);
    settings->HostRate = AudioRenderer.SampleRate;
    settings->Normalize = Flags.Normalize;
    settings->SelfConvAmount = SelfConvAmount;
    settings->ImpulseStretch = ImpulseStretch;
    settings->EQMix = EQMix;
    settings->PreDelayFrames = PreDelayFrames;
    settings->LevelTurn = LevelTurn;
    return settings;
}

// Nothing is thrown: edits end here. After a failure the old impulse stays.
void TTestPlug::RequestImpulseUpdate() {
    if (Recording || Loading || Releasing) return;
    if (EditDepth > 0) {
        ImpulseWanted = true;
        return;
    }
    try {
        auto settings = CollectImpulseSettings();
        const std::lock_guard lock(HandoverLock);
        std::swap(NewSettings, settings);
    } catch (const Exception& error) {
        return ShowError(error.Message());
    }
    if (LockedExchange(UpdateRequests, 2) > 0) return;  // the running build is followed by one more
    LockedExchange(UpdateRequests, 1);
    try {
        UpdateThread = std::make_unique<TUpdateImpulseThread>(*this);
        UpdateThread->Start();
    } catch (const Exception& error) {
        UpdateRequests = 0;
        ShowError(error.Message());
    }
}

// The thread ends when nothing is left to build; only the UI thread starts another one.
void TTestPlug::FinishImpulse() {
    if (UpdateThread) UpdateThread->WaitFor();
}

void TTestPlug::RebuildImpulse(const TImpulseSettings& settings) {
    TWAVSample impulse;
    const TPreparedImpulse prepared = BuildImpulse(settings, impulse, KnownImpulse);
    const float level = WetGain;
    if (settings.LevelTurn != LevelTurn) return;  // it belongs to the next one, which is asked for
    Engine.SetImpulse(impulse, prepared.HeadOffset, level);
    HeardTurn = settings.LevelTurn;
    BypassLength = prepared.TailFrames;
}
