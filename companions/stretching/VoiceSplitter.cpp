/*
 * Measures the signal's pitch at marks one Hop apart and cross-fades the signal between Rest and
 * Voice as the marks are decided. Process queues each new pitch in Pitches, where entry 0 is the
 * last decided mark, entry 1 the one to decide, and the others look ahead. IsNextVoice judges that
 * queue, Share moves one Hop of frames, and Past keeps the decided pitches for GlideAt. Rest,
 * Voice, Past and NextMark count from the same frame 0, so Restart has to set them back together.
 */
#include "stretching/VoiceSplitter.h"

#include <cmath>
#include <numbers>
#include <utility>

TVoiceSplitter::TVoiceSplitter(int channels, double sampleRate, int order)
    : Channels(channels),
      Hop(int(sampleRate / 100)),
      Reach(1 << (order - 1)),
      SampleRate(sampleRate),
      Finder(order, sampleRate, 2 * Reach / 5, 20000),
      Frames(Hop) {
    Restart();
}

void TVoiceSplitter::Restart() {
    for (auto* part : {&Voice, &Rest})
        for (TTrack& track : *part) track.Restart(0);
    Starts.clear();
    Past.Restart(0);
    Pitches.assign(1, 0.0f);
    NextMark = 0;
    IsVoice = false;
}

void TVoiceSplitter::Process(const std::array<TTrack, 2>& signal, int64_t end) {
    for (; NextMark * Hop + Reach <= end; ++NextMark) {
        // While it glides, a sound matches itself less.
        const float leastMatch = Pitches.back() > 0 ? 0.7f : 0.9f;
        const double period = Finder.PeriodAt(signal, Channels, NextMark * Hop, leastMatch);
        Pitches.push_back(period > 0 ? float(12 * std::log2(SampleRate / period)) : 0.0f);
        if (int(Pitches.size()) < Ahead + 2) continue;
        // IsNextVoice() is evaluated before the exchange stores its result, so it still sees the
        // state of the last decided mark.
        const bool before = std::exchange(IsVoice, IsNextVoice());
        // Share hasn't run yet, so this is the middle of the fade to come.
        if (IsVoice && !before) Starts.push_back(Rest[0].End() + Hop / 2);
        Share(signal, before, IsVoice);
        Pitches.erase(Pitches.begin());
        const float pitch = IsVoice ? Pitches[0] : 0;
        Past.Append(&pitch, 1);
    }
}

// A fast glide goes on like this, a step to the next note doesn't.
bool TVoiceSplitter::IsSmooth(int mark) const {
    const float before = Pitches[mark - 1], pitch = Pitches[mark], after = Pitches[mark + 1];
    if (before == 0 || pitch == 0) return false;
    const float change = std::abs(pitch - before);
    // Pitches 60, 61, 62 have a second difference of 0 and pass as a glide; 60, 62, 62 have 2 and
    // fail as a step.
    return change < 0.7f || (change < FastestGlide && std::abs(after - 2 * pitch + before) < 0.3f);
}

bool TVoiceSplitter::IsNextVoice() const {
    constexpr float glide = 0.15f;
    if (Pitches[1] == 0) return false;
    if (IsVoice && IsSmooth(1)) return true;
    float low = Pitches[1], high = low;
    for (int mark = 2; mark <= Ahead && IsSmooth(mark); ++mark) {
        low = std::min(low, Pitches[mark]);
        high = std::max(high, Pitches[mark]);
        if (high - low > glide) return true;
    }
    return false;
}

// Shares out the frames up to the mark that was decided last. From, To: the voice's part.
void TVoiceSplitter::Share(const std::array<TTrack, 2>& signal, float from, float to) {
    const int64_t first = Rest[0].End();
    for (int c = 0; c < Channels; ++c) {
        signal[c].Read(first, Hop, Frames.data());
        Rest[c].Append(Frames.data(), Hop);
        for (int i = 0; i < Hop; ++i) Frames[i] *= from + (to - from) * float(i) / float(Hop);
        Voice[c].Append(Frames.data(), Hop);
        // With both gains at 1 the rest becomes exactly zero, which is what TTrack::IsSilent tests
        // for.
        for (float& x : Frames) x = -x;
        Rest[c].Add(first, Frames.data(), Hop);
    }
}

double TVoiceSplitter::GlideAt(int64_t frame) const {
    constexpr int reach = 3;
    float marks[2 * reach + 1], sum = 0;
    Past.Read((frame + Hop / 2) / Hop - reach, 2 * reach + 1, marks);
    int count = 0;
    for (int i = 1; i <= 2 * reach; ++i) {
        const float change = marks[i] - marks[i - 1];
        if (marks[i] == 0 || marks[i - 1] == 0 || std::abs(change) >= FastestGlide) continue;
        sum += change;
        ++count;
    }
    // From semitones per mark to a ratio per frame: 0.5 with a Hop of 441 gives about 0.0000655.
    return count ? std::numbers::ln2 / 12 * sum / count / Hop : 0;
}
