// Where the frames of a sample live, and their conversion between formats.
#include <algorithm>

#include "core/AllTools.h"
#include "dsp/SoundProcs.h"
#include "sample/WAV.h"

static constexpr int BlockFrames = 65536;

// ---- Storage

void RequireLength(double frames, int channels, int format) {
    const int64_t most = MaxSampleBytes / (channels * BytesPerFormat(format));
    if (!(frames <= double(most))) throw EOutOfMemory(L"The result would take more than 2 GB of memory.");
}

bool TWAVSample::Allocate(int64_t length, bool clear) {
    FreeData(true);
    length = std::clamp<int64_t>(length, 0, MaxSampleBytes >> FrameShift);
    if (!Data.Resize(size_t(length) << FrameShift)) return false;
    Length = int(length);
    if (clear && Length) std::memset(Data.Get(), 0, Data.Size());
    return true;
}

void TWAVSample::AttachData(TFrameBuffer buffer, int length) {
    FreeData(true);
    Data = std::move(buffer);
    Length = length;
}

void TWAVSample::DetachData() {
    FreeData(true);
}

void TWAVSample::FreeData(bool resetLength) {
    CloseSourceFile();
    Data.Free();
    if (resetLength) Length = 0;
    Changed(false);
}

void TWAVSample::CloseSourceFile() {
    if (!SourceFile) return;
    StopStreaming();
    View.Close();
    SourceFile.reset();
}

bool TWAVSample::EnsureInMemory() {
    if (!SourceFile) return true;
    TFrameBuffer copy;
    if (!copy.Resize(size_t(DataSize()))) return false;
    TWAVMapView view;
    for (int first = 0; first < Length; first += BlockFrames) {
        const int count = std::min(BlockFrames, Length - first);
        const uint8_t* frames = view.GetFrames(*this, first, first + count - 1);
        if (!frames) return false;
        std::memcpy(copy.Get() + (int64_t(first) << FrameShift), frames, size_t(count) << FrameShift);
    }
    view.Close();
    CloseSourceFile();
    Data = std::move(copy);
    return true;
}

TWrittenRange TWAVSample::PrepareToWrite(int first, int last) {
    ClampPos(first);
    ClampPos(last);
    if (IsEmpty() || last < first) last = first - 1;
    return {first, last, SampleRate};
}

void TWAVSample::WriteData(TStream& stream, int first, int last) {
    if (IsEmpty()) return;
    TWAVMapView view;
    std::vector<float> mended;
    for (; first <= last; first += BlockFrames) {
        const int count = std::min(BlockFrames, last - first + 1);
        const uint8_t* frames = view.GetFramesToWrite(*this, first, first + count - 1, mended);
        if (!frames) throw EStreamError(L"The audio can't be read from \"" + SourceFile->FileName + L"\"");
        stream.WriteBuffer(frames, size_t(count) << FrameShift);
    }
}

float TWAVSample::GetMappedSample(TWAVMapView& view, int frame, int channel) const {
    const uint8_t* data = view.GetFrames(*this, frame, frame);
    if (!data) return 0;
    if (Format == sfInt16) return float(reinterpret_cast<const int16_t*>(data)[channel]) / 32768;
    return reinterpret_cast<const float*>(data)[channel];
}

// ---- Conversion

void ConvertSampleBuffer(const void* source, void* dest, int count, int sourceChannels, int destChannels,
                         int sourceFormat, int destFormat, bool normalize) {
    if (count < 1) return;
    if (sourceChannels == destChannels && sourceFormat == destFormat) {
        std::memcpy(dest, source, size_t(count) * size_t(sourceChannels * BytesPerFormat(sourceFormat)));
        return;
    }
    // Blocks that stay in the cache on their way through the steps.
    constexpr int Block = 2048;
    float asFloats[2 * Block], result[2 * Block];
    const auto forEachBlock = [&](auto&& use) {
        for (int first = 0; first < count; first += Block) {
            const int n = std::min(Block, count - first);
            const int64_t at = int64_t(first) * sourceChannels;
            const float* frames = static_cast<const float*>(source) + at;
            if (sourceFormat == sfInt16) {
                Int16ToFloatBlock(static_cast<const int16_t*>(source) + at, asFloats, n * sourceChannels, 1.0f / 32768);
                frames = asFloats;
            }
            if (sourceChannels > destChannels)
                StereoToMonoScaled(frames, result, n, 0.5f);
            else
                std::memcpy(result, frames, size_t(n * sourceChannels) * sizeof(float));
            if (sourceChannels < destChannels) MonoToStereoInPlace(result, n);
            use(result, int64_t(first) * destChannels, n * destChannels);
        }
    };

    if (destFormat != sfInt16) {
        forEachBlock([&](float* values, int64_t at, int n) {
            std::memcpy(static_cast<float*>(dest) + at, values, size_t(n) * sizeof(float));
        });
        return;
    }
    float peak = 1;
    if (normalize)
        forEachBlock([&](float* values, int64_t, int n) {
            float blockPeak;
            PeakAbs(values, n, blockPeak);
            peak = std::max(peak, blockPeak);
        });
    forEachBlock([&](float* values, int64_t at, int n) {
        if (peak > 1) CopyScaled(values, values, n, 1 / peak);
        ClipAbsBlock(values, n, 1);
        FloatToInt16Block(values, static_cast<int16_t*>(dest) + at, n, 32767);
    });
}

void TWAVSample::ReadFrames(void* dest, int first, int last, int destChannels, int destFormat) const {
    ConvertSampleBuffer(FramePtr(first), dest, last - first + 1, Channels, destChannels, Format, destFormat, false);
}

void TWAVSample::ConvertFormat(int channels, int format, bool onlyWiden, bool normalize) {
    if (onlyWiden) {
        channels = std::max<int>(channels, Channels);
        format = std::max<int>(format, Format);
    }
    if (channels == Channels && format == Format) return;
    if (!EnsureInMemory()) throw EOutOfMemory();
    TFrameBuffer converted;
    RequireLength(Length, channels, format);
    if (!converted.Resize(size_t(Length) * size_t(channels * BytesPerFormat(format)))) throw EOutOfMemory();
    ConvertSampleBuffer(Data.Get(), converted.Get(), Length, Channels, channels, Format, format, normalize);
    SetFormat(channels, format);
    Data = std::move(converted);
    Changed(false);
}

void TWAVSample::FitToAllowedFormat(bool normalize) {
    int channels = Channels, format = Format;
    if (channels > 7 || !(AllowedSampleChannels >> channels & 1)) channels = AllowedSampleChannels >> 2 & 1 ? 2 : 1;
    if (!(AllowedSampleFormats >> format & 1)) format = AllowedSampleFormats >> sfFloat32 & 1 ? sfFloat32 : sfInt16;
    ConvertFormat(channels, format, false, normalize);
}

void TWAVSample::MatchFormat(TWAVSample& other, int parts) {
    constexpr int Quality = 9;
    if ((parts & 4) && SampleRate != other.SampleRate) {
        const double rate = std::max(SampleRate, other.SampleRate);
        ThreadProgress().Caption = L"Resampling to " + IntToStr(Round64(rate)) + L"Hz";
        SetSampleRate(rate, Quality);
        other.SetSampleRate(rate, Quality);
    }
    const int channels = std::max(Channels, other.Channels), format = std::max(Format, other.Format);
    for (TWAVSample* sample : {this, &other})
        sample->ConvertFormat(parts & 1 ? channels : sample->Channels, parts & 2 ? format : sample->Format);
}

// ---- Frames of a range, channel by channel or with silence around them

template <class Value>
static void Interleave(const std::array<const void*, 2>& buffers, int skipped, Value* frames, int count, int channels) {
    for (int c = 0; c < channels; ++c) {
        const Value* values = static_cast<const Value*>(buffers[size_t(c)]) + skipped;
        for (int i = 0; i < count; ++i) frames[int64_t(i) * channels + c] = values[i];
    }
}

template <class Value>
static void Deinterleave(const Value* frames, const std::array<void*, 2>& buffers, int at, int count, int channels) {
    for (int c = 0; c < channels; ++c) {
        Value* values = static_cast<Value*>(buffers[size_t(c)]) + at;
        for (int i = 0; i < count; ++i) values[i] = frames[int64_t(i) * channels + c];
    }
}

void TWAVSample::WriteChannels(std::array<const void*, 2> buffers, int first, int last) {
    const int from = first;
    if (!ClipRange(first, last)) return;
    const int skipped = first - from, count = last - first + 1;
    if (Format == sfInt16)
        Interleave(buffers, skipped, Int16Ptr(first), count, Channels);
    else
        Interleave(buffers, skipped, FloatPtr(first), count, Channels);
    Changed(false);
}

void TWAVSample::ReadChannels(std::array<void*, 2> buffers, int first, int last) const {
    if (last < first) return;
    for (int c = 0; c < Channels; ++c)
        std::memset(buffers[size_t(c)], 0, size_t(int64_t(last) - first + 1) * size_t(BytesPerSample()));
    const int from = std::max(first, 0), count = std::min(last, Length - 1) - from + 1;
    if (count <= 0) return;
    if (Format == sfInt16)
        Deinterleave(Int16Ptr(from), buffers, from - first, count, Channels);
    else
        Deinterleave(FloatPtr(from), buffers, from - first, count, Channels);
}

const uint8_t* TWAVSample::GetRangeBuffer(int first, int last, TFrameBuffer& storage) const {
    if (first >= 0 && last < Length) return FramePtr(first);
    const int64_t count = std::max<int64_t>(0, int64_t(last) - first + 1);
    if (!storage.Resize(size_t(count) << FrameShift)) return nullptr;
    std::memset(storage.Get(), 0, storage.Size());
    const int from = std::max(first, 0), to = std::min(last, Length - 1);
    if (from <= to)
        std::memcpy(storage.Get() + (int64_t(from - first) << FrameShift), FramePtr(from),
                    size_t(to - from + 1) << FrameShift);
    return storage.Get();
}
