// Commands that find regions in the audio, or process the audio of all regions.
#include <algorithm>
#include <cmath>
#include <vector>

#include "analysis/DSP_BeatDetection.h"
#include "analysis/DSP_PitchDetection.h"
#include "analysis/DSP_SpectralPrint.h"
#include "analysis/DSP_TempoDetection2.h"
#include "controls/buttons/QuickBtn.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

// ---- Slicing

void TEditorRegions::AutoRoughMenuClick(TObject* sender) {
    if (!Editor.Sample || Editor.Sample->IsEmpty()) return;
    constexpr float strengths[] = {0.33f, 1, 1.67f};
    const float gain = std::exp2(strengths[std::clamp(int(static_cast<TComponent*>(sender)->Tag), 0, 2)]) - 1;
    TBeatDetector detector;
    detector.Band0.Gain = detector.Band1.Gain = gain;
    {
        const TWaitCursor wait;
        const TStatusText status(Editor, L"Slicing...");
        const bool isDone = RunUntilEscape([&] {
            detector.Analyze(*Editor.Sample);
            detector.Detect();
        });
        if (!isDone) return;
    }
    int first, last;
    Editor.GetSelectionFrames(first, last);
    Edit(L"auto-slice", [&] { detector.ApplySlices(*Editor.Sample, first, last); });
    const int count = Editor.Sample->RegionCount();
    Editor.SetStatusText(L"Found " + IntToStr(count) + (count > 1 ? L" slices" : L" slice"));
    Editor.View->Refresh();
    ShowRegions();
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::GridSmallMenuClick(TObject* sender) {
    if (!Editor.Sample || Editor.Sample->IsEmpty()) return;
    const TEditorAxis& axis = Editor.View->Axes[axTime];
    const int tag = int(static_cast<TComponent*>(sender)->Tag);
    double time = tag == 0 ? axis.FineStep : tag == 1 ? axis.BeatLength : axis.BarLength;
    if (!(time > 0)) time = axis.BeatLength;
    const double step = Editor.View->TimeToSamples(time);
    if (!std::isfinite(step) || step < 1) return;
    int first, last;
    Editor.GetSelectionFrames(first, last);
    Edit(L"grid-slice", [&] {
        TWAVSample& sample = *Editor.Sample;
        sample.DeleteRegionsInRange(first, last, 1 << rkBeat);
        std::vector<int> frames;
        for (double at = first; at <= last; at += step) frames.push_back(std::min(Round(at), last));
        sample.AddMarkers(frames);
    });
    Editor.View->Refresh();
    ShowRegions();
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::Detect(const String& stepName, const String& caption, void (*detect)(TWAVSample& sample)) {
    if (!Editor.Sample || Editor.Sample->IsEmpty()) return;
    std::unique_ptr<TWAVSample> copy;  // the host needn't wait for the analysis
    {
        const TWaitCursor wait;
        const TStatusText status(Editor, caption);
        copy = std::make_unique<TWAVSample>(*Editor.Sample, true);
        if (!RunUntilEscape([&] { detect(*copy); })) return;
    }
    Editor.Undo->Edit(stepName, ufTimeBase, MEUpdate_Regions | MEUpdate_Format | MEUpdate_Selection, [&] {
        Editor.View->ChangeTimeBase([&] { Editor.Sample->Assign(*copy, spRegions | spTempo | spLoop); });
    });
    ShowRegions();
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::BeatDetectMenuClick(TObject*) {
    Detect(L"detect beats", L"Detecting beats...",
           [](TWAVSample& sample) { TTempoDetector(sample).Detect(TTempoMarkers::Beats); });
}
void TEditorRegions::PitchSliceMenuClick(TObject*) {
    Detect(L"detect pitch regions", L"Detecting pitch regions...",
           [](TWAVSample& sample) { TPitchDetector(sample).Detect(true); });
}

void TEditorRegions::AutoRenameRegionsMenuClick(TObject*) {
    if (!Editor.Sample || Editor.Sample->RegionCount() == 0) return;
    std::vector<AnsiString> names;
    {
        const TWaitCursor wait;
        const TStatusText status(Editor, L"Detecting...");
        TWAVSample copy(*Editor.Sample, true);
        copy.ConvertFormat(1, sfFloat32);
        copy.SetSampleRate(44100, 6);
        TSpectralPrint print;
        const int attack = Round(copy.MsToFrames(200));
        for (int i = 0; i < copy.RegionCount(); i++) {
            ReportProgress(&Editor, i, copy.RegionCount() - 1);
            const int start = copy.GetRegion(i)->SampleStart;
            print.Analyze(copy, start, std::min(start + attack, copy.GetRegionEnd(i)));
            names.emplace_back(print.Classify());
        }
    }
    Edit(L"Auto rename", [&] {
        TWAVRegions& regions = Editor.Sample->Regions;
        for (size_t i = 0; i < std::min(names.size(), regions.size()); i++) regions[i].Name = names[i];
    });
}

// ---- Edges

static void AlignToZeroCrossings(const TWAVSample& sample, TWAVRegion& region) {
    if (region.SampleStart > 0) region.SampleStart = sample.SnapToZeroCrossing(region.SampleStart);
    if (region.IsMarker()) return;
    const int next = std::min(sample.Length - 1, region.SampleEnd + 1);
    region.SampleEnd = std::max(region.SampleStart, sample.SnapToZeroCrossing(next) + region.SampleEnd - next);
}

void TEditorRegions::ZXCheckRegionsMenuClick(TObject*) {
    if (!Editor.Sample || Editor.Sample->RegionCount() == 0) return;
    Edit(L"zero-cross check all regions", [&] {
        for (TWAVRegion& region : Editor.Sample->Regions) AlignToZeroCrossings(*Editor.Sample, region);
        Editor.Sample->ValidateRegions(false, false, AllRegionKinds);
    });
    Editor.NotifyHost(TMEHostEvent::Regions);
}

constexpr TMEUpdate ProcessFlags =
    MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Selection | MEUpdate_Regions | MEUpdate_Points | MEUpdate_Tensions;

void TEditorRegions::DeclickInRegionsMenuClick(TObject* sender) {
    constexpr const wchar_t* names[] = {L"declick in all regions", L"declick out all regions", L"perfect all regions"};
    enum { In, Out, Perfect };
    const int tag = int(static_cast<TComponent*>(sender)->Tag);
    if (!Editor.Sample || Editor.Sample->RegionCount() == 0 || tag < In || tag > Perfect) return;
    Editor.Undo->EditAudio(names[tag], 0, ProcessFlags, [&] {
        TWAVSample& sample = *Editor.Sample;
        for (int i = 0; i < sample.RegionCount(); i++) {
            if (sample.IsRegionDuplicate(i)) continue;
            TWAVRegion& region = *sample.GetRegion(i);
            if (tag == Perfect) AlignToZeroCrossings(sample, region);
            const int end = sample.GetRegionEnd(i);
            if (tag != Out) sample.SweepFade(region.SampleStart, end, false, 1);
            if (tag != In) sample.SweepFade(region.SampleStart, end, true, 1);
        }
        sample.ValidateRegions(false, false, AllRegionKinds);
        sample.Changed(false);
    });
}

// ---- Loudness

namespace {

struct TLoudness {
    float Peak, RMS, Gain;
};

// The gains that make every region as loud as the loudest, by peak or by average, whichever takes less.
std::vector<TLoudness> MeasureRegions(const TWAVSample& sample, int guard) {
    std::vector<TLoudness> regions;
    float peak = 0, rms = 0;
    for (int i = 0; i < sample.RegionCount(); i++) {
        const int start = sample.GetRegion(i)->SampleStart, end = std::max(start, sample.GetRegionEnd(i) - guard);
        regions.push_back({sample.GetPeak(start, end), sample.GetRMS(start, end), 0});
        peak = std::max(peak, regions.back().Peak);
        rms = std::max(rms, regions.back().RMS);
    }
    for (TLoudness& region : regions)
        if (region.RMS > 0 && region.Peak > 0) region.Gain = std::min(peak / region.Peak, rms / region.RMS);
    return regions;
}

}  // namespace

void TEditorRegions::NormalizeRegionsMenuClick(TObject*) {
    if (!Editor.Sample || Editor.Sample->RegionCount() == 0) return;
    Editor.Undo->EditAudio(L"normalize regions", 0, ProcessFlags, [&] {
        TWAVSample& sample = *Editor.Sample;
        const int guard = Round(sample.MsToFrames(10));
        const std::vector<TLoudness> regions = MeasureRegions(sample, guard);
        sample.ConvertFormat(sample.Channels, sfFloat32);
        if (!sample.EnsureInMemory()) throw EOutOfMemory();
        for (int i = 0; i < sample.RegionCount(); i++) {
            const int start = sample.GetRegion(i)->SampleStart, end = sample.GetRegionEnd(i);
            if (sample.IsRegionDuplicate(i) || start >= end) continue;
            // Towards its end the gain becomes that of the region that follows; after the last one comes the first.
            const auto next = std::ranges::lower_bound(sample.Regions, end + 1, {}, &TWAVRegion::SampleStart);
            float gain = regions[size_t(i)].Gain, target = gain;
            if (end == sample.Length - 1)
                target = regions[0].Gain;
            else if (next != sample.Regions.end() && next->SampleStart == end + 1)
                target = regions[size_t(next - sample.Regions.begin())].Gain;
            const int ramp = std::max(start, end - guard);
            const float step = (target - gain) / float(std::max(end - ramp, 1));
            for (int frame = start; frame <= end; frame++) {
                for (int c = 0; c < sample.Channels; c++) sample.FloatPtr(frame)[c] *= gain;
                if (frame >= ramp) gain += step;
            }
        }
        sample.Changed(false);
    });
}
