// The real FFT, beside FFTW's measured plans, and the complex multiply-add of the convolution. FFTW takes a minute to
// plan.
#include <fftw3.h>

#include <cstdio>
#include <vector>

#include "core/DSP_IPP.h"
#include "Measuring.h"

namespace {

// The time of one call in microseconds, from many short rounds.
template <class Call>
double Measure(Call call) {
    // The lambda holds calls by reference, so doubling it lengthens the next round. A call of 3 us
    // stops the doubling at 128 calls: 64 of them take 192 us, still under the 200 us wanted, and
    // 128 take 384 us.
    int calls = 1;
    const auto round = [&] {
        for (int i = 0; i < calls; ++i) call();
    };
    while (BestSeconds(1, round) < 200e-6) calls *= 2;
    // Seconds of a round, turned into microseconds and shared among its calls.
    return BestSeconds(100, round) * 1e6 / calls;
}

// Aligned as the engine has its buffers.
struct Buffer {
    // The size is in bytes although data points to floats. Zeroing gives the transforms defined
    // input.
    explicit Buffer(size_t bytes) : data(static_cast<Ipp32f*>(ippMalloc(int(bytes)))) {
        ippsZero_8u(Bytes(), int(bytes));
    }
    ~Buffer() { ippFree(data); }
    Ipp8u* Bytes() const { return reinterpret_cast<Ipp8u*>(data); }
    Ipp32f* const data;
};

}  // namespace

int main() {
    if (!BindIppFunctions()) return std::puts("Kelvara_x64.dll is missing"), 1;
    std::puts(
        "microseconds; Mpts/s of the forward transform\n"
        "  points  forward  inverse   Mpts/s     FFTW  ratio   inverse  ratio  multiply-add");
    for (int order = 7; order <= 17; ++order) {
        // A real transform of n points gives n / 2 + 1 complex bins, two floats more than its
        // input. For n = 128 that is 520 bytes, and 4 * n + 64 leaves room for it with 576.
        const int n = 1 << order;
        int specSize, initSize, workSize;
        ippsFFTGetSize_R_32f(order, IPP_FFT_NODIV_BY_ANY, ippAlgHintNone, &specSize, &initSize, &workSize);
        const Buffer specMemory(specSize), init(initSize), work(workSize), x(4 * n + 64), y(4 * n + 64), z(4 * n + 64);
        IppsFFTSpec_R_32f* spec = nullptr;
        // The spec is laid out inside specMemory, so that buffer must outlive the transforms and
        // spec needs no release of its own.
        ippsFFTInit_R_32f(&spec, order, IPP_FFT_NODIV_BY_ANY, ippAlgHintNone, specMemory.Bytes(), init.Bytes());
        const double forward = Measure([&] { ippsFFTFwd_RToCCS_32f(x.data, y.data, spec, work.Bytes()); });
        const double inverse = Measure([&] { ippsFFTInv_CCSToR_32f(y.data, x.data, spec, work.Bytes()); });
        const auto fc = [](const Buffer& buffer) { return reinterpret_cast<Ipp32fc*>(buffer.data); };
        // Nothing but zeros has gone through x and y so far, so z, which gathers a product at each
        // call, stays zero however often this runs. It has to come before the FFTW plans, which
        // write to x and y.
        const double multiply = Measure([&] { ippsAddProduct_32fc(fc(x), fc(y), fc(z), n / 2 + 1); });
        std::printf("%8d %8.3f %8.3f %8.0f", n, forward, inverse, n / forward);
        // Planning with FFTW_MEASURE overwrites both arrays. That does no harm here, because the
        // results are not looked at and the timings above are finished.
        const auto bins = reinterpret_cast<fftwf_complex*>(y.data);
        const fftwf_plan there = fftwf_plan_dft_r2c_1d(n, x.data, bins, FFTW_MEASURE);
        const fftwf_plan back = fftwf_plan_dft_c2r_1d(n, bins, x.data, FFTW_MEASURE);
        const double forwardThere = Measure([&] { fftwf_execute(there); });
        const double inverseThere = Measure([&] { fftwf_execute(back); });
        // The ratios are IPP's time over FFTW's: 3 us against 2 us prints 1.50, so a number above
        // 1 means that FFTW was faster.
        std::printf(" %8.3f %6.2f  %8.3f %6.2f", forwardThere, forward / forwardThere, inverseThere,
                    inverse / inverseThere);
        fftwf_destroy_plan(there);
        fftwf_destroy_plan(back);
        std::printf("      %8.3f\n", multiply);
    }
}
