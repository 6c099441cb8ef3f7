// The two kinds of stretcher objects: the same engine behind different tables of operations.
#include "stretching/Stretcher.h"

// Long frames tell the low notes of a chord apart, short ones suit fast drums, and a single voice, which sounds natural
// as long as its harmonics move together. Very short sounds are attacks as a whole: in long frames, what is left of one
// would waver when stretched.
static TStretcher::TCharacter CharacterOf(TEngineMode mode, bool isVersion2) {
    switch (mode) {
        case TEngineMode::Transient:
            return {80, 4, 120};  // hits keep more of their decay as it is
        case TEngineMode::V3Mono:
            return {40, 1, 45};
        case TEngineMode::Mono:
            return {40, 0, 45};  // soft: for lines without consonants
        case TEngineMode::Speech:
            return {40, 4, 90};  // consonants keep their length
        default:
            return {isVersion2 ? 80.0 : 160.0, 1, 70};
    }
}

template <class Interface, bool IsVersion2>
class TStretcherObject : public Interface {
public:
    TStretcherObject(int blockSize, int channels, double sampleRate, int mode)
        : Engine(blockSize, channels, sampleRate, CharacterOf(TEngineMode(mode), IsVersion2)) {}
    virtual ~TStretcherObject() = default;

    void Release() override { delete this; }
    void Process(const float* const* in, int32_t frames, float* const* out) override {
        Engine.Process(in, frames, out);
    }
    int32_t InputFramesNeeded() override { return Engine.InputFramesNeeded(); }
    void Restart() override { Engine.Restart(); }
    int32_t Drain(float* const* out) override { return Engine.Drain(out); }
    void SetFormantFactor(float factor) override { Engine.SetFormantFactor(factor); }
    void SetFormantOrder(int32_t order) override { Engine.SetFormantOrder(order); }
    void SetFactors(float stretch, float& pitch, int32_t) override { Engine.SetFactors(stretch, pitch); }

private:
    TStretcher Engine;
};

class TProStretcher final : public TStretcherObject<IProStretcher, true> {
    using TStretcherObject::TStretcherObject;
};

class TV3Stretcher final : public TStretcherObject<IV3Stretcher, false> {
    using TStretcherObject::TStretcherObject;
    void SetHighStretch(int32_t, int32_t) override {}
};

template <class Object>
static Object* Create(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode) try {
    if (blockSize < 1 || blockSize > 65536 || channels < 1 || channels > 2) return nullptr;
    if (!(sampleRate >= 1000 && sampleRate <= 1e6f)) return nullptr;
    return new Object(blockSize, channels, sampleRate, mode);
} catch (...) {
    return nullptr;
}

IProStretcher* ElPro_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode) {
    return Create<TProStretcher>(blockSize, channels, sampleRate, mode);
}
IProStretcher* ElProDirect_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode) {
    return Create<TProStretcher>(blockSize, channels, sampleRate, mode);
}
IV3Stretcher* ElProV3_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode, float) {
    return Create<TV3Stretcher>(blockSize, channels, sampleRate, mode);
}
IV3Stretcher* ElProV3Direct_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode, float) {
    return Create<TV3Stretcher>(blockSize, channels, sampleRate, mode);
}
