#pragma once
// Linear prediction: what a sample would be, told from those around it. Nothing here allocates after the constructor.
#include <vector>

class TPrediction {
public:
    TPrediction(int order, int size);  // for signals of at most that size

    // Learns the signal's sound. False: it is silent, or nothing can be told.
    bool Learn(const double* signal, int size);
    // Replaces the samples at these ascending places so that they fit best to all others. Places keep Order away from
    // both ends. False: they can't be told, and are silent.
    bool Fill(double* signal, const int* places, int count);
    // How far each sample is from what those on both sides make it, for those from first to before last.
    void Misfits(const double* signal, int first, int last, double* misfits) const;

    const int Order;

private:
    std::vector<double> Window, Windowed, Correlation, Coefficients, Previous;
    std::vector<double> Kernel;  // the weights of both sides; Kernel[0] of the sample itself
    std::vector<double> Band, Answer;
};
