// A host that handles messages, saves and opens whatever it likes below each of our calls, while an edit is at work.
// Every edit happens as if the host had waited for it, and what the host opens is there when the edit has ended.
#include <cmath>
#include <thread>

#include "core/AllTools.h"
#include "formats/SmpLoader.h"
#include "host/PlugSounds.h"
#include "host/WindowFixture.h"

namespace {

// A click at this point flips Flags.Normalize, so a click that gets lost and one that acts twice
// both leave the flag as it was.
constexpr int NormalizeX = 560, NormalizeY = 12;

// The impulse of a project as it is heard: with the curves over it.
TFrames SoundOf(const TPlugState& state) {
    TWAVSample sample;
    if (state.ByReference)
        LoadSampleFile(sample, state.FileName);
    else
        LoadWAVFromMemory(sample, state.Impulse);
    // No sound gives no frames, which is like another empty sound but like no other.
    if (sample.IsEmpty()) return {};
    TEditVol curves;
    curves.CreateMaps(1);
    // The state holds one stream for each of the three curves, in the order of the maps. They have
    // to be read before the curves are applied.
    for (int i = 0; i < 3; i++) {
        TMemoryStream stream(state.Curves[size_t(i)]);
        curves.Map(i).StreamData(stream, false);
    }
    curves.ApplyToSample(sample, 0, sample.Length);
    // Whatever format the state holds, the comparison gets two floats for each frame, and the
    // length of the range below relies on that.
    sample.ConvertFormat(2, sfFloat32);
    return {sample.FloatPtr(), sample.FloatPtr() + 2 * sample.Length};
}

bool IsLike(const TFrames& a, const TFrames& b) {
    // Sounds of different lengths are never alike. The tolerance leaves room for the edit to 16
    // bits, where a step is 1/32768, about 0.00003.
    return std::ranges::equal(a, b, [](float x, float y) { return std::fabs(x - y) < 1e-4f; });
}

// Runs an edit twice from the same state: with Act empty for the result that is wanted, then with
// Act set to what the host does below each call. After() does one such run and returns the state
// that the host would save. Tests that need one disturbance at a certain place use BelowNextCall()
// instead.
struct TMeanwhile : TPlainHost {
    struct TEdit {
        const char* Name;
        std::function<void()> Run;
    };
    const TFrames Input = Noise(12000, 5);
    const String LongFile = ExpandFileName(L"long_ir.wav"), ShortFile = ExpandFileName(L"short_ir.wav"),
                 OtherFile = ExpandFileName(L"other_ir.wav");
    std::vector<TEdit> Edits;
    TPlugState Start, Preset;

    TMeanwhile() {
        SaveFrames(Noise(70000, 1), LongFile);  // some reports come every 65536 frames
        SaveFrames(Noise(3000, 2), ShortFile);
        SaveFrames(Noise(4000, 3), OtherFile);
        const auto accept = [this](int key, int modifier) {
            return [=, this] {
                const auto isOpen = [this] { return VisibleDialog(MainWindow.Handle) != nullptr; };
                std::optional<TOnce> user;
                // The next Return is prepared before this one is typed. If the dialog is still
                // open afterwards it gets another, and if it has closed, the condition no longer
                // holds.
                const std::function<void()> press = [&] {  // again where the key was dropped below a call
                    user.emplace(isOpen, press);
                    TypeKey(VK_RETURN);
                };
                user.emplace(isOpen, press);
                TypeKey(key, modifier);
                // The callbacks refer to locals of this call, so it may not return before the
                // dialog is gone.
                EXPECT_TRUE(PumpUntil([&] { return !isOpen(); }));
            };
        };
        Edits = {{"reverse", [] { TypeKey(VK_LEFT, VK_MENU); }},
                 {"normalize", Command(hcNormalize, 2)},
                 {"trim", Command(hcTrim, 2)},
                 {"slice", Command(hcSlice, 2)},
                 {"undo",
                  [this] {
                      // The fade only gives undo something to take back. It runs with the host's
                      // acts put aside, so that they disturb the undo alone, whose wanted sound is
                      // that of Start.
                      const auto acts = std::exchange(Host.OnCall, {});
                      Host.Plug().HandleHostMessage(hmCommand, hcFadeIn, 2);
                      Host.OnCall = acts;
                      Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
                  }},
                 {"16 bits", [this] { Click(80, 158); }},
                 {"stretch", accept('T', VK_MENU)},
                 {"equalize", accept('Q', VK_CONTROL)},
                 {"record", [this] {
                      Host.Plug().HandleHostMessage(hmCommand, hcRecord, 2);
                      // Rendering writes over its input, so it gets a copy. A block of 1000 frames
                      // is 2000 floats, which makes 12 blocks of the 12000 frames.
                      TFrames sound = Input;
                      for (size_t i = 0; i < sound.size(); i += 2000) Host.Render(&sound[i], &sound[i], 1000);
                      Pump(50);
                      Host.Plug().HandleHostMessage(hmCommand, hcRecord, 2);
                  }}};

        Host.LoadImpulse(ShortFile);
        // Each state is taken while its own file is loaded: Preset has the short one and Start the
        // long one. Their parameters and lengths differ too, so a mixture of both shows.
        Preset = StateOf(Host);
        Preset.Params = {100, 200, 300, 400};
        Host.LoadImpulse(LongFile);
        Start = StateOf(Host);
        Start.Curves[1] = Falling();
        MoveMouse(At(300, 230).X, At(300, 230).Y);  // where every move is told, too
    }
    std::function<void()> Command(int id, int value) {
        // Nothing is sent until the returned function is called, which is why a direct use ends in
        // a second pair of brackets. The value depends on the command: hcUndoSteps takes steps
        // with a sign, -1 for back and 1 for forward, and hcStop takes 2 for down and 0 for up.
        return [=, this] { Host.Plug().HandleHostMessage(hmCommand, id, value); };
    }
    // Over the sample, so that an edit mixes it in first.
    static std::vector<uint8_t> Falling() {
        TEditVol curves;
        curves.CreateMaps(1);
        curves.Map(1).Points.back().Value = 0.1f;
        curves.Map(1).Prepare();
        TMemoryStream stream;
        curves.Map(1).StreamData(stream, true);
        return {stream.Contents().begin(), stream.Contents().end()};
    }
    // An edit from the same state as all others.
    TPlugState After(const TEdit& edit) {
        // The start is opened and settled before OnCall is set, so that the acts meet the edit and
        // not the opening.
        SetState(Host, Start);
        Pump(50);
        if (Act)
            Host.OnCall = [this](int id) {
                // Not while a dialog waits for the user.
                if (id == pmIdle || IsActing) return false;
                IsActing = true;
                Act(id);
                return IsActing = false;
            };
        edit.Run();
        // What the edit has put off gets its turn in the pump that follows, undisturbed, and the
        // state is read only after that.
        Host.OnCall = {};
        Pump(100);
        return StateOf(Host);
    }
    // Acts once, at the first call of any kind, idle ones included. It stays set until a call
    // comes, so the edit has to follow directly.
    void BelowNextCall(std::function<void()> act) {
        Host.OnCall = [this, act](int) {
            Host.OnCall = {};
            act();
            return false;
        };
    }
    // Gets the id of the call that it runs below. While it is empty, After() runs the edit
    // undisturbed.
    std::function<void(int call)> Act;
    bool IsActing = false;
};

TEST_F(TMeanwhile, AnEditIsWholeWhateverIsPressedAndSavedBelowIt) {
    const TFrames start = SoundOf(Start), faded = SoundOf(After({"fade", Command(hcFadeIn, 2)}));
    for (const TEdit& edit : Edits) {
        SCOPED_TRACE(edit.Name);
        Act = {};
        const TFrames wanted = SoundOf(After(edit));
        int calls = 0;
        Act = [&](int) {
            calls++;
            const TFrames saved = SoundOf(StateOf(Host));
            // A save may hold the sound before the edit or after it, but nothing between. The
            // faded one is allowed for undo, which starts from it.
            EXPECT_TRUE(IsLike(saved, start) || IsLike(saved, wanted) || IsLike(saved, faded));
            // None of these keys and commands may have an effect, now or later: the result is
            // compared with that of the undisturbed run.
            TypeKey('Z', VK_CONTROL);
            TypeKey(VK_DELETE);
            for (const int command : {hcTrim, hcUndo, hcRecord, hcMenu}) Command(command, 2)();
        };
        EXPECT_TRUE(IsLike(SoundOf(After(edit)), wanted));
        // With no call from within the edit, the checks above would have tested nothing.
        EXPECT_GT(calls, 1);
    }
    EXPECT_EQ(Host.LastError, "");
}

TEST_F(TMeanwhile, WhatAnotherProgramAsksForWaitsForTheEdit) {
    const TEdit normalize = {"normalize", Command(hcNormalize, 2)};
    const TFrames wanted = SoundOf(After(normalize));
    const auto isRecording = [this] { return Host.LastHint.find("Waiting for impulse") != std::string::npos; };
    int calls = 0;
    Act = [&](int) {
        if (calls++) return;
        // SendMessageW returns when the window has handled the message, so a recording that began
        // at once would show in the next line. It may begin only after the edit, as the last check
        // expects.
        SendMessageW(HWND(Host.Plug().EditorHandle), WM_USER + 334, 1, 0);
        EXPECT_FALSE(isRecording());
    };
    EXPECT_TRUE(IsLike(SoundOf(After(normalize)), wanted));
    EXPECT_TRUE(isRecording());
}

TEST_F(TMeanwhile, WhatTheHostOpensBelowAnEditIsThereWhenItHasEnded) {
    // The same length and seed as for OtherFile, so these are its frames.
    const TFrames preset = SoundOf(Preset), file = Noise(4000, 3);
    for (const bool withFile : {false, true})
        for (const TEdit& edit : Edits) {
            SCOPED_TRACE(edit.Name);
            const auto expect = [&](const TPlugState& state, const TFrames& sound) {
                EXPECT_EQ(state.Params, Preset.Params);
                EXPECT_TRUE(IsLike(SoundOf(state), sound));
            };
            int calls = 0;
            Act = [&](int) {
                if (++calls > 8) return;  // opening makes calls, too
                // Preset is shared by all rounds, so this goes on counting: 101, 102 and so on. If
                // an earlier preset won over the last one, its number would give it away.
                Preset.Params[0]++;       // each time another one
                // Back to 200, so that the 321 below is a real change after the preset and not a
                // value that it brought along.
                Preset.Params[1] = 200;
                SetState(Host, Preset);
                Host.SetParam(1, Preset.Params[1] = 321);
                EXPECT_EQ(Param(1), 321);
                expect(StateOf(Host), preset);
                if (!withFile) return;
                EXPECT_TRUE(Host.LoadImpulse(OtherFile));
                expect(StateOf(Host), file);
            };
            expect(After(edit), withFile ? file : preset);
        }
}

TEST_F(TMeanwhile, APresetThatWaitsWithoutItsFileIsSavedWithTheSoundThatStays) {
    Command(hcFadeIn, 2)();
    const TFrames faded = SoundOf(StateOf(Host));
    // There is no such file, so the preset can bring its settings but no sound.
    Preset.FileName = ExpandFileName(L"nowhere_ir.wav");
    TPlugState saved;
    BelowNextCall([&] {
        SetState(Host, Preset);
        // Taken while the preset still waits: it has to show the new settings already, with the
        // sound from before the normalizing.
        saved = StateOf(Host);
    });
    Command(hcNormalize, 2)();
    EXPECT_EQ(saved.Params, Preset.Params);
    EXPECT_TRUE(IsLike(SoundOf(saved), faded));
}

TEST_F(TMeanwhile, WhatIsOpenedWhileAPresetIsReadComesAfterIt) {
    // Start is still being read when Preset is opened, so Preset is the later one and has to win
    // as a whole.
    BelowNextCall([&] { SetState(Host, Preset); });
    SetState(Host, Start);
    EXPECT_EQ(StateOf(Host).Params, Preset.Params);
    EXPECT_EQ(StateOf(Host).FileName, ShortFile);

    // A file replaces only the sound. The parameters of Start, which was being read, have to stay.
    BelowNextCall([&] { Host.LoadImpulse(OtherFile); });
    SetState(Host, Start);
    EXPECT_EQ(StateOf(Host).Params, Start.Params);
    EXPECT_EQ(StateOf(Host).FileName, OtherFile);
}

// The levels of a recording with its click are not those of a file.
TEST_F(TMeanwhile, AFileThatWaitsIsSavedWithTheSettingsThatItWillHave) {
    TFrames click(2 * 12000);
    click[0] = click[1] = 0.9f;
    // One loud frame, then silence up to frame 2000, as there are two floats to a frame, then
    // noise at a tenth of its level.
    for (size_t i = 4000; i < click.size(); i++) click[i] = 0.1f * Input[i];
    Command(hcRecord, 2)();
    for (size_t i = 0; i < click.size(); i += 2000) Host.Render(&click[i], &click[i], 1000);
    Pump(50);
    Command(hcRecord, 2)();
    // If the recording had the flag set already, the checks below couldn't tell its settings from
    // those of the file.
    ASSERT_FALSE(StateOf(Host).Flags.Normalize);
    TPlugState saved;
    BelowNextCall([&] {
        Host.LoadImpulse(OtherFile);
        saved = StateOf(Host);
    });
    Command(hcNormalize, 2)();
    const TPlugState state = StateOf(Host);
    EXPECT_TRUE(state.Flags.Normalize && saved.Flags.Normalize);
    EXPECT_EQ(saved.Params, state.Params);
    EXPECT_EQ(saved.Knobs, state.Knobs);
}

// It handles no messages, and makes no other call before.
TEST_F(TMeanwhile, AnOfflineHostRendersWhatItHasOpenedBelowAnEdit) {
    const auto play = [this] {
        TFrames sound = Input;
        Host.Render(sound.data(), sound.data(), 12000);
        return sound;
    };
    SetState(Host, Preset);
    play();  // until nothing of the old sound is left
    play();
    const TFrames wanted = play();
    SetState(Host, Start);
    BelowNextCall([this] { SetState(Host, Preset); });
    Command(hcNormalize, 2)();
    // There is no pump in between, so rendering alone has to bring in what was opened.
    for (int i = 0; i < 10; i++) play();
    EXPECT_TRUE(IsLike(play(), wanted));
}

// Its moves would get into the edit, and its step of the history between those that undo exchanges.
TEST_F(TMeanwhile, ADragGoesOnWhenAnEditHasEnded) {
    TWAVSample marked(2, sfFloat32, 70000, false);
    std::ranges::copy(Noise(70000, 1), marked.FloatPtr());
    marked.AddRegion("Marker", 30000, 30000);
    SaveWAVFile(marked, L"marked_ir.wav");
    Host.LoadImpulse(ExpandFileName(L"marked_ir.wav"));
    const auto marker = [this] {
        TWAVSample sample;
        LoadWAVFromMemory(sample, StateOf(Host).Impulse);
        // No region, or more than one, gives -1, which fails each check of the position.
        return sample.RegionCount() == 1 ? sample.GetRegion(0)->SampleStart : -1;
    };
    for (const int command : {hcNormalize, hcFadeIn}) Command(command, 2)();
    const TFrames faded = SoundOf(StateOf(Host));
    // Now the fade is the step that can be redone, and the sound is only normalized. The redo
    // below is the edit that the drag runs into.
    Command(hcUndoSteps, -1)();
    const TFrames loud = SoundOf(StateOf(Host));

    const TPoint place = At(306, 173);
    MoveMouse(place.X, place.Y);
    PressMouse();
    int x = place.X;
    Host.OnCall = [&](int) {
        // Up to four moves of 10 pixels, one for each call, all while the button is down.
        if (x < place.X + 40) MoveMouse(x += 10, place.Y);
        return false;
    };
    Command(hcUndoSteps, 1)();
    Host.OnCall = {};
    Pump(50);
    EXPECT_GT(marker(), 31000);
    EXPECT_TRUE(IsLike(SoundOf(StateOf(Host)), faded));
    ReleaseMouse();
    // The drag has to be a step of its own after the fade: the first undo moves only the marker
    // back, and the second takes the fade away.
    Command(hcUndoSteps, -1)();
    EXPECT_EQ(marker(), 30000);
    EXPECT_TRUE(IsLike(SoundOf(StateOf(Host)), faded));
    Command(hcUndoSteps, -1)();
    EXPECT_TRUE(IsLike(SoundOf(StateOf(Host)), loud));
}

// What is let go meanwhile is up, whatever else is still held.
TEST_F(TMeanwhile, NothingStaysPressedThatIsLetGoBelowAnEdit) {
    const TPoint knob = At(161, 30);
    MoveMouse(knob.X, knob.Y);
    PressMouse();
    PressMouse(TButton::Right);
    // Taken before hcStop goes down, so that no changes at the end mean that its button looks as
    // it did unpressed.
    Picture();
    Command(hcStop, 2)();
    BelowNextCall([this] {
        ReleaseMouse();
        Command(hcStop, 0)();
    });
    Command(hcNormalize, 2)();
    ReleaseMouse(TButton::Right);
    const int wet = Param(1);
    MoveMouse(knob.X, knob.Y - 30);
    // The right button was held through the edit and the left one let go below it. A knob that
    // still thought itself held would follow this move.
    EXPECT_EQ(Param(1), wet);
    Pump(500);  // the button's light fades
    EXPECT_EQ(Changes({40, 112, 60, 132}), 0);
}

// A pen or a quick hand: the press is handled below the hover text that the move in front of it brings.
TEST_F(TMeanwhile, APressThatFollowsTheMouseAtOnceIsNotLost) {
    for (const bool takesAll : {true, false}) {  // of the messages that wait, or only one
        SCOPED_TRACE(takesAll);
        int calls = 0;
        Host.OnCall = [&](int) {
            // Past this the host takes no more messages, so a circle comes to an end and the count
            // below reports it, instead of the test hanging.
            if (++calls > 1000) return false;
            if (takesAll) TPlugHost::PumpMessages();
            if (MSG m; PeekMessageW(&m, nullptr, WM_MOUSEFIRST, WM_MOUSELAST, PM_REMOVE)) DispatchMessageW(&m);
            return false;
        };
        const auto atOnce = [&](TPoint from, TPoint to) {
            MoveMouse(At(300, 140).X, At(300, 140).Y);
            // Move, press and release stay in the queue together, so the press is already waiting
            // when the move is handled.
            PumpAfterInput = false;
            DragMouse(from, to, from == to ? 0 : 3);
            PumpAfterInput = true;
            Pump(100);
            EXPECT_EQ(GetCapture(), nullptr);
        };
        const TPlugState before = StateOf(Host);
        atOnce(At(NormalizeX, NormalizeY), At(NormalizeX, NormalizeY));
        EXPECT_NE(StateOf(Host).Flags.Normalize, before.Flags.Normalize);
        atOnce(At(161, 30), At(161, takesAll ? -15 : 60));  // the first ends on the host's frame
        EXPECT_NE(Param(1), before.Params[1]);
        EXPECT_LT(calls, 200) << "it circles";
        Host.OnCall = {};
    }
}

TEST_F(TMeanwhile, TheMouseWaitsThroughAnEditAndThenActsOnce) {
    const auto belowEdit = [&](const std::function<void()>& act) {
        bool isFirst = true;
        Host.OnCall = [&](int) {
            // The flag is cleared before act runs, so calls that act causes don't start it again.
            // The host goes on taking messages at each later call.
            if (std::exchange(isFirst, false)) act();
            TPlugHost::PumpMessages();
            return false;
        };
        Command(hcFadeIn, 2)();
        Host.OnCall = {};
        Pump(100);
        EXPECT_EQ(GetCapture(), nullptr);
    };
    const auto isNormalized = [&] { return StateOf(Host).Flags.Normalize; };
    belowEdit([&] {
        Click(NormalizeX, NormalizeY);
        // Still as before, although the host has handled the click by now. After the edit it has
        // flipped once; twice would look like never.
        EXPECT_TRUE(isNormalized());
    });
    EXPECT_FALSE(isNormalized());

    // Windows gives the click to the control whose release it follows.
    MoveMouse(At(300, 230).X, At(300, 230).Y);
    PressMouse();
    belowEdit([&] {
        ReleaseMouse();
        Click(NormalizeX, NormalizeY);
    });
    EXPECT_TRUE(isNormalized());

    // The same for a click on a window of the host's.
    const TPoint beside = At(0, 450);
    const HWND box = CreateWindowW(L"Button", L"", WS_POPUP | WS_VISIBLE | BS_AUTOCHECKBOX, beside.X, beside.Y, 50, 50,
                                   nullptr, nullptr, nullptr, nullptr);
    MoveMouse(At(300, 230).X, At(300, 230).Y);
    PressMouse();
    belowEdit([&] {
        ReleaseMouse();
        ClickAt(beside.X + 10, beside.Y + 25);
    });
    // The box flips itself at each click, so checked means that it got the click once.
    EXPECT_EQ(SendMessageW(box, BM_GETCHECK, 0, 0), BST_CHECKED);
    DestroyWindow(box);

    // The first opens a menu, and the second closes it.
    for (const bool wanted : {false, true}) {
        belowEdit([&] {
            Click(261, 122);
            Click(NormalizeX, NormalizeY);
        });
        // The second click closes the menu and still reaches the button. The flag goes from true
        // to false in the first round and back in the second.
        EXPECT_EQ(isNormalized(), wanted);
    }

    const int wet = Param(1);
    belowEdit([&] { DragMouse(At(161, 30), At(161, -15)); });  // out of our window
    EXPECT_GT(Param(1), wet);
    belowEdit([&] {
        PressKey(VK_MENU);  // back to its default
        Click(161, 30);
        ReleaseKey(VK_MENU);
    });
    EXPECT_EQ(Param(1), wet);

    // No press gets below a dialog of the host's, or into a window that it has closed.
    belowEdit([&] {
        Click(NormalizeX, NormalizeY);
        EnableWindow(MainWindow.Handle, FALSE);
    });
    // Enabled again only after the pump in belowEdit, so the click had its chance to act while the
    // window was disabled.
    EnableWindow(MainWindow.Handle, TRUE);
    EXPECT_TRUE(isNormalized());
    belowEdit([&] {
        Click(NormalizeX, NormalizeY);
        Window.ShowPlug(false);
    });
    EXPECT_TRUE(isNormalized());
}

// Windows offers to end a program that doesn't look for messages. What another thread has sent arrives at a look.
TEST_F(TMeanwhile, LongWorkDoesNotMakeTheHostSeemToHang) {
    const HWND box = CreateWindowW(L"BUTTON", L"", BS_CHECKBOX, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    // The thread is joined at the end of the statement, so the message has been sent by then. It
    // is delivered only when this thread looks for messages, which the normalizing has to do.
    BelowNextCall([&] { std::jthread([&] { SendNotifyMessageW(box, BM_SETCHECK, BST_CHECKED, 0); }); });
    Command(hcNormalize, 2)();
    // Within one thread this calls the window directly and delivers nothing that waits, so it
    // can't bring about the check itself.
    EXPECT_EQ(SendMessageW(box, BM_GETCHECK, 0, 0), BST_CHECKED);
    DestroyWindow(box);
}

TEST_F(TMeanwhile, EscapeEndsLongWorkAlsoWhereTheHostTakesTheKey) {
    const auto slices = [this] {
        TWAVSample sample;
        LoadWAVFromMemory(sample, After({"slice", Command(hcSlice, 2)}).Impulse);
        return sample.RegionCount();
    };
    EXPECT_GT(slices(), 0);
    Act = [](int) { TypeKey(VK_ESCAPE); };
    // Slicing that is broken off leaves no regions at all, not those found so far. The run above
    // shows that there would have been some.
    EXPECT_EQ(slices(), 0);
}

}  // namespace
