#pragma once
// Draws samples: as a waveform or as a spectrogram.
//
//     const TOwned<THQWAVScope> scope(Create<THQWAVScope>(nullptr));
//     scope->Sample = &sample;
//     scope->PaintWave(bitmap, {0, 0, width, height}, color);  // all of it into the rectangle
//
// The editor's view calls the painters below PaintWave itself: they draw any part at any zoom. X is the column of the
// sample's first frame, which may lie far left of the clip rectangle; only what is inside the clip rectangle is drawn,
// and only that costs time. It is a control as well and shows its sample when it stands on a form.
//
// The bitmaps are 32 bits deep. UI thread only; spectrograms spread their columns over worker threads, if allowed to,
// and are complete when the painter returns.
#include <array>
#include <memory>
#include <vector>

#include "dsp/DSP_FFT.h"
#include "dsp/SoundProcs_Values.h"
#include "editor/SpectrumRows.h"
#include "graphics/QuickThreads.h"
#include "sample/WAV.h"
#include "ui/QuickControls.h"

// The colours of regions by their kind; the first one is the loop's, too.
inline constexpr std::array RegionColors = {TPixel(0xFFFF0000), TPixel(0xFF71B8FF), TPixel(0xFFFFB871),
                                            TPixel(0xFFB8FF71), TPixel(0xFFED71FF), TPixel(0xFF71FFF1),
                                            TPixel(0xFFF1FF71), TPixel(0xFFC0C0C0)};

// A control that shows something of a sample.
class TCustomWAVScope : public TQuickGraphicControl {
public:
    TCustomWAVScope();
    TWAVSample* Sample = nullptr;  // stays the owner's
    void Detach(bool refresh);     // from the sample

    TColor LineColor() const { return FLineColor; }
    void SetLineColor(TColor value) { FLineColor = value; }
    TNotifyEvent OnPaint;  // paints instead of the control

    virtual void RenderContent() {}
    void Paint() override;

private:
    TColor FLineColor = 0xFFFFFF;
};

class THQWAVScope : public TCustomWAVScope {
public:
    THQWAVScope();
    ~THQWAVScope() override;

    // ---- The whole sample into a rectangle: as a waveform, or with a spectrum mode as a spectrogram
    void PaintWave(TDIB& target, const TRect& rect, TPixel color);
    void PaintRegions(TDIB& target, const TRect& rect);  // the marks of its regions and its loop

    // ---- Waveforms. CenterY is the row of silence and Scale the rows from there to full scale; channel 0 or 1 is one
    // of two, any other all of them together; alpha goes to 256.
    static constexpr int AllChannels = -1;
    void PaintPeaks(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale, TPixel color,
                    int alpha = 256, int channel = AllChannels);
    // For views so close that single frames can be told apart: the curve through them, and a dot on each.
    void PaintLine(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale, TPixel color,
                   int alpha = 256, int channel = AllChannels);
    void PaintDots(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale, double radius,
                   TPixel color, int alpha = 256, int channel = AllChannels);

    bool FancyPeaks = false;  // they shine from the middle outwards
    int SoftCurve = 1;        // a row of SoftAlphaCurves
    // The size of the blocks whose peaks are kept for views from afar. Negative: whole blocks may stand for ranges that
    // only begin or end in them.
    int MipMapBlock = -96;

    // ---- Spectrograms: one row for each band of frequencies, the highest on top
    void PaintSpectrogram(TDIB& target, int64_t x, double samplesPerPixel, int top, int rows);

    // 0: waveform; others: spectrogram. With 1 the number of bands follows the control's height.
    int SpectrumMode() const { return FSpectrumMode; }
    void SetSpectrumMode(int mode);
    // The resolution: Bands for low frequencies, down to MinBands (0: the same) where time matters more. 0 frees all.
    void SetFFTSize(int bands, int minBands = 0);
    void SetFFTOrder(int order) { SetFFTSize(1 << (order - 1)); }
    // The frequencies of the rows, from the lowest one up to Max, which stands for half the sample rate. Without a call
    // they are even steps.
    void SetFrequencyScale(int rows, const TValueMapping& mapping);

    bool Reassigned = false;        // sharp lines: energy goes to the frequency that it really has
    bool NaturalWeighting = false;  // 3 dB more for each octave, as music has that much less
    int MaxColumnSpan = 1024;       // up to how many frames are analysed for one column
    float DynamicRange = 96;        // dB from the first to the last colour

    // One colour per pixel of the bitmap's first row, the quietest first. Raises when the file can't be read. Without
    // a gradient louder means more of the line colour.
    void LoadGradient(const String& fileName);
    std::vector<TPixel> Gradient;

    int ThreadingFlags = 0;  // to read. Bit 0: spectrograms use worker threads
    void SetThreading(int flags);

    int Bands() const { return FBands; }
    int FFTSize() const { return FFTBank.Count() ? FFTBank.Member(0).Size() : 0; }
    const std::vector<TSpecLineProp>& BandMap() const { return FBandMap; }

    // ---- For the class library
    void RenderContent() override;
    void Resize() override;

private:
    void DrawRegionMark(TDIB& target, const TRect& rect, int start, int end, TPixel color);
    void PrepareWindows(double samplesPerPixel);
    void PaintColumns(TThreadJob& job);

    int FSpectrumMode = 0;
    int FBands = 0, FMinBands = 0;
    TFFTBank FFTBank;
    bool HasPhaseWindows = false;  // its windows suit reassigned spectrograms
    TValueMapping FrequencyMapping;
    std::vector<TSpecLineProp> FBandMap;

    class TSpectrumPainter* Painter = nullptr;  // of the spectrogram under way
    TThreadJobs ThreadJobs;
    TThreadBank ThreadBank;
};
