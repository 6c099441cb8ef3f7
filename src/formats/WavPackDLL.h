#pragma once
// The WavPack library, WavpackDLL_x64.dll, as two classes. Its failures raise an EWavpackException with a text for
// the user; what the encoder's stream raises goes on as it is.
#include <wavpack/wavpack.h>

#include <exception>
#include <span>

#include "vcl/Classes.h"

class EWavpackException : public Exception {
public:
    using Exception::Exception;
};

bool BindWavPackLibrary();  // False when there is none
void UnloadWavPackLibrary();

class TWavpackDecoder {
public:
    TWavpackDecoder(TStream& stream, int flags, int normOffset);  // the flags are the library's
    TWavpackDecoder(const TWavpackDecoder&) = delete;
    TWavpackDecoder& operator=(const TWavpackDecoder&) = delete;
    ~TWavpackDecoder();

    int GetMode() const;
    int GetNumChannels() const;
    int GetReducedChannels() const;  // how many of them are decoded
    int GetSampleRate() const;
    int GetBytesPerSample() const;
    uint32_t GetNumSamples() const;  // frames; 0xFFFFFFFF when unknown
    // Less than asked for only at the end. The buffer needs room for all channels: the library clears that much.
    int UnpackSamples(int32_t* buffer, int frames);
    std::span<const uint8_t> GetWrapper(bool seekTrailing);  // the chunks of the WAV file that was packed
    void FreeWrapper();

private:
    WavpackContext* Context;
};

class TWavpackEncoder {
public:
    explicit TWavpackEncoder(TStream& stream);
    TWavpackEncoder(const TWavpackEncoder&) = delete;
    TWavpackEncoder& operator=(const TWavpackEncoder&) = delete;
    ~TWavpackEncoder();

    void Init(uint32_t totalFrames);  // when Config is complete
    void AddWrapper(std::span<const uint8_t> data);
    void PackSamples(const int32_t* buffer, int frames);
    void FlushSamples();

    WavpackConfig Config = {};

private:
    static int WriteBlock(void* encoder, void* data, int32_t count);
    void Check(int succeeded) const;

    TStream& Output;
    std::exception_ptr WriteError;  // what the stream raised: the library has one text for all, and not always that
    WavpackContext* Context;
};
