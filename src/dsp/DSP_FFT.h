#pragma once
// Real FFTs, and the bank of them behind the spectrum display.
//
// A spectrum of N real points is in the Pack layout: R0, R1, I1, R2, I2, ... R(N/2), N values in all.
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <vector>

#include "core/DSP_IPP.h"
#include "dsp/SoundProcs_Windows.h"

// The smallest order >= 1 with 2^order >= n.
int CeilLog2(int64_t n);

// One FFT of 2^order real points, which are float or double. The overloads with a work buffer (of GetWorkSize bytes)
// only read the object, so any number of threads may call them at once. The others use the object's own buffers and
// belong to one thread. In place or not.
template <class T>
class TFFT {
public:
    // Flag says where to divide (IPP_FFT_...). False leaves an object that transforms nothing.
    bool Init(int order, IppHintAlgorithm hint, int flag);
    bool IsReady() const { return Spec != nullptr; }
    void Release();

    void Forward(const T* src, T* dst, void* work) const;
    void Inverse(const T* src, T* dst, void* work) const;
    // Null stands for the spare buffer; both null transform it in place.
    void Forward(const T* src = nullptr, T* dst = nullptr) {
        Forward(src ? src : SpareBuffer(), dst ? dst : SpareBuffer(), OwnWork());
    }
    void Inverse(const T* src = nullptr, T* dst = nullptr) {
        Inverse(src ? src : SpareBuffer(), dst ? dst : SpareBuffer(), OwnWork());
    }
    T* SpareBuffer();  // N points, made at the first call

    int Order() const { return FOrder; }
    int Size() const { return 1 << FOrder; }
    int GetWorkSize() const { return WorkSize; }

private:
    struct TIppFree {
        void operator()(void* memory) const { ippFree(memory); }
    };
    using TSpec = std::conditional_t<std::is_same_v<T, float>, IppsFFTSpec_R_32f, IppsFFTSpec_R_64f>;
    void* OwnWork();

    int FOrder = 0;
    int WorkSize = 0;
    TSpec* Spec = nullptr;  // lies in SpecMemory
    std::unique_ptr<void, TIppFree> SpecMemory;
    std::vector<T> SpareMemory;
    std::vector<double> WorkMemory;
};
extern template class TFFT<float>;
extern template class TFFT<double>;

// An FFT with a window: turns a frame into the power of each bin, 0..N/2.
class TFFTBankFFT : public TFFT<float> {
public:
    void SetWindow(int length, TWindowKind kind, double param);
    void FreeWindow() { Window.clear(); }
    int WindowLength() const { return Window.empty() ? -1 : int(Window.size()); }

    // With Freq, each bin's frequency too, as a fractional bin number: from how far its phase moves between this frame
    // and the next one, so Src holds one value more. Work: 2 * N floats and GetWorkSize bytes.
    void Analyze(const float* src, float* power, float* freq, void* work) const;

    int BinLimit = 0;  // the number of low bins that it contributes to a bank's spectrum

private:
    void Spectrum(const float* src, float* dst, float* windowed, void* work) const;

    std::vector<float> Window;
    double PowerScale = 0;
};

// FFTs of falling sizes that share one spectrum: low bins come from the largest, which tells frequencies apart, high
// ones also from the smaller, which tell moments apart. Analyze only reads the bank: any number of threads may call it
// at once, each with work memory of its own.
class TFFTBank {
public:
    // Members of MaxOrder down to MinOrder; none when MaxOrder is 0 or less. Always True: a bank with a member that
    // can't be made reports silence.
    bool Init(int maxOrder, int minOrder, IppHintAlgorithm hint, int flag);
    void Clear() { Members.clear(); }

    // Windows of Length, Length / 2, ... Nothing happens when the first one has that length already.
    void SetWindows(int length, TWindowKind kind, double param);
    void FreeWindows();
    void SetPhaseOutput(bool on) { PhaseOutput = on; }  // frequencies too, after the powers

    void ResetBinLimits();
    // For a display row that starts at bin Bins and is Factor bins high: members whose resolution suffices for what
    // lies above keep to the bins below.
    void LimitBins(int bins, double factor);
    void SelectBand(int length);  // the smallest FFT to use: the first one whose window isn't longer than Length

    size_t GetWorkSize() const;
    // Src holds the first member's window length, one more with phase output. Out gets N/2 + 1 powers, then as many
    // frequencies in bins. True when the input was silent; the frequencies are left as they were then.
    bool Analyze(const float* src, float* out, void* work) const;

    int Count() const { return int(Members.size()); }
    const TFFTBankFFT& Member(int index) const { return Members[index]; }

private:
    bool IsUsable() const;

    std::vector<TFFTBankFFT> Members;
    int MaxOrder = 0;
    int Current = -1;  // the smallest member in use
    bool PhaseOutput = false;
};
