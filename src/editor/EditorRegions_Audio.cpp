// Commands that find regions in the audio, or process the audio of all regions.
#include <algorithm>
#include <cmath>
#include <map>
#include <span>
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

// A part of the sample, up to the frame before End, that gets so many octaves of level (6 dB) louder.
struct TRaisedPart {
    int First, End;
    double Level;
    int Length() const { return End - First; }
};

// Every region gets the loudest one's peak or average, whichever takes less. One within others has a level of its own.
std::vector<TRaisedPart> EqualizeRegions(const TWAVSample& sample, int lead) {
    struct TLoudness {
        int First, End;
        float Peak, RMS;
    };
    std::vector<TLoudness> regions;
    float peak = 0, rms = 0;
    for (int i = 0; i < sample.RegionCount(); i++) {
        const int first = sample.GetRegion(i)->SampleStart, end = sample.GetRegionEnd(i) + 1;
        const int last = end - std::min(lead, (end - first) / 2) - 1;
        regions.push_back({first, end, sample.GetPeak(first, last), sample.GetRMS(first, last)});
        peak = std::max(peak, regions.back().Peak);
        rms = std::max(rms, regions.back().RMS);
    }
    std::ranges::stable_sort(regions, {}, [](const TLoudness& each) { return std::pair(each.First, -each.End); });

    std::map<int, double> levels = {{0, 0}, {sample.Length, 0}};  // by where each begins
    for (const TLoudness& each : regions) {
        if (!(each.RMS > 0)) continue;
        const double after = std::prev(levels.upper_bound(each.End))->second;
        levels.erase(levels.lower_bound(each.First), levels.upper_bound(each.End));
        levels[each.First] = std::log2(std::min(peak / each.Peak, rms / each.RMS));
        levels[each.End] = after;
    }
    std::vector<TRaisedPart> parts;
    for (auto each = levels.begin(); each->first < sample.Length; ++each)
        parts.push_back({each->first, std::next(each)->first, each->second});
    return parts;
}

// Leaves the end of each part to what follows, and lets nothing get louder than the loudest region was.
std::vector<TRaisedPart> LimitLevels(const TWAVSample& sample, std::span<const TRaisedPart> parts, int lead) {
    float loudest = 0;
    bool goesRound = false;  // it may be a loop
    for (int i = 0; i < sample.RegionCount(); i++) {
        loudest = std::max(loudest, sample.GetPeak(sample.GetRegion(i)->SampleStart, sample.GetRegionEnd(i)));
        goesRound |= sample.GetRegionEnd(i) == sample.Length - 1;
    }
    std::vector<TRaisedPart> limited;
    const auto add = [&](int first, int end, double level) {
        if (first == end) return;
        const double room = std::log2(double(loudest) / sample.GetPeak(first, end - 1));
        limited.push_back({first, end, std::clamp(level, 0.0, std::max(room, 0.0))});
    };
    for (size_t i = 0; i < parts.size(); i++) {
        const TRaisedPart& part = parts[i];
        const TRaisedPart& next = i + 1 < parts.size() ? parts[i + 1] : goesRound ? parts[0] : part;
        const int tail = part.End - std::min({lead, part.Length() / 2, next.Length()});
        add(part.First, tail, part.Level);
        add(tail, part.End, next.Level);
    }
    return limited;
}

// Where the level changes, it does so by a step a frame, on the side of the higher one.
void Raise(TWAVSample& sample, std::span<const TRaisedPart> parts, double step) {
    std::vector<double> following(parts.size(), INFINITY);  // the level that the frame behind each part may have
    for (size_t i = parts.size() - 1; i > 0; i--)
        following[i - 1] = std::min(parts[i].Level, following[i] + step * parts[i].Length());
    double level = INFINITY, gain = 1;
    for (size_t i = 0; i < parts.size(); i++)
        for (int frame = parts[i].First; frame < parts[i].End; frame++) {
            const double before = level;
            level = std::min({parts[i].Level, before + step, following[i] + step * (parts[i].End - frame)});
            if (level != before) gain = std::exp2(level);
            float* const values = sample.FloatPtr(frame);
            for (int c = 0; c < sample.Channels; c++) values[c] = float(values[c] * gain);
        }
}

}  // namespace

void TEditorRegions::NormalizeRegionsMenuClick(TObject*) {
    if (!Editor.Sample || Editor.Sample->IsEmpty() || Editor.Sample->RegionCount() == 0) return;
    Editor.Undo->EditAudio(L"normalize regions", 0, ProcessFlags, [&] {
        TWAVSample& sample = *Editor.Sample;
        // Hits often start a little before their marker: the last 10 ms of a region don't tell how loud it is.
        const int lead = std::max(Round(sample.MsToFrames(10)), 1);
        constexpr double octaves = 4;  // that the level changes by meanwhile
        const std::vector<TRaisedPart> parts = LimitLevels(sample, EqualizeRegions(sample, lead), lead);
        sample.ConvertFormat(sample.Channels, sfFloat32);
        if (!sample.EnsureInMemory()) throw EOutOfMemory();
        Raise(sample, parts, octaves / lead);
        sample.Changed(false);
    });
}
