#include "dsp/SoundProcs_Windows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/DSP_IPP.h"
#include "vcl/SysUtils.h"

using std::numbers::pi;

// c0 - c1 cos a + c2 cos 2a - c3 cos 3a + c4 cos 4a, one cycle of a over the window
static void CosineSum(float* buffer, int count, double c0, double c1, double c2 = 0, double c3 = 0, double c4 = 0) {
    for (int i = 0; i < (count + 1) / 2; i++) {
        const double x1 = std::cos(2 * pi * i / (count - 1)), x2 = 2 * x1 * x1 - 1, x3 = 2 * x1 * x2 - x1;
        const double x4 = 2 * x2 * x2 - 1;  // the cosines of the multiples
        buffer[i] = buffer[count - 1 - i] = float(c0 - c1 * x1 + c2 * x2 - c3 * x3 + c4 * x4);
    }
}

static void Tukey(float* buffer, int count, double flat) {
    std::fill_n(buffer, count, 1.0f);
    const int taper = Round(count * 0.5 * (1 - flat));
    for (int i = 0; i < taper; i++) buffer[i] = buffer[count - 1 - i] = float(0.5 - 0.5 * std::cos(pi * i / taper));
}

double MakeWindow(float* buffer, int count, TWindowKind kind, double param) {
    const double half = (count - 1) / 2.0;
    switch (kind) {
        case TWindowKind::BlackmanHarris:
            CosineSum(buffer, count, 0.35875, 0.48829, 0.14128, 0.01168);
            break;
        case TWindowKind::BlackmanNuttall:
            CosineSum(buffer, count, 0.3635819, 0.4891775, 0.1365995, 0.0106411);
            break;
        case TWindowKind::Hann:
            CosineSum(buffer, count, 0.5, 0.5);
            break;
        case TWindowKind::Hamming:
            CosineSum(buffer, count, 0.53836, 0.46164);
            break;
        case TWindowKind::Triangle:
            for (int i = 0; i < count; i++) buffer[i] = float((half - std::fabs(i - half)) / half);
            break;
        case TWindowKind::Gaussian:
            for (int i = 0; i < count; i++) {
                const double x = (i - half) / (param * half);
                buffer[i] = float(std::exp(-0.5 * x * x));
            }
            break;
        case TWindowKind::Kaiser:
            std::fill_n(buffer, count, 1.0f);
            ippsWinKaiser_32f_I(buffer, count, float(2 * param / count));
            break;
        case TWindowKind::Tukey:
            Tukey(buffer, count, param);
            break;
        case TWindowKind::FlatTop:
            CosineSum(buffer, count, 0.21557895, 0.41663158, 0.277263158, 0.083578947, 0.006947368);
            break;
        case TWindowKind::Blackman:
            CosineSum(buffer, count, (1 - param) / 2, 0.5, param / 2);
            break;
    }
    double sum = 0;
    for (int i = 0; i < count; i++) sum += buffer[i];
    return sum;
}
