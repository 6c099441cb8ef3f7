#pragma once
// The frames that a change took away from a sample or brought to it, where they stood, and how many stand there now.
//
// They lie in a file of the temporary folder, which goes with the object and by a crash too, or in memory where that
// can't be written.
#include <memory>

#include "sample/WAV.h"

class TUndoAudio {
public:
    // All frames, to take the place of whatever the sample then has.
    TUndoAudio(TWAVSample& sample, const String& fileName);
    // Frames First..First+Count-1, to take the place of the Replaced frames that stand there in a sample of
    // SampleLength.
    TUndoAudio(TWAVSample& sample, int first, int count, int replaced, int sampleLength, const String& fileName);
    // What has to be put into After to make it Before. Without room for that it keeps Before itself.
    static std::unique_ptr<TUndoAudio> Difference(std::shared_ptr<const TWAVSample> before, const TWAVSample& after,
                                                  const String& fileName);
    TUndoAudio(const TUndoAudio&) = delete;
    TUndoAudio& operator=(const TUndoAudio&) = delete;

    // The frames of the sample that would be lost.
    std::unique_ptr<TUndoAudio> Opposite(TWAVSample& sample, const String& fileName) const;
    // Reads what PutInto needs, and makes room for it. These two raise and leave the sample as it was; PutInto can't
    // fail.
    TFrameBuffer Prepare(TWAVSample& sample) const;
    void PutInto(TWAVSample& sample, TFrameBuffer frames) const;

    int64_t Size() const { return int64_t(Count) * BytesPerFrame; }
    bool IsWhole() const { return Replaced == Everything; }
    bool MetFullDisk() const { return DiskIsFull; }  // so it's in memory

private:
    static constexpr int Everything = -1;
    TUndoAudio(const TWAVSample& sample, int first, int count, int replaced, int sampleLength);
    void Store(TWAVSample& sample, const String& fileName);

    const int Channels, Format, BytesPerFrame;
    const int First, Count, Replaced, SampleLength;
    std::unique_ptr<TFileStream> File;  // null: the frames are in memory
    bool DiskIsFull = false;
    int64_t DataStart = 0;
    TFrameBuffer Frames;
    std::shared_ptr<const TWAVSample> Whole;  // holds the frames instead
};
