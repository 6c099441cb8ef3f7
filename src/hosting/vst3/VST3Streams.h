#pragma once
// Streams as plug-ins know them: over memory of their own, and over a part of one of our streams.
#include "hosting/vst3/VST3Object.h"
#include "vcl/Classes.h"

class TVST3BStream final : public TVST3Object<vst3::IBStream> {
public:
    vst3::TResult read(void* buffer, int32_t count, int32_t* done) override;
    vst3::TResult write(void* buffer, int32_t count, int32_t* done) override;
    vst3::TResult seek(int64_t offset, int32_t mode, int64_t* position) override;
    vst3::TResult tell(int64_t* position) override;

    void Rewind() { Data.SetPosition(0); }
    TMemoryStream Data;
};

// Part of a stream that somebody else owns. Whoever made it calls Detach before the stream goes: the plug-in may keep
// its reference.
class TBStream final : public TVST3Object<vst3::IBStream> {
public:
    TBStream(TStream& source, int64_t start, int64_t size, bool readOnly)
        : Source(&source), Start(start), Size(size), ReadOnly(readOnly) {}
    void Detach() { Source = nullptr; }

    vst3::TResult read(void* buffer, int32_t count, int32_t* done) override;
    vst3::TResult write(void* buffer, int32_t count, int32_t* done) override;  // may make the part longer
    vst3::TResult seek(int64_t offset, int32_t mode, int64_t* position) override;
    vst3::TResult tell(int64_t* position) override;

private:
    TStream* Source;
    const int64_t Start;
    int64_t Size, Position = 0;
    const bool ReadOnly;
};
