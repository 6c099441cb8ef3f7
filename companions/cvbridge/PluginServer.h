#pragma once
// The bridge's far side: loads the plug-in that the load block names, answers the questions about it, and passes on
// what it tells its host.
#include "hosting/BridgeBlocks.h"
#include "ModulePlugin.h"

class TPluginServer : public IBridgeUser, public TBaseAudioPluginHost {
public:
    // The host may take its time: its user reads a message, or it is busy. When it ends, so does this process.
    explicit TPluginServer(const String& bridgeName) : FBridge(*this, bridgeName) { FBridge.AnswerLimit = INFINITE; }
    TBridge& Bridge() { return FBridge; }
    bool HasOpenEditor() const { return Plugin && Plugin->EditorCount() > 0 && Plugin->Editors(0)->IsOpen; }
    void Idle();  // now and then while an editor is open

private:
    class TTurn {  // to use the plug-in while no block is processed
    public:
        explicit TTurn(TCriticalSection& lock);
        TTurn(const TTurn&) = delete;
        TTurn& operator=(const TTurn&) = delete;
        ~TTurn() { Lock.Leave(); }

    private:
        TCriticalSection& Lock;
    };

    // ---- Questions
    void BridgeMessage(TBridgeShare share, TBridgeMessage& message) override;
    void BridgePosted(int what, int64_t) override;
    void Answer(TBridgeMessage& message);
    bool Open();
    int64_t SaveState();
    bool LoadState(int64_t size);
    int64_t CustomCall(uint32_t code, int64_t count);
    void OpenEditor(HWND parent, bool detached);
    void CloseEditor();
    void ClosePlugin();
    void ApplyInfo(const TProcessInfo& info);
    void ProcessBlock();
    void SendEvent(const TBridgeEvent& event);

    // ---- What the other side sees in the plug-in block
    void PublishInfo();
    void PublishParam(int index);
    bool PublishReportedValue(int index);  // any thread. False: the plug-in is just being made, or goes
    void PublishLatency();
    void PublishEditor();

    // ---- The plug-in's host
    void ParamChanged(int index, float value) override;
    void ParamsChanged(int what, bool notify) override;
    void LatencyChanged() override { Changed(ciLatency); }
    void IOChanged() override { Changed(ciBuses); }
    void Notify(int code) override;
    void MidiOut(uint32_t message, bool flag) override;
    void GetTimeInfo(int, TPluginTimeInfo& info) override { info = Time; }
    int64_t SamplesToTicks(bool toTicks, int64_t value) override;
    int ShowMessage(const String& text, int flags) override;
    bool GetHostOption(int kind) override;
    void DebugText(const String& text, bool flag) override;
    TBridgeMessage Tell(TPluginCallback code, int64_t value1 = 0, int64_t value2 = 0, const String& text = {});
    void Changed(uint32_t what);

    std::unique_ptr<TModulePlugin> Plugin;
    std::atomic<bool> IsOpen = false;  // whoever reports a value may look at the plug-in
    std::atomic<int> Reporting = 0;    // so many do
    TCriticalSection PluginLock;       // around what may not run beside Process
    TPluginTimeInfo Time;
    DWORD BlockThread = 0;
    std::vector<TBridgeEvent> Received, Events;  // with a block, and with its answer
    std::vector<const float*> Inputs;
    std::vector<float*> Outputs;
    HWND Frame = nullptr;  // around a detached editor
    TBridge FBridge;
};
