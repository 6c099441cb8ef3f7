// "REX Shared Library_x64.dll": reads sliced loops and renders their slices.
//
// The loops are files of our own small container; loops that other programs wrote are refused (REXNotALoop). All
// numbers are little-endian:
//
//     0     8     "HalvLoop"
//     8     36    REXInfo
//     44    1280  REXCreatorInfo, each text with a final zero byte; all zero when nobody signed
//     1324  8     REXSliceInfo, once for each slice, in the order of their positions
//     then        the interleaved frames of all slices, end to end: signed integers of 16 or 24 bits
//
// Positions count PPQ units, 15360 to a quarter note; tempos count thousandths of beats per minute. Functions return
// REXOk or another code and let no exception out. One handle belongs to one thread at a time.
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
    REXOk = 1,
    REXNoMemory = 100,
    REXNotALoop = 110,  // of another format, or damaged
    REXBadArgument = 111,
    REXNoCreator = 112,
    REXNotPlaying = 113,
};
#define REXPpqPerBeat 15360

typedef struct {
    int32_t Channels;  // 1 or 2
    int32_t SampleRate;
    int32_t SliceCount;
    int32_t Tempo;
    int32_t OriginalTempo;
    int32_t PpqLength;  // of the whole loop
    int32_t Numerator, Denominator;
    int32_t BitDepth;  // 16 or 24
} REXInfo;

typedef struct {
    char Name[256], Copyright[256], Url[256], Email[256], Text[256];
} REXCreatorInfo;

typedef struct {
    int32_t PpqPosition;
    int32_t Frames;
} REXSliceInfo;

typedef struct REXLoop* REXHandle;
typedef int32_t (*REXProgress)(float done, void* userData);  // never called: opening a loop takes no time

char Open(void);   // before the first call; returns 1
void Close(void);  // after the last one

int32_t REXCreate(REXHandle* handle, const void* file, int32_t size, REXProgress progress, void* userData);
void REXDelete(REXHandle* handle);  // and clears it
int32_t REXGetInfo(REXHandle handle, int32_t size, REXInfo* info);
int32_t REXGetInfoFromBuffer(int32_t fileSize, const void* file, int32_t size, REXInfo* info);
int32_t REXGetCreatorInfo(REXHandle handle, int32_t size, REXCreatorInfo* info);
int32_t REXGetSliceInfo(REXHandle handle, int32_t slice, int32_t size, REXSliceInfo* info);

// Slices come at the loop's own rate; any other is refused.
int32_t REXSetOutputSampleRate(REXHandle handle, int32_t sampleRate);
// The first frames of a slice, one buffer per channel. Frames past the slice's end are silent.
int32_t REXRenderSlice(REXHandle handle, int32_t slice, int32_t frames, float* buffers[2]);

// Plays the loop round and round at any tempo: each slice starts on its beat and sounds until the next one does.
int32_t REXStartPreview(REXHandle handle);
int32_t REXStopPreview(REXHandle handle);
int32_t REXRenderPreviewBatch(REXHandle handle, int32_t frames, float* buffers[2]);
int32_t REXSetPreviewTempo(REXHandle handle, int32_t tempo);

#ifdef __cplusplus
}
static_assert(sizeof(REXInfo) == 36 && sizeof(REXCreatorInfo) == 1280 && sizeof(REXSliceInfo) == 8);
#endif
