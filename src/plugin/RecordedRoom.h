#pragma once
// Tells whether a recording is a room that answers a click, or a sound of its own: nobody loses music.
#include "sample/WAV.h"

// What triggered the room. The same first frame and end: there is none.
struct TClick {
    int First = 0, End = 0;
    double Area = 0;  // below it, in frames at 44100 Hz: the room answers a longer click louder
};

enum class TAnswer { Music, Room, RoomWithHum };

// All want stereo floats with a peak of 1.
TClick FindClick(const TWAVSample& sample);

// Where to cut the recording. A microphone never hears silence, and all its noise would become reverb: a second behind
// what is louder than that noise. The whole length where nothing tells how loud it is.
int EndOfRoom(const TClick& click, const TWAVSample& sample);

TAnswer AnswerTo(const TClick& click, int end, const TWAVSample& sample);
void FadeOutAt(int end, TWAVSample& sample);  // over the second before
