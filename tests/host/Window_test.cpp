// The plug-in's window inside a host's, used with the real mouse and keyboard.
#include <gtest/gtest.h>
#include <ole2.h>

#include <atomic>
#include <cmath>
#include <thread>

#include "formats/WAVFiles.h"
#include "host/WindowFixture.h"
#include "support/PlugStates.h"
#include "support/Resources.h"
#include "ui/DropTarget.h"
#include "ui/HostCommands.h"
#include "vcl/Forms.h"

namespace {

// Renders noise all the time, as a host does, and keeps the loudest sample of late.
class TAudio {
public:
    explicit TAudio(TPlugHost& host) : Host(host), Thread([this] { Run(); }) {}
    ~TAudio() {
        Ending = true;
        Thread.join();
    }
    void Hear(int milliseconds) {  // of sound, however long that takes
        PumpUntil([this, end = Blocks + milliseconds * 44100 / 1000 / Frames] { return Blocks >= end; });
    }
    float Peak() {  // of the next half second
        Loudest = 0;
        Hear(500);
        return Loudest;
    }
    float PeakSince() const { return Loudest; }  // Peak was asked for
    std::atomic<float> Level = 0.25f;
    std::atomic<int> Blocks = 0;

private:
    static constexpr int Frames = 512;
    void Run() {
        std::vector<float> block(2 * Frames);
        uint32_t seed = 1;
        for (; !Ending; Sleep(2), ++Blocks) {
            for (float& value : block) {
                seed = seed * 1664525 + 1013904223;
                value = (float(seed) / 2147483648.0f - 1) * Level;
            }
            Host.Render(block.data(), block.data(), Frames);
            float loudest = Loudest;
            for (const float value : block) loudest = std::max(loudest, std::fabs(value));
            Loudest = loudest;
        }
    }
    TPlugHost& Host;
    std::atomic<float> Loudest = 0;
    std::atomic<bool> Ending = false;
    std::thread Thread;
};

constexpr TRect DryKnob = {15, 7, 63, 55};
constexpr int Equalizer = 617, Impulse = 545, Tabs = 88;

TEST_F(TWindowTest, AKnobIsHeardReportedAndFollowsTheHost) {
    Host.SetParam(1, 0);  // no reverb
    TAudio audio(Host);
    audio.Hear(500);
    const float loud = audio.Peak();
    const TPoint knob = At(39, 31);
    MoveMouse(knob.X, knob.Y);
    PressMouse();
    for (int i = 1; i <= 8; i++) MoveMouse(knob.X, knob.Y + i * 8);
    EXPECT_NE(Host.LastHint.find("dB"), std::string::npos) << Host.LastHint;
    ReleaseMouse();
    PictureAtRest();
    EXPECT_LT(Param(0), 900);
    EXPECT_EQ(LastReported(0), Param(0));
    audio.Hear(500);
    EXPECT_LT(audio.Peak(), loud * 0.9f);

    const size_t reports = Host.Messages.size();
    Host.SetParam(0, 0);  // automation
    EXPECT_TRUE(PumpUntil([&] { return Changes(DryKnob) > 50; }));
    for (size_t i = reports; i < Host.Messages.size(); i++) EXPECT_NE(Host.Messages[i].Id, -1);  // no echo
}

TEST_F(TWindowTest, ARecordedPulseBecomesTheImpulse) {
    Picture();
    Click(78, 122);  // record
    Pump(50);
    std::vector<float> quiet(2048), room(2048);
    for (size_t i = 0; i < room.size(); i++) room[i] = 0.8f * std::exp(-float(i) / 400) * (i & 4 ? 1.0f : -1.0f);
    Host.Render(room.data(), room.data(), 1024);
    for (int i = 0; i < 60; i++) {
        std::ranges::fill(quiet, 0.0f);
        Host.Render(quiet.data(), quiet.data(), 1024);
        Pump(1);
    }
    EXPECT_TRUE(PumpUntil([&] { return Changes({0, 171, 714, 310}) > 1000; }));  // it is seen
    EXPECT_EQ(Host.LastError, "");

    Click(130, 158);  // browse: it lies in no file
    const auto shown = std::ranges::find(Host.Messages, int(pmBrowse), [](const auto& message) { return message.Id; });
    ASSERT_NE(shown, Host.Messages.end());
    EXPECT_TRUE(shown->Text.ends_with("Impulses")) << shown->Text;

    Host.Plug().HandleHostMessage(hmReset, 0, 0);
    std::vector<float> pulse(2048);
    pulse[0] = pulse[1] = 1;
    Host.SetParam(0, 0);
    Host.SetParam(1, 1000);
    Host.Plug().HandleHostMessage(hmReset, 0, 0);
    Host.Render(pulse.data(), pulse.data(), 1024);
    float early = 0, late = 0;
    for (size_t i = 0; i < 1024; i++) early = std::max(early, std::fabs(pulse[i]));
    for (size_t i = 1800; i < 2048; i++) late = std::max(late, std::fabs(pulse[i]));
    EXPECT_GT(early, 0.05f);
    EXPECT_LT(late, early * 0.1f);  // the room dies away quickly, the hall that was there before doesn't
}

TEST_F(TWindowTest, ADraggedRegionIsHeard) {
    constexpr int length = 20000, start = 5000, click = 15000, width = 714;
    TWAVSample sample(2, sfFloat32, length, true);
    sample.SetSample(click, 0, 0.5f);
    sample.SetSample(click, 1, 0.5f);
    sample.AddRegion("heard", start, length * 9 / 10);
    SaveWAVFile(sample, L"region_ir.wav");
    ASSERT_TRUE(Host.LoadImpulse(ExpandFileName(L"region_ir.wav")));
    Pump(300);
    const auto clickIsAt = [this] {
        Host.SetParam(0, 0);
        Host.Plug().HandleHostMessage(hmReset, 0, 0);
        std::vector<float> frames(2 * length);
        frames[0] = frames[1] = 1;
        Host.Render(frames.data(), frames.data(), length);
        return int(std::ranges::max_element(frames) - frames.begin()) / 2;
    };
    EXPECT_EQ(clickIsAt(), click - start);
    const int x = start * width / length;
    DragMouse(At(x, 178), At(x + 50, 178));
    EXPECT_NEAR(clickIsAt(), click - start - 50 * length / width, 2 * length / width);
}

TEST_F(TWindowTest, ItIsHiddenShownResizedAndTabbedWhileAudioRuns) {
    TAudio audio(Host);
    for (int i = 0; i < 4; i++) {
        Window.SetPlugSize(714 + i * 150, 300 + i * 100);
        Pump(30);
        EXPECT_EQ(Window.PlugSize(), (TPoint{714 + i * 150, 300 + i * 100}));
        Window.ShowPlug(false);
        Pump(20);
        Window.ShowPlug(true);
        Pump(20);
        const int right = i * 150;
        Click((i % 2 ? Impulse : Equalizer) + right, Tabs);
    }
    EXPECT_TRUE(PumpUntil([&, blocks = int(audio.Blocks)] { return audio.Blocks > blocks; }));
}

TEST_F(TWindowTest, KeysGoToTheHostUnlessTypingIsOn) {
    Click(300, 140);  // nothing there: takes the focus
    TypeKey('Q');
    TypeKey('I');
    EXPECT_EQ(Window.Keys, (std::vector<int>{'Q', 'I'}));
    Click(640, 12);  // KB INPUT
    Picture();
    Window.Keys.clear();
    TypeKey('I');
    EXPECT_TRUE(PumpUntil([&] { return Changes({0, 120, 714, 340}) > 10000; }));  // the equaliser
    TypeKey('Q');
    EXPECT_EQ(Window.Keys, std::vector<int>{'Q'});
}

TEST_F(TWindowTest, TheEqualiserTurnedIntoAnImpulseSoundsLikeItself) {
    const auto pulseEnergies = [this] {  // of the low and the high half of what a pulse becomes
        Host.Plug().HandleHostMessage(hmReset, 0, 0);
        std::vector<float> pulse(2 * 16384);
        pulse[0] = pulse[1] = 1;
        Host.Render(pulse.data(), pulse.data(), 16384);
        double low = 0, high = 0;
        for (size_t i = 2; i < pulse.size(); i += 2) {
            low += std::pow(pulse[i] + pulse[i - 2], 2);
            high += std::pow(pulse[i] - pulse[i - 2], 2);
        }
        return std::pair{low, high};
    };
    Click(Equalizer, Tabs);
    DragMouse(At(300, 315), At(712, 315), 40);  // takes the highs away
    TPlugState hall = StateOf(Host);
    hall.Knobs[0] = 0;  // the tab
    {
        TAudio audio(Host);
        const float before = audio.Peak();
        ChooseFromMenu({VK_UP, VK_RETURN});
        EXPECT_TRUE(PumpUntil([&] { return Param(1) == 1000; }));
        Pump(500);
        EXPECT_LT(audio.PeakSince(), 2 * before) << "the old hall was heard at the new level";
    }
    EXPECT_EQ(Param(0), 0);
    EXPECT_EQ(Param(1), 1000);
    EXPECT_EQ(LastReported(1), 1000);
    const auto [low, high] = pulseEnergies();
    EXPECT_GT(low, 0.01);
    EXPECT_LT(high, low * 0.5);
    TPlugHost reopened(BinFolder() + L"Halvorin_x64.dll", BinFolder());
    SetState(reopened, StateOf(Host));
    ASSERT_TRUE(reopened.LoadImpulse(BinFolder() + L"Data\\Patches\\Impulses\\Default.wav"));
    EXPECT_TRUE(StateOf(reopened).Flags.Normalize);

    // The knobs go with the impulse that they were set for, also where the user has turned them since; what the host
    // has moved stays.
    Click(Impulse, Tabs);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, -1);
    const TPlugState undone = StateOf(Host);
    EXPECT_EQ(undone.Params, hall.Params);
    EXPECT_EQ(undone.Knobs, hall.Knobs);
    EXPECT_EQ(undone.Flags.Normalize, hall.Flags.Normalize);
    EXPECT_EQ(LastReported(1), hall.Params[1]);
    Host.Plug().HandleHostMessage(hmCommand, hcUndoSteps, 1);
    EXPECT_EQ(Param(1), 1000);
    Host.SetParam(0, 123);
    DragMouse(At(161, 30), At(161, 60), 5);  // the wet level
    EXPECT_LT(Param(1), 1000);
    ASSERT_TRUE(Host.LoadImpulse(BinFolder() + L"Data\\Patches\\Impulses\\Default.wav"));
    EXPECT_EQ(Param(0), 123);
    EXPECT_EQ(Param(1), hall.Params[1]);
    EXPECT_EQ(StateOf(Host).Flags.Normalize, hall.Flags.Normalize);
}

TEST_F(TWindowTest, AProjectOverAnEditedImpulseIsNoBurst) {
    TPlugState soft = StateOf(Host), loud = soft;
    soft.Params = {0, 200, 0, 0};
    loud.Params = {0, 1000, 0, 0};
    loud.Knobs[2] = 300;  // takes its time
    for (const bool isLouder : {true, false}) {
        SetState(Host, isLouder ? soft : loud);
        Host.Plug().HandleHostMessage(hmCommand, hcFadeIn, 1);
        Host.Plug().HandleHostMessage(hmReset, 0, 0);  // waits for the impulse
        TPlugState next = isLouder ? loud : soft;
        next.Curves[0] = next.Curves[1];
        TAudio audio(Host);
        audio.Hear(500);
        const float before = audio.Peak();
        SetState(Host, next);
        const float meanwhile = audio.PeakSince();
        audio.Hear(1000);
        const float after = audio.Peak();
        EXPECT_LT(meanwhile, 1.5f * std::max(before, after)) << isLouder;
    }
}

// A soft room comes with a low wet level, which ends with it: the old room must not be heard at the next level.
TEST_F(TWindowTest, AKnobTurnedWhileRecordingIsNoBurst) {
    TPlugState slow = StateOf(Host);
    slow.Knobs[2] = 600;
    slow.Knobs[3] = 900;
    SetState(Host, slow);
    std::vector<float> room(2 * 70 * 1024);
    room[24000] = room[24001] = 0.9f;
    uint32_t seed = 1;
    for (size_t i = 26000; i < 126000; i++) {
        seed = seed * 1664525 + 1013904223;
        room[i] = (float(seed) / 2147483648.0f - 1) * 0.002f;
    }
    Host.Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    for (size_t i = 0; i < room.size(); i += 2048) {
        Host.Render(&room[i], &room[i], 1024);
        Pump(1);
    }
    Host.Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    ASSERT_TRUE(PumpUntil([&] { return Param(1) < 250; }));

    TAudio audio(Host);
    audio.Level = 0.05f;
    Host.Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    audio.Hear(1500);
    EXPECT_EQ(Param(1), slow.Params[1]);
    Host.SetParam(0, 500);
    audio.Peak();
    Host.Plug().HandleHostMessage(hmCommand, hcRecord, 1);
    audio.Hear(1000);
    const float meanwhile = audio.PeakSince();
    audio.Hear(2000);
    EXPECT_LT(meanwhile, 1.5f * audio.Peak());
}

TEST_F(TWindowTest, TheEqualiserResetsToFlat) {
    Click(Equalizer, Tabs);
    const std::vector<uint8_t> flat = Host.SaveState();
    DragMouse(At(300, 315), At(712, 315), 40);
    EXPECT_NE(Host.SaveState(), flat);
    ChooseFromMenu({'E'});
    EXPECT_TRUE(PumpUntil([&] { return Host.SaveState() == flat; }));
}

TEST_F(TWindowTest, AHostWithLessRoomGetsTheTopLeftPartOnce) {
    std::vector<uint8_t> bits(200 * 100 * 3 + 1, 0xEE);
    THostPicture picture = {bits.data(), 200, 100, 0, 0, 0};
    Host.Plug().HandleHostMessage(hmSnapshot, 0, intptr_t(&picture));
    EXPECT_EQ(picture.OutWidth, 200);
    EXPECT_EQ(picture.OutHeight, 100);
    EXPECT_EQ(bits.back(), 0xEE);
    const std::vector<uint8_t> before = bits;
    EXPECT_NE(std::ranges::count(bits, 0xEE), int(bits.size()));
    std::ranges::fill(bits, 7);
    Host.Plug().HandleHostMessage(hmSnapshot, 0, intptr_t(&picture));
    EXPECT_EQ(std::ranges::count(bits, 7), int(bits.size()));
}

TEST(Window, LeavesNothingBehindHoweverOftenItIsOpened) {
    constexpr int warm = 5, times = 25;
    TResources before;
    for (int i = 0; i < times; i++) {
        if (i == warm) before = CountResources();
        {
            const TMainWindow mainWindow;
            TPlugHost host(BinFolder() + L"Halvorin_x64.dll", BinFolder(), mainWindow.Handle);
            if (i % 2) {  // the host's window goes with the plug-in still in it
                const TMainWindow frame;
                host.Plug().HandleHostMessage(hmShowEditor, 0, intptr_t(frame.Handle));
                TPlugHost::PumpMessages();
            }
            const THostWindow window(host);
            TPlugHost::PumpMessages();
        }
        ASSERT_EQ(GetModuleHandleW(L"Halvorin_x64.dll"), nullptr);
    }
    const TResources after = CountResources();
    EXPECT_GT(before.Handles, 5);
    EXPECT_LE(after.Handles, before.Handles + 5) << before << " / " << after;
    EXPECT_LE(after.GdiObjects, before.GdiObjects + 5) << before << " / " << after;
    EXPECT_LE(after.Windows, before.Windows) << before << " / " << after;
    EXPECT_LE(after.HeapBytes, before.HeapBytes + (times - warm) * 512) << before << " / " << after;
}

TEST_F(TWindowTest, AProjectComesBackWithItsSoundCurvesAndView) {
    const auto pulse = [](TPlugHost& host) {
        host.Plug().HandleHostMessage(hmReset, 0, 0);
        std::vector<float> frames(2 * 32768);
        frames[0] = frames[1] = 1;
        host.Render(frames.data(), frames.data(), 32768);
        return frames;
    };
    const std::vector<float> before = pulse(Host);
    Click(530, 122);  // fade out
    Pump(300);
    const TPoint view = At(100, 230);
    MoveMouse(view.X, view.Y);
    TurnWheel(3);
    DragMouse(At(120, 230), At(260, 230));
    Click(93, 337);                   // the curve of its level
    Click(200, 270, TButton::Right);  // a point
    Click(53, 337);                   // the waveform again
    Click(Equalizer, Tabs);
    DragMouse(At(300, 315), At(712, 315), 40);
    const auto pictures = [](THostWindow& window) {  // of both tabs, the equaliser's first
        std::vector<std::vector<TColor>> result;
        for (int tab = 0; tab < 2; tab++) {
            MoveMouse(0, 0);
            Pump(1000);
            TDIB dib(714, 346, 32);
            window.Snapshot(dib);
            auto& view = result.emplace_back();
            for (int y = 175; y < 330; y++)
                for (int x = 0; x < 714; x++) view.push_back(TColor(dib.GetPixel(x, y)));
            const TPoint origin = window.PlugOrigin();
            ClickAt(origin.X + Impulse, origin.Y + Tabs);
        }
        return result;
    };
    const std::vector<uint8_t> project = Host.SaveState();
    const std::vector<float> edited = pulse(Host);
    EXPECT_NE(edited, before);
    const auto seen = pictures(Window);

    TPlugHost other(BinFolder() + L"Halvorin_x64.dll", BinFolder());
    other.SetSampleRate(44100);
    THostWindow window(other);
    other.LoadState(project);
    EXPECT_EQ(other.LastError, "");
    const std::vector<float> heard = pulse(other);
    float difference = 0;
    for (size_t i = 0; i < heard.size(); i++) difference = std::max(difference, std::fabs(heard[i] - edited[i]));
    EXPECT_LT(difference, 1e-7f);
    EXPECT_EQ(other.SaveState(), project);
    EXPECT_TRUE(pictures(window) == seen);
}

// A host acts whenever it likes: also while a dialog of ours runs its own loop, from which the host's messages come.
TEST_F(TWindowTest, DialogsCloseWhenTheHostHidesTheWindowOrLoadsAProject) {
    const std::vector<uint8_t> project = Host.SaveState();
    const std::function<void()> actions[] = {
        [&] { Window.ShowPlug(false); },
        [&] { Host.LoadState(project); },
    };
    for (const auto& action : actions) {
        bool wasOpen = false;
        const TOnce act([&] { return !IsWindowEnabled(MainWindow.Handle); },
                        [&] {
                            wasOpen = true;
                            action();
                        });
        Click(629, 122);  // blur
        EXPECT_TRUE(PumpUntil([&] { return wasOpen && IsWindowEnabled(MainWindow.Handle); })) << wasOpen;
        Window.ShowPlug(true);
        Pump(50);
    }
    EXPECT_EQ(Host.SaveState(), project);
    EXPECT_EQ(Host.LastError, "");
}

// ---- The sample dragged to another program, which is this one, started again

class TReceiver {
public:
    int Frames = 0;
    void Take(TShiftState, TPoint, DWORD& effect) {
        {
            TWAVSample sample;
            if (LoadWAVFile(sample, Target.Files.at(0)) == lrOk) Frames = sample.Length;
        }
        DeleteFileW(Target.Files[0].c_str());
        effect = DROPEFFECT_COPY;
    }
    TDropFileTarget Target;
};

constexpr TPoint ReceiverPlace = {100, 900};

TEST(FileReceiver, DISABLED_Program) {
    TReceiver receiver;
    const TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetBorderStyle(TFormBorderStyle::None);
    form->SetBounds(ReceiverPlace.X, ReceiverPlace.Y, 200, 100);
    receiver.Target.OnDrop = Bind<&TReceiver::Take>(&receiver);
    receiver.Target.Register(form->Handle());
    form->Show();
    for (int i = 0; i < 1000 && !receiver.Frames; i++) Pump(50);
    Pump(300);  // the source hears of it
    _exit(receiver.Frames);
}

TEST_F(TWindowTest, TheSampleIsDraggedToAnotherProgram) {
    TWAVSample sample(1, sfFloat32, 20000, true);
    for (int i = 0; i < sample.Length; i++) sample.SetSample(i, 0, std::sin(i * 0.002f) * float(i) / 20000);
    SaveWAVFile(sample, L"dragged_ir.wav");
    ASSERT_TRUE(Host.LoadImpulse(ExpandFileName(L"dragged_ir.wav")));
    String command =
        L"\"" + ParamStr(0) + L"\" --gtest_also_run_disabled_tests --gtest_filter=FileReceiver.DISABLED_Program";
    STARTUPINFOW startup{};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process{};
    ASSERT_TRUE(
        CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    const POINT inside = {ReceiverPlace.X + 50, ReceiverPlace.Y + 50};
    const HWND desktop = WindowFromPoint(inside);
    EXPECT_TRUE(PumpUntil([&] { return WindowFromPoint(inside) != desktop; }));

    const TPoint from = At(703, 122);
    MoveMouse(from.X, from.Y);
    PressMouse();
    {
        const HWND window = GetAncestor(HWND(Host.Plug().EditorHandle), GA_ROOT);
        const TUser hand(
            InFront(window, {[&] { MoveMouse(from.X, from.Y + 20); }, [&] { MoveMouse(from.X, from.Y + 100); },
                             [&] { MoveMouse(inside.x, inside.y); }, [] { ReleaseMouse(); }}));
        EXPECT_TRUE(PumpUntil([&] { return WaitForSingleObject(process.hProcess, 0) == WAIT_OBJECT_0; }));
    }
    DWORD frames = 0;
    GetExitCodeProcess(process.hProcess, &frames);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    EXPECT_EQ(frames, 20000u);
    EXPECT_EQ(Host.LastError, "");
}

}  // namespace
