/*
 * Wraps the IPP library's real FFTs and merges several of them, of falling sizes, into one power
 * spectrum. A bank needs Init, then SetWindows, then optionally SelectBand and bin limits, before
 * Analyze gives more than silence. Analyze works from the smallest member in use up to the
 * largest: each computes its powers, combines them with what the smaller ones left and spreads the
 * result over the next finer grid. Scratch data lies in the caller's work memory.
 */
#include "dsp/DSP_FFT.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <numbers>

#include "dsp/SoundProcs.h"
#include "vcl/SysUtils.h"

int CeilLog2(int64_t n) {
    // The width of n - 1 rounds up: 8 gives bit_width(7) = 3, and 9 gives bit_width(8) = 4. All
    // numbers up to 2, zero and negative ones included, give 1.
    return n <= 2 ? 1 : std::bit_width(uint64_t(n - 1));
}

// ---- TFFT

// The library's functions for each type of points.
template <class T>
static constexpr bool IsSingle = std::is_same_v<T, float>;
template <class T>
static auto Pick(auto single, auto twice) {
    if constexpr (IsSingle<T>)
        return single;
    else
        return twice;
}

template <class T>
bool TFFT<T>::Init(int order, IppHintAlgorithm hint, int flag) {
    BindIppFunctions();
    Release();
    int specSize = 0, initSize = 0, workSize = 0;
    const auto getSize = Pick<T>(ippsFFTGetSize_R_32f, ippsFFTGetSize_R_64f);
    if (getSize(order, flag, hint, &specSize, &initSize, &workSize) != ippStsNoErr) return false;

    SpecMemory.reset(ippMalloc(specSize));
    const std::unique_ptr<void, TIppFree> initMemory(ippMalloc(std::max(initSize, 1)));
    if (!SpecMemory || !initMemory) throw EOutOfMemory();
    TSpec* spec = nullptr;
    const auto init = Pick<T>(ippsFFTInit_R_32f, ippsFFTInit_R_64f);
    if (init(&spec, order, flag, hint, static_cast<Ipp8u*>(SpecMemory.get()), static_cast<Ipp8u*>(initMemory.get())) !=
        ippStsNoErr)
        return false;
    Spec = spec;
    FOrder = order;
    WorkSize = workSize;
    return true;
}

template <class T>
void TFFT<T>::Release() {
    // Spec points into SpecMemory and so goes with it. The emptied buffers are made anew, in the
    // size valid then, at their next use.
    Spec = nullptr;
    SpecMemory.reset();
    SpareMemory = {};
    WorkMemory = {};
}

template <class T>
T* TFFT<T>::SpareBuffer() {
    if (SpareMemory.empty()) SpareMemory.resize(Size());
    return SpareMemory.data();
}

template <class T>
void* TFFT<T>::OwnWork() {
    // The division rounds down, so one element is added: 20 bytes need 3 doubles.
    if (WorkMemory.empty()) WorkMemory.resize(WorkSize / sizeof(double) + 1);
    return WorkMemory.data();
}

template <class T>
void TFFT<T>::Forward(const T* src, T* dst, void* work) const {
    if (!Spec) return;
    if (src == dst)
        Pick<T>(ippsFFTFwd_RToPack_32f_I, ippsFFTFwd_RToPack_64f_I)(dst, Spec, static_cast<Ipp8u*>(work));
    else
        Pick<T>(ippsFFTFwd_RToPack_32f, ippsFFTFwd_RToPack_64f)(src, dst, Spec, static_cast<Ipp8u*>(work));
}

template <class T>
void TFFT<T>::Inverse(const T* src, T* dst, void* work) const {
    if (!Spec) return;
    if (src == dst)
        Pick<T>(ippsFFTInv_PackToR_32f_I, ippsFFTInv_PackToR_64f_I)(dst, Spec, static_cast<Ipp8u*>(work));
    else
        Pick<T>(ippsFFTInv_PackToR_32f, ippsFFTInv_PackToR_64f)(src, dst, Spec, static_cast<Ipp8u*>(work));
}

template class TFFT<float>;
template class TFFT<double>;

// ---- TFFTBankFFT

void TFFTBankFFT::SetWindow(int length, TWindowKind kind, double param) {
    Window.assign(length, 0);
    const double sum = MakeWindow(Window.data(), length, kind, param);
    PowerScale = 1 / (sum * sum);
}

void TFFTBankFFT::Spectrum(const float* src, float* dst, float* windowed, void* work) const {
    const int length = WindowLength();
    ippsMul_32f(Window.data(), src, windowed, length);
    std::fill(windowed + length, windowed + Size(), 0.0f);
    Forward(windowed, dst, work);
}

void TFFTBankFFT::Analyze(const float* src, float* power, float* freq, void* work) const {
    const int size = Size(), half = size / 2;
    float* const spectrum = static_cast<float*>(work);
    float* const buffer = spectrum + size;
    void* const fftWork = buffer + size;
    // In the Pack layout R1 and I1 start at index 1, so the middle bins can be read as complex
    // numbers. Bins 0 and half are real and lie at the two ends.
    const auto* const bins = reinterpret_cast<const Ipp32fc*>(spectrum + 1);  // 1 to half - 1

    Spectrum(src, spectrum, buffer, fftWork);
    ippsPowerSpectr_32fc(bins, power + 1, half - 1);
    power[0] = spectrum[0] * spectrum[0];
    power[half] = spectrum[size - 1] * spectrum[size - 1];
    ippsMulC_32f_I(float(WindowLength() * PowerScale), power, half + 1);
    if (!freq) return;

    // A tone in the middle of bin k moves on by k / size cycles from one frame to the next; what is more or less than
    // that says how far the tone lies from the middle.
    ippsPhase_32fc(bins, freq + 1, half - 1);
    // The frame starts one sample later, hence the extra value in src. Spectrum may be overwritten
    // now, because the powers and the first phases have been taken from it.
    Spectrum(src + 1, spectrum, buffer, fftWork);
    ippsPhase_32fc(bins, buffer + 1, half - 1);
    // Four bins at a time; half is a multiple of four, so that only freq[half] is touched besides.
    const __m128 cycle = _mm_set1_ps(float(0.5 / std::numbers::pi)), points = _mm_set1_ps(float(size));
    __m128 bin = _mm_setr_ps(1, 2, 3, 4);
    for (int k = 1; k < half; k += 4, bin = _mm_add_ps(bin, _mm_set1_ps(4))) {
        const __m128 moved = _mm_mul_ps(_mm_sub_ps(_mm_loadu_ps(buffer + k), _mm_loadu_ps(freq + k)), cycle);
        const __m128 beyond = _mm_sub_ps(moved, _mm_div_ps(bin, points));
        // Subtracting the nearest whole number undoes the jumps of the phase and leaves -0.5 to
        // 0.5 cycles. At size 1024, a tone at 10.25 seen in bin 10 leaves 0.25 / 1024, so the
        // result is 10 + 0.25.
        const __m128 part = _mm_sub_ps(beyond, _mm_cvtepi32_ps(_mm_cvtps_epi32(beyond)));
        _mm_storeu_ps(freq + k, _mm_add_ps(bin, _mm_mul_ps(part, points)));
    }
    freq[0] = 0;
    freq[half] = float(half);
}

// ---- TFFTBank

static int AllBins(const TFFTBankFFT& member) {
    return member.Size() / 2 + 1;
}

bool TFFTBank::Init(int maxOrder, int minOrder, IppHintAlgorithm hint, int flag) {
    Clear();
    MaxOrder = std::max(maxOrder, 0);
    Current = -1;
    if (maxOrder <= 0) return true;
    // The first condition makes the largest member even when minOrder lies above it. A member
    // whose Init fails stays in the list without a Spec, which IsUsable detects.
    for (int order = maxOrder; order == maxOrder || order >= minOrder; order--)
        Members.emplace_back().Init(order, hint, flag);
    ResetBinLimits();
    Current = Count() - 1;
    return true;
}

void TFFTBank::SetWindows(int length, TWindowKind kind, double param) {
    // Compares the length alone: a new kind or param for the same length needs FreeWindows first.
    if (Members.empty() || Members[0].WindowLength() == length) return;
    for (int i = 0; i < Count(); i++) Members[i].SetWindow(length >> i, kind, param);
}

void TFFTBank::FreeWindows() {
    for (TFFTBankFFT& member : Members) member.FreeWindow();
}

void TFFTBank::ResetBinLimits() {
    for (TFFTBankFFT& member : Members) member.BinLimit = AllBins(member);
}

void TFFTBank::LimitBins(int bins, double factor) {
    for (TFFTBankFFT& member : Members) {
        // A limit below all bins stays until ResetBinLimits. On a fresh bank, factor 16 with 101
        // bins limits the first three members (16, 8, 4) to 101, 51 and 26 bins; the fourth, at 2,
        // keeps all of its own.
        if (member.BinLimit == AllBins(member) && factor > 3.5) member.BinLimit = std::min(member.BinLimit, bins);
        if (bins > 0) bins = (bins - 1) / 2 + 1;
        factor *= 0.5;
    }
}

void TFFTBank::SelectBand(int length) {
    const auto fits = [length](const TFFTBankFFT& member) { return member.WindowLength() <= length; };
    const auto first = std::find_if(Members.begin(), Members.end(), fits);
    // When no window is short enough, the smallest member is used: with 4096, 2048 and 1024, a
    // length of 500 gives index 2.
    Current = std::min(int(first - Members.begin()), Count() - 1);
}

size_t TFFTBank::GetWorkSize() const {
    if (Members.empty()) return 0;
    const size_t buffer = sizeof(float) << MaxOrder;
    size_t largest = buffer;
    for (const TFFTBankFFT& member : Members) largest = std::max(largest, size_t(member.GetWorkSize()));
    // Two buffers for Analyze itself, two for a member's spectrum and windowed frame, then the
    // FFT's own work. At order 12 a buffer has 16384 bytes.
    return 4 * buffer + largest;
}

bool TFFTBank::IsUsable() const {
    return std::all_of(Members.begin(), Members.begin() + Current + 1,
                       [](const TFFTBankFFT& member) { return member.IsReady() && member.WindowLength() > 0; });
}

bool TFFTBank::Analyze(const float* src, float* out, void* work) const {
    if (Members.empty()) return true;
    const int size = 1 << MaxOrder, bins = size / 2 + 1, length = Members[0].WindowLength();
    // IsUsable comes first, since length is -1 while there are no windows.
    if (!IsUsable() || IsSilentBlock(src, length, 1e-6f)) {
        std::fill_n(out, bins, 0.0f);
        return true;
    }
    float* const smaller = static_cast<float*>(work);  // the spectrum of a member other than the first
    float* const spread = smaller + size;              // the same on the grid of the next larger one
    float* const memberWork = spread + size;

    for (int i = Current; i >= 0; i--) {
        const TFFTBankFFT& member = Members[i];
        float* const power = i == 0 ? out : smaller;
        float* const freq = i == 0 && PhaseOutput ? out + bins : nullptr;
        // The windows share one centre.
        member.Analyze(src + (length / 2 - member.WindowLength() / 2), power, freq, memberWork);
        if (i < Current) {
            const int limit = member.BinLimit;
            // A member scales by length / sum², so a tone's power grows with the window length,
            // and the next smaller member, with half the window, shows half of it. Doubling evens
            // that out before the two are compared.
            ippsMulC_32f_I(2, spread, limit);
            MinBlock(spread, power, limit);
            std::copy(spread + limit, spread + AllBins(member), power + limit);
        }
        if (i > 0) {
            spread[0] = power[0];
            // Bin k fills 2k - 1 and 2k of the grid twice as fine: bin 3 fills 5 and 6. The last
            // one, Size() / 2, ends at Size(), the larger member's last bin.
            for (int k = 1; k < AllBins(member); k++) spread[2 * k - 1] = spread[2 * k] = power[k];
        }
    }
    return false;
}
