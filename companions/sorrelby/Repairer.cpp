#include "sorrelby/Repairer.h"

#include <algorithm>
#include <cmath>

constexpr int Order = 40;  // of the prediction; more fits voices worse and takes longer

enum : char { Sound = 0, Click, High, Low };

TRepairer::TRepairer(double sampleRate)
    : Hop(std::max(256, int(sampleRate * 0.025))),
      Ahead(Hop),
      Size(Hop * 4),
      First(Size - Ahead - Hop),
      Prediction(Order, Size),
      Raw(Size),
      Repaired(Size),
      Work(Size),
      Misfits(Size),
      Energy(Size + 1),
      Marks(Size),
      Places(Size) {}

void TRepairer::Reset() {
    std::fill(Raw.begin(), Raw.end(), 0.0f);
    std::fill(Repaired.begin(), Repaired.end(), 0.0f);
    Filled = 0;
}

void TRepairer::Process(float* data, int frames, const TRepairSettings& settings) {
    while (frames > 0) {
        const int part = std::min(frames, Hop - Filled);
        std::copy_n(data, part, &Raw[Size - Hop + Filled]);
        // What the last call of Repair finished has moved on by one hop since.
        std::copy_n(&Repaired[First - Hop + Filled], part, data);
        data += part;
        frames -= part;
        Filled += part;
        if (Filled < Hop) continue;
        std::copy(Raw.begin() + First, Raw.end(), Repaired.begin() + First);
        if (settings.Declip || settings.Declick) Repair(settings);
        std::copy(Raw.begin() + Hop, Raw.end(), Raw.begin());
        std::copy(Repaired.begin() + Hop, Repaired.end(), Repaired.begin());
        Filled = 0;
    }
}

void TRepairer::Repair(const TRepairSettings& settings) {
    std::copy(Repaired.begin(), Repaired.end(), Work.begin());
    std::fill(Marks.begin(), Marks.end(), Sound);
    if (settings.Declip && FindClipped(settings.ClipLevel)) FillPlaces();
    // What is left of a click is only seen without its larger part.
    constexpr int passes = 4;
    for (int pass = 0; settings.Declick && pass < passes; ++pass) {
        if (!Prediction.Learn(Work.data(), Size) || !FindClicks(settings.ClickThreshold)) break;
        FillPlaces();
    }
    for (int i = First; i < First + Hop; ++i)
        if (Marks[i] != Sound) Repaired[i] = float(Work[i]);
}

// Clipped peaks end at one level, the highest in the window, and stay there. A free peak touches its top only shortly.
bool TRepairer::FindClipped(float level) {
    bool found = false;
    for (const char kind : {High, Low}) {
        const float sign = kind == High ? 1.0f : -1.0f;
        float top = 0;
        for (const float value : Raw) top = std::max(top, sign * value);
        if (top < level) continue;
        const float limit = top * 0.998f;
        if (std::count_if(Raw.begin(), Raw.end(), [&](float value) { return sign * value >= limit; }) < 3) continue;
        for (int i = First; i < Size - Prediction.Order; ++i)
            if (sign * Raw[i] >= limit) Marks[i] = kind;
        found = true;
    }
    return found;
}

// A click is a few samples that fit neither to what is before nor to what is behind them. An attack changes the sound
// for longer, so a sample must stand out against both sides.
bool TRepairer::FindClicks(double threshold) {
    const int order = Prediction.Order, last = Size - order;
    Prediction.Misfits(Work.data(), order, last, Misfits.data());
    std::fill(Energy.begin(), Energy.begin() + order + 1, 0.0);
    for (int i = order; i < last; ++i) Energy[i + 1] = Energy[i] + Misfits[i] * Misfits[i];
    const int near = std::max(4, Hop / 32), far = std::max(32, Hop / 6);
    const double floor = 1e-10;  // far below 16 bits
    const auto levelAt = [&](int i) {
        const int left = std::max(order, i - far), right = std::min(last, i + far);
        const double before = i - near > left ? (Energy[i - near] - Energy[left]) / (i - near - left) : 0;
        const double behind = right > i + near ? (Energy[right] - Energy[i + near]) / (right - i - near) : 0;
        return std::max(std::max(before, behind), floor);
    };
    bool found = false;
    for (int i = First; i < last; ++i) {
        const double level = levelAt(i);
        if (Misfits[i] * Misfits[i] < threshold * threshold * level) continue;
        // As far as it stands out, and one sample more.
        int from = i, to = i;
        double peak = 0;
        for (int k = i; k < std::min(last, i + near); ++k) peak = std::max(peak, std::abs(Misfits[k]));
        const double limit = std::max(0.4 * threshold * std::sqrt(level), 0.3 * peak);
        const auto standsOut = [&](int k) { return std::abs(Misfits[k]) >= limit; };
        for (int k = i - 1; k >= std::max(First, i - near); --k)
            if (standsOut(k)) from = k;
        for (int k = i + 1; k < std::min(last, i + near); ++k)
            if (standsOut(k)) to = k;
        for (int k = std::max(First, from - 1); k <= std::min(last - 1, to + 1); ++k)
            if (Marks[k] == Sound) {
                Marks[k] = Click;
                found = true;
            }
        i = to;
    }
    return found;
}

// The sound is learned again from what was filled in. A clipped peak was at least as high as where it ends.
void TRepairer::FillPlaces() {
    for (int round = 0; round < 2; ++round) {
        if (!Prediction.Learn(Work.data(), Size)) break;
        int count = 0;
        for (int i = First; i < Size - Prediction.Order; ++i)
            if (Marks[i] != Sound) Places[count++] = i;
        for (int attempt = 0; attempt < 4; ++attempt) {
            const bool done = Prediction.Fill(Work.data(), Places.data(), count);
            int kept = 0;
            for (int k = 0; k < count; ++k) {
                const int i = Places[k];
                const char mark = Marks[i];
                const bool tooLow = (mark == High && Work[i] < Raw[i]) || (mark == Low && Work[i] > Raw[i]);
                if (!done || tooLow)
                    Work[i] = Raw[i];
                else
                    Places[kept++] = i;
            }
            if (kept == count || !done) break;
            count = kept;
        }
    }
}
