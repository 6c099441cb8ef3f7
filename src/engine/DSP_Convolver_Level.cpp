#include "engine/DSP_Convolver_Level.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "core/DSP_IPP.h"

TSpectra::TSpectra(int count, int blockSize) {
    std::vector<TAlignedFloats> rows(count);
    // The odd size keeps the spectra from all falling into the same lines of the cache.
    for (TAlignedFloats& row : rows) row = AllocateFloats(2 * blockSize + 32);
    Rows.resize(count);
    std::transform(rows.begin(), rows.end(), Rows.begin(), [](TAlignedFloats& row) { return row.release(); });
}
TSpectra::~TSpectra() {
    for (float* row : Rows) TAlignedFree()(row);
}
void TSpectra::MakeRoomForNewest() {
    std::rotate(Rows.begin(), Rows.end() - 1, Rows.end());
}
void TSpectra::GrowInto(TSpectra& larger) {
    std::swap_ranges(Rows.begin(), Rows.end(), larger.Rows.begin());
    Rows.swap(larger.Rows);
}

TConvolverLevel::TConvolverLevel(int numChannels, int blockSize, int historyLength)
    : Transform(blockSize),
      Impulse(std::make_unique<TLevelImpulse>()),
      HistoryLength(historyLength),
      Playing(MakeSignal(numChannels)),
      Computed(MakeSignal(numChannels)),
      Overlap(MakeSignal(numChannels)),
      Sum(AllocateZeroed(2 * blockSize)),
      FadeOverlap(AllocateZeroed(blockSize)),
      FadeOut(AllocateZeroed(blockSize)) {
    for (int c = 0; c < numChannels; ++c) {
        History.emplace_back(historyLength, blockSize);
        Impulse->Spectra.emplace_back(0, blockSize);
        // Touched here, so that the audio thread meets no page that the system has yet to supply.
        for (int k = 0; k < historyLength; ++k) std::memset(History[c][k], 0, 2 * blockSize * sizeof(float));
    }
}

TConvolverLevel::TSignal TConvolverLevel::MakeSignal(int numChannels) const {
    TSignal signal;
    while (int(signal.Channels.size()) < numChannels) signal.Channels.push_back(AllocateZeroed(BlockSize()));
    return signal;
}

std::unique_ptr<TLevelImpulse> TConvolverLevel::PrepareImpulse(const float* const* channels, int length, int offset,
                                                               int partitions) const {
    const int size = BlockSize();
    const float scale = 1.0f / size;  // a power of two: exact
    auto impulse = std::make_unique<TLevelImpulse>();
    impulse->Partitions = partitions;
    const TAlignedFloats block = AllocateFloats(size);
    for (size_t c = 0; c < History.size(); ++c) {
        const TSpectra& spectra = impulse->Spectra.emplace_back(partitions, size);
        for (int k = 0; k < partitions; ++k) {
            const int64_t start = offset + int64_t(k) * size;
            const int count = int(std::clamp<int64_t>(length - start, 0, size));
            for (int i = 0; i < count; ++i) block[i] = channels[c][start + i] * scale;
            std::fill(block.get() + count, block.get() + size, 0.0f);
            Transform.Forward(block.get(), spectra[k]);
        }
        if (partitions > HistoryLength) impulse->History.emplace_back(partitions, size);
    }
    return impulse;
}

std::unique_ptr<TLevelImpulse> TConvolverLevel::SetImpulse(std::unique_ptr<TLevelImpulse> impulse) {
    std::swap(OtherImpulse, impulse);
    HasNextImpulse = true;
    return impulse;
}

void TConvolverLevel::AddOutput(int channel, int position, int count, float* out) const {
    if (!Playing.Audible) return;
    ippsAdd_32f_I(Playing.Channels[channel].get() + position, out, count);
}

void TConvolverLevel::NextBlock() {
    std::swap(Playing, Computed);
    if (!HasNextImpulse) {
        if (!OtherImpulse) std::swap(OtherImpulse, LastImpulse);  // faded out
        return;
    }
    std::swap(LastImpulse, Impulse);
    std::swap(Impulse, OtherImpulse);
    HasNextImpulse = false;
    IsFading = true;
    for (size_t c = 0; c < Impulse->History.size(); ++c)
        if (Impulse->History[c].Count() > History[c].Count()) History[c].GrowInto(Impulse->History[c]);
    HistoryLength = History[0].Count();
}

static bool IsSilent(const float* block, int size) {
    return std::all_of(block, block + size, [](float sample) { return sample == 0; });
}

// The products of the newest blocks of the history with the impulse.
void TConvolverLevel::Convolve(int channel, int blocks, const TLevelImpulse& impulse, float* overlap, float* out) {
    Transform.MultiplyAdd(History[channel].Data(), impulse.Spectra[channel].Data(),
                          std::min(blocks, impulse.Partitions), Sum.get());
    Transform.Inverse(Sum.get(), overlap, out);
}

// The former impulse was shorter, so the history is too.
void TConvolverLevel::Recall(const TInputHistory& input, uint32_t start, int remembered) {
    const int size = BlockSize(), wanted = std::min(Impulse->Partitions, remembered), known = HistoryUsed;
    for (int k = known; k < wanted; ++k) {
        bool silent = true;
        for (int c = 0; c < int(History.size()); ++c) {
            const float* block = input.At(c, start - uint32_t(k + 1) * size);
            silent = silent && IsSilent(block, size);
            Transform.Forward(block, History[c][k]);
        }
        if (!silent) HistoryUsed = k + 1;
    }
}

void TConvolverLevel::Compute(const TInputHistory& input, uint32_t start, int remembered) {
    const int size = BlockSize(), numChannels = int(History.size());
    bool fade = std::exchange(IsFading, false);
    if (fade) {
        Recall(input, start, remembered);
        fade = HistoryUsed > 0;
    }
    const int partitions = fade ? std::max(Impulse->Partitions, LastImpulse->Partitions) : Impulse->Partitions;
    bool silent = true;
    for (int c = 0; c < numChannels && silent && partitions > 0; ++c) silent = IsSilent(input.At(c, start), size);
    SilentBlocks = silent ? std::min(SilentBlocks + 1, partitions) : 0;
    if (SilentBlocks == partitions) {  // nothing but what overlaps from the last audible block
        HistoryUsed = 0;
        std::swap(Computed, Overlap);
        Overlap.Audible = false;
        return;
    }
    const int past = HistoryUsed;
    HistoryUsed = std::min(past + 1, HistoryLength.load());
    for (int c = 0; c < numChannels; ++c) {
        float *overlap = Overlap.Channels[c].get(), *out = Computed.Channels[c].get();
        if (!Overlap.Audible) std::memset(overlap, 0, size * sizeof(float));
        // What would overlap from the last block, had the new impulse been there already.
        if (fade) Convolve(c, past, *Impulse, FadeOverlap.get(), FadeOut.get());
        History[c].MakeRoomForNewest();
        Transform.Forward(input.At(c, start), History[c][0]);
        if (fade) {
            Convolve(c, HistoryUsed, *LastImpulse, overlap, FadeOut.get());
            std::memcpy(overlap, FadeOverlap.get(), size * sizeof(float));
        }
        Convolve(c, HistoryUsed, *Impulse, overlap, out);
        if (fade)
            for (int i = 0; i < size; ++i) out[i] = FadeOut[i] + (out[i] - FadeOut[i]) * (float(i) / size);
    }
    Overlap.Audible = Computed.Audible = true;
}

void TConvolverLevel::Reset() {
    HistoryUsed = SilentBlocks = 0;
    IsFading = false;
    Playing.Audible = Computed.Audible = Overlap.Audible = false;
}
