// Files of the editor, through its own dialogs.
#include "editor/EditorFiles.h"

#include <filesystem>
#include <fstream>

#include "controls/text/QuickLabels.h"
#include "core/FileTools.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorWindow.h"
#include "editor/ExportOptions.h"
#include "formats/SmpLoader.h"
#include "formats/WAVFiles.h"
#include "graphics/DIB.h"
#include "support/DiskFaults.h"
#include "support/User.h"

namespace {

std::function<void()> Press(int key) {
    return [=] { TypeKey(key); };
}
std::function<void()> Name(const String& name) {
    return [=] {
        TypeKey(VK_END);
        TypeKey(VK_HOME, VK_SHIFT);
        TypeText(name);
        TypeKey(VK_RETURN);
    };
}

struct EditorFiles : TEditorWindowTest {
    // EDITOR_FILES=FOLDER keeps the files, for other programs to look at.
    const char* const Kept = getenv("EDITOR_FILES");
    const std::filesystem::path Folder =
        Kept ? std::filesystem::path(Kept) : std::filesystem::temp_directory_path() / "halvorin editor files";
    std::vector<String> Messages;
    String Status, ShownName;

    EditorFiles() {
        if (!Kept) std::filesystem::remove_all(Folder);
        std::filesystem::create_directories(Folder);
        SetEditorDataFolder(Folder.wstring());
        EditorFolder(emSample) = Folder.wstring();
        ShowMessage = [this](const String& body, const String& caption, unsigned) {
            Messages.push_back(caption + L"|" + body);
            return IDOK;
        };
        Editor.OnShowHint = Bind<&EditorFiles::ShowHint>(this);
        PumpAfterInput = false;
    }
    ~EditorFiles() override {
        PumpAfterInput = true;
        ShowMessage = ShowMessageWindow;
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(nullptr);
        if (!Kept) std::filesystem::remove_all(Folder);
    }
    void ShowHint(TObject*, const String& text) { Status = text; }
    void ShowName(TObject*, TMEUpdate) { ShownName = Editor.Sample->GetDisplayName(); }
    String In(const wchar_t* name) const { return (Folder / name).wstring(); }
};

TEST_F(EditorFiles, SavesInEveryFormat) {
    Editor.SetSample(Sample.get());
    Sample->SetLoop(1000, 200000);
    const struct {
        const wchar_t* File;
        bool HasOptions, HasRegions;
    } cases[] = {{L"plain.wav", false, true},
                 {L"pack.wv", true, true},
                 {L"lossy.mp3", true, false},
                 {L"lossy.ogg", true, false},
                 {L"free.flac", true, false}};
    for (const auto& c : cases) {
        Editor.SetOrigin({.Modified = true});
        {
            TUser::TSteps steps = {Name(c.File)};
            if (c.HasOptions) steps.push_back(Press(VK_RETURN));
            const TUser user(std::move(steps));
            Editor.Menus->SaveSampleMenu->Click();
        }
        TWAVSample saved;
        ASSERT_EQ(LoadSampleFile(saved, In(c.File)), lrOk) << c.File;
        EXPECT_NEAR(saved.Length, Sample->Length, 2500) << c.File;
        EXPECT_EQ(saved.SampleRate, 48000) << c.File;
        if (c.HasRegions) {
            EXPECT_EQ(saved.RegionCount(), 4) << c.File;
            EXPECT_EQ(saved.Loop.SampleEnd, 200000) << c.File;
        }
        EXPECT_EQ(Editor.Origin().Modified, c.HasOptions) << c.File;
    }
    EXPECT_EQ(Sample->FileName, In(L"plain.wav"));
    EXPECT_TRUE(Messages.empty());
}

TEST_F(EditorFiles, WhoEscapesTheOptionsKeepsHisCurvesAndWhatHeHasUndone) {
    Sample->ConvertFormat(1, sfInt16);
    Editor.SetSample(Sample.get());
    Editor.Commands->SelectAmpEnvelope(1);
    EditorFolder(Editor.EditMode) = Folder.wstring();
    Editor.Envelope->Points[0].Value = 0;
    Editor.Undo->SaveUndo(L"a step", ufProperties);
    Editor.Undo->Undo();
    const int steps = Editor.Undo->UndoCount();
    const struct {
        const wchar_t* File;
        int Filter;
    } cases[] = {{L"a.flac", 1}, {L"a.mp3", 1}, {L"a.ogg", 1}, {L"a.wv", 1}, {L"a.wav", 2}, {L"a", 2}};
    for (const auto& c : cases) {
        {
            const TUser user({Name(c.File), Press(VK_ESCAPE)});
            Editor.Files->SaveSampleAs(c.Filter);
        }
        EXPECT_TRUE(std::filesystem::is_empty(Folder)) << c.File;
        EXPECT_EQ(Editor.AmpMaps.NeutralState(2), 0) << c.File;
        EXPECT_EQ(Sample->Format, sfInt16) << c.File;
        EXPECT_EQ(Editor.Undo->UndoCount(), steps) << c.File;
        EXPECT_EQ(Editor.Undo->UndoPos(), 1) << c.File;
    }
    {
        const TUser user({Name(L"a.wv"), Press(VK_RETURN)});
        Editor.Menus->SaveSampleMenu->Click();
    }
    TWAVSample saved;
    ASSERT_EQ(LoadSampleFile(saved, In(L"a.wv")), lrOk);
    EXPECT_NEAR(saved.GetSample(0, 0), 0, 1e-5) << "the curve is in the file";
    EXPECT_GT(Editor.AmpMaps.NeutralState(2), 0);
}

TEST_F(EditorFiles, ASavedSampleGoesByItsNewName) {
    Editor.SetSample(Sample.get());
    Sample->Title = L"Hall";  // as many files have it
    SaveWAVFile(*Sample, In(L"hall.wav"));
    Sample->FileName = In(L"hall.wav");
    Editor.OnEndUpdate = Bind<&EditorFiles::ShowName>(this);
    ASSERT_TRUE(Editor.Files->SaveSampleFile(*Sample, In(L"cave.wav")));
    EXPECT_EQ(ShownName, L"cave");
    TWAVSample saved;
    ASSERT_EQ(LoadSampleFile(saved, In(L"cave.wav")), lrOk);
    EXPECT_EQ(saved.GetDisplayName(), L"cave");

    Sample->Title = L"My cave";  // given by the user
    for (const wchar_t* const name : {L"cave 3.wav", L"cave 4.wav"}) {
        ASSERT_TRUE(Editor.Files->SaveSampleFile(*Sample, In(name)));
        EXPECT_EQ(ShownName, L"My cave");
    }
}

// A project refers to the file of an unmodified sample, if that still holds it.
TEST_F(EditorFiles, AFileCountsForTheStateThatItHolds) {
    Editor.SetSample(Sample.get());
    ASSERT_TRUE(Editor.Files->SaveSampleFile(*Sample, In(L"hall.wav")));
    Editor.Undo->ClearUndo();
    Editor.Commands->SelectAmpEnvelope(1);
    Editor.Menus->VolMapFlipMenu->Click();
    Editor.Envelope->Points[0].Value = 0;  // nothing is left of the sample's start
    EXPECT_TRUE(Editor.Origin().IsInFile()) << "the curve lies over it";
    Editor.Commands->MixdownBeforeSave();
    ASSERT_TRUE(Editor.Files->SaveSampleFile(*Sample, In(L"hall.wav")));
    EXPECT_TRUE(Editor.Origin().IsInFile());
    for (int steps = 1; steps <= 2; steps++) {
        Editor.Undo->RestoreUndo(steps);
        EXPECT_FALSE(Editor.Origin().IsInFile()) << steps;
    }
    Editor.Undo->RestoreUndo(0);
    EXPECT_TRUE(Editor.Origin().IsInFile());
    TWAVSample foreign(1, sfInt16, 9, true);
    SaveWAVFile(foreign, In(L"HALL.wav"));  // by another program
    EXPECT_FALSE(Editor.Origin().IsInFile());
}

TEST_F(EditorFiles, SaysWhenAFolderRefusesWrites) {
    Editor.SetSample(Sample.get());
    Editor.SetOrigin({.Modified = true});
    Sample->FileName = In(L"old.wav");
    EXPECT_FALSE(Editor.Files->SaveSampleFile(*Sample, In(L"missing folder\\new.wav")));
    ASSERT_EQ(Messages.size(), 1u);
    EXPECT_EQ(Messages[0].find(L"Failed saving.|"), 0u);
    EXPECT_TRUE(Editor.Origin().Modified);
    EXPECT_EQ(Sample->FileName, In(L"old.wav"));
    EXPECT_NE(Status, L"Saved.");

    // An old file that another program holds can't be replaced, and stays.
    std::ofstream(Folder / "held.wav") << "old";
    {
        const TFileStream holder(In(L"held.wav"), fmOpenRead);
        EXPECT_FALSE(Editor.Files->SaveSampleFile(*Sample, In(L"held.wav")));
    }
    EXPECT_EQ(Messages.size(), 2u);
    EXPECT_EQ(std::filesystem::file_size(Folder / "held.wav"), 3u);
}

TEST_F(EditorFiles, RegionsStayInTheChosenFolder) {
    Editor.SetSample(Sample.get());
    Sample->GetRegion(0)->Name = "..\\..\\out:side";
    Sample->GetRegion(1)->Name = "R3";            // twice the same
    std::ofstream(Folder / "Kit.wav") << "mine";  // isn't written, so nobody is asked about it
    {
        const TUser user({Name(L"Kit.wav")});
        Editor.Menus->SaveRegions1Menu->Click();
    }
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(Folder)) {
        TWAVSample part;
        if (entry.path().filename().wstring().find(L"Kit - ") != 0) continue;
        ASSERT_EQ(LoadSampleFile(part, entry.path().wstring()), lrOk);
        EXPECT_EQ(part.Length, 24000);
        EXPECT_EQ(part.RegionCount(), 0);
        count++;
    }
    EXPECT_EQ(count, 4);
    EXPECT_EQ(std::filesystem::file_size(Folder / "Kit.wav"), 4u);
    EXPECT_EQ(Status, L"Saved.");
    EXPECT_EQ(Sample->RootNote, 60);
}

TEST_F(EditorFiles, ADamagedFileChangesNothing) {
    Editor.SetSample(Sample.get());
    std::ofstream(Folder / "broken.wav") << "RIFF, or so it says";
    EXPECT_FALSE(Editor.Files->LoadFile(In(L"broken.wav")));
    EXPECT_EQ(Status, L"Error while loading the file.");
    EXPECT_EQ(Sample->Length, 480000);
    EXPECT_EQ(Sample->RegionCount(), 4);

    Editor.SetSample(nullptr);
    const auto map = CreateEnvelope<TMMap>();
    const auto lfo = CreateEnvelope<TMLFO>();
    map->InsertPoint(0.25, 0.75f, 0);
    lfo->StreamFile(In(L"lfo.znv"), true);
    map->StreamFile(In(L"map.znv"), true);
    std::filesystem::copy_file(Folder / "map.znv", Folder / "cut.znv",
                               std::filesystem::copy_options::overwrite_existing);
    std::filesystem::resize_file(Folder / "cut.znv", 60);
    map->InsertPoint(0.5, 0.1f, 0);
    Editor.SetEnvelope(map.get());
    const int steps = Editor.Undo->UndoCount();
    for (const wchar_t* name : {L"lfo.znv", L"cut.znv"}) {
        EXPECT_FALSE(Editor.Files->LoadFile(In(name)));
        EXPECT_FALSE(Status.empty());
        EXPECT_EQ(map->Count(), 4);
    }
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);
    EXPECT_TRUE(Editor.Files->LoadFile(In(L"map.znv")));
    EXPECT_EQ(map->Count(), 3);
    Editor.Undo->Undo();
    EXPECT_EQ(map->Count(), 4);
}

TEST_F(EditorFiles, ACurveThatDoesNotFitOnTheDiskLeavesTheOldFile) {
    const auto map = CreateEnvelope<TMMap>();
    map->StreamFile(In(L"map.znv"), true);
    const auto size = std::filesystem::file_size(Folder / "map.znv");
    map->InsertPoint(0.25, 0.75f, 0);
    Editor.SetEnvelope(map.get());
    EditorFolder(Editor.EditMode) = Folder.wstring();
    {
        const TFullDisk disk(20);
        const TUser user({Name(L"map.znv"), Press('Y')});
        Editor.Files->StateFileDialog(true);
    }
    ASSERT_EQ(Messages.size(), 1u);
    EXPECT_NE(Messages[0].find(EOSError(ERROR_DISK_FULL).Message()), String::npos);
    EXPECT_EQ(std::filesystem::file_size(Folder / "map.znv"), size);
}

TEST_F(EditorFiles, StatesArePastedIntoCurvesOfTheirKind) {
    const auto map = CreateEnvelope<TMMap>();
    const auto other = CreateEnvelope<TMMap>();
    const auto lfo = CreateEnvelope<TMLFO>();
    map->InsertPoint(0.25, 0.75f, 0);
    Editor.SetEnvelope(map.get());
    Editor.Menus->CopyMenu->Click();
    Editor.SetEnvelope(lfo.get());
    EXPECT_FALSE(Editor.Files->CanPasteState());
    Editor.SetEnvelope(other.get());
    EXPECT_TRUE(Editor.Files->CanPasteState());
    Editor.Menus->PasteMenu->Click();
    EXPECT_EQ(other->Count(), 3);
}

TEST_F(EditorFiles, RecentFilesFollowTheirHeading) {
    Editor.SetSample(Sample.get());
    RecentFiles().assign(10, {});
    TMenuItem* const menu = Editor.Menus->FileMenu;
    auto* const foreign = Create<TQuickMenuItem>(&Editor);  // as the plug-in's window adds them
    menu->Add(foreign);
    const int before = menu->Count();
    AddRecentFile(In(L"b.wav"));
    AddRecentFile(In(L"-a.wav"));
    for (int i = 0; i < 2; i++) {
        menu->Click();
        ASSERT_EQ(menu->Count(), before + 2);
        const int heading = menu->IndexOf(Editor.Menus->LastFilesMenu);
        EXPECT_TRUE(Editor.Menus->LastFilesMenu->Visible());
        EXPECT_EQ(menu->Items(heading + 1)->Caption(), L"-a.wav");
        EXPECT_EQ(menu->Items(heading + 2)->Caption(), L"b.wav");
        EXPECT_EQ(menu->Items(menu->Count() - 1), foreign);
    }
    RecentFiles().assign(10, {});
}

TEST_F(EditorFiles, DraggedFilesAreNamedAfterWhatTheyHold) {
    Editor.SetSample(Sample.get());
    const auto name = [&] { return Editor.Files->ExportFileName(L"1/2"); };
    EXPECT_EQ(name(), SanitizeFileName(L"1/2") + L"_2");
    Sample->Title = L"a/b";
    EXPECT_EQ(name(), SanitizeFileName(L"a/b") + L"_2");
    Sample->FileName = L"C:\\Kick_2.wav";
    EXPECT_EQ(name(), L"Kick_3");
    Editor.SetSelection(Editor.View->SamplesToTime(48000), Editor.View->SamplesToTime(72000));
    EXPECT_EQ(name(), L"Kick_2 - R1_2");
}

TEST_F(EditorFiles, ThePictureShowsTheViewAndWhatItIs) {
    Editor.SetSample(Sample.get());
    Editor.View->SetMode(1);
    {
        const TUser user({Name(L"view.png")});
        Editor.Menus->SaveDisplayMenu->Click();
    }
    TDIB picture;
    picture.LoadFromPNGFile(In(L"view.png"));
    EXPECT_EQ(picture.GetWidth(), Editor.EnvVisual->Width());
    EXPECT_EQ(picture.GetHeight(), Editor.EnvVisual->Height() + 18);
}

// OPTION_PICTURES=PREFIX saves what the option dialogs look like.
TEST_F(EditorFiles, Pictures) {
    const char* const prefix = getenv("OPTION_PICTURES");
    if (!prefix) GTEST_SKIP();
    const auto take = [&](TForm& form, const wchar_t* name) {
        const TUser user({[&] {
                              Sleep(500);
                              RECT r;
                              GetWindowRect(form.WindowHandle(), &r);
                              SaveScreenshot(AnsiToString(prefix) + name + L".png",
                                             {int(r.left) - 8, int(r.top) - 8, int(r.right) + 8, int(r.bottom) + 8});
                          },
                          Press(VK_ESCAPE)});
        form.ShowModal();
    };
    Editor.SetSample(Sample.get());
    const wchar_t* const names[] = {L"Ogg", L"WavPack", L"FLAC"};
    for (const auto mode : {TMEOggOptionsForm::OggVorbis, TMEOggOptionsForm::WavPack, TMEOggOptionsForm::FLAC}) {
        const TOwned<TMEOggOptionsForm> form(Create<TMEOggOptionsForm>(Application));
        form->Setup(Editor, mode);
        take(*form, names[mode]);
    }
    const TOwned<TMEMP3OptionsForm> form(Create<TMEMP3OptionsForm>(Application));
    form->Setup(Editor);
    take(*form, L"MP3");
}

}  // namespace
