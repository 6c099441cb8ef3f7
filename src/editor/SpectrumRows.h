#pragma once
// Which bins of a spectrum each row of a spectrogram shows.
#include <vector>

class TFFTBank;

// A row covers the bins from a fraction of FirstBin, over all that lie between, to a fraction of LastBin. The weights
// make it their average; InnerWeight is that of a whole bin.
struct TSpecLineProp {
    int FirstBin = 0, LastBin = 0, InnerBins = 0;
    float FirstWeight = 0, LastWeight = 0, InnerWeight = 0;
};

// The rows from top to bottom. Positions: their upper ends from 0 to 1, which is bin Half; the lowest row first. Null:
// even steps. Shorter FFTs of the bank are told above which bins they suffice.
std::vector<TSpecLineProp> MakeSpectrumRows(int count, const float* positions, int half, TFFTBank& bank);
