#include "tools/ToolForms.h"

#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickMemo.h"
#include "controls/VectorPanel.h"
#include "editor/EditorFolders.h"
#include "editor/ToolControls.h"
#include "tools/ToolWindow.h"

namespace {

// The smallest live tool: moves all points down.
class TLowerForm : public TMEEnvelopeToolForm {
public:
    TVectorSlider* AmountWheel = nullptr;
    void Build() override {
        TMEEnvelopeToolForm::Build();
        Name = L"LowerForm";
        SetClientSize(200, 100);
        TVectorPanel* const panel = MakeToolPanel(this, L"Panel", L"", 40);
        AmountWheel = MakeToolSlider(this, panel, L"AmountWheel", {10, 6, 180, 26}, {0, 100, 25}, L"");
        AmountWheel->OnChange = Bind<&TLowerForm::AmountChange>(this);
        MakeBottomRow();
    }

protected:
    const wchar_t* UndoName() const override { return L"lower"; }
    void Change(TCustomMEnvelope& curve) override {
        for (TMEnvPoint& point : curve.Points) point.Value *= 1 - float(AmountWheel->Value()) / 100;
    }

private:
    void AmountChange(TObject*) { ScheduleUpdate(); }
};

struct AudioTools : TToolTest {};

// Four seconds from the middle of a loop whose hits are softer at first, with a curve over it.
TEST_F(AudioTools, WhatPreviewPlaysIsWhatAcceptMakes) {
    SetEditorDataFolder(ExtractFilePath(ParamStr(0)) + L"Data");
    constexpr int first = 48000, count = 4 * 48000;
    const struct {
        TMenuItem* Tool;
        std::vector<const wchar_t*> Boxes;
        double Longer;
    } cases[] = {{Editor.Menus->BlurMenu, {}, 1},
                 {Editor.Menus->ReverbMenu, {L"AddTailBox"}, 1},
                 {Editor.Menus->DLStretchMenu, {L"AutoSliceBox", L"RandBox"}, 1.25}};
    for (const auto& c : cases) {
        TWAVSample loop(2, sfFloat32, 8 * 48000, true);
        loop.SampleRate = loop.StoredRate = 48000;
        loop.GenerateNoise(0, loop.Length - 1, true, 0.1f, 1);
        for (int i = 0; i < loop.Length; i++)
            for (int channel = 0; channel < 2; channel++)
                loop.SetSample(i, channel,
                               float(loop.GetSample(i, channel) * std::exp(-(i % 12000) / 2000.0) * (i + 1) / 96000));
        Editor.SetSample(&loop);
        Editor.SelectFrames(first, first + count - 1);
        Editor.AmpMaps.Map(1).SetConstant(0.5f);
        Editor.AmpMaps.Map(1).Prepare();
        std::unique_ptr<TWAVSample> played;
        Steps steps = {[] { Click(L"ResetBtn"); }};
        for (const wchar_t* const box : c.Boxes) steps.push_back([=] { Click(box); });
        steps.push_back([&] {
            if (c.Longer > 1) Set(L"TimeMulWheel", Round(10000 * std::log2(c.Longer)));
            Click(L"PrevBtn");
        });
        steps.push_back([&] {
            played = std::move(Preview);
            Click(L"OkBtn");
        });
        EXPECT_TRUE(UseTool(c.Tool, steps));
        ASSERT_TRUE(played);
        EXPECT_NEAR(played->Length, count * c.Longer, 10);
        for (int i = 0; i < count * 3 / 4; i++)  // its end fades out
            ASSERT_NEAR(played->GetSample(i, 1), loop.GetSample(first + i, 1), 1e-5) << i;
        EXPECT_GT(played->GetPeak(0, count / 2), 0.01f);
        Editor.SetSample(nullptr);
    }
}

// The reverb brings the sample to its impulse's rate, and hears a second of what follows.
TEST_F(AudioTools, APreviewEndsWithTheSelectionAtAnyRate) {
    SetEditorDataFolder(ExtractFilePath(ParamStr(0)) + L"Data");
    for (const double rate : {8000, 48000}) {
        Editor.SetSample(nullptr);
        Sample->SampleRate = Sample->StoredRate = rate;
        Editor.SetSample(Sample.get());
        Editor.SelectFrames(Round(2 * rate), Round(3 * rate) - 1);
        const auto preview = [] {
            Click(L"AddTailBox");
            Set(L"DelayWheel", -1000);
            Click(L"PrevBtn");
        };
        EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[] { Click(L"ResetBtn"); }, preview,
                                                       [&] {
                                                           ASSERT_TRUE(Preview);
                                                           EXPECT_NEAR(Preview->FramesToMs(Preview->Length), 1000, 1);
                                                           TypeKey(VK_ESCAPE);
                                                       }}));
    }
}

TEST_F(AudioTools, TheSpaceBarPreviewsUnlessTheUserTypes) {
    const TEditorMenus& menus = *Editor.Menus;
    Sample->Tempo = 120;  // for the claw machine
    const TModalScript::TStep space = [&] {
        Preview.reset();
        TypeKey(VK_SPACE);
    };
    const TModalScript::TStep cancel = [] { TypeKey(VK_ESCAPE); };
    for (TMenuItem* const command : {menus.AmpMenu, menus.BlurMenu, menus.ReverbMenu, menus.EqualizeMenu,
                                     menus.ClawMachineMenu, menus.StretchMenu, menus.DLStretchMenu})
        EXPECT_TRUE(
            UseTool(command, {space, [&] { EXPECT_TRUE(Preview) << StringToUtf8(command->Caption()); }, cancel}));
    const auto field = []() -> TQuickEdit& { return Find<TQuickEdit>(L"TimeEdit"); };
    EXPECT_TRUE(UseTool(menus.StretchMenu, {[] { TypeKey(VK_TAB); },
                                            [&] {
                                                EXPECT_TRUE(field().Focused());
                                                space();
                                            },
                                            [&] {
                                                EXPECT_FALSE(Preview);
                                                EXPECT_EQ(field().Text(), L" ");
                                            },
                                            cancel}));
}

struct LiveTools : TToolTest {
    const std::unique_ptr<TMMap> Map = CreateEnvelope<TMMap>();
    std::unique_ptr<TMenuItem, TFreeComponent> Command{Create<TMenuItem>(nullptr)};

    LiveTools() {
        Map->SetConstant(0.8f);
        Map->Prepare();
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(Map.get());
        Command->OnClick = Bind<&LiveTools::Run>(this);
    }
    ~LiveTools() override { Editor.SetEnvelope(nullptr); }
    void Run(TObject*) { ShowTool<TLowerForm>(Editor); }
    float Value() const { return Map->Points[0].Value; }
};

TEST_F(LiveTools, EachChangeStartsFromTheCurveThatWasThere) {
    const int steps = Editor.Undo->UndoCount();
    const auto use = [&](int end) {
        EXPECT_TRUE(UseTool(Command.get(), {[&] {
                                                EXPECT_FLOAT_EQ(Value(), 0.6f) << "shown at once";
                                                Set(L"AmountWheel", 40);
                                                Set(L"AmountWheel", 50);
                                                EXPECT_FLOAT_EQ(Value(), 0.6f) << "waits for the last change";
                                            },
                                            [] {}, [] {},
                                            [&, end] {
                                                EXPECT_FLOAT_EQ(Value(), 0.4f);
                                                TypeKey(end);
                                            }}));
    };
    use(VK_ESCAPE);
    EXPECT_EQ(Value(), 0.8f);
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);
    use(VK_RETURN);
    EXPECT_FLOAT_EQ(Value(), 0.4f);
    Editor.Undo->Undo();
    EXPECT_EQ(Value(), 0.8f);
}

// The host may destroy the window before the dialog's loop has ended.
TEST_F(LiveTools, NothingIsLeftWhenTheHostHidesTheEditor) {
    EXPECT_TRUE(UseTool(Command.get(), {[&] {
                            EXPECT_FLOAT_EQ(Value(), 0.6f);
                            EndNestedLoops(Editor);
                            EXPECT_EQ(Value(), 0.8f);
                            Editor.SetEnvelope(nullptr);
                        }}));
    EXPECT_EQ(Value(), 0.8f);
}

}  // namespace
