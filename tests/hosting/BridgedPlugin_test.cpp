#include "hosting/BridgedPlugin.h"

#include <gtest/gtest.h>

#include <map>

#include "hosting/BridgeLoader.h"
#include "peer/Plugin.h"

namespace {

struct THost : TBaseAudioPluginHost {
    void ParamChanged(int index, float value) override {
        ++Changes;
        Params[index] = value;
    }
    void MidiOut(uint32_t message, bool) override { Midi.push_back(message); }
    int ShowMessage(const String& text, int) override {
        Message = text;
        return 0;
    }
    void Log(const String& text, int) override { Logged += StringToUtf8(text) + "\n"; }
    std::string Logged;
    int Changes = 0;
    std::map<int, float> Params;
    std::vector<uint32_t> Midi;
    String Message;
};

struct TAmplifier : THost, TBridgedPlugin {
    explicit TAmplifier(const wchar_t* module = L"bridge_plugin.dll")
        : TBridgedPlugin(this, &InfoOf(module), {44100, 512, 120, 16, 4, 96}, {}, true) {
        BridgeMode = TBridgeMode::Bits64;
        LoadPluginNow();
    }
    static const TPluginCreateInfo& InfoOf(const wchar_t* module) {
        static TPluginCreateInfo info;
        SetFixedText(info.FileName, ExtractFilePath(ParamStr(0)) + module);
        return info;
    }
};

struct TBlock {
    explicit TBlock(int frames) : Left(size_t(frames), 1.0f), Right(size_t(frames), 2.0f) {
        for (auto& output : Out) output.assign(size_t(frames) + 1, 99.0f);
    }
    void Process(TBaseAudioPlugin& plugin) {
        const float* const inputs[] = {Left.data(), Right.data()};
        float* const outputs[] = {Out[0].data(), Out[1].data(), nullptr, Out[3].data()};
        plugin.Process(inputs, outputs, int(Left.size()));
    }
    std::vector<float> Left, Right, Out[4];
};

}  // namespace

TEST(BridgedPlugin, SoundGoesThereAndBack) {
    TAmplifier plugin;
    ASSERT_TRUE(plugin.Loaded) << plugin.Logged;
    EXPECT_EQ(plugin.Latency, 7);
    for (const int frames : {10, 512, 20000, 1}) {
        TBlock block(frames);
        block.Process(plugin);
        const size_t last = size_t(frames) - 1;
        EXPECT_EQ(block.Out[0][last], 0.5f);
        EXPECT_EQ(block.Out[1][0], 1.0f);
        EXPECT_EQ(block.Out[3][last], -1.0f);
        for (int c : {0, 1, 3}) EXPECT_EQ(block.Out[c][last + 1], 99.0f) << "written past the end";
    }
    // One buffer for each bus, its channels end to end.
    const float input[] = {1, 1, 1, 2, 2, 2};
    float first[7], second[7];
    first[6] = second[6] = 99;
    const float* const inputs[] = {input};
    float* const outputs[] = {first, second};
    plugin.ProcessBuses(inputs, outputs, 3);
    EXPECT_EQ(first[2], 0.5f);
    EXPECT_EQ(first[3], 1.0f);
    EXPECT_EQ(second[5], -1.0f);
    EXPECT_EQ(first[6] + second[6], 198);
}

TEST(BridgedPlugin, TellsWhoItIs) {
    TAmplifier plugin;
    EXPECT_EQ(plugin.Name, L"Test amplifier");
    EXPECT_EQ(plugin.Vendor, L"Corvane");
    EXPECT_EQ(plugin.GetVersionText(), L"2.5");
    EXPECT_EQ(plugin.OutputBusInfos.size(), 2u);
    ASSERT_EQ(plugin.ParamCount, tpCount);
    EXPECT_EQ(plugin.GetParamName(tpFault), L"Fault");
    EXPECT_EQ(plugin.GetParamName(tpCount), L"");
    plugin.SetParamValue(tpGain, 0.8f, false);
    EXPECT_EQ(plugin.GetParamValue(tpGain), 0.8f);
    EXPECT_EQ(plugin.GetParamDisplay(tpGain), L"high");

    String name = L"My own";
    plugin.GetProgramNameIndexed(1, name, false);
    plugin.SetProgram(1);
    EXPECT_EQ(plugin.GetCurrentProgram(), 1);
    EXPECT_EQ(plugin.GetProgramName(1), L"My own");
    EXPECT_EQ(plugin.GetParamValue(tpGain), 0.5f);
}

TEST(BridgedPlugin, TellsItsHostWhatElseAParameterChanged) {
    TAmplifier plugin;
    plugin.SetParamValue(tpLinked, 0, false);
    plugin.Changes = 0;
    plugin.SetParamValue(tpLinked, 0.9f, true);
    EXPECT_EQ(plugin.Changes, 3);  // each once
    EXPECT_EQ(plugin.Params[tpGain], 0.9f);
}

TEST(BridgedPlugin, WhatChangesWhileItPlaysIsSeen) {
    TAmplifier plugin;
    TBlock block(64);
    block.Process(plugin);
    EXPECT_EQ(plugin.Params[tpLevel], 1);
    EXPECT_EQ(plugin.GetParamValue(tpLevel), 1);
    EXPECT_EQ(plugin.GetParamDisplay(tpLevel), L"high");

    plugin.SetSampleRate(88200);
    plugin.SetActive(true);
    EXPECT_EQ(plugin.Latency, 14);
    plugin.SetSampleRate(176400);  // it learns that with the next block
    block.Process(plugin);
    for (int i = 0; i < 500 && plugin.Latency != 28; ++i) Sleep(10);
    EXPECT_EQ(plugin.Latency, 28);
    plugin.SetSampleRate(INT32_MAX);
    plugin.SetActive(true);
    EXPECT_LT(plugin.Latency, 1 << 24) << "whoever renders goes on for that long";
}

TEST(BridgedPlugin, NotesReachThePluginAndComeBack) {
    TAmplifier plugin;
    plugin.NoteOn(0, 0, 60.4f, 100, 2, 0, false, 5);
    plugin.ProcessMidiMessage(0, 0x404090, 0);
    TBlock(64).Process(plugin);
    EXPECT_EQ(plugin.Midi, (std::vector<uint32_t>{0x05643C92, 0x404090}));
}

TEST(BridgedPlugin, StatesSurvive) {
    TAmplifier plugin;
    plugin.SetParamValue(tpGain, 0.3f, false);
    TMemoryStream project;
    project.WriteValue(int32_t(7));  // what others wrote before
    plugin.SaveRestoreState(project, true);
    plugin.StoreState();
    plugin.StoreState();
    plugin.SetParamValue(tpGain, 0.1f, false);
    plugin.RestoreState();
    EXPECT_EQ(plugin.GetParamValue(tpGain), 0.3f);
    plugin.SetParamValue(tpGain, 0.1f, false);
    project.SetPosition(4);
    plugin.SaveRestoreState(project, false);
    EXPECT_EQ(plugin.GetParamValue(tpGain), 0.3f);
    EXPECT_EQ(plugin.Message, L"");
    project.SetPosition(3);  // damaged
    plugin.SaveRestoreState(project, false);
    EXPECT_NE(plugin.Message.find(L"The state wasn't restored."), String::npos);
}

TEST(BridgedPlugin, CustomCallsCarryData) {
    TAmplifier plugin;
    std::vector<float> sent(5000), received(5000);
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = float(i);
    EXPECT_EQ(plugin.SendCustomCall(ccWrite, 5000, sent.data()), 5000);
    EXPECT_EQ(plugin.SendCustomCall(0x75920000, 0, nullptr), 5000);
    EXPECT_EQ(plugin.SendCustomCall(ccRead, 5000, received.data()), 5000);
    EXPECT_EQ(sent, received);
}

TEST(BridgedPlugin, ItsEditorLiesInOurWindow) {
    TAmplifier plugin;
    ASSERT_TRUE(plugin.HasEditor);
    const HWND window =
        CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_VISIBLE, 10, 10, 400, 300, nullptr, nullptr, nullptr, nullptr);
    TBaseAudioPluginEditor& editor = *plugin.Editors(0);
    EXPECT_TRUE(editor.Open(nullptr, window, 20, 30, false));
    EXPECT_EQ(GetParent(editor.GetWindowHandle()), window);
    EXPECT_EQ(editor.Width, 240);
    EXPECT_EQ(editor.Height, 120);
    for (int i = 0; i < 20; ++i) editor.Idle();
    EXPECT_EQ(plugin.SendCustomCall(tcStrayCalls, 0, nullptr), 0);
    editor.Close();
    EXPECT_EQ(editor.GetWindowHandle(), nullptr);

    EXPECT_TRUE(editor.Open(nullptr, window, 0, 0, true));
    EXPECT_EQ(editor.Width, 353);
    const HWND frame = editor.GetWindowHandle();
    EXPECT_NE(GetParent(frame), window);
    SendMessageW(frame, WM_CLOSE, 0, 0);
    EXPECT_FALSE(IsWindowVisible(frame));
    plugin.Ask(prEditorToggle, 2);
    EXPECT_TRUE(IsWindowVisible(frame));
    SetWindowPos(frame, nullptr, 100, 50, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    editor.Close();
    EXPECT_TRUE(editor.Open(nullptr, window, 0, 0, true));
    RECT rect{};
    GetWindowRect(editor.GetWindowHandle(), &rect);
    EXPECT_EQ(rect.left, 100);
    EXPECT_EQ(rect.top, 50);
    editor.Close();
    DestroyWindow(window);
}

// The plug-in's process goes, ours goes on: silence instead of sound, and no wait.
TEST(BridgedPlugin, AFaultyPluginIsSilent) {
    for (const float fault : {tfCrash, tfHang}) {
        TAmplifier plugin;
        ASSERT_TRUE(plugin.Loaded) << plugin.Logged;
        TBlock block(64);
        block.Process(plugin);
        EXPECT_EQ(block.Out[0][0], 0.5f);
        plugin.Bridge().BlockLimit = 300;
        plugin.SetParamValue(tpFault, fault, false);
        const uint64_t start = GetTickCount64();
        block.Process(plugin);
        block.Process(plugin);
        EXPECT_LT(GetTickCount64() - start, 5000u);
        EXPECT_EQ(block.Out[0][0], 0.0f);
        EXPECT_FALSE(plugin.Loaded);
        TMemoryStream project;
        plugin.SaveRestoreState(project, true);
        EXPECT_EQ(project.GetSize(), 0);
        EXPECT_NE(plugin.Message.find(L"The state wasn't saved."), String::npos);
    }
}

TEST(BridgedPlugin, WhatIsNoPluginIsNotLoaded) {
    TAmplifier missing(L"no such file.dll"), other(L"Pellwick_x64.dll");
    EXPECT_FALSE(missing.Loaded);
    EXPECT_FALSE(other.Loaded);
    EXPECT_EQ(ChooseBridgeMode(missing.Info), TBridgeMode::None);
}

TEST(BridgedPlugin, BlocksAreLaidOutAsBothSidesExpect) {
    EXPECT_EQ(EventsOffset(10, 4), 2485u);
    EXPECT_EQ(ProcessBlockSize(10, 4, 2), 2592u);
    EXPECT_EQ(TPluginTables::SizeOf(0, 2, 0), 10224u);
    EXPECT_EQ(MakeBridgeCommandLine(L"N", true),
              L" -wrapper -address \"N\" -processid " + IntToStr(GetCurrentProcessId()) + L" -dpiaware");
}
