/*
 * Resamples at one constant forward speed in two stages. NextBlock filters the source by FFT with
 * the long kernel and yields two values for each source frame, one at the frame and one halfway to
 * the next. Render then interpolates between these with the short kernel, and calls NextBlock
 * whenever its position runs out of values. Step, FirstValue and EndValue therefore count half
 * frames, while NextFrame counts source frames.
 */
#include "sample/DSP_ResampleSteady.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/SoundProcs.h"

using std::numbers::pi;

// A sinc in a Kaiser window: what it lets through above the signal's band is 130 dB down.
static double ShortWeight(double t) {
    constexpr double beta = 13.4;
    const double u = t / TShortKernel::HalfLength;
    // In the extra last row t can pass 12, where the root would be of a negative number without
    // the max.
    const double window = std::cyl_bessel_i(0.0, beta * std::sqrt(std::max(0.0, 1 - u * u)));
    return window / std::cyl_bessel_i(0.0, beta) * (t == 0 ? 1 : std::sin(pi * t) / (pi * t));
}

static std::unique_ptr<TShortKernel> MakeShortKernel() {
    auto kernel = std::make_unique<TShortKernel>();
    for (int row = 0; row <= TShortKernel::Steps; ++row)
        for (int k = 0; k < TShortKernel::Length; ++k) {
            // The parabola through the points where it stays closest to the curve.
            const auto weight = [&](double within) {
                return ShortWeight((row + within) / TShortKernel::Steps - (k - (TShortKernel::HalfLength - 1)));
            };
            const double reach = std::sqrt(3.0) / 4;
            const double low = weight(0.5 - reach), middle = weight(0.5), high = weight(0.5 + reach);
            const double slope = (high - low) / (2 * reach), bend = (high + low - 2 * middle) / (2 * reach * reach);
            // The parabola was found around 0.5 and is rewritten in powers of the fraction itself.
            // For the curve x^2 the middle is 0.25 and slope and bend are 1, which gives the terms
            // 0, 0 and 1.
            kernel->Weights[row][0][k] = float(middle - slope / 2 + bend / 4);
            kernel->Weights[row][1][k] = float(slope - bend);
            kernel->Weights[row][2][k] = float(bend);
        }
    return kernel;
}

TSteadyResampler::TSteadyResampler(const TWAVSample& sample, bool loop, const TResampleKernel& kernel, double speed,
                                   double start)
    : Sample(sample),
      Loop(loop),
      Step(2 * speed),
      First(2 * start),
      HalfLength(kernel.HalfLength),
      FullBand(kernel.Cutoff == 1) {
    constexpr int MinOrder = 11;
    // At 16 K points or more, the overlap costs less than an eighth of each transform: K = 512
    // takes 8192 points, of which 7169 give new frames.
    if (!FFT.Init(std::max(MinOrder, CeilLog2(16 * int64_t(HalfLength))), ippAlgHintAccurate, IPP_FFT_DIV_INV_BY_N))
        throw EOutOfMemory();
    const size_t size = size_t(FFT.Size());
    BlockFrames = FFT.Size() - 2 * HalfLength + 1;
    for (std::vector<float>* buffer : {&Source[0], &Source[1], &Spectrum, &Part[0], &Part[1]}) buffer->resize(size);
    for (int c = 0; c < Sample.Channels; ++c) Values[c].resize(size_t(2 * BlockFrames + TShortKernel::Length));
    MakeResponses(kernel);
    Short = MakeShortKernel();
    // Starting twelve frames early gives the first positions the earlier values that the short
    // kernel reads. A later start is reached by converting blocks from here on and passing over
    // them.
    NextFrame = -TShortKernel::HalfLength;
    FirstValue = EndValue = 2 * NextFrame;
}

void TSteadyResampler::MakeResponses(const TResampleKernel& kernel) {
    const double cutoff = kernel.Cutoff;
    for (int half = 0; half < 2; ++half) {
        Responses[half].assign(size_t(FFT.Size()), 0.0f);
        for (int i = 0; i < 2 * HalfLength; ++i) {
            // Response 1 is shifted by half a frame, so its output lies between the frames. The
            // window is that of WriteSincWeights, written with the double angle instead of a
            // square.
            const double t = i - HalfLength + half * 0.5;
            const double window = 0.34 + 0.5 * std::cos(pi * t / HalfLength) + 0.16 * std::cos(2 * pi * t / HalfLength);
            const double wave = t == 0 ? cutoff : std::sin(pi * cutoff * t) / (pi * t);
            Responses[half][size_t(i)] = float(wave * window);
        }
        FFT.Forward(Responses[half].data(), Responses[half].data());
    }
}

// Before the start the first frame repeats; behind the end the loop goes on, or the last frame repeats.
void TSteadyResampler::ReadSource(int64_t first, int count) {
    float frames[2 * 1024];
    for (int done = 0; done < count;) {
        int64_t from = first + done;
        int n = std::min<int>(std::size(frames) / 2, count - done);
        // The loop runs to the sample's end: with length 1000 and loop start 600, frame 1000
        // becomes 600, and so does frame 1400.
        if (Loop && from >= Sample.Length)
            from = Sample.Loop.SampleStart + (from - Sample.Length) % (Sample.Length - Sample.Loop.SampleStart);
        const bool outside = from < 0 || from >= Sample.Length;
        if (from < 0) n = int(std::min<int64_t>(n, -from));
        from = std::clamp<int64_t>(from, 0, Sample.Length - 1);
        if (!outside) n = int(std::min<int64_t>(n, Sample.Length - from));
        if (!View.ReadFrames(Sample, frames, int(from), int(from) + (outside ? 0 : n - 1), Sample.Channels, sfFloat32))
            std::fill(std::begin(frames), std::end(frames), 0.0f);
        for (int c = 0; c < Sample.Channels; ++c)
            for (int i = 0; i < n; ++i) Source[c][size_t(done + i)] = frames[(outside ? 0 : i) * Sample.Channels + c];
        done += n;
    }
}

// Convolves the next source frames; the last values of the block before stay in front of the new ones.
void TSteadyResampler::NextBlock() {
    // Render asks for a new block once a position reaches EndValue - 13, and from there the short
    // kernel goes 11 values back, so 24 are just enough.
    const int64_t kept = std::min<int64_t>(EndValue - FirstValue, TShortKernel::Length);
    ReadSource(NextFrame - HalfLength + 1, FFT.Size());
    for (int c = 0; c < Sample.Channels; ++c) {
        float* values = Values[c].data();
        std::copy_n(values + (EndValue - FirstValue - kept), kept, values);
        FFT.Forward(Source[c].data(), Spectrum.data());
        const auto convolve = [&](int half) {
            ippsMulPack_32f(Spectrum.data(), Responses[half].data(), Part[half].data(), FFT.Size());
            FFT.Inverse(Part[half].data(), Part[half].data());
            // The FFT convolves in a circle, so the first 2K - 1 results mix in the block's end
            // and are skipped; BlockFrames remain.
            return Part[half].data() + 2 * HalfLength - 1;
        };
        TSplitStereoBuffer halves;
        halves.Left = FullBand ? Source[c].data() + HalfLength - 1 : convolve(0);  // at whole frames it changes nothing
        halves.Right = convolve(1);
        JoinStereo32(halves, values + kept, BlockFrames);
    }
    // The range moves only now, since the copy above needs the old one for each channel.
    FirstValue = EndValue - kept;
    EndValue += 2 * BlockFrames;
    NextFrame += BlockFrames;
}

void TSteadyResampler::Render(float* dest, int count) {
    const TInterpolateShort interpolate = GetShortInterpolator();
    while (count > 0) {
        const double position = First + double(Rendered) * Step;
        // One value to spare: a position may round up.
        const double room = double(EndValue - TShortKernel::HalfLength - 1) - position;
        if (room <= 0) {
            NextBlock();
            continue;
        }
        // Counts the positions below the limit, at least one: with room 10 and Step 4 they lie 0,
        // 4 and 8 further on, so n is 3 at most.
        const int n = int(std::min<double>(count, std::ceil(room / Step)));
        const float* values[] = {Values[0].data(), Values[1].data()};
        interpolate(*Short, values, Sample.Channels, position - double(FirstValue), Step, n, dest);
        Rendered += n;
        count -= n;
        dest += int64_t(n) * Sample.Channels;
    }
}
