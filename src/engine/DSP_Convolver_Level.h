#pragma once
// One level of the partitioned convolution: a stretch of the impulse, cut into partitions of one block size.
//
// Whenever a block of input is complete, its spectrum joins the history and the products with all partitions give the
// next block of output. That block plays one block later, so there is a whole block's time to compute it, on any
// thread. Between two calls of NextBlock, Compute touches nothing that AddOutput uses.
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/DSP_Convolver_Spectrum.h"

// The engine's latest input, one circle of samples for each channel.
struct TInputHistory {
    std::vector<TAlignedFloats> Channels;
    uint32_t Mask = 0;

    const float* At(int channel, uint32_t frame) const { return Channels[channel].get() + (frame & Mask); }
};

// Spectra of one channel, handed on by swapping pointers.
class TSpectra {
public:
    TSpectra(int count, int blockSize);  // not initialised
    TSpectra(TSpectra&& other) noexcept : Rows(std::move(other.Rows)) {}
    ~TSpectra();
    int Count() const { return int(Rows.size()); }
    float* operator[](int index) const { return Rows[index]; }
    const float* const* Data() const { return Rows.data(); }

    void MakeRoomForNewest();         // the oldest one's memory becomes number 0
    void GrowInto(TSpectra& larger);  // takes over the larger set's memory and keeps its own spectra

private:
    std::vector<float*> Rows;
};

// What an impulse is to one level.
struct TLevelImpulse {
    int Partitions = 0;
    std::vector<TSpectra> Spectra;  // for each channel
    std::vector<TSpectra> History;  // a longer history where the present one is too short, otherwise none
};

class TConvolverLevel {
public:
    TConvolverLevel(int numChannels, int blockSize, int historyLength);  // longer impulses bring more history
    int BlockSize() const { return Transform.Size(); }

    // Any thread; Partitions blocks from Offset on, silence beyond Length.
    std::unique_ptr<TLevelImpulse> PrepareImpulse(const float* const* channels, int length, int offset,
                                                  int partitions) const;

    // ---- The rest is for one thread at a time, as the engine orders it. Nothing allocates.

    // The level's next block fades from the present impulse to this one. Gives back what can be freed.
    std::unique_ptr<TLevelImpulse> SetImpulse(std::unique_ptr<TLevelImpulse> impulse);

    // Adds Count samples of the playing block to the output.
    void AddOutput(int channel, int position, int count, float* out) const;

    void NextBlock();  // a block of input is complete: the block computed last begins to play
    bool IsAtRest() const { return Impulse->Partitions == 0 && HistoryUsed == 0; }  // Compute has next to nothing to do
    // The block begins at frame Start. As many blocks before it as Remembered says are still there: a longer impulse
    // finds what it needs of them.
    void Compute(const TInputHistory& input, uint32_t start, int remembered);
    void Reset();  // forgets the past

private:
    struct TSignal {
        std::vector<TAlignedFloats> Channels;
        bool Audible = false;  // otherwise the contents mean silence
    };
    TSignal MakeSignal(int numChannels) const;
    void Recall(const TInputHistory& input, uint32_t start, int remembered);
    void Convolve(int channel, int blocks, const TLevelImpulse& impulse, float* overlap, float* out);

    TBlockTransform Transform;
    std::unique_ptr<TLevelImpulse> Impulse, LastImpulse;  // the last one fades out
    std::unique_ptr<TLevelImpulse> OtherImpulse;          // the next one, or an old one that waits to be freed
    bool HasNextImpulse = false, IsFading = false;

    std::vector<TSpectra> History;  // for each channel, newest first
    std::atomic<int> HistoryLength;
    int HistoryUsed = 0;
    int SilentBlocks = 0;  // so many of the newest blocks
    TSignal Playing, Computed, Overlap;
    TAlignedFloats Sum, FadeOverlap, FadeOut;
};
