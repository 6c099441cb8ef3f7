#include "formats/SmpLoader_REX.h"

#include <algorithm>

#include "core/SharedLibrary.h"
#include "core/SysTools.h"
#include "formats/ByteReader.h"
#include "formats/Rex.h"

namespace {

struct TLoop {
    REXHandle Handle = nullptr;
    TLoop() = default;
    TLoop(const TLoop&) = delete;
    TLoop& operator=(const TLoop&) = delete;
    ~TLoop() {
        if (Handle) REX().Delete(&Handle);
    }
};

String CreatorText(const REXCreatorInfo& creator) {
    return AnsiToString(AnsiString("Created by: ") + creator.Name + "\r\nCopyright: " + creator.Copyright +
                        "\r\nURL: " + creator.Url + "\r\nEmail: " + creator.Email + "\r\n\r\n" + creator.Text);
}

TLoadResult Import(REXHandle loop, TWAVSample& sample) {
    REXInfo info = {};
    if (REX().GetInfo(loop, sizeof info, &info) != REXOk) return lrUnreadable;
    REXCreatorInfo creator = {};
    if (REX().GetCreatorInfo(loop, sizeof creator, &creator) == REXOk) sample.Comment = CreatorText(creator);

    sample.SetFormat(std::clamp(info.Channels, 1, 2), sfFloat32);
    const int64_t mostFrames = MaxSampleBytes >> sample.FrameShift;
    TWAVRegions slices;
    int64_t length = 0;
    int longest = 0;
    for (int i = 0; i < info.SliceCount; ++i) {
        TWAVRegion& region = slices.emplace_back();
        region.SampleStart = int(length);
        region.Info = "REX slice #" + std::to_string(i + 1);
        region.CueId = 0;  // the slice's length
        REXSliceInfo slice = {};
        if (REX().GetSliceInfo(loop, i, sizeof slice, &slice) != REXOk || slice.Frames < 0) continue;
        region.CueId = slice.Frames;
        region.Time = double(slice.PpqPosition) / REXPpqPerBeat;
        longest = std::max(longest, slice.Frames);
        length += slice.Frames;
        if (length > mostFrames) return lrTooLong;
    }
    if (!sample.Allocate(length, true)) return lrNoMemory;  // silent: slices may fail to render

    std::vector<float> left(size_t(longest) + 1), right(sample.Channels > 1 ? left.size() : 0);
    for (int i = 0; i < info.SliceCount; ++i) {
        const int first = slices[size_t(i)].SampleStart, count = slices[size_t(i)].CueId;
        float* buffers[2] = {left.data(), right.empty() ? nullptr : right.data()};
        if (count > 0 && REX().RenderSlice(loop, i, count, buffers) == REXOk)
            sample.WriteChannels({buffers[0], buffers[1]}, first, first + count - 1);
    }
    sample.SetSampleRate(info.SampleRate, 0);
    if (length > 0) sample.SetNumBeats(double(info.PpqLength) / REXPpqPerBeat);
    sample.IsLoop = ImportLoopFlag;
    sample.Flags |= wfFileRegions;
    if (sample.ImportRegions) sample.Regions = std::move(slices);
    sample.FitToAllowedFormat(false);
    return lrOk;
}

}  // namespace

TLoadResult LoadREXFile(const String& fileName, TWAVSample& sample) {
    if (REXLoadLibrary() != REXOk) return lrNoLibrary;
    return RunLoader(sample, [&] {
        const std::vector<uint8_t> file = ReadFileBytes(fileName);
        const TOutsideCall call;
        TLoop loop;
        const int result = file.size() <= INT32_MAX
                               ? REX().Create(&loop.Handle, file.data(), int32_t(file.size()), nullptr, nullptr)
                               : int32_t(REXNotALoop);
        if (result == REXNotALoop) return lrNoLoop;
        if (result == REXNoMemory) return lrNoMemory;
        if (result != REXOk) return lrUnreadable;
        const TLoadResult imported = Import(loop.Handle, sample);
        if (imported == lrOk) sample.FileName = fileName;
        return imported;
    });
}
