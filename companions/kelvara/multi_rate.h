#pragma once
// The general FIR filter with a delay line: of every upFactor values that are filtered one is an input and the others
// are zero, and of every downFactor results one stays.
#include <algorithm>
#include <cstring>
#include <vector>

#include "kelvara/kelvara.h"

struct Rates {
    int up = 1, upPhase = 0, down = 1, downPhase = 0;

    bool AreValid() const {
        return up > 0 && upPhase >= 0 && upPhase < up && down > 0 && downPhase >= 0 && downPhase < down;
    }
};

template <class Tap>
class MultiRateFilter {
public:
    MultiRateFilter(int tapsLen, const Rates& rates)
        : rates(rates),
          delay((tapsLen - 1) / rates.up + 1),
          chunk(std::max(1024 / rates.down, 1)),
          taps(tapsLen),
          input(delay + size_t(chunk) * rates.down) {}

    void SetTaps(const Tap* from) { std::copy_n(from, taps.size(), taps.begin()); }
    void SetDelayLine(const Ipp32f* newestFirst) {
        if (newestFirst)
            std::reverse_copy(newestFirst, newestFirst + delay, input.begin());
        else
            std::fill_n(input.begin(), delay, 0.0f);
    }

    // The source may be the destination.
    void Run(const Ipp32f* src, Ipp32f* dst, int len) {
        if (src == dst && rates.up > rates.down) {
            // Results would overtake the inputs: these move to the end of their place first.
            const Ipp32f* const moved = dst + size_t(len) * size_t(rates.up - rates.down);
            std::memmove(dst + (moved - dst), src, size_t(len) * size_t(rates.down) * sizeof(Ipp32f));
            src = moved;
        }
        for (int count; len > 0; len -= count) {
            count = std::min(len, chunk);
            const size_t taken = size_t(count) * size_t(rates.down);
            std::copy_n(src, taken, input.begin() + delay);
            src += taken;
            for (int64_t i = 0; i < int64_t(count) * rates.up; ++i) *dst++ = Result(i * rates.down + rates.downPhase);
            std::copy_n(input.begin() + ptrdiff_t(taken), delay, input.begin());
        }
    }

private:
    // At a place among the values that are filtered, counted from this chunk's first.
    Ipp32f Result(int64_t place) const {
        const int64_t behind = place - rates.upPhase + rates.up;  // not negative; one input further
        size_t x = size_t(delay - 1 + behind / rates.up);
        double sum = 0;
        for (size_t k = size_t(behind % rates.up); k < taps.size(); k += size_t(rates.up))
            sum += double(taps[k]) * input[x--];
        return Ipp32f(sum);
    }

    const Rates rates;
    const int delay, chunk;
    std::vector<Tap> taps;
    std::vector<Ipp32f> input;  // the delay line, oldest first, and behind it those of a chunk
};
