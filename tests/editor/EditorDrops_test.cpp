// Files dropped on the editor by another program, which is this one, started again.
#include "editor/EditorDrops.h"

#include <ole2.h>

#include <filesystem>
#include <fstream>

#include "controls/text/QuickLabels.h"
#include "editor/EditorWindow.h"
#include "formats/MIDIFileParser.h"
#include "formats/WAVFiles.h"
#include "support/User.h"
#include "ui/DropSourceEx.h"

namespace {

// ---- The other program: drags a file to a point of the screen. What it is to do stands in its environment.
const wchar_t* const variables[] = {L"DRAG_FILE", L"DRAG_X", L"DRAG_Y", L"DRAG_MOVES"};
enum { File, X, Y, Moves };

String Variable(int index) {
    wchar_t text[MAX_PATH] = {};
    GetEnvironmentVariableW(variables[index], text, MAX_PATH);
    return text;
}

TEST(FileDragger, DISABLED_Program) {
    const TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetBorderStyle(TFormBorderStyle::None);
    form->SetBounds(10, 500, 60, 60);
    form->Show();
    Pump(100);
    const TOwned<TDropFileSource> source(Create<TDropFileSource>(nullptr));
    source->Files = {Variable(File)};
    source->DragTypes = Variable(Moves).empty() ? TDragTypes{dtCopy, dtMove} : TDragTypes{dtMove};
    MoveMouse(40, 530);
    PressMouse();
    const int x = StrToIntDef(Variable(X), 0), y = StrToIntDef(Variable(Y), 0);
    const TUser hand(InFront(form->Handle(), {[=] { MoveMouse((40 + x) / 2, (530 + y) / 2); }, [=] { MoveMouse(x, y); },
                                              [] { ReleaseMouse(); }}));
    const TDragResult result = source->Execute();
    _exit(result);
}

struct EditorDrops : TEditorWindowTest {
    const std::filesystem::path Folder = std::filesystem::temp_directory_path() / "halvorin dropped files";
    String Status;

    EditorDrops() {
        std::filesystem::create_directories(Folder);
        TWAVSample dropped(1, sfInt16, 24000, true);
        dropped.SampleRate = dropped.StoredRate = 24000;
        SaveWAVFile(dropped, In(L"dropped.wav"));
        Editor.OnShowHint = Bind<&EditorDrops::ShowHint>(this);
    }
    ~EditorDrops() override {
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(nullptr);
        std::filesystem::remove_all(Folder);
    }
    void ShowHint(TObject*, const String& text) {
        if (!text.starts_with(L"^^")) Status = text;  // not where the mouse is, which may still be moving
    }
    String In(const wchar_t* name) const { return (Folder / name).wstring(); }

    // What the source was told.
    int Drop(const wchar_t* file, bool moves = false) const {
        const TPoint target =
            Editor.EnvVisual->ClientToScreen({Editor.EnvVisual->Width() / 2, Editor.EnvVisual->Height() / 2});
        const String values[] = {In(file), IntToStr(target.X), IntToStr(target.Y), moves ? L"1" : L""};
        for (int i = 0; i < 4; i++) SetEnvironmentVariableW(variables[i], values[i].c_str());
        wchar_t program[MAX_PATH];
        GetModuleFileNameW(nullptr, program, MAX_PATH);
        String command =
            L"\"" + String(program) + L"\" --gtest_also_run_disabled_tests --gtest_filter=FileDragger.DISABLED_Program";
        STARTUPINFOW startup{};
        startup.cb = sizeof startup;
        PROCESS_INFORMATION process{};
        if (!CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup,
                            &process)) {
            ADD_FAILURE() << "the other program doesn't start: " << GetLastError();
            return drUnknown;
        }
        // One that hangs would hold the mouse during the next drop.
        if (!PumpUntil([&] { return WaitForSingleObject(process.hProcess, 0) == WAIT_OBJECT_0; })) {
            ADD_FAILURE() << "the drag doesn't end";
            TerminateProcess(process.hProcess, drUnknown);
        }
        DWORD result = drUnknown;
        GetExitCodeProcess(process.hProcess, &result);
        CloseHandle(process.hThread);
        CloseHandle(process.hProcess);
        return int(result);
    }
};

TEST_F(EditorDrops, ReplaceOrExtendTheSample) {
    Editor.SetSample(Sample.get());
    EXPECT_EQ(Drop(L"dropped.wav"), drDropCopy);
    EXPECT_EQ(Sample->Length, 24000);
    EXPECT_EQ(Sample->SampleRate, 24000);
    Editor.Undo->Undo();
    ASSERT_EQ(Sample->Length, 480000);

    // Wine doesn't always tell targets of the keys that are held.
    TDropFileTarget& target = Editor.Drops->DropFileTarget;
    target.Files = {In(L"dropped.wav")};
    target.Allowed = DROPEFFECT_COPY | DROPEFFECT_MOVE;
    DWORD effect = DROPEFFECT_MOVE;
    target.OnGetDropEffect({ssShift}, {}, effect);
    target.OnDrop({ssShift}, {}, effect);
    EXPECT_EQ(effect, DWORD(DROPEFFECT_COPY)) << "Shift must not move the file away";
    EXPECT_EQ(Sample->Length, 480000 + 48000);
    ASSERT_EQ(Sample->RegionCount(), 5);
    EXPECT_EQ(Sample->GetRegion(4)->SampleStart, 480000) << "a marker where it begins";
    EXPECT_NEAR(Editor.SelEnd, Editor.View->SamplesToTime(528000), 1e-6);
    EXPECT_TRUE(std::filesystem::exists(Folder / "dropped.wav"));
}

TEST_F(EditorDrops, AFileThatCannotBeUsedStaysWhereItIs) {
    Editor.SetSample(Sample.get());
    std::ofstream(Folder / "broken.wav") << "RIFF, or so it says";
    std::ofstream(Folder / "notes.mid") << "MThd";
    Drop(L"broken.wav", true);
    EXPECT_EQ(Status, L"Error while loading the file.");
    EXPECT_EQ(Drop(L"notes.mid"), drCancel);
    EXPECT_EQ(Status, L"notes.mid can't be loaded. This kind of file isn't supported.");
    EXPECT_EQ(Sample->Length, 480000);
    EXPECT_TRUE(std::filesystem::exists(Folder / "broken.wav"));

    EnableWindow(Form->Handle(), FALSE);  // a dialog is open
    EXPECT_EQ(Drop(L"dropped.wav"), drCancel);
    EnableWindow(Form->Handle(), TRUE);
    EXPECT_EQ(Sample->Length, 480000);

    Drop(L"dropped.wav", true);  // by a source that only lets its files be moved
    EXPECT_EQ(Sample->Length, 24000);
    EXPECT_FALSE(std::filesystem::exists(Folder / "dropped.wav"));
}

TEST_F(EditorDrops, AimingAtARegionKeepsTheSelection) {
    static int first, last;
    const auto usual = FitIntoSelection;
    FitIntoSelection = [](TMEnvEditor& editor, std::unique_ptr<TWAVSample>) { editor.GetSelectionFrames(first, last); };
    Sample->SetLoop(300000, 339999);
    Editor.SetSample(Sample.get());
    Pump(100);
    TDropFileTarget& target = Editor.Drops->DropFileTarget;
    const TPoint beside = {10, Editor.EnvVisual->Height() / 2};
    const auto flagOf = [&](int region) {
        for (const TWAVVisRegion& visible : Editor.Painter->VisRegions())
            if (visible.Index == region) return TPoint{visible.StartRect.Left + 1, visible.StartRect.Top + 2};
        return TPoint{};
    };
    const auto dragOver = [&](TPoint p, TShiftState shift = {}) {
        DWORD effect = DROPEFFECT_COPY;
        target.OnGetDropEffect(shift, Editor.ScreenToClient(Editor.EnvVisual->ClientToScreen(p)), effect);
    };
    const auto expectSelection = [&](int from, int to) {
        EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
        EXPECT_EQ(first, from);
        EXPECT_EQ(last, to);
    };
    const auto enter = [&] {
        Editor.SelectFrames(1000, 1999);
        target.Files = {In(L"dropped.wav")};
        target.OnEnter(nullptr);
        dragOver(flagOf(1));
        expectSelection(96000, 119999);
    };
    enter();
    dragOver(flagOf(LoopIndex));
    expectSelection(300000, 339999);
    dragOver(beside);
    expectSelection(1000, 1999);
    dragOver(flagOf(1));
    dragOver(flagOf(1), {ssShift});
    expectSelection(1000, 1999);
    dragOver(flagOf(1));
    target.OnLeave(nullptr);
    expectSelection(1000, 1999);

    DWORD effect = DROPEFFECT_COPY;
    for (const bool onFlag : {true, false}) {
        enter();
        if (!onFlag) dragOver(beside);
        first = -1;
        target.OnDrop({}, {}, effect);
        EXPECT_EQ(first, -1) << "the source has to wait";
        Pump();
        EXPECT_EQ(first, onFlag ? 96000 : 1000);
        target.OnLeave(nullptr);
        expectSelection(onFlag ? 96000 : 1000, onFlag ? 119999 : 1999);
    }

    enter();
    Sample->DeleteRegions(AllRegionKinds);
    dragOver(beside, {ssCtrl});
    expectSelection(1000, 1999);  // there is no region around it
    FitIntoSelection = usual;
}

TEST_F(EditorDrops, AudioGivesACurveItsLevel) {
    const auto curve = CreateEnvelope<TMEnvelope>();
    Editor.SetEnvelope(curve.get());
    SaveWAVFile(*Sample, In(L"saw.wav"));
    EXPECT_EQ(Drop(L"saw.wav"), drDropCopy);
    EXPECT_GT(curve->ValueAt(10), 0.2);
    EXPECT_NEAR(curve->TotalLength(), 20, 0.5) << "beats of half a second";
}

TEST(MIDIScores, TurnIntoPoints) {
    TMidiTrack track;
    for (const int time : {480, 960}) {
        auto& note = track.AddEvent<TChannelEvent>();
        note.Time = time;
        note.Status = 0x90;
        note.Data1 = uint8_t(time / 8);
        note.Data2 = 100;
    }
    const auto curve = CreateEnvelope<TMEnvelope>();
    CurveFromScore(*curve, track, 480, true);
    EXPECT_NEAR(curve->ValueAt(1.5), 0.5, 1e-6);
    EXPECT_NEAR(curve->ValueAt(2.5), 1, 1e-6) << "60 semitones higher";
    CurveFromScore(*curve, track, 0xE728, true);  // 25 frames of 40 ticks: milliseconds
    EXPECT_NEAR(curve->TotalLength(), 1.92, 1e-9);
    CurveFromScore(*curve, track, 480, false);
    EXPECT_NEAR(curve->ValueAt(1), 1, 1e-6);
    EXPECT_NEAR(curve->ValueAt(1.999), 0, 0.01);
}

}  // namespace
