/*
 * Checks Blur on sounds whose place and level are known, and then the dialog with its curve. Most
 * of the direct tests use TBurst, a burst in the middle of silence, because there it is easy to
 * see where the sound has gone and how far it has spread. The dialog test edits the curve,
 * cancels, opens the tool again, accepts and undoes, comparing the bytes of the sample on the way.
 */
#include "tools/Blur.h"

#include <cmath>

#include "controls/text/QuickLabels.h"
#include "editor/EditorFolders.h"
#include "tools/ToolWindow.h"

namespace {

std::unique_ptr<TMMap> MakeHill() {
    auto map = CreateEnvelope<TMMap>();
    // The points that a new envelope may bring along go first. Prepare follows the last change of
    // the curve, as it does after SetConstant further down.
    map->ClearPoints();
    map->AddPoint(0, 0, 0);
    map->AddPoint(0.5, 1, 0);
    map->AddPoint(0.5, 0, 0);
    map->Prepare();
    return map;
}

// A second of 48 kHz with a short burst in its middle.
struct TBurst : TWAVSample {
    TBurst() : TWAVSample(1, sfFloat32, 48000, true) {
        SampleRate = StoredRate = 48000;
        GenerateTone(23900, 24099, 1000, 0, 0.5f);
    }
};

// Where the energy of the range lies.
double CenterOfSound(const TWAVSample& sample) {
    // The mean frame number, each frame weighted with its squared value. A silent sample would
    // give 0 / 0, so this is only for samples that have sound.
    double sum = 0, weighted = 0;
    for (int i = 0; i < sample.Length; i++) {
        const double energy = std::pow(sample.GetSample(i, 0), 2);
        sum += energy;
        weighted += energy * i;
    }
    return weighted / sum;
}

TEST(Blur, SpreadsTheSoundAroundItsPlace) {
    const auto hill = MakeHill();
    const struct {
        double Offset;
        int Center;
    } cases[] = {{0, 24000}, {0.5, 28800}, {-0.5, 19200}};
    // The noise of 200 ms is 9600 frames long, and the offset counts in such lengths: 0.5 moves
    // the centre by 4800, from 24000 to 28800. The sound spreads 4800 frames to each side, so 5200
    // before the centre there is silence, with 400 frames to spare. The 600 allow for the noise
    // being uneven.
    for (const auto& c : cases) {
        TBurst sample;
        const float level = sample.GetRMS(0, 47999);
        Blur(sample, 0, 47999, *hill, {.Length = 200, .Offset = c.Offset});
        EXPECT_NEAR(CenterOfSound(sample), c.Center, 600) << c.Offset;
        EXPECT_NEAR(sample.GetRMS(0, 47999), level, level * 1e-3) << "as loud as before";
        EXPECT_LT(sample.GetPeak(0, c.Center - 5200), 1e-5) << "nothing beyond the noise";
    }
}

// The noise is 500 ms long, the sound a second.
TEST(Blur, AnOffsetNeverMakesWhatIsLeftLouder) {
    const auto hill = MakeHill();
    for (const double offset : {-2.0, -1.5, -0.5, 0.5, 1.5, 2.0}) {
        TWAVSample sample(1, sfFloat32, 96000, true);
        sample.SampleRate = sample.StoredRate = 48000;
        sample.GenerateNoise(24000, 71999, true, 0.1f, 1);
        Blur(sample, 24000, 71999, *hill, {.Length = 500, .Offset = offset, .UseOutside = false});
        // A positive offset moves the sound towards the end, so the last 6000 frames are where too
        // much gain for the little that is left would show.
        const float left = sample.GetRMS(24000, 71999), loudest = sample.GetRMS(offset > 0 ? 66000 : 24000, 72000);
        EXPECT_LT(left, 0.101f) << offset;
        EXPECT_LT(loudest, 0.15f) << offset;
    }
    // 500 ms are 24000 frames, so the offset of 2 moves the burst from 24000 to 72000. Even spread
    // by 12000 it begins at about 60000, behind the end of the sample, and exact silence has to
    // remain.
    TBurst sample;
    Blur(sample, 0, 47999, *hill, {.Length = 500, .Offset = 2});
    EXPECT_EQ(sample.GetPeak(0, 47999), 0) << "the rounding of what has gone";
}

TEST(Blur, IsTheSameEachTimeAndAnotherInEachChannel) {
    const auto hill = MakeHill();
    TBurst samples[2];
    for (TWAVSample& sample : samples) {
        // Both channels start as copies of the one burst, so a difference between them afterwards
        // can only come from the blur. The second sample gets the same treatment, and its bytes
        // have to be equal.
        sample.ConvertFormat(2, sfFloat32);
        Blur(sample, 0, 47999, *hill, {.Length = 200});
        EXPECT_FALSE(sample.IsMonoContent());
    }
    EXPECT_EQ(BytesOf(samples[0]), BytesOf(samples[1]));
}

TEST(Blur, LeavesAloneWhatItIsToldTo) {
    const auto hill = MakeHill();
    TBurst sample;
    const auto before = BytesOf(sample);
    Blur(sample, 0, 47999, *hill, {.Length = 200, .Mix = 0});
    EXPECT_EQ(BytesOf(sample), before);
    // The burst ends at frame 24099, just before this range. With a reach of 4800 frames it would
    // get in if the sound outside were used. The sample is still unchanged from the call with no
    // mix.
    Blur(sample, 24200, 47999, *hill, {.Length = 200, .UseOutside = false});
    EXPECT_EQ(sample.GetPeak(24200, 47999), 0) << "the burst before the range has leaked into it";
    hill->SetConstant(0);
    hill->Prepare();
    TBurst other;
    Blur(other, 0, 47999, *hill, {.Length = 200});
    EXPECT_EQ(BytesOf(other), before) << "without any noise there is nothing to blur with";
}

struct BlurForm : TToolTest {
    // Points the editor to the Data folder beside the test program before the test opens the
    // dialog.
    BlurForm() {
        wchar_t program[MAX_PATH] = {};
        GetModuleFileNameW(nullptr, program, MAX_PATH);
        SetEditorDataFolder(ExtractFilePath(program) + L"Data");
    }
};

TEST_F(BlurForm, TheCurveIsDrawnInTheDialogAndStays) {
    const auto before = BytesOf(*Sample);
    int points = 0;
    EXPECT_TRUE(
        UseTool(Editor.Menus->BlurMenu, {[] {
                                             TControl& panel = Find(L"EnvPanel");
                                             const TPoint arrow = panel.ClientToScreen({panel.Width() - 12, 10});
                                             ClickAt(arrow.X, arrow.Y);
                                         },
                                         [] { Sleep(10); }, [] { Sleep(10); },
                                         [] {
                                             if (getenv("TOOL_PICTURES")) {
                                                 Dialog().Name = L"MEBlurToolFormOpen";
                                                 TakePicture();
                                             }
                                         },
                                         [&] {
                                             // The count is kept outside the steps, as the next
                                             // step and the dialog opened later both compare with
                                             // it.
                                             const auto& curve = Find<TMEnvEditor>(L"EnvEditor");
                                             points = curve.Envelope->Count();
                                             const TPoint p = CenterOf(*curve.EnvVisual);
                                             ClickAt(p.X + 20, p.Y, TButton::Right);
                                         },
                                         [&] {
                                             EXPECT_EQ(Find<TMEnvEditor>(L"EnvEditor").Envelope->Count(), points + 1);
                                             TypeKey(VK_ESCAPE);
                                         }}));
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_TRUE(UseTool(Editor.Menus->BlurMenu, {[&] {
                                                     // The added point is still there although the first
                                                     // dialog was left with Escape: cancelling spares the
                                                     // sample but doesn't take the curve back.
                                                     EXPECT_EQ(Find<TMEnvEditor>(L"EnvEditor").Envelope->Count(),
                                                               points + 1);
                                                     Click(L"PrevBtn");
                                                 },
                                                 [&] { EXPECT_TRUE(Preview); }, [] { Click(L"OkBtn"); }}));
    Keep(L"blur");
    EXPECT_NE(BytesOf(*Sample), before);
    // A single undo has to bring back everything that accepting changed.
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Sample), before);
}

}  // namespace
