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
    // The sample stands in for this file, which a project names and nobody finds: while nothing is lost by that.
    String MissingFile{};
    // Settings that had to make room for those of this sample. They come back when another one takes its place.
    std::shared_ptr<const TOwnerSettings> Replaced{};

    // All of these look at the file, which other programs may have deleted or overwritten.
    bool IsInFile() const { return !Modified && File.IsThere(); }
    bool IsInLastingFile() const { return IsInFile() && !File.IsTemporary(); }
    bool IsUnsaved() const { return Modified || File.HasChanged(); }
    bool IsOnlyHere() const { return IsOwn || IsUnsaved(); }
    bool StandsIn() const { return !MissingFile.empty() && !IsUnsaved(); }

    // Of a sample that stays, without its curves, since a project's own can't be had. It stands in for the file that
    // the project names only if a lasting file of its own still holds it, or it is empty. Otherwise it is the project's
    // sound.
    TSampleOrigin InPlaceOf(const String& missingFile, bool isEmpty) const {
        if (isEmpty) return {.MissingFile = missingFile};
        if (IsInLastingFile()) return {.File = File, .MissingFile = missingFile};
        return {.Modified = Modified, .IsOwn = Modified && IsOwn, .File = File};
    }
};

// Read already, to take the place of the one that is there.
struct TLoadedSample {
    std::unique_ptr<TWAVSample> Sample;  // null: it couldn't be
    TFileMark File{};
};
