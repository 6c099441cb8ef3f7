// What the editor's painter puts on the screen, and what it remembers of it for the mouse.
#include "editor/EditorPainter.h"

#include <cmath>

#include "controls/text/QuickLabels.h"
#include "EditorWindow.h"

// Paints the editor into bitmaps and then asks its painter where regions and points lie.
// ExpectStripsToMatch paints one view whole and again strip by strip under a moving clip, and
// compares the pixels; Curve supplies lines of mixed shapes for it. The other tests set a sample
// or an envelope, let the window paint in Pump and read VisRegions or VisPoints. What is removed
// after that painting must be missing from these lists at once.
struct EditorPainter : TEditorWindowTest {
    TEditorPainter& Painter = *Editor.Painter;

    void PaintTo(TDIB& dib) { PaintWinControlToDIB(&Editor, dib, 0, 0); }

    std::unique_ptr<TCustomMEnvelope> Curve(std::unique_ptr<TCustomMEnvelope> curve, int count = 9) {
        curve->ClearPoints();
        const uint8_t shapes[] = {esSingleCurve, esDoubleCurve, esHold, esPulse, esWave};
        for (int i = 0; i < count; i++) {
            // Every fourth point has delta 0 and shares its time with the one before, which makes
            // a vertical step. The values 0, 0.37, 0.74, 0.11 jump about, so neighbours differ.
            curve->AddPoint(i % 4 == 3 ? 0 : 8.0 / count, float(i * 37 % 100) / 100, 0.5f);
            curve->Points.back().Shape = shapes[i % 5];
        }
        curve->Prepare();
        return curve;
    }

    // Paints everything, then strips of it once more.
    void ExpectStripsToMatch(const char* what) {
        Pump();
        TDIB whole(Editor.Width(), Editor.Height(), 32), strips(Editor.Width(), Editor.Height(), 32);
        PaintTo(whole);
        // Strips of 7, 36, 84 and 33 columns put the seams at 7, 43, 127 and 160, at irregular
        // places. The + 1 keeps a strip from being empty, with which the loop would never end.
        for (int x = 0, width = 7; x < strips.GetWidth(); x += width, width = width * 5 % 97 + 1) {
            strips.SetClip({x, 0, x + width, strips.GetHeight()});
            PaintTo(strips);
        }
        int differences = 0;
        // The counter rises at each different pixel but is 0 only at the first, so a seam gives
        // one message with its place, not thousands.
        for (int y = 0; y < Editor.EnvVisual->Height(); y++)
            for (int x = 0; x < Editor.EnvVisual->Width(); x++)
                if (whole.GetPixel(x, y) != strips.GetPixel(x, y) && !differences++)
                    ADD_FAILURE() << what << ": the first different pixel is (" << x << ", " << y << ")";
        EXPECT_EQ(differences, 0) << what;
    }
};

TEST_F(EditorPainter, ARepaintOfAPartLeavesNoSeams) {
    const auto envelope = Curve(CreateEnvelope<TMEnvelope>()), lfo = Curve(CreateEnvelope<TMLFO>());
    envelope->AttackEnd = 2;
    envelope->SetLoop(3, 5);
    static_cast<TMLFO&>(*lfo).Speed = 40000;
    lfo->Prepare();
    Editor.SetEnvelope(envelope.get());
    ExpectStripsToMatch("an envelope");
    Editor.SetEnvelope(lfo.get());
    ExpectStripsToMatch("an LFO");

    Editor.ViewGradient = true;
    Sample->SetLoop(100000, 200000);
    Sample->GetRegion(0)->KeyNum = 60;
    Editor.SetSample(Sample.get());
    Editor.SetSelection(3, 5);
    ExpectStripsToMatch("a sample");
    TVolMap& lane = Editor.AmpMaps.Map(1);
    lane.InsertPoint(5, 0.9f, 0.3f);
    ExpectStripsToMatch("a sample with a lane");
    Editor.AttachEnvelope(&lane);
    ExpectStripsToMatch("a lane over its sample");
    Editor.AttachEnvelope(nullptr);
    for (const int mode : {0, 1}) {
        Editor.DualVisMode = true;
        Editor.View->SetMode(mode);
        ExpectStripsToMatch("waveform and spectrum");
    }
}

TEST_F(EditorPainter, RegionsLieWhereTheyArePainted) {
    Editor.SetSample(Sample.get());
    Sample->SetLoop(240000, 480000 - 1);
    Sample->AddRegion("", 300000, MarkerEnd);
    Editor.Repaint();
    Pump();
    const auto regions = Painter.VisRegions();
    // Four regions, the marker and the loop. The list runs from the last region back to the first,
    // and the loop closes it.
    ASSERT_EQ(regions.size(), 6u);
    const auto column = [&](int frame) { return Editor.View->TimeToPixel(Editor.View->SamplesToTime(frame)); };
    EXPECT_EQ(regions[0].Index, 4);
    EXPECT_EQ(regions[0].EndRect, TWAVVisRegion::None) << "a marker has no end";
    EXPECT_EQ(regions[4].Index, 0);
    EXPECT_EQ(regions[4].StartRect.Left, column(48000));
    EXPECT_EQ(regions[4].StartRect.Top, 0);
    // R1 ends with frame 71999, so its last column is the one before that of frame 72000.
    EXPECT_EQ(regions[4].EndRect.Right, column(72000) - 1);
    EXPECT_LE(regions[4].StartRect.Right, regions[4].EndRect.Left) << "the name ends before the end's handle";
    EXPECT_EQ(regions[5].Index, LoopIndex);
    EXPECT_EQ(regions[5].StartRect.Bottom, Editor.EnvVisual->Height()) << "the loop's handles are at the bottom";

    // Two units are one second here, so the view holds frames 48000 to 48240, which belong to R1.
    Editor.View->ZoomTo(2, 2.01);
    Editor.ViewLoop = false;
    Editor.Repaint();
    Pump(500);
    ASSERT_EQ(Painter.VisRegions().size(), 1u) << "only what is in view";
    EXPECT_EQ(Painter.VisRegions()[0].Index, 0);
}

TEST_F(EditorPainter, ALongNameIsCutBetweenTwoCharacters) {
    Editor.SetSample(Sample.get());
    const auto end = [&](const AnsiString& name) {
        while (Sample->RegionCount()) Sample->DeleteRegion(0);
        Sample->AddRegion(name, 0, MarkerEnd);
        Editor.Repaint();
        Pump();
        return Painter.VisRegions()[0].StartRect.Right;
    };
    // One more i makes 128 bytes, which still fit. The ü takes two in UTF-8, of which only the
    // first would fit, so the whole character is dropped.
    const AnsiString most(127, 'i');
    EXPECT_LT(end(most), end(most + "i")) << "there is room";
    EXPECT_EQ(end(most + "\u00FC"), end(most));
}

TEST_F(EditorPainter, WhatIsGoneSinceTheLastPaintingCantBeHit) {
    Sample->SetLoop(0, 1000);
    Editor.SetSample(Sample.get());
    Pump();
    ASSERT_EQ(Painter.VisRegions().size(), 5u);
    // Nothing is pumped between the deletions and the questions, so the list itself must leave out
    // what is gone. Regions 0 and 1 remain; a loop that starts at -1 is none.
    Sample->DeleteRegion(3);
    Sample->DeleteRegion(1);
    Sample->Loop.SampleStart = -1;
    ASSERT_EQ(Painter.VisRegions().size(), 2u);
    for (const TWAVVisRegion& region : Painter.VisRegions()) EXPECT_LT(region.Index, 2);
    Editor.SetSample(nullptr);
    EXPECT_TRUE(Painter.VisRegions().empty());

    const auto envelope = Curve(CreateEnvelope<TMEnvelope>());
    Editor.SetEnvelope(envelope.get());
    Pump();
    EXPECT_EQ(Painter.VisPoints().size(), 9u);
    envelope->Points.resize(2);
    EXPECT_EQ(Painter.VisPoints().size(), 2u);
    Editor.SetEnvelope(nullptr);
    EXPECT_TRUE(Painter.VisPoints().empty());
}

TEST_F(EditorPainter, PointsFadeWhereTheyCrowd) {
    const auto envelope = Curve(CreateEnvelope<TMEnvelope>(), 60);
    // The first 45 points share one time and the other 15 follow 0.05 apart, so point 10 vanishes
    // in the crowd while the last one is opaque.
    for (int i = 0; i < 60; i++) envelope->Points[size_t(i)].Delta = i < 45 ? 0 : 0.05;
    envelope->Prepare();
    Editor.SetEnvelope(envelope.get());
    Pump();
    const auto points = Painter.VisPoints();
    ASSERT_EQ(points.size(), 60u);
    EXPECT_EQ(points[10].Alpha, 0);
    EXPECT_EQ(points[59].Alpha, 1);
    EXPECT_EQ(points[59].X, Editor.View->TimeToPixel(envelope->TotalLength()));
    EXPECT_NEAR(points[59].Y, Editor.View->LevelToPixel(envelope->Points[59].Value), 0.5);
}
