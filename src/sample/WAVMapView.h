#pragma once
// Reading a sample whose frames were left inside a memory-mapped file.
#include <cstdint>
#include <vector>

#include "vcl/SysUtils.h"

class TWAVSample;

// A file mapping, shared by the samples that read their frames from it and closed with the last of them.
struct TFileMapping {
    TFileMapping(void* handle, String fileName) : Handle(handle), FileName(std::move(fileName)) {}
    TFileMapping(const TFileMapping&) = delete;
    TFileMapping& operator=(const TFileMapping&) = delete;
    ~TFileMapping();

    // Makes room for a new file of the same name: this one stays under another name until the last sample has done with
    // it. Restore takes that back.
    void MoveAway();
    void Restore();

    void* const Handle;
    const String FileName;

private:
    String MovedName;
};

// A window onto the frames of a sample: of a mapped one, only the part in use lies in the address space. A sample in
// memory gives its own frames, so readers needn't tell the two apart. Every thread uses its own view.
class TWAVMapView {
public:
    TWAVMapView() = default;
    TWAVMapView(const TWAVMapView&) = delete;
    TWAVMapView& operator=(const TWAVMapView&) = delete;
    ~TWAVMapView() { Close(); }
    void Close();

    // The address of frame First, readable up to frame Last until the next call; both are clamped to the data.
    // Null when the sample is empty or the window can't be mapped.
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
    bool Map(const TFileMapping& mapping, int64_t offset, int64_t size);

    uint8_t* Base = nullptr;
    int64_t WindowOffset = 0, WindowSize = 0;
    bool Used = false;  // by ReadAhead, which continues from its last window
};
