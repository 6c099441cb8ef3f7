#pragma once
// Level detectors: the peak or RMS level of the last Length frames, one value per frame.
//
// A signal may come in blocks of any size. The cost of a frame doesn't depend on the window's length. Process allocates
// nothing; SetLength does.
#include <algorithm>
#include <cstddef>
#include <vector>

class TBaseLookahead {
public:
    virtual ~TBaseLookahead() = default;
    virtual void Reset() = 0;                // forgets what came before
    virtual void SetLength(int length) = 0;  // at least 1; another length than before also resets
    // Dst[i] is the level of the window that ends with Src[i]. Both may be the same block.
    virtual void Process(const float* src, float* dst, int count) = 0;
    virtual void ProcessStereo(const float* src, float* dst, int count) = 0;  // interleaved frames, one level each

    int Length = 1;  // set by SetLength
};

// Combines the last Length values with Op (a maximum, a sum). The stream is cut into blocks as long as the window, so
// each window is the end of one block and the start of the next. The starts are combined as they come, all ends of a
// block at once when it is full. Nothing is ever taken off again, so no rounding error stays behind.
template <class T, class Op>
class TSlidingWindow {
public:
    void SetLength(int length) { Ends.assign(length, T(0)); }
    void Reset() {
        SetLength(int(Ends.size()));
        Start = 0;
        Pos = 0;
    }

    T Next(T value) {
        const size_t length = Ends.size();
        if (Pos == length) {
            for (size_t i = length - 1; i > 0; --i) Ends[i - 1] = Op()(Ends[i - 1], Ends[i]);
            Start = 0;
            Pos = 0;
        }
        Start = Op()(Start, value);
        Ends[Pos++] = value;
        return Pos < length ? Op()(Start, Ends[Pos]) : Start;
    }

private:
    std::vector<T> Ends = {T(0)};  // up to Pos values of this block, from there on ends of the last one
    T Start = 0;
    size_t Pos = 0;
};

struct TLargerOf {
    float operator()(float a, float b) const { return a > b ? a : b; }
};
struct TSumOf {
    double operator()(double a, double b) const { return a + b; }
};

template <class T, class Op>
class TWindowLookahead : public TBaseLookahead {
public:
    void Reset() override { Window.Reset(); }
    void SetLength(int length) override {
        length = std::max(length, 1);
        if (length == Length) return;
        Window.SetLength(length);
        Length = length;
        Reset();
    }

protected:
    TSlidingWindow<T, Op> Window;
};

class TPeakLookahead : public TWindowLookahead<float, TLargerOf> {
public:
    void Process(const float* src, float* dst, int count) override;
    void ProcessStereo(const float* src, float* dst, int count) override;
};

class TRMSLookahead : public TWindowLookahead<double, TSumOf> {
public:
    void Process(const float* src, float* dst, int count) override;
    void ProcessStereo(const float* src, float* dst, int count) override;

    int ChannelsPerFrame = 2;  // by which the squares of a frame are divided, also those of a mono signal
};
