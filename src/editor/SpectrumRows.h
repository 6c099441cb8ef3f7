#pragma once
// Which bins of a spectrum each row of a spectrogram shows.
#include <vector>

class TFFTBank;
class TValueMapping;

// A row covers the bins from a fraction of FirstBin, over all that lie between, to a fraction of LastBin. The weights
// make it their average; InnerWeight is that of a whole bin.
struct TSpecLineProp {
    int FirstBin = 0, LastBin = 0, InnerBins = 0;
    float FirstWeight = 0, LastWeight = 0, InnerWeight = 0;
};

// The rows from top to bottom, for frequencies whose Max is that of bin Half. LastBin may lie two bins above that. The
// bank's shorter FFTs are told above which bins they suffice.
std::vector<TSpecLineProp> MakeSpectrumRows(int count, const TValueMapping& frequencies, int half, TFFTBank& bank);
