// Mixing by a curve: pasted audio, the lanes over the sample, and playing it by one of them.
#include <algorithm>
#include <cmath>
#include <limits>

#include "editor/ClickFree.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "sample/DSP_Resample.h"

constexpr int SoundLanes = 7, ScratchLane = 3, ScratchMask = 8;  // masks of the lanes, but for ScratchLane

namespace {

// The values of a curve, frame by frame from its start on.
class TLaneReader {
public:
    TLaneReader(const TCustomMEnvelope& lane, double step) : Lane(lane), Step(step) { Lane.StartScan(State); }
    void Read(std::span<double> values) {
        values[0] = State.Value;
        Lane.AdvanceScan(State, Step, values.subspan(1));
        Lane.AdvanceScan(State, Step);
    }

private:
    const TCustomMEnvelope& Lane;
    const double Step;
    TMEnvPlayState State;
};

}  // namespace

// The clip may reach beyond the end.
static void MakeRoom(TWAVSample& sample, int64_t last) {
    if (!sample.EnsureInMemory()) throw EOutOfMemory();
    if (last >= sample.Length) sample.ResizeAt(sample.Length, int(last + 1 - sample.Length), true);
}

void TEditorCommands::PasteMixEnvelope(const TWAVSample& clip, int first, int& last) {
    constexpr int Block = 65536;
    TWAVSample& sample = *Editor.Sample;
    {
        const TStatusText status(Editor, L"Processing mix envelope...");
        const double step = Editor.View->TotalTime / std::max(sample.Length, 1);
        MakeRoom(sample, int64_t(first) + clip.Length - 1);
        last = first + clip.Length - 1;
        TLaneReader lane(Editor.AmpMaps.Map(ScratchLane), step);
        std::vector<double> amounts(Block);
        for (int at = 0; at < sample.Length; at += Block) {
            const int count = std::min(Block, sample.Length - at);
            lane.Read({amounts.data(), size_t(count)});
            for (int i = at; i < at + count; i++) {
                const float amount = float(amounts[size_t(i - at)]);
                for (int c = 0; c < sample.Channels; c++) {
                    const bool isInside = i >= first && i <= last;
                    const float added = isInside ? clip.GetSample(i - first, std::min<int>(c, clip.Channels - 1)) : 0;
                    sample.SetSample(i, c, added * amount + sample.GetSample(i, c) * (1 - amount));
                }
            }
            ReportProgress(&Editor, at, sample.Length - 1);
        }
        sample.Changed(false);
        Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, ScratchMask);
    }
    SelectAmpEnvelope(-1);
}

void TEditorCommands::PasteMixSpectral(TSpectralMixTool& tool, TWAVSample& clip, int first, int& last) {
    TWAVSample& sample = *Editor.Sample;
    MakeRoom(sample, int64_t(first) + clip.Length - 1);
    last = first + clip.Length - 1;
    Editor.CrossfadeEdges(CaptureEdges, nullptr, first, last);
    {
        const TStatusText status(Editor, L"Processing source...");
        tool.FilterRange(clip, 0, clip.Length - 1, false);
    }
    {
        const TStatusText status(Editor, L"Processing target...");
        tool.FilterRange(sample, first, last, true);
    }
    sample.PasteSample(clip, first, last, TPasteMode::Mix);
    Editor.CrossfadeEdges(FadeBack | ceFadeSample, nullptr, first, last);
    sample.Changed(false);
}

// ---- The sample by its lanes

void TEditorCommands::MixdownAmpEnvelopes(bool withUndo) {
    if (!Editor.Sample || !Editor.AmpMaps.HasMaps()) return;
    const auto reset = [&] { Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, SoundLanes); };
    if (Editor.AmpMaps.NeutralState(SoundLanes) > 0) {
        const TEditorEdit edit(Editor, MEUpdate_Points);
        Editor.KeepOrigin();
        return reset();
    }
    const auto mix = [&] {
        const TStatusText status(Editor, L"Processing amp envelopes...");
        if (!Editor.Sample->EnsureInMemory()) throw EOutOfMemory();
        Editor.AmpMaps.ApplyToSample(*Editor.Sample);
        reset();
    };
    if (withUndo) {
        Editor.Undo->EditAudio(L"mixdown amp envelopes", ufKeepPlaying | ufKeepLanes | ufKeepScratchLane | ufLanes,
                               MEUpdate_All, mix);
    } else {
        const TWaitCursor wait;
        const TEditorEdit edit(Editor, MEUpdate_All);
        mix();
    }
    SelectAmpEnvelope(-1);
}

// The lane's values are positions: 0 the start, 1 the end.
void TEditorCommands::ScratchMenuClick(TObject*) {
    if (!Editor.Sample || Editor.Sample->IsEmpty()) return;
    if (Editor.AmpMaps.NeutralState(ScratchMask) > 0) return;  // nothing is drawn: it would stand still
    Editor.Undo->EditAudio(L"scratch (envelope)", ufLanes | ufKeepScratchLane, MEUpdate_All, [&] {
        constexpr int Block = 16, Taps = 256;
        constexpr double MostSpeed = 512;
        TWAVSample& sample = *Editor.Sample;
        const TStatusText status(Editor, L"Processing scratching envelope...");
        const TWAVSample source(sample, true);
        sample.ConvertFormat(sample.Channels, sfFloat32);

        TLaneReader lane(Editor.AmpMaps.Map(ScratchLane), Editor.View->TotalTime / sample.Length);
        TResampler resampler;
        resampler.SetQuality(Taps);
        resampler.SetSource(source,
                            source.HasLoop() && source.LoopEnabled && source.Loop.SampleEnd == source.Length - 1);
        double before = -MostSpeed, positions[Block];
        for (int first = 0; first < sample.Length; first += Block) {
            const std::span block(positions, size_t(std::min(Block, sample.Length - first)));
            lane.Read(block);
            double speed = MostSpeed;
            for (double& position : block) {
                position *= sample.Length;
                speed = std::min(speed, std::abs(position - before));
                before = position;
            }
            resampler.SetSpeed(speed);
            resampler.RenderPositions(sample.FloatPtr(first), block, false);
            if (first % 1024 == 0) ReportProgress(&Editor, first, sample.Length - 1);
        }
        sample.Changed(false);
        Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, ScratchMask);
    });
    SelectAmpEnvelope(-1);
}
