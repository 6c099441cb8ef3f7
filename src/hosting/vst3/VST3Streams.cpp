/*
 * Gives plug-ins streams to read and write, one kind in memory and one as a window on part of
 * another stream. Both answer with result codes, report the bytes done where the caller wants
 * them, and share one rule for seeking. The window keeps its own position and adds its start
 * whenever it goes to the source, so the source may move between calls.
 */
#include "hosting/vst3/VST3Streams.h"

using namespace vst3;

// Where a seek ends: never before the data, and never farther behind it than the limit.
static int64_t SoughtPosition(int64_t offset, int32_t mode, int64_t position, int64_t size, int64_t limit) {
    // From position 40, an offset of -50 is cut to -40 and ends at 0. Cutting the offset rather
    // than the sum keeps huge values from overflowing.
    const int64_t from = mode == SeekCurrent ? position : mode == SeekEnd ? size : 0;
    return from + std::clamp(offset, -from, std::max<int64_t>(limit - from, 0));
}

// ---- In memory
TResult TVST3BStream::read(void* buffer, int32_t count, int32_t* done) {
    SetIfWanted(done, 0);
    if (!buffer || count < 0) return InvalidArgument;
    SetIfWanted(done, int32_t(Data.Read(buffer, size_t(count))));
    return ResultOk;
}

TResult TVST3BStream::write(void* buffer, int32_t count, int32_t* done) {
    SetIfWanted(done, 0);
    if (!buffer || count < 0) return InvalidArgument;
    return AnswerPlugin([&] { SetIfWanted(done, int32_t(Data.Write(buffer, size_t(count)))); });
}

TResult TVST3BStream::seek(int64_t offset, int32_t mode, int64_t* position) {
    // May go past the end of the data, up to what a 32-bit count can express.
    Data.SetPosition(SoughtPosition(offset, mode, Data.GetPosition(), Data.GetSize(), INT32_MAX));
    return tell(position);
}

TResult TVST3BStream::tell(int64_t* position) {
    SetIfWanted(position, Data.GetPosition());
    return ResultOk;
}

// ---- Part of another stream
TResult TBStream::read(void* buffer, int32_t count, int32_t* done) {
    SetIfWanted(done, 0);
    if (!Source) return Unexpected;
    if (!buffer || count < 0) return InvalidArgument;
    // With 10 bytes left, a request for 20 gets 10. At the end it succeeds with 0.
    const int64_t wanted = std::min<int64_t>(count, Size - Position);
    if (wanted <= 0) return ResultOk;
    int64_t got = 0;
    const TResult result = AnswerPlugin([&] {
        const int64_t before = Source->GetPosition();
        if (Source->Seek(Start + Position, TSeekOrigin::Beginning) == Start + Position)
            got = int64_t(Source->Read(buffer, size_t(wanted)));
        // Reading from a read-only window leaves the source where its owner had it.
        if (ReadOnly) Source->SetPosition(before);
    });
    Position += got;
    SetIfWanted(done, int32_t(got));
    return result;  // plug-ins take less than they asked for as the end, anything but success as a fault
}

TResult TBStream::write(void* buffer, int32_t count, int32_t* done) {
    SetIfWanted(done, 0);
    if (ReadOnly) return NotImplemented;
    if (!Source) return Unexpected;
    if (!buffer || count < 0) return InvalidArgument;
    return AnswerPlugin([&] {
        Source->SetPosition(Start + Position);
        const size_t written = Source->Write(buffer, size_t(count));
        Position += int64_t(written);
        // Writing past the end makes the window larger, which seeking can't do.
        Size = std::max(Size, Position);
        SetIfWanted(done, int32_t(written));
    });
}

TResult TBStream::seek(int64_t offset, int32_t mode, int64_t* position) {
    Position = SoughtPosition(offset, mode, Position, Size, Size);
    return tell(position);
}

TResult TBStream::tell(int64_t* position) {
    SetIfWanted(position, Position);
    return ResultOk;
}
