#include "sample/WAVMapView.h"

#include <windows.h>

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "sample/WAV.h"

// Windows begin at multiples of this.
constexpr int64_t Granularity = 65536;
static int64_t GranuleBelow(int64_t offset) {
    return offset & -Granularity;
}
static int64_t GranuleAbove(int64_t offset) {
    return GranuleBelow(offset + Granularity - 1);
}

// ---- The file

TSourceFile::TSourceFile(const String& fileName)
    : FileName(ExpandFileName(fileName)),
      Handle(CreateFileW(FileName.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_DELETE, nullptr, OPEN_EXISTING,
                         FILE_FLAG_OVERLAPPED, nullptr)) {
    if (Handle == INVALID_HANDLE_VALUE) throw EStreamError(L"Cannot open file \"" + FileName + L"\"");
}

TSourceFile::~TSourceFile() {
    CloseHandle(Handle);
}

bool TSourceFile::Read(int64_t offset, void* dest, size_t size) const {
    OVERLAPPED request{};
    request.Offset = DWORD(offset);
    request.OffsetHigh = DWORD(offset >> 32);
    request.hEvent = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    if (!request.hEvent) return false;
    DWORD done = 0;
    const bool isRead =
        (ReadFile(Handle, dest, DWORD(size), nullptr, &request) || GetLastError() == ERROR_IO_PENDING) &&
        GetOverlappedResult(Handle, &request, &done, TRUE);
    CloseHandle(request.hEvent);
    return isRead && done == size;
}

// ---- The view

void TWAVMapView::Close() {
    Window.Free();
    WindowOffset = WindowSize = 0;
    Used = false;
}

bool TWAVMapView::ReadWindow(const TSourceFile& file, int64_t offset, int64_t size) {
    WindowSize = 0;
    if (size <= 0 || (size_t(size) > Window.Size() && !Window.Resize(size_t(size)))) return false;
    if (!file.Read(offset, Window.Get(), size_t(size))) return false;
    WindowOffset = offset;
    WindowSize = size;
    return true;
}

const uint8_t* TWAVMapView::GetFrames(const TWAVSample& sample, int first, int last) {
    if (sample.IsEmpty()) return nullptr;
    sample.ClampRange(first, last);
    if (!sample.SourceFile) return sample.FramePtr(first);

    const int64_t from = sample.DataOffset + (int64_t(first) << sample.FrameShift);
    const int64_t to = sample.DataOffset + ((int64_t(last) + 1) << sample.FrameShift);
    if (from < WindowOffset || to > WindowOffset + WindowSize) {
        const int64_t offset = GranuleBelow(from);
        const int64_t size = std::min(std::max(GranuleAbove(to - offset), 2 * Granularity),
                                      sample.DataOffset + sample.DataSize() - offset);
        if (!ReadWindow(*sample.SourceFile, offset, size)) return nullptr;
    }
    return Window.Get() + (from - WindowOffset);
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
    if (!sample.SourceFile || sample.IsEmpty()) return false;
    int64_t window = GranuleBelow(Round64(sample.MsToFrames(300)) << sample.FrameShift);
    window = std::max(window, Granularity);
    sample.ClampRange(first, last);
    int64_t start = GranuleBelow((int64_t(first) << sample.FrameShift) + sample.DataOffset);
    const int64_t stop = GranuleAbove((int64_t(last) << sample.FrameShift) + sample.DataOffset);
    if (Used && stop >= WindowOffset) start = std::min(std::max(start, WindowOffset + window), stop);
    if (Used && start == WindowOffset) return false;

    const bool isRead =
        ReadWindow(*sample.SourceFile, start, std::min(window, sample.DataOffset + sample.DataSize() - start));
    WindowOffset = start;
    Used = true;
    return isRead;
}
