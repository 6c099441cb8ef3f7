/*
 * Reads a sample at a variable speed, in either direction and through loops, and interpolates
 * between its frames. Choosing a source resets the position and the speed, so a speed is set after
 * it; each change of speed picks the kernel anew. Rendering then takes the cheapest way that the
 * position allows: copying, interpolating straight from the sample's memory, or putting a few
 * frames together near an end or a loop's joint. These ways share one position and one count of
 * loop passes. Alternatively a time-stretching library does the rendering and calls back for its
 * input.
 */
#include "sample/DSP_Resample.h"

#include <algorithm>
#include <cmath>

#include "core/SysTools.h"
#include "dsp/SoundProcs.h"
#include "dsp/SoundProcs_Renderer.h"
#include "sample/WAV_Streaming.h"

// Rounds down without library calls, whose x87 code follows the mode that rendering sets.
static int64_t Floor(double x) {
    // The conversion cuts towards 0: -1.25 becomes -1, which is greater than the value, so 1 is
    // taken off and -2 results.
    const int64_t truncated = int64_t(x);
    return truncated - (double(truncated) > x);
}

// Rendering runs with the x87 unit rounding down.
struct TRoundDown {
    TRoundDown() { SetFPURoundDown(); }
    TRoundDown(const TRoundDown&) = delete;
    TRoundDown& operator=(const TRoundDown&) = delete;
    // Sets rounding to nearest whatever the mode was before, so this can't be nested within other
    // code that needs rounding down.
    ~TRoundDown() { SetFPURoundNearest(); }
};

// ---- Setting up

void TResampler::SetQuality(int taps) {
    BaseLength = taps < 3 ? 1 : std::min(taps, MaxKernelLength);
    SetSpeed(FSpeed);
}

void TResampler::SetSource(const TWAVSample& sample, bool loop, int first, int last, int loopStart, int loopEnd) {
    Sample = &sample;
    FLooping = loop;
    FLoopCount = 0;
    FFirst = FEnd = 0;
    if (!sample.IsEmpty()) {
        if (last < 0) last = sample.Length - 1;
        sample.ClampRange(first, last);
        FFirst = first;
        FEnd = last + 1;
    }
    FLoopStart = FFirst;
    FLoopEnd = FEnd;
    if (loop && FFirst < FEnd) {
        if (loopStart < 0 || loopEnd < 0) {
            loopStart = sample.Loop.SampleStart;
            loopEnd = sample.Loop.SampleEnd;
        }
        // Without a usable loop the whole range repeats. The end is kept as the frame behind the
        // last: a loop of 100 to 199 is stored as 100 and 200. Clamping leaves at least one frame,
        // as the loop length is a divisor later.
        if (loopStart >= 0 && loopStart <= loopEnd) {
            FLoopStart = std::clamp(loopStart, FFirst, FEnd - 1);
            FLoopEnd = std::clamp(loopEnd, FFirst, FEnd - 1) + 1;
        }
    }
    Position = FFirst;
    View.Close();
    View.GetFrames(sample, FFirst, FFirst);  // takes the memory that rendering needs
    if (!BaseLength) SetQuality(DefaultResampleTaps);
    // Also chooses the interpolator for the new sample's channels and format, so Sample has to be
    // set by now.
    SetSpeed(1);
    LibrarySource.reset();
    LibraryPosition = 0;
    if (UseLibrary && Output && FFirst < FEnd)
        LibrarySource = CreateElastiqueResampleSource(*this, sample.Channels, float(sample.SampleRate),
                                                      float(Output->SampleRate), 1, 0.1f, 11050, 0);
}

void TResampler::SetSpeed(double speed) {
    FSpeed = speed;
    const double magnitude = std::abs(speed);
    int length = BaseLength;
    float cutoff = 1;
    if (length > 3) {
        if (LowPass && magnitude > 1) cutoff = float(1 / magnitude);
        // The kernel grows with the speed, in steps of 4, so that it spans the frames passed over:
        // at speed 10, 8 taps become (10 + 3) & ~3 = 12.
        length = std::max(length, magnitude < MaxKernelLength ? (Round(magnitude) + 3) & ~3 : MaxKernelLength);
    }
    Kernel = {length, cutoff, Sample ? Sample->Channels : 1};
    Interpolate = GetInterpolator(length, Kernel.Channels, Sample && Sample->Format != sfInt16);
}

void TResampler::SetLowPass(bool on) {
    LowPass = on;
    SetSpeed(FSpeed);
}

void TResampler::SetLooping(bool on) {
    FLooping = on;
    // With passes left, the kernel would go on taking the frames before the loop's start from its
    // end.
    if (!on) FLoopCount = 0;
}

// ---- Rendering

// Brings the position back into the loop. False: it lies behind the end or, backwards, before the start.
bool TResampler::KeepInside() {
    const int loopLength = FLoopEnd - FLoopStart;
    if (Position >= FLoopEnd) {
        if (FLooping) {
            // Any number of passes is made up at once. In a loop from 100 to 200, position 450 is
            // 250 behind the end: 2 + 1 = 3 passes, which gives 150.
            const int64_t passes = int64_t((Position - FLoopEnd) / loopLength) + 1;
            Position -= double(passes * loopLength);
            FLoopCount = int(std::min<int64_t>(FLoopCount + passes, INT32_MAX));
        } else if (FSpeed < 0) {
            Position = FLoopEnd - 1;
        } else {
            return false;
        }
    } else if (FSpeed < 0) {
        // Backwards it undoes the passes that it made, and then goes on to the first frame.
        if (FLoopCount > 0 && Position < FLoopStart) {
            // In a loop from 100 to 200, position 50 needs one pass and becomes 150. When fewer
            // passes were made than needed, the position stays before the loop.
            const int64_t needed = -Floor((Position - FLoopStart) / loopLength);
            const int passes = int(std::min<int64_t>(FLoopCount, needed));
            Position += double(passes) * loopLength;
            FLoopCount -= passes;
        }
        return Position >= FFirst;
    }
    return true;
}

// Whether the kernel reads only frames that lie side by side in the sample, with one to spare: a position counted from
// another frame may round up to the next one. In a loop that has come round, its end precedes its start.
bool TResampler::IsDirect(int64_t frame) const {
    // The kernel reaches length - 1 frames back and length frames on. With length 8 and frames 0
    // to 999, frames 7 to 990 are direct.
    const int first = FLoopCount > 0 ? FLoopStart : FFirst;
    return frame >= first + KernelLength() - 1 && frame < FLoopEnd - KernelLength() - 1;
}

// How many frames from the position on are direct.
int TResampler::DirectFrames(int count) const {
    if (!IsDirect(Floor(Position))) return 0;
    if (FSpeed == 0) return count;
    const int first = FLoopCount > 0 ? FLoopStart : FFirst;
    // The way to the last direct position. With the limit at 991, position 981 and speed 2, the
    // room is 10; less the rounding, 4 steps fit, so 5 frames up to 989 are direct and 991 itself
    // is left out.
    const double room = FSpeed > 0 ? FLoopEnd - KernelLength() - 1 - Position : Position - (first + KernelLength() - 1);
    constexpr double rounding = 1e-6;  // what adding up the positions may be off
    return 1 + int(std::clamp((room - rounding) / std::abs(FSpeed), 0.0, count - 1.0));
}

// At speed 1, frames between which nothing is interpolated are copied. Returns how many.
int TResampler::RenderExact(float* dest, int count) {
    const int frame = int(Position);
    // Returning 0 is no failure: Render then tries the next way. The copy ends at the loop's end,
    // where KeepInside wraps the position for the next one.
    if (FSpeed != 1 || frame != Position || frame < FFirst || frame >= FLoopEnd) return 0;
    count = std::min(count, FLoopEnd - frame);
    const uint8_t* frames = View.GetFrames(*Sample, frame, frame + count - 1);
    if (!frames) return 0;
    const int values = count * Sample->Channels;
    if (Sample->Format == sfInt16)
        Int16ToFloatBlock(reinterpret_cast<const int16_t*>(frames), dest, values, 1.0f / 32768);
    else
        std::memcpy(dest, frames, size_t(values) * sizeof(float));
    Position += count;
    return count;
}

void TResampler::RenderDirect(float* dest, int count) {
    const double last = Position + FSpeed * (count - 1);
    // Backwards the last position is the lowest, hence min and max. IsDirect has made sure that
    // both ends lie within the sample.
    const int from = int(std::min(Position, last)) - (KernelLength() - 1);
    const int to = int(std::max(Position, last)) + KernelLength() + 1;
    if (const uint8_t* frames = View.GetFrames(*Sample, from, to)) {
        double positions[BlockFrames];
        // Counted from the first frame fetched: position 100.25 with length 8 fetches from 93 on
        // and becomes 7.25. Count must not exceed BlockFrames, the size of this array.
        for (int i = 0; i < count; ++i) positions[i] = Position - from + i * FSpeed;
        Interpolate(Kernel, frames, positions, count, dest);
    } else {  // what can't be read is silent, as at the edges
        std::memset(dest, 0, size_t(count * Sample->Channels) * sizeof(float));
    }
    Position += count * FSpeed;
}

// One frame near an end or a loop's joint. The kernel gets the frames put together as they are heard: beyond the ends
// the outermost ones repeat.
void TResampler::RenderEdge(float* dest, double position) {
    const int length = KernelLength(), loopLength = FLoopEnd - FLoopStart;
    const size_t bytes = size_t(Sample->BytesPerFrame());
    const auto fetch = [&](int64_t from, int to) {
        uint8_t* target = Edge + size_t(length - 1 + to) * bytes;
        const int inside = int(std::clamp<int64_t>(from, FFirst, FEnd - 1));
        const uint8_t* source = ZeroOutside && inside != from ? nullptr : View.GetFrames(*Sample, inside, inside);
        if (source)
            std::memcpy(target, source, bytes);
        else
            std::memset(target, 0, bytes);
    };
    const int64_t frame = Floor(position);
    int64_t from = frame;
    for (int i = 0, passes = FLoopCount; i < length; ++i, --from) {
        // Going back, the kernel jumps to the loop's end just as often as the loop has come round.
        // In a loop from 100 to 200 after one pass, frame 100 is preceded by 199; before the first
        // pass, by 99.
        if (passes > 0 && from < FLoopStart) {
            from += loopLength;
            --passes;
        }
        fetch(from, -i);
    }
    from = frame + 1;
    for (int i = 1; i <= length + 1; ++i, ++from) {
        // A loop may be shorter than the kernel, so the remainder is taken to wrap several times.
        if (FLooping && from >= FLoopEnd) from = FLoopStart + (from - FLoopStart) % loopLength;
        fetch(from, i);
    }
    const double inEdge = position - double(frame) + (length - 1);
    Interpolate(Kernel, Edge, &inEdge, 1, dest);
}

int TResampler::Render(float* dest, int count, bool toStereo) {
    if (count <= 0) return 0;
    const bool expand = toStereo && Sample && Sample->Channels == 1;
    if (FFirst >= FEnd) {
        const int channels = toStereo || !Sample ? 2 : Sample->Channels;
        if (PlayPastEnd) std::memset(dest, 0, size_t(count) * size_t(channels) * sizeof(float));
        return 0;
    }
    int done = 0, ended = -1;
    {
        const TRoundDown roundDown;
        while (done < count) {
            if (!KeepInside()) {
                if (!PlayPastEnd) break;
                // Rendering goes on to fill the buffer, but the result tells how many frames came
                // before the end was passed.
                if (ended < 0) ended = done;
            }
            float* to = dest + int64_t(done) * Sample->Channels;
            // Each way returns 0 where it doesn't apply. The last one renders a single frame
            // anywhere, so the loop gets on in any case.
            if (const int exact = RenderExact(to, count - done)) {
                done += exact;
            } else if (const int direct = DirectFrames(std::min(count - done, BlockFrames))) {
                RenderDirect(to, direct);
                done += direct;
            } else {
                RenderEdge(to, Position);
                Position += FSpeed;
                ++done;
            }
        }
    }
    if (Sample->Streamer) Sample->Streamer->SetPlayPos(int(std::clamp(Position, 0.0, double(FEnd))));
    if (expand && done) MonoToStereoInPlace(dest, done);
    return ended < 0 ? done : ended;
}

int TResampler::RenderPositions(float* dest, std::span<const double> positions, bool toStereo) {
    if (FFirst >= FEnd || positions.empty()) return 0;
    {
        const TRoundDown roundDown;
        float* to = dest;
        for (const double position : positions) {
            // RenderDirect works from the member and moves it on by the speed, so it is set for
            // each frame and once more behind the loop.
            Position = position;
            if (IsDirect(Floor(position)))
                RenderDirect(to, 1);
            else
                RenderEdge(to, position);
            to += Sample->Channels;
        }
    }
    Position = positions.back();
    const int count = int(positions.size());
    if (toStereo && Sample->Channels == 1) MonoToStereoInPlace(dest, count);
    return count;
}

// ---- Through the time-stretching library

int TResampler::RenderMapped(float* dest, int count, bool toStereo) {
    if (!LibrarySource) return Render(dest, count, toStereo);
    const int channels = Sample->Channels;
    if (!FLooping && Position > std::min(FLoopEnd, Sample->Length)) {
        if (PlayPastEnd) std::memset(dest, 0, size_t(count) * size_t(toStereo ? 2 : channels) * sizeof(float));
        return 0;
    }
    const TOutsideCall call;
    // A difference means that the position was changed since the library's last block, so the
    // library has to jump there too.
    if (Position != LibraryPosition) LibrarySource->SetReadPosition(Position);
    float planes[2][BlockFrames];
    float* const out[] = {planes[0], planes[1]};
    for (int done = 0; done < count;) {
        const int frames = std::min(BlockFrames, count - done);
        Position = LibraryPosition = LibrarySource->RenderFrames(out, frames);
        for (int c = 0; c < channels; ++c)
            for (int i = 0; i < frames; ++i) dest[int64_t(done + i) * channels + c] = planes[c][i];
        done += frames;
    }
    if (toStereo && channels == 1 && count > 0) MonoToStereoInPlace(dest, count);
    return count;
}

// The library asks for input: silence before the start and behind the end.
void TResampler::fillNextInputBlock(int64_t position, int32_t count, float** planes) {
    const int channels = Sample->Channels;
    float frames[2 * BlockFrames];
    for (int done = 0; done < count;) {
        int64_t from = position + done;
        if (FLooping && from >= FLoopEnd) from = FLoopStart + (from - FLoopStart) % (FLoopEnd - FLoopStart);
        // Each piece ends where silence, sample or loop does: a request for 512 frames from -100
        // gives 100 silent ones first and then starts at frame 0. Behind the end the rest is
        // silent, as is a piece that can't be read.
        const int64_t end = from < 0 ? 0 : FLooping ? FLoopEnd : FEnd;
        int n = std::min(BlockFrames, count - done);
        if (from < end) n = int(std::min<int64_t>(n, end - from));
        const bool there = from >= 0 && from < end &&
                           View.ReadFrames(*Sample, frames, int(from), int(from) + n - 1, channels, sfFloat32);
        for (int c = 0; c < channels; ++c)
            for (int i = 0; i < n; ++i) planes[c][done + i] = there ? frames[i * channels + c] : 0;
        done += n;
    }
}
