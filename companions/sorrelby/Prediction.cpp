/*
 * Models a signal by linear prediction and uses the model to rate or replace samples. Learn turns
 * the signal's correlation into prediction coefficients and those into Kernel, a symmetric set of
 * weights for both sides of a sample. Misfits and Fill only read Kernel, so a successful Learn has
 * to come first; a failed one leaves the previous Kernel in place. All working space is sized in
 * the constructor, so neither signals nor lists of places may be longer than its size.
 */
#include "sorrelby/Prediction.h"

#include <algorithm>
#include <cmath>
#include <numbers>

TPrediction::TPrediction(int order, int size)
    : Order(order),
      Window(size),
      Windowed(size),
      Correlation(order + 1),
      Coefficients(order + 1),
      Previous(order + 1),
      Kernel(order + 1),
      Band(size_t(size) * (order + 1)),
      Answer(size) {
    // The half sample of offset makes the window symmetric, with no weight of exactly zero.
    for (int i = 0; i < size; ++i) Window[i] = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * (i + 0.5) / size);
}

bool TPrediction::Learn(const double* signal, int size) {
    for (int i = 0; i < size; ++i) Windowed[i] = signal[i] * Window[i];
    for (int lag = 0; lag <= Order; ++lag) {
        double sums[4]{};
        int i = lag;
        for (; i + 4 <= size; i += 4)
            for (int k = 0; k < 4; ++k) sums[k] += Windowed[i + k] * Windowed[i + k - lag];
        for (; i < size; ++i) sums[0] += Windowed[i] * Windowed[i - lag];
        Correlation[lag] = sums[0] + sums[1] + sums[2] + sums[3];
    }
    // Written as a negation so that NaN is refused as well as silence.
    if (!(Correlation[0] > 1e-12)) return false;

    // Levinson and Durbin's recursion. A little noise keeps pure tones solvable.
    double error = Correlation[0] *= 1 + 1e-9;
    std::fill(Coefficients.begin(), Coefficients.end(), 0);
    Coefficients[0] = 1;
    for (int i = 1; i <= Order; ++i) {
        double sum = 0;
        for (int k = 0; k < i; ++k) sum += Coefficients[k] * Correlation[i - k];
        const double reflection = -sum / error;
        Previous = Coefficients;
        // Each round extends the predictor by one coefficient, mixing the old ones with their
        // mirror image. Previous keeps them intact while they are overwritten.
        for (int k = 1; k <= i; ++k) Coefficients[k] = Previous[k] + reflection * Previous[i - k];
        error *= 1 - reflection * reflection;
        if (!(error > 0)) return false;
    }
    // With Order 1 and correlations 1 and 0.5, the coefficients are 1 and -0.5 and Kernel becomes
    // 1.25 and -0.5. A sample is then expected to be 0.4 times the sum of its two neighbours.
    for (int lag = 0; lag <= Order; ++lag) {
        Kernel[lag] = 0;
        for (int k = lag; k <= Order; ++k) Kernel[lag] += Coefficients[k] * Coefficients[k - lag];
    }
    return true;
}

// Reads Order samples on both sides, so first must be at least Order and last at most the signal's
// length less Order.
void TPrediction::Misfits(const double* signal, int first, int last, double* misfits) const {
    for (int i = first; i < last; ++i) {
        double sum = Kernel[0] * signal[i];
        for (int k = 1; k <= Order; ++k) sum += Kernel[k] * (signal[i - k] + signal[i + k]);
        misfits[i] = sum / Kernel[0];
    }
}

// The least squares of the prediction errors: a symmetric system that couples only places up to Order apart, solved by
// Cholesky's decomposition within that band.
bool TPrediction::Fill(double* signal, const int* places, int count) {
    const int width = Order + 1;
    // With the unknown samples at zero, the sums below hold only what the known ones contribute.
    for (int i = 0; i < count; ++i) signal[places[i]] = 0;
    for (int i = 0; i < count; ++i) {
        const double* const center = signal + places[i];
        double sum = 0;
        for (int k = 1; k <= Order; ++k) sum += Kernel[k] * (center[-k] + center[k]);
        Answer[i] = -sum;

        double* const row = &Band[size_t(i) * width];  // row[j - i + Order] couples i with j
        const int start = std::max(0, i - Order);
        for (int j = start; j <= i; ++j) {
            // Distances are between places, while the band counts entries. As places ascend,
            // entries more than Order apart are at least as far apart in the signal, so nothing
            // outside the band is lost.
            const int distance = places[i] - places[j];
            double value = distance <= Order ? Kernel[distance] : 0;
            const double* const other = &Band[size_t(j) * width];
            for (int k = std::max(start, j - Order); k < j; ++k) value -= row[k - i + Order] * other[k - j + Order];
            if (j < i) {
                row[j - i + Order] = value / other[Order];
            } else {
                // Without a positive pivot there is no root to take; the places stay at zero.
                if (!(value > 0)) return false;
                row[Order] = std::sqrt(value);
            }
        }
    }
    for (int i = 0; i < count; ++i) {
        const double* const row = &Band[size_t(i) * width];
        for (int j = std::max(0, i - Order); j < i; ++j) Answer[i] -= row[j - i + Order] * Answer[j];
        Answer[i] /= row[Order];
    }
    // The second half solves with the transposed factor, so it reads down a column, one entry from
    // each later row.
    for (int i = count - 1; i >= 0; --i) {
        for (int j = i + 1; j < std::min(count, i + width); ++j)
            Answer[i] -= Band[size_t(j) * width + i - j + Order] * Answer[j];
        Answer[i] /= Band[size_t(i) * width + Order];
        if (!std::isfinite(Answer[i])) return false;
    }
    // Written only after all answers have proved finite, so a failure never leaves half of them in
    // the signal.
    for (int i = 0; i < count; ++i) signal[places[i]] = Answer[i];
    return true;
}
