// Pellwick_x64.dll: Ogg Vorbis and FLAC files to and from 32-bit float frames.
//
// A file is told by its first bytes, not by its name, so any file may be offered: one that is neither (a plain WAV file
// above all) is refused after a look at its head. A WAV file whose data chunk holds a whole Ogg stream is accepted.
// Texts are in UTF-8, 8-bit file names in the system's code page. Every function returns 0 on success and one of the
// codes below otherwise, and none lets an exception out. Calls on different files may run at the same time.
#pragma once
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
    PellwickOk = 0,
    PellwickNoFile = 10,   // the file can't be opened or created
    PellwickNotOurs = 11,  // neither Ogg Vorbis nor FLAC
    PellwickDamaged = 12,  // the stream can't be decoded to its end
    PellwickNoMemory = 13,
    PellwickWriteFailed = 14,  // the disk is full
    PellwickRefused = 15,      // the encoder doesn't take these settings
    PellwickTooLong = 16,      // more than 2 GiB of frames
};

// Called now and then with the frames done and their total (0 when unknown).
typedef void (*PellwickProgress)(void* userData, int32_t done, int32_t total);

#pragma pack(push, 4)

// Zeroed by the caller, filled by a successful load, given back with PellwickFreeInfo.
typedef struct {
    int32_t SampleRate;
    int32_t Channels;
    int32_t Unused;
    float** Frames;    // one block per channel
    char* Title;       // or null
    char* Comment;     // or null
    float MaxSeconds;  // set by the caller: decode no more than this; 0 = everything
    int32_t Unused2;
    int64_t FrameCount;
    void* Owner;  // the library's own
    uint8_t Unused3[88];
} PellwickInfo;

enum { PellwickVorbis = 0, PellwickFlac = 1 };

typedef struct {
    int32_t SampleRate;
    int32_t Channels;
    // Vorbis: minus the quality, 0 to -1. FLAC: the compression level as a fraction, 0 to 1.
    float Quality;
    const char* Software;
    const char* Title;
    const char* Comment;
    const char* Unused[3];
    int32_t Flags;  // 1
    int32_t Codec;
    int32_t BitsPerSample;  // FLAC: 16 or 24. 0 = 24, which costs nothing where only 16 are used.
    uint8_t Unused2[116];
} PellwickSettings;

#pragma pack(pop)

int32_t PellwickLoadFileW(const wchar_t* fileName, PellwickInfo* info, PellwickProgress progress, void* userData);
int32_t PellwickLoadFile(const char* fileName, PellwickInfo* info, PellwickProgress progress, void* userData);
void PellwickFreeInfo(PellwickInfo* info);

// Creates the file. Every handle that was given out must be finished, also after a failed encode.
int32_t PellwickSaveInitW(const wchar_t* fileName, const PellwickSettings* settings, void** handle);
int32_t PellwickSaveInit(const char* fileName, const PellwickSettings* settings, void** handle);
int32_t PellwickSaveEncode(void* handle, const float* frames, int32_t count);  // interleaved
int32_t PellwickSaveFinish(void* handle);

#ifdef __cplusplus
}
static_assert(sizeof(PellwickInfo) == 148 && offsetof(PellwickInfo, FrameCount) == 44);
static_assert(sizeof(PellwickSettings) == 188 && offsetof(PellwickSettings, Flags) == 60);
#endif
