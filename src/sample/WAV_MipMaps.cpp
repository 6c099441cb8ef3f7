// Minimums and maximums of blocks of frames, for waveforms at any zoom.
#include <emmintrin.h>

#include <algorithm>
#include <optional>

#include "core/WinTools.h"
#include "sample/WAV.h"

static void Merge(TMinMax& into, int16_t min, int16_t max) {
    into.Min = std::min(into.Min, min);
    into.Max = std::max(into.Max, max);
}

// ---- The range of interleaved values, for those with even and with odd indexes. A NaN counts as nothing.

static void FindRange(const int16_t* values, int64_t count, TMinMax (&range)[2]) {
    int64_t i = 0;
    if (count >= 16) {
        const auto load = [&](int64_t at) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(values + at)); };
        __m128i min0 = load(0), max0 = min0, min1 = load(8), max1 = min1;
        for (i = 16; i + 16 <= count; i += 16) {
            const __m128i a = load(i), b = load(i + 8);
            min0 = _mm_min_epi16(min0, a);
            max0 = _mm_max_epi16(max0, a);
            min1 = _mm_min_epi16(min1, b);
            max1 = _mm_max_epi16(max1, b);
        }
        int16_t min[8], max[8];
        _mm_storeu_si128(reinterpret_cast<__m128i*>(min), _mm_min_epi16(min0, min1));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(max), _mm_max_epi16(max0, max1));
        for (int lane = 0; lane < 8; ++lane) Merge(range[lane & 1], min[lane], max[lane]);
    }
    for (; i < count; ++i) Merge(range[i & 1], values[i], values[i]);
    for (int c = 0; c < std::min<int64_t>(count, 2); ++c)
        range[c] = {int16_t(range[c].Min >> 1), int16_t(range[c].Max >> 1)};
}

static void FindRange(const float* values, int64_t count, TMinMax (&range)[2]) {
    const __m128 top = _mm_set1_ps(16), bottom = _mm_set1_ps(-16);
    __m128 min0 = top, max0 = bottom, min1 = top, max1 = bottom;
    int64_t i = 0;
    for (; i + 8 <= count; i += 8) {
        const __m128 a = _mm_loadu_ps(values + i), b = _mm_loadu_ps(values + i + 4);
        min0 = _mm_min_ps(a, min0);
        max0 = _mm_max_ps(a, max0);
        min1 = _mm_min_ps(b, min1);
        max1 = _mm_max_ps(b, max1);
    }
    float min[4], max[4];
    _mm_storeu_ps(min, _mm_max_ps(_mm_min_ps(min0, min1), bottom));
    _mm_storeu_ps(max, _mm_min_ps(_mm_max_ps(max0, max1), top));
    for (; i < count; ++i) {
        if (values[i] < min[i & 1]) min[i & 1] = std::max(values[i], -16.0f);
        if (values[i] > max[i & 1]) max[i & 1] = std::min(values[i], 16.0f);
    }
    const auto scaled = [](float value) { return int16_t(std::clamp(Round(value * 16384), -32768, 32767)); };
    for (int lane = 0; lane < 4; ++lane)
        if (min[lane] <= max[lane]) Merge(range[lane & 1], scaled(min[lane]), scaled(max[lane]));
}

bool TWAVSample::GetBlockMinMax(int first, int count, int mode, TMinMax& pair) {
    int last = int(std::min<int64_t>(int64_t(first) + count, Length)) - 1;
    const uint8_t* frames = ClipRange(first, last) ? View.GetFrames(*this, first, last) : nullptr;
    if (!frames) return false;
    count = last - first + 1;
    TMinMax range[2];
    const int64_t values = int64_t(count) * Channels;
    if (Format == sfInt16)
        FindRange(reinterpret_cast<const int16_t*>(frames), values, range);
    else
        FindRange(reinterpret_cast<const float*>(frames), values, range);
    pair = range[Channels == 2 && mode == 1];
    if (Channels == 1 || (mode & BothChannels)) Merge(pair, range[1].Min, range[1].Max);
    return true;
}

TWAVMipMap* TWAVSample::GetMipMap(int blockSize, int channelMode) {
    auto level = std::find_if(MipMaps.begin(), MipMaps.end(), [&](const TWAVMipMap& map) {
        return map.BlockSize == blockSize && map.ChannelMode == channelMode;
    });
    if (level == MipMaps.end()) {
        level = MipMaps.emplace(level);
        level->BlockSize = blockSize;
        level->ChannelMode = channelMode;
    }
    if (level->CoveredLength == Length) return &*level;

    std::optional<TWaitCursor> wait;
    if (!IsInMemory()) wait.emplace();
    const int count = int((int64_t(Length) + blockSize - 1) / blockSize);
    const int covered = level->CoveredLength / blockSize;  // the last block may have been a partial one
    level->Minimums.resize(size_t(count));
    level->Maximums.resize(size_t(count));
    level->CoveredLength = Length;
    for (int i = covered; i < count; ++i) {
        const int first = i * blockSize;
        TMinMax pair;
        // What can't be read now is tried again next time.
        if (!GetBlockMinMax(first, std::min(blockSize, Length - first), channelMode, pair))
            level->CoveredLength = std::min(level->CoveredLength, first);
        level->Minimums[size_t(i)] = pair.Min;
        level->Maximums[size_t(i)] = pair.Max;
    }
    return &*level;
}

void WAVRangeMinMax(TWAVSample& sample, int first, int count, int mode, TMinMax& pair, const TWAVMipMap* mipMap,
                    bool wholeBlocks) {
    const int end = int(std::min<int64_t>(int64_t(first) + count, sample.Length));
    first = std::max(first, 0);
    if (first >= end) return;
    const auto mergeFrames = [&](int from, int to) {
        TMinMax found;
        if (from < to && sample.GetBlockMinMax(from, to - from, mode, found)) Merge(pair, found.Min, found.Max);
    };
    if (!mipMap) return mergeFrames(first, end);

    const int size = mipMap->BlockSize, blocks = int(mipMap->Minimums.size());
    const auto roundedUp = [&](int frame) { return int((int64_t(frame) + size - 1) / size); };
    const int from = wholeBlocks ? first / size : roundedUp(first);
    const int to = std::min(blocks, wholeBlocks ? roundedUp(end) : end / size);
    if (!wholeBlocks) {
        if (from >= to) return mergeFrames(first, end);
        mergeFrames(first, from * size);
        mergeFrames(to * size, end);
    }
    for (int i = from; i < to; ++i) Merge(pair, mipMap->Minimums[size_t(i)], mipMap->Maximums[size_t(i)]);
}
