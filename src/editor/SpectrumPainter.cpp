/*
 * Computes a spectrogram from a sample and writes it into a bitmap. The constructor clips the
 * picture and prepares buffers for each worker; after that, threads fetch groups of columns
 * through the atomic Next. For a column, AnalyzeFrame yields the powers of one or more frames,
 * AddFrames or SplatFrames turns them into a power per row, and PaintColumn makes levels of these
 * for PutPixels. The scope, bank, mapping and sample are held by reference and must outlive the
 * painter.
 */
#include "editor/SpectrumPainter.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "core/DSP_IPP.h"

// Rows that reassigned energy may touch below and above those shown.
static constexpr int GuardRows = 4;

TSpectrumPainter::TSpectrumPainter(const THQWAVScope& scope, const TFFTBank& bank, const TValueMapping& frequencies,
                                   TDIB& target, int64_t x, double samplesPerPixel, int top, int workers)
    : Scope(scope),
      Sample(*scope.Sample),
      Bank(bank),
      Frequencies(frequencies),
      Rows(scope.BandMap()),
      Half(scope.FFTSize() / 2),
      Top(top),
      SamplesPerPixel(samplesPerPixel) {
    const TRect& clip = target.GetClipRect();
    // Columns left of the clip rectangle still count for the time: with x at -100 and the clip
    // starting at 0, the first one painted is column 100.
    SkippedColumns = std::max<int64_t>(clip.Left - x, 0);
    FirstX = int(std::clamp<int64_t>(x, clip.Left, clip.Right));
    Columns = clip.Right - FirstX;
    FirstRow = std::max(clip.Top - top, 0);
    EndRow = std::min(clip.Bottom - top, int(Rows.size()));
    if (Columns <= 0 || FirstRow >= EndRow) {
        // With no columns PaintColumns returns at once, so the buffers and the bitmap's address
        // aren't needed.
        Columns = 0;
        return;
    }
    Bits = target.GetBits();
    Pitch = target.GetPitch();
    SpreadFrames(samplesPerPixel);
    PowerScale = float(44100.0 / 256 / (double(FrameOffsets.size()) * Sample.SampleRate));
    LoudestLevel = Scope.Gradient.empty() ? 200 : int(Scope.Gradient.size()) - 1;
    if (Scope.NaturalWeighting) {
        // 1 where the frequency is 44100 / 32 Hz
        const double slope = Sample.SampleRate * 32 / 44100 / Scope.FFTSize();
        for (int k = 0; k <= Half; ++k) BinWeights.push_back(float((k + 1) * slope));
    }
    Workers = std::vector<TWorker>(size_t(workers));
    for (TWorker& worker : Workers) {
        // Holds either all rows with their guard rows or the Half + 1 bins of a further frame,
        // hence the larger of both.
        worker.Levels.resize(std::max(Rows.size() + 2 * GuardRows, size_t(Half) + 1));
        worker.Input.resize(size_t(Scope.FFTSize()) + 1);
        worker.Spectrum.resize(2 * size_t(Half + 1) + 2);
        worker.Work.resize(Bank.GetWorkSize() / sizeof(double) + 1);
    }
}

// More than one frame when the column stands for more than an FFT takes: evenly over what it stands for.
void TSpectrumPainter::SpreadFrames(double samplesPerPixel) {
    int count = 1;
    // About three frames for each FFT length in a column: 1536 samples per pixel with an FFT of
    // 1024 give 5, if MaxColumnSpan permits that many.
    if (const int most = Scope.MaxColumnSpan / Scope.FFTSize(); most > 1)
        count = int(std::clamp(std::nearbyint(3 * samplesPerPixel / Scope.FFTSize() + 0.5), 1.0, double(most)));
    // A single frame sits in the middle. Three frames over 4000 samples lie at -1000, 0 and 1000.
    for (int i = 1; i <= count; ++i)
        FrameOffsets.push_back(int(std::lround(samplesPerPixel * (double(i) / (count + 1) - 0.5))));
}

void TSpectrumPainter::PaintColumns(int worker) {
    // Neighbours share the processor's cache lines, and go to one thread.
    constexpr int group = 8;
    // Each fetch hands out a different group, so no column is painted twice. Next is never set
    // back: a painter does its picture once. Threads must pass different worker numbers, since the
    // buffers have no lock.
    for (int first; (first = Next.fetch_add(group)) < Columns;)
        for (int column = first; column < std::min(first + group, Columns); ++column)
            PaintColumn(column, Workers[size_t(worker)]);
}

void TSpectrumPainter::PaintColumn(int column, TWorker& worker) const {
    // The middle of the column, rounded up: with 4 samples per pixel, column 0 is centred on
    // sample 2 and column 1 on sample 6.
    const auto centre = int64_t(std::ceil((double(column + SkippedColumns) + 0.5) * SamplesPerPixel - 0.5));
    const bool isSound = Scope.Reassigned ? SplatFrames(centre, worker) : AddFrames(centre, worker);
    const int count = EndRow - FirstRow;
    // SplatFrames fills all rows behind the guard rows, while AddFrames puts the first visible row
    // at the very beginning.
    float* const levels = worker.Levels.data() + (Scope.Reassigned ? GuardRows + FirstRow : 0);
    if (isSound) {
        ippsMulC_32f_I(PowerScale, levels, count);
        // Keeps the logarithm away from zero.
        ippsThreshold_LT_32f_I(levels, count, 1e-14F);
        ippsLog10_32f_A21(levels, levels, count);
        // Maps decibels to levels, with 0 dB at LoudestLevel and -DynamicRange at 0. For 200
        // levels and a range of 100 dB, a power of 1e-5, which is -50 dB, gives level 100.
        const float scale = float(LoudestLevel * 10) / std::max(Scope.DynamicRange, 1.0F);
        // Frames far above full scale have infinite powers.
        constexpr float highest = 32767;
        for (int i = 0; i < count; ++i)
            levels[i] = std::max(0.0F, std::min(highest, float(LoudestLevel) + scale * levels[i]));
    } else {
        std::fill_n(levels, count, 0.0F);
    }
    PutPixels(FirstX + column, levels);
}

bool TSpectrumPainter::AnalyzeFrame(int64_t centre, float* spectrum, TWorker& worker) const {
    const int window = Bank.Member(0).WindowLength();
    const int length = window + Scope.Reassigned;  // frequencies come from two frames, one sample apart
    const int64_t start = centre - window / 2;
    const int64_t first = std::max<int64_t>(start, 0), last = std::min<int64_t>(start + length, Sample.Length) - 1;
    float* const input = worker.Input.data();
    // What lies before or behind the sample stays zero, so a frame across its border is still
    // analysed. Only one that lies wholly outside counts as silence.
    std::fill_n(input, length, 0.0F);
    if (first > last) return false;
    if (!worker.View.ReadFrames(Sample, input + (first - start), int(first), int(last), 1, sfFloat32)) return false;
    if (Bank.Analyze(input, spectrum, worker.Work.data())) return false;
    if (!BinWeights.empty()) ippsMul_32f_I(BinWeights.data(), spectrum, Half + 1);
    return true;
}

// Each row gets the average power of its bins: the levels of the visible rows, from the first one on.
bool TSpectrumPainter::AddFrames(int64_t centre, TWorker& worker) const {
    float *const sum = worker.Spectrum.data(), *const further = worker.Levels.data();
    bool isSound = false;
    for (const int offset : FrameOffsets) {
        // The first frame with sound goes straight into the sum. Later ones use Levels as scratch
        // space, which is free until the rows are written below.
        if (!AnalyzeFrame(centre + offset, isSound ? further : sum, worker)) continue;
        if (isSound) ippsAdd_32f_I(further, sum, Half + 1);
        isSound = true;
    }
    if (!isSound) return false;
    // The highest rows may reach two bins above Half, which must add nothing. Frequencies would
    // lie there, but this way of painting doesn't use them.
    sum[Half + 1] = sum[Half + 2] = 0;
    for (int i = FirstRow; i < EndRow; ++i) {
        const TSpecLineProp& row = Rows[size_t(i)];
        float inner = 0;
        for (int k = 1; k <= row.InnerBins; ++k) inner += sum[row.FirstBin + k];
        worker.Levels[size_t(i - FirstRow)] =
            sum[row.FirstBin] * row.FirstWeight + inner * row.InnerWeight + sum[row.LastBin] * row.LastWeight;
    }
    return true;
}

// Each bin's power goes to the row of the frequency that the bin really has, and a little of it to the next ones: the
// levels of all rows, behind the guard rows.
bool TSpectrumPainter::SplatFrames(int64_t centre, TWorker& worker) const {
    const int rows = int(Rows.size());
    float *const powers = worker.Spectrum.data(), *const frequencies = powers + Half + 1;
    std::fill_n(worker.Levels.data(), rows + 2 * GuardRows, 0.0F);
    // Keeps the strongest power that hits a row instead of adding them up.
    const auto raise = [](float& level, float power) {  // without a branch, which nobody could foretell
        _mm_store_ss(&level, _mm_max_ss(_mm_load_ss(&level), _mm_set_ss(power)));
    };
    const auto eighth = [](float x) {
        x *= x;
        x *= x;
        return x * x;
    };
    bool isSound = false;
    for (const int offset : FrameOffsets) {
        if (!AnalyzeFrame(centre + offset, powers, worker)) continue;
        isSound = true;
        Frequencies.FromValueBlock(frequencies, Half + 1, Frequencies.Max / Half, rows - 1);
        for (int k = 1; k <= Half; ++k) {
            // Turns a position counted from the lowest row into an index from the top. With 100
            // rows, position 99 gives 3, and level[1] below is then element 4, the first behind
            // the guard rows.
            const float fromTop = float(rows + GuardRows - 2) - frequencies[k];
            if (!(fromTop > 0)) continue;
            // The limit keeps level[2] inside the lower guard rows, however far off a frequency
            // is.
            const float place = std::min(fromTop, float(rows + GuardRows));
            float* const level = worker.Levels.data() + int(place);
            // A quarter of a row beyond, the row above gets 0.75 to the eighth, about a tenth of
            // the power, and the one below next to nothing.
            const float beyond = place - float(int(place));
            raise(level[0], powers[k] * eighth(1 - beyond));
            raise(level[1], powers[k]);
            raise(level[2], powers[k] * eighth(beyond));
        }
    }
    return isSound;
}

void TSpectrumPainter::PutPixels(int x, const float* levels) const {
    for (int row = FirstRow; row < EndRow; ++row) {
        const int level = int(*levels++ + 0.5F);
        uint32_t& pixel = reinterpret_cast<uint32_t*>(Bits + (Top + row) * Pitch)[x];
        // A gradient replaces the pixel even at level 0. Without one, the line colour is mixed
        // into what the bitmap already shows, and level 0 leaves that alone.
        if (!Scope.Gradient.empty()) {
            pixel = Scope.Gradient[size_t(std::min(level, LoudestLevel))].Value;
        } else if (level > 0) {
            const TColor mixed = BlendColor(PixelOf(Scope.LineColor()).Value, pixel, std::min(level, 256));
            pixel = ScaleColor(mixed, std::min(level + 256, 32767));
        }
    }
}
