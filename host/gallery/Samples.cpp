// How samples are drawn, with the demonstration sound: waveforms from afar and near, and spectrograms.
#include <windows.h>

#include "editor/HQWAVScope.h"
#include "formats/SmpLoader.h"
#include "gallery/Gallery.h"

namespace {

String GetFolder() {
    wchar_t path[MAX_PATH];
    // Built from the buffer and the length that the call returns. ExtractFilePath keeps the final
    // backslash, so names can be appended directly.
    return ExtractFilePath({path, GetModuleFileNameW(nullptr, path, MAX_PATH)});
}

// Draws a fixed stretch of the sound at a fixed zoom. With SamplesPerPixel at 0 the base class
// draws instead, which the two views of the whole sound use.
class TSampleView : public THQWAVScope {
public:
    // What it shows: from a frame on, so many frames for each pixel at 96 pixels per inch.
    double First = 0, SamplesPerPixel = 0;

    void Resize() override {
        THQWAVScope::Resize();
        // After the base's own resizing, so that this size is the one that stays.
        if (SpectrumMode()) SetFFTSize(1024);
    }
    void RenderContent() override {
        TDIB& dib = *QuickCanvas().DIB;
        const TRect all = {0, 0, Width(), Height()};
        dib.FillRect(all, TPixel(0xFF20262C));
        if (SamplesPerPixel == 0) return THQWAVScope::RenderContent();
        // Turned into frames for each pixel of the screen: at a scale of 1.5, 20 becomes 13.3, so
        // the larger view still shows the same stretch.
        const double zoom = SamplesPerPixel / Metrics().ScaleFactor, middle = Height() / 2.0;
        // Where frame 0 would lie, in pixels, and so left of the view when First is positive:
        // First 100000 at zoom 20 gives -5000.
        const auto x = -int64_t(First / zoom);
        const TPixel color = OpaquePixelOf(LineColor());
        if (SpectrumMode()) return PaintSpectrogram(dib, x, zoom, 0, Height());
        // Above 0.4 frames for each pixel, peaks are drawn. Closer in, single frames stand apart,
        // at 0.1 ten pixels from each other, and get a line with dots.
        if (zoom > 0.4) return PaintPeaks(dib, x, zoom, middle, middle, color);
        PaintLine(dib, x, zoom, middle, middle, color, 160, 0);
        PaintDots(dib, x, zoom, middle, middle, 2.5 * Metrics().ScaleFactor, color, 256, 0);
    }
};

void BuildSamples(TGalleryPanel& page) {
    // Static, because the views keep a pointer to it; it is loaded once and shared, also when the
    // page is built again.
    static TWAVSample sample;
    if (sample.IsEmpty()) LoadSampleFile(sample, GetFolder() + L"demo.wav");
    const auto add = [&](const TBounds& bounds, double first, double samplesPerPixel) {
        auto* view = Make<TSampleView>(&page, L"", bounds);
        view->Sample = &sample;
        view->SetLineColor(0xF1C89F);
        // first is given in seconds, First counts frames.
        view->First = first * sample.SampleRate;
        view->SamplesPerPixel = samplesPerPixel;
        return view;
    };
    page.Text(12, 4, L"A whole sound, plain and with soft peaks");
    add({12, 24, 364, 80}, 0, 0);
    add({388, 24, 364, 80}, 0, 0)->FancyPeaks = true;
    page.Text(12, 110, L"Nearer, and single frames");
    add({12, 130, 364, 70}, 4.93, 20);
    add({388, 130, 364, 70}, 4.975, 0.1);

    TValueMapping frequencies;
    // The scale runs from 65.4 Hz to half the sample rate, the highest frequency a sample can
    // hold.
    frequencies.Setup(65.4, sample.SampleRate / 2, 1);
    const auto addSpectrum = [&](const TBounds& bounds, const wchar_t* gradient, bool reassigned) {
        // Fits the whole sound into the width; the cast keeps the fraction that dividing whole
        // numbers would lose.
        auto* view = add(bounds, 0, double(sample.Length) / bounds.Width);
        view->SetSpectrumMode(2);
        view->SetThreading(1);
        view->Reassigned = reassigned;
        view->NaturalWeighting = true;
        view->DynamicRange = 120;
        view->SetFrequencyScale(view->Height(), frequencies);
        // Without a name nothing is loaded, and the view keeps the gradient it starts with.
        if (*gradient) view->LoadGradient(GetFolder() + L"Data\\Spectrum gradients\\" + gradient + L".bmp");
    };
    page.Text(12, 206, L"Its frequencies");
    // The two large ones differ only in whether they are reassigned.
    addSpectrum({12, 226, 364, 150}, L"Furnace", true);
    addSpectrum({388, 226, 364, 150}, L"Furnace", false);
    const wchar_t* const gradients[] = {L"Glacier", L"Aurora", L"Orchid", L"Meadow", L"Graphite", L""};
    for (int i = 0; i < 6; ++i) addSpectrum({12 + i * 124, 384, 118, 150}, gradients[i], true);
}
const TGalleryPage samples(L"Samples", BuildSamples);

}  // namespace
