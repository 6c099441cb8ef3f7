/*
 * Tells from the first bytes of a file what kind of executable it is and for which machine, and
 * finds the Program Files folder that goes with a bitness. Classify and GetImageMachine read the
 * DOS header and hand it to TNewHeader, which fetches the start of the header it points to.
 * Exceptions on the way become a result: None, Unreadable or 0. A stream passed in must stand at
 * its beginning, and its position is moved.
 */
#include "core/x32x64.h"

#include <windows.h>

#include <shlobj.h>

#include <algorithm>
#include <cstring>

#include "core/FileTools.h"

static uint16_t WordAt(const uint8_t* bytes, size_t offset) {
    return uint16_t(bytes[offset] | bytes[offset + 1] << 8);
}

constexpr size_t DOSHeaderSize = 64, NewHeaderSize = 24;

// The header behind the DOS header, as far as the stream holds it. Its place comes from the file, so nothing about it
// can be trusted.
struct TNewHeader {
    uint8_t Bytes[NewHeaderSize] = {};
    size_t Size = 0;

    TNewHeader(TStream& stream, const uint8_t* dosHeader) {
        const int64_t offset = int64_t(WordAt(dosHeader, 0x3E)) << 16 | WordAt(dosHeader, 0x3C);
        // A place beyond the end gives 0, and a header that is cut off gives what is left of it:
        // 200 bytes with an offset of 190 give 10. Bytes that weren't read stay zero.
        Size = size_t(std::clamp<int64_t>(stream.GetSize() - offset, 0, NewHeaderSize));
        if (Size == 0) return;
        stream.SetPosition(offset);
        stream.ReadBuffer(Bytes, Size);
    }
    bool Is(const char* signature) const { return std::memcmp(Bytes, signature, 2) == 0; }
    int Machine() const {  // as GetImageMachine
        if (!Is("PE") || Size < NewHeaderSize) return 0;
        const uint16_t machine = WordAt(Bytes, 4);
        return machine == 0x014C ? 1 : machine == 0x8664 || machine == 0x0200 ? 2 : 0;
    }
    // Meaningful only after Machine returned non-zero, which proves that all 24 bytes were read.
    bool IsPELibrary() const { return WordAt(Bytes, 22) & 0x2000; }
};

static TExecutableKind Classify(TStream& stream) {
    using enum TExecutableKind;
    const int64_t size = stream.GetSize();
    if (size < int64_t(DOSHeaderSize)) return None;
    uint8_t dos[DOSHeaderSize];
    stream.ReadBuffer(dos, sizeof dos);
    if (WordAt(dos, 0) != 0x5A4D) return None;

    const int lastPage = WordAt(dos, 2), pages = WordAt(dos, 4);
    // Pages have 512 bytes and the last may be partly used: 3 pages with 144 bytes in the last
    // make 2 * 512 + 144 = 1168. A last-page value of 0 means a full one.
    const int imageSize = lastPage == 0 ? pages * 512 : pages > 0 ? (pages - 1) * 512 + lastPage : lastPage;
    if (size < imageSize || WordAt(dos, 0x18) > imageSize) return None;

    const TNewHeader header(stream, dos);
    if (header.Is("LE")) return LE;
    if (header.Is("NE") && header.Size > 14) return header.Bytes[13] & 0x80 ? NELibrary : NEProgram;
    switch (header.Machine()) {
        case 1:
            return header.IsPELibrary() ? PE32Library : PE32Program;
        case 2:
            return header.IsPELibrary() ? PE64Library : PE64Program;
        default:
            return DOS;
    }
}

TExecutableKind ClassifyExecutable(TStream& stream) {
    try {
        return Classify(stream);
    } catch (const Exception&) {
        return TExecutableKind::None;
    }
}

TExecutableKind ClassifyExecutableFile(const String& fileName) {
    if (!FileExistsQuiet(fileName)) return TExecutableKind::None;
    try {
        TFileStream file(fileName, fmOpenRead | fmShareDenyNone);
        return Classify(file);
    } catch (const Exception&) {
        // The file was found above, so a failure here says that it can't be opened or read, not
        // that it is no executable.
        return TExecutableKind::Unreadable;
    }
}

int GetImageMachine(const String& fileName) {
    try {
        TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
        uint8_t dos[DOSHeaderSize];
        file.ReadBuffer(dos, sizeof dos);
        return WordAt(dos, 0) == 0x5A4D ? TNewHeader(file, dos).Machine() : 0;
    } catch (const Exception&) {
        return 0;
    }
}

bool IsImage64Bit(const String& fileName) {
    return GetImageMachine(fileName) == 2;
}

int MachineToBridgeMode(int machine) {
    return machine == 1 || machine == 2 ? machine + 1 : 0;
}

String GetProgramFilesFolder(int csidl, bool native) {
    // All bits of the id are asked for, so flags in the upper byte pass through.
    const auto replace = [&](int from, int to) { csidl = (csidl & ~from) | to; };
    // 0x26 becomes 0x2A and 0x2B becomes 0x2C. The old bits are cleared first, as the ids overlap;
    // a flag such as 0x8000 stays, so 0x8026 gives 0x802A.
    if (!native) {
        if ((csidl & CSIDL_PROGRAM_FILES) == CSIDL_PROGRAM_FILES)
            replace(CSIDL_PROGRAM_FILES, CSIDL_PROGRAM_FILESX86);
        else if ((csidl & CSIDL_PROGRAM_FILES_COMMON) == CSIDL_PROGRAM_FILES_COMMON)
            replace(CSIDL_PROGRAM_FILES_COMMON, CSIDL_PROGRAM_FILES_COMMONX86);
    }
    return GetSpecialFolder(csidl);
}
