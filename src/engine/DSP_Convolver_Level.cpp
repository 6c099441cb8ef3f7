/*
 * Convolves blocks of input with one stretch of the impulse by multiplying spectra. The
 * constructor transforms the partitions once; from then on Compute passes each complete block to
 * Remember, which puts its spectrum at the front of History, and turns the sum of products into
 * Computed and Overlap. NextBlock then swaps Computed into Playing, where AddOutput reads it.
 * Silence is a flag: while Audible is false, a buffer may hold stale samples that must not be
 * read.
 */
#include "engine/DSP_Convolver_Level.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "core/DSP_IPP.h"

TSpectra::TSpectra(int count, int blockSize) {
    // The rows stay in smart pointers until all exist, so an allocation that throws frees the
    // earlier ones.
    std::vector<TAlignedFloats> rows(count);
    // The odd size keeps the spectra from all falling into the same lines of the cache.
    for (TAlignedFloats& row : rows) row = AllocateFloats(2 * blockSize + 32);
    // Resized before the release, while an exception can still free the rows.
    Rows.resize(count);
    std::transform(rows.begin(), rows.end(), Rows.begin(), [](TAlignedFloats& row) { return row.release(); });
}
TSpectra::~TSpectra() {
    for (float* row : Rows) TAlignedFree()(row);
}
void TSpectra::MakeRoomForNewest() {
    // Only pointers move: rows a, b, c become c, a, b, and c is free to be overwritten.
    std::rotate(Rows.begin(), Rows.end() - 1, Rows.end());
}

TConvolverLevel::TConvolverLevel(const float* const* channels, int numChannels, int length, int offset, int blockSize,
                                 int partitions)
    : Transform(blockSize),
      Partitions(partitions),
      Playing(MakeSignal(numChannels)),
      Computed(MakeSignal(numChannels)),
      Overlap(MakeSignal(numChannels)),
      Sum(AllocateZeroed(2 * blockSize)) {
    // Inverse returns samples blockSize times too loud; scaling the impulse once saves doing it
    // for each block.
    const float scale = 1.0f / blockSize;  // a power of two: exact
    const TAlignedFloats block = AllocateFloats(blockSize);
    for (int c = 0; c < numChannels; ++c) {
        const TSpectra& spectra = Impulse.emplace_back(partitions, blockSize);
        const TSpectra& history = History.emplace_back(partitions, blockSize);
        for (int k = 0; k < partitions; ++k) {
            const int64_t start = offset + int64_t(k) * blockSize;
            // With length 1000, offset 768 and blocks of 512, partition 0 gets 232 samples and 280
            // zeros; partition 1 starts at 1280, so its count is clamped to 0.
            const int count = int(std::clamp<int64_t>(length - start, 0, blockSize));
            for (int i = 0; i < count; ++i) block[i] = channels[c][start + i] * scale;
            std::fill(block.get() + count, block.get() + blockSize, 0.0f);
            Transform.Forward(block.get(), spectra[k]);
            // Touched here, so that the audio thread meets no page that the system has yet to supply.
            std::memset(history[k], 0, 2 * blockSize * sizeof(float));
        }
    }
}

TConvolverLevel::TSignal TConvolverLevel::MakeSignal(int numChannels) const {
    TSignal signal;
    while (int(signal.Channels.size()) < numChannels) signal.Channels.push_back(AllocateZeroed(BlockSize()));
    return signal;
}

void TConvolverLevel::AddOutput(int channel, int position, int count, float* out) const {
    if (!Playing.Audible) return;
    ippsAdd_32f_I(Playing.Channels[channel].get() + position, out, count);
}

// False when neither the block nor those before it are heard any more.
bool TConvolverLevel::Remember(const TInputHistory& input, uint32_t start) {
    const int size = BlockSize(), numChannels = int(History.size());
    bool silent = true;
    for (int c = 0; c < numChannels && silent; ++c) {
        const float* block = input.At(c, start);
        silent = std::all_of(block, block + size, [](float sample) { return sample == 0; });
    }
    // With 6 partitions, five silent blocks after a sound are still transformed, as the sound is
    // in the history. The sixth pushes it out.
    SilentBlocks = silent ? std::min(SilentBlocks + 1, Partitions) : 0;
    if (SilentBlocks == Partitions) {
        HistoryUsed = 0;
        return false;
    }
    HistoryUsed = std::min(HistoryUsed + 1, Partitions);
    for (int c = 0; c < numChannels; ++c) {
        History[c].MakeRoomForNewest();
        Transform.Forward(input.At(c, start), History[c][0]);
    }
    return true;
}

void TConvolverLevel::Compute(const TInputHistory& input, uint32_t start) {
    if (!Remember(input, start)) {  // nothing but what overlaps from the last audible block
        // The old overlap is the whole output now and brings its own Audible flag along.
        std::swap(Computed, Overlap);
        Overlap.Audible = false;
        return;
    }
    for (int c = 0; c < int(History.size()); ++c) {
        float* const overlap = Overlap.Channels[c].get();
        // Inverse adds the old overlap to its output, so stale samples have to go first.
        if (!Overlap.Audible) std::memset(overlap, 0, BlockSize() * sizeof(float));
        Transform.MultiplyAdd(History[c].Data(), Impulse[c].Data(), HistoryUsed, Sum.get());
        Transform.Inverse(Sum.get(), overlap, Computed.Channels[c].get());
    }
    Overlap.Audible = Computed.Audible = true;
}

void TConvolverLevel::Recall(const TInputHistory& input, uint32_t end, int blocks) {
    // What plays, what was computed last, and what overlaps into it. Earlier output is over.
    constexpr int StillHeard = 3;
    // With 6 partitions, 8 blocks are read: five are only remembered, so the first one computed
    // already has its full history of six.
    for (blocks = std::min(blocks, Partitions + StillHeard - 1); blocks > 0; --blocks) {
        const uint32_t start = end - uint32_t(blocks) * BlockSize();
        if (blocks > StillHeard) {
            Remember(input, start);
        } else {
            NextBlock();
            Compute(input, start);
        }
    }
}

void TConvolverLevel::Reset() {
    // No buffer needs clearing: HistoryUsed hides the old spectra, and Compute zeroes an inaudible
    // overlap before use.
    HistoryUsed = SilentBlocks = 0;
    Playing.Audible = Computed.Audible = Overlap.Audible = false;
}
