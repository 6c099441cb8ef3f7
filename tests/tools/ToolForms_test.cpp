#include "tools/ToolForms.h"

#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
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
