#pragma once
// Where a sample exists besides the editor, and what was set for it. This belongs to each state of the sample: it
// changes with every edit, and the history brings it back.
#include <memory>

#include "vcl/SysUtils.h"

struct TOwnerSetup;  // the owner's: what he has set for this sample

struct TSampleOrigin {
    bool Modified = false;    // its file doesn't hold it
    bool IsOnlyHere = false;  // nor does anything else: the user has made it, or drawn curves over it
    // The sample stands in for this file, which a project names and nobody finds: until it is modified.
    String MissingFile{};
    std::shared_ptr<TOwnerSetup> Setup{};

    bool StandsIn() const { return !Modified && !MissingFile.empty(); }
};
