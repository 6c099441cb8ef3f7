/*
 * Paints the spectrum of a range of audio with its frequencies from left to right, and labels it
 * with notes and hertz. Draw does the slow work into Picture; CopyTo only copies that and does
 * nothing while there is none. Scale ties it all together: the spectrum, the label positions and
 * FrequencyText use the same mapping, so a changed Scale needs a new Draw. HzPerUnit turns the
 * units of Scale into hertz.
 */
#include "tools/FrequencyView.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/FileTools.h"
#include "editor/EditorParts.h"
#include "editor/MEnvEditor.h"

TFrequencyView::TFrequencyView(TWAVSample& sample, const String& gradientFile)
    : StripColor(0xFF161D2D), Sample(sample), FSpectrum(Create<THQWAVScope>(nullptr)) {
    FSpectrum->SetThreading(FSpectrum->ThreadingFlags | 1);
    try {
        if (FileExistsQuiet(gradientFile)) FSpectrum->LoadGradient(gradientFile);
    } catch (const Exception&) {  // it is only a decoration
    }
    // Without a gradient the colour from the initialiser stays. DrawSpectrum uses the same number
    // for its ground, so the two have to be changed together.
    if (!FSpectrum->Gradient.empty()) StripColor = TPixel(FSpectrum->Gradient[0].Value | 0xFF000000);
    FSpectrum->MaxColumnSpan = 16384;
    FSpectrum->SetSpectrumMode(1);
}

// Changes the gradient in place, so a second call tints the colours that are already tinted. A
// picture drawn before keeps its colours until the next Draw.
void TFrequencyView::Tint(TColor baseColor) {
    const TColor shade = ColorOf(OpaquePixelOf(BrightenColor(baseColor, -112)));
    for (TPixel& color : FSpectrum->Gradient) color = PixelOf(BlendColor(ColorOf(color), shade, 96) | 0xFF000000);
    if (!FSpectrum->Gradient.empty()) StripColor = FSpectrum->Gradient[0];
}

int TFrequencyView::FrequencyToX(double frequency) const {
    // Hertz are first turned into units of Scale: at 44100 Hz with a Max of 1, a unit is 22050 Hz
    // and 11025 Hz becomes 0.5. Picture must exist.
    return Round(Scale.FromValue(frequency / HzPerUnit()) * Picture->GetWidth());
}

void TFrequencyView::Draw(int first, int last, int width, int height, const TDispMetrics& metrics) {
    const int strip = metrics.Scale(15);
    // The strips at the top and bottom need their room; if nothing remains between them, the old
    // picture is dropped as well, so that CopyTo shows none of a wrong size.
    if (width <= 0 || height <= 2 * strip) return Clear();
    if (!Picture) Picture = std::make_unique<TDIBmp>();
    Picture->SetSize(width, height, 32);
    // The spectrum fills only the rows between the strips. Strips, lines and labels come later
    // because they cover what is below them.
    DrawSpectrum(first, last, strip);

    Picture->FillRect({0, 0, width, strip}, StripColor);
    Picture->FillRect({0, strip, width, strip + 1}, StripColor, 144);
    Picture->FillRect({0, height - strip, width, height}, StripColor);
    Picture->FillRect({0, height - strip - 1, width, height - strip}, StripColor, 144);
    const TRect middle = {0, height / 2, width, height / 2 + 1};
    if (HasBrightMiddle)
        Picture->AddBrightness(middle, 32);
    else
        Picture->FillRect(middle, StripColor, 144);
    DrawLabels(strip, metrics);
}

// Drawn with the time going right, then turned.
void TFrequencyView::DrawSpectrum(int first, int last, int top) {
    // The bitmap lies on its side: a picture of 600 by 300 with strips of 15 needs one 270 wide
    // for the time and 600 high for the frequencies.
    const int length = Picture->GetHeight() - 2 * top, rows = Picture->GetWidth();
    TDIB spectrum(length, rows, 32);
    const bool hasColors = !FSpectrum->Gradient.empty();
    const TPixel ground = hasColors ? FSpectrum->Gradient[0] : TPixel(0xFF161D2D);
    spectrum.FillRect(spectrum.GetBoundsRect(), ground);
    if (Sample.ClipRange(first, last)) {
        // Frames 1000 to 27999 on 270 pixels give 100 frames per pixel, and the offset below is
        // then -10 pixels. The sum is done in double, so it can't overflow an int.
        const double framesPerPixel = (double(last) - first + 1) / length;
        FSpectrum->Sample = &Sample;
        FSpectrum->SetFFTOrder(11);
        FSpectrum->SetFrequencyScale(rows, Scale);
        FSpectrum->PaintSpectrogram(spectrum, -Round64(first / framesPerPixel), framesPerPixel, 0, rows);
        FSpectrum->Detach(false);
    }
    if (!InHz || Sample.IsEmpty()) return RotateCopyDIBRect(spectrum, spectrum.GetBoundsRect(), *Picture, 0, top);
    TDIB placed(length, rows, 32);
    placed.FillRect(placed.GetBoundsRect(), ground);
    PlaceInHz(spectrum, placed);
    RotateCopyDIBRect(placed, placed.GetBoundsRect(), *Picture, 0, top);
}

// The spectrum comes with half the sample's rate at the top, whatever that is. Its rows go to their real frequencies.
void TFrequencyView::PlaceInHz(const TDIB& spectrum, TDIB& target) const {
    const int rows = spectrum.GetHeight();
    // Finds where the spectrum holds a real frequency. With a Max of 20000 and a sample rate of
    // 48000, relative is 20000 / 24000, so the row for 12000 Hz is read where Scale has 10000.
    const double relative = Scale.Max / (Sample.SampleRate / 2);
    for (int row = 0; row < rows; ++row) {
        // Row 0 is the highest frequency; the half takes the middle of the row.
        const double frequency = Scale.ToValue(1 - (row + 0.5) / rows);
        const int from = std::min(int(std::floor((1 - Scale.FromValue(frequency * relative)) * rows)), rows - 1);
        // Above half the sample rate there is no sound to show: from is negative and the row keeps
        // the ground colour.
        if (from >= 0) spectrum.CopyTo(target, 0, row, {0, from, spectrum.GetWidth(), from + 1});
    }
}

void TFrequencyView::DrawLabels(int strip, const TDispMetrics& metrics) {
    if (Sample.SampleRate <= 0) return;
    TQuickFont font;
    font.SetName(L"P_DigitWheel");
    font.SetHeight(float(std::clamp(metrics.Scale(12), 1, 1000)));
    // The first x at which another label may start. Labels come in rising frequency, and one that
    // would touch its predecessor or leave the picture is skipped without moving this limit.
    double free = 0;
    const auto draw = [&](const String& text, double frequency, int top) {
        const int x = FrequencyToX(frequency);
        if (x >= Picture->GetWidth() || x < free) return;
        int width, height;
        font.MeasureText(text, width, height);
        if (x + width > Picture->GetWidth()) return;
        TRectD rect = {double(x), double(top), double(x + width + 1), double(top + strip)};
        Picture->DrawTextF(font, text, rect, QFT_MeasureLines | QFT_ShowAmpersand | QFT_VCenterCapitals, LabelColor,
                           272);
        free = rect.Right + metrics.Scale(4);
    };
    for (int octave = 1; octave <= 11; octave++) draw(L"C" + IntToStr(octave), NoteToFreq(octave * 12), 0);
    // The lower strip is a row of its own and starts again at the left.
    free = 0;
    for (const int f : {20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 15000, 20000, 30000, 40000})
        draw(f % 1000 ? IntToStr(f) : IntToStr(f / 1000) + L"\uE5A0k", f, Picture->GetHeight() - strip);
}

void TFrequencyView::CopyTo(TDIB& target) const {
    if (Picture) Picture->CopyTo(target, 0, 0, Picture->GetBoundsRect());
}

String TFrequencyView::FrequencyText(double position) const {
    const double top = Sample.SampleRate / 2, frequency = Scale.ToValue(position) * HzPerUnit();
    if (frequency <= 0) return L"DC";
    if (frequency >= top) return L"Above Nyquist";
    // A4 is note 57, as 57 / 12 is 4 and the remainder 9 picks the A. Notes below 12 get no name,
    // which also keeps the index from going negative: 20 Hz is note 3 and shows only its hertz.
    const int note = Round(12 * std::log2(frequency / 440) + 57);
    String text;
    if (note > 11) text = String(NoteNames[size_t(note % 12)]) + IntToStr(note / 12) + L" / ";
    return text + IntToStr(Round(frequency)) + L"Hz";
}

void SetUpFrequencyEditor(TMEnvEditor& editor) {
    editor.ViewGradient = false;
    editor.PanelFlags = pfGlobal;
    editor.View->SetLayer(axTime, 2, TValueFormat::Percent, 0.02, 1, 0, 0);
    editor.View->SetLayer(axLevel, 2, TValueFormat::Percent, 0.0625, 8, 0, 0);
    editor.SetSlideDown(false);
    editor.SetSnapDown(true);
    editor.SetStepDown(true);
}
