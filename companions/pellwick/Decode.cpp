#include <fcntl.h>
#include <FLAC/stream_decoder.h>
#include <io.h>
#include <vorbis/vorbisfile.h>
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <vector>

#include "pellwick/Pellwick.h"
#include "pellwick/Text.h"

namespace {

struct CloseFile {
    void operator()(FILE* file) const { std::fclose(file); }
};
using OpenedFile = std::unique_ptr<FILE, CloseFile>;

// Another program may hold the file with the right to delete it, which _wfopen doesn't allow.
OpenedFile OpenShared(const wchar_t* name) {
    const HANDLE handle = CreateFileW(name, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                                      nullptr, OPEN_EXISTING, 0, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return nullptr;
    const int file = _open_osfhandle(intptr_t(handle), _O_RDONLY | _O_BINARY);
    if (file < 0) {
        CloseHandle(handle);
        return nullptr;
    }
    OpenedFile opened(_fdopen(file, "rb"));
    if (!opened) _close(file);
    return opened;
}

// The part of a file that holds the stream.
struct Source {
    OpenedFile File;
    int64_t Begin = 0, End = 0;
    int64_t Position = 0;  // from Begin

    int64_t Size() const { return End - Begin; }
    size_t Read(void* buffer, size_t count) {
        const int64_t left = Size() - Position;
        count = std::fread(buffer, 1, size_t(std::clamp<int64_t>(left, 0, int64_t(count))), File.get());
        Position += int64_t(count);
        return count;
    }
    bool Seek(int64_t position) {
        if (position < 0 || position > Size() || _fseeki64(File.get(), Begin + position, SEEK_SET) != 0) return false;
        Position = position;
        return true;
    }
};

// What a load gives back: the frames and texts that the caller's record points into.
struct Decoded {
    int SampleRate = 0;
    int64_t Total = 0, Limit = 0;  // frames announced (0 = unknown), frames wanted
    std::vector<std::vector<float>> Channels;
    std::vector<float*> Pointers;
    std::string Title, Comment;
    PellwickProgress Progress = nullptr;
    void* UserData = nullptr;
    int64_t Reported = 0;

    int64_t Count() const { return Channels.empty() ? 0 : int64_t(Channels[0].size()); }
    bool Full() const { return Count() >= Limit; }

    // False when the whole can't fit into memory.
    bool Begin(int channels, int rate, int64_t total, float maxSeconds) {
        constexpr int64_t MaxBytes = 0x7FFEFFFF;
        const int64_t most = MaxBytes / (int64_t(sizeof(float)) * channels);
        SampleRate = rate;
        Channels.resize(channels);
        const int64_t wanted = maxSeconds > 0 ? int64_t(std::min(double(maxSeconds) * rate, double(most))) : most;
        Total = std::min(total, wanted);
        Limit = maxSeconds > 0 ? wanted : most;
        if (maxSeconds <= 0 && total > most) return false;
        // The announced length is only believed up to a point: the rest has to be there first.
        for (auto& channel : Channels) channel.reserve(size_t(std::min<int64_t>(Total, 1 << 24)));
        return true;
    }

    template <class T>
    void Append(const T* const* blocks, int64_t count, float scale) {
        count = std::min(count, Limit - Count());
        for (size_t c = 0; c < Channels.size(); ++c) {
            const size_t old = Channels[c].size();
            Channels[c].resize(old + size_t(count));
            float* out = Channels[c].data() + old;
            for (int64_t i = 0; i < count; ++i) out[i] = float(blocks[c][i]) * scale;
        }
        if (Progress && Count() - Reported >= 65536) {
            Reported = Count();
            Progress(UserData, int32_t(Reported), int32_t(Total));
        }
    }

    // The first text under a name that means the same thing wins.
    void TakeComment(const char* entry) {
        const auto value = [entry](const char* key) {
            const size_t length = std::strlen(key);
            return _strnicmp(entry, key, length) == 0 ? entry + length : nullptr;
        };
        if (const char* title = value("TITLE="); title && Title.empty()) Title = title;
        const char* comment = value("COMMENT=");
        if (!comment) comment = value("DESCRIPTION=");
        if (comment && Comment.empty()) Comment = comment;
    }
};

// ---- Ogg Vorbis

// The library goes back from the end until it finds a page, and each time reads all that it has read before: what lies
// behind the last page goes first.
void EndAtLastPage(Source& source) {
    constexpr int64_t blockSize = 1 << 16, longestPage = 65307;
    constexpr char start[] = {'O', 'g', 'g', 'S'};
    std::vector<char> block(size_t(blockSize) + sizeof start - 1);
    for (int64_t at = source.Size(); at > 0;) {
        at = std::max<int64_t>(0, at - blockSize);
        source.Seek(at);
        const auto end = block.begin() + ptrdiff_t(source.Read(block.data(), block.size()));
        const auto page = std::find_end(block.begin(), end, std::begin(start), std::end(start));
        if (page == end) continue;
        source.End = std::min(source.End, source.Begin + at + (page - block.begin()) + longestPage);
        break;
    }
    source.Seek(0);
}

int DecodeVorbis(Source& source, Decoded& out, float maxSeconds) {
    const ov_callbacks callbacks = {
        [](void* buffer, size_t size, size_t count, void* data) {
            return size ? static_cast<Source*>(data)->Read(buffer, size * count) / size : 0;
        },
        [](void* data, ogg_int64_t offset, int whence) {
            auto* s = static_cast<Source*>(data);
            const int64_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? s->Position : s->Size();
            return s->Seek(base + offset) ? 0 : -1;
        },
        nullptr, [](void* data) { return long(static_cast<Source*>(data)->Position); }};

    EndAtLastPage(source);
    if (source.Size() > LONG_MAX) return PellwickTooLong;  // the library can't count so far either
    OggVorbis_File file;
    if (ov_open_callbacks(&source, &file, nullptr, 0, callbacks) != 0) return PellwickNotOurs;
    const std::unique_ptr<OggVorbis_File, int (*)(OggVorbis_File*)> closer(&file, ov_clear);

    const vorbis_info* info = ov_info(&file, 0);
    const int channels = info->channels;
    const long rate = info->rate;
    const vorbis_comment* comments = ov_comment(&file, 0);
    for (int i = 0; i < comments->comments; ++i) out.TakeComment(comments->user_comments[i]);
    if (!out.Begin(channels, int(rate), std::max<int64_t>(0, ov_pcm_total(&file, -1)), maxSeconds))
        return PellwickTooLong;

    while (!out.Full()) {
        float** blocks;
        int link;
        const long count = ov_read_float(&file, &blocks, 4096, &link);
        if (count == 0) break;
        if (count == OV_HOLE) continue;  // a lost page: the decoder has found the next one
        if (count < 0) return PellwickDamaged;
        // Streams may follow one another in a file; one of another layout can't continue the same sample.
        info = ov_info(&file, -1);
        if (info->channels != channels || info->rate != rate) return PellwickDamaged;
        out.Append(blocks, count, 1.0f);
    }
    return PellwickOk;
}

// ---- FLAC

struct FlacReader {
    Source& In;
    Decoded& Out;
    float MaxSeconds;
    int Result = PellwickOk;
    uint64_t TooLong = 0;  // a length that doesn't fit into memory
    bool IsSeeking = false, IsFound = false;
};

FLAC__StreamDecoderWriteStatus FlacWrite(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                         const FLAC__int32* const blocks[], void* data) {
    auto& reader = *static_cast<FlacReader*>(data);
    if (reader.IsSeeking) {
        reader.IsFound = true;
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    }
    Decoded& out = reader.Out;
    try {
        if (out.Channels.empty() || frame->header.channels != out.Channels.size())
            reader.Result = PellwickDamaged;
        else if (!out.Full())
            out.Append(blocks, frame->header.blocksize, std::ldexp(1.0f, 1 - int(frame->header.bits_per_sample)));
    } catch (const std::bad_alloc&) {
        reader.Result = PellwickNoMemory;
    }
    return reader.Result == PellwickOk && !out.Full() ? FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE
                                                      : FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
}

void FlacMetadata(const FLAC__StreamDecoder*, const FLAC__StreamMetadata* metadata, void* data) {
    auto& reader = *static_cast<FlacReader*>(data);
    try {
        if (metadata->type == FLAC__METADATA_TYPE_STREAMINFO) {
            const auto& info = metadata->data.stream_info;
            if (!reader.Out.Begin(int(info.channels), int(info.sample_rate),
                                  int64_t(std::min<uint64_t>(info.total_samples, 1ull << 36)), reader.MaxSeconds))
                reader.TooLong = info.total_samples;
        } else if (metadata->type == FLAC__METADATA_TYPE_VORBIS_COMMENT) {
            const auto& comments = metadata->data.vorbis_comment;
            for (uint32_t i = 0; i < comments.num_comments; ++i)
                reader.Out.TakeComment(reinterpret_cast<const char*>(comments.comments[i].entry));
        }
    } catch (const std::bad_alloc&) {
        reader.Result = PellwickNoMemory;
    }
}

// A damaged file may claim any length: the last of its frames tells whether that is true.
int RefuseLength(FLAC__StreamDecoder* decoder, FlacReader& reader) {
    reader.IsSeeking = true;
    return FLAC__stream_decoder_seek_absolute(decoder, reader.TooLong - 1) && reader.IsFound ? PellwickTooLong
                                                                                             : PellwickDamaged;
}

int DecodeFlac(Source& source, Decoded& out, float maxSeconds) {
    const std::unique_ptr<FLAC__StreamDecoder, void (*)(FLAC__StreamDecoder*)> decoder(FLAC__stream_decoder_new(),
                                                                                       FLAC__stream_decoder_delete);
    if (!decoder) return PellwickNoMemory;
    FlacReader reader{source, out, maxSeconds};
    FLAC__stream_decoder_set_metadata_respond(decoder.get(), FLAC__METADATA_TYPE_VORBIS_COMMENT);
    const auto read = [](const FLAC__StreamDecoder*, FLAC__byte buffer[], size_t* count, void* data) {
        *count = static_cast<FlacReader*>(data)->In.Read(buffer, *count);
        return *count ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    };
    const auto seek = [](const FLAC__StreamDecoder*, FLAC__uint64 position, void* data) {
        return static_cast<FlacReader*>(data)->In.Seek(int64_t(position)) ? FLAC__STREAM_DECODER_SEEK_STATUS_OK
                                                                          : FLAC__STREAM_DECODER_SEEK_STATUS_ERROR;
    };
    const auto tell = [](const FLAC__StreamDecoder*, FLAC__uint64* position, void* data) {
        *position = uint64_t(static_cast<FlacReader*>(data)->In.Position);
        return FLAC__STREAM_DECODER_TELL_STATUS_OK;
    };
    const auto length = [](const FLAC__StreamDecoder*, FLAC__uint64* size, void* data) {
        *size = uint64_t(static_cast<FlacReader*>(data)->In.Size());
        return FLAC__STREAM_DECODER_LENGTH_STATUS_OK;
    };
    const auto isAtEnd = [](const FLAC__StreamDecoder*, void* data) -> FLAC__bool {
        const Source& in = static_cast<FlacReader*>(data)->In;
        return in.Position >= in.Size();
    };
    const auto error = [](const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void* data) {
        auto& reader = *static_cast<FlacReader*>(data);
        const bool complete = reader.Out.Total > 0 && reader.Out.Count() >= reader.Out.Total;
        if (!complete) reader.Result = PellwickDamaged;  // otherwise it is a tag behind the stream
    };
    if (FLAC__stream_decoder_init_stream(decoder.get(), read, seek, tell, length, isAtEnd, FlacWrite, FlacMetadata,
                                         error, &reader) != FLAC__STREAM_DECODER_INIT_STATUS_OK)
        return PellwickNoMemory;
    if (!FLAC__stream_decoder_process_until_end_of_metadata(decoder.get()) || out.Channels.empty())
        return reader.Result ? reader.Result : int(PellwickDamaged);
    if (reader.TooLong) return RefuseLength(decoder.get(), reader);
    if (reader.Result == PellwickOk) FLAC__stream_decoder_process_until_end_of_stream(decoder.get());
    if (reader.Result == PellwickOk && out.Count() < out.Total) return PellwickDamaged;  // cut short
    return reader.Result;
}

// ---- What a file is

uint32_t Little32(const uint8_t* bytes) {
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t(bytes[3]) << 24;
}
bool Is(const uint8_t* bytes, const char* id) {
    return std::memcmp(bytes, id, 4) == 0;
}

// A WAV file with a compressed format may carry a whole Ogg stream as its data: narrows the source to that.
bool FindOggInWav(Source& source) {
    constexpr int most = 100;  // chunks; zeros would be one every eight bytes, and take minutes
    uint8_t chunk[10];
    int64_t at = 12;
    for (int i = 0; i < most && source.Seek(at) && source.Read(chunk, 10) == 10; ++i) {
        const uint32_t size = Little32(chunk + 4);
        if (Is(chunk, "fmt ")) {
            const unsigned tag = chunk[8] | chunk[9] << 8;
            if (tag == 1 || tag == 3 || tag == 0xFFFE) return false;  // plain samples
        } else if (Is(chunk, "data")) {
            source.Begin = at + 8;
            source.End = std::min<int64_t>(source.End, source.Begin + size);
            return true;
        }
        at += 8 + int64_t(size) + (size & 1);
    }
    return false;
}

int Decode(const wchar_t* fileName, Decoded& out, float maxSeconds) {
    Source source{OpenShared(fileName)};
    if (!source.File) return PellwickNoFile;
    std::setvbuf(source.File.get(), nullptr, _IOFBF, 1 << 16);
    _fseeki64(source.File.get(), 0, SEEK_END);
    source.End = _ftelli64(source.File.get());

    uint8_t head[12] = {};
    const auto readHead = [&] { return source.Seek(0) && source.Read(head, sizeof head) == sizeof head; };
    if (!readHead()) return PellwickNotOurs;
    if (Is(head, "RIFF") && Is(head + 8, "WAVE") && (!FindOggInWav(source) || !readHead())) return PellwickNotOurs;
    if (std::memcmp(head, "ID3", 3) == 0) {  // some programs put such a tag before a FLAC stream
        source.Begin += 10 + (head[6] << 21 | head[7] << 14 | head[8] << 7 | head[9]);
        if (!readHead()) return PellwickNotOurs;
    }
    source.Seek(0);
    if (Is(head, "OggS")) return DecodeVorbis(source, out, maxSeconds);
    if (Is(head, "fLaC")) {
        // A tag of MP3 files behind the stream is no damage.
        constexpr int TagSize = 128;
        uint8_t tag[3];
        if (source.Seek(source.Size() - TagSize) && source.Read(tag, 3) == 3 && std::memcmp(tag, "TAG", 3) == 0)
            source.End -= TagSize;
        source.Seek(0);
        return DecodeFlac(source, out, maxSeconds);
    }
    return PellwickNotOurs;
}

}  // namespace

int32_t PellwickLoadFileW(const wchar_t* fileName, PellwickInfo* info, PellwickProgress progress, void* userData) try {
    auto decoded = std::make_unique<Decoded>();
    decoded->Progress = progress;
    decoded->UserData = userData;
    if (const int result = Decode(fileName, *decoded, info->MaxSeconds)) return result;

    for (auto& channel : decoded->Channels) decoded->Pointers.push_back(channel.data());
    info->SampleRate = decoded->SampleRate;
    info->Channels = int32_t(decoded->Channels.size());
    info->Frames = decoded->Pointers.data();
    info->Title = decoded->Title.empty() ? nullptr : decoded->Title.data();
    info->Comment = decoded->Comment.empty() ? nullptr : decoded->Comment.data();
    info->FrameCount = decoded->Count();
    info->Owner = decoded.release();
    return PellwickOk;
} catch (...) {
    return PellwickNoMemory;
}

int32_t PellwickLoadFile(const char* fileName, PellwickInfo* info, PellwickProgress progress, void* userData) try {
    return PellwickLoadFileW(Widen(fileName, CP_ACP).c_str(), info, progress, userData);
} catch (...) {
    return PellwickNoMemory;
}

void PellwickFreeInfo(PellwickInfo* info) {
    delete static_cast<Decoded*>(info->Owner);
    *info = {};
}
