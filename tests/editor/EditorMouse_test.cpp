// The editor's view under a real mouse.
#include "editor/EditorMouse.h"

#include <cmath>
#include <cstdlib>
#include <set>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorWindow.h"
#include "support/ModalScript.h"
#include "ui/EndlessDrag.h"

// Moves, presses and drags over the editor's view and checks what becomes of selection, regions,
// loop, tempo, scrolling and curve points. The helpers turn times, levels and painted handles into
// screen positions, so the tests speak of the sample and not of pixels. Input takes two ways:
// simulated mouse input, or direct calls of the mouse handlers where modifier keys must be held.
// The fixture collects hint texts in Status and counts region events sent to the host. A second
// fixture derived from it replaces the sample with a curve. Handles and points come from the last
// painting, so changes made in code need a repaint before they can be grabbed.
struct EditorMouse : TEditorWindowTest {
    TEditorMouse& Mouse = *Editor.Mouse;
    String Status;
    void ShowHint(TObject*, const String& text) { Status = text; }
    int RegionEvents = 0;
    intptr_t HostEvent(TObject*, TMEHostEvent event, int, intptr_t) {
        // The comparison adds 1 for a region event and 0 for another one.
        RegionEvents += event == TMEHostEvent::Regions;
        return 0;
    }

    EditorMouse() {
        Editor.OnShowHint = Bind<&EditorMouse::ShowHint>(this);
        Editor.OnDispatcher = Bind<&EditorMouse::HostEvent>(this);
        Editor.SetSample(Sample.get());
        // Snapping and sliding start switched off, so that positions follow the pointer. Tests
        // that need snapping turn it on themselves.
        Editor.SetSnapDown(false);
        Editor.SetSlideDown(false);
        Pump(100);
    }
    ~EditorMouse() override { Editor.SetSample(nullptr); }

    TPoint Screen(int x, int y) const { return Editor.EnvVisual->ClientToScreen({x, y}); }
    // The default level lies halfway up, for tests where just the time matters.
    TPoint At(double time, double level = 0.5) const {
        return Screen(Editor.View->TimeToPixel(time), Editor.View->LevelToPixel(level));
    }
    void MoveTo(TPoint p) const { MoveMouse(p.X, p.Y); }
    // With keys held, which a display server may let go when the pointer jumps.
    void DragWith(TShiftState shift, TPoint from, TPoint to) const {
        // The handlers expect client coordinates, while the helpers deliver screen positions.
        const TPoint a = Editor.EnvVisual->ScreenToClient(from), b = Editor.EnvVisual->ScreenToClient(to);
        Mouse.EnvVisualMouseDown(nullptr, mbLeft, shift, a.X, a.Y);
        // Four even moves, the last exactly on the target: a drag by 60 pixels passes 15, 30, 45
        // and 60. The division comes last, so no remainder builds up.
        for (int i = 1; i <= 4; i++)
            Mouse.EnvVisualMouseMove(nullptr, shift, a.X + (b.X - a.X) * i / 4, a.Y + (b.Y - a.Y) * i / 4);
        Mouse.EnvVisualMouseUp(nullptr, mbLeft, shift, b.X, b.Y);
        Pump();
    }
    void Click(TPoint p, TButton button = TButton::Left) const { ClickAt(p.X, p.Y, button); }
    // Looks the region up among those painted last, by its index and not by its place in that
    // list. LoopIndex works as well and finds the loop. A region out of view or not yet painted
    // fails the test, but the test goes on with the point 0, 0.
    TPoint HandleOf(int region, bool end = false) const {
        for (const TWAVVisRegion& visible : Editor.Painter->VisRegions()) {
            if (visible.Index != region) continue;
            const TRect& rect = end ? visible.EndRect : visible.StartRect;
            // A little inside the rectangle, so that the point hits the handle and not its border.
            return Screen(rect.Left + 1, rect.Top + 2);
        }
        ADD_FAILURE() << "no handle of region " << region;
        return {};
    }
    // The time one pixel covers, which is as exactly as a mouse can place anything. It serves as
    // tolerance throughout.
    double Pixel() const { return Editor.View->TimePerPixel; }
};

TEST_F(EditorMouse, Selects) {
    DragMouse(At(12), At(16));
    EXPECT_NEAR(Editor.SelStart, 12, Pixel());
    EXPECT_NEAR(Editor.SelEnd, 16, Pixel());
    EXPECT_EQ(Status.substr(0, 2), L"^^");
    // The selection is 12 to 16. A click at 17 is nearer to 16 and moves the end; the one at 11 is
    // nearer to 12 and moves the start.
    Click(At(17));
    EXPECT_NEAR(Editor.SelStart, 12, Pixel()) << "the nearer end comes to a click";
    EXPECT_NEAR(Editor.SelEnd, 17, Pixel());
    Click(At(11));
    EXPECT_NEAR(Editor.SelStart, 11, Pixel());

    // Dragged backwards on purpose: the start must still come out smaller than the end.
    DragWith({ssCtrl}, At(14), At(13));
    EXPECT_NEAR(Editor.SelStart, 13, Pixel()) << "Ctrl begins anew";
    EXPECT_NEAR(Editor.SelEnd, 14, Pixel());

    // Shift with Ctrl moves the selection as a whole. It is 1 long, the sample ends at 20, and the
    // pointer goes far beyond that, so it stops at 19 to 20 and keeps its length.
    DragWith({ssShift, ssCtrl}, At(13.5), At(30));
    EXPECT_EQ(Editor.SelEnd, 20);
    EXPECT_NEAR(Editor.SelStart, 19, 2 * Pixel());
    EXPECT_EQ(Mouse.DragState, NotDragging);
}

TEST_F(EditorMouse, ScrollsWhileItSelectsBeyondTheEdge) {
    Editor.View->ZoomTo(5, 7);
    Editor.TimeScroller->StopSmoothing(true);
    const TPoint from = At(6), edge = Screen(Editor.EnvVisual->Width() - 1, 60);
    MoveTo(from);
    PressMouse();
    MoveTo({edge.X + 40, edge.Y});
    // The pointer rests outside the view here, so the scrolling has to go on without further mouse
    // moves.
    PumpUntil([&] { return Editor.TimeScroller->Position() > 5.3; });
    ReleaseMouse();
    const double reached = Editor.SelEnd, position = Editor.TimeScroller->Position();
    EXPECT_GT(position, 5.2);
    // The view shows a length of 2, so at position 5.2 its right edge is at 7.2. The selected end
    // has to keep up with that edge.
    EXPECT_GT(reached, 7.2);
    Pump(300);
    EXPECT_EQ(Editor.TimeScroller->Position(), position) << "the release ends it";
}

TEST_F(EditorMouse, RegionsMoveToWhereTheySnap) {
    const auto isOnGrid = [&](double time, double step) {
        // The distance to the nearest multiple of step, measured in time, has to be less than one
        // frame. With a step of 0.5, 2.6 is 5.2 steps, so it lies 0.1 off the grid.
        return std::fabs(time / step - std::round(time / step)) * step < Editor.View->SamplesToTime(1);
    };
    for (int kind = 0; kind < 5; kind++) {
        SCOPED_TRACE(kind);
        // Puts the region back to 2 to 3 on the time axis, where the previous kind had moved it
        // away.
        Sample->GetRegion(0)->SampleStart = 48000;
        Sample->GetRegion(0)->SampleEnd = 71999;
        Editor.View->SetSnapKind(kind);
        Editor.SetSnapDown(true);
        Editor.Repaint();
        Pump();
        const TPoint handle = HandleOf(0);
        // Kind 1 is dragged to 5 pixels short of 8, near enough to be pulled onto 8, which is
        // frame 4 * 48000. The other kinds move by 37 pixels, a distance that fits no grid by
        // design of the test values.
        const int distance = kind == 1 ? Editor.View->TimeToPixel(8) - Editor.View->TimeToPixel(2) - 5 : 37;
        const int events = RegionEvents;
        DragWith({ssShift}, handle, {handle.X + distance, handle.Y});
        EXPECT_GT(RegionEvents, events);
        // On its way to 8 the region passes the start of region 1 at 4, so its index may change.
        // HotRegion tells where it is now, and without one the region is taken to be still the
        // first.
        const int moved = Mouse.HotRegion == NoRegion ? 0 : Mouse.HotRegion;
        const TWAVRegion& region = *Sample->GetRegion(kind == 1 ? moved : 0);
        const double time = Editor.View->SamplesToTime(region.SampleStart);
        EXPECT_EQ(region.SampleEnd - region.SampleStart, 23999) << "Shift moves the whole region";
        switch (kind) {
            case 0:
                EXPECT_TRUE(isOnGrid(time, Editor.View->Axes[axTime].GridStep)) << time;
                break;
            case 1:
                EXPECT_EQ(region.SampleStart, 4 * 48000);
                break;
            case 2:
                // This kind has no grid to check against: the region just has to stay close to the
                // pointer.
                EXPECT_NEAR(time, 2 + 37 * Pixel(), 2 * Pixel());
                break;
            case 3:
                // A frame that already lies on a zero crossing is returned unchanged, which proves
                // that the region was put on one.
                EXPECT_EQ(Sample->SnapToZeroCrossing(region.SampleStart), region.SampleStart);
                break;
            case 4:
                EXPECT_TRUE(isOnGrid(time, Editor.View->SamplesToTime(Sample->GetRootPeriod()))) << time;
        }
        // Restores the order of the regions too, which setting the two frames at the top of the
        // loop would not.
        if (kind == 1) Sample->Regions = MakeTestSample()->Regions;
    }
}

TEST_F(EditorMouse, AClickOnARegionLeavesItWhereItIs) {
    Sample->GetRegion(1)->SampleStart += 1234;  // off the grid
    Editor.SetSnapDown(true);
    Editor.Repaint();
    Pump();
    Click(HandleOf(1));
    // 96000 + 1234. Had the click counted as a drag, snapping would have pulled the start back to
    // the grid.
    EXPECT_EQ(Sample->GetRegion(1)->SampleStart, 97234);
    EXPECT_EQ(RegionEvents, 0);
    Click(At(17));  // nothing selected, nothing changed
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
}

TEST_F(EditorMouse, DragsEndsMarkersAndTheLoop) {
    Sample->SetLoop(240000, 287999);
    Sample->AddRegion("M", 432000, MarkerEnd);
    // Fractions of a frame away from the region's edges, as pixels seldom fall on whole frames.
    // The selection must still be taken for that of the region.
    Editor.SetSelection(Editor.View->SamplesToTime(48000.3), Editor.View->SamplesToTime(71999.8));  // as the mouse does
    Editor.Repaint();
    Pump();
    MoveTo(HandleOf(0));
    EXPECT_EQ(Editor.EnvVisual->Cursor(), crHandPoint);
    EXPECT_EQ(Status.substr(0, 5), L"^^R1^");
    // What 20 pixels are in frames, with an allowance of two pixels for rounding at both ends of
    // the drag.
    const int frames = Round(20 * Editor.View->SamplesPerPixel), tolerance = int(2 * Editor.View->SamplesPerPixel);
    const auto drag = [&](int region, bool end, int pixels) {
        const TPoint handle = HandleOf(region, end);
        DragMouse(handle, {handle.X + pixels, handle.Y});
        Pump();
    };
    drag(0, true, 20);
    EXPECT_EQ(Sample->GetRegion(0)->SampleStart, 48000);
    EXPECT_NEAR(Sample->GetRegion(0)->SampleEnd, 71999 + frames, tolerance);
    // SampleEnd is the last frame that belongs to the region, so the selection ends one frame
    // later.
    EXPECT_DOUBLE_EQ(Editor.SelEnd, Editor.View->SamplesToTime(Sample->GetRegion(0)->SampleEnd + 1.0))
        << "a selection between its edges follows";
    drag(LoopIndex, false, 20);
    EXPECT_NEAR(Sample->Loop.SampleStart, 240000 + frames, tolerance);
    EXPECT_EQ(Sample->Loop.SampleEnd, 287999);
    // Index 4 is the marker added above, behind the regions 0 to 3 of the sample.
    drag(4, false, -20);
    EXPECT_NEAR(Sample->GetRegion(4)->SampleStart, 432000 - frames, tolerance);
    EXPECT_TRUE(Sample->GetRegion(4)->IsMarker());

    // Another window takes the mouse away.
    MoveTo(HandleOf(1));
    PressMouse();
    EXPECT_EQ(Mouse.DraggedRegion(), 1);
    SetCapture(GetDesktopWindow());
    ReleaseCapture();
    // Windows sends this message to make a window give up its mouse capture and similar modes. The
    // drag has to end although the button is still down; the release at the end of the test only
    // leaves the mouse as it was.
    SendMessageW(Editor.Handle(), WM_CANCELMODE, 0, 0);
    Pump();
    EXPECT_EQ(Mouse.DragState, NotDragging);
    ReleaseMouse();
}

TEST_F(EditorMouse, WhatUndoTellsCanBeRead) {
    MoveTo(At(12));
    Editor.Commands->WaveCommand(Editor.Menus->FadeInMenu);
    Pump(100);
    Editor.Undo->Undo();
    Pump(200);
    // The pointer rests on the view all the while, and its own hint must not replace the message
    // about the undo.
    EXPECT_NE(Status.find(L"Undone fade in"), String::npos) << StringToUtf8(Status);
}

// The host may change the sample below the mouse.
TEST_F(EditorMouse, ADragEndsWhenWhatItHoldsHasChanged) {
    // Declared before the cases because one of them refers to it. It gets its value anew in the
    // loop below.
    TPoint handle;
    const struct {
        const char* Name;
        std::function<void()> Change;
        // Whether the drag survives the change. Undo and trim end it; normalizing and adding a
        // marker leave the held region in place, so it goes on.
        bool GoesOn;
    } cases[] = {
        {"undo", [&] { Editor.Undo->Undo(); }, false},
        {"undo where it was taken",
         [&] {
             MoveTo(handle);
             Editor.Undo->Undo();
         },
         false},
        {"trim", [&] { Editor.Commands->EditMenuCommand(Editor.Menus->WTrimMenu); }, false},
        {"normalize", [&] { Editor.Commands->WaveCommand(Editor.Menus->NormalizeMenu); }, true},
        {"add a marker before it",
         [&] {
             // A marker at frame 5000 comes before the regions and shifts their indexes by one.
             // The drag has to follow its region to the new index instead of moving the neighbour.
             Editor.Undo->Edit(L"", ufProperties, MEUpdate_Regions, [&] { Sample->AddRegion("M", 5000, MarkerEnd); });
         },
         true},
    };
    const auto places = [this] {
        std::vector<int> starts;
        for (const TWAVRegion& region : Sample->Regions) starts.push_back(region.SampleStart);
        return starts;
    };
    const std::vector<int> before = places();
    int region = 0;  // another one each time: a second press would be a double click
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        // Selecting exactly the frames of the region makes the selection travel with it, which is
        // checked again after the undo.
        Editor.SelectFrames(Sample->GetRegion(region)->SampleStart, Sample->GetRegion(region)->SampleEnd);
        const auto selected = std::pair(Editor.SelStart, Editor.SelEnd);
        handle = HandleOf(region);
        MoveTo(handle);
        PressMouse();
        MoveTo({handle.X + 10, handle.Y});
        EXPECT_NE(places(), before);
        c.Change();
        std::vector<int> changed = places();
        MoveTo({handle.X + 15, handle.Y});
        EXPECT_EQ(Mouse.DragState != NotDragging, c.GoesOn);
        // The pointer went 5 pixels further after the change. The held region must have followed,
        // and its new start replaces the old one in the list, so that the comparison below covers
        // the others.
        if (c.GoesOn) {
            EXPECT_GT(places()[size_t(Mouse.HotRegion)], changed[size_t(Mouse.HotRegion)]);
            changed[size_t(Mouse.HotRegion)] = places()[size_t(Mouse.HotRegion)];
        }
        EXPECT_EQ(places(), changed) << "no other one moves";
        ReleaseMouse();
        // The argument counts steps back from the newest, so the count minus one leads to the
        // oldest state.
        Editor.Undo->RestoreUndo(Editor.Undo->UndoCount() - 1);
        EXPECT_EQ(places(), before);
        EXPECT_EQ(std::pair(Editor.SelStart, Editor.SelEnd), selected) << "which the region had taken along";
        Pump(100);
        region = (region + 1) % Sample->RegionCount();
    }
}

TEST_F(EditorMouse, TunesTheTempo) {
    Sample->IsLoop = true;
    Sample->Tempo = 120;
    Sample->SetDownbeat(48000);
    Editor.View->Refresh();
    Editor.View->UpdateTimeBase();
    Pump();
    const int x = Editor.View->TimeToPixel(10), y = 70;  // 8 beats behind the downbeat
    // The frame and the beat under the pointer are noted before the drag, as both scales change
    // with the tempo.
    const double frame = Editor.View->TimeToSamples(Editor.View->PixelToTime(x));
    const double beat = Editor.View->PixelToTime(x) - Editor.View->Axes[axTime].GridOffset;
    BYTE keys[256] = {};
    // The high bit marks a key as held. The shift state given to the handlers cannot tell the left
    // key from the right one, so the keyboard state says it.
    keys[VK_SHIFT] = keys[VK_RSHIFT] = 0x80;
    SetKeyboardState(keys);
    TVolMap& lane = Editor.AmpMaps.Map(1);
    lane.ClearPoints();
    // Three points: start, the grabbed place and the end. The one in the middle must stay on its
    // frame when the time scale changes.
    for (const double time : {0.0, Editor.View->PixelToTime(x), Editor.View->TotalTime})
        lane.AddPointAtTime(time, 1, 0);
    lane.Prepare();
    const TPoint from = Screen(x, y);
    DragWith({ssShift}, from, {from.X + 60, from.Y});
    EXPECT_NEAR(Editor.View->TimeToSamples(lane.PointTime(1)), frame, 1) << "lanes stay with the sound";
    // The keyboard state outlasts the test, so the keys are let go again.
    keys[VK_SHIFT] = keys[VK_RSHIFT] = 0;
    SetKeyboardState(keys);
    // The same number of beats now spans more frames, so the tempo falls. If 192000 frames behind
    // the downbeat became 240000, 120 would turn into 96.
    EXPECT_NEAR(Sample->Tempo, 120 * (frame - 48000) / (frame + 60 * Editor.View->SamplesPerPixel - 48000), 0.5);
    EXPECT_NEAR(Editor.View->PixelToTime(x + 60) - Editor.View->Axes[axTime].GridOffset, beat, 0.05)
        << "the beat went along";
    EXPECT_EQ(Status.substr(0, 7), L"Tempo: ");
    EXPECT_EQ(Mouse.DragState, NotDragging);
}

TEST_F(EditorMouse, RightButtonOpensMenus) {
    const auto menuAt = [&](TPoint p) {
        TQuickPopupMenu* open = nullptr;
        // The menu must be looked up while it is open. Once the script has closed it, the pointer
        // serves for comparison alone.
        const TModalScript script({[&] { open = GetOpenQuickPopupMenu(); }}, CloseQuickPopupMenu);
        Click(p, TButton::Right);
        script.Finish();
        return open;
    };
    EXPECT_EQ(menuAt(At(15)), Editor.Menus->WAVOptionsMenu);
    EXPECT_EQ(menuAt(HandleOf(1)), Editor.Menus->RegionMenu);
}

// ---- Curves

struct EditorMouse_Points : EditorMouse {
    TMMap Map;
    EditorMouse_Points() {
        // Replaces the sample set by the base fixture with a flat curve at 0.5, of length 1 and
        // with a point at either end. Counts in the tests start from these two points.
        Editor.SetSample(nullptr);
        Map.FixedLength = 1;
        Map.Create();
        Map.SetConstant(0.5f);
        Map.Prepare();
        Show(Map);
        Editor.View->SetLayer(axTime, 0, TValueFormat::Percent, 0.25, 4, 0, 0);
    }
    // Map is a member of this fixture and is destroyed right after this body, so the editor must
    // let go of it here.
    ~EditorMouse_Points() override { Editor.SetEnvelope(nullptr); }
    void Show(TCustomMEnvelope& envelope) {
        Editor.SetEnvelope(&envelope);
        Pump(100);
    }
    // The place where the point was last painted. After a change to the curve the view has to be
    // painted before this is right.
    TPoint Point(int i) const {
        const TMEnvVisPoint& point = Editor.Painter->VisPoints()[size_t(i)];
        return Screen(Round(point.X), Round(point.Y));
    }
    // The handle of point i bends the segment that starts there, and dragging it changes that
    // point's Tension.
    TPoint Handle(int i) const {
        const TMEnvVisPoint& point = Editor.Painter->VisPoints()[size_t(i)];
        return Screen(Round(point.HandleX), Round(point.HandleY));
    }
    double Level() const { return Editor.View->LevelPerPixel; }
};

TEST_F(EditorMouse, TheRightShiftKeyMovesAnEndAlone) {
    BYTE keys[256] = {};
    keys[VK_SHIFT] = keys[VK_RSHIFT] = 0x80;
    const TPoint from = HandleOf(1, true);
    const TWAVRegion before = *Sample->GetRegion(1);
    SetKeyboardState(keys);
    DragWith({ssShift}, from, {from.X + 50, from.Y});
    keys[VK_SHIFT] = keys[VK_RSHIFT] = 0;
    SetKeyboardState(keys);
    EXPECT_EQ(Sample->GetRegion(1)->SampleStart, before.SampleStart);
    // 50 pixels move the end by about 50 frames, one per pixel, regardless of the zoom. The start
    // stays, whereas Shift in the snapping test takes the whole region along.
    EXPECT_NEAR(Sample->GetRegion(1)->SampleEnd, before.SampleEnd + 50, 2);
}

TEST_F(EditorMouse, TheViewStaysWhileItIsHeld) {
    Editor.View->ZoomTo(0, 2);
    Editor.TimeScroller->StopSmoothing(true);
    const TPoint handle = Editor.EditVolSel->ClientToScreen({30, 5});
    for (const TPoint p : {At(1), handle}) {
        MoveTo(p);
        PressMouse();
        // Asks the view to go to 10, far outside the visible 0 to 2. While a button is held, on
        // the view or on the volume control, nothing may scroll.
        Editor.Markers->Follow(10, true);
        EXPECT_EQ(Editor.TimeScroller->Position(), 0);
        ReleaseMouse();
    }
    Editor.Markers->Follow(10, true);
    EXPECT_GT(Editor.TimeScroller->Position(), 0);
}

// Scrolled pixels are those that painting anew gives.
TEST_F(EditorMouse, ScrollingLeavesTheSamePicture) {
    Editor.View->ZoomTo(2, 6);
    Editor.TimeScroller->StopSmoothing(true);
    Pump();
    const auto picture = [&] {
        std::vector<TColor> pixels;
        // Reads a coarse grid of pixels from the screen, enough to notice a stripe that was
        // shifted wrongly.
        for (int x = 0; x < Editor.EnvVisual->Width(); x += 5)
            for (int y = 3; y < Editor.EnvVisual->Height(); y += 17)
                pixels.push_back(ScreenPixel(Screen(x, y).X, Screen(x, y).Y));
        return pixels;
    };
    for (const int mode : {0, 1}) {
        Editor.View->SetMode(mode);
        Pump();
        // Forward twice and then back, so that fresh strips appear at the right and at the left
        // edge.
        for (const double start : {2.3, 2.9, 2.7}) Editor.TimeScroller->ScrollTo(start, true, 0);
        Pump();
        const std::vector<TColor> scrolled = picture();
        Editor.Repaint();
        Pump();
        EXPECT_EQ(scrolled, picture()) << mode;
    }
}

TEST_F(EditorMouse_Points, AddsMovesBendsAndDeletes) {
    Click(At(0.25, 0.9), TButton::Right);
    ASSERT_EQ(Map.Count(), 3);
    EXPECT_NEAR(Map.PointTime(1), 0.25, Pixel());
    EXPECT_NEAR(Map.Points[1].Value, 0.9, 2 * Level());
    const TPoint curve = At(0.75, Map.ValueAt(0.75));
    Click({curve.X, curve.Y - 6}, TButton::Right);
    ASSERT_EQ(Map.Count(), 4);
    // The curve falls from 0.9 at 0.25 to 0.5 at 1. At 0.75 two thirds of the way are done, which
    // gives 0.5 + 0.4 / 3, about 0.633, although the click was 6 pixels higher.
    EXPECT_NEAR(Map.Points[2].Value, 0.5 + 0.4 / 3, 0.005) << "close to the curve it lands on it";

    DragMouse(Point(1), At(0.4, 0.1));
    EXPECT_NEAR(Map.PointTime(1), 0.4, 2 * Pixel());
    EXPECT_NEAR(Map.Points[1].Value, 0.1, 2 * Level());
    EXPECT_EQ(Status.substr(0, 2), L"^^");
    // The hint counts points from 1, so index 1 of four points reads 2/4.
    EXPECT_NE(Status.find(L"^Point 2/4: "), String::npos);
    EXPECT_EQ(Map.TotalLength(), 1);

    const TPoint handle = Handle(1);  // of the falling segment
    DragMouse(handle, {handle.X, handle.Y - 40});
    // 40 pixels upwards make -0.2, or 0.005 for a pixel.
    EXPECT_NEAR(Map.Points[1].Tension, -0.2, 0.03);
    EXPECT_FALSE(IsEndlessDragging());
    // A right click on a handle straightens the segment again instead of adding a point.
    Click(Handle(1), TButton::Right);
    EXPECT_EQ(Map.Points[1].Tension, 0);

    const TPoint point = Editor.EnvVisual->ScreenToClient(Point(1));
    // Alt with the right button deletes the point below the pointer. The first point is exempt,
    // and the attempt must not leave an undo step.
    Mouse.EnvVisualMouseDown(nullptr, mbRight, {ssAlt}, point.X, point.Y);
    EXPECT_EQ(Map.Count(), 3);
    const int steps = Editor.Undo->UndoCount();
    const TPoint first = Editor.EnvVisual->ScreenToClient(Point(0));
    Mouse.EnvVisualMouseDown(nullptr, mbRight, {ssAlt}, first.X, first.Y);
    EXPECT_EQ(Editor.Undo->UndoCount(), steps) << "the first one stays";
}

TEST_F(EditorMouse_Points, ThePointerTellsWhatAPressWouldDo) {
    // Starts with the default cursor, so a place that shows no cursor of its own fails as well as
    // one that repeats an earlier cursor. The leading :: is needed because the fixture has a
    // method named Screen.
    std::set<HCURSOR> seen = {::Screen->Cursors(crDefault)};
    const auto expectOwn = [&](TPoint p) {
        MoveTo(p);
        EXPECT_EQ(GetCursor(), ::Screen->Cursors(Editor.EnvVisual->Cursor()));
        EXPECT_TRUE(seen.insert(GetCursor()).second) << Editor.EnvVisual->Cursor();
    };
    Click(At(0.25, 0.9), TButton::Right);
    expectOwn(At(0.5, 0.2));
    expectOwn(Point(1));
    expectOwn(Handle(1));
    Editor.SetStepDown(true);
    expectOwn(At(0.5, 0.3));
    Editor.SetStepDown(false);
}

TEST_F(EditorMouse_Points, DrawsTheCurveThatTheMouseMakes) {
    Editor.SetStepDown(true);
    DragMouse(At(0.2, 0.2), At(0.8, 0.9), 5);
    for (double time = 0.25; time < 0.8; time += 0.05)
        EXPECT_NEAR(Map.ValueAt(time), 0.2 + (time - 0.2) / 0.6 * 0.7, 2 * Level()) << time;
    // Before the drawn part the curve runs from the untouched first point, 0.5 at 0, to 0.2 at
    // 0.2, so its middle is 0.35.
    EXPECT_NEAR(Map.ValueAt(0.1), 0.35, 0.02);
    EXPECT_LT(Map.Count(), 30) << "only the points that it needs";
    Editor.SetStepDown(false);
}

TEST_F(EditorMouse_Points, DrawsOverASample) {
    Editor.SetEnvelope(nullptr);
    Editor.SetSample(Sample.get());
    TVolMap& lane = Editor.AmpMaps.Map(1);
    Editor.AttachEnvelope(&lane);
    Pump(100);
    Click(At(5, 0.8), TButton::Right);
    ASSERT_EQ(lane.Count(), 3);
    DragMouse(Point(1), At(10, 0.25));
    // The lane stores values relative to its Offset, while the view shows the sum.
    EXPECT_NEAR(lane.ValueAt(10) + lane.Offset, 0.25, 2 * Level());
    EXPECT_FALSE(Editor.HasSelection());
    lane.DeletePoint(1);  // as an undo would, before the view is painted
    // The painted points still include the deleted one. Testing the place of the last point must
    // not yield an index beyond the shorter list.
    Mouse.HitTestPoints(Editor.View->TimeToPixel(20), Editor.View->LevelToPixel(0.5));
    EXPECT_LT(Mouse.HotPoint, lane.Count());
}

TEST_F(EditorMouse_Points, EachGestureIsOneStepBack) {
    const int before = Editor.Undo->UndoCount();
    Click(At(0.25, 0.9), TButton::Right);
    DragMouse(Point(1), At(0.6, 0.2));
    EXPECT_EQ(Editor.Undo->UndoCount(), before + 2);
    // One step back takes away the move and keeps the added point; two steps back take away both.
    Editor.Undo->RestoreUndo(1);
    ASSERT_EQ(Map.Count(), 3);
    EXPECT_NEAR(Map.PointTime(1), 0.25, Pixel());
    Editor.Undo->RestoreUndo(2);
    EXPECT_EQ(Map.Count(), 2);
}

// Values between the pixels and the lines of the grid.
TEST_F(EditorMouse_Points, AClickChangesNothing) {
    // None of these values falls on a pixel or a grid line, so a click that wrote back the
    // pointer's position would change them. Hence the exact comparison below.
    Map.InsertPoint(0.3456789, 0.7654321f, 0.123f);
    Editor.SetSnapDown(true);
    Editor.Repaint();
    Pump(100);
    const TMEnvPoints before = Map.Points;
    const int steps = Editor.Undo->UndoCount();
    Click(Point(1));
    Click(Handle(1));
    for (size_t i = 0; i < before.size(); i++) {
        EXPECT_EQ(Map.Points[i].Delta, before[i].Delta);
        EXPECT_EQ(Map.Points[i].Value, before[i].Value);
        EXPECT_EQ(Map.Points[i].Tension, before[i].Tension);
    }
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);

    const auto lfo = CreateEnvelope<TMLFO>();
    lfo->Speed = 30000;
    lfo->Prepare();
    Show(*lfo);
    Click(Screen(200, 20));
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
    // Puts Map back before the local LFO is destroyed, which the editor would otherwise still
    // refer to.
    Editor.SetEnvelope(&Map);
}

TEST_F(EditorMouse_Points, ThePhaseOfAnLFOFollowsTheMouse) {
    const auto lfo = CreateEnvelope<TMLFO>();
    lfo->Speed = 30000;
    lfo->Prepare();
    Show(*lfo);
    // Phases are 32-bit fractions of a cycle, so dividing by 2^32 gives the part of a cycle that
    // one pixel covers.
    const double perPixel = lfo->SpeedToPhaseInc(Pixel()) / 4294967296.0;
    const TPoint from = Screen(200, 20);
    DragMouse(from, {from.X - 30, from.Y});
    // Dragging to the left pulls later parts of the wave to the start, so the start phase grows.
    EXPECT_NEAR(lfo->GetStartPhase(), 30 * perPixel, 1e-6);
    EXPECT_FALSE(Mouse.PointDragging);
    Editor.SetEnvelope(&Map);
}

TEST_F(EditorMouse, FingersPanZoomAndSpan) {
    const auto touch = [&](int gesture, TPoint from, TPoint to, int oldDistance = 0, int distance = 0,
                           TPoint tap = {}) {
        TGestureEventInfo info;
        info.GestureID = gesture;
        info.Location = from;
        info.Distance = oldDistance;
        info.TapLocation = tap;
        bool handled = false;
        // A gesture comes as a begin and an end, with the old place and distance in the first and
        // the new ones in the second.
        info.Flags = {gfBegin};
        Mouse.EnvVisualGesture(nullptr, info, handled);
        EXPECT_TRUE(handled);
        info.Location = to;
        info.Distance = distance;
        info.Flags = {gfEnd};
        Mouse.EnvVisualGesture(nullptr, info, handled);
        Editor.TimeScroller->StopSmoothing(true);
        EXPECT_EQ(Mouse.DragState, NotDragging);
        EXPECT_TRUE(Editor.PointsVisible);
    };
    const double middle = Editor.View->PixelToTime(300);
    // The fingers go from 100 to 400 apart, so the view shows a quarter of 20, which is 5. The
    // time between them stays at pixel 300.
    touch(igiZoom, {300, 50}, {300, 50}, 100, 400);
    EXPECT_NEAR(Editor.TimeScroller->SelLength(), 5, 1e-6);
    EXPECT_NEAR(Editor.View->PixelToTime(300), middle, Pixel());
    touch(igiPan, {300, 50}, {350, 50});
    EXPECT_NEAR(Editor.View->PixelToTime(350), middle, 2 * Pixel());
    const double a = Editor.View->PixelToTime(100), b = Editor.View->PixelToTime(400);
    // The two places 400 and 100 become the edges of the view, whichever comes first.
    touch(igiPressAndTap, {400, 50}, {100, 50}, 0, 0, {200, 50});
    EXPECT_NEAR(Editor.TimeScroller->Position(), a, 0.01);
    EXPECT_NEAR(Editor.TimeScroller->SelLength(), b - a, 0.01);
    touch(igiTwoFingerTap, {}, {});
    EXPECT_EQ(Editor.TimeScroller->SelLength(), 20);
}

// MOUSE_PICTURES=PREFIX saves what gestures look like.
TEST_F(EditorMouse_Points, Pictures) {
    const char* const prefix = getenv("MOUSE_PICTURES");
    if (!prefix) GTEST_SKIP();
    const auto shoot = [&](const wchar_t* name) {
        Pump(300);
        const TPoint p = Form->ClientToScreen({0, 0});
        SaveScreenshot(AnsiToString(prefix) + name + L".png",
                       {p.X, p.Y, p.X + Form->ClientWidth(), p.Y + Form->ClientHeight()});
    };
    const auto hold = [&](TPoint from, TPoint to, const wchar_t* name) {
        MoveTo(from);
        PressMouse();
        // Stops halfway, so that the drag is under way before it reaches its end. The picture is
        // taken with the button still down.
        MoveTo({(from.X + to.X) / 2, (from.Y + to.Y) / 2});
        MoveTo(to);
        shoot(name);
        ReleaseMouse();
    };
    Click(At(0.25, 0.9), TButton::Right);
    Click(At(0.7, 0.2), TButton::Right);
    hold(Point(1), At(0.4, 0.7), L"point");
    const TPoint handle = Handle(2);
    hold(handle, {handle.X, handle.Y - 60}, L"tension");
    Editor.SetStepDown(true);
    hold(At(0.5, 0.2), At(0.9, 0.8), L"steps");
    Editor.SetStepDown(false);
    // The last two pictures need the sample in place of the curve.
    Editor.SetEnvelope(nullptr);
    Editor.SetSample(Sample.get());
    Pump(300);
    hold(At(12), At(16), L"select");
    const TPoint region = HandleOf(1, true);
    hold(region, {region.X + 20, region.Y}, L"region");
}
