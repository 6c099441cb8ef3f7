// Wheels, boxes and commands of curves in the editor.
#include "editor/EnvelopeCommands.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "core/ClipboardTools.h"
#include "editor/EditorWindow.h"
#include "support/ModalScript.h"

// Changes curves through the editor's wheels, boxes and menus, and checks the curve itself and the
// text of the hint. Edit makes a curve, shows it and keeps it alive in Curve; EditMap builds on it
// with three known points. Menu commands for a point take its index from MenuPoint, and ClickItem
// opens the options menu before it clicks, as a user would. Some wheels are set and their handler
// is called directly, others are dragged with the real mouse.
struct EnvelopeCommands : TEditorWindowTest {
    TEnvelopeCommands& Commands = *Editor.Envelopes;
    String Status;
    std::unique_ptr<TCustomMEnvelope> Curve;

    EnvelopeCommands() { Editor.OnShowHint = Bind<&EnvelopeCommands::TakeHint>(this); }
    ~EnvelopeCommands() override {
        // The editor must let go of the curve first: Curve is destroyed before the window, which
        // belongs to the base class.
        Editor.SetEnvelope(nullptr);
        Editor.SetSample(nullptr);
    }
    void TakeHint(TObject*, const String& text) { Status = text; }

    template <class T>
    T& Edit() {
        auto curve = CreateEnvelope<T>();
        T& result = *curve;
        // The editor gets the new curve before the old one is freed by the assignment below, so it
        // doesn't point to a deleted one in between. The reference stays valid, because only the
        // ownership moves.
        Editor.SetEnvelope(curve.get());
        Curve = std::move(curve);
        Pump();
        return result;
    }
    TMMap& EditMap() {
        auto& map = Edit<TMMap>();
        map.FixedLength = 4;
        map.ClearPoints();
        // The first argument is the distance from the point before, so the points lie at 0, 1 and
        // 4, the whole fixed length.
        map.AddPoint(0, 0.2f, 0);
        map.AddPoint(1, 0.8f, 0);
        map.AddPoint(3, 0.4f, 0);
        map.Prepare();
        Editor.AttachEnvelope(&map);
        return map;
    }
    void Click(TControl* control) {
        const TPoint p = control->ClientToScreen({control->Width() / 2, control->Height() / 2});
        ClickAt(p.X, p.Y);
    }
    void ClickItem(TMenuItem* item) {
        Editor.Menus->EnvOptionsMenu->DoPopup(nullptr);
        item->Click();
    }
};

TEST_F(EnvelopeCommands, WheelsStretchTheSectionsOfAnEnvelope) {
    auto& envelope = Edit<TMEnvelope>();
    Editor.EnvAttWheel->SetValue(64);
    Commands.EnvAttWheelChange(Editor.EnvAttWheel);
    EXPECT_EQ(envelope.Parameters[0], 64);
    // 128 stands for 100 %, so 64 is half.
    EXPECT_EQ(Status, L"50.00%");
    Editor.EnvSusWheel->SetValue(64);
    // The same handler serves several wheels and tells by the sender which parameter to change.
    Commands.EnvAttWheelChange(Editor.EnvSusWheel);
    EXPECT_EQ(envelope.Parameters[2], 64);
    EXPECT_EQ(Status, L"50%");

    const TPoint wheel = Editor.EnvRelWheel->ClientToScreen({9, 9});
    MoveMouse(wheel.X, wheel.Y);
    PressMouse();
    EXPECT_EQ(Editor.Mouse->ActiveWheelTag, 3);
    MoveMouse(wheel.X, wheel.Y - 30);
    ReleaseMouse();
    EXPECT_EQ(Editor.Mouse->ActiveWheelTag, -1);
    EXPECT_GT(envelope.Parameters[3], 128);
}

TEST_F(EnvelopeCommands, BoxesAndFlagsOfAnLFO) {
    auto& lfo = Edit<TMLFO>();
    const int before = lfo.SettingsFlags;
    ClickItem(Editor.Menus->LFOBipolarTensionMenu);
    // Comparing with ^ works whatever the flag was at first, and shows that no other flag has
    // changed.
    EXPECT_EQ(lfo.SettingsFlags, before ^ TCustomMEnvelope::esfWholeRange);
    ClickItem(Editor.Menus->LFOBipolarTensionMenu);
    EXPECT_EQ(lfo.SettingsFlags, before);
    ClickItem(Editor.Menus->LFOFrozenMenu);
    EXPECT_TRUE(lfo.SettingsFlags & TCustomMEnvelope::esfFrozen);
    ClickItem(Editor.Menus->LFOFrozenMenu);
    EXPECT_FALSE(lfo.SettingsFlags & TCustomMEnvelope::esfFrozen);
    EXPECT_TRUE(lfo.SettingsFlags & TCustomMEnvelope::esfGlobal);

    const bool wasEnabled = lfo.Enabled;
    Click(Editor.LFOEnableBtn);
    EXPECT_EQ(bool(lfo.Enabled), !wasEnabled);
    Editor.LFOSpeedWheel->SetValue(30000);
    Commands.LFOTensionWheelChange(Editor.LFOSpeedWheel);
    EXPECT_EQ(lfo.Speed, 30000);
    EXPECT_EQ(Status.substr(0, 7), L"Phase: ");
}

TEST_F(EnvelopeCommands, ASmoothCurveGoesThroughTheOldOne) {
    auto& map = EditMap();
    ClickItem(Editor.Menus->EnvSmoothResetMenu);
    ASSERT_GT(map.Count(), 4);
    for (int i = 1; i < map.Count() - 1; i++) {
        // The old curve is two straight lines, from 0.2 to 0.8 and on to 0.4. At t = 2.5, for
        // instance, 0.8 - 0.4 * 1.5 / 3 = 0.6 is expected. The first and last points are compared
        // below.
        const double t = map.PointTime(i), expected = t <= 1 ? 0.2 + 0.6 * t : 0.8 - 0.4 * (t - 1) / 3;
        EXPECT_NEAR(map.Points[size_t(i)].Value, expected, 1e-5) << t;
        EXPECT_EQ(map.Points[size_t(i)].Shape, esSmooth);
    }
    EXPECT_EQ(map.Points.front().Value, 0.2f);
    EXPECT_EQ(map.Points.back().Value, 0.4f);
    EXPECT_NEAR(map.TotalLength(), 4, 1e-9);
    ClickItem(Editor.Menus->EnvResetMenu);
    EXPECT_TRUE(map.IsDefault());
}

TEST_F(EnvelopeCommands, APointIsChangedByItsMenu) {
    auto& map = EditMap();
    Commands.MenuPoint = 1;
    TEditorMenus& menus = *Editor.Menus;
    CopyNumberToClipboard(0.25);
    menus.PointMenu->DoPopup(nullptr);
    // The caption counts from one, MenuPoint from zero.
    EXPECT_EQ(menus.PointSepMenu->Caption(), L"-Point 2/3");
    EXPECT_EQ(menus.PtPasteValueMenu->Caption(), L"&Paste value (25%)");
    EXPECT_TRUE(menus.PtCurve0Menu->Checked());
    menus.PtPasteValueMenu->Click();
    menus.PtCurve3Menu->Click();
    EXPECT_EQ(map.Points[1].Value, 0.25f);
    EXPECT_EQ(map.Points[1].Shape, esStairs);
    menus.PtDeleteMenu->Click();
    EXPECT_EQ(map.Count(), 2);
    menus.PtCurve4Menu->Click();  // the point of an old menu is now the last one
    // Two points are left, so index 2 is just past the end and the command must do nothing.
    Commands.MenuPoint = 2;
    menus.PtDeleteMenu->Click();  // and this one is gone
    EXPECT_EQ(map.Count(), 2);
}

TEST_F(EnvelopeCommands, ATypedValueStaysWithinTheCurve) {
    const auto& map = EditMap();
    Commands.MenuPoint = 1;
    for (const auto& [typed, expected] : {std::pair(L"1000", 1.0f), {L"-3", 0.0f}, {L"25", 0.25f}}) {
        // The click returns only when the dialog is closed, so the script that types into it has
        // to be ready before. Input is in percent: 25 becomes 0.25, while 1000 and -3 end at the
        // limits 1 and 0.
        const TModalScript script({[&] { TypeText(typed); }, [] { TypeKey(VK_RETURN); }}, [] { return false; });
        Editor.Menus->PtTypeInValueMenu->Click();
        EXPECT_EQ(map.Points[1].Value, expected);
    }
}

TEST_F(EnvelopeCommands, SustainAndLoopAreMarkedAtPoints) {
    const auto envelope = CreateEnvelope<TMEnvelope>();
    // A new envelope has a first point already, so these are points 1 to 3.
    for (int i = 0; i < 3; i++) envelope->AddPoint(1, 0.5f, 0);
    envelope->Prepare();
    Editor.SetEnvelope(envelope.get());
    TEditorMenus& menus = *Editor.Menus;
    Commands.MenuPoint = 0;
    menus.PointMenu->DoPopup(nullptr);
    EXPECT_FALSE(menus.PtCurve0Menu->Enabled() || menus.PtCurve0Menu->Checked())
        << "no segment ends at the first point";
    const auto mark = [&](TQuickMenuItem* item, int point) {
        Commands.MenuPoint = point;
        // The menu is opened anew for each mark, so that its items match the point chosen just
        // before.
        menus.PointMenu->DoPopup(nullptr);
        item->Click();
    };
    mark(menus.PtSusLoopMenu, 1);
    mark(menus.PtSusMenu, 3);
    EXPECT_EQ(envelope->LoopStart, 1);
    EXPECT_EQ(envelope->LoopEnd, 3);
    mark(menus.PtSusMenu, 3);  // takes the mark off again
    EXPECT_EQ(envelope->LoopEnd, -1);
    // This envelope is local and dies before the fixture's destructor runs, so the editor has to
    // drop it here.
    Editor.SetEnvelope(nullptr);
}

// Half a second each at 1, 2, 3 and 4 s: without a tempo a second lasts two units.
TEST_F(EnvelopeCommands, PointsOfALaneAtRegions) {
    Editor.SetSample(Sample.get());
    Editor.AttachEnvelope(&Editor.AmpMaps.Map(1));
    Commands.VolMapAddPointsMenuClick(nullptr);
    EXPECT_EQ(Editor.Envelope->Count(), 2) << "nothing is selected";
    Commands.VolMapAddPointsRMenuClick(nullptr);
    // Each of the four regions adds three points, at its start, middle and end, to the two of the
    // empty lane: 2 + 4 * 3 = 14. R1 lasts from 1 to 1.5 s, which is 2 to 3 in units of the curve.
    ASSERT_EQ(Editor.Envelope->Count(), 14);
    EXPECT_NEAR(Editor.Envelope->PointTime(1), 2, 1e-9);
    EXPECT_NEAR(Editor.Envelope->PointTime(2), 2.5, 1e-9);
    EXPECT_NEAR(Editor.Envelope->PointTime(3), 3, 1e-9);
    Commands.CancelAmpEnvelopes();
    EXPECT_EQ(Editor.AmpMaps.NeutralState(15), 2);
}
