/*
 * A recording host and a fixture let tests load the test module, drive it, and check both what it
 * told the host and what it noted about itself. Load chooses a fault through the class id and
 * builds the plug-in against Host, Process sends it one block, and Report fetches the notes that
 * the module keeps in its own memory. Report works only while the module is loaded, so after the
 * last plug-in has gone a test needs a module reference of its own.
 */
#pragma once
// Hosts the test module and remembers what it said.
#include <gtest/gtest.h>

#include <functional>

#include "hosting/vst3/VST3Plugin.h"
#include "module/Report.h"
#include "support/SharedFolder.h"

class TRecordingHost final : public TBaseAudioPluginHost {
public:
    void ParamChanged(int index, float value) override { Changes.emplace_back(index, value); }
    void ParamsChanged(int, bool) override { ++ParamsChangedCount; }
    void IOChanged() override {
        ++IOChangedCount;
        if (OnIOChanged) OnIOChanged();
    }
    void LatencyChanged() override { ++LatencyChangedCount; }
    void Notify(int code) override { Notices.push_back(code); }
    void GetTimeInfo(int kind, TPluginTimeInfo& info) override { info = kind == 15 ? Time : TPluginTimeInfo(); }
    int64_t SamplesToTicks(bool, int64_t value) override { return value; }
    int ShowMessage(const String& text, int) override {
        Messages.push_back(text);
        return 0;
    }
    bool GetMenuItem(int, int item, TPluginMenuItem& result) override {
        static const TPluginMenuItem items[] = {{L"&Link", 0}, {L"-", 0}, {L"Locked", 3}};
        if (item >= 3) return false;
        result = items[item];
        return true;
    }
    void MenuItemChosen(int param, int item, int value) override { Chosen.push_back({param, item, value}); }
    void ShowMenu(TMenuItemList& list, int x, int y) override {
        Menu = &list;
        MenuPlace = {x, y};
    }

    TPluginTimeInfo Time;
    std::vector<std::pair<int, float>> Changes;
    std::vector<std::array<int, 3>> Chosen;
    std::vector<String> Messages;
    std::vector<int> Notices;
    std::function<void()> OnIOChanged;
    int ParamsChangedCount = 0, IOChangedCount = 0, LatencyChangedCount = 0;
    TMenuItemList* Menu = nullptr;
    TPoint MenuPlace;
};

class VST3Plugin : public testing::Test {
protected:
    static constexpr int Block = 64;
    static String PairModule() { return SharedFolder::Beside(L"vst3\\Pair.vst3"); }
    static String SingleModule() { return SharedFolder::Beside(L"vst3\\Single.vst3"); }
    static String ForeignModule() { return SharedFolder::Beside(L"..\\..\\foreign\\3BandEQ.vst3"); }
    static constexpr char NoForeignModule[] =
        "build/foreign/3BandEQ.vst3 is missing: build it for Windows from Debian's source package dpf-plugins, with "
        "the framework in the package dpf-source";

    static TPluginCreateInfo InfoOf(TFault fault) {
        TPluginCreateInfo info;
        SetFixedText(info.FileName, PairModule());
        // The last byte carries the fault: the module's factory reads it from Data4[7] when it
        // makes an object. The 0 before it is the index of the first class.
        info.ClassID = {0x48414C56, 0x0001, 0x0002, {1, 2, 3, 4, 5, 6, 0, fault}};
        return info;
    }
    TVST3Plugin& Load(TFault fault = None) {
        const TPluginCreateInfo info = InfoOf(fault);
        // The new plug-in is made before the old one is destroyed, so a second Load without a
        // reset in between keeps the module in memory and its report as it was.
        Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings{48000, Block, 120, 16, 4, 96});
        return *Plugin;
    }
    static TModuleReport& Report() {
        const HMODULE module = GetModuleHandleW(L"Pair.vst3");
        return *reinterpret_cast<TGetReport*>(reinterpret_cast<void*>(GetProcAddress(module, "GetReport")))();
    }
    // A block of ones; the result is the first output.
    std::vector<float> Process(int frames = Block) {
        // Four input channels and two outputs. The outputs start as ones too, so a silent result
        // means that zeros were written.
        std::vector<std::vector<float>> channels(6, std::vector<float>(Block, 1.0f));
        float* pointers[6];
        for (int i = 0; i < 6; ++i) pointers[i] = channels[size_t(i)].data();
        Plugin->Process(pointers, pointers + 4, frames);
        return channels[4];
    }

    TRecordingHost Host;
    // Declared after Host so that it is destroyed first, while the host it points to still exists.
    std::unique_ptr<TVST3Plugin> Plugin;
};
