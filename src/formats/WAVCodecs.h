#pragma once
// Audio data from one format to another: plain formats here, all others through the platform's codecs.
#include "formats/ByteSource.h"
#include "formats/LoadResult.h"
#include "sample/WAV.h"

enum TConvertResult {
    crOk = 0,
    crNoCodec = 1,  // or not for these formats
    crNoSize = 2,   // the codec doesn't say how large its output is
    crNoHeader = 3,
    crFailed = 4,
    crNoMemory = 5,
    crTooLong = 6,  // more than MaxSampleBytes
};

// Dest gets new bytes in DestFormat; after a failure it is empty. A sample that is being encoded tells some codecs
// where its loop and regions begin and end. Driver is a codec's handle, where only that one will do. Sources with more
// than two channels give their first two. Raises an EStreamError when the source can't be read.
int ConvertWAVData(const TByteSource& source, TFrameBuffer& dest, const TWaveFormat& sourceFormat,
                   const TWaveFormat& destFormat, const TWAVSample* sample = nullptr, void* driver = nullptr);

TLoadResult LoadResultOf(int converted);  // of a file whose audio was converted so

// True for audio that this unit reads itself and that has more detail than 16-bit integers hold.
bool HasMoreThan16Bit(const TWaveFormat& format);

// A place that an encoder should keep free of artefacts, as the Ogg Vorbis codec takes it.
#pragma pack(push, 1)
struct TLoopHint {
    int32_t Size = sizeof(TLoopHint);
    uint64_t Stream = 0;
    int32_t First = 0, Length = 0;  // frames
    int32_t Before = 0, After = 0;  // how much of it lies around the place itself
};
#pragma pack(pop)
static_assert(sizeof(TLoopHint) == 28);

// The zones around the loop's and the regions' ends, merged where they overlap.
std::vector<TLoopHint> MakeLoopHints(const TWAVSample& sample, int frameCount);
