#include "plugin/RecordedRoom.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/AllTools.h"
#include "dsp/SoundProcs.h"
#include "sample/Likeness.h"

// A short burst, then a sudden drop into a pause. What only drops between two waves is a sound of its own, such as a
// clap.
TClick FindClick(const TWAVSample& sample) {
    TClick click;
    int& i = click.End;
    while (i < sample.Length && sample.GetFramePeak(i) < 0.5f) ++i;
    if (i == sample.Length) return {};
    click.First = i;
    const float burst = 0.75f * sample.GetFramePeak(i);
    const int end = std::min(i + Round(sample.MsToFrames(10)), sample.Length);
    for (; i < end && sample.GetFramePeak(i) > burst; ++i)
        click.Area += sample.GetFramePeak(i) * 44100 / sample.SampleRate;
    const int ring = std::min(i + Round(sample.MsToFrames(0.25)), sample.Length);  // a converter's filter rings on
    for (int k = i; k < ring; ++k)
        if (sample.GetFramePeak(k) >= 0.25f * burst) i = k + 1;
    const int pause = std::min(i + Round(sample.MsToFrames(1)), sample.Length);
    return i < pause && sample.GetPeak(i, pause - 1) < 0.25f * burst ? click : TClick();
}

// What follows a click is a room unless it answers a steady tone far louder than that came in, as music does that goes
// on playing. Halls and plates stay below 70 times, even loud ones; chords, speech and drums begin at 170. A longer
// click makes a room sound duller, which gathers its energy in fewer tones.
TAnswer AnswerTo(const TClick& click, int end, const TWAVSample& sample) {
    if (click.End == 0) return TAnswer::Music;
    const int last = sample.Length - 1, count = sample.Length - click.End;
    const double loudest = 100 * std::sqrt(click.Area), tone = LoudestTone(sample, click.End, last);
    const int before = click.First - Round(sample.MsToFrames(5));  // filters let a click begin early
    if (before <= 0) return tone <= loudest ? TAnswer::Room : TAnswer::Music;

    // What was there before is noise or hum if it is soft and still there at the end. Hum is a tone of its own.
    const float level = sample.GetPeak(0, before - 1), room = sample.GetPeak(click.End, last);
    const float late = sample.GetPeak(std::max(click.End, last - Round(sample.MsToFrames(100))), last);
    if (sample.GetRMS(0, before - 1) > 0.002f && level > std::min(0.3f * room, 2 * late)) return TAnswer::Music;
    const double steady = LoudestTone(sample, 0, before - 1), hum = steady * count / before;
    if (tone - hum > loudest) return TAnswer::Music;
    // For a moment rumble looks like a tone, too, but it doesn't go on in step.
    const int from = std::max(click.End, last - Round(sample.MsToFrames(1000)));
    const double still = LoudestTone(sample, from, last) * before / (last - from + 1);
    const bool isTone = steady > 4 * level * sample.FramesToMs(before) && std::abs(still - steady) < 0.25 * steady;
    // The longer somebody waits, the louder the tones of rumble and hum: only what stays of them counts.
    const double kept = end < sample.Length ? LoudestTone(sample, click.End, end - 1) : tone;
    const double keptHum = steady * (end - click.End) / before;
    return kept > loudest || (isTone && keptHum > 0.5 * kept) ? TAnswer::RoomWithHum : TAnswer::Room;
}

// The noise is there all the time: the quietest moment tells how loud it is. After silence there is none.
int EndOfRoom(const TClick& click, const TWAVSample& sample) {
    const int moment = Round(sample.MsToFrames(40));
    constexpr int second = 25;  // moments
    const int count = sample.Length / moment, stop = count - second;
    int end = click.End / moment + 1;
    if (click.First < moment || end >= stop) return sample.Length;

    // Rumble, hum or an offset, hardly heard, may be far louder than the end of a room.
    std::vector<double> peaks(size_t(count), 0);
    const float* x = sample.FloatPtr();
    const double follow = 2 * std::numbers::pi * 150 / sample.SampleRate;
    double lows[2][2] = {{x[0]}, {x[1]}};
    for (double& peak : peaks)
        for (int i = 0; i < moment; ++i)
            for (auto& channel : lows) {
                double high = *x++;
                for (double& low : channel) {
                    low += follow * (high - low);
                    high -= low;
                }
                peak = std::max(peak, std::abs(high));
            }
    const double noise = *std::min_element(peaks.begin(), peaks.begin() + stop);
    // In the last second, the hand that stops the recording may be heard. An echo is louder.
    for (int i = end; i < count; ++i)
        if (peaks[size_t(i)] > (i < stop ? 3 * noise : 0.1)) end = i + 1;
    const bool mayGoOn = end > stop - second / 2;  // what is loud so late
    return noise <= DenormalThreshold || mayGoOn ? sample.Length : (end + second) * moment;
}

void FadeOutAt(int end, TWAVSample& sample) {
    if (end == sample.Length) return;
    sample.Fade(end - Round(sample.MsToFrames(1000)), end - 1, 1, 0, fsLinear, 0);
    sample.SetLength(end);
}
