#pragma once
// Reading a sample whose frames were left in their file.
#include <cstdint>
#include <vector>

#include "sample/FrameBuffer.h"
#include "vcl/SysUtils.h"

class TWAVSample;

// The file, shared by the samples that read their frames from it and closed with the last of them; another one may take
// its name meanwhile. It is read, not mapped into the address space: there, a disk or network that goes away would end
// the process.
struct TSourceFile {
    explicit TSourceFile(const String& fileName);  // raises when it can't be opened
    TSourceFile(const TSourceFile&) = delete;
    TSourceFile& operator=(const TSourceFile&) = delete;
    ~TSourceFile();

    bool Read(int64_t offset, void* dest, size_t size) const;  // threads don't wait for each other

    const String FileName;

private:
    void* const Handle;
};

// A window onto the frames of a sample: of one in its file, only the part in use lies in memory. A sample in memory
// gives its own frames, so readers needn't tell the two apart. Every thread uses its own view.
class TWAVMapView {
public:
    TWAVMapView() = default;
    TWAVMapView(const TWAVMapView&) = delete;
    TWAVMapView& operator=(const TWAVMapView&) = delete;
    ~TWAVMapView() { Close(); }
    void Close();

    // The address of frame First, readable up to frame Last until the next call; both are clamped to the data.
    // Null when the sample is empty or the file can't be read.
    const uint8_t* GetFrames(const TWAVSample& sample, int first, int last);

    // The same for a file: no reader takes values that are infinite or no numbers, so those are silent. Mended is
    // memory for them.
    const uint8_t* GetFramesToWrite(const TWAVSample& sample, int first, int last, std::vector<float>& mended);

    // Converts frames First..Last into Dest, which has room for them. False, and nothing written, when they can't be
    // read.
    bool ReadFrames(const TWAVSample& sample, void* dest, int first, int last, int destChannels, int destFormat);

    // Brings the next window between First and Last from disk into memory. False when there was nothing to do.
    bool ReadAhead(const TWAVSample& sample, int first, int last);

private:
    bool ReadWindow(const TSourceFile& file, int64_t offset, int64_t size);

    TFrameBuffer Window;
    int64_t WindowOffset = 0, WindowSize = 0;  // in the file; no size: there is none
    bool Used = false;                         // by ReadAhead, which continues from its last window
};
