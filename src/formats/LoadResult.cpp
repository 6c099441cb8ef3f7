#include "formats/LoadResult.h"

#include <algorithm>

#include "dsp/SoundProcs.h"

String LoadFailure(TLoadResult result, const String& failure) {
    if (result == lrUnknownType) return failure + L" This kind of file isn't supported.";
    if (result == lrNoLibrary) return failure + L" " + MissingLibrary;
    if (result == lrNoNumbers) return failure + L" It contains values that are no numbers.";
    if (result == lrNoLoop) return failure + L" It is damaged, or another program's REX file.";
    if (result == lrNoMemory) return failure + L" There is not enough memory.";
    if (result == lrTooLong) return failure + L" It would take more than 2 GB of memory.";
    if (result == lrManyChannels) return failure + L" It has more than two channels.";
    if (result == lrRF64) return failure + L" RF64 files aren't supported.";
    return failure;
}

// Blocks that can't be read are left to those who need them.
static bool HoldsOnlyNumbers(const TWAVSample& sample) {
    if (sample.Format != sfFloat32) return true;
    constexpr int block = 65536;
    TWAVMapView view;
    for (int first = 0; first < sample.Length; first += block) {
        const int last = std::min(first + block, sample.Length) - 1;
        const auto* const values = reinterpret_cast<const float*>(view.GetFrames(sample, first, last));
        if (values && !IsAllNumbers(values, (last - first + 1) * sample.Channels)) return false;
    }
    return true;
}

TLoadResult RunLoader(TWAVSample& sample, const std::function<TLoadResult()>& load) {
    sample.Reset(false);
    TLoadResult result;
    try {
        result = load();
    } catch (const EOutOfMemory&) {
        result = lrNoMemory;
    } catch (const EStreamError&) {
        result = lrNoFile;
    } catch (const Exception&) {
        result = lrUnreadable;
    }
    sample.ResolveTempo();
    if (result == lrOk && sample.IsEmpty()) return lrNoFrames;
    if (result == lrOk && !HoldsOnlyNumbers(sample)) result = lrNoNumbers;
    if (result != lrOk && result != lrNoFrames) sample.Reset(false);
    return result;
}
