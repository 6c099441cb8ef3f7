// The commands of the Tools menu that process the selection at a click.
#include <cmath>

#include "dsp/SoundProcs_Texts.h"
#include "editor/ClickFree.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

namespace {

constexpr int CaptureLeft = CaptureEdges & ~ceRightEdge, CaptureRight = CaptureEdges & ~ceLeftEdge;
constexpr int FadeBoth = FadeBack | ceFadeSample;

struct TRange {
    TWAVSample& Sample;
    int First, Last;  // a command that deletes frames moves the last one
    float NoiseLevel;
    float Gain = 1;
};

struct TWaveCommandRow {
    TWaveCommand Command;
    const wchar_t* StepName;
    void (*Run)(TRange& range);
    int Before = 0, After = 0;  // what keeps the edges free of clicks
};

void Normalize(TRange& r) {
    r.Sample.Normalize(r.First, r.Last, 1, false, false, true);
}

void GateNoise(TRange& r, bool addMarkers, bool onlyEnds) {
    r.Last = r.Sample.RemoveSilence(r.First, r.Last, r.NoiseLevel, -1, addMarkers, onlyEnds);
}

void ConvertMonoContent(TRange& r) {
    if (r.Sample.Channels > 1 && r.Sample.IsMonoContent()) r.Sample.ConvertFormat(1, r.Sample.Format);
}

// Looks for phases that add up to lower peaks. Long ranges keep theirs.
void NormalizeByPhase(TRange& r) {
    constexpr double longest = 30000;
    if (r.Sample.FramesToMs(double(r.Last) - r.First + 1) > longest) {
        Normalize(r);
        r.Gain = 0;  // that of the phases: they haven't been turned
    } else {
        r.Gain = r.Sample.PhaseRotateForPeak(r.First, r.Last, true);
    }
}

constexpr TWaveCommandRow Commands[] = {
    {wcCenter, L"center", [](TRange& r) { r.Sample.RemoveDCOffset(r.First, r.Last); }, CaptureEdges,
     FadeBoth & ~ceDropAtEnds},
    {wcNormalize, L"normalize", Normalize, CaptureEdges, FadeBoth},
    {wcReverse, L"reverse", [](TRange& r) { r.Sample.Reverse(r.First, r.Last); }, CaptureEdges, FadeBoth},
    {wcInvert, L"reverse polarity", [](TRange& r) { r.Sample.Invert(r.First, r.Last); }, CaptureEdges, FadeBoth},
    {wcSwapChannels, L"swap channels", [](TRange& r) { r.Sample.SwapChannels(r.First, r.Last); }, CaptureEdges,
     FadeBoth},
    {wcGateNoise, L"gate noise", [](TRange& r) { GateNoise(r, false, false); }},
    {wcTrimNoiseAndSlice, L"trim all noise & slice up", [](TRange& r) { GateNoise(r, true, false); }},
    {wcTrimSideNoise, L"trim side noise", [](TRange& r) { GateNoise(r, false, true); }},
    {wcFadeIn, L"fade in",
     [](TRange& r) { r.Sample.Fade(r.First, r.Last, 0, 1, fsWeighted | fsSoftWhenShort, 0.999999f); }, CaptureLeft,
     FadeBoth & ~ceRightEdge},
    {wcFadeOut, L"fade out",
     [](TRange& r) { r.Sample.Fade(r.First, r.Last, 1, 0, fsWeighted | fsSoftWhenShort, 0.9999f); }, CaptureRight,
     FadeBoth & ~ceLeftEdge},
    {wcMonoIfMono, L"convert mono signal to mono format", ConvertMonoContent},
    {wcDeclickIn, L"declick in", [](TRange& r) { r.Sample.SweepFade(r.First, r.Last, false, 1); }},
    {wcDeclickOut, L"declick out", [](TRange& r) { r.Sample.SweepFade(r.First, r.Last, true, 1); }},
    {wcLeftToMono, L"left to mono", [](TRange& r) { r.Sample.ExtractChannel(r.First, r.Last, 0); }, CaptureEdges,
     FadeBoth},
    {wcRightToMono, L"right to mono", [](TRange& r) { r.Sample.ExtractChannel(r.First, r.Last, 1); }, CaptureEdges,
     FadeBoth},
    {wcLossyNormalize, L"lossy normalize", NormalizeByPhase, CaptureEdges, FadeBoth},
};
static_assert([] {
    for (int i = 0; i < wcCount; ++i)
        if (Commands[i].Command != i) return false;
    return std::size(Commands) == size_t(wcCount);
}());

}  // namespace

void TEditorCommands::NormalizeMenuClick(TObject* sender) {
    const size_t tag = size_t(static_cast<TComponent*>(sender)->Tag);
    if (!Editor.Sample || Editor.Sample->IsEmpty() || tag >= std::size(Commands)) return;
    const TWaveCommandRow& command = Commands[tag];
    float gain = 1;
    constexpr TMEUpdate flags = MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Selection | MEUpdate_Regions |
                                MEUpdate_Points | MEUpdate_Tensions;
    Editor.Undo->EditAudio(command.StepName, 0, flags, [&] {
        TRange range = {*Editor.Sample, 0, 0, Editor.NoiseLevel};
        const bool isSelected = Editor.GetSelectionFrames(range.First, range.Last);
        const int oldLast = range.Last, oldLength = range.Sample.Length;
        if (command.Before) Editor.CrossfadeEdges(command.Before, nullptr, range.First, range.Last);
        command.Run(range);
        // Where it has added a tail, the range goes over into that.
        const int tailEdge = range.Sample.Length > oldLength ? ceRightEdge : 0;
        if (command.After) Editor.CrossfadeEdges(command.After & ~tailEdge, nullptr, range.First, range.Last);
        Editor.View->Refresh();
        if (isSelected && range.Last != oldLast) Editor.SelectFrames(range.First, range.Last);
        gain = range.Gain;
    });
    if (tag == wcLossyNormalize)
        Editor.SetStatusText(L"Gain: " + FloatToStrF(AmpToDB(std::abs(gain)), 1) + L"dB  " + FloatToStrF(gain, 2));
}

void TEditorCommands::GetNoiseThresMenuClick(TObject*) {
    int first, last;
    if (!Editor.GetSelectionFrames(first, last)) return;
    Editor.SetEnvDisplayLevel(std::max(Editor.Sample->GetPeak(first, last) * 1.1f, 0x1p-24f));
    Editor.SetViewNoise(true);
}
