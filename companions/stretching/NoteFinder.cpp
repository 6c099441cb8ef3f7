#include "stretching/NoteFinder.h"

#include <algorithm>
#include <array>
#include <cmath>

static constexpr int Rest = 128;  // the state after all the notes
// What a change costs, in marks that are wrong. Short notes between rests count; short ones on the way to others don't.
static constexpr float LeaveNote = 4, LeaveRest = 1;
static constexpr int ShortestNote = 5;

// The best state at each mark, 0 to Rest, if the notes lie this far above whole semitones. Returns what the path costs.
static float FollowNotes(const std::vector<TPitchMark>& marks, float tuning, std::vector<uint8_t>* path) {
    std::array<float, Rest + 1> costs = {};
    std::vector<std::array<bool, Rest + 1>> changed(path ? marks.size() : 0);
    std::vector<uint8_t> best(changed.size());  // before the mark
    float total = 0;
    for (size_t i = 0; i < marks.size(); ++i) {
        const float least = *std::min_element(costs.begin(), costs.end());
        const auto note = std::min_element(costs.begin(), costs.end() - 1);
        const bool fromNote = *note + LeaveNote < costs[Rest] + LeaveRest;
        const float change = fromNote ? *note + LeaveNote : costs[Rest] + LeaveRest;
        if (path) best[i] = fromNote ? uint8_t(note - costs.begin()) : Rest;
        total += least;
        const float pitch = marks[i].Pitch;
        for (int state = 0; state <= Rest; ++state) {
            if (path) changed[i][state] = costs[state] > change;
            const float stray = pitch - tuning - float(state);
            const float wrong = pitch < 0 ? state != Rest : state == Rest ? 1 : std::min(stray * stray, 1.0f);
            costs[state] = std::min(costs[state], change) - least + wrong;
        }
    }
    const auto last = std::min_element(costs.begin(), costs.end());
    if (path) {
        path->resize(marks.size());
        int state = int(last - costs.begin());
        for (size_t i = marks.size(); i-- > 0;) {
            (*path)[i] = uint8_t(state);
            if (changed[i][state]) state = best[i];
        }
    }
    return total + *last;
}

static float FindTuning(const std::vector<TPitchMark>& marks) {
    constexpr int steps = 10;
    float best = 0, least = INFINITY;
    for (int i = 0; i < steps; ++i) {
        const float tuning = float(i) / steps - (2 * i > steps ? 1 : 0), cost = FollowNotes(marks, tuning, nullptr);
        if (cost < least) least = cost, best = tuning;
    }
    return best;
}

// The marks at which the level rises most suddenly.
static std::vector<int> FindAttacks(const std::vector<TPitchMark>& marks) {
    constexpr int reach = 2;
    constexpr float sudden = 1.7f;
    const int count = int(marks.size());
    std::vector<float> rises(marks.size());
    for (int i = reach; i + reach < count; ++i) rises[i] = marks[i + reach].Level / (marks[i - reach].Level + 1e-6f);
    std::vector<int> attacks;
    for (int i = 0; i < count; ++i) {
        const auto from = rises.begin() + std::max(0, i - ShortestNote),
                   to = rises.begin() + std::min(count, i + ShortestNote + 1);
        if (rises[i] > sudden && std::max_element(from, to) - rises.begin() == i) attacks.push_back(i);
    }
    return attacks;
}

static TNote MakeNote(const std::vector<TPitchMark>& marks, int first, int end, float meant) {
    double sum = 0, weight = 1e-9, levels = 0;
    for (int i = first; i < end; ++i) {
        levels += marks[i].Level;
        if (std::abs(marks[i].Pitch - meant) > 1) continue;
        sum += double(marks[i].Pitch - meant) * marks[i].Level;
        weight += marks[i].Level;
    }
    return {float(meant + sum / weight), float(levels), first, end};
}

TMelody FindNotes(const std::vector<TPitchMark>& marks) {
    TMelody melody;
    const float tuning = FindTuning(marks);
    std::vector<uint8_t> path;
    FollowNotes(marks, tuning, &path);

    const std::vector<int> attacks = FindAttacks(marks);
    const int count = int(marks.size());
    double strays = 0, weight = 1e-9;
    for (int first = 0, end; first < count; first = end) {
        end = first + 1;
        while (end < count && path[end] == path[first]) ++end;
        if (path[first] == Rest) continue;
        const auto attack = std::lower_bound(attacks.begin(), attacks.end(), first + ShortestNote);
        if (attack != attacks.end() && *attack + ShortestNote <= end) end = *attack;
        if (end - first < ShortestNote) continue;
        const float meant = float(path[first]) + tuning;
        melody.Notes.push_back(MakeNote(marks, first, end, meant));
        const TNote& note = melody.Notes.back();
        strays += double(note.Pitch - meant) * note.Weight;
        weight += note.Weight;
    }
    melody.Tuning = float(std::remainder(tuning + strays / weight, 1));
    return melody;
}
