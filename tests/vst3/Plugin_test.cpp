/*
 * Runs the hosted plug-in against real modules, from loading to damaged states, and checks three
 * sides: what the plug-in object returns, what the recording host was told and what the module
 * noted in its report. Notes and parameter changes reach the processing half with the next
 * Process, while the controller hears of parameters in Idle, so the order of these calls matters
 * to what is expected. The module and its report start afresh once the last plug-in using it is
 * gone. Tests on the foreign module skip themselves when it is not there.
 */
#include <windows.h>
// after it
#include <psapi.h>

#include <atomic>
#include <cstring>
#include <thread>

#include "graphics/Units.h"
#include "HostedPlugin.h"
#include "hosting/Units.h"
#include "hosting/vst3/ChunkStream.h"
#include "support/GuardedBytes.h"
#include "support/StartedUnits.h"
#include "ui/Units.h"

using namespace vst3;

// The variable exists only so that the environment is registered before main runs the tests;
// googletest owns and deletes it.
[[maybe_unused]] static testing::Environment* const units =
    testing::AddGlobalTestEnvironment(new TStartedUnits({GraphicsUnits, UiUnits, HostingUnits}));

// ---- Loading
TEST_F(VST3Plugin, AModuleWithSeveralPluginsListsThem) {
    TPluginCreateInfo info;
    SetFixedText(info.FileName, PairModule());
    // The info names no class, and there are two audio classes to choose from, so the object lists
    // them and lets go of the module.
    Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
    EXPECT_TRUE(Plugin->Loaded);
    ASSERT_EQ(Plugin->ShellInfos.Count(), 2);
    EXPECT_GE(Plugin->ShellInfos.IndexOf(L"Test synth"), 0);
    EXPECT_EQ(GetModuleHandleW(L"Pair.vst3"), nullptr);
    // It has nothing inside, and everything may be asked.
    EXPECT_EQ(Plugin->GetParamName(0) + Plugin->GetParamDisplay(0) + Plugin->GetProgramName(0), L"");
    Plugin->SetActive(true);
    Plugin->SetParamValue(0, 1, false);
    Process();
    Plugin->Idle();
    TMemoryStream state;
    Plugin->SaveRestoreState(state, true);
    EXPECT_EQ(state.GetSize(), 0);
}

TEST_F(VST3Plugin, APluginTellsWhatItIs) {
    TPluginCreateInfo info;
    SetFixedText(info.FileName, SingleModule());  // a bundle, with one plug-in that needs no choice
    Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
    ASSERT_TRUE(Plugin->Loaded);
    EXPECT_EQ(Plugin->Name, L"Test gain");
    EXPECT_EQ(Plugin->Vendor, L"Tests/Faults");
    EXPECT_EQ(Plugin->GetCategoryText(), L"Fx");
    EXPECT_EQ(Plugin->GetVersionText(), L"VST 3.7");
    EXPECT_TRUE(Plugin->IsEffect && Plugin->HasEditor && !Plugin->IsInstrument);
    EXPECT_EQ(Plugin->Latency, 77);
    EXPECT_EQ(Plugin->Capabilities & 0xC0C0, 0x4080u);  // several inputs, 32-bit samples
    ASSERT_EQ(Plugin->ParamCount, 4);
    // The gain starts at 0.5, which the module still calls quiet: loud begins above it.
    EXPECT_EQ(Plugin->GetParamName(0) + L": " + Plugin->GetParamDisplay(0) + L" " + Plugin->GetParamLabel(0),
              L"Gain: quiet dB");
    ASSERT_EQ(Plugin->InputBusInfos.size(), 2u);
    EXPECT_EQ(Plugin->InputBusInfos[1].Channels, 2);  // it had six and took the stereo that we asked for
    EXPECT_FALSE(Plugin->InputBusStates[1].Active);
}

// Whatever a plug-in does, the host lives on, says so, and nothing of the plug-in stays.
TEST_F(VST3Plugin, AFaultyPluginEndsInAnError) {
    for (int i = 0; i < FaultCount; ++i) {
        const auto fault = TFault(i);
        SCOPED_TRACE(i);
        Host.Messages.clear();
        Load(fault);
        // This leans on the order of TFault: apart from None, the faults before ControllerCrashes
        // keep the plug-in from loading and the others do not. A new fault has to go on the right
        // side.
        EXPECT_EQ(Plugin->Loaded, fault == None || fault >= ControllerCrashes);
        Plugin->SetActive(true);
        // The module crashes in its third block, so fewer than three would miss that fault.
        for (int block = 0; block < 4; ++block) {
            Process();
            Plugin->Idle();
        }
        TMemoryStream state;
        Plugin->SaveRestoreState(state, true);
        state.SetPosition(0);
        Plugin->SaveRestoreState(state, false);
        Plugin->StoreState();
        Plugin->RestoreState();
        Plugin->SetProgram(0);
        EXPECT_TRUE(fault != ProcessCrashes || Process() == std::vector<float>(Block, 0.0f));
        // The list was emptied before Load, so this also checks that a failed load sends no
        // message. Only these three faults, which strike while the plug-in is in use, do.
        EXPECT_EQ(Host.Messages.empty(),
                  fault != ProcessCrashes && fault != GetStateThrows && fault != SetStateCrashes);
        // With the module gone, its block counter starts at 0 in the next round, which the crash
        // at the third block depends on.
        Plugin.reset();
        EXPECT_EQ(GetModuleHandleW(L"Pair.vst3"), nullptr);
    }
}

TEST_F(VST3Plugin, AFileThatIsNoModuleDoesNotLoad) {
    for (const wchar_t* file : {L"", L"nowhere.vst3", L"Kelvara_x64.dll", L"test_vst3.exe"}) {
        TPluginCreateInfo info;
        SetFixedText(info.FileName, SharedFolder::Beside(file));
        Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
        EXPECT_FALSE(Plugin->Loaded);
    }
}

TEST_F(VST3Plugin, AHundredLoadsLeaveNothingBehind) {
    const auto handles = [] {
        DWORD count = 0;
        GetProcessHandleCount(GetCurrentProcess(), &count);
        return count;
    };
    DWORD before = 0;
    for (int i = 0; i < 105; ++i) {
        // Five rounds go uncounted, so handles that are opened once and kept do not matter. The
        // count is taken before the sixth, which leaves 100 rounds that may not add a handle.
        if (i == 5) before = handles();
        Load().SetActive(true);
        ASSERT_TRUE(Plugin->Loaded);
        Process();
        ASSERT_EQ(Report().Components + Report().Controllers, 2);
        // The module stays for a moment longer than the plug-in, to see whether that has let go of everything.
        const HMODULE module = LoadLibraryW(PairModule().c_str());
        Plugin.reset();
        ASSERT_EQ(Report().Components + Report().Controllers, 0);
        FreeLibrary(module);
        ASSERT_EQ(GetModuleHandleW(L"Pair.vst3"), nullptr);
    }
    EXPECT_LE(handles(), before);
}

TEST_F(VST3Plugin, TheModuleWorksUntilItsLastPluginGoes) {
    const TPluginCreateInfo info = InfoOf(None);
    auto first = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
    Load();
    // Both plug-ins share one module. If the first had ExitDll called on its way out, IsStarted
    // would be false for the second.
    first.reset();
    EXPECT_TRUE(Report().IsStarted);
}

// The same with a module that nobody here wrote, where somebody has built one.
TEST_F(VST3Plugin, AForeignModuleLeavesNothingBehind) {
    TPluginCreateInfo info;
    SetFixedText(info.FileName, ForeignModule());
    if (!DirectoryExists(ForeignModule())) GTEST_SKIP() << NoForeignModule;
    const auto memory = [] {
        PROCESS_MEMORY_COUNTERS_EX counters{};
        K32GetProcessMemoryInfo(GetCurrentProcess(), reinterpret_cast<PROCESS_MEMORY_COUNTERS*>(&counters),
                                sizeof counters);
        return int64_t(counters.PrivateUsage);
    };
    int64_t before = 0;
    for (int i = 0; i < 120; ++i) {
        // The first 20 rounds are left out; the other 100 may together add less than 1 MiB, about
        // 10 KB a load.
        if (i == 20) before = memory();
        Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
        ASSERT_TRUE(Plugin->Loaded);
        Plugin->SetActive(true);
        Process();
        Plugin.reset();
        ASSERT_EQ(GetModuleHandleW(L"3BandEQ.vst3"), nullptr);
    }
    EXPECT_LT(memory() - before, 1 << 20);
}

// ---- Sound
TEST_F(VST3Plugin, ParametersChangeAtTheirFrame) {
    Load().SetActive(true);
    EXPECT_EQ(Process(), std::vector<float>(Block, 0.5f));
    // The lowest byte is the status, then come controller and value: 0xB0, 7, 127. From frame 10
    // the gain is 1, at 40 the 0 is replaced by a 1 in the same frame, and at 50 it falls to 0, so
    // three points remain of four messages.
    Plugin->ProcessMidiMessage(0, 0x7F07B0, 10);  // controller 7, which the plug-in maps to its gain
    Plugin->ProcessMidiMessage(0, 0x0007B0, 40);
    Plugin->ProcessMidiMessage(0, 0x7F07B0, 40);  // the later one counts
    Plugin->ProcessMidiMessage(0, 0x0007B0, 50);
    std::vector<float> expected(Block, 0.5f);
    std::fill(expected.begin() + 10, expected.begin() + 50, 1.0f);
    std::fill(expected.begin() + 50, expected.end(), 0.0f);
    EXPECT_EQ(Process(), expected);
    EXPECT_EQ(Report().PointCount, 3);

    Plugin->SetParamValue(0, 0.25f, true);
    EXPECT_EQ(Plugin->GetParamValue(0), 0.25f);  // at once, though neither half has heard of it
    EXPECT_EQ(Host.Changes.back(), std::pair(0, 0.25f));
    EXPECT_EQ(Process(), std::vector<float>(Block, 0.25f));
    Plugin->Idle();
    EXPECT_EQ(Report().ControllerGain, 0.25);
    // This was the third block, whose meter point is 0.03, yet the value shown is the second
    // block's 2 / 100.
    EXPECT_FLOAT_EQ(Plugin->GetParamValue(2), 0.02f);  // the meter, one block late
}

TEST_F(VST3Plugin, BendsNotesAndTheSongReachThePlugin) {
    Load().SetActive(true);
    Host.Time = {96000, 9.5, 4, 8, 1000, ptPlaying};
    // Note on, channel 3, key 0x3C = 60, velocity 0x64 = 100, which arrives as 100 / 128 =
    // 0.78125. A MIDI note brings no id, so the event has -1.
    Plugin->ProcessMidiMessage(0, 0x643C93, 5);
    // Key 60.25 becomes pitch 60 with a tuning of 25 cents, and the negative length becomes 0.
    Plugin->NoteOn(0, 7, 60.25f, 127, 0, -5, true, 6);
    Plugin->NoteOn(0, 0, 200, 1, 0, 0, false, 7);
    Plugin->NoteOff(0, 7, 60, 64, 0, false, 8);
    Plugin->ProcessMidiMessage(0, 0x003C93, 9);  // without a velocity: the note ends
    Plugin->SetPitchBendRange(12);
    // 200 cents in a range of 12 semitones give 0.5 + 200 / 1200 / 2 = 7 / 12. With the range 0
    // below there must be no division by it: 200 and -5000 end at the limits 1 and 0.
    Plugin->PitchBend(0, 0, 200, 0);
    Plugin->SetPitchBendRange(0);
    Plugin->PitchBend(0, 0, 200, 1);
    Plugin->PitchBend(0, 0, -5000, 2);
    Process();
    const TModuleReport& report = Report();
    ASSERT_EQ(report.EventCount, 5);
    const NoteOnEvent &first = report.Events[0].NoteOn, &second = report.Events[1].NoteOn;
    EXPECT_EQ(report.Events[0].SampleOffset, 5);
    EXPECT_TRUE(first.Channel == 3 && first.Pitch == 60 && first.Tuning == 0 && first.Velocity == 0.78125f);
    EXPECT_EQ(first.NoteId, -1);
    EXPECT_TRUE(second.Pitch == 60 && second.Tuning == 25 && second.Length == 0 && second.NoteId == 7);
    EXPECT_EQ(report.Events[1].Flags, EventIsLive);
    EXPECT_EQ(report.Events[2].NoteOn.Pitch, 127);
    EXPECT_TRUE(report.Events[3].Type == EventNoteOff && report.Events[3].NoteOff.NoteId == 7);
    EXPECT_TRUE(report.Events[4].Type == EventNoteOff && report.Events[4].NoteOff.NoteId == -1);
    ASSERT_EQ(report.PointCount, 3);
    EXPECT_NEAR(report.Points[0].Value, 7 / 12.0, 1e-9);
    EXPECT_EQ(report.Points[1].Value, 1);
    EXPECT_EQ(report.Points[2].Value, 0);
    const ProcessContext& context = report.Context;
    EXPECT_EQ(context.State, 0x2BF02u);
    EXPECT_TRUE(context.ProjectTime == 96000 && context.QuarterNotes == 9.5 && context.BarPosition == 8);
    EXPECT_TRUE(context.TimeSignatureNumerator == 4 && context.TimeSignatureDenominator == 4 && context.Tempo == 120);
    EXPECT_EQ(context.FramesToNextClock, 1000);
    // The second input bus is not active, so both of its channels are flagged as silent: bits 0
    // and 1 make 3.
    EXPECT_TRUE(report.InputSilence[0] == 0 && report.InputSilence[1] == 3);
    // The reference points to the module's own object, so it now shows the second block, in which
    // nothing may repeat.
    Process();
    EXPECT_EQ(report.EventCount + report.PointCount, 0);
}

TEST_F(VST3Plugin, AnotherRateMayBringAnotherLatency) {
    Load().SetActive(true);
    // Above 50000 the module's latency is 154 instead of 77. The plug-in object knows at once; the
    // host is told from Idle, and once only.
    Plugin->SetSampleRate(96000);
    EXPECT_EQ(Plugin->Latency, 154);
    EXPECT_EQ(Host.LatencyChangedCount, 0);
    Plugin->Idle();
    Plugin->Idle();
    EXPECT_EQ(Host.LatencyChangedCount, 1);
}

TEST_F(VST3Plugin, ProcessingAllocatesNothing) {
    Load().SetActive(true);
    std::vector<float> buffer(Block);
    float* const channels[6] = {buffer.data(), buffer.data(), buffer.data(),
                                buffer.data(), buffer.data(), buffer.data()};
    const auto play = [&] {
        for (int i = 0; i < 20; ++i) {
            Plugin->NoteOn(0, i, 60, 100, 0, 0, false, i);
            Plugin->ProcessMidiMessage(0, 0x7F07B0, i);
            Plugin->SetParamValue(i % 4, 0.5f, false);
        }
        Plugin->Process(channels, channels + 4, Block);
    };
    // Whatever grows to fit such a round has to grow here, before allocations are watched.
    for (int i = 0; i < 3; ++i) play();
    const FailingAllocation allocation(1);
    for (int i = 0; i < 50; ++i) play();
    EXPECT_FALSE(allocation.HasFailed());
}

TEST_F(VST3Plugin, OnlyAnActivePluginSounds) {
    const std::vector<float> silence(Block, 0.0f);
    Load();
    EXPECT_EQ(Process(), silence);
    Plugin->NoteOn(0, 0, 60, 100, 0, 0, false, 0);  // lost: it doesn't sound much later
    Plugin->SetActive(true);
    EXPECT_NE(Process(), silence);
    EXPECT_EQ(Report().EventCount, 0);
    Plugin->SetBlockSize(Block / 2);
    EXPECT_EQ(Process(), silence);  // more than it was told to expect
    EXPECT_NE(Process(Block / 2), silence);
    EXPECT_EQ(Report().MaxFrames, Block / 2);
    Plugin->SetProcessOptions(2);
    EXPECT_EQ(Report().ProcessMode, ProcessOffline);
    Plugin->SetActive(false);
    EXPECT_EQ(Process(), silence);
}

// Until then its blocks have the old channels.
TEST_F(VST3Plugin, NewBusesAreUsedOnceTheHostKnowsOfThem) {
    Load().SetActive(true);
    // The module now reports 2 - 1 = 1 output channel, but the plug-in object learns of it only
    // when it asks again.
    Report().FewerOutputs = 1;
    const std::vector<float> silence(Block, 0.0f);
    // Runs inside the IOChanged call: the infos are new already, while a block still has the old
    // number of channels and gets silence.
    Host.OnIOChanged = [&] {
        EXPECT_EQ(Plugin->OutputBusInfos[0].Channels, 1);
        EXPECT_EQ(Process(), silence);
    };
    // The flag speaks only of parameter titles, yet the changed buses are noticed too.
    Plugin->RestartComponent(RestartParamTitlesChanged);
    EXPECT_EQ(Host.IOChangedCount, 1);
    EXPECT_NE(Process(), silence);
}

// The audio thread goes on while the user changes all that can be changed.
TEST_F(VST3Plugin, TheSetUpChangesWhileItPlays) {
    Load().SetActive(true);
    std::atomic<bool> isEnding = false;
    std::atomic<int> sounding = 0;
    std::thread audio([&] {
        while (!isEnding) {
            Plugin->ProcessMidiMessage(0, 0x4007B0, 1);
            Plugin->NoteOn(0, 0, 60, 100, 0, 0, false, 0);
            // A silent block is allowed, for instance while the plug-in is inactive, so only
            // sounding ones are counted.
            if (Process()[63] != 0) ++sounding;
        }
    });
    // It goes on past 300 rounds until a block has sounded, since otherwise silence alone could
    // pass.
    for (int i = 0; i < 300 || !sounding; ++i) {
        Plugin->SetSampleRate(i % 2 ? 44100 : 48000);
        Plugin->RestartComponent(RestartReloadComponent);
        Plugin->SetParamValue(i % 4, 0.5f, false);
        Plugin->SetBusActive(true, 1, i % 2, false);
        Plugin->Reset();
        Plugin->SetActive(i % 3);
        Plugin->Idle();
    }
    // The thread uses Plugin and must be joined before the test returns; the destructor of a
    // running std::thread ends the program.
    isEnding = true;
    audio.join();
    EXPECT_EQ(Host.IOChangedCount, Host.ParamsChangedCount);
    EXPECT_TRUE(Host.Messages.empty());
}

// ---- Programs and state
TEST_F(VST3Plugin, ProgramsGoToTheirOwnUnit) {
    Load().SetActive(true);
    // Three programs of list 10, then four of list 20, counted in one row: 0 to 2 and 3 to 6.
    ASSERT_EQ(Plugin->ProgramCount, 7);
    EXPECT_EQ(Plugin->GetProgramName(2), L"Room 2");
    EXPECT_EQ(Plugin->GetProgramName(3), L"Hall 0");
    // 5 - 3 = 2 within its list. The controller turns 2 into 2 / 4 = 0.5, so the host has to ask
    // it; dividing by the last program's number would give 2 / 3.
    Plugin->SetProgram(5);  // the third of the second list, which has a parameter for that
    Process();
    ASSERT_EQ(Report().PointCount, 1);
    EXPECT_EQ(Report().Points[0].Id, ProgramParam);
    EXPECT_EQ(Report().Points[0].Value, 0.5);
    EXPECT_EQ(Plugin->GetCurrentProgram(), 5);
    Plugin->SetProgram(1);  // the first list's programs travel as data
    // The component wrote 12 bytes for the program and the controller read them, without a block
    // in between.
    EXPECT_EQ(Report().ProgramDataSize, 12);
    EXPECT_EQ(Plugin->GetCurrentProgram(), 1);
    Plugin->SetProgram(-1);
    Plugin->SetProgram(7);
    EXPECT_EQ(Plugin->GetCurrentProgram(), 1);
}

static std::vector<uint8_t> SavedState(TVST3Plugin& plugin) {
    TMemoryStream stream;
    plugin.SaveRestoreState(stream, true);
    return {stream.Contents().begin(), stream.Contents().end()};
}

TEST_F(VST3Plugin, TheStateComesBack) {
    Load().SetActive(true);
    Plugin->SetParamValue(0, 0.75f, false);
    Plugin->SetOption(2, false);
    Process();
    Plugin->Idle();
    const std::vector<uint8_t> saved = SavedState(*Plugin);
    Plugin->StoreState();
    EXPECT_TRUE(Plugin->GetOption(5));
    const auto change = [&] {
        Plugin->SetParamValue(0, 0.1f, false);
        Plugin->SetOption(2, true);
        Process();
        Plugin->Idle();
    };
    const auto values = [&] { return std::pair(Process()[0], Plugin->GetParamValue(0)); };

    change();
    Plugin->RestoreState();
    EXPECT_EQ(values(), std::pair(0.75f, 0.75f));
    // With a chunk of somebody else between the others, and in a wrapper.
    TMemoryStream stream;
    stream.WriteBuffer(saved.data(), 4);
    TChunkStream(stream).WriteChunk(7, 5, "other");
    // The wrapper is a chunk header of its own, 4 bytes of id and 8 of size. Its size covers the
    // first saved chunk, 12 bytes of header and 64 of data; what else was saved follows outside
    // it.
    stream.WriteValue(int32_t(0));
    stream.WriteValue(int64_t(12 + 64));
    stream.WriteBuffer(saved.data() + 4, saved.size() - 4);
    stream.SetPosition(0);
    change();
    Plugin->SaveRestoreState(stream, false);
    EXPECT_EQ(values(), std::pair(0.75f, 0.75f));
    EXPECT_FALSE(Plugin->GetOption(2));
    // From a later version: nothing happens.
    std::vector<uint8_t> later = saved;
    later[0] = 2;
    change();
    TMemoryStream laterStream(later);
    Plugin->SaveRestoreState(laterStream, false);
    EXPECT_EQ(values(), std::pair(0.1f, 0.1f));
    EXPECT_TRUE(Host.Messages.empty());
}

// Nobody has to play anything for a change to be kept, and none comes back over a newer state.
TEST_F(VST3Plugin, ChangesAreInTheStateAtOnce) {
    for (const bool isActive : {false, true}) {
        Load().SetActive(isActive);
        Plugin->SetParamValue(0, 0.75f, false);
        // Neither a block nor Idle came between the change and this, so the save has to include a
        // change that is still waiting.
        TMemoryStream saved(SavedState(*Plugin));
        Plugin->SetParamValue(0, 0.1f, false);
        Plugin->SaveRestoreState(saved, false);
        EXPECT_EQ(Plugin->GetParamValue(0), 0.75f);
        Plugin->SetActive(true);
        // If the 0.1 were still queued, it would now overwrite the restored value.
        Plugin->Idle();
        EXPECT_EQ(Process()[0], 0.75f);
        EXPECT_EQ(Plugin->GetParamValue(0), 0.75f);
    }
}

TEST_F(VST3Plugin, ChangesAreInAForeignStateAtOnce) {
    constexpr int low = 3;
    TPluginCreateInfo info;
    SetFixedText(info.FileName, ForeignModule());
    if (!DirectoryExists(ForeignModule())) GTEST_SKIP() << NoForeignModule;
    Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
    ASSERT_EQ(Plugin->GetParamName(low), L"Low");
    Plugin->SetParamValue(low, 0.75f, false);
    TMemoryStream saved(SavedState(*Plugin));
    Plugin->SetParamValue(low, 0.1f, false);
    Plugin->SaveRestoreState(saved, false);
    EXPECT_NEAR(Plugin->GetParamValue(low), 0.75f, 1e-3);
}

TEST_F(VST3Plugin, NoPartOfADamagedStateReachesThePlugin) {
    Load().SetActive(true);
    const std::vector<uint8_t> saved = SavedState(*Plugin);
    const size_t component = 4 + 12 + 64;  // where its chunk begins
    const auto restore = [&](std::span<const uint8_t> bytes) {
        Plugin->SetParamValue(0, 0.25f, false);
        Process();
        Host.Messages.clear();
        TMemoryStream stream(bytes);
        Plugin->SaveRestoreState(stream, false);
        EXPECT_EQ(Host.Messages.size(), 1u);
        EXPECT_EQ(Process()[0], 0.25f);
    };
    // The cuts fall in the 12 bytes of header or the 8 of the gain, not on the border between two
    // chunks, where the rest would still look whole.
    for (size_t size = component + 1; size < component + 12 + 8; ++size) restore({saved.data(), size});
    // A size of -12 would lead from the end of the header back to its start, and so round for
    // ever; the largest values overflow when they are added to a position.
    for (const int64_t size : {int64_t(-12), int64_t(-1), INT64_MIN, int64_t(1) << 40, INT64_MAX}) {
        std::vector<uint8_t> damaged = saved;
        std::memcpy(damaged.data() + component + 4, &size, 8);
        restore(damaged);
    }
}
