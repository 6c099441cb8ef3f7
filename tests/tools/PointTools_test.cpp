#include "tools/PointTools.h"

#include "controls/buttons/QuickBtn.h"
#include "editor/EditorFolders.h"
#include "tools/ToolWindow.h"

namespace {

std::unique_ptr<TMEnvelope> MakeCurve(std::initializer_list<float> values) {
    auto curve = CreateEnvelope<TMEnvelope>();
    curve->ClearPoints();
    for (const float value : values) curve->AddPoint(curve->Points.empty() ? 0 : 1, value, 0);
    curve->ClearMarkers();
    curve->Prepare();
    return curve;
}

TEST(PointTools, LevelsAreScaledAroundTheCentre) {
    const struct {
        TLevelScaling Scaling;
        float Expected[4];  // of 0, 0.25, 0.6, 1
    } cases[] = {
        {{}, {0, 0.25f, 0.6f, 1}},
        {{.Center = 0.3}, {0, 0.25f, 0.6f, 1}},
        {{.Center = 0.5, .Factor = -1}, {1, 0.75f, 0.4f, 0}},
        {{.Factor = 2}, {0, 0.5f, 1, 1}},
        {{.Center = 1, .Factor = 0.5, .Offset = -0.25}, {0.25f, 0.375f, 0.55f, 0.75f}},
        {{.Tension = 0.5}, {0, 0.597233f, 0.902676f, 1}},   // 1 - ((t + 1)^(1 - y) - 1) / t with t = 1001^0.5 - 1
        {{.Tension = -0.5}, {0, 0.044769f, 0.226697f, 1}},  // ((t + 1)^y - 1) / t
    };
    for (const auto& c : cases) {
        const auto curve = MakeCurve({0, 0.25f, 0.6f, 1});
        ScaleLevels(*curve, c.Scaling);
        for (size_t i = 0; i < 4; i++)
            EXPECT_NEAR(curve->Points[i].Value, c.Expected[i], 1e-5)
                << "centre " << c.Scaling.Center << " factor " << c.Scaling.Factor << " tension " << c.Scaling.Tension;
    }
}

TEST(PointTools, SmoothingAndFiltersSoftenAStep) {
    const auto impulse = CreateEnvelope<TMMap>();
    impulse->SetConstant(1);
    impulse->Prepare();
    const auto step = [] {
        auto curve = MakeCurve({0, 0, 1, 1});
        curve->Points[2].Delta = 0;
        curve->Prepare();
        return curve;
    };
    const auto smooth = step(), filtered = step(), early = step(), narrow = step();
    SmoothCurve(*smooth, {.Attack = 0.3, .Release = 0.3, .Decimation = 0});
    EXPECT_GT(smooth->ValueAt(0.95), 0.02);
    EXPECT_LT(smooth->ValueAt(1.05), 0.98);
    // An even impulse of 250 ms makes a straight ramp as long, around the step. A time unit is half a second.
    FilterCurve(*filtered, *impulse, {.Width = 0.5, .Decimation = 0});
    FilterCurve(*early, *impulse, {.Width = 0.5, .Offset = -1, .Decimation = 0});
    for (const double at : {-0.3, -0.2, -0.1, 0.0, 0.1, 0.2, 0.3}) {
        EXPECT_NEAR(filtered->ValueAt(1 + at), std::clamp(0.5 + at * 2, 0.0, 1.0), 0.01) << at;
        EXPECT_NEAR(early->ValueAt(0.75 + at), std::clamp(0.5 + at * 2, 0.0, 1.0), 0.01) << at;
    }
    FilterCurve(*narrow, *impulse, {.Width = 0, .Decimation = 0});
    EXPECT_NEAR(narrow->ValueAt(0.99), 0, 1e-6);
    EXPECT_NEAR(narrow->ValueAt(1.01), 1, 1e-6);
}

struct PointToolForms : TToolTest {
    const std::unique_ptr<TMEnvelope> Curve = MakeCurve({0, 0.9f, 0.55003f, 0.2f, 0.7f, 0.05f});
    PointToolForms() {
        wchar_t program[MAX_PATH] = {};
        GetModuleFileNameW(nullptr, program, MAX_PATH);
        SetEditorDataFolder(ExtractFilePath(program) + L"Data");
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(Curve.get());
    }
    ~PointToolForms() override { Editor.SetEnvelope(nullptr); }
    std::vector<uint8_t> Bytes() const {
        TMemoryStream stream;
        Curve->StreamData(stream, true);
        return {stream.Memory(), stream.Memory() + stream.GetSize()};
    }
};

// Whatever was tried in between: Cancel leaves no trace, and Accept gives what the last settings alone give.
TEST_F(PointToolForms, OnlyTheLastSettingsCount) {
    const TEditorMenus& menus = *Editor.Menus;
    const struct {
        TMenuItem* Command;
        const wchar_t* Slider;
        int Value;
    } tools[] = {{menus.ScaleLevelsMenu, L"MulWheel", 4000},
                 {menus.DecimateMenu, L"AmtWheel", 700},
                 {menus.SmoothUpMenu, L"AttWheel", 300},
                 {menus.EnvFilterMenu, L"WidthWheel", 400}};
    const auto before = Bytes();
    for (const auto& tool : tools) {
        const auto use = [&](std::initializer_list<int> values, int key) {
            Steps steps;
            for (const int value : values) steps.push_back([&tool, value] { Set(tool.Slider, value); });
            steps.push_back([] { Sleep(60); });
            steps.push_back([key] { TypeKey(key); });
            EXPECT_TRUE(UseTool(tool.Command, std::move(steps))) << StringToUtf8(tool.Slider);
        };
        use({0, 1000, 333}, VK_ESCAPE);
        EXPECT_EQ(Bytes(), before);
        use({900, 0, 20, 1000, tool.Value}, VK_RETURN);
        const auto tried = Bytes();
        EXPECT_NE(tried, before);
        Editor.Undo->Undo();
        EXPECT_EQ(Bytes(), before);
        use({tool.Value}, VK_RETURN);
        EXPECT_EQ(Bytes(), tried);
        Editor.Undo->Undo();
    }
}

TEST_F(PointToolForms, AttackAndReleaseMoveTogetherWhileLinked) {
    EXPECT_TRUE(UseTool(Editor.Menus->SmoothUpMenu, {[] {
                                                         Set(L"AttWheel", 200);
                                                         EXPECT_EQ(Find<TCustomSelector>(L"DecWheel").Value(), 200);
                                                         Set(L"DecSlopeWheel", 100);
                                                         EXPECT_EQ(Find<TCustomSelector>(L"AttSlopeWheel").Value(),
                                                                   100);
                                                         Click(L"LinkBox");
                                                     },
                                                     [] {
                                                         Set(L"DecWheel", 700);
                                                         EXPECT_EQ(Find<TCustomSelector>(L"AttWheel").Value(), 200);
                                                         TypeKey(VK_ESCAPE);
                                                     }}));
}

}  // namespace
