#pragma once
// Real FFTs, and the bank of them behind the spectrum display.
//
// A spectrum of N real points is in the Pack layout: R0, R1, I1, R2, I2, ... R(N/2), N values in all.
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/DSP_IPP.h"
#include "dsp/SoundProcs_Windows.h"

// The smallest order >= 1 with 2^order >= n.
int CeilLog2(int64_t n);

enum class TFFTPrecision { Single = 1, Double = 2 };  // arrays of float or of double

// One FFT of 2^order real points. The overloads with a work buffer (of GetWorkSize bytes) only read the object, so any
// number of threads may call them at once. The others use the object's own buffers and belong to one thread.
class TFFT {
public:
    // Flag says where to divide (IPP_FFT_...). False leaves an object that transforms nothing.
    bool Init(int order, TFFTPrecision precision, IppHintAlgorithm hint, int flag);
    bool IsReady() const { return Spec != nullptr; }
    void Release();

    void Forward(const void* src, void* dst, void* work) const;
    void Inverse(const void* src, void* dst, void* work) const;
    // Null stands for the spare buffer; both null transform it in place.
    void Forward(const void* src = nullptr, void* dst = nullptr);
    void Inverse(const void* src = nullptr, void* dst = nullptr);
    template <class T>
    T* SpareBuffer() {  // N points, made at the first call
        return static_cast<T*>(Spare());
    }

    int Order() const { return FOrder; }
    int Size() const { return 1 << FOrder; }
    TFFTPrecision Precision() const { return FPrecision; }
    int GetWorkSize() const { return WorkSize; }

private:
    struct TIppFree {
        void operator()(void* memory) const { ippFree(memory); }
    };
    void* Spare();
    void* OwnWork();

    int FOrder = 0;
    TFFTPrecision FPrecision = TFFTPrecision::Single;
    int WorkSize = 0;
    void* Spec = nullptr;  // lies in SpecMemory
    std::unique_ptr<void, TIppFree> SpecMemory;
    std::vector<double> SpareMemory, WorkMemory;
};

// An FFT in single precision with a window: turns a frame into the power of each bin, 0..N/2.
class TFFTBankFFT : public TFFT {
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
    bool Init(int maxOrder, int minOrder, TFFTPrecision precision, IppHintAlgorithm hint, int flag);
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
