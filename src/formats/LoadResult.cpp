#include "formats/LoadResult.h"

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
    if (result == lrOk && sample.IsEmpty()) return lrNoFrames;
    if (result != lrOk && result != lrNoFrames) sample.Reset(false);
    return result;
}
