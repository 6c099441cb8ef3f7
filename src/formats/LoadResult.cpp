#include "formats/LoadResult.h"

#include <algorithm>

#include "dsp/SoundProcs.h"

String LoadFailure(TLoadResult result, const String& failure) {
    if (result == lrNoLibrary) return failure + L" " + MissingLibrary;
    if (result == lrNoNumbers) return failure + L" It contains values that are no numbers.";
    if (result == lrNoLoop) return failure + L" It is damaged, or another program's REX file.";
    if (result == lrNoMemory) return failure + L" There is not enough memory.";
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
