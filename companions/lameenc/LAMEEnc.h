// LAMEEnc_x64.dll: MP3 encoding, chunk by chunk. Every function returns 0 on success and lets no exception out.
//
// beInitStream says how many frames a chunk holds and how large the buffer for a chunk's bytes must be; then chunks are
// encoded (the last may be shorter), beDeinitStream gives the rest and beCloseStream frees the stream. The sample
// values are 16-bit, interleaved. No tag is written.
//
// With WriteVBRHeader the stream begins with an empty frame. Between beDeinitStream and beCloseStream, beGetInfoFrame
// gives what belongs in its place: players learn from it where the sound begins and ends.
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
    LAMEEncOk = 0,
    LAMEEncRefused = 1,  // the configuration
    LAMEEncNoHandle = 2,
    LAMEEncNoMemory = 3,
    LAMEEncFailed = 4,
};

#pragma pack(push, 1)
typedef struct {
    uint32_t Kind;           // 256
    uint32_t StructVersion;  // 1
    uint32_t StructSize;     // 327: without the kind
    uint32_t InputSampleRate;
    uint32_t OutputSampleRate;
    int32_t Mode;      // 0 stereo, 1 joint stereo, 3 mono
    uint32_t Bitrate;  // kbit/s; the minimum for a variable bitrate, an average up to 64 with WriteVBRHeader
    uint32_t MaxBitrate;
    int32_t Quality;  // 0 best and slowest, 9 worst
    uint32_t MpegVersion;
    uint32_t PsychoModel;
    uint32_t Emphasis;
    int32_t Private;  // flags are 0 or -1
    int32_t CRC;
    int32_t Copyright;
    int32_t Original;
    int32_t WriteVBRHeader;
    int32_t VariableBitrate;
    int32_t VBRQuality;  // 0 best, 9 smallest
    uint8_t Unused[255];
} LAMEEncConfig;
#pragma pack(pop)

typedef struct LAMEEncStream* LAMEEncHandle;

typedef struct {
    uint8_t Major, Minor;
    char Text[62];
} LAMEEncVersion;

uint32_t beInitStream(const LAMEEncConfig* config, uint32_t* framesPerChunk, uint32_t* outputSize,
                      LAMEEncHandle* stream);
uint32_t beEncodeChunk(LAMEEncHandle stream, uint32_t values, const int16_t* input, uint8_t* output,
                       uint32_t* produced);
uint32_t beDeinitStream(LAMEEncHandle stream, uint8_t* output, uint32_t* produced);
uint32_t beGetInfoFrame(LAMEEncHandle stream, uint8_t* output, uint32_t* produced);
uint32_t beCloseStream(LAMEEncHandle stream);
void beVersion(LAMEEncVersion* version);

#ifdef __cplusplus
}
static_assert(sizeof(LAMEEncConfig) == 331);
#endif
