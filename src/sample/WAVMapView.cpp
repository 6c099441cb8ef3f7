#include "sample/WAVMapView.h"

#include <windows.h>

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "sample/WAV.h"

// Windows begin at multiples of this.
static int64_t Granularity() {
    static const int64_t granularity = [] {
        SYSTEM_INFO info;
        GetSystemInfo(&info);
        return int64_t(info.dwAllocationGranularity);
    }();
    return granularity;
}
static int64_t GranuleBelow(int64_t offset) {
    return offset & -Granularity();
}
static int64_t GranuleAbove(int64_t offset) {
    return GranuleBelow(offset + Granularity() - 1);
}

TFileMapping::~TFileMapping() {
    CloseHandle(Handle);
    if (!MovedName.empty()) DeleteFileW(MovedName.c_str());
}

void TFileMapping::MoveAway() {
    if (!MovedName.empty()) return;
    const String name = ExtractFilePath(FileName) + L"~" + IntToStr(GetCurrentProcessId()) + L"-" +
                        IntToStr(int64_t(reinterpret_cast<intptr_t>(this))) + L".old";
    if (MoveFileW(FileName.c_str(), name.c_str())) MovedName = name;
}

void TFileMapping::Restore() {
    if (!MovedName.empty() && MoveFileW(MovedName.c_str(), FileName.c_str())) MovedName.clear();
}

void TWAVMapView::Close() {
    if (Base) UnmapViewOfFile(Base);
    Base = nullptr;
    WindowOffset = WindowSize = 0;
    Used = false;
}

bool TWAVMapView::Map(const TFileMapping& mapping, int64_t offset, int64_t size) {
    Close();
    if (size <= 0) return false;  // the system would map the rest of the file
    Base = static_cast<uint8_t*>(
        MapViewOfFile(mapping.Handle, FILE_MAP_READ, DWORD(offset >> 32), DWORD(offset), size_t(size)));
    if (!Base) return false;
    WindowOffset = offset;
    WindowSize = size;
    return true;
}

const uint8_t* TWAVMapView::GetFrames(const TWAVSample& sample, int first, int last) {
    if (sample.IsEmpty()) return nullptr;
    sample.ClampRange(first, last);
    if (!sample.Mapping) return sample.FramePtr(first);

    const int64_t from = sample.DataOffset + (int64_t(first) << sample.FrameShift);
    const int64_t to = sample.DataOffset + ((int64_t(last) + 1) << sample.FrameShift);
    const int64_t offset = GranuleBelow(from);
    const int64_t size = std::min(std::max(GranuleAbove(to - offset), 2 * Granularity()),
                                  sample.DataOffset + sample.DataSize() - offset);
    if ((!Base || offset != WindowOffset || size != WindowSize) && !Map(*sample.Mapping, offset, size)) return nullptr;
    return Base + (from - WindowOffset);
}

const uint8_t* TWAVMapView::GetFramesToWrite(const TWAVSample& sample, int first, int last,
                                             std::vector<float>& mended) {
    sample.ClampRange(first, last);
    const uint8_t* const frames = GetFrames(sample, first, last);
    if (!frames || sample.Format != sfFloat32) return frames;
    const auto* const values = reinterpret_cast<const float*>(frames);
    const int64_t count = (int64_t(last) - first + 1) * sample.Channels;
    if (IsAllNumbers(values, count)) return frames;
    mended.assign(values, values + count);
    SilenceBeyond(mended.data(), count, INFINITY);
    return reinterpret_cast<const uint8_t*>(mended.data());
}

bool TWAVMapView::ReadFrames(const TWAVSample& sample, void* dest, int first, int last, int destChannels,
                             int destFormat) {
    const uint8_t* frames = GetFrames(sample, first, last);
    if (!frames) return false;
    sample.ClampRange(first, last);
    ConvertSampleBuffer(frames, dest, last - first + 1, sample.Channels, destChannels, sample.Format, destFormat,
                        false);
    return true;
}

bool TWAVMapView::ReadAhead(const TWAVSample& sample, int first, int last) {
    if (!sample.Mapping || sample.IsEmpty()) return false;
    int64_t window = GranuleBelow(Round64(sample.MsToFrames(300)) << sample.FrameShift);
    window = std::max(window, Granularity());
    sample.ClampRange(first, last);
    int64_t start = GranuleBelow((int64_t(first) << sample.FrameShift) + sample.DataOffset);
    const int64_t stop = GranuleAbove((int64_t(last) << sample.FrameShift) + sample.DataOffset);
    if (Used && stop >= WindowOffset) start = std::min(std::max(start, WindowOffset + window), stop);
    if (Used && start == WindowOffset) return false;

    const bool mapped = Map(*sample.Mapping, start, std::min(window, sample.DataOffset + sample.DataSize() - start));
    for (int64_t at = 0; at < WindowSize; at += 64) static_cast<void>(const_cast<volatile uint8_t*>(Base)[at]);
    WindowOffset = start;
    Used = true;
    return mapped;
}
