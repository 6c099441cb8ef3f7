#pragma once
// One level of the partitioned convolution: a stretch of the impulse, cut into partitions of one block size.
//
// Whenever a block of input is complete, its spectrum joins the history and the products with all partitions give the
// next block of output. That block plays one block later, so there is a whole block's time to compute it, on any
// thread. Between two calls of NextBlock, Compute touches nothing that AddOutput uses.
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/DSP_Convolver_Spectrum.h"

// The latest input, one circle of samples for each channel.
struct TInputHistory {
    std::vector<TAlignedFloats> Channels;
    uint32_t Mask = 0;

    float* At(int channel, uint32_t frame) const { return Channels[channel].get() + (frame & Mask); }
};

// Spectra of one channel, handed on by swapping pointers.
class TSpectra {
public:
    TSpectra(int count, int blockSize);  // not initialised
    TSpectra(TSpectra&& other) noexcept : Rows(std::move(other.Rows)) {}
    ~TSpectra();
    float* operator[](int index) const { return Rows[index]; }
    const float* const* Data() const { return Rows.data(); }
    void MakeRoomForNewest();  // the oldest one's memory becomes number 0

private:
    std::vector<float*> Rows;
};

class TConvolverLevel {
public:
    // Carries Partitions blocks of the impulse from Offset on, silence beyond Length.
    TConvolverLevel(const float* const* channels, int numChannels, int length, int offset, int blockSize,
                    int partitions);
    int BlockSize() const { return Transform.Size(); }

    // ---- For one thread at a time, as the engine orders it. Nothing allocates.

    // Adds Count samples of the playing block to the output.
    void AddOutput(int channel, int position, int count, float* out) const;

    void NextBlock() { std::swap(Playing, Computed); }  // a block of input is complete: the one computed last plays
    void Compute(const TInputHistory& input, uint32_t start);  // the block begins at frame Start
    // As if the latest blocks up to End had been computed one by one; there are so many to read.
    void Recall(const TInputHistory& input, uint32_t end, int blocks);
    void Reset();                             // forgets the past
    void Mute() { Playing.Audible = false; }  // for the rest of the block; Compute may be running

private:
    struct TSignal {
        std::vector<TAlignedFloats> Channels;
        bool Audible = false;  // otherwise the contents mean silence
    };
    TSignal MakeSignal(int numChannels) const;
    bool Remember(const TInputHistory& input, uint32_t start);

    TBlockTransform Transform;
    const int Partitions;
    std::vector<TSpectra> Impulse;  // for each channel
    std::vector<TSpectra> History;  // for each channel, newest first
    int HistoryUsed = 0;
    int SilentBlocks = 0;  // so many of the newest blocks
    TSignal Playing, Computed, Overlap;
    TAlignedFloats Sum;
};
