// The editor's frame in a window: what it shows, its edits, selection, layout and play positions.
#include "editor/MEnvEditor.h"

#include <cmath>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorFolders.h"
#include "EditorWindow.h"
#include "formats/WAVFiles.h"
#include "ui/WallpaperPanels.h"

struct MEnvEditor : TEditorWindowTest {
    struct TCall {
        bool IsEnd;
        int Flags;
        bool operator==(const TCall&) const = default;
    };
    std::vector<TCall> Calls;
    String Status;
    void BeginUpdate(TObject*, TMEUpdate flags) { Calls.push_back({false, flags}); }
    void EndUpdate(TObject*, TMEUpdate flags) { Calls.push_back({true, flags}); }
    void ShowHint(TObject*, const String& text) { Status = text; }
    void FailBegin(TObject*, TMEUpdate) { throw EOutOfMemory(); }

    void Listen() {
        Editor.OnBeginUpdate = Bind<&MEnvEditor::BeginUpdate>(this);
        Editor.OnEndUpdate = Bind<&MEnvEditor::EndUpdate>(this);
        Editor.OnShowHint = Bind<&MEnvEditor::ShowHint>(this);
        Calls.clear();
    }
};

TEST_F(MEnvEditor, TheOwnerHearsOfEveryEditTwiceWhateverHappens) {
    Listen();
    try {
        const TEditorEdit outer(Editor, MEUpdate_Selection);
        EXPECT_FALSE(Editor.Origin().Modified);
        const TEditorEdit inner(Editor, MEUpdate_Waveform);
        throw EOutOfMemory();
    } catch (const EOutOfMemory&) {
    }
    EXPECT_TRUE(Editor.Origin().Modified);
    EXPECT_EQ(Calls, (std::vector<TCall>{{false, 0x200}, {false, 0x80}, {true, 0x80}, {true, 0x200}}));
    Editor.OnBeginUpdate = Bind<&MEnvEditor::FailBegin>(this);
    EXPECT_THROW(TEditorEdit(Editor, MEUpdate_Points), EOutOfMemory);
    EXPECT_EQ(Editor.EditDepth(), 0) << "an edit that the owner refused never began";
}

TEST_F(MEnvEditor, ASampleFillsTheView) {
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Editor.View->TotalTime, 20);
    EXPECT_EQ(Editor.View->TimeToPixel(0), 0);
    EXPECT_EQ(Editor.View->TimeToPixel(20), Editor.EnvVisual->Width());
    EXPECT_EQ(Editor.View->LevelToPixel(1), 0);
    EXPECT_EQ(Editor.View->LevelToPixel(0), Editor.EnvVisual->Height() - 1);
    EXPECT_EQ(Editor.View->ValueText(axTime, 3), L"1:500");
    EXPECT_EQ(Editor.View->ValueText(axTime, 99), L"10:000");

    Editor.View->ZoomTo(2, 2 + 1e-9);
    Editor.TimeScroller->StopSmoothing(true);
    EXPECT_NEAR(1 / Editor.View->SamplesPerPixel, 16, 0.01) << "the closest zoom";

    Sample->IsLoop = true;
    Sample->Tempo = 120;
    Editor.View->Refresh();
    EXPECT_TRUE(Editor.View->TempoMode);
    Sample->Tempo = 1000;
    Editor.View->Refresh();
    EXPECT_FALSE(Editor.View->TempoMode);
}

TEST_F(MEnvEditor, TheFirstFramesOfASampleAreShownAsAWhole) {
    CopyToClipboard(*Sample, 0, Sample->Length - 1);
    const TEditorMenus& menus = *Editor.Menus;
    for (TQuickMenuItem* const command :
         {menus.WPasteMenu, menus.WMPasteMenu, menus.WEMPasteMenu, menus.WSilenceMenu}) {
        TWAVSample empty(1, sfFloat32, 0, true);
        Editor.SetSample(&empty);
        Editor.Commands->WDelMenuClick(command);
        EXPECT_GT(empty.Length, 10000);
        EXPECT_EQ(Editor.TimeScroller->Position(), 0);
        EXPECT_NEAR(Editor.TimeScroller->SelLength(), Editor.View->TotalTime, 1e-9);
        Editor.SetSample(nullptr);
    }
}

TEST_F(MEnvEditor, WhoSeesAllOfASampleSeesWhatAnEditAdds) {
    Editor.SetSample(Sample.get());
    const auto insert = [&] {
        Editor.SelectFrames(0, 47999);
        Editor.Commands->WDelMenuClick(Editor.Menus->WSilenceMenu);
        Editor.TimeScroller->StopSmoothing(true);
    };
    insert();
    EXPECT_EQ(Editor.View->TotalTime, 22);
    EXPECT_EQ(Editor.TimeScroller->Position(), 0);
    EXPECT_EQ(Editor.TimeScroller->SelLength(), 22);
    Editor.View->ZoomTo(5, 22);  // all but the start
    insert();
    EXPECT_EQ(Editor.TimeScroller->Position(), 5);
    EXPECT_EQ(Editor.TimeScroller->SelLength(), 17);
    Editor.Undo->RestoreUndo(2);
    EXPECT_EQ(Editor.TimeScroller->SelLength(), 20);
}

TEST_F(MEnvEditor, AZoomedViewStaysOnTheSoundWhenItIsTrimmed) {
    Editor.SetSample(Sample.get());
    constexpr struct {
        double Start, Length, NewStart, NewLength;
    } views[] = {{9, 1, 0, 1}, {10, 1, 1, 1}, {5, 1, 0, 1}, {15, 1, 2, 1}, {9, 4, 0, 3}};
    for (const auto& view : views) {
        Editor.View->ZoomTo(view.Start, view.Start + view.Length);
        Editor.SetSelection(9, 12);
        Editor.Commands->WDelMenuClick(Editor.Menus->WTrimMenu);
        EXPECT_EQ(Editor.View->TotalTime, 3);
        EXPECT_EQ(Editor.TimeScroller->Position(), view.NewStart);
        EXPECT_EQ(Editor.TimeScroller->SelLength(), view.NewLength);
        Editor.Undo->Undo();
        EXPECT_EQ(Editor.TimeScroller->Position(), view.Start);
    }
}

TEST_F(MEnvEditor, NothingRemainsOfADetachedSample) {
    Editor.SetSample(Sample.get());
    Editor.SetSelection(1, 2);
    Editor.SetSample(nullptr);
    Sample.reset();
    Form->SetClientSize(500, 150);
    Editor.Repaint();
    Pump();
    int first, last;
    EXPECT_FALSE(Editor.GetSelectionFrames(first, last));
    Editor.SelectNextRegion(1);
    EXPECT_EQ(Editor.RegionPosFrom(1, 1), -1);
    EXPECT_EQ(Editor.Envelope, nullptr);

    Sample = MakeTestSample();
    Sample->SampleRate = 0;
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Editor.Sample, nullptr) << "a sample without a rate has no times";
}

TEST_F(MEnvEditor, SelectionsAreOrderedAndReadAsFrames) {
    Editor.SetSample(Sample.get());
    Listen();
    Editor.SetSelection(7, 3);
    EXPECT_EQ(Editor.SelStart, 3);
    EXPECT_EQ(Editor.SelEnd, 7);
    int first, last;
    EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(first, 72000);
    EXPECT_EQ(last, 167999);
    Editor.ShowSelectionStatus();
    EXPECT_EQ(Status, L"^^2:000^1:500 to 3:500");
    Editor.SetSelection(5, 5);
    EXPECT_FALSE(Editor.HasSelection());
    EXPECT_FALSE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(last, 479999);
}

TEST_F(MEnvEditor, NothingBehindTheEndIsSelected) {
    Editor.SetSample(Sample.get());
    int first, last;
    Editor.SetSelection(-3, 1000);
    EXPECT_EQ(Editor.SelStart, 0);
    EXPECT_EQ(Editor.SelEnd, 20);
    Editor.SelectFrames(100000, 300000);
    for (const int length : {200000, 100000}) {
        Sample->SetLength(length);
        Editor.View->Refresh();
        EXPECT_EQ(Editor.GetSelectionFrames(first, last), length > 100000);
        EXPECT_EQ(last, length - 1);
    }
}

TEST_F(MEnvEditor, RegionsAreWalkedThroughRoundTheEnds) {
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Editor.CurrentRegion(), NoRegion);
    for (const int region : {0, 1, 2, 3, 0}) {
        Editor.SelectNextRegion(1);
        EXPECT_EQ(Editor.CurrentRegion(), region);
    }
    Editor.SelectNextRegion(-1);
    EXPECT_EQ(Editor.CurrentRegion(), 3);
    EXPECT_EQ(Editor.SelStart, 8);
    EXPECT_EQ(Editor.SelEnd, 9);
    Editor.SetSelection(4, 5);
    EXPECT_EQ(Editor.CurrentRegion(), 1) << "selected by hand";
    EXPECT_EQ(Editor.RegionPosFrom(4.1, 1), 6);
    EXPECT_EQ(Editor.RegionPosFrom(20, 1), 2);
    EXPECT_EQ(Editor.RegionPosFrom(0, 1), 2) << "from the start it finds the first one";
    EXPECT_EQ(Editor.RegionPosFrom(20, -1), 8) << "and from the end the last one";
    EXPECT_EQ(Editor.RegionPosFrom(4.1, -1), 2) << "one that has just begun is left";
    EXPECT_EQ(Editor.RegionPosFrom(5.9, 0), 6) << "the nearest";
    for (TWAVRegion& region : Sample->Regions) region.Kind = rkLoop;  // as a file may say
    EXPECT_EQ(Editor.RegionPosFrom(5.9, 0), 2);
}

TEST_F(MEnvEditor, TimesSnapToWhatTheUserChose) {
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Editor.View->SnapTime(1.23, {}), 1.23);
    const double pixel = Editor.View->TimePerPixel;
    const TShiftState alt{ssAlt};  // turns the button's state round
    Editor.View->SetSnapKind(1);
    EXPECT_EQ(Editor.View->SnapTime(4 + 11.5 * pixel, alt), 4);
    EXPECT_EQ(Editor.View->SnapTime(4 - 12.5 * pixel, alt), 4 - 12.5 * pixel);
    EXPECT_EQ(Editor.View->SnapTime(5 + 2 * pixel, alt), 5) << "the end of a region";
    EXPECT_EQ(Editor.View->SnapTime(20 - pixel, alt), 20);
    Editor.View->SetSnapKind(2);
    EXPECT_DOUBLE_EQ(Editor.View->TimeToSamples(Editor.View->SnapTime(1.000013, alt)), 24000);
    Editor.View->SetSnapKind(0);
    const double step = Editor.View->Axes[axTime].GridStep;
    EXPECT_DOUBLE_EQ(Editor.View->SnapTime(3.3 * step, alt), 3 * step);
}

TEST_F(MEnvEditor, TheViewKeepsAMiddleRow) {
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Editor.GlobalPanel->Top(), 158);
    EXPECT_EQ(Editor.TimeScroller->Height(), 19);
    EXPECT_EQ(Editor.TimeScroller->Top(), 139);
    EXPECT_EQ(Editor.EnvVisual->Height(), 139);
    Editor.SetBounds(0, 0, 714, 174);
    EXPECT_EQ(Editor.TimeScroller->Height(), 18);
    EXPECT_EQ(Editor.EnvVisual->Height(), 139);
    Editor.ViewScrollerAbove = true;
    Editor.LayoutTimeScroller();
    EXPECT_EQ(Editor.TimeScroller->Top(), -1);
    EXPECT_EQ(Editor.EnvVisual->Top(), 17);
}

TEST_F(MEnvEditor, EnvelopesWithoutALengthCanGrow) {
    const auto envelope = CreateEnvelope<TMEnvelope>();
    envelope->ClearPoints();
    envelope->AddPoint(0, 0, 0);
    envelope->AddPoint(10, 1, 0);
    envelope->Prepare();
    Editor.SetEnvelope(envelope.get());
    EXPECT_TRUE(Editor.EnvPanel->Visible());
    EXPECT_EQ(Editor.TimeScroller->MoveMax(), 12.5);
    envelope->SetPoint(1, 0.5, 1, false);
    Editor.View->UpdateScrollRanges();
    EXPECT_EQ(Editor.TimeScroller->MoveMax(), 2);

    const auto map = CreateEnvelope<TMMap>();
    map->FixedLength = 3;
    map->Flags = 0;
    Editor.SetEnvelope(map.get());
    EXPECT_FALSE(Editor.TimeScroller->Visible());
    EXPECT_EQ(Editor.View->TimeToPixel(3), Editor.EnvVisual->Width() - 1) << "the last point can be seen";
    Editor.SetEnvelope(nullptr);
}

TEST_F(MEnvEditor, TheViewFollowsThePlayCursor) {
    Editor.SetSample(Sample.get());
    Editor.View->ZoomTo(5, 7);
    Editor.TimeScroller->StopSmoothing(true);
    Editor.Markers->ShowCursor(6, 0xFFFFFF);
    ASSERT_EQ(Editor.Markers->List.size(), 1u);
    Editor.Markers->Follow(6, false);
    EXPECT_EQ(Editor.TimeScroller->Position(), 5) << "well inside";
    Editor.Markers->Follow(6.8, false);
    EXPECT_NEAR(Editor.TimeScroller->Position(), 6.8 - 2 * 0.625, 1e-6);
    Editor.Markers->Follow(4, false);
    EXPECT_NEAR(Editor.TimeScroller->Position(), 4 - 2 * 0.125, 1e-6);
    Editor.Markers->Follow(10, true);
    EXPECT_NEAR(Editor.TimeScroller->GetShownPosition(), 9, 1e-6);
    Editor.Markers->Remove(-1);
    EXPECT_TRUE(Editor.Markers->List.empty());
}

TEST_F(MEnvEditor, SettingsComeBackAndDamagedOnesDoNoHarm) {
    Editor.SettingsPath = L"Software\\Corvane\\Tests\\Editor\\";
    Editor.SetSample(Sample.get());
    Editor.ViewLoop = false;
    Editor.SpecMaxBands = 4096;
    Editor.TimeFormat = 0;
    Editor.GradientName = L"Ice";
    Editor.LoadSaveSettings(true);
    Editor.ViewLoop = true;
    Editor.SpecMaxBands = 64;
    Editor.TimeFormat = -1;
    Editor.GradientName.clear();
    Editor.LoadSaveSettings(false);
    EXPECT_FALSE(Editor.ViewLoop);
    EXPECT_EQ(Editor.SpecMaxBands, 4096);
    EXPECT_EQ(Editor.TimeFormat, 0);
    EXPECT_EQ(Editor.GradientName, L"Ice");
    Editor.SpecMaxBands = -5;
    Editor.TimeFormat = 77;
    Editor.LoadSaveSettings(true);
    Editor.LoadSaveSettings(false);
    EXPECT_EQ(Editor.SpecMaxBands, 1024);
    EXPECT_EQ(Editor.TimeFormat, -1);
}

TEST_F(MEnvEditor, TheWheelZoomsAroundTheMouse) {
    Editor.SetSample(Sample.get());
    const TPoint corner = Editor.EnvVisual->ClientToScreen({0, 0});
    MoveMouse(corner.X + 200, corner.Y + 50);
    const double below = Editor.View->PixelToTime(200);
    TurnWheel(3);
    Editor.TimeScroller->StopSmoothing(true);
    EXPECT_NEAR(Editor.TimeScroller->SelLength(), 20 * std::exp2(-3 * 3 * 0.075), 1e-6);
    EXPECT_NEAR(Editor.View->PixelToTime(200), below, 2 * Editor.View->TimePerPixel);
    TurnWheel(-3);
    Editor.TimeScroller->StopSmoothing(true);
    EXPECT_NEAR(Editor.TimeScroller->SelLength(), 20, 1e-6);
}

TEST_F(MEnvEditor, ZoomCommandsShowTheSelection) {
    Editor.SetSample(Sample.get());
    Editor.SetSelection(4, 6);
    const TOwned<TQuickMenuItem> item(Create<TQuickMenuItem>(nullptr));
    const auto shown = [&](int command) {
        item->Tag = command;
        Editor.View->ZoomCommand(item.get());
        Editor.TimeScroller->StopSmoothing(true);
        return std::pair(Editor.TimeScroller->Position(), Editor.TimeScroller->SelLength());
    };
    EXPECT_EQ(shown(3), std::pair(4.0, 2.0));
    EXPECT_NEAR(shown(1).second, 2 * std::exp2(0.225), 1e-9);
    EXPECT_NEAR(shown(0).first, 4, 1e-9);
    EXPECT_NEAR(shown(5).first + shown(5).second / 2, 6, 1e-9);
    EXPECT_NEAR(Editor.View->SamplesPerPixel, 0.5, 1e-9);
    EXPECT_EQ(shown(2), std::pair(0.0, 20.0));
}
