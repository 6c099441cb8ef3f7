#pragma once
// A signal of any length, of which only the part in use is kept. Frames outside that part read as silence.
#include <algorithm>
#include <cstdint>
#include <vector>

class TTrack {
public:
    int64_t End() const { return Start + int64_t(Frames.size()); }
    void Restart(int64_t start) {
        Frames.clear();
        Start = start;
    }
    void Extend(int64_t end) {  // with silence
        if (end > End()) Frames.resize(size_t(end - Start));
    }
    void Append(const float* source, int count) { Frames.insert(Frames.end(), source, source + count); }

    void Read(int64_t first, int count, float* dest) const {
        const int64_t from = std::clamp(Start, first, first + count), to = std::clamp(End(), from, first + count);
        std::fill_n(dest, from - first, 0.0f);
        if (to > from) std::copy_n(&Frames[size_t(from - Start)], to - from, dest + (from - first));
        std::fill_n(dest + (to - first), first + count - to, 0.0f);
    }
    bool IsSilent(int64_t first, int64_t end) const {
        const auto at = [&](int64_t frame) { return Frames.begin() + (std::clamp(frame, Start, End()) - Start); };
        return std::all_of(at(first), at(end), [](float x) { return x == 0; });
    }
    // What lies before the track is dropped.
    void Add(int64_t first, const float* source, int count) {
        Extend(first + count);
        for (int64_t i = std::max<int64_t>(0, Start - first); i < count; ++i)
            Frames[size_t(first + i - Start)] += source[i];
    }

    // Frames before this one aren't needed any more. Moves the rest only now and then.
    void Forget(int64_t before) {
        const int64_t unused = std::min<int64_t>(before - Start, int64_t(Frames.size()));
        if (unused < 32768 && unused * 2 < int64_t(Frames.size())) return;
        if (unused <= 0) return;
        Frames.erase(Frames.begin(), Frames.begin() + unused);
        Start += unused;
    }

private:
    std::vector<float> Frames;
    int64_t Start = 0;
};
