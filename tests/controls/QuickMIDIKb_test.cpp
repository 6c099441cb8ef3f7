// The keyboard: every note that goes on goes off again, whatever happens in between.
#include "controls/keyboard/QuickMIDIKb.h"

#include <gtest/gtest.h>

#include "controls/sliders/TrackSlider.h"
#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

class TKeyboardForm : public TForm {
public:
    TQuickVectorMIDIKb* Keys = nullptr;
    TTrackSlider* Slider = nullptr;
    String Log;
    int Velocity = -1;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(200, 300, 960, 220);
        Keys = Make<TQuickVectorMIDIKb>(this, L"Keys", {10, 10, 900, 72});
        Keys->GutterSize = 12;
        Keys->SetMaxKey(119);
        Keys->OnNoteOn = Bind<&TKeyboardForm::NoteOn>(this);
        Keys->OnNoteOff = Bind<&TKeyboardForm::NoteOff>(this);
        Slider = Make<TTrackSlider>(this, L"Slider", {10, 100, 300, 40});
        Slider->SetOrientation(trHorizontal);
    }
    void NoteOn(TObject*, int note, int velocity) {
        Log += L"+" + IntToStr(note) + L" ";
        Velocity = velocity;
    }
    void NoteOff(TObject*, int note, int) { Log += L"-" + IntToStr(note) + L" "; }
};

class MIDIKeyboard : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TKeyboardForm>(nullptr));
        Form->Show();
        Keys = Form->Keys;
        Pump(50);
    }
    TPoint On(int note, int fromBottom = 3) {
        const TRect r = Keys->GetNoteKeyRect(note);
        return Keys->ClientToScreen({(r.Left + r.Right) / 2, r.Bottom - fromBottom});
    }
    void Slide(std::initializer_list<int> notes) {
        bool isDown = false;
        for (const int note : notes) {
            MoveMouse(On(note).X, On(note).Y);
            if (!isDown) PressMouse();
            isDown = true;
        }
        ReleaseMouse();
    }
    String TakeLog() { return std::exchange(Form->Log, {}); }
    TOwned<TKeyboardForm> Form;
    TQuickVectorMIDIKb* Keys = nullptr;
};

}  // namespace

TEST(KeyLayout, BlackKeysLieOnTop) {
    TKeyLayout keys;
    keys.OctaveWidth = 91;
    keys.KeyHeight = 60;
    keys.SetStandardKeys(13, 8, 41, 1, 1);
    EXPECT_EQ(keys.Keys[1].Left, 8);
    EXPECT_EQ(keys.Keys[3].Left, 23);
    EXPECT_EQ(keys.Keys[6].Left, 47);
    EXPECT_EQ(keys.Keys[8].Left, 61);
    EXPECT_EQ(keys.Keys[10].Left, 75);
    int velocity;
    EXPECT_EQ(keys.KeyAt(91 + 10, 0, velocity), 13);
    EXPECT_EQ(velocity, 0);
    EXPECT_EQ(keys.KeyAt(91 + 10, 59, velocity), 12);
    EXPECT_EQ(velocity, 128);
    EXPECT_EQ(keys.KeyAt(-1, 5, velocity), -1);
    for (const int height : {0, 1, 2}) {
        keys.KeyHeight = height;
        keys.SetStandardKeys(13, 8, height, 1, 1);
        EXPECT_EQ(keys.KeyAt(3, 0, velocity), 0);
    }
    keys.OctaveWidth = 0;
    EXPECT_EQ(keys.KeyAt(3, 0, velocity), -1);
}

TEST_F(MIDIKeyboard, SlidesPlayBalancedNotes) {
    const struct {
        TMIDIKbOptions Options;
        const wchar_t* Log;
    } cases[] = {
        {{}, L"+60 -60 +64 -64 +67 -67 "},
        {{kbOffAfterOn}, L"+60 +64 -60 +67 -64 -67 "},
        {{kbMono}, L"+60 +64 -64 +67 -67 -60 "},
        {{kbNoSlideNote}, L"+60 -60 "},
    };
    for (const auto& c : cases) {
        Keys->Options = c.Options;
        Slide({60, 64, 67});
        EXPECT_EQ(TakeLog(), c.Log) << c.Options.ToBits();
        EXPECT_FALSE(Keys->IsHeld(60) || Keys->IsHeld(64) || Keys->IsHeld(67));
    }
    Keys->Options = {kbNoVel};
    Slide({60});
    EXPECT_EQ(Form->Velocity, 100);
}

TEST_F(MIDIKeyboard, ALostMouseEndsTheNote) {
    MoveMouse(On(60).X, On(60).Y);
    PressMouse();
    SetCapture(Form->Handle());
    ReleaseCapture();
    Pump();
    EXPECT_EQ(TakeLog(), L"+60 -60 ");
    ReleaseMouse();
    EXPECT_EQ(TakeLog(), L"");
}

TEST_F(MIDIKeyboard, NotesThatStayDownCanAlwaysBeEnded) {
    Keys->Options = {kbStayDown};
    ClickAt(On(60).X, On(60).Y);
    ClickAt(On(64).X, On(64).Y);
    ClickAt(On(60).X, On(60).Y);
    EXPECT_EQ(TakeLog(), L"+60 +64 -60 ");
    Keys->SetMaxKey(62);  // the held note lies outside now
    Keys->SizeToKeys();
    ClickAt(On(55).X, On(55).Y, TButton::Right);
    EXPECT_EQ(TakeLog(), L"-64 +55 ");
}

TEST_F(MIDIKeyboard, TheStripAboveTheKeysChoosesALayer) {
    const int strip = Keys->ClientToScreen({0, 5}).Y;
    DragMouse({On(40).X, strip}, {On(52).X, strip});
    EXPECT_EQ(Keys->LayerMinKey(), 40);
    EXPECT_EQ(Keys->LayerMaxKey(), 52);
    DragMouse({On(50).X, strip}, {On(59).X, strip});  // the nearer end
    EXPECT_EQ(Keys->LayerMinKey(), 40);
    EXPECT_EQ(Keys->LayerMaxKey(), 59);
    ClickAt(On(48).X, strip, TButton::Right);
    EXPECT_EQ(Keys->MiddleNote(), 48);
    Keys->SetLayerKey(0, 0);
    Keys->SetLayerKey(1, 500);
    EXPECT_FALSE(Keys->HasLayer());
    EXPECT_EQ(TakeLog(), L"");
}

TEST_F(MIDIKeyboard, TheTrackBarPagesTowardsThePointer) {
    TTrackSlider& slider = *Form->Slider;
    const TPoint end = slider.ClientToScreen({290, 20});
    ClickAt(end.X, end.Y);
    EXPECT_GE(slider.Position(), 100);
    EXPECT_LE(slider.Position(), 300);
    MoveMouse(end.X, end.Y);
    PressMouse();
    PumpUntil([&] { return std::abs(slider.Position() - 980) <= 21; });
    Pump(300);
    ReleaseMouse();
    EXPECT_NEAR(slider.Position(), 980, 21);
    slider.SetPosition(5000);
    EXPECT_EQ(slider.Position(), 1000);
    slider.SetWidth(3);
    slider.SetFrequency(0);
    slider.Max = slider.Min;
    slider.SetPosition(7);
    slider.Repaint();
}
