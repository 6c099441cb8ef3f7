#include <emmintrin.h>
#include <FLAC/metadata.h>
#include <FLAC/stream_encoder.h>
#include <vorbis/vorbisenc.h>
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "pellwick/Pellwick.h"
#include "pellwick/Text.h"

namespace {

// A file that is being encoded. The file is closed by Close, whose result says whether every byte arrived.
class Encoder {
public:
    explicit Encoder(FILE* file) : File(file) {}
    Encoder(const Encoder&) = delete;
    Encoder& operator=(const Encoder&) = delete;
    virtual ~Encoder() { Close(); }
    virtual int Init(const PellwickSettings& settings) = 0;
    virtual int Encode(const float* frames, int count) = 0;
    virtual int Finish() = 0;

    int Close() {
        if (!File) return PellwickOk;
        const bool failed = std::fflush(File) != 0 || std::ferror(File) != 0;  // Wine's fclose doesn't say it
        const bool closed = std::fclose(std::exchange(File, nullptr)) == 0;
        return closed && !failed ? PellwickOk : PellwickWriteFailed;
    }

protected:
    FILE* File;
};

struct TagText {
    const char* Name;
    std::string Value;
};
std::vector<TagText> Tags(const PellwickSettings& settings) {
    const auto text = [](const char* value) { return std::string(value ? value : ""); };
    std::vector<TagText> tags = {
        {"TITLE", text(settings.Title)}, {"COMMENT", text(settings.Comment)}, {"ENCODER", text(settings.Software)}};
    std::erase_if(tags, [](const TagText& tag) { return tag.Value.empty(); });
    return tags;
}

class VorbisEncoder : public Encoder {
public:
    using Encoder::Encoder;
    ~VorbisEncoder() override {
        ogg_stream_clear(&Stream);
        vorbis_block_clear(&Block);
        vorbis_dsp_clear(&Dsp);
        vorbis_info_clear(&Info);
    }

    int Init(const PellwickSettings& settings) override {
        vorbis_info_init(&Info);
        const float quality = std::clamp(std::fabs(settings.Quality), 0.0f, 1.0f);
        if (vorbis_encode_init_vbr(&Info, settings.Channels, settings.SampleRate, quality) != 0) return PellwickRefused;
        vorbis_analysis_init(&Dsp, &Info);
        vorbis_block_init(&Dsp, &Block);
        ogg_stream_init(&Stream, int(GetTickCount()));

        vorbis_comment comments;
        vorbis_comment_init(&comments);
        for (const TagText& tag : Tags(settings)) vorbis_comment_add_tag(&comments, tag.Name, tag.Value.c_str());
        ogg_packet head, texts, tables;
        vorbis_analysis_headerout(&Dsp, &comments, &head, &texts, &tables);
        for (ogg_packet* packet : {&head, &texts, &tables}) ogg_stream_packetin(&Stream, packet);
        vorbis_comment_clear(&comments);
        return WritePages(ogg_stream_flush);  // the audio begins on a page of its own
    }

    int Encode(const float* frames, int count) override {
        float** blocks = vorbis_analysis_buffer(&Dsp, count);
        for (int c = 0; c < Info.channels; ++c)
            for (int i = 0; i < count; ++i) blocks[c][i] = frames[i * Info.channels + c];
        vorbis_analysis_wrote(&Dsp, count);
        return WriteBlocks();
    }

    int Finish() override {
        vorbis_analysis_wrote(&Dsp, 0);
        return WriteBlocks();
    }

private:
    int WriteBlocks() {
        ogg_packet packet;
        while (vorbis_analysis_blockout(&Dsp, &Block) == 1) {
            vorbis_analysis(&Block, nullptr);
            vorbis_bitrate_addblock(&Block);
            while (vorbis_bitrate_flushpacket(&Dsp, &packet)) ogg_stream_packetin(&Stream, &packet);
        }
        return WritePages(ogg_stream_pageout);
    }
    int WritePages(int (*next)(ogg_stream_state*, ogg_page*)) {
        ogg_page page;
        while (next(&Stream, &page))
            if (std::fwrite(page.header, 1, page.header_len, File) != size_t(page.header_len) ||
                std::fwrite(page.body, 1, page.body_len, File) != size_t(page.body_len))
                return PellwickWriteFailed;
        return PellwickOk;
    }

    vorbis_info Info = {};
    vorbis_dsp_state Dsp = {};
    vorbis_block Block = {};
    ogg_stream_state Stream = {};
};

class FlacEncoder : public Encoder {
public:
    using Encoder::Encoder;

    int Init(const PellwickSettings& settings) override {
        if (!Codec || !Comments) return PellwickNoMemory;
        Channels = settings.Channels;
        Bits = settings.BitsPerSample == 16 ? 16 : 24;
        for (const TagText& tag : Tags(settings)) {
            FLAC__StreamMetadata_VorbisComment_Entry entry;
            if (FLAC__metadata_object_vorbiscomment_entry_from_name_value_pair(&entry, tag.Name, tag.Value.c_str()))
                FLAC__metadata_object_vorbiscomment_append_comment(Comments.get(), entry, false);
        }
        FLAC__StreamEncoder* codec = Codec.get();
        FLAC__stream_encoder_set_streamable_subset(codec, false);  // it lacks some sample rates
        FLAC__stream_encoder_set_channels(codec, unsigned(Channels));
        FLAC__stream_encoder_set_bits_per_sample(codec, unsigned(Bits));
        FLAC__stream_encoder_set_sample_rate(codec, unsigned(settings.SampleRate));
        FLAC__stream_encoder_set_compression_level(
            codec, unsigned(std::lround(std::clamp(std::fabs(settings.Quality), 0.0f, 1.0f) * 8)));
        FLAC__StreamMetadata* metadata = Comments.get();
        FLAC__stream_encoder_set_metadata(codec, &metadata, 1);

        const auto write = [](const FLAC__StreamEncoder*, const FLAC__byte bytes[], size_t size, uint32_t, uint32_t,
                              void* data) {
            return std::fwrite(bytes, 1, size, static_cast<FILE*>(data)) == size
                       ? FLAC__STREAM_ENCODER_WRITE_STATUS_OK
                       : FLAC__STREAM_ENCODER_WRITE_STATUS_FATAL_ERROR;
        };
        const auto seek = [](const FLAC__StreamEncoder*, FLAC__uint64 offset, void* data) {
            return _fseeki64(static_cast<FILE*>(data), int64_t(offset), SEEK_SET) == 0
                       ? FLAC__STREAM_ENCODER_SEEK_STATUS_OK
                       : FLAC__STREAM_ENCODER_SEEK_STATUS_ERROR;
        };
        const auto tell = [](const FLAC__StreamEncoder*, FLAC__uint64* offset, void* data) {
            *offset = FLAC__uint64(_ftelli64(static_cast<FILE*>(data)));
            return FLAC__STREAM_ENCODER_TELL_STATUS_OK;
        };
        return FLAC__stream_encoder_init_stream(codec, write, seek, tell, nullptr, File) ==
                       FLAC__STREAM_ENCODER_INIT_STATUS_OK
                   ? PellwickOk
                   : PellwickRefused;
    }

    int Encode(const float* frames, int count) override {
        const size_t values = size_t(count) * size_t(Channels);
        const float scale = float(1 << (Bits - 1));
        Values.resize(values);
        for (size_t i = 0; i < values; ++i) {
            const float value = std::min(std::max(-scale, frames[i] * scale), scale - 1);  // in this order for NaN
            Values[i] = _mm_cvtss_si32(_mm_set_ss(value));
        }
        return FLAC__stream_encoder_process_interleaved(Codec.get(), Values.data(), uint32_t(count))
                   ? PellwickOk
                   : PellwickWriteFailed;
    }

    int Finish() override { return FLAC__stream_encoder_finish(Codec.get()) ? PellwickOk : PellwickWriteFailed; }

private:
    std::unique_ptr<FLAC__StreamMetadata, void (*)(FLAC__StreamMetadata*)> Comments{
        FLAC__metadata_object_new(FLAC__METADATA_TYPE_VORBIS_COMMENT), FLAC__metadata_object_delete};
    std::unique_ptr<FLAC__StreamEncoder, void (*)(FLAC__StreamEncoder*)> Codec{FLAC__stream_encoder_new(),
                                                                               FLAC__stream_encoder_delete};
    std::vector<FLAC__int32> Values;
    int Channels = 0, Bits = 0;
};

}  // namespace

int32_t PellwickSaveInitW(const wchar_t* fileName, const PellwickSettings* settings, void** handle) try {
    *handle = nullptr;
    FILE* file = _wfopen(fileName, L"w+b");
    if (!file) return PellwickNoFile;
    std::unique_ptr<Encoder> encoder;
    if (settings->Codec == PellwickFlac)
        encoder = std::make_unique<FlacEncoder>(file);
    else
        encoder = std::make_unique<VorbisEncoder>(file);
    if (const int result = encoder->Init(*settings)) {
        encoder.reset();
        _wremove(fileName);
        return result;
    }
    *handle = encoder.release();
    return PellwickOk;
} catch (...) {
    return PellwickNoMemory;
}

int32_t PellwickSaveInit(const char* fileName, const PellwickSettings* settings, void** handle) try {
    return PellwickSaveInitW(Widen(fileName, CP_ACP).c_str(), settings, handle);
} catch (...) {
    return PellwickNoMemory;
}

int32_t PellwickSaveEncode(void* handle, const float* frames, int32_t count) try {
    return static_cast<Encoder*>(handle)->Encode(frames, count);
} catch (...) {
    return PellwickNoMemory;
}

int32_t PellwickSaveFinish(void* handle) try {
    const std::unique_ptr<Encoder> encoder(static_cast<Encoder*>(handle));
    const int finished = encoder->Finish();
    const int closed = encoder->Close();
    return finished ? finished : closed;
} catch (...) {
    return PellwickNoMemory;
}
