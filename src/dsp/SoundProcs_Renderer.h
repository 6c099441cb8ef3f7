#pragma once
// What follows from the output's sample rate, kept by each plug-in instance.

class TAudioRenderer {
public:
    explicit TAudioRenderer(int sampleRate = 44100) { SetSampleRate(sampleRate); }
    void SetSampleRate(int rate);  // a rate of 0 or less is ignored
    double MsToSamples(double ms) const { return ms * 0.001 * SampleRate; }

    // To read:
    int SampleRate = 44100;
    double InverseRate = 0;
    double RateRatio = 0;     // 44100 / rate
    double AngularStep = 0;   // radians per frame of a 1 Hz tone
    float NyquistGuard = 0;   // the highest frequency to use
    float GainStep = 0;       // the most that a ramped gain changes per frame: 0 to 1 takes about 23 ms
    float GainStep10 = 0;     // ten times that
    float GainStep32768 = 0;  // the same for 16-bit samples
    float SmoothingCoef = 0;  // one pole, 1 % left after 15 ms
};
