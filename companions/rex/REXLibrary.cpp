/*
 * Loads a sliced loop from memory into a REXLoop and hands it out as a handle. ReadInfo checks the
 * header, then ReadLoop copies the creator's texts, the slice table and the raw frames, so the
 * caller's file buffer is not needed once REXCreate returns. The getters and renderers read from
 * that copy, and samples become floats only while rendering. After loading, only the preview's
 * position and tempo change; REXStartPreview has to come before REXRenderPreviewBatch gives any
 * sound.
 */
#include "rex/REXLibrary.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

struct REXLoop {
    REXInfo Info = {};
    REXCreatorInfo Creator = {};
    std::vector<REXSliceInfo> Slices;
    std::vector<int64_t> FirstFrames;  // where each slice begins in Frames
    std::vector<uint8_t> Frames;

    int64_t PreviewPosition = -1;  // in frames since the loop began; -1 = not playing
    int32_t PreviewTempo = 0;

    // Both depths share one scale this way: the 16-bit bytes 00 40 become 0x40000000, which gives
    // 0.5, and the lowest value of either depth gives exactly -1.
    float Sample(int64_t frame, int channel) const {
        const int bytes = Info.BitDepth / 8;
        const uint8_t* at = &Frames[size_t((frame * Info.Channels + channel) * bytes)];
        // The value in the top bytes of a 32-bit integer, whatever its size.
        const uint32_t value = bytes == 2 ? uint32_t(at[0]) << 16 | uint32_t(at[1]) << 24
                                          : uint32_t(at[0]) << 8 | uint32_t(at[1]) << 16 | uint32_t(at[2]) << 24;
        return float(int32_t(value)) * (1.0f / 2147483648.0f);
    }
    // Only the end is checked here, so the frame must not be negative.
    float SliceSample(int slice, int64_t frame, int channel) const {
        return frame < Slices[slice].Frames ? Sample(FirstFrames[slice] + frame, channel) : 0.0f;
    }
    // Follows the preview's tempo, not the loop's own. One beat of 15360 units at tempo 120000 and
    // 44100 Hz gives 22050 frames. The product is taken in doubles, and the fraction is cut off.
    int64_t PpqToFrames(int64_t ppq) const {
        return int64_t(double(ppq) * 60000.0 * Info.SampleRate / (double(REXPpqPerBeat) * PreviewTempo));
    }
};

static constexpr int64_t HeaderSize = 8 + sizeof(REXInfo) + sizeof(REXCreatorInfo);

static bool ReadInfo(const void* file, int64_t size, REXInfo& info) {
    if (!file || size < HeaderSize || std::memcmp(file, "HalvLoop", 8) != 0) return false;
    std::memcpy(&info, static_cast<const uint8_t*>(file) + 8, sizeof info);
    // These checks keep later divisors above zero and limit Sample to the two depths it can read.
    // The last one makes sure that the slice table fits into the file before ReadLoop sizes a
    // vector by its count.
    return (info.Channels == 1 || info.Channels == 2) && info.SampleRate > 0 && info.SliceCount >= 0 &&
           info.Tempo > 0 && info.PpqLength > 0 && (info.BitDepth == 16 || info.BitDepth == 24) &&
           info.SliceCount <= (size - HeaderSize) / int64_t(sizeof(REXSliceInfo));
}

static int ReadLoop(const void* file, int64_t size, REXLoop& loop) {
    if (!ReadInfo(file, size, loop.Info)) return REXNotALoop;
    const auto* at = static_cast<const uint8_t*>(file) + 8 + sizeof(REXInfo);
    const auto* end = static_cast<const uint8_t*>(file) + size;
    std::memcpy(&loop.Creator, at, sizeof loop.Creator);
    // A text that fills all 256 bytes still ends within its array.
    for (char* text :
         {loop.Creator.Name, loop.Creator.Copyright, loop.Creator.Url, loop.Creator.Email, loop.Creator.Text})
        text[255] = 0;
    at += sizeof loop.Creator;

    loop.Slices.resize(size_t(loop.Info.SliceCount));
    if (!loop.Slices.empty()) std::memcpy(loop.Slices.data(), at, loop.Slices.size() * sizeof(REXSliceInfo));
    at += loop.Slices.size() * sizeof(REXSliceInfo);

    int64_t frames = 0;
    int32_t position = 0;
    for (const REXSliceInfo& slice : loop.Slices) {
        // REXRenderPreviewBatch searches the slices by position, so they must not go backwards.
        // Equal positions pass; a negative first one fails, as the comparison begins at 0.
        if (slice.Frames < 0 || slice.PpqPosition < position) return REXNotALoop;
        position = slice.PpqPosition;
        loop.FirstFrames.push_back(frames);
        frames += slice.Frames;
    }
    // Once the sum of all slices fits, no frame within a slice can lie outside Frames. Bytes left
    // over after the last slice are accepted.
    if (frames * loop.Info.Channels * (loop.Info.BitDepth / 8) > end - at) return REXNotALoop;
    loop.Frames.assign(at, end);
    loop.PreviewTempo = loop.Info.Tempo;
    return REXOk;
}

char Open() {
    return 1;
}
void Close() {}

int32_t REXCreate(REXHandle* handle, const void* file, int32_t size, REXProgress, void*) try {
    *handle = nullptr;
    // Owns the loop until it is known to be good, so a refused file or an exception frees it and
    // leaves the caller's handle null.
    auto loop = std::make_unique<REXLoop>();
    const int result = ReadLoop(file, size, *loop);
    if (result == REXOk) *handle = loop.release();
    return result;
} catch (...) {
    return REXNoMemory;
}

// A handle that is already null may be deleted again, but the pointer to it must be valid.
void REXDelete(REXHandle* handle) {
    delete *handle;
    *handle = nullptr;
}

int32_t REXGetInfo(REXHandle handle, int32_t size, REXInfo* info) {
    // The caller's size must match exactly, so a structure of another layout is never written to.
    if (!handle || size != sizeof *info) return REXBadArgument;
    *info = handle->Info;
    return REXOk;
}

int32_t REXGetInfoFromBuffer(int32_t fileSize, const void* file, int32_t size, REXInfo* info) {
    if (size != sizeof *info) return REXBadArgument;
    return ReadInfo(file, fileSize, *info) ? REXOk : REXNotALoop;
}

int32_t REXGetCreatorInfo(REXHandle handle, int32_t size, REXCreatorInfo* info) {
    if (!handle || size != sizeof *info) return REXBadArgument;
    *info = handle->Creator;
    // The texts are already copied here, so the caller gets them, all empty, even with
    // REXNoCreator.
    for (const char* text : {info->Name, info->Copyright, info->Url, info->Email, info->Text})
        if (*text) return REXOk;
    return REXNoCreator;
}

int32_t REXGetSliceInfo(REXHandle handle, int32_t slice, int32_t size, REXSliceInfo* info) {
    if (!handle || slice < 0 || slice >= handle->Info.SliceCount || size != sizeof *info) return REXBadArgument;
    *info = handle->Slices[slice];
    return REXOk;
}

int32_t REXSetOutputSampleRate(REXHandle handle, int32_t sampleRate) {
    return handle && sampleRate == handle->Info.SampleRate ? REXOk : REXBadArgument;
}

int32_t REXRenderSlice(REXHandle handle, int32_t slice, int32_t frames, float* buffers[2]) {
    if (!handle || slice < 0 || slice >= handle->Info.SliceCount) return REXBadArgument;
    // Each buffer needs room for all requested frames; a mono loop touches only the first.
    for (int c = 0; c < handle->Info.Channels; ++c)
        for (int32_t i = 0; i < frames; ++i) buffers[c][i] = handle->SliceSample(slice, i, c);
    return REXOk;
}

int32_t REXStartPreview(REXHandle handle) {
    if (!handle) return REXBadArgument;
    handle->PreviewPosition = 0;
    return REXOk;
}

int32_t REXStopPreview(REXHandle handle) {
    if (!handle) return REXBadArgument;
    handle->PreviewPosition = -1;
    return REXOk;
}

int32_t REXRenderPreviewBatch(REXHandle handle, int32_t frames, float* buffers[2]) {
    if (!handle) return REXBadArgument;
    if (handle->PreviewPosition < 0) return REXNotPlaying;
    const std::vector<REXSliceInfo>& slices = handle->Slices;
    // A very short loop or a very high tempo can round down to 0 frames, and the remainder below
    // would then divide by zero.
    const int64_t length = std::max<int64_t>(1, handle->PpqToFrames(handle->Info.PpqLength));
    for (int32_t i = 0; i < frames; ++i) {
        const int64_t position = handle->PreviewPosition;
        // Finds the first slice that starts after this position; the one before it is sounding.
        // With slices at 0 and 22050 frames, position 22049 still belongs to the first and 22050
        // begins the second. Of several slices with the same start, the last one wins.
        const auto next = std::upper_bound(
            slices.begin(), slices.end(), position,
            [&](int64_t frame, const REXSliceInfo& slice) { return frame < handle->PpqToFrames(slice.PpqPosition); });
        // Gives -1 before the first slice starts, which is rendered as silence.
        const int slice = int(next - slices.begin()) - 1;
        for (int c = 0; c < handle->Info.Channels; ++c)
            buffers[c][i] =
                slice < 0 ? 0.0f
                          : handle->SliceSample(slice, position - handle->PpqToFrames(slices[slice].PpqPosition), c);
        handle->PreviewPosition = (position + 1) % length;
    }
    return REXOk;
}

int32_t REXSetPreviewTempo(REXHandle handle, int32_t tempo) {
    if (!handle || tempo <= 0) return REXBadArgument;
    // The position stays as a count of frames, so a change while playing moves the place in the
    // music.
    handle->PreviewTempo = tempo;
    return REXOk;
}
