#pragma once
// A plug-in's state inside the host's own stream: chunks, each with an id, its size and its data. Id 0 marks a chunk
// that only wraps another one.
#include "vcl/Classes.h"

struct TChunk {
    int32_t Id = 0;
    int64_t Size = 0;
    int64_t Position = 0;  // of its data
};

struct TChunkInfo {
    TChunk Chunk;  // to read
    TChunk Outer;  // what it lies in; itself when there is no wrapper
};

class TChunkStream {
public:
    explicit TChunkStream(TStream& stream) : Stream(stream) {}

    int64_t WriteChunk(int32_t id, int64_t size, const void* data);  // where its header is
    // False when no complete chunk follows: nothing of it is to be used then.
    bool ReadChunkHeader(TChunkInfo& info);
    // At most that many bytes; the stream then stands behind the chunk. Raises when the data ends early.
    int64_t ReadChunkData(int64_t maxSize, void* buffer, const TChunkInfo& info, bool zeroFirst);
    void SkipChunk(const TChunkInfo& info) { Stream.SetPosition(info.Outer.Position + info.Outer.Size); }

private:
    bool ReadHeader(TChunk& chunk, int64_t end);
    TStream& Stream;
};
