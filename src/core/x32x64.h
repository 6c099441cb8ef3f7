#pragma once
// What kind of executable a file is, which decides how a hosted plug-in runs. None of these raises.
#include "vcl/Classes.h"

enum class TExecutableKind : uint8_t {
    None,        // no executable at all
    Unreadable,  // the file is there but can't be read
    DOS,         // nothing known behind the DOS header
    PE64Program,
    PE32Program,
    NEProgram,
    PE64Library,
    PE32Library,
    NELibrary,
    LE,
};

TExecutableKind ClassifyExecutable(TStream& stream);
TExecutableKind ClassifyExecutableFile(const String& fileName);

int GetImageMachine(const String& fileName);  // 1: x86, 2: 64-bit, 0: anything else
bool IsImage64Bit(const String& fileName);
int MachineToBridgeMode(int machine);  // 2: the 32-bit bridge, 3: the 64-bit one, 0: none

// The Program Files folder (or the common one) for 64-bit programs, or when not native for 32-bit ones.
String GetProgramFilesFolder(int csidl, bool native);
