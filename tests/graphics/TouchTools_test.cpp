#include "graphics/TouchTools.h"

#include <gtest/gtest.h>

#include <functional>

#include "graphics/QuickDispMetrics.h"
#include "vcl/Forms.h"

class Pad : public TGraphicControl {
public:
    void Init() override {
        TGraphicControl::Init();
        ControlStyle = ControlStyle + csTouch;
    }
    void DoTouch() override {
        for (int i = 0; i < TouchEngine->BatchCount(); i++) {
            TTouchContact& contact = TouchEngine->GetContact(i);
            Log += contact.IsMarked() && contact.IsDown() ? "D" : contact.IsDown() ? "d" : contact.IsUp() ? "u" : "m";
            contact.RestartIfDown();
            contact.UserData[0]++;
            Last = contact;
        }
        Log += ' ';
        if (OnTouched) OnTouched();
    }
    std::string Log;
    TTouchContact Last;
    std::function<void()> OnTouched;
};

class TouchTools : public testing::Test {
protected:
    void SetUp() override {
        StartTouchTools();
        Form.reset(Create<TForm>(nullptr));
        Form->SetBorderStyle(TFormBorderStyle::None);
        Form->Position = poDesigned;
        Form->SetBounds(100, 100, 200, 100);
        Left = AddPad(0);
        Right = AddPad(100);
        Form->Show();
        Origin = Form->ClientToScreen({0, 0});
        ASSERT_EQ(TTouchEngine::FindTouchControl({Origin.X + 10, Origin.Y + 10}), Left);
    }
    void TearDown() override {
        Form.reset();
        StopTouchTools();
    }
    Pad* AddPad(int x) {
        Pad* const pad = Create<Pad>(Form.get());
        pad->SetBounds(x, 0, 100, 100);
        pad->SetParent(Form.get());
        return pad;
    }
    TOUCHINPUT Input(DWORD id, DWORD flags, double x, double y) const {
        TOUCHINPUT input = {};
        input.dwID = id;
        input.dwFlags = flags;
        input.x = LONG((Origin.X + x) * 100);
        input.y = LONG((Origin.Y + y) * 100);
        return input;
    }
    void Send(std::initializer_list<TOUCHINPUT> inputs) { TouchEngine->HandleInputs(*Form, inputs); }

    static constexpr DWORD Down = TOUCHEVENTF_DOWN, Move = TOUCHEVENTF_MOVE, Up = TOUCHEVENTF_UP;
    TOwned<TForm> Form;
    Pad *Left = nullptr, *Right = nullptr;
    TPoint Origin;
};

TEST_F(TouchTools, FingersStayWithTheControlTheyLandedOn) {
    Send({Input(1, Down, 10, 10), Input(2, Down, 150, 20)});
    Send({Input(1, Move, 130.25, 10), Input(2, Move, 150, 20)});
    EXPECT_EQ(Left->Log, "D m ");
    EXPECT_EQ(Right->Log, "D ");  // its finger didn't move
    EXPECT_NEAR(Left->Last.X, 130.25, 0.01);
    float dx, dy;
    MainMetrics.SetPPI(96, 144);
    ASSERT_TRUE(Left->Last.GetDelta(dx, dy));
    EXPECT_NEAR(dx, 120.25 / 1.5, 0.01);
    MainMetrics.SetUniformPPI(96);
    Send({Input(1, Up, 130.25, 10), Input(2, Up, 150, 20)});
    EXPECT_EQ(Left->Log, "D m u ");
    EXPECT_EQ(Left->Last.UserData[0], 2);
    EXPECT_EQ(TouchEngine->IndexOfControl(Left), -1);
}

TEST_F(TouchTools, ADownIsSeenEvenWhenTheMoveCameInTheSameMessage) {
    Send({Input(1, Down, 10, 10), Input(1, Move, 12, 10), Input(1, Up, 14, 10)});
    EXPECT_EQ(Left->Log, "D m u ");
}

TEST_F(TouchTools, HandlersMayFreeControlsAndRunMessages) {
    Left->OnTouched = [this] {
        Left->OnTouched = nullptr;
        Right->Free();
        Send({Input(1, Move, 20, 10)});  // from the loop of a menu that opened
    };
    Send({Input(1, Down, 10, 10), Input(2, Down, 150, 20)});
    EXPECT_EQ(Left->Log, "D m ");
    Send({Input(2, Move, 160, 20)});
    Left->OnTouched = [] { throw Exception(L"faulty"); };
    Send({Input(1, Up, 20, 10), Input(2, Up, 160, 20)});
    EXPECT_EQ(Left->Log, "D m u ");
}
