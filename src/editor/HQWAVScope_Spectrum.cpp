// Spectrograms: their resolution, colours and threads.
#include <algorithm>

#include "editor/SpectrumPainter.h"
#include "graphics/DIBmp.h"

THQWAVScope::THQWAVScope() = default;
THQWAVScope::~THQWAVScope() = default;

// Bit 0 of the flags switches threading. Setting it again keeps the bank that is already there.
void THQWAVScope::SetThreading(int flags) {
    ThreadingFlags = flags;
    if (!(flags & 1))
        ReleaseThreadBank(ThreadBank, ThreadJobs);
    else if (!ThreadBank)
        ThreadBank = AcquireThreadBank(1, ThreadJobs, -1, 0, TThreadJobMethod::Bind<&THQWAVScope::PaintColumns>(this));
}

void THQWAVScope::SetFFTSize(int bands, int minBands) {
    constexpr int fewest = 8, most = 65536;
    if (bands != 0) {
        // Sizes out of range are pulled in, not refused: 100000 bands become 65536. With 1024
        // bands, a minBands of 4 becomes 8, one of 5000 becomes 1024, and 0 stands for 1024 too.
        bands = std::clamp(bands, fewest, most);
        minBands = minBands ? std::clamp(minBands, fewest, bands) : bands;
    }
    if (bands == FBands && minBands == FMinBands) return;
    FBands = bands;
    FMinBands = minBands;
    // The rows belong to the old transform. With the map empty, its size differs from the rows
    // wanted, so PaintSpectrogram has it built again.
    FBandMap.clear();
    FFTBank.Clear();
    // N bands need 2 * N frames, rounded up to a power of two: 1000 bands give CeilLog2(2000) =
    // 11, so 2048 frames.
    if (bands) FFTBank.Init(CeilLog2(2 * bands), CeilLog2(2 * minBands), ippAlgHintFast, IPP_FFT_NODIV_BY_ANY);
}

void THQWAVScope::SetFrequencyScale(int rows, const TValueMapping& mapping) {
    FrequencyMapping = mapping;
    FBandMap.clear();
    if (FFTSize()) FBandMap = MakeSpectrumRows(rows, FrequencyMapping, FFTSize() / 2, FFTBank);
}

void THQWAVScope::LoadGradient(const String& fileName) {
    TDIBmp bitmap;
    bitmap.LoadFromFile(fileName);
    if (bitmap.GetEmpty()) throw EInvalidGraphic();  // an empty file
    std::vector<TPixel> colors;
    for (int x = 0; x < bitmap.GetWidth(); ++x) {
        const TPixel pixel = PixelOf(bitmap.GetPixel(x, 0));
        colors.push_back(bitmap.GetBitCount() == 32 ? pixel : TPixel(pixel.Value | 0xFF000000));
    }
    // Replaced only once all colours are read, so that an exception above leaves the old gradient
    // in place.
    Gradient = std::move(colors);
}

// Long enough for the bands and for what a column stands for.
void THQWAVScope::PrepareWindows(double samplesPerPixel) {
    if (HasPhaseWindows != Reassigned) FFTBank.FreeWindows();
    HasPhaseWindows = Reassigned;
    FFTBank.SetPhaseOutput(Reassigned);
    const double frames = std::max(2.0 * FBands, 2 * samplesPerPixel);
    // With 1000 bands, 10 frames per pixel give max(2000, 20) = 2000 frames; 1500 per pixel give
    // 3000, cut to FFTSize() where that is less.
    const int length = int(std::clamp(frames, 16.0, double(FFTSize())));
    FFTBank.SetWindows(length, Reassigned ? TWindowKind::BlackmanHarris : TWindowKind::Kaiser, 16);
    FFTBank.SelectBand(int(std::min(4 * samplesPerPixel, 1e9)));
}

void THQWAVScope::PaintColumns(TThreadJob& job) {
    Painter->PaintColumns(int(job.Index));
}

void THQWAVScope::PaintSpectrogram(TDIB& target, int64_t x, double samplesPerPixel, int top, int rows) {
    if (!Sample || Sample->IsEmpty() || !FFTSize() || !(samplesPerPixel > 0) || rows <= 0) return;
    if (target.GetBitCount() != 32) return;
    if (int(FBandMap.size()) != rows) SetFrequencyScale(rows, FrequencyMapping);
    PrepareWindows(samplesPerPixel);

    const TRect& clip = target.GetClipRect();
    const int columns = int(std::clamp<int64_t>(clip.Right - x, 0, clip.Width()));
    // At least two columns for each worker: 9 columns employ up to 4, and a single column is
    // painted on the calling thread.
    const int workers = ThreadBank ? std::clamp(columns / 2, 1, ThreadBank->ThreadCount()) : 1;
    TSpectrumPainter painter(*this, FFTBank, FrequencyMapping, target, x, samplesPerPixel, top, workers);
    if (workers == 1) return painter.PaintColumns(0);
    // The jobs find the painter through this member, so it must be set before they run. It points
    // to a local object and must not outlast this call.
    Painter = &painter;
    ThreadJobs->Count = workers;
    RunThreadBankJobs(ThreadBank, ThreadJobs);
    Painter = nullptr;
}
