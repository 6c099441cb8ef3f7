// Playing the edited sample: where it starts, that nothing of it clicks, and what the keys of the transport select.
#include "host/PlugSounds.h"
#include "host/WindowFixture.h"

namespace {

constexpr int Equalizer = 617, Impulse = 545, Tabs = 88, Play = 20, Stop = 49, Buttons = 122, Length = 88200;
constexpr TRect View = {0, 176, 714, 345};

struct TPreviewTest : TPlainHost {
    TPreviewTest() {
        // 200 Hz that begin and end softly
        Tone.resize(2 * Length);
        for (int i = 0; i < Length; i++)
            Tone[size_t(2 * i)] = Tone[size_t(2 * i) + 1] =
                0.5f * std::min({1.0f, float(i) / 2000, float(Length - i) / 2000}) * float(std::sin(i * Pulse));
        Load(Tone);
    }
    void Load(const TFrames& frames) {
        SaveFrames(frames, L"preview_ir.wav");
        ASSERT_TRUE(Host.LoadImpulse(ExpandFileName(L"preview_ir.wav")));
        Pump(100);
    }
    void Command(int command, int value) {
        Host.Plug().HandleHostMessage(hmCommand, command, value);
        Pump(10);
    }
    // What the preview adds in so many milliseconds, while the host goes on.
    void Hear(int milliseconds) {
        for (int i = 0; i < milliseconds; i += 5) {
            const size_t old = Heard.size();
            Heard.resize(old + 2 * 220);
            Host.Render(&Heard[old], &Heard[old], 220);
            if (i % 50 == 0) Pump(1);
        }
    }
    float LoudestOf(int milliseconds) {
        const size_t from = Heard.size();
        Hear(milliseconds);
        return *std::max_element(Heard.begin() + ptrdiff_t(from), Heard.end());
    }
    float LargestStep() const {
        float largest = 0;
        for (size_t i = 2; i < Heard.size(); i += 2) largest = std::max(largest, std::fabs(Heard[i] - Heard[i - 2]));
        return largest;
    }
    int XOf(double part) const { return int(714 * part); }

    static constexpr double Pulse = 2 * 3.141592653589793 * 200 / 44100;
    TFrames Tone, Heard;
};

TEST_F(TPreviewTest, NothingClicks) {
    const float own = float(0.5 * Pulse);
    struct TCase {
        const char* Name;
        std::function<void()> Act;
    };
    const TCase cases[] = {
        {"stop", [&] { Click(Stop, Buttons); }},
        {"pause, then play",
         [&] {
             Click(Play, Buttons);
             Hear(700);
             Click(Play, Buttons);
         }},
        {"play while it still slows down",
         [&] {
             Click(Play, Buttons);
             Hear(100);
             Click(Play, Buttons);
         }},
        {"jump", [&] { Command(hcMove, 3); }},
        {"record",
         [&] {
             Command(hcRecord, 1);
             Hear(200);
             Command(hcRecord, 1);
         }},
        {"select something earlier", [&] { DragMouse(At(XOf(0.02), 230), At(XOf(0.19), 230)); }},
        {"edit", [&] { Command(hcFadeOut, 1); }},
        {"undo", [&] { Command(hcUndo, 1); }},
        {"another file", [&] { Load(TFrames(Tone.begin() + 2 * 3000, Tone.end())); }},
    };
    for (const TCase& test : cases) {
        Heard.clear();
        Command(hcPlay, 1);
        EXPECT_GT(LoudestOf(413), 0.4f) << test.Name;
        test.Act();
        Hear(300);
        EXPECT_LT(LargestStep(), own * 1.05f) << test.Name;
        Command(hcStop, 1);
        Hear(100);
        TypeKey(VK_UP);  // nothing is selected
    }
}

TEST_F(TPreviewTest, PlayStartsWhereSomethingIsHeard) {
    const auto firstPlay = [&] {
        Command(hcPlay, 1);
        const float loudest = LoudestOf(200);
        Command(hcStop, 1);
        Hear(50);
        return loudest;
    };
    DragMouse(At(XOf(0.6), 230), At(712, 230));
    TypeKey(VK_DELETE);
    EXPECT_GT(firstPlay(), 0.4f) << "a tail was cut";
    DragMouse(At(XOf(0.6), 230), At(XOf(0.8), 230));
    TypeKey(VK_DELETE, VK_CONTROL);
    EXPECT_GT(firstPlay(), 0.4f) << "trimmed";
    DragMouse(At(XOf(0.6), 230), At(XOf(0.8), 230));
    TFrames marked(2 * 5000);
    marked[2 * 300] = 0.9f;  // which only the start holds
    Load(marked);
    EXPECT_GT(firstPlay(), 0.8f) << "a shorter file";
    Command(hcFastForward, 2);
    Hear(1000);
    Command(hcFastForward, 0);
    EXPECT_GT(firstPlay(), 0.8f) << "wound to the end";
    marked.resize(2 * Length);
    Load(marked);
    EXPECT_GT(firstPlay(), 0.8f) << "a longer file";
}

TEST_F(TPreviewTest, SelectingSomethingEarlierPlaysOn) {
    Command(hcPlay, 1);
    Hear(1000);
    Heard.clear();
    const TPoint from = At(XOf(0.4), 230);
    MoveMouse(from.X, from.Y);
    PressMouse();
    for (int i = 1; i <= 20; i++) {
        MoveMouse(from.X - 10 * i, from.Y);
        EXPECT_GT(LoudestOf(20), 0.4f) << i;
    }
    ReleaseMouse();
    EXPECT_GT(LoudestOf(100), 0.4f);
    EXPECT_LT(LargestStep(), float(0.5 * Pulse) * 1.05f);
    Hear(1000);
    EXPECT_EQ(LoudestOf(100), 0) << "the selection ends";
}

TEST_F(TPreviewTest, TheCursorStaysWhileItIsPaused) {
    constexpr TRect view = {0, 176, 714, 200};  // above the wave
    MoveMouse(0, 0);
    Pump(300);
    Picture();
    Command(hcPlay, 1);
    Hear(1000);
    Command(hcPlay, 1);
    Hear(700);
    Pump(1000);
    EXPECT_GT(Changes(view), 20);
    Picture();
    Pump(500);
    EXPECT_EQ(Changes(view), 0);
    Command(hcStop, 1);
    EXPECT_TRUE(PumpUntil([&] { return Changes(view) > 20; }));
}

TEST_F(TPreviewTest, ACancelledLoopTunerLeavesPlayAtTheStart) {
    TFrames marked = Tone;
    marked[2 * 300] = 0.9f;  // which only the start holds
    Load(marked);
    Click(View.Right / 2, 300);
    During('L', VK_CONTROL, [] { TypeKey(VK_ESCAPE); });
    Hear(100);
    Command(hcPlay, 1);
    EXPECT_GT(LoudestOf(200), 0.8f);
}

TEST_F(TPreviewTest, OtherProgramsPlaySelectAndRecord) {
    constexpr int record = WM_USER + 334, play = WM_USER + 335, select = WM_USER + 336;
    const auto send = [this](UINT message, int value) {
        PostMessageW(HWND(Host.Plug().EditorHandle), message, uint32_t(value), 0);  // as one of 32 bits does
        Pump(30);
    };
    const auto isRecording = [this] { return Host.LastHint.find("Waiting for impulse") != std::string::npos; };
    send(select, 0);  // nothing has begun
    send(play, 1);
    EXPECT_GT(LoudestOf(300), 0.4f);
    send(select, 1);
    Hear(500);
    send(select, 0);
    const TSavedView view = StateOf(Host).View;
    EXPECT_NEAR(view.SelEnd - view.SelStart, 1, 0.2);  // in half seconds
    send(play, 0);
    Hear(300);
    EXPECT_LT(LoudestOf(100), 0.001f);
    send(play, -1);

    PictureAtRest();
    During('L', VK_CONTROL, [&] {
        send(record, 1);
        TypeKey(VK_ESCAPE);
    });
    EXPECT_FALSE(isRecording()) << "below a dialog";
    Pump(500);
    EXPECT_LT(Changes({64, 107, 93, 137}), 5) << "the button stays down";
    send(record, 1);
    EXPECT_TRUE(isRecording());
    send(play, -1);
    Pump(500);
    EXPECT_LT(Changes({64, 107, 93, 137}), 5);
}

TEST_F(TPreviewTest, AMarkerIsSetWhereItPlays) {
    Command(hcPlay, 1);
    Hear(1000);
    Command(hcPlay, 1);
    Hear(700);
    During('M', 0, [] { TypeKey(VK_RETURN); });
    TWAVSample sample;
    ASSERT_EQ(LoadWAVFromMemory(sample, StateOf(Host).Impulse), lrOk);
    ASSERT_EQ(sample.RegionCount(), 1);
    EXPECT_TRUE(sample.GetRegion(0)->IsMarker());
    EXPECT_NEAR(sample.GetRegion(0)->SampleStart, 46500, 2000);
}

TEST_F(TPreviewTest, KeysSelectAsTheySay) {
    TWAVSample sample(2, sfFloat32, Length, true);
    sample.AddRegion("one", 30000, MarkerEnd);
    sample.AddRegion("two", 60000, MarkerEnd);
    SaveWAVFile(sample, L"marked_ir.wav");
    ASSERT_TRUE(Host.LoadImpulse(ExpandFileName(L"marked_ir.wav")));
    Pump(100);
    const auto selection = [&] {
        const TSavedView view = StateOf(Host).View;
        return std::pair{view.SelStart, view.SelEnd};
    };
    Command(hcPlayFromRegion, 1);
    PressKey(VK_DOWN);
    double last = 0;
    for (int i = 0; i < 3; i++) {
        TypeKey(VK_MULTIPLY);
        EXPECT_NEAR(selection().first, 2 * 30000 / 44100.0, 1e-3);
        EXPECT_GT(selection().second, last);
        last = selection().second;
    }
    Command(hcMoveToRegion, 1);
    EXPECT_NEAR(selection().first, 2 * 30000 / 44100.0, 1e-3);
    ReleaseKey(VK_DOWN);
    EXPECT_NEAR(selection().second, 2 * 60000 / 44100.0, 1e-3);
}

TEST_F(TPreviewTest, KeysChangeTheCurveThatIsSeen) {
    const auto level = [&] { return StateOf(Host).Curves[1]; };
    const std::vector<uint8_t> flat = level();
    Click(93, 337);                   // the curve of its level
    Click(200, 270, TButton::Right);  // a point, which is below the mouse then
    const std::vector<uint8_t> bent = level();
    ASSERT_NE(bent, flat);
    TypeKey(VK_DELETE);
    EXPECT_EQ(level(), flat);
    EXPECT_TRUE(StateOf(Host).ByReference) << "the sample is as it was";

    TypeKey('A', VK_CONTROL);
    TypeKey('P');
    EXPECT_NE(level(), flat);
    TypeKey('Z', VK_CONTROL);
    EXPECT_EQ(level(), flat) << "its points, and nothing older";

    MoveMouse(0, 0);
    PictureAtRest();
    Click(Equalizer, Tabs);
    TypeKey('E');
    TypeKey(VK_DOWN);
    MoveMouse(At(300, 250).X, At(300, 250).Y);
    TurnWheel(3);
    Click(Impulse, Tabs);
    MoveMouse(0, 0);
    EXPECT_TRUE(PumpUntil([&] { return Changes(View) < 100; }));
}

}  // namespace
