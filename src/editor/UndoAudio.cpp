/*
 * Keeps the frames that a change replaced as a run of Count frames at First, and can put them back
 * in place of the Replaced frames that stand there now. Difference narrows a change down to such a
 * run by comparing the sample before and after. To go back, Opposite comes first, while the sample
 * still has the frames that will be lost, then Prepare, which does what can raise, then PutInto
 * with the buffer that Prepare has filled. When Replaced is Everything, format and frames are
 * replaced as a whole.
 */
#include "editor/UndoAudio.h"

#include <windows.h>

#include <algorithm>
#include <cstring>
#include <tuple>

#include "core/FileTools.h"
#include "formats/WAVFiles.h"

TUndoAudio::TUndoAudio(const TWAVSample& sample, int first, int count, int replaced, int sampleLength)
    : Channels(sample.Channels),
      Format(sample.Format),
      BytesPerFrame(sample.BytesPerFrame()),
      First(first),
      Count(count),
      Replaced(replaced),
      SampleLength(sampleLength) {}

TUndoAudio::TUndoAudio(TWAVSample& sample, const String& fileName)
    : TUndoAudio(sample, 0, sample.Length, Everything, 0) {
    Store(sample, fileName);
}

TUndoAudio::TUndoAudio(TWAVSample& sample, int first, int count, int replaced, int sampleLength, const String& fileName)
    : TUndoAudio(sample, first, count, replaced, sampleLength) {
    Store(sample, fileName);
}

void TUndoAudio::Store(TWAVSample& sample, const String& fileName) {
    // An empty run needs no storage: File stays null, and Prepare copies nothing for it.
    if (Count == 0) return;
    try {
        ForceFolders(ExtractFilePath(fileName));
        File = std::make_unique<TFileStream>(fileName, fmTemporary);
        DataStart = SaveWAVToStream(sample, *File, First, First + Count - 1, wwNoMetadata, wmStored);
        // The file counts only when header and frames are there in full. Otherwise the frames go
        // to memory, as after an exception.
        if (File->GetSize() >= DataStart + Size()) return;
    } catch (const std::exception&) {  // no folder, no room
    }
    // The partial file goes first, so that its bytes count as free in the question below.
    File.reset();
    ULARGE_INTEGER room;
    DiskIsFull = GetDiskFreeSpaceExW(ExtractFilePath(fileName).c_str(), &room, nullptr, nullptr) &&
                 int64_t(room.QuadPart) <= Size() + 4096;
    if (!sample.EnsureInMemory() || !Frames.Resize(size_t(Size()))) {
        if (DiskIsFull) throw Exception(L"The disk is full: the change couldn't be undone, so it wasn't made.");
        throw EOutOfMemory();
    }
    std::memcpy(Frames.Get(), sample.FramePtr(First), size_t(Size()));
}

// How many of the frames from there on, or with Step -1 before there, are the same.
static int CountEqual(const uint8_t* a, const uint8_t* b, int most, int bytesPerFrame, int step) {
    // Compares blocks of 65536, 4096, 256, 16 and 1 frames. With 70000 equal frames of 100000 it
    // takes 1, 1, 1 and 7 blocks of the first four sizes, and a single frame then shows the
    // difference.
    constexpr int block = 1 << 16;
    int count = 0;
    for (int size = block; size > 0; size /= 16) {
        while (count + size <= most) {
            // Going backwards, both pointers stand just past the last frame, so a block begins
            // count + size frames before them.
            const int64_t at = int64_t(step > 0 ? count : -(count + size)) * bytesPerFrame;
            if (std::memcmp(a + at, b + at, size_t(size) * size_t(bytesPerFrame)) != 0) break;
            count += size;
        }
    }
    return count;
}

std::unique_ptr<TUndoAudio> TUndoAudio::Difference(std::shared_ptr<const TWAVSample> before, const TWAVSample& after,
                                                   const String& fileName) {
    int first = 0, count = before->Length, replaced = Everything;
    if (before->Channels == after.Channels && before->Format == after.Format && after.IsInMemory()) {
        const int most = std::min(before->Length, after.Length), bytesPerFrame = before->BytesPerFrame();
        int behind = 0;
        if (most > 0) {
            first = CountEqual(before->FramePtr(0), after.FramePtr(0), most, bytesPerFrame, 1);
            // Searches only what First has left, or repeated frames would count twice. When one of
            // three equal frames is deleted, first is 2 and behind 0, so count is 1 and replaced
            // 0.
            behind = CountEqual(before->FramePtr(before->Length), after.FramePtr(after.Length), most - first,
                                bytesPerFrame, -1);
        }
        count = before->Length - first - behind;
        replaced = after.Length - first - behind;
    }
    try {
        // Writing frames alone changes nothing in the sample.
        return std::make_unique<TUndoAudio>(const_cast<TWAVSample&>(*before), first, count, replaced, after.Length,
                                            fileName);
    } catch (const std::exception&) {
        // This constructor stores nothing, so it needs no room for frames: Whole shares those of
        // Before.
        std::unique_ptr<TUndoAudio> all(new TUndoAudio(*before, 0, before->Length, Everything, 0));
        all->Whole = std::move(before);
        return all;
    }
}

std::unique_ptr<TUndoAudio> TUndoAudio::Opposite(TWAVSample& sample, const String& fileName) const {
    if (Replaced == Everything) return std::make_unique<TUndoAudio>(sample, fileName);
    // A run fits only the state it was measured on. In another one, First and Replaced would meet
    // other frames.
    if (sample.Channels != Channels || sample.Format != Format || sample.Length != SampleLength)
        throw Exception(L"This step no longer fits the sample");
    // Count and Replaced change places. If 100 frames took the place of 30 in a sample that now
    // has 1070, the opposite holds those 100, to be replaced by 30, in a sample of 1070 - 100 + 30
    // = 1000.
    return std::make_unique<TUndoAudio>(sample, First, Replaced, Count, SampleLength - Replaced + Count, fileName);
}

TFrameBuffer TUndoAudio::Prepare(TWAVSample& sample) const {
    TFrameBuffer frames;
    if (!frames.Resize(size_t(Size()))) throw EOutOfMemory();
    if (!File) {
        if (Count > 0) std::memcpy(frames.Get(), Whole ? Whole->FramePtr(0) : Frames.Get(), size_t(Size()));
    } else {
        File->SetPosition(DataStart);
        constexpr int64_t block = 1 << 20;  // reading all at once takes many times as long
        for (int64_t at = 0; at < Size(); at += block)
            File->ReadBuffer(frames.Get() + at, size_t(std::min(block, Size() - at)));
    }
    if (Replaced == Everything) return frames;
    const int64_t newSize = (int64_t(SampleLength) - Replaced + Count) * BytesPerFrame;
    if (!sample.EnsureInMemory()) throw EOutOfMemory();
    if (newSize > sample.DataSize() && !sample.Data.Resize(size_t(newSize))) throw EOutOfMemory();
    return frames;
}

void TUndoAudio::PutInto(TWAVSample& sample, TFrameBuffer frames) const {
    if (Replaced == Everything) {
        sample.SetFormat(Channels, Format);
        return sample.AttachData(std::move(frames), Count);
    }
    // The tail moves before the run is copied, or a longer run would overwrite its beginning. Its
    // old and new place may overlap, hence memmove.
    if (Count != Replaced)
        std::memmove(sample.FramePtr(First + Count), sample.FramePtr(First + Replaced),
                     size_t(SampleLength - First - Replaced) * size_t(BytesPerFrame));
    if (Count > 0) std::memcpy(sample.FramePtr(First), frames.Get(), size_t(Size()));
    sample.Length = SampleLength - Replaced + Count;
    std::ignore = sample.Data.Resize(size_t(sample.DataSize()));  // has that size already, or shrinks to it
    sample.Changed(false);
}
