#include "window/EqualizerView.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/FileTools.h"
#include "dsp/SoundProcs_Texts.h"
#include "plugin/ImpulseBuilder.h"

static constexpr TPixel labelColor{0xFF899297};

TEqualizerView::TEqualizerView(TWAVSample& impulse, const String& gradientFile, TColor baseColor)
    : Impulse(impulse), Scale(MakeEQScale()), Spectrum(Create<THQWAVScope>(nullptr)) {
    Spectrum->SetThreading(Spectrum->ThreadingFlags | 1);
    if (FileExistsQuiet(gradientFile)) Spectrum->LoadGradient(gradientFile);
    const TColor shade = ColorOf(OpaquePixelOf(BrightenColor(baseColor, -112)));
    for (TPixel& color : Spectrum->Gradient) color = PixelOf(BlendColor(ColorOf(color), shade, 96) | 0xFF000000);
    Spectrum->MaxColumnSpan = 16384;
    Spectrum->Reassigned = false;
    Spectrum->SetSpectrumMode(1);
}

int TEqualizerView::FrequencyToX(double frequency) const {
    return Round(Scale.FromValue(frequency * 2 / Impulse.SampleRate * 22050) * Picture->GetWidth());
}

void TEqualizerView::Draw(int width, int height, const TDispMetrics& metrics) {
    const int band = metrics.Scale(15);
    if (width <= 0 || height <= 2 * band) return Clear();
    if (!Picture) Picture = std::make_unique<TDIBmp>();
    Picture->SetSize(width, height, 32);
    // Drawn with the time going right, then turned.
    const int rows = height - 2 * band;
    TDIB spectrum(rows, width, 32);
    const TPixel ground = Spectrum->Gradient.empty() ? TPixel(0xFF161D2D) : TPixel(Spectrum->Gradient[0].Value);
    spectrum.FillRect(spectrum.GetBoundsRect(), ground);
    if (!Impulse.IsEmpty()) {
        Spectrum->Sample = &Impulse;
        Spectrum->SetFFTOrder(11);
        Spectrum->SetFrequencyScale(width, Scale);
        Spectrum->PaintWave(spectrum, spectrum.GetBoundsRect(), TPixel(0xFFFFFFFF));
        Spectrum->Detach(false);
    }
    RotateCopyDIBRect(spectrum, spectrum.GetBoundsRect(), *Picture, 0, band);

    const TPixel color = OpaquePixelOf(ColorOf(ground));
    Picture->FillRect({0, 0, width, band}, color);
    Picture->FillRect({0, band, width, band + 1}, color, 144);
    Picture->FillRect({0, height - band, width, height}, color);
    Picture->FillRect({0, height - band - 1, width, height - band}, color, 144);
    Picture->FillRect({0, height / 2, width, height / 2 + 1}, color, 144);
    DrawLabels(band, metrics);
}

void TEqualizerView::DrawLabels(int band, const TDispMetrics& metrics) {
    if (Impulse.SampleRate <= 0) return;
    TQuickFont font;
    font.SetName(L"P_DigitWheel");
    font.SetHeight(float(std::clamp(metrics.Scale(12), 1, 1000)));
    double free = 0;
    const auto draw = [&](const String& text, double frequency, int top) {
        const int x = FrequencyToX(frequency);
        if (x >= Picture->GetWidth() || x < free) return;
        int width, height;
        font.MeasureText(text, width, height);
        if (x + width > Picture->GetWidth()) return;
        TRectD rect = {double(x), double(top), double(x + width + 1), double(top + band)};
        Picture->DrawTextF(font, text, rect, QFT_MeasureLines | QFT_ShowAmpersand | QFT_VCenterCapitals, labelColor,
                           272);
        free = rect.Right + metrics.Scale(4);
    };
    for (int octave = 1; octave <= 11; octave++) draw(L"C" + IntToStr(octave), NoteToFreq(octave * 12), 0);
    free = 0;
    for (const int f : {20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 15000, 20000, 30000, 40000})
        draw(f % 1000 ? IntToStr(f) : IntToStr(f / 1000) + L"k", f, Picture->GetHeight() - band);
}

void TEqualizerView::CopyTo(TDIB& target) const {
    if (Picture) Picture->CopyTo(target, 0, 0, Picture->GetBoundsRect());
}

String TEqualizerView::GainText(double value) {
    return GainToText(float(EQGain(value)));
}

String TEqualizerView::FrequencyText(double position) const {
    const double top = Impulse.SampleRate / 2, frequency = Scale.ToValue(position) / 22050 * top;
    if (frequency <= 0) return L"DC";
    if (frequency >= top) return L"Above Nyquist";
    const int note = Round(12 * std::log2(frequency / 440) + 57);
    String text;
    if (note > 11) text = String(NoteNames[size_t(note % 12)]) + IntToStr(note / 12) + L" / ";
    return text + IntToStr(Round(frequency)) + L"Hz";
}
