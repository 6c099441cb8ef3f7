#pragma once
// Paints one spectrogram, column by column. Any number of threads may call PaintColumns at once: each takes the next
// few columns that nobody has, until there are none.
#include <atomic>

#include "editor/HQWAVScope.h"

class TSpectrumPainter {
public:
    // The bank has its windows. Workers: how many threads will call PaintColumns.
    TSpectrumPainter(const THQWAVScope& scope, const TFFTBank& bank, const TValueMapping& frequencies, TDIB& target,
                     int64_t x, double samplesPerPixel, int top, int workers);
    void PaintColumns(int worker);

private:
    struct TWorker {
        std::vector<float> Levels;           // of the rows, or of the bins of a further frame
        std::vector<float> Input, Spectrum;  // a frame; its powers and then, if wanted, its frequencies
        std::vector<double> Work;
        TWAVMapView View;
    };
    void PaintColumn(int column, TWorker& worker) const;
    void SpreadFrames(double samplesPerPixel);
    bool AnalyzeFrame(int64_t centre, float* spectrum, TWorker& worker) const;  // False: silence
    bool AddFrames(int64_t centre, TWorker& worker) const;
    bool SplatFrames(int64_t centre, TWorker& worker) const;
    void PutPixels(int x, const float* levels) const;

    const THQWAVScope& Scope;
    const TWAVSample& Sample;
    const TFFTBank& Bank;
    const TValueMapping& Frequencies;
    const std::vector<TSpecLineProp>& Rows;
    const int Half;  // the last bin

    uint8_t* Bits = nullptr;  // of the target's drawing origin
    int64_t Pitch = 0;
    int Top, FirstRow, EndRow;  // of the rows, those that the clip rectangle shows
    int FirstX, Columns;        //
    int64_t SkippedColumns;     // left of it
    double SamplesPerPixel;
    std::vector<int> FrameOffsets;  // of the frames that are analysed for a column, from its middle
    std::vector<float> BinWeights;  // empty: none
    float PowerScale;
    int LoudestLevel;

    std::atomic<int> Next = 0;
    std::vector<TWorker> Workers;
};
