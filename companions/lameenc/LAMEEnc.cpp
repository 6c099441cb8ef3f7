#include "lameenc/LAMEEnc.h"

#include <lame/lame.h>

#include <cstring>
#include <memory>
#include <new>

struct LAMEEncStream {
    struct CloseLame {
        void operator()(lame_global_flags* lame) const { lame_close(lame); }
    };
    std::unique_ptr<lame_global_flags, CloseLame> Lame{lame_init()};
    int Channels = 2;
    int OutputSize = 0;
};

constexpr uint32_t FramesPerChunk = 2304;

uint32_t beInitStream(const LAMEEncConfig* config, uint32_t* framesPerChunk, uint32_t* outputSize,
                      LAMEEncHandle* stream) {
    std::unique_ptr<LAMEEncStream> result(new (std::nothrow) LAMEEncStream);
    if (!result || !result->Lame) return LAMEEncNoMemory;
    if (config->Kind != 256 || config->InputSampleRate == 0 || config->OutputSampleRate == 0) return LAMEEncRefused;

    lame_global_flags* lame = result->Lame.get();
    result->Channels = config->Mode == MONO ? 1 : 2;
    lame_set_errorf(lame, [](const char*, va_list) {});
    lame_set_msgf(lame, [](const char*, va_list) {});
    lame_set_num_channels(lame, result->Channels);
    lame_set_in_samplerate(lame, int(config->InputSampleRate));
    lame_set_out_samplerate(lame, int(config->OutputSampleRate));
    lame_set_mode(lame, MPEG_mode(config->Mode));
    lame_set_quality(lame, config->Quality);
    if (config->VariableBitrate) {
        lame_set_VBR(lame, vbr_default);
        lame_set_VBR_q(lame, config->VBRQuality);
        lame_set_VBR_min_bitrate_kbps(lame, int(config->Bitrate));
        lame_set_VBR_max_bitrate_kbps(lame, int(config->MaxBitrate));
    } else if (config->WriteVBRHeader && config->Bitrate <= 64) {
        // Here the header would get a frame like the others, which is too small for it. This way it gets a larger one.
        // Frames get no limit: the library would end the process where their sound doesn't fit into it.
        lame_set_VBR(lame, vbr_abr);
        lame_set_VBR_mean_bitrate_kbps(lame, int(config->Bitrate));
    } else {
        lame_set_brate(lame, int(config->Bitrate));
    }
    lame_set_extension(lame, config->Private != 0);
    lame_set_error_protection(lame, config->CRC != 0);
    lame_set_copyright(lame, config->Copyright != 0);
    lame_set_original(lame, config->Original != 0);
    lame_set_bWriteVbrTag(lame, config->WriteVBRHeader != 0);
    lame_set_write_id3tag_automatic(lame, 0);
    if (lame_init_params(lame) < 0) return LAMEEncRefused;

    // The encoder's own bound for a chunk, for as many frames as the chunk has at the output rate.
    const uint64_t produced = uint64_t(FramesPerChunk) * config->OutputSampleRate / config->InputSampleRate + 1;
    result->OutputSize = int(7200 + produced * 5 / 4);
    *framesPerChunk = FramesPerChunk;
    *outputSize = uint32_t(result->OutputSize);
    *stream = result.release();
    return LAMEEncOk;
}

static uint32_t Produced(int result, uint32_t* produced) {
    *produced = result > 0 ? uint32_t(result) : 0;
    return result >= 0 ? LAMEEncOk : LAMEEncFailed;
}

uint32_t beEncodeChunk(LAMEEncHandle stream, uint32_t values, const int16_t* input, uint8_t* output,
                       uint32_t* produced) {
    if (!stream) return LAMEEncNoHandle;
    lame_global_flags* lame = stream->Lame.get();
    auto* samples = const_cast<int16_t*>(input);  // the library only reads them
    return Produced(stream->Channels == 1
                        ? lame_encode_buffer(lame, samples, samples, int(values), output, stream->OutputSize)
                        : lame_encode_buffer_interleaved(lame, samples, int(values / 2), output, stream->OutputSize),
                    produced);
}

uint32_t beDeinitStream(LAMEEncHandle stream, uint8_t* output, uint32_t* produced) {
    if (!stream) return LAMEEncNoHandle;
    return Produced(lame_encode_flush(stream->Lame.get(), output, stream->OutputSize), produced);
}

uint32_t beGetInfoFrame(LAMEEncHandle stream, uint8_t* output, uint32_t* produced) {
    if (!stream) return LAMEEncNoHandle;
    const size_t size = lame_get_lametag_frame(stream->Lame.get(), output, size_t(stream->OutputSize));
    return Produced(size <= size_t(stream->OutputSize) ? int(size) : -1, produced);
}

uint32_t beCloseStream(LAMEEncHandle stream) {
    if (!stream) return LAMEEncNoHandle;
    delete stream;
    return LAMEEncOk;
}

void beVersion(LAMEEncVersion* version) {
    lame_version_t numbers;
    get_lame_version_numerical(&numbers);
    *version = {uint8_t(numbers.major), uint8_t(numbers.minor), {}};
    std::strncpy(version->Text, get_lame_version(), sizeof version->Text - 1);
}
