// Commands on audio, and the history that takes them back.
#include <windows.h>

#include <cfloat>
#include <filesystem>
#include <fstream>
#include <random>

#include "controls/scrolling/QuickScroller.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "editor/EditorParts.h"
#include "EditorWindow.h"
#include "formats/WAVFiles.h"
#include "support/DiskFaults.h"
#include "support/GuardedBytes.h"
#include "vcl/Clipbrd.h"

namespace {

// All that a user would miss.
struct TSnapshot {
    std::vector<uint8_t> Frames;
    int Channels, Format;
    double Rate, FineTune, Tempo;
    int RootNote;
    bool PingPong, IsLoop;
    String Title;
    TWAVRegions Regions;
    TWAVRegion Loop;
    std::vector<float> Lanes;

    explicit TSnapshot(TMEnvEditor& editor) {
        const TWAVSample& s = *editor.Sample;
        Frames.assign(s.FramePtr(0), s.FramePtr(s.Length));
        Channels = s.Channels, Format = s.Format, Rate = s.SampleRate, FineTune = s.FineTune, Tempo = s.Tempo;
        RootNote = s.RootNote, PingPong = s.PingPongLoop, IsLoop = s.IsLoop, Title = s.Title;
        Regions = s.Regions, Loop = s.Loop;
        Loop.CueId = 0;  // writing a file numbers them
        for (TWAVRegion& region : Regions) region.CueId = 0;
        for (int i = 0; i < TEditVol::NumMaps; i++)
            for (const TMEnvPoint& point : editor.AmpMaps.Map(i).Points) {
                Lanes.push_back(float(point.Delta));
                Lanes.push_back(point.Value);
            }
    }
    bool operator==(const TSnapshot&) const = default;
};

std::unique_ptr<TWAVSample> MakeMusic(int channels, int format, int length, int seed) {
    auto sample = std::make_unique<TWAVSample>(channels, sfFloat32, length, true);
    sample->SampleRate = sample->StoredRate = 44100.5;  // no file can hold that
    std::minstd_rand random{unsigned(seed)};
    for (int i = 0; i < length; i++)
        for (int c = 0; c < channels; c++)
            sample->SetSample(i, c, float(0.5 * std::sin(i * 0.03) + 0.2 * (double(random()) / 2147483647 - 0.5)));
    sample->ConvertFormat(channels, format);
    sample->RootNote = 60;
    sample->FineTune = -30;
    sample->Title = L"Täst";
    sample->SetLoop(length / 4, length / 2);
    sample->PingPongLoop = true;
    for (int i = 0; i < 5; i++) {
        sample->AddRegion("R" + std::to_string(i), i * length / 5, i % 2 ? MarkerEnd : (i + 1) * length / 5 - 10);
        sample->Regions.back().Time = i;
    }
    return sample;
}

struct EditorCommands : TEditorWindowTest {
    const TOwned<TMenuItem> Item{Create<TMenuItem>(nullptr)};
    String Status;

    EditorCommands() {
        Show(MakeMusic(2, sfFloat32, 20000, 1));
        Editor.OnShowHint = Bind<&EditorCommands::ShowHint>(this);
    }
    ~EditorCommands() override {
        Editor.OnShowHint = {};
        Editor.SetSample(nullptr);
        ThreadProgress() = {};
    }
    void ShowHint(TObject*, const String& text) {
        if (!text.starts_with(L"^^")) Status = text;  // not where the mouse is
    }

    void Show(std::unique_ptr<TWAVSample> sample) {
        Editor.SetSample(nullptr);
        Sample = std::move(sample);
        Editor.SetSample(Sample.get());
        Editor.Undo->ClearUndo();
    }
    void Select(int first, int last) {
        Editor.SetSelection(Editor.View->SamplesToTime(first), Editor.View->SamplesToTime(last + 1));
    }
    TObject* Tag(int tag) {
        Item->Tag = tag;
        return Item.get();
    }
    void EditMenu(int tag) { Editor.Commands->WDelMenuClick(Tag(tag)); }
    void Tool(int tag) { Editor.Commands->NormalizeMenuClick(Tag(tag)); }
    std::vector<float> Values(int channel = 0) const {
        std::vector<float> values;
        for (int i = 0; i < Sample->Length; i++) values.push_back(Sample->GetSample(i, channel));
        return values;
    }
    void DrawLane(int lane, std::vector<std::pair<double, float>> points) {
        TVolMap& map = Editor.AmpMaps.Map(lane);
        map.ClearPoints();
        for (const auto& [part, value] : points) map.AddPointAtTime(part * Editor.View->TotalTime, value, 0);
        map.Prepare();
    }
};

using TCommand = std::function<void(EditorCommands&)>;

// Every command that changes something, but for those that open a menu or a dialog.
std::vector<TCommand> AllCommands() {
    std::vector<TCommand> commands;
    for (int tag = 0; tag < ecCount; tag++)
        if (tag != ecCopy && tag != ecPasteMixSpectral)
            commands.push_back([tag](EditorCommands& t) { t.EditMenu(tag); });
    for (int tag = 0; tag < wcCount; tag++) commands.push_back([tag](EditorCommands& t) { t.Tool(tag); });
    for (const auto handler : {&TEditorRegions::AddDownbeatMenuClick, &TEditorRegions::DelRegionsMenuClick,
                               &TEditorRegions::RegionsToWMenuClick, &TEditorRegions::AutoRoughMenuClick,
                               &TEditorRegions::ZXCheckRegionsMenuClick, &TEditorRegions::NormalizeRegionsMenuClick,
                               &TEditorRegions::DeclickInRegionsMenuClick, &TEditorRegions::AutoRenameRegionsMenuClick,
                               &TEditorRegions::GridSmallMenuClick})
        commands.push_back([handler](EditorCommands& t) { (t.Editor.Regions.get()->*handler)(t.Tag(2)); });
    commands.push_back([](EditorCommands& t) { t.Editor.Commands->MixdownAmpEnvelopes(true); });
    commands.push_back([](EditorCommands& t) { t.Editor.Commands->ScratchMenuClick(nullptr); });
    return commands;
}

}  // namespace

TEST_F(EditorCommands, AnySeriesOfCommandsCanBeUndoneCompletely) {
    std::mt19937 random(7);
    const auto below = [&](int n) { return int(random() % unsigned(n)); };
    const std::vector<TCommand> commands = AllCommands();
    const String folder = Editor.Undo->TempFolder;
    for (int round = 0; round < 24; round++) {
        SCOPED_TRACE(round);
        Show(MakeMusic(1 + round % 2, round / 2 % 2, 15000, round));
        Editor.SetCrossfadeEditing(round / 4 % 2);
        Editor.Undo->TempFolder = round % 8 == 7 ? L"Z:\\dev\\null\\" : folder;
        CopyToClipboard(*MakeMusic(2 - round / 4 % 2, sfInt16, 3000, 99), 0, 2999);
        DrawLane(1, {{0, 0.5f}, {0.4, 1.0f}, {1, 0.2f}});
        const TSnapshot original(Editor);
        std::vector<TSnapshot> states = {original};
        while (Editor.Undo->UndoCount() < 19) {
            const int first = below(std::max(Sample->Length, 1));
            if (below(3)) Select(first, first + below(5000));
            const int steps = Editor.Undo->UndoCount();
            commands[size_t(below(int(commands.size())))](*this);
            if (Sample->Length > 200000) EditMenu(ecTrim);
            if (Editor.Undo->UndoCount() == steps) continue;
            ASSERT_EQ(Editor.EditDepth(), 0);
            ASSERT_LE(Editor.SelEnd, Editor.View->SamplesToTime(Sample->Length)) << "nobody would see it";
        }
        const TSnapshot final(Editor);
        Editor.Undo->RestoreUndo(100);
        EXPECT_TRUE(TSnapshot(Editor) == original);
        Editor.Undo->RestoreUndo(0);
        EXPECT_TRUE(TSnapshot(Editor) == final) << "and done again";
    }
    Editor.Undo->TempFolder = folder;
}

TEST_F(EditorCommands, ACommandThatRunsOutOfMemoryChangesNothing) {
    const std::vector<TCommand> commands = AllCommands();
    CopyToClipboard(*MakeMusic(1, sfInt16, 3000, 99), 0, 2999);
    int failures = 0;
    for (size_t i = 0; i < commands.size(); i++) {
        for (int n = 1, hasFailed = 1; hasFailed; n++) {
            SCOPED_TRACE(std::to_string(i) + ", allocation " + std::to_string(n));
            ASSERT_LT(n, 2000);
            Show(MakeMusic(2, sfInt16, 5000, 1));
            DrawLane(1, {{0, 0.5f}, {0.4, 1.0f}, {1, 0.2f}});
            Select(1000, 2500);
            const TSnapshot original(Editor);
            bool isTold = false;
            {
                const FailingAllocation failing(n, 4000);
                try {
                    commands[i](*this);
                } catch (const std::exception&) {
                    isTold = true;
                }
                hasFailed = failing.HasFailed();
            }
            failures += isTold;
            ASSERT_EQ(Editor.EditDepth(), 0);
            if (isTold) {
                ASSERT_TRUE(TSnapshot(Editor) == original);
            }
            Editor.Undo->RestoreUndo(100);
            ASSERT_TRUE(TSnapshot(Editor) == original) << "undone";
        }
    }
    EXPECT_GT(failures, 50);
}

TEST_F(EditorCommands, AFullDiskIsToldAndCostsNoStep) {
    const TSnapshot original(Editor);
    {
        const TFullDisk disk(1000);
        Tool(wcNormalize);
        Tool(wcFadeIn);
        EXPECT_EQ(Status.find(L"The disk is full."), 0u);
        Tool(wcLossyNormalize);  // tells its gain, too
        Pump();
        EXPECT_EQ(Status.find(L"The disk is full."), 0u) << StringToUtf8(Status);
        Editor.Undo->RestoreUndo(3);
        EXPECT_TRUE(TSnapshot(Editor) == original);
        Editor.Undo->RestoreUndo(0);
    }
    Editor.Undo->RestoreUndo(3);
    EXPECT_TRUE(TSnapshot(Editor) == original) << "with room again";
}

TEST_F(EditorCommands, AnUndoFileThatCantBeReadLosesNothing) {
    namespace fs = std::filesystem;
    Editor.Undo->TempFolder = GetTempFolder() + L"Undo test\\";
    fs::create_directory(Editor.Undo->TempFolder);
    Tool(wcNormalize);
    const TSnapshot changed(Editor);
    {
        const TBrokenDisk broken;
        EXPECT_THROW(Editor.Undo->Undo(), std::exception);
    }
    EXPECT_TRUE(TSnapshot(Editor) == changed);
    EXPECT_EQ(Editor.Undo->UndoPos(), 0);
    EXPECT_EQ(Editor.EditDepth(), 0);
    Editor.Undo->ClearUndo();
    EXPECT_TRUE(fs::is_empty(Editor.Undo->TempFolder)) << "files go with their steps";
    fs::remove_all(Editor.Undo->TempFolder);
}

TEST_F(EditorCommands, UndoTogglesAndTheHistoryKeepsTwentySteps) {
    TUndoHistory& undo = *Editor.Undo;
    String undoText, backText;
    undo.GetUndoRedoNames(undoText, backText);
    EXPECT_EQ(undoText + backText, L"");
    undo.Undo();
    EXPECT_EQ(undo.LastUndoName, L"Nothing to undo");

    Tool(wcReverse);
    Tool(wcInvert);
    undo.GetUndoRedoNames(undoText, backText);
    EXPECT_EQ(undoText, L"Undo reverse polarity");
    EXPECT_EQ(backText, L"");
    undo.Undo();
    EXPECT_EQ(undo.LastUndoName, L"^^Level 2/3^Undone reverse polarity");
    undo.GetUndoRedoNames(undoText, backText);
    EXPECT_EQ(undoText, L"Redo reverse polarity");
    EXPECT_EQ(backText, L"Undo reverse");
    undo.Undo();
    EXPECT_EQ(undo.UndoPos(), 0);
    undo.RestoreUndo(99);
    EXPECT_EQ(undo.UndoPos(), 2);
    Tool(wcSwapChannels);
    EXPECT_EQ(undo.UndoCount(), 2) << "a new step drops those that were undone";

    Select(5, 10);
    undo.SaveUndo(L"select", ufView);
    undo.SaveUndo(L"select", ufView);
    EXPECT_EQ(undo.UndoCount(), 3) << "the same selection twice is one step";
    for (int i = 0; i < 30; i++) undo.SaveUndo(L"x", ufProperties);
    EXPECT_EQ(undo.UndoCount(), 20);

    Editor.NoAudioUndo = true;
    Tool(wcReverse);
    EXPECT_EQ(undo.UndoCount(), 20) << "a small sample";
    Show(std::make_unique<TWAVSample>(1, sfInt16, 8388608, true));
    Tool(wcDeclickOut);
    EXPECT_EQ(undo.UndoCount(), 2);
    Show(std::make_unique<TWAVSample>(1, sfInt16, 8388609, true));
    Tool(wcDeclickOut);
    EXPECT_EQ(undo.UndoCount(), 1);
}

TEST_F(EditorCommands, SelectingNeverCostsAChange) {
    TUndoHistory& undo = *Editor.Undo;
    const TSnapshot original(Editor);
    Tool(wcReverse);
    const TSnapshot reversed(Editor);
    const auto select = [&] {
        for (int i = 0; i < 25; i++) {
            undo.SaveUndo(L"select", ufView);
            Select(i, i + 100);
        }
    };
    select();
    EXPECT_EQ(undo.UndoCount(), 7) << "the last few";
    for (int back = 1; back <= 5; back++) {
        int first, last;
        undo.RestoreUndo(back);
        Editor.GetSelectionFrames(first, last);
        EXPECT_EQ(first, 24 - back);
    }
    undo.RestoreUndo(100);
    EXPECT_TRUE(TSnapshot(Editor) == original);
    select();
    undo.RestoreUndo(0);
    EXPECT_TRUE(TSnapshot(Editor) == reversed) << "what was undone can still be done again";
    for (int i = 0; i < 19; i++) undo.SaveUndo(L"x", ufProperties);
    select();
    EXPECT_EQ(undo.UndoItemAt(undo.UndoCount() - 1)->Name, L"reverse");
}

TEST_F(EditorCommands, AStepHoldsWhatItsChangeReplaced) {
    TUndoHistory& undo = *Editor.Undo;
    constexpr int bytesPerFrame = 8;
    Select(5000, 5999);
    Tool(wcReverse);
    EXPECT_EQ(undo.UndoItemAt(0)->AudioSize(), 1000 * bytesPerFrame);
    Select(2000, 2999);
    EditMenu(ecDelete);
    EXPECT_LE(undo.UndoItemAt(0)->AudioSize(), 1000 * bytesPerFrame);
    undo.Undo();
    EXPECT_EQ(undo.UndoItemAt(0)->AudioSize(), 0) << "doing it again brings nothing";
    undo.Undo();
    undo.MostBytes = 5000 * bytesPerFrame;
    Select(0, 3999);
    Tool(wcReverse);
    EXPECT_EQ(undo.UndoCount(), 2) << "the oldest ones have made room";
}

TEST_F(EditorCommands, AFailureCostsNoStepOfTheHistory) {
    TUndoHistory& undo = *Editor.Undo;
    const TSnapshot original(Editor);
    const auto fail = [&] {
        EXPECT_THROW(undo.EditAudio(L"x", 0, MEUpdate_All,
                                    [&] {
                                        Sample->DeleteFrames(5, 10);
                                        throw EOutOfMemory();
                                    }),
                     EOutOfMemory);
    };
    for (int i = 0; i < 19; i++) Tool(i % 2 ? wcReverse : wcInvert);
    const TSnapshot final(Editor);
    fail();
    EXPECT_EQ(undo.UndoCount(), 20) << "the oldest one is still there";
    undo.RestoreUndo(2);
    fail();
    EXPECT_EQ(undo.UndoPos(), 2);
    undo.RestoreUndo(0);
    EXPECT_TRUE(TSnapshot(Editor) == final) << "what was undone can still be done again";
    undo.RestoreUndo(100);
    EXPECT_TRUE(TSnapshot(Editor) == original);
}

TEST_F(EditorCommands, AFailureIsTakenBackWithoutAHistory) {
    Editor.NoAudioUndo = true;
    Show(std::make_unique<TWAVSample>(1, sfInt16, 8388609, true));
    Sample->SetSample(7, 0, 0.5f);
    const TSnapshot original(Editor);
    EXPECT_THROW(Editor.Undo->EditAudio(L"x", 0, MEUpdate_All,
                                        [&] {
                                            Sample->DeleteFrames(5, 10);
                                            throw EOutOfMemory();
                                        }),
                 EOutOfMemory);
    EXPECT_TRUE(TSnapshot(Editor) == original);
}

TEST_F(EditorCommands, TheEditMenuMovesFramesWhereTheUserExpects) {
    const auto frames = [](std::initializer_list<float> values) {
        auto sample = std::make_unique<TWAVSample>(1, sfFloat32, int(values.size()), false);
        std::copy(values.begin(), values.end(), sample->FloatPtr());
        return sample;
    };
    constexpr int none = -1;
    const struct {
        int Tag, First, Last;
        std::vector<float> Expected;
    } cases[] = {
        {ecCut, 1, 2, {.1f, .4f, .5f}},
        {ecDelete, 0, 0, {.2f, .3f, .4f, .5f}},
        {ecDelete, none, 0, {}},
        {ecTrim, 1, 2, {.2f, .3f}},
        {ecClear, 1, 2, {.1f, 0, 0, .4f, .5f}},
        {ecInsertSilence, 1, 2, {.1f, 0, 0, .2f, .3f, .4f, .5f}},
        {ecInsertSilence, none, 0, {.1f, .2f, .3f, .4f, .5f, 0, 0, 0, 0, 0}},
        {ecPasteInsert, 1, 2, {.1f, .8f, .9f, .2f, .3f, .4f, .5f}},
        {ecPasteInsert, none, 0, {.1f, .2f, .3f, .4f, .5f, .8f, .9f}},
        {ecPasteReplace, none, 0, {.8f, .9f, .3f, .4f, .5f}},
        {ecPasteReplace, 4, 4, {.1f, .2f, .3f, .4f, .8f, .9f}},
        {ecPasteMix, 1, 1, {.1f, .2f + .8f, .3f + .9f, .4f, .5f}},
        {ecDeleteAfterLoop, none, 0, {.1f, .2f, .3f, .4f}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Tag);
        CopyToClipboard(*frames({.8f, .9f}), 0, 1);
        Show(frames({.1f, .2f, .3f, .4f, .5f}));
        Sample->SetLoop(1, 3);
        if (c.First != none) Select(c.First, c.Last);
        EditMenu(c.Tag);
        EXPECT_EQ(Values(), c.Expected);
    }
    // Nothing to do, so there is no step either.
    for (const bool hasLoop : {false, true}) {
        Show(frames({.1f, .2f}));
        if (hasLoop) Sample->SetLoop(0, 1);
        EditMenu(ecDeleteAfterLoop);
        EXPECT_EQ(Sample->Length, 2);
        EXPECT_EQ(Editor.Undo->UndoCount(), 1);
    }
}

static std::unique_ptr<TWAVSample> MakeSound(int length, const std::function<double(int)>& value) {
    auto sound = std::make_unique<TWAVSample>(2, sfFloat32, length, true);
    for (int i = 0; i < 2 * length; i++) sound->FloatPtr()[i] = float(value(i / 2));
    return sound;
}

TEST_F(EditorCommands, NoiseDiffersBetweenTheChannels) {
    EditMenu(ecGenerateNoise);
    EXPECT_FALSE(Sample->IsMonoContent());
}

// A recorded room has levels of its own, at which most other sounds would be far too loud.
TEST_F(EditorCommands, WhatWasSetForASoundEndsWhenAnotherTakesItsPlace) {
    const auto select = [this](int first, int last) { return [=, this] { Select(first, last); }; };
    const auto edit = [this](int tag) { return [=, this] { EditMenu(tag); }; };
    const auto tool = [this](int tag) { return [=, this] { Tool(tag); }; };
    const auto mixLouder = [this] {
        TWAVSample loud(*Sample, true);
        loud.Amplify(0, loud.Length - 1, 30);
        CopyToClipboard(loud, 0, loud.Length - 1);
        EditMenu(ecPasteMix);
    };
    constexpr int all = 39999;
    const struct {
        const char* Name;
        std::vector<std::function<void()>> Steps;
        double Chord;  // its level on the clipboard
        bool IsAnother;
    } cases[] = {
        {"a chord in place of all", {select(0, all), edit(ecPasteReplace)}, 0.5, true},
        {"the same without a selection", {edit(ecPasteReplace)}, 0.5, true},
        {"a chord in an empty sample", {edit(ecDelete), edit(ecPasteInsert)}, 0.5, true},
        {"a chord in silence", {edit(ecClear), edit(ecPasteMix)}, 0.5, true},
        {"a loud chord over it", {edit(ecPasteMix)}, 2, true},
        {"one that would come back 40 dB louder", {edit(ecPasteMix)}, 0.1, true},
        {"noise", {edit(ecGenerateNoise)}, 0, true},
        {"new", {[this] { Editor.Commands->NewMenuClick(nullptr); }}, 0, true},
        {"itself, far louder", {mixLouder}, 0, false},
        {"a very soft chord over it", {edit(ecPasteMix)}, 0.002, false},
        {"the same behind it", {edit(ecPasteInsert)}, 0.002, false},
        {"its end replaced", {select(30000, all), edit(ecPasteReplace)}, 0.002, false},
        {"cut and processed", {select(2000, 9999), edit(ecTrim), tool(wcReverse), tool(wcNormalize)}, 0, false},
    };
    for (const auto& [name, steps, level, isAnother] : cases) {
        SCOPED_TRACE(name);
        Show(MakeSound(40000, [random = std::minstd_rand()](int i) mutable {
            return std::exp(-i * 0.0003) * (double(random()) / 2147483647 - 0.5);
        }));
        const TKnobOwner owner(Editor);
        CopyToClipboard(*MakeSound(30000, [&](int i) { return level * (std::sin(i * 0.03) + std::sin(i * 0.04)); }), 0,
                        29999);
        const TSnapshot before(Editor);
        for (const auto& step : steps) step();
        EXPECT_EQ(owner.Knob, isAnother ? 1 : 2);
        Editor.Undo->Undo();
        EXPECT_EQ(owner.Knob, 2);
        Editor.Undo->Undo();
        EXPECT_EQ(owner.Knob, isAnother ? 1 : 2);
        Editor.Undo->RestoreUndo(int(steps.size()));
        EXPECT_TRUE(TSnapshot(Editor) == before);
        EXPECT_EQ(owner.Knob, 2);
    }
}

TEST_F(EditorCommands, ASoftHallOverAnEqualisersImpulseKeepsItsSettings) {
    Show(MakeSound(8192, [](int i) { return i == 0 ? 1 : 0; }));
    const TKnobOwner owner(Editor);
    const auto hall = MakeSound(88200, [random = std::minstd_rand()](int i) mutable {
        return 0.02 * std::exp(-i / 11025.0) * (double(random()) / 1073741823.5 - 1);
    });
    CopyToClipboard(*hall, 0, 88199);
    EditMenu(ecPasteMix);
    EXPECT_EQ(owner.Knob, 2);
}

TEST_F(EditorCommands, TwoEditorsExchangeAudioOverTheClipboard) {
    TEditorForm* const other = Create<TEditorForm>(nullptr);
    const TOwned<TEditorForm> owner{other};
    const std::unique_ptr<TWAVSample> target = std::make_unique<TWAVSample>(1, sfInt16, 0, false);
    target->SampleRate = target->StoredRate = 22050;
    other->Editor->SetSample(target.get());
    Sample->SampleRate = Sample->StoredRate = 44100;
    for (const bool isClickFree : {false, true}) {
        Editor.SetCrossfadeEditing(isClickFree);
        const TSnapshot before(Editor);
        Select(4000, 13999);
        EditMenu(ecCopy);
        EXPECT_TRUE(TSnapshot(Editor) == before) << "copying changes nothing";
        EXPECT_EQ(Editor.Undo->UndoCount(), 1);
        other->Editor->Commands->ClearSample();
        other->Editor->Commands->WDelMenuClick(Tag(ecPasteInsert));
        ASSERT_EQ(target->Length, 10000);
        EXPECT_EQ(target->SampleRate, 44100);
        const int edge = isClickFree ? 1100 : 0;
        for (int i = edge; i < 10000 - edge; i++) ASSERT_EQ(target->GetSample(i, 1), Sample->GetSample(4000 + i, 1));
        EXPECT_EQ(std::abs(target->GetSample(0, 0)) < 1e-4, isClickFree) << target->GetSample(0, 0);
    }
    other->Editor->SetSample(nullptr);

    // Of an empty sample there is nothing to take: the clip stays, and so does the history.
    {
        TWAVSample empty(1, sfFloat32, 0, false);
        Editor.SetSample(&empty);
        for (const int tag : {ecCut, ecCopy, ecDelete, ecClear}) EditMenu(tag);
        EXPECT_EQ(Editor.Undo->UndoCount(), 1);
        EditMenu(ecPasteInsert);
        EXPECT_EQ(empty.Length, 10000);
        Editor.SetSample(Sample.get());
        Editor.Undo->ClearUndo();
    }

    // Text on the clipboard is no audio: the sample isn't even resampled.
    Clipboard().SetAsText(L"0.5");
    const TSnapshot before(Editor);
    for (const int tag : {ecPasteInsert, ecPasteReplace, ecPasteMix, ecPasteMixEnvelope, ecPasteMixSpectral})
        EditMenu(tag);
    EXPECT_TRUE(TSnapshot(Editor) == before);
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
}

TEST_F(EditorCommands, DrawnLanesScaleTheAudio) {
    const std::vector<float> left = Values(0), right = Values(1);
    DrawLane(1, {{0, 0.0f}, {0.5, 1.0f}, {1, 0.5f}});
    Editor.Commands->MixdownAmpEnvelopes(true);
    for (int i = 0; i < Sample->Length; i++) {
        const double x = double(i + 1) / Sample->Length;
        const double gain = x < 0.5 ? 4 * x : 2 - 2 * (x - 0.5);
        ASSERT_NEAR(Sample->GetSample(i, 0), left[size_t(i)] * gain, 2e-4) << i;
        ASSERT_NEAR(Sample->GetSample(i, 1), right[size_t(i)] * gain, 2e-4) << i;
    }
    EXPECT_EQ(Editor.AmpMaps.NeutralState(15), 2);
    Editor.Undo->Undo();
    EXPECT_EQ(Values(), left);
    EXPECT_EQ(Editor.AmpMaps.NeutralState(7), 0) << "the curve is back as well";

    Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, 15);
    Editor.Undo->ClearUndo();
    Editor.Commands->MixdownAmpEnvelopes(true);
    EXPECT_EQ(Editor.Undo->UndoCount(), 1) << "nothing was drawn";
}

TEST_F(EditorCommands, ThePurposeLaneIsAPositionOrAMix) {
    const std::vector<float> before = Values();
    Editor.Commands->ScratchMenuClick(nullptr);
    EXPECT_EQ(Values(), before) << "nothing is drawn";
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
    DrawLane(3, {{0, 0.0f}, {1, 1.0f}});
    Editor.Commands->ScratchMenuClick(nullptr);
    const std::vector<float> after = Values();
    for (size_t i = 0; i < before.size(); i++) ASSERT_NEAR(after[i], before[i], 1e-4) << i;

    const std::unique_ptr<TWAVSample> clip = MakeMusic(2, sfFloat32, 5000, 5);
    clip->SampleRate = clip->StoredRate = Sample->SampleRate = Sample->StoredRate = 44100;
    CopyToClipboard(*clip, 0, 4999);
    Select(16000, 16000);
    DrawLane(3, {{0, 1.0f}, {1, 1.0f}});
    EditMenu(ecPasteMixEnvelope);
    ASSERT_EQ(Sample->Length, 21000);
    EXPECT_EQ(Sample->GetPeak(0, 15999), 0);
    EXPECT_EQ(Sample->GetSample(17000, 1), clip->GetSample(1000, 1));
}

TEST_F(EditorCommands, ASpectralMixNeedsACurveAndLeavesNothingOpen) {
    struct THalves : TSpectralMixTool {
        void FilterRange(TWAVSample& sample, int first, int last, bool rest) override {
            sample.Amplify(first, last, rest ? 0.25f : 0.75f);
        }
    };
    static TMEnvEditor* asked;
    static int depth;
    Sample->SampleRate = Sample->StoredRate = 44100;
    CopyToClipboard(*Sample, 1000, 1999);
    const TSnapshot before(Editor);
    EditMenu(ecPasteMixSpectral);
    EXPECT_TRUE(TSnapshot(Editor) == before) << "cancelled";
    const auto cancelled = OpenSpectralMixTool;
    OpenSpectralMixTool = [](TMEnvEditor& editor) -> std::unique_ptr<TSpectralMixTool> {
        asked = &editor;
        depth = editor.EditDepth();
        return std::make_unique<THalves>();
    };
    Select(1000, 1999);
    const std::vector<float> old = Values();
    EditMenu(ecPasteMixSpectral);
    OpenSpectralMixTool = cancelled;
    EXPECT_EQ(asked, &Editor);
    EXPECT_EQ(depth, 0) << "the host would have to wait for the dialog";
    const std::vector<float> mixed = Values();
    for (size_t i = 0; i < old.size(); i++) ASSERT_NEAR(mixed[i], old[i], 1e-6);
}

TEST_F(EditorCommands, AnUndoMixBringsBackTheSelectedAudioAtAnyRate) {
    struct TOldOnly : TSpectralMixTool {
        void FilterRange(TWAVSample& sample, int first, int last, bool rest) override {
            if (rest) sample.ClearRange(first, last);
        }
    };
    auto sweep = std::make_unique<TWAVSample>(1, sfFloat32, 40000, true);
    for (int i = 0; i < sweep->Length; i++) sweep->SetSample(i, 0, float(i) / 40000);
    Show(std::move(sweep));
    Editor.Undo->EditAudio(L"resample", 0, MEUpdate_All, [&] { Sample->SetSampleRate(88200, 9); });
    Editor.View->Refresh();
    Editor.Undo->EditAudio(L"clear", 0, MEUpdate_All, [&] { Sample->ClearRange(0, Sample->Length - 1); });
    Select(40000, 59999);
    const auto usual = OpenSpectralMixTool;
    OpenSpectralMixTool = [](TMEnvEditor&) -> std::unique_ptr<TSpectralMixTool> {
        return std::make_unique<TOldOnly>();
    };
    Editor.Undo->UndoMixSpectralClick(Tag(2));
    OpenSpectralMixTool = usual;
    EXPECT_NEAR(Sample->GetSample(50000, 0), 25000 / 40000.0, 1e-3);
    EXPECT_EQ(Sample->GetSample(39999, 0), 0);
    EXPECT_EQ(Sample->GetSample(60000, 0), 0);
}

TEST_F(EditorCommands, AnEditOfTheLoudestFramesLeavesNumbers) {
    Sample->SetSample(5, 0, 3e38f);
    Sample->SetSample(6, 0, -3e38f);
    Editor.Undo->EditAudio(L"amp", 0, MEUpdate_All, [&] {
        Sample->Amplify(0, 6, 2);
        Sample->SetSample(7, 0, NAN);
    });
    EXPECT_EQ(Sample->GetSample(5, 0), FLT_MAX);
    EXPECT_EQ(Sample->GetSample(6, 0), -FLT_MAX);
    EXPECT_EQ(Sample->GetSample(7, 0), 0);
    Editor.Undo->Undo();
    EXPECT_EQ(Sample->GetSample(5, 0), 3e38f);
}

TEST_F(EditorCommands, NothingIsSelectedOfASelectionThatIsTrimmedAway) {
    Sample->ClearRange(0, 9999);
    Editor.SetSelection(Editor.View->SamplesToTime(0.3), Editor.View->SamplesToTime(5000));
    Tool(wcTrimSideNoise);
    EXPECT_EQ(Sample->Length, 15000);
    EXPECT_FALSE(Editor.HasSelection());
}

// Turning the phases makes the sample longer.
TEST_F(EditorCommands, LossyNormalizingUpToTheEndReachesTheEnd) {
    auto tone = std::make_unique<TWAVSample>(1, sfFloat32, 8000, true);
    for (int i = 0; i < tone->Length; i++)  // its phases add up to a high peak
        for (int k = 1; k < 8; k++) *tone->FloatPtr(i) += float(0.01 * std::cos(k * i * 0.02));
    Show(std::move(tone));
    Editor.SetCrossfadeEditing(true);
    Select(2000, 7999);
    Tool(wcLossyNormalize);
    Editor.SetCrossfadeEditing(false);
    ASSERT_GT(Sample->Length, 8000);
    EXPECT_NEAR(Sample->GetRMS(7300, 7990) / Sample->GetRMS(4000, 6500), 1, 0.1);
    const auto largestStep = [this](int first, int last) {
        float step = 0;
        for (int i = first; i < last; i++)
            step = std::max(step, std::abs(*Sample->FloatPtr(i) - *Sample->FloatPtr(i - 1)));
        return step;
    };
    EXPECT_LT(largestStep(6500, Sample->Length), 1.2f * largestStep(4000, 6500)) << "into the tail";
}

TEST_F(EditorCommands, ToolsTellWhatTheyDid) {
    Show(std::make_unique<TWAVSample>(1, sfFloat32, 31 * 44100, true));
    Sample->SetSample(5, 0, 0.25f);
    Tool(wcLossyNormalize);
    EXPECT_EQ(Status, L"Gain: -INFdB  0.00") << "long samples are only normalised";
    EXPECT_EQ(Sample->GetSample(5, 0), 1);

    Editor.Commands->GetNoiseThresMenuClick(nullptr);
    EXPECT_EQ(Editor.NoiseLevel, 0.02f) << "nothing is selected";
    Select(100, 200);
    Editor.Commands->GetNoiseThresMenuClick(nullptr);
    EXPECT_EQ(Editor.NoiseLevel, 0x1p-24f);
}
