// Bringing two samples to a common form.
#include <algorithm>

#include "core/AllTools.h"
#include "sample/WAV.h"

void TWAVSample::MatchFormat(TWAVSample& other, int parts) {
    constexpr int Quality = 9;
    if ((parts & 4) && SampleRate != other.SampleRate) {
        const double rate = std::max(SampleRate, other.SampleRate);
        ThreadProgress().Caption = L"Resampling to " + IntToStr(Round64(rate)) + L"Hz";
        SetSampleRate(rate, Quality);
        other.SetSampleRate(rate, Quality);
    }
    const int channels = std::max(Channels, other.Channels), format = std::max(Format, other.Format);
    for (TWAVSample* sample : {this, &other})
        sample->ConvertFormat(parts & 1 ? channels : sample->Channels, parts & 2 ? format : sample->Format);
}
