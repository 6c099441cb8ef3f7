// Commands on regions, and the menu of a region.
#include "editor/EditorRegions.h"

#include "editor/RegionNotes.h"
#include "EditorWindow.h"

// Runs the region commands as keys and menu items do, and compares the regions, the loop, the undo
// steps and the captions that result. The fixture puts a function in the place of the name dialog,
// which takes its answers from a list and cancels once that is empty. A command gets its choice
// from the Tag of a menu item and, in the menu of a region, its target from the mouse's HotRegion.
// The tests of loudness write known levels first and read the gain back from them. Note layouts
// are tested without an editor.
TEST(RegionNotes, LayoutsFollowKeyboardsAndPads) {
    const auto last = [](TNoteLayout layout, int first, int count) { return LayOutNotes(layout, first, count).back(); };
    // The last of 70 keys from 48 is 48 + 69 = 117.
    EXPECT_EQ(last(nlKeyboard, 48, 70), 117);
    EXPECT_EQ(last(nlKeyboard, 0, 130), 124);
    // White keys go up by 2, 2, 1, 2, 2, 2, 1, so the eighth is the octave, 72. The black ones
    // have gaps of three, from 63 to 66 and from 70 to 73.
    EXPECT_EQ(LayOutNotes(nlWhiteKeys, 60, 8), (std::vector{60, 62, 64, 65, 67, 69, 71, 72}));
    EXPECT_EQ(LayOutNotes(nlBlackKeys, 60, 6), (std::vector{61, 63, 66, 68, 70, 73}));
    EXPECT_EQ(LayOutNotes(nlNone, 60, 2), (std::vector{-1, -1}));
    EXPECT_EQ(last(nlMPCPads, 60, 64), 98);
    EXPECT_EQ(last(nlMPCPads, 60, 65), 100);
    EXPECT_EQ(last(nlMPCPads, 60, 66), 101);
    EXPECT_EQ(last(nlTriggerFingerPads, 60, 16), 53);
    EXPECT_EQ(PadCount(nlPadKontrolPads), 16);
    EXPECT_EQ(NoteName(60), L"C5");
}

struct EditorRegions : TEditorWindowTest {
    const TOwned<TMenuItem> Item{Create<TMenuItem>(nullptr)};
    decltype(AskForName) const RealDialog = AskForName;
    // Static, because the function that replaces the dialog captures nothing and can reach no
    // fixture object.
    static inline std::vector<String> Answers, Captions;
    static inline TMEnvEditor* Asking;

    EditorRegions() {
        Editor.SetSample(Sample.get());
        Captions.clear();
        Asking = &Editor;
        AskForName = [](TPoint, const String& caption, String& text) {
            // A dialog may stay open for long, so no edit may be under way while it asks.
            EXPECT_EQ(Asking->EditDepth(), 0);
            Captions.push_back(caption);
            if (Answers.empty()) return false;
            text = Answers.front();
            Answers.erase(Answers.begin());
            return true;
        };
    }
    ~EditorRegions() override {
        // The hook outlives the fixture; left in place, it would lead the next user to an editor
        // that is gone.
        AskForName = RealDialog;
        Editor.SetSample(nullptr);
    }
    TObject* Tag(int tag) {
        Item->Tag = tag;
        return Item.get();
    }
    std::string Names() const {
        std::string names;
        for (const TWAVRegion& region : Sample->Regions) names += region.Name + (region.IsMarker() ? "| " : " ");
        return names;
    }
    void Select(int first, int last) {
        // A selection ends where the next frame begins: frames 1000 to 1999 are selected as 1000
        // to 2000.
        Editor.SetSelection(Editor.View->SamplesToTime(first), Editor.View->SamplesToTime(last + 1));
    }
};

TEST_F(EditorRegions, KeysToggleRegionsMarkersAndTheLoop) {
    TEditorRegions& regions = *Editor.Regions;
    Sample->DeleteRegions(AllRegionKinds);
    Select(1000, 1999);
    regions.AddRegionPrompt(akRegion, -1, false, true);
    EXPECT_EQ(Names(), " ");
    regions.AddRegionPrompt(akLoop, -1, false, true);
    EXPECT_TRUE(Sample->HasLoop());
    regions.AddRegionPrompt(akMarker, -1, false, true);
    EXPECT_EQ(Names(), "| ") << "the region becomes a marker";
    regions.AddRegionPrompt(akMarker, -1, false, true);
    EXPECT_EQ(Names(), "");
    EXPECT_EQ(Sample->Loop.SampleEnd, 1999);
    regions.AddRegionPrompt(akLoop, -1, false, true);
    EXPECT_FALSE(Sample->HasLoop());

    Answers = {L"Übergang"};
    regions.AddRgnMenuClick(Tag(akRegion));
    regions.AddRgnMenuClick(Tag(akMarker));  // cancelled
    // The literal is split after \x9C because b and e are hexadecimal digits too and would be read
    // as part of the escape.
    EXPECT_EQ(Names(),
              "\xC3\x9C"
              "bergang ");
    // Just the two menu clicks have asked for a name; the calls for the keys above added no
    // caption.
    EXPECT_EQ(Captions, (std::vector<String>{L"New region name", L"New marker name"}));
}

TEST_F(EditorRegions, RenamingAllStopsAtTheFirstCancel) {
    Answers = {L"A", L"B"};
    Editor.Regions->RenameRegionsMenuClick(Tag(0));
    EXPECT_EQ(Names(), "A B R3 R4 ");
    EXPECT_EQ(Captions[2], L"Region #3 name");
    EXPECT_FALSE(Editor.HasSelection());
    // One step takes back both names, since the whole round of renaming is a single edit.
    Editor.Undo->Undo();
    EXPECT_EQ(Names(), "R1 R2 R3 R4 ");
}

TEST_F(EditorRegions, RegionsMayComeAndGoWhileTheyAreRenamed) {
    const auto visit = [&](auto whatHappens) {
        static std::function<void()> happens;
        static int visits;
        happens = whatHappens;
        visits = 0;
        AskForName = [](TPoint, const String&, String&) {
            visits++;
            // The commands of the menu act on the hot region, so this aims them at the region
            // whose name is being asked for.
            Asking->Mouse->HotRegion = Asking->LastRegion;
            happens();
            return true;
        };
        Editor.Regions->RenameRegionsMenuClick(Tag(0));
        return visits;
    };
    EXPECT_EQ(visit([&] { Editor.Regions->RgnCloneMenuClick(nullptr); }), 4) << "clones aren't visited";
    EXPECT_EQ(Sample->RegionCount(), 8);
    // Each visit deletes the region it is about, and the next one moves up to its index. Eight
    // visits for eight regions show that none is skipped.
    EXPECT_EQ(visit([&] { Editor.Regions->RgnDelMenuClick(nullptr); }), 8);
    EXPECT_EQ(Sample->RegionCount(), 0);
    Sample->AddRegion("x", 5, 10);
    EXPECT_EQ(visit([&] { Editor.SetSample(nullptr); }), 1) << "the host may take the sample away";
}

TEST_F(EditorRegions, TheMenuActsOnTheRegionBelowTheMouse) {
    TEditorRegions& regions = *Editor.Regions;
    int& current = Editor.Mouse->HotRegion;
    TEditorMenus& menus = *Editor.Menus;
    current = NoRegion;
    regions.RgnDelMenuClick(nullptr);
    regions.RgnSelMenuClick(nullptr);
    regions.SetRegionType0MenuClick(Tag(2));
    EXPECT_EQ(Editor.Undo->UndoCount(), 1) << "there is none";

    current = 1;
    Sample->Regions[0].Name = "Hit #2";
    Sample->Regions[1].Name = "Hit #3";
    regions.RgnCloneMenuClick(nullptr);
    EXPECT_EQ(Names(), "Hit #2 Hit #3 Hit #4 R3 R4 ");
    regions.RgnChangeMenuClick(nullptr);
    EXPECT_EQ(Names(), "Hit #2 Hit #3| Hit #4 R3 R4 ");
    regions.DefaultNoteMenuClick(Tag(-2));
    EXPECT_EQ(Sample->Regions[1].KeyNum, LastHitNote);
    const int steps = Editor.Undo->UndoCount();
    Answers = {L"Hit #3"};
    regions.RgnSetNameMenuClick(Tag(0));
    EXPECT_EQ(Editor.Undo->UndoCount(), steps) << "it keeps its name";

    // Opened twice to show that the list of notes is built anew and not appended to: it still has
    // 4 items and 128 notes.
    regions.RegionMenuPopup(nullptr);
    regions.RegionMenuPopup(nullptr);
    EXPECT_EQ(menus.RgnNameMenu->Caption(), L"-Hit #3");
    EXPECT_EQ(menus.RgnChangeMenu->Caption(), L"Turn into region");
    EXPECT_EQ(menus.RgnSetNoteMenu->Count(), 4 + 128);
    EXPECT_TRUE(menus.RgnSetNoteMenu->Items(4 + LastHitNote)->Default);
    EXPECT_EQ(menus.LastHitNoteMenu->Caption(), L"Last hit (C5)");
    EXPECT_FALSE(menus.SetLoopTypeMenu->Visible());

    Sample->SetLoop(10, 1000);
    current = LoopIndex;
    regions.LoopNMenuClick(Tag(1));
    regions.RegionMenuPopup(nullptr);
    EXPECT_TRUE(menus.LoopPPMenu->Checked());
    EXPECT_FALSE(menus.SetRegionTypeMenu->Visible());
    // 100 is far more than the steps made here and leads to the state before the clone. The names
    // Hit #2 and Hit #3 remain, as they were written into the sample directly and not by a
    // command.
    Editor.Undo->RestoreUndo(100);
    EXPECT_EQ(Names(), "Hit #2 Hit #3 R3 R4 ");
    EXPECT_FALSE(Sample->PingPongLoop);
}

TEST_F(EditorRegions, GridSlicesReplaceOnlyBeatsOfTheSelection) {
    Sample->Regions[3].Kind = rkTrack;
    Select(100000, 250000);
    Editor.Regions->GridSmallMenuClick(Tag(1));
    const double step = Editor.View->TimeToSamples(Editor.View->Axes[axTime].BeatLength);
    // R2 begins earlier, at 96000, but reaches into the selection up to 119999, so it is replaced
    // too and the first slice has index 1.
    EXPECT_EQ(Sample->Regions[1].SampleStart, 100000) << "R1 lies before";
    EXPECT_EQ(Sample->Regions[2].SampleStart, Round(100000 + step));
    EXPECT_NE(Names().find("R4"), std::string::npos) << "a track begins there";
    Editor.Undo->Undo();
    const TWAVRegions before = Sample->Regions;
    // A beat of a thousandth of a frame would make 150 million slices of these 150000 frames, so
    // the command must leave the regions alone.
    Editor.View->Axes[axTime].BeatLength = Editor.View->SamplesToTime(0.001);
    Editor.Regions->GridSmallMenuClick(Tag(1));
    EXPECT_EQ(Sample->Regions, before) << "millions of markers on the same frames";
}

TEST_F(EditorRegions, AllRegionsGetTheLoudestLevel) {
    Sample->DeleteRegions(AllRegionKinds);
    for (int i = 0; i < 3; i++) Sample->AddRegion({}, i * 160000, MarkerEnd);
    // The first third now peaks at a quarter of the second, and the last one is silent, where no
    // gain could reach the loudest level.
    Sample->Amplify(0, 159999, 0.25f);
    Sample->ClearRange(320000, 479999);
    const float loudest = Sample->GetPeak(160000, 319999);
    Editor.Regions->NormalizeRegionsMenuClick(nullptr);
    EXPECT_NEAR(Sample->GetPeak(0, 150000), loudest, 1e-5);
    EXPECT_NEAR(Sample->GetPeak(160000, 310000), loudest, 1e-5);
    EXPECT_EQ(Sample->GetPeak(320000, 479999), 0) << "silence stays silent";
}

TEST_F(EditorRegions, RegionsGetEquallyLoudWithoutLouderPeaksAndClicks) {
    constexpr int hit = 239800, quietFrame = 120000;  // the hit begins 4 ms before its marker
    constexpr float quiet = 0.05f, loud = 0.8f;
    // The loudest region sets the goal, 0.8, so a quiet one wants a gain of 16. In "slices" the
    // first region holds 200 frames of the next hit; its plain peak would be 0.8 already and
    // nothing would be raised. Where a quiet region shares frames with a loud one, 0.567 and 0.637
    // lie between the levels for gains of 1 and 16. Alone, a region is its own loudest and stays
    // as it is.
    const struct {
        const char* Name;
        std::vector<std::pair<int, int>> Regions;
        float Level;  // of the quiet frame
    } cases[] = {{"slices", {{0, MarkerEnd}, {240000, MarkerEnd}}, loud},
                 {"a gap between them", {{0, 200000}, {240000, 479999}}, loud},
                 {"one inside another", {{0, 479999}, {100000, 150000}}, 0.567f},
                 {"one that begins with a longer one", {{100000, 150000}, {100000, 479999}}, 0.637f},
                 {"overlapping", {{100000, 200000}, {110000, 479999}, {90000, 130000}}, quiet},
                 {"twice the same", {{0, 200000}, {0, 200000}, {240000, 479999}}, loud},
                 {"alone", {{0, 200000}}, quiet},
                 {"a marker on the last frame", {{0, MarkerEnd}, {240000, MarkerEnd}, {479999, MarkerEnd}}, loud}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        Sample->DeleteRegions(AllRegionKinds);
        const auto before = [](int frame) { return frame < hit ? quiet : loud; };
        for (int i = 0; i < Sample->Length; i++) Sample->SetSample(i, 0, before(i));
        for (const auto& [start, end] : c.Regions) Sample->AddRegion({}, start, end);
        Editor.Regions->NormalizeRegionsMenuClick(nullptr);
        EXPECT_NEAR(Sample->GetSample(quietFrame, 0), c.Level, 0.001);
        EXPECT_LE(Sample->GetPeak(0, 479999), loud * 1.0001f);
        // Now divided by before is the gain of a frame. Both quotients are taken to catch rises
        // and falls alike. Below 1 % per frame, a change by 16 takes at least 279 frames, which is
        // slow enough not to click.
        float gain = Sample->GetSample(0, 0) / before(0), steepest = 1;
        for (int i = 1; i < Sample->Length; i++) {
            const float next = Sample->GetSample(i, 0) / before(i);
            steepest = std::max({steepest, next / gain, gain / next});
            gain = next;
        }
        EXPECT_LT(steepest, 1.01f);
    }
    // A soft first region is no reason to raise the end, unless the regions go round.
    Sample->DeleteRegions(AllRegionKinds);
    for (int i = 0; i < Sample->Length; i++) Sample->SetSample(i, 0, i >= 100000 && i < 200000 ? loud : quiet);
    Sample->AddRegion({}, 0, 99999);
    Sample->AddRegion({}, 100000, 199999);
    Editor.Regions->NormalizeRegionsMenuClick(nullptr);
    EXPECT_NEAR(Sample->GetSample(0, 0), loud, 0.001);
    // Compared exactly, since frames behind the last region must not be touched by any gain.
    EXPECT_EQ(Sample->GetPeak(210000, 479999), quiet);
}
