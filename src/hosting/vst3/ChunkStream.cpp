/*
 * Writes and reads chunks: 4 bytes of id, 8 of size, then the data. ReadChunkHeader leaves the
 * stream at the data, where ReadChunkData has to find it.
 */
#include "hosting/vst3/ChunkStream.h"

#include <algorithm>
#include <cstring>

int64_t TChunkStream::WriteChunk(int32_t id, int64_t size, const void* data) {
    const int64_t position = Stream.GetPosition();
    Stream.WriteValue(id);
    Stream.WriteValue(size);
    Stream.WriteBuffer(data, size_t(size));
    return position;
}

bool TChunkStream::ReadHeader(TChunk& chunk, int64_t end) {
    if (Stream.Read(&chunk.Id, 4) != 4 || Stream.Read(&chunk.Size, 8) != 8) return false;
    chunk.Position = Stream.GetPosition();
    // Subtracting avoids the overflow that adding a huge size to the position could cause.
    return chunk.Size >= 0 && chunk.Size <= end - chunk.Position;
}

bool TChunkStream::ReadChunkHeader(TChunkInfo& info) {
    if (!ReadHeader(info.Outer, Stream.GetSize())) return false;
    info.Chunk = info.Outer;
    // A wrapped chunk has to fit into its wrapper, not just into the stream.
    return info.Outer.Id != 0 || ReadHeader(info.Chunk, info.Outer.Position + info.Outer.Size);
}

int64_t TChunkStream::ReadChunkData(int64_t maxSize, void* buffer, const TChunkInfo& info, bool zeroFirst) {
    if (info.Chunk.Id == 0) return 0;
    if (zeroFirst && maxSize > 0) std::memset(buffer, 0, size_t(maxSize));
    const int64_t count = std::min(maxSize, info.Chunk.Size);
    Stream.ReadBuffer(buffer, size_t(count));
    // Skips what the buffer had no room for: with 100 bytes of data and a maxSize of 40, the last
    // 60.
    Stream.SetPosition(info.Chunk.Position + info.Chunk.Size);
    return count;
}
