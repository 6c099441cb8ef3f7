#pragma once
// What a hosted plug-in may ask or tell whoever uses it. Derive from TBaseAudioPluginHost and override what you care
// for. Calls come from the thread that the plug-in calls on, during processing that is the audio thread.
#include "graphics/QuickDispMetrics.h"
#include "hosting/PluginLists.h"

struct TPluginMenuItem {
    String Text;    // "-" is a separator
    int Flags = 0;  // bit 0: disabled, bit 1: checked
};

class TAudioPluginHostIf : public TObject {
public:
    // ---- Parameters and structure
    virtual void ParamChanged(int /*index*/, float /*value*/) {}
    virtual void ParamsChanged(int /*what*/, bool /*notify*/) {}  // many at once, or their names
    virtual bool IsAutomationEnabled() { return true; }
    virtual void LatencyChanged() {}
    virtual void IOChanged() {}           // its buses: blocks have the new channels once this returns
    virtual void Notify(int /*code*/) {}  // 0: the editor has another size
    virtual bool IsPinConnected(bool /*input*/, int /*index*/) { return true; }
    virtual bool GetHostOption(int /*kind*/) { return false; }

    // ---- During processing
    virtual void GetTimeInfo(int /*kind*/, TPluginTimeInfo& info) { info = {}; }  // kind: 15 for VST 3, -1 for bridges
    virtual int64_t SamplesToTicks(bool /*toTicks*/, int64_t /*value*/) { return 0; }
    virtual void MidiOut(uint32_t /*message*/, bool /*flag*/) {}
    virtual void SetEventLock(bool /*lock*/, int /*time*/) {}  // around events that belong together

    // ---- The user
    virtual int ShowMessage(const String& /*text*/, int /*flags*/) { return 0; }    // "caption|body"
    virtual bool GetMenuItem(int /*param*/, int /*item*/, TPluginMenuItem& item) {  // False past the last one
        item = {};
        return false;
    }
    virtual void MenuItemChosen(int /*param*/, int /*item*/, int /*value*/) {}
    virtual void ShowMenu(TMenuItemList& /*list*/, int /*x*/, int /*y*/) {}
    virtual const TDispMetrics& GetDisplayMetrics() { return MainMetrics; }

    // ---- Finding faults
    virtual void DebugText(const String& /*text*/, bool /*flag*/) {}
    virtual void Log(const String& /*text*/, int /*level*/) {}

    virtual void BridgeCall(int /*code*/, int64_t /*value1*/, int64_t /*value2*/) {}  // only some plug-ins know them
};

class TBaseAudioPluginHost : public TAudioPluginHostIf {
public:
    bool IsPinConnected(bool, int) override { return false; }
    bool GetHostOption(int) override { return true; }
};

// Stands in where a plug-in was given no host.
class TDummyHost : public TBaseAudioPluginHost {};
