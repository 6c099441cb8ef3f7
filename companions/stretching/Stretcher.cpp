#include "stretching/Stretcher.h"

#include <cmath>

constexpr double VoiceFrameMs = 40;

TStretcher::TStretcher(int blockSize, int channels, double sampleRate, const TCharacter& character)
    : BlockSize(blockSize),
      Channels(channels),
      SampleRate(sampleRate),
      AttackReach(int(0.25 * sampleRate)),
      Splitter(channels, sampleRate, character.AttackSensitivity, character.LongestAttackMs),
      Vocoder(channels, OrderForMs(character.FrameMs, sampleRate)),
      Voice(channels, sampleRate, OrderForMs(VoiceFrameMs, sampleRate)),
      VoiceVocoder(channels, OrderForMs(VoiceFrameMs, sampleRate)) {
    Reader.SetSpeed(1);
    Restart();
}

void TStretcher::Restart() {
    Splitter.Restart();
    Vocoder.Restart();
    Voice.Restart();
    VoiceVocoder.Restart();
    PlacedAttacks = 0;
    Received = SoundEnd = 0;
    Heard = Position = 0;
    // The first frame is the first one that reaches into the output.
    const int64_t first = -Vocoder.Size() / 2;
    for (TTrack& track : Stretched) track.Restart(first - Vocoder.Size() / 2);
    Speeds.fill(1 / (Stretch * Pitch));
    Last = {std::llround(double(first) / (Stretch * Pitch)), first};
    First = Before = Last;
}

void TStretcher::SetFactors(float stretch, float& pitch) {
    Stretch = std::clamp(stretch, 0.1f, 10.0f);
    pitch = std::clamp(std::clamp(pitch, float(0.1 / Stretch), float(10 / Stretch)), 0.25f, 4.0f);
    Pitch = pitch;
    Reader.SetSpeed(Pitch);
    if (Received > 0) return;
    Speeds.fill(1 / (Stretch * Pitch));
    Last.Input = std::llround(double(Last.Stretched) / (Stretch * Pitch));
    First = Before = Last;
}

void TStretcher::SetFormantFactor(float factor) {
    FormantFactor = std::clamp(factor, 0.05f, 20.0f);
    Vocoder.SetFormants(FormantFactor, FormantOrder);
    VoiceVocoder.SetFormants(FormantFactor, FormantOrder);
}

void TStretcher::SetFormantOrder(int order) {
    FormantOrder = int(std::lround(std::clamp(order, 1, 4096) * SampleRate / 44100));
    Vocoder.SetFormants(FormantFactor, FormantOrder);
    VoiceVocoder.SetFormants(FormantFactor, FormantOrder);
}

// Aims at what will be due when the frame is heard. New factors, which come when the vocoder is already ahead, are
// caught up with over a few frames.
TStretcher::TPlace TStretcher::PlaceAfter(TPlace place) const {
    const int64_t stretched = place.Stretched + Vocoder.Hop();
    const double step = Vocoder.Hop() / (Stretch * Pitch);
    const double ahead = double(stretched) - Position, speed = 1 / (Stretch * Pitch);
    const double expected = speed + Acceleration() * ahead / 2;
    const double due = Heard + ahead * std::clamp(expected, speed / 2, speed * 2);
    return {place.Input + std::llround(std::clamp(due - double(place.Input), step / 2, step * 2)), stretched};
}

// The median of the last three changes: a curve goes on, a jump doesn't.
double TStretcher::Acceleration() const {
    const double a = 1 / (Stretch * Pitch) - Speeds[0], b = Speeds[0] - Speeds[1], c = Speeds[1] - Speeds[2];
    return std::max(std::min(a, b), std::min(std::max(a, b), c)) / (BlockSize * Pitch);
}

int64_t TStretcher::StretchedNeeded() const {
    return int64_t(Position + BlockSize * Pitch) + Reader.Reach() + 2;
}

int TStretcher::InputFramesNeeded() const {
    TPlace place = Last;
    while (EndAfter(place.Stretched) < StretchedNeeded()) place = PlaceAfter(place);
    return int(std::max<int64_t>(0, place.Input + LookAhead() - Splitter.Rest[0].End()));
}

void TStretcher::Process(const float* const* in, int frames, float* const* out) {
    Splitter.Process(in, frames);
    SplitVoice();
    for (int i = frames - 1; i >= 0 && SoundEnd <= Received + i; --i)
        if (in[0][i] != 0 || in[Channels - 1][i] != 0) SoundEnd = Received + i + 1;
    Received += frames;
    Render(out);
}

int TStretcher::Drain(float* const* out) {
    const int left = int(std::clamp(std::ceil((double(Received) - Heard) * Stretch - 1e-6), 0.0, double(BlockSize)));
    if (left == 0) return 0;
    const std::vector<float> silence(InputFramesNeeded());
    const float* const in[2] = {silence.data(), silence.data()};
    Splitter.Process(in, int(silence.size()));
    SplitVoice();
    Render(out);
    return left;
}

void TStretcher::Render(float* const* out) {
    while (EndAfter(Last.Stretched) < StretchedNeeded()) {
        const TPlace next = PlaceAfter(Last);
        if (!IsShort()) {
            bool attack = false;
            const int64_t center = NearAttacks(next.Input, attack);
            Vocoder.AddFrame(Voice.Rest, SoundEnd, center, Stretched, next.Stretched, attack, {});
        }
        First = Before, Before = Last, Last = next;
        AddVoice(First, Before);
    }
    PlaceAttacks();
    for (int c = 0; c < Channels; ++c) {
        Reader.Read(Stretched[c], Position, BlockSize, out[c]);
        Stretched[c].Forget(int64_t(Position) - 2 * Reader.Reach());
        for (TTrack* track : {&Splitter.Rest[c], &Voice.Rest[c], &Voice.Voice[c]})
            track->Forget(First.Input - AttackReach - 2 * Vocoder.Size());
    }
    Position += BlockSize * Pitch;
    Heard += BlockSize / Stretch;
    Speeds = {1 / (Stretch * Pitch), Speeds[0], Speeds[1]};
}

// Where the voice begins without an attack, it is a tone that goes on. There, too, the input is read at its own speed,
// so that it fades in as the rest fades out.
void TStretcher::SplitVoice() {
    Voice.Process(Splitter.Rest, Splitter.Rest[0].End() - Splitter.Delay());
    if (IsShort()) return Voice.Starts.clear();  // nothing is taken over
    auto& attacks = Splitter.Attacks;
    const int apart = 3 * VoiceVocoder.Size();  // the output doesn't hold later attacks yet
    for (const int64_t start : Voice.Starts) {
        const auto next = std::partition_point(attacks.begin(), attacks.end(),
                                               [&](const TAttack& a) { return a.Moment <= start - apart; });
        if (next == attacks.end() || next->Moment >= start + apart) attacks.insert(next, {start, start, {}});
    }
    Voice.Starts.clear();
}

void TStretcher::AddVoice(TPlace from, TPlace to) {
    const int hop = VoiceVocoder.Hop(), reach = VoiceVocoder.Size() / 2, steps = Vocoder.Hop() / hop;
    bool attack = false;
    const auto centerAt = [&](int step) {
        return NearAttacks(from.Input + (to.Input - from.Input) * step / steps, attack);
    };
    for (int step = 0; step < steps; ++step) {
        const int64_t stretched = from.Stretched + step * hop;
        const int64_t before = centerAt(step - 1), after = centerAt(step + 1);
        const int64_t center = centerAt(step);  // last, as Attack is this one's
        const bool begins = std::any_of(Splitter.Attacks.begin(), Splitter.Attacks.end(), [&](const TAttack& a) {
            return a.Frames[0].empty() && std::abs(a.Moment - center) < reach;
        });
        if (begins) VoiceVocoder.TakeOver(Splitter.Rest, center, Stretched, stretched);
        // Where the input passes at another speed, its pitch must glide at that speed, too. Else overlapping frames,
        // which are of one pitch only in their middles, would cancel out.
        const double glide = Voice.GlideAt(center) / 2, most = 0.5 / VoiceVocoder.Size();
        const auto bend = [&](int64_t passed) { return std::clamp(glide * (double(passed) / hop - 1), -most, most); };
        VoiceVocoder.AddFrame(IsShort() ? Splitter.Rest : Voice.Voice, SoundEnd, center, Stretched, stretched, attack,
                              {bend(center - before), bend(after - center)});
    }
}

// Where the vocoder reads instead of at this input frame. Within half a vocoder frame of an attack, a step in the input
// is a step in the stretched signal; up to AttackReach, or halfway to the next attack, the difference is made up for.
// The start and the end of the sound count as attacks.
int64_t TStretcher::NearAttacks(int64_t input, bool& attack) const {
    attack = false;
    const auto& attacks = Splitter.Attacks;
    const auto after =
        std::partition_point(attacks.begin(), attacks.end(), [&](const TAttack& a) { return a.Moment <= input; });
    int64_t previous = after != attacks.begin() ? std::prev(after)->Moment : 0;
    int64_t next = after != attacks.end() ? after->Moment : SoundEnd;
    if (input < 0) previous = -INT64_MAX / 4, next = 0;
    if (next <= input) previous = next, next = INT64_MAX / 4;
    const int64_t nearest = input - previous < next - input ? previous : next;
    const double distance = double(std::abs(input - nearest)), rate = Stretch * Pitch;
    // Long frames need all of the reach where the sound passes faster, or a hit would be heard before it is due. Where
    // it passes slower, soft notes between the hits of a loop would be out of time with that. At a rate of 1 any reach
    // gives the same.
    const int farthest = rate < 1 ? AttackReach : AttackReach * 3 / 5;
    const double reach = double(std::min<int64_t>(farthest, (next - previous) / 2));
    if (distance >= reach) return input;
    // Meanwhile the input passes at most so many times as fast as asked for: any faster, and the vowel between two
    // consonants would be skipped where a voice becomes much shorter.
    constexpr double fastest = 1.4;
    const double slowed = std::min(1.0, rate), share = std::min(0.8, (fastest - 1) / (fastest - slowed));
    const double locked = std::min(Vocoder.Size() / 2.0, share * reach * slowed);
    attack = distance * rate <= locked;
    const double moved = distance * rate <= locked
                             ? distance * rate
                             : locked + (distance - locked / rate) / (reach - locked / rate) * (reach - locked);
    return nearest + std::llround(input < nearest ? -moved : moved);
}

// As late as possible, when it is certain at what moment they are due: the factors may have changed since the vocoder
// passed them.
void TStretcher::PlaceAttacks() {
    auto& attacks = Splitter.Attacks;
    for (; PlacedAttacks < attacks.size(); ++PlacedAttacks) {
        const TAttack& attack = attacks[PlacedAttacks];
        const int64_t first =
            std::llround(Position + (double(attack.Moment) - Heard) * Stretch * Pitch) - (attack.Moment - attack.First);
        if (first >= StretchedNeeded()) break;
        for (int c = 0; c < Channels; ++c)
            Stretched[c].Add(first, attack.Frames[c].data(), int(attack.Frames[c].size()));
    }
    // One that was placed is still needed while it is the nearest.
    while (PlacedAttacks > 1 && attacks[1].Moment < First.Input - AttackReach) {
        attacks.erase(attacks.begin());
        --PlacedAttacks;
    }
}
