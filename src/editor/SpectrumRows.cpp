/*
 * Divides the bins of a spectrum among the rows of a spectrogram, from the lowest frequency up,
 * each row beginning where the one before ended unless it would be less than a bin high.
 */
#include "editor/SpectrumRows.h"

#include <algorithm>

#include "dsp/DSP_FFT.h"
#include "dsp/SoundProcs_Values.h"

std::vector<TSpecLineProp> MakeSpectrumRows(int count, const TValueMapping& frequencies, int half, TFFTBank& bank) {
    std::vector<TSpecLineProp> rows(size_t(std::max(count, 0)));
    bank.ResetBinLimits();
    double from = 0;
    for (int i = 0; i < count; ++i) {
        const double position = count > 1 ? frequencies.ToValue(double(i) / (count - 1)) / frequencies.Max : 0;
        const double to = std::clamp(position * half, 0.0, half + 1.0) + 1;
        from = std::min(from, to - 1);  // a row is at least one bin high

        TSpecLineProp& row = rows[size_t(count - 1 - i)];
        row.FirstBin = int(from);
        row.LastBin = int(to);
        row.InnerBins = std::max(row.LastBin - row.FirstBin - 1, 0);
        // From 2.5 to 5.25, half of bin 2, the whole of 3 and 4, and a quarter of 5 count; norm is
        // 1 / 2.75, so the weights add up to 1.
        const double first = 1 - (from - row.FirstBin), last = to - row.LastBin;
        const double norm = 1 / (first + last + row.InnerBins);
        row.FirstWeight = float(first * norm);
        row.LastWeight = float(last * norm);
        row.InnerWeight = float(norm);
        bank.LimitBins(row.FirstBin, to - from);
        from = to;
    }
    return rows;
}
