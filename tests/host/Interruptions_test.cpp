// The host acts whenever it likes: while a tool, a menu, a recording or a drag is under way. Nothing of the old sound
// may reach the new one, and nothing that the user made may be lost.
#include <list>
#include <optional>
#include <thread>

#include "host/PlugSounds.h"
#include "host/WindowFixture.h"

namespace {

constexpr int Equalizer = 617, Impulse = 545, Tabs = 88, RecordX = 78, ButtonsY = 122, DryX = 39, WetX = 161;

struct TInterruptions : TPlainHost {
    TInterruptions() {
        SaveFrames(Noise(30000, 1), L"long_ir.wav");
        SaveFrames(Noise(3000, 2), L"short_ir.wav");
        Host.LoadImpulse(ExpandFileName(L"long_ir.wav"));
        Pump(100);
        Long = Embedded();
    }
    // The impulse as a project keeps it when it isn't a file.
    std::vector<uint8_t> Embedded() {
        TPlugState state = StateOf(Host);
        if (!state.ByReference) return state.Impulse;
        TFileStream file(state.FileName, fmOpenRead);
        std::vector<uint8_t> bytes(size_t(file.GetSize()));
        file.ReadBuffer(bytes.data(), bytes.size());
        return bytes;
    }
    int ImpulseFrames() {
        TWAVSample sample;
        LoadWAVFromMemory(sample, Embedded());
        return sample.Length;
    }
    void Record(int blocks, float level = 0.5f) {
        TFrames block = Noise(1024, 5);
        for (float& x : block) x *= 2 * level;
        for (int i = 0; i < blocks; i++) {
            TFrames sound = block;
            Host.Render(sound.data(), sound.data(), 1024);
            Pump(5);
        }
        Pump(50);
    }
    // With the click that it answers. The host may do something in the midst of it.
    TPlugState RecordRoom(const std::function<void()>& meanwhile = [] {}) {
        TFrames room = Noise(100 * 1024, 3, 0.0002);
        std::fill_n(room.begin(), 4000, 0.0f);
        room[0] = room[1] = 0.9f;
        for (size_t i = 2; i < room.size(); i++) room[i] *= 0.3f;
        Click(RecordX, ButtonsY);
        for (size_t i = 0; i < room.size(); i += 2048) {
            if (i == 50 * 2048) meanwhile();
            Host.Render(&room[i], &room[i], 1024);
            Pump(1);
        }
        Click(RecordX, ButtonsY);
        Pump(200);
        const TPlugState recorded = StateOf(Host);
        EXPECT_FALSE(recorded.Flags.Normalize);
        return recorded;
    }
    std::vector<uint8_t> Long;
};

TEST_F(TInterruptions, AToolLeavesAFileAloneThatTheHostLoadsMeanwhile) {
    for (const auto& [key, modifier] : {std::pair{int('L'), VK_CONTROL}, {VK_F2, 0}, {int('A'), VK_MENU}}) {
        Host.LoadImpulse(ExpandFileName(L"long_ir.wav"));
        Pump(100);
        During(key, modifier, [&] { Host.LoadImpulse(ExpandFileName(L"short_ir.wav")); });
        EXPECT_EQ(ImpulseFrames(), 3000) << key;
        EXPECT_TRUE(StateOf(Host).ByReference) << key;  // untouched
        TypeKey('Z', VK_CONTROL);
        Pump(200);
        EXPECT_EQ(ImpulseFrames(), 30000) << key;
    }
    EXPECT_EQ(Host.LastError, "");
}

TEST_F(TInterruptions, AProjectGetsWhatTheUserHasAccepted) {
    std::optional<TPlugState> project;
    During('L', VK_CONTROL, [&] {
        project = StateOf(Host);
        TypeKey(VK_ESCAPE);
    });
    EXPECT_TRUE(project->ByReference);
    EXPECT_EQ(project->Curves, StateOf(Host).Curves);
}

TEST_F(TInterruptions, AFileThatIsLoadedEndsTheRecording) {
    Click(RecordX, ButtonsY);
    Record(20);
    Host.LoadImpulse(ExpandFileName(L"short_ir.wav"));
    Record(20);
    EXPECT_EQ(ImpulseFrames(), 3000);
    TypeKey('Z', VK_CONTROL);
    Pump(200);
    EXPECT_GT(ImpulseFrames(), 10000);  // what was recorded
    EXPECT_EQ(Host.LastError, "");
}

// A song closed then would come back hundreds of times louder.
TEST_F(TInterruptions, ARecordingStaysNormalizedUntilItEnds) {
    constexpr int normalizeX = 560, normalizeY = 12;
    const auto isNormalized = [this] { return StateOf(Host).Flags.Normalize; };
    Click(normalizeX, normalizeY);
    ASSERT_FALSE(isNormalized());
    Click(RecordX, ButtonsY);
    Record(30);
    Click(normalizeX, normalizeY);
    EXPECT_TRUE(isNormalized());
    Click(RecordX, ButtonsY);
    Pump(200);
    EXPECT_TRUE(isNormalized());
    TypeKey('Z', VK_CONTROL);
    Pump(200);
    EXPECT_FALSE(isNormalized()) << "as it was before";
}

TEST_F(TInterruptions, WhatIsBeingRecordedIsNotEdited) {
    Click(RecordX, ButtonsY);
    Record(30);
    const int recorded = ImpulseFrames();
    TypeKey('X', VK_CONTROL);
    TypeKey('Z', VK_CONTROL);
    PressKey(VK_MENU);
    TypeKey('Z', VK_CONTROL);
    ReleaseKey(VK_MENU);
    for (const int command : {hcUndo, hcTrim, hcNormalize, hcPasteMix})
        Host.Plug().HandleHostMessage(hmCommand, command, 1);
    EXPECT_EQ(ImpulseFrames(), recorded);
    EXPECT_FALSE(HostGot('X'));
    Record(10);
    Click(RecordX, ButtonsY);
    Pump(300);
    EXPECT_GT(ImpulseFrames(), 36000);
    TypeKey('Z', VK_CONTROL);
    Pump(200);
    EXPECT_EQ(ImpulseFrames(), 30000);
    EXPECT_EQ(Host.LastError, "");
}

TEST_F(TInterruptions, ARecordingEndsBeforeItIsSaved) {
    Click(RecordX, ButtonsY);
    Record(30);
    const TOnce cancel([&] { return VisibleDialog(MainWindow.Handle) != nullptr; },
                       [&] { PostMessageW(VisibleDialog(MainWindow.Handle), WM_COMMAND, IDCANCEL, 0); });
    Host.Plug().HandleHostMessage(hmCommand, hcSaveAs, 1);
    const int saved = ImpulseFrames();
    Record(10);
    EXPECT_EQ(ImpulseFrames(), saved);
    TWAVSample sample;
    LoadWAVFromMemory(sample, Embedded());
    EXPECT_NE(sample.Comment.find(L"Recorded on"), String::npos);
}

TEST_F(TInterruptions, AnEqualiserToolLeavesTheProjectsCurveAlone) {
    const TPlugState project = WithEQ(StateOf(Host), {0.2f, 0.9f, 0.4f});
    Click(Equalizer, Tabs);
    Pump(100);
    std::optional<TOnce> load;
    bool wasOpen = false;
    During(VK_F3, 0, [&] {
        load.emplace([&] { return !IsWindowEnabled(MainWindow.Handle); },
                     [&] {
                         wasOpen = true;
                         SetState(Host, project);
                     });
        TypeKey('L');  // "Scale levels..."
    });
    EXPECT_TRUE(PumpUntil([&] { return wasOpen && IsWindowEnabled(MainWindow.Handle); })) << wasOpen;
    EXPECT_EQ(StateOf(Host).Curves[3], project.Curves[3]);
    TypeKey('Z', VK_CONTROL);  // nor does its history survive
    Pump(100);
    EXPECT_EQ(StateOf(Host).Curves[3], project.Curves[3]);
}

TEST_F(TInterruptions, APresetCanBeUndoneWhereItReplacedARecording) {
    const std::vector<uint8_t> preset = Host.SaveState();
    Click(RecordX, ButtonsY);
    Record(30);
    Click(RecordX, ButtonsY);
    Pump(200);
    const int recorded = ImpulseFrames();
    for (int i = 0; i < 30; i++) Host.LoadState(preset);  // more than the history has steps
    EXPECT_EQ(ImpulseFrames(), 30000);
    TypeKey('Z', VK_CONTROL);
    Pump(200);
    EXPECT_EQ(ImpulseFrames(), recorded);
    EXPECT_FALSE(StateOf(Host).ByReference);
    EXPECT_EQ(Host.LastError, "");
}

// A preset brings its own levels; the old sound needs those that it had.
TEST_F(TInterruptions, ASoundComesBackWithItsSettings) {
    TPlugState preset = WithEQ(StateOf(Host), {1, 0});
    preset.Params = {200, 900, 100, -100};
    preset.Knobs[size_t(TKnob::SelfConv) - NumParams] = 400;
    preset.Flags.Normalize = false;
    Click(RecordX, ButtonsY);
    Record(30);
    Click(RecordX, ButtonsY);
    Pump(200);
    DragMouse(At(WetX, 30), At(WetX, 50), 5);  // the user's own level
    const TPlugState own = StateOf(Host);
    const auto expectSettings = [&](const TPlugState& state, int inputWidth) {
        const TPlugState now = StateOf(Host);
        std::array<int32_t, NumParams> params = state.Params;
        params[2] = inputWidth;
        EXPECT_EQ(now.Params, params);
        EXPECT_EQ(now.Knobs, state.Knobs);
        EXPECT_EQ(now.Flags.Normalize, state.Flags.Normalize);
        EXPECT_EQ(now.Curves[3], state.Curves[3]);
    };
    SetState(Host, preset);
    Host.SetParam(2, 321);  // what the host automates is no setting of the preset's
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    expectSettings(own, 321);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, 1);
    expectSettings(preset, 321);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    Host.Plug().HandleHostMessage(hmCommand, hcFadeIn, 1);
    DragMouse(At(WetX, 30), At(WetX, 10), 5);
    const TPlugState turned = StateOf(Host);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    expectSettings(turned, 321);  // a fade has none
}

// On a send nobody wants to hear the dry sound.
TEST_F(TInterruptions, ADryLevelThatIsTurnedOffStaysOffAfterARoom) {
    RecordRoom();
    DragMouse(At(DryX, 30), At(DryX, 330), 10);
    const int off = Param(0);
    EXPECT_LT(off, 500);
    Host.LoadImpulse(ExpandFileName(L"short_ir.wav"));
    EXPECT_EQ(Param(0), off);
}

// What the host has automated before a room or a preset came says nothing about the levels that came with it.
TEST_F(TInterruptions, AutomationLeavesNoSoundAtTheLevelsOfAnother) {
    const TPlugState before = StateOf(Host);
    const TPlugState room = RecordRoom([this] { Host.SetParam(1, 800); });
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    EXPECT_EQ(Param(1), before.Params[1]);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, 1);
    EXPECT_EQ(Param(1), room.Params[1]);
    SetState(Host, before);
    Host.SetParam(1, 800);
    SetState(Host, before);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    EXPECT_EQ(Param(1), room.Params[1]);
}

// At the levels of a recorded room, a chord would be 50 dB too loud.
TEST_F(TInterruptions, AChordPastedOverARecordedRoomIsPlayedAsEveryOtherSound) {
    TFrames chord(2 * 60000);
    for (size_t i = 0; i < chord.size(); i++)
        chord[i] = float(0.3 * (std::sin(0.03 * double(i / 2)) + std::sin(0.04 * double(i / 2))));
    SaveFrames(chord, L"chord_ir.wav");
    Host.LoadImpulse(ExpandFileName(L"chord_ir.wav"));
    Pump(100);
    TypeKey('A', VK_CONTROL);
    TypeKey('C', VK_CONTROL);
    const TPlugState before = StateOf(Host);

    const TPlugState recorded = RecordRoom();

    const auto expectSettings = [&](const TPlugState& state) {
        Pump(200);
        const TPlugState now = StateOf(Host);
        EXPECT_EQ(now.Flags.Normalize, state.Flags.Normalize);
        EXPECT_EQ(now.Params, state.Params);
        EXPECT_EQ(now.Knobs, state.Knobs);
    };
    TypeKey('A', VK_CONTROL);
    TypeKey('V', VK_MENU);
    expectSettings(before);
    TypeKey('Z', VK_CONTROL);
    expectSettings(recorded);
    TypeKey(VK_DELETE);
    TypeKey('V', VK_CONTROL);
    expectSettings(before);
}

// Other programs may delete or overwrite what was in a file.
TEST_F(TInterruptions, ASoundWhoseFileHasGoneIsKept) {
    const TPlugState preset = StateOf(Host);
    const String name = ExpandFileName(L"short_lived_ir.wav");
    for (const bool isDeleted : {true, false}) {
        SaveFrames(Noise(4000, 3), name);
        ASSERT_TRUE(Host.LoadImpulse(ExtractFilePath(name) + L"x\\..\\short_lived_ir.wav"));
        EXPECT_TRUE(StateOf(Host).ByReference);
        if (isDeleted)
            DeleteFileW(name.c_str());
        else
            SaveFrames(Noise(5000, 4), name);
        EXPECT_FALSE(StateOf(Host).ByReference);
        SetState(Host, preset);
        EXPECT_EQ(ImpulseFrames(), 30000);
        Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
        EXPECT_EQ(ImpulseFrames(), 4000) << isDeleted;
    }
}

TEST_F(TInterruptions, AnEmptyImpulseComesBackEmpty) {
    TPlugState state = StateOf(Host);
    During(VK_F3, 0, [] {  // File, New
        TypeKey('F');
        TypeKey('N');
    });
    ASSERT_TRUE(PumpUntil([&] { return ImpulseFrames() == 0; }));
    const String fileName = ExpandFileName(L"empty_ir.wav");
    DeleteFileW(fileName.c_str());
    During('S', VK_CONTROL, [&] {
        PumpAfterInput = false;
        TypeKey(VK_END, VK_SHIFT);  // the name that it offers
        TypeText(fileName);
        TypeKey(VK_RETURN);
        PumpAfterInput = true;
    });
    ASSERT_TRUE(FileExists(fileName));
    const std::vector<uint8_t> project = Host.SaveState();
    Host.LoadImpulse(ExpandFileName(L"short_ir.wav"));
    Host.LoadState(project);
    EXPECT_EQ(ImpulseFrames(), 0);
    TPlugHost other(BinFolder() + L"Halvorin_x64.dll", BinFolder());
    other.LoadState(project);
    EXPECT_EQ(other.LastError, "");
    EXPECT_EQ(PlayedImpulse(other, 20000), TFrames(40000));
}

TEST_F(TInterruptions, AHiddenEditorGetsNoKeys) {
    Click(300, 230);
    Window.ShowPlug(false);
    Pump(100);
    EXPECT_EQ(GetFocus(), MainWindow.Handle);
    EXPECT_EQ(GetActiveWindow(), MainWindow.Handle);
    TypeKey(VK_DELETE);
    Window.ShowPlug(true);
    Pump(100);
    EXPECT_EQ(ImpulseFrames(), 30000);
    TypeKey(VK_DELETE);  // it has the keyboard again
    Pump(100);
    EXPECT_EQ(ImpulseFrames(), 0);
}

TEST_F(TInterruptions, HidingClosesWhateverIsOpen) {
    // The name of a region, the dialog for files, a menu of a dialog
    for (const auto& [key, modifier] : {std::pair{int('M'), VK_MENU}, {int('S'), VK_CONTROL}, {VK_F2, 0}}) {
        During(key, modifier, [&] { Window.ShowPlug(false); });
        Window.ShowPlug(true);
        Pump(100);
    }
    EXPECT_EQ(Embedded(), Long);
}

// Nobody has disabled that frame: the user would edit below the dialog.
TEST_F(TInterruptions, ANewFrameClosesWhateverIsOpen) {
    const TMainWindow frame;
    for (const auto& [key, modifier] : {std::pair{int('L'), VK_CONTROL}, {VK_F2, 0}, {int('A'), VK_MENU}}) {
        During(key, modifier, [&] { Host.Plug().HandleHostMessage(hmShowEditor, 0, intptr_t(frame.Handle)); });
        EXPECT_EQ(GetAncestor(HWND(Host.Plug().EditorHandle), GA_PARENT), frame.Handle);
        Window.ShowPlug(true);
        Click(300, 140);
        Pump(100);
    }
    EXPECT_EQ(ImpulseFrames(), 30000);
    EXPECT_EQ(Host.LastError, "");
}

TEST_F(TInterruptions, TheCurveTakesTheKeysThatEdit) {
    Click(Equalizer, Tabs);
    Pump(100);
    const std::vector<uint8_t> flat = StateOf(Host).Curves[3];
    DragMouse(At(300, 315), At(500, 315), 20);
    Pump(200);
    const std::vector<uint8_t> bent = StateOf(Host).Curves[3];
    ASSERT_NE(bent, flat);
    TypeKey('Z', VK_CONTROL);
    Pump(100);
    EXPECT_EQ(StateOf(Host).Curves[3], flat);
    TypeKey('Z', VK_CONTROL);
    Pump(100);
    EXPECT_EQ(StateOf(Host).Curves[3], bent);
    MoveMouse(At(0, 0).X, At(0, 0).Y);
    TypeKey(VK_DELETE);
    TypeKey('X', VK_CONTROL);
    TypeKey('V', VK_CONTROL);
    for (const int key : {int('Z'), VK_DELETE, int('X'), int('V')}) EXPECT_FALSE(HostGot(key)) << key;
}

TEST_F(TInterruptions, AScrubKeyThatIsLetGoElsewhereIsOver) {
    const auto isHeard = [&] {
        Record(30, 0);
        TFrames block(2048);
        Host.Render(block.data(), block.data(), 1024);
        return std::ranges::any_of(block, [](float x) { return x != 0; });
    };
    Host.Plug().HandleHostMessage(hmReset, 0, 0);
    PressKey(VK_MULTIPLY);
    Window.ShowPlug(false);
    ReleaseKey(VK_MULTIPLY);
    Window.ShowPlug(true);
    EXPECT_FALSE(isHeard());

    Host.Plug().HandleHostMessage(hmCommand, hcFastForward, 2);
    Click(Equalizer, Tabs);
    EXPECT_EQ(Host.Plug().HandleHostMessage(hmCommand, hcFastForward, 0), 1);
    EXPECT_FALSE(isHeard());
}

// Held down a moment too long, it would delete everything and then push it out of the history.
TEST_F(TInterruptions, AKeyIsOneCommandHoweverLongItIsHeld) {
    const auto hold = [](int key, int modifier, int presses) {
        if (modifier) PressKey(modifier);
        for (int i = 0; i < presses; i++) PressKey(key);
        ReleaseKey(key);
        if (modifier) ReleaseKey(modifier);
        Pump(200);
    };
    for (const auto& [key, modifier] :
         {std::pair{VK_DELETE, 0}, {VK_INSERT, 0}, {int('X'), VK_CONTROL}, {int('F'), VK_MENU}, {VK_LEFT, VK_MENU}}) {
        SCOPED_TRACE(key);
        std::vector<uint8_t> once;
        for (const int presses : {1, 24}) {
            Host.LoadImpulse(ExpandFileName(L"long_ir.wav"));
            Pump(100);
            DragMouse(At(200, 230), At(400, 230));
            hold(key, modifier, presses);
            (presses == 1 ? once : Long) = Embedded();
        }
        EXPECT_EQ(Long, once);
    }

    const TPoint size = Window.PlugSize();
    During(VK_F2, 0, [] { TypeKey(VK_RETURN); });
    HoldOn(VK_RETURN);
    EXPECT_EQ(Window.PlugSize(), size);

    During('M', 0, [&] {  // asks for the marker's name
        HoldOn('M');
        TypeKey(VK_RETURN);
    });
    TWAVSample marked;
    LoadWAVFromMemory(marked, Embedded());
    ASSERT_EQ(marked.RegionCount(), 1);
    EXPECT_EQ(marked.GetRegion(0)->Name, "");

    hold('R', 0, 4);
    Record(50);
    Click(RecordX, ButtonsY);
    Pump(200);
    EXPECT_GT(ImpulseFrames(), 40000);
}

TEST_F(TInterruptions, NoKeyEditsWhatTheMouseHolds) {
    for (const bool isKnob : {true, false}) {
        const TPoint p = isKnob ? At(WetX, 30) : At(300, 230);
        MoveMouse(p.X, p.Y);
        PressMouse();
        MoveMouse(p.X + 20, p.Y + 5);
        for (const auto& [key, modifier] :
             {std::pair{VK_DELETE, 0}, {VK_INSERT, 0}, {int('X'), VK_CONTROL}, {int('F'), VK_MENU}}) {
            TypeKey(key, modifier);
            EXPECT_FALSE(HostGot(key)) << key;
        }
        ReleaseMouse();
        EXPECT_EQ(Embedded(), Long);
    }
    Click(Equalizer, Tabs);  // nor does the host paste something of its own
    MoveMouse(At(WetX, 30).X, At(WetX, 30).Y);
    PressMouse();
    TypeKey('V', VK_CONTROL);
    ReleaseMouse();
    EXPECT_FALSE(HostGot('V'));
}

// One region after the other is named: what comes next belongs to another sample, or nobody sees it.
TEST_F(TInterruptions, NamingAllRegionsEndsWithTheirSample) {
    TWAVSample sample(2, sfFloat32, 30000, true);
    for (int i = 0; i < 5; i++) sample.AddRegion("Part", i * 5000, i * 5000 + 4999);
    SaveWAVFile(sample, L"regions_ir.wav");
    const String file = ExpandFileName(L"regions_ir.wav");
    for (const int modifier : {VK_CONTROL, VK_MENU})
        for (const bool loads : {true, false}) {
            Host.LoadImpulse(file);
            Pump(100);
            During(VK_F2, modifier, [&] {
                if (loads)
                    Host.LoadImpulse(file);
                else
                    Window.ShowPlug(false);
            });
            Window.ShowPlug(true);
            TypeKey(VK_ESCAPE);
        }
}

TEST_F(TInterruptions, NoRegionVanishesWhileAllAreNamed) {
    TWAVSample sample(2, sfFloat32, 30000, true);
    for (int i = 0; i < 5; i++) sample.AddRegion("Part", i * 5000, i * 5000 + 4999);
    SaveWAVFile(sample, L"regions_ir.wav");
    Host.LoadImpulse(ExpandFileName(L"regions_ir.wav"));
    Pump(100);
    int named = 0;
    HWND menu = nullptr;
    std::list<TOnce> choices;
    const std::function<void()> choose = [&] {
        menu = VisibleDialog(MainWindow.Handle);
        for (const int command : {hcTrim, hcUndo}) Host.Plug().HandleHostMessage(hmCommand, command, 1);
        if (++named < 5)
            choices.emplace_back(
                [&] {
                    const HWND next = VisibleDialog(MainWindow.Handle);
                    return next && next != menu;
                },
                choose);
        TypeKey('K');  // "Kick"
    };
    choices.emplace_back([&] { return VisibleDialog(MainWindow.Handle) != nullptr; }, choose);
    PumpAfterInput = false;  // Alt is up before the first menu opens
    TypeKey(VK_F2, VK_MENU);
    PumpAfterInput = true;
    EXPECT_TRUE(PumpUntil([&] { return named == 5 && !VisibleDialog(MainWindow.Handle); })) << named;
    TWAVSample result;
    LoadWAVFromMemory(result, Embedded());
    EXPECT_EQ(result.RegionCount(), 5);
    EXPECT_EQ(result.Length, 30000);
    for (int i = 0; i < result.RegionCount(); i++) EXPECT_EQ(result.GetRegion(i)->Name, "Kick") << i;
}

TEST_F(TInterruptions, AFailedSaveLeavesTheNextSampleAlone) {
    TWAVSample titled(2, sfFloat32, 30000, true);
    titled.Title = L"Old hall";
    SaveWAVFile(titled, L"titled_ir.wav");
    SaveWAVFile(titled, L"locked_ir.wav");
    TPlugState project = StateOf(Host);
    project.ByReference = false;
    project.Impulse = Long;
    Host.LoadImpulse(ExpandFileName(L"titled_ir.wav"));
    Pump(100);
    const TFileStream locked(L"locked_ir.wav", fmOpenRead);
    HWND dialog = nullptr, question = nullptr, failure = nullptr;
    std::optional<TOnce> replace, load;
    During('S', VK_CONTROL, [&] {
        dialog = VisibleDialog(MainWindow.Handle);
        SetChildText(dialog, L"Edit", L"titled_ir", L"locked_ir.wav");
        replace.emplace([&] { return VisibleDialog(MainWindow.Handle) != dialog; },
                        [&] {
                            question = VisibleDialog(MainWindow.Handle);
                            load.emplace(
                                [&] {
                                    failure = VisibleDialog(MainWindow.Handle);
                                    return failure && failure != question && failure != dialog;
                                },
                                [&] { SetState(Host, project); });
                            PostMessageW(question, WM_COMMAND, IDYES, 0);
                        });
        PostMessageW(dialog, WM_COMMAND, IDOK, 0);
    });
    EXPECT_TRUE(failure && failure != question);
    TWAVSample sample;
    LoadWAVFromMemory(sample, Embedded());
    EXPECT_EQ(sample.Title, L"");
}

TEST_F(TInterruptions, ADialogStaysOpenWhateverHappensToOtherInstances) {
    TPlugHost other(BinFolder() + L"Halvorin_x64.dll", BinFolder(), MainWindow.Handle);
    const std::vector<uint8_t> project = other.SaveState();
    bool stays = false;
    During('L', VK_CONTROL, [&] {
        const HWND dialog = VisibleDialog(MainWindow.Handle);
        other.LoadImpulse(ExpandFileName(L"short_ir.wav"));
        TPlugHost(BinFolder() + L"Halvorin_x64.dll", BinFolder(), MainWindow.Handle).LoadState(project);
        HandleMessages();
        stays = dialog && IsWindowVisible(dialog) && !IsWindowEnabled(MainWindow.Handle);
        TypeKey(VK_ESCAPE);
    });
    EXPECT_TRUE(stays);
    EXPECT_EQ(Embedded(), Long);
}

}  // namespace
