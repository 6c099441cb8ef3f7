#pragma once
// Where a sample comes from, and what was set for it. This belongs to each state of the sample: it changes with every
// edit, and the history brings it back.
#include <memory>

#include "core/FileTools.h"
#include "sample/WAV.h"

struct TOwnerSettings;  // the owner's: what he has set beside a sample, and belongs to its sound

struct TSampleOrigin {
    bool Modified = false;  // its file doesn't hold it
    bool IsOwn = false;     // the user has made it, or drawn curves over it
    TFileMark File{};       // when the sample was read from it or written into it
    // The sample stands in for this file, which a project names and nobody finds: until it is modified.
    String MissingFile{};
    // Settings that had to make room for those of this sample. They come back when another one takes its place.
    std::shared_ptr<const TOwnerSettings> Replaced{};

    bool StandsIn() const { return !Modified && !MissingFile.empty(); }
    // Both look at the file, which other programs may have deleted or overwritten.
    bool IsInFile() const { return !Modified && File.IsThere(); }
    bool IsOnlyHere() const { return IsOwn || Modified || File.HasChanged(); }
};

// Read already, to take the place of the one that is there.
struct TLoadedSample {
    std::unique_ptr<TWAVSample> Sample;  // null: it couldn't be
    TFileMark File{};
};
