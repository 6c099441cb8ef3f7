#include "editor/HQWAVScope.h"

TCustomWAVScope::TCustomWAVScope() {
    ControlStyle.Put(csOpaque, true);
}
void TCustomWAVScope::Detach(bool refresh) {
    Sample = nullptr;
    if (refresh) Invalidate();
}
void TCustomWAVScope::Paint() {
    if (!QuickCanvas().DIB) return;
    if (OnPaint)
        OnPaint(this);
    else
        RenderContent();
}
THQWAVScope::THQWAVScope() = default;
THQWAVScope::~THQWAVScope() = default;
void THQWAVScope::PaintWave(TDIB&, const TRect&, TPixel) {}
void THQWAVScope::PaintRegions(TDIB&, const TRect&) {}
void THQWAVScope::PaintPeaks(TDIB&, int64_t, double, double, double, TPixel, int, int) {}
void THQWAVScope::PaintLine(TDIB&, int64_t, double, double, double, TPixel, int, int) {}
void THQWAVScope::PaintDots(TDIB&, int64_t, double, double, double, double, TPixel, int, int) {}
void THQWAVScope::PaintSpectrogram(TDIB&, int64_t, double, int, int) {}
void THQWAVScope::SetSpectrumMode(int mode) {
    FSpectrumMode = mode;
}
void THQWAVScope::SetFFTSize(int, int) {}
void THQWAVScope::SetFrequencyScale(int, const TValueMapping&) {}
void THQWAVScope::SetBandMap(int, const float*) {}
void THQWAVScope::LoadGradient(const String&) {}
void THQWAVScope::SetThreading(int flags) {
    ThreadingFlags = flags;
}
void THQWAVScope::RenderContent() {}
void THQWAVScope::Resize() {}
