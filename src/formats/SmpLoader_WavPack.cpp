#include "formats/SmpLoader_WavPack.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "core/AllTools.h"
#include "core/SharedLibrary.h"
#include "core/SysTools.h"
#include "formats/WAVFiles.h"
#include "formats/WavPackDLL.h"

static constexpr int BlockFrames = 65536;

// ---- Reading

static void ConvertBlock(const int32_t* source, uint8_t* dest, int64_t count, int format, bool isFloat, int bits) {
    if (format == sfInt16) {
        auto* out = reinterpret_cast<int16_t*>(dest);
        for (int64_t i = 0; i < count; ++i) out[i] = int16_t(source[i] << (16 - bits));
    } else if (isFloat) {
        std::memcpy(dest, source, size_t(count) * sizeof(float));
    } else {
        auto* out = reinterpret_cast<float*>(dest);
        const float scale = std::ldexp(1.0f, 1 - bits);
        for (int64_t i = 0; i < count; ++i) out[i] = float(source[i]) * scale;
    }
}

static TLoadResult UnpackFrames(TWavpackDecoder& decoder, TWAVSample& sample, bool isFloat, int bits) {
    constexpr int64_t Trusted = 1 << 24;  // more than that has to be there before memory is taken for it
    const int64_t announced = decoder.GetNumSamples();
    const int64_t most = MaxSampleBytes >> sample.FrameShift;
    TFrameBuffer frames;
    const auto resize = [&](int64_t length) {
        if (!frames.Resize(size_t(length) << sample.FrameShift)) throw EOutOfMemory();
    };
    resize(announced <= Trusted ? announced : 0);

    std::vector<int32_t> block(size_t(BlockFrames) * size_t(decoder.GetNumChannels()));
    int64_t length = 0;
    int count;
    do {
        count = decoder.UnpackSamples(block.data(), BlockFrames);
        if (length + count > most) return lrTooLong;
        const size_t end = size_t(length + count) << sample.FrameShift;
        if (end > frames.Size()) resize(length + count);
        ConvertBlock(block.data(), frames.Get() + (length << sample.FrameShift), int64_t(count) * sample.Channels,
                     sample.Format, isFloat, bits);
        length += count;
        ReportProgress(nullptr, int(length), int(std::min(announced, most)));
    } while (count == BlockFrames);
    resize(length);
    sample.AttachData(std::move(frames), int(length));
    return lrOk;
}

static TLoadResult Unpack(TWAVSample& sample, TStream& stream) {
    const TOutsideCall call;
    TWavpackDecoder decoder(stream, OPEN_WRAPPER | OPEN_2CH_MAX, 0);
    const bool isFloat = decoder.GetMode() & MODE_FLOAT;
    const bool wide = isFloat || decoder.GetBytesPerSample() > 2;
    const int channels = decoder.GetReducedChannels();
    if (channels < 1 || channels > 2) throw EWavpackException(L"This WavPack file is damaged.");
    sample.SetFormat(channels, wide ? sfFloat32 : sfInt16);
    sample.SetSampleRate(decoder.GetSampleRate(), 0);
    // Values with fewer bits than their bytes hold come at the top of those.
    const TLoadResult result = UnpackFrames(decoder, sample, isFloat, 8 * decoder.GetBytesPerSample());
    if (result != lrOk) return result;

    TParseWAV parser(sample);
    parser.DataPreloaded = parser.DataAbsent = true;
    parser.ParseMemory(decoder.GetWrapper(true));
    return lrOk;
}

TLoadResult LoadWavPackStream(TWAVSample& sample, TStream& stream) {
    if (!BindWavPackLibrary()) return lrNoLibrary;
    return RunLoader(sample, [&] { return Unpack(sample, stream); });
}

TLoadResult LoadWavPackFile(TWAVSample& sample, const String& fileName) {
    if (!BindWavPackLibrary()) return lrNoLibrary;
    return RunLoader(sample, [&] {
        TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
        TReadAheadStream ahead(file);  // the library looks for blocks behind the last one
        const TLoadResult result = Unpack(sample, ahead);
        if (result == lrOk) sample.FileName = fileName;
        return result;
    });
}

// ---- Writing

void SaveWavPackStream(TWAVSample& sample, TStream& stream, int mode) {
    if (sample.IsEmpty()) throw EWavpackException(L"A WavPack file can't be empty.");
    BindWavPackLibrary();
    const TOutsideCall call;
    TWavpackEncoder encoder(stream);
    WavpackConfig& config = encoder.Config;
    config.bytes_per_sample = sample.BytesPerSample();
    config.bits_per_sample = 8 * config.bytes_per_sample;
    if (sample.Format == sfFloat32) config.float_norm_exp = 127;  // full scale is 1
    config.channel_mask = 5 - sample.Channels;
    config.num_channels = sample.Channels;
    config.sample_rate = Round(sample.SampleRate);
    config.bitrate = float(std::abs(mode));
    config.flags = CONFIG_VERY_HIGH_FLAG;
    if (mode != 0) config.flags |= CONFIG_HYBRID_FLAG;
    if (mode > 0) config.flags |= CONFIG_BITRATE_KBPS;
    encoder.Init(uint32_t(sample.Length));

    // The WAV file around the frames goes along: what stands before them and what stands behind.
    TMemoryStream wrapper;
    const size_t headerSize = size_t(SaveWAVToStream(sample, wrapper, 0, sample.Length - 1, wwHeaderOnly, wmStored));
    const std::span<const uint8_t> chunks = wrapper.Contents();
    encoder.AddWrapper(chunks.first(headerSize));

    std::vector<int32_t> block(size_t(BlockFrames) * sample.Channels);
    TWAVMapView view;
    std::vector<float> mended;
    for (int first = 0; first < sample.Length; first += BlockFrames) {
        const int count = std::min(BlockFrames, sample.Length - first);
        const uint8_t* frames = view.GetFramesToWrite(sample, first, first + count - 1, mended);
        if (!frames) throw EWavpackException(L"The audio can't be read");
        if (sample.Format == sfInt16)
            std::copy_n(reinterpret_cast<const int16_t*>(frames), size_t(count) * sample.Channels, block.data());
        else
            std::memcpy(block.data(), frames, size_t(count) << sample.FrameShift);
        encoder.PackSamples(block.data(), count);
        ReportProgress(&sample, first + count, sample.Length);
    }
    encoder.FlushSamples();
    encoder.AddWrapper(chunks.subspan(headerSize));
    encoder.FlushSamples();
}

void SaveWavPackFile(TWAVSample& sample, const String& fileName, int mode) {
    TSafeFileStream file(fileName);
    SaveWavPackStream(sample, file, mode);
    file.Commit();
}
