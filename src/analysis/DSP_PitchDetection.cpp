#include "analysis/DSP_PitchDetection.h"

#include <cmath>

#include "analysis/SampleFeed.h"
#include "core/AllTools.h"
#include "core/SysTools.h"

TPitchDetector::TPitchDetector(TWAVSample& sample) : Sample(sample), Marks(CreatePitchMarks()) {
    if (!Marks) return;
    Marks->SetCapacity(8192);
    Analyser = CreatePitchAnalyzer(*Marks, float(sample.SampleRate), sample.Channels);
}

static AnsiString NoteName(int note) {
    return StringToAnsi(NoteNames[size_t(note % 12)] + IntToStr(note / 12 - 100));
}

float TPitchDetector::Detect(bool markNotes) {
    constexpr int blockSize = 8192;
    Segments = {};
    if (!Analyser || Sample.IsEmpty()) return -1;
    const TOutsideCall outsideCall;

    try {
        TSampleFeed feed(Sample, blockSize);
        int nextProgress = 0x10000;
        for (int position = 0; const int count = feed.Read(position);) {
            Analyser->Process(feed.Channels(), blockSize);
            position += count;
            if (position >= nextProgress) {
                ReportProgress(nullptr, position, Sample.Length);
                nextProgress += 0x10000;
            }
        }
    } catch (...) {
        return -2;
    }
    ReportProgressText(nullptr, L"Computing segments...", 0, 0);
    if (Analyser->Finish() != 0) return -1;
    TuningOffset = Analyser->TuningOffset();
    const TPitchSegment* segments = nullptr;
    const int count = Analyser->GetSegments(segments);
    Segments = {segments, size_t(count)};

    if (markNotes) Sample.DeleteRegions(AllRegionKinds & ~(1 << rkLoop));
    float result = -1;
    int strongest = -1;
    for (const TPitchSegment& segment : Segments) {
        const int rounded = Round(segment.Pitch);
        if (rounded < 0 || rounded > 127 || segment.First >= Sample.Length) continue;
        if (markNotes) {
            const int note = Round(segment.Pitch - TuningOffset) + 1200;
            Sample.AddRegion(NoteName(note), segment.First, segment.Last);
        }
        if (segment.Weight > strongest) strongest = segment.Weight, result = segment.Pitch;
    }
    return result - 12;
}
