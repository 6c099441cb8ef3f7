#include "analysis/DSP_Stretching.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/SysTools.h"

double ClampStretchFactors(double& time, double& pitch) {
    time = std::clamp(time, 0.1, 10.0);
    pitch = std::clamp(std::clamp(pitch, 0.1 / time, 10 / time), 0.25, 4.0);
    return pitch;
}

bool TTimeStretcher::Init(int blockSize, int channels, double sampleRate, int mode) {
    constexpr int v3Modes[] = {-1, 0, 3, 0, -1, -1}, proModes[] = {0, 2, 4, 5};
    V3Stretcher.reset();
    ProStretcher.reset();
    Started = HighStretch = false;
    sampleRate = std::clamp(sampleRate, 1000.0, 1e6);  // the library's limits; beyond, its frames last longer or less
    if (mode >= smE2Generic && mode <= smE2Speech)
        ProStretcher = CreateElastiquePro(blockSize, channels, float(sampleRate), proModes[mode - smE2Generic]);
    else
        V3Stretcher = CreateElastiqueProV3(blockSize, channels, float(sampleRate),
                                           mode >= 0 && mode < smE2Generic ? v3Modes[mode] : -1, 0.1f);
    if (!V3Stretcher && !ProStretcher) return false;
    BlockSize = blockSize;
    return true;
}

void TTimeStretcher::SetFormant(double factor, int order) {
    WithEngine([&](auto& engine) {
        engine.SetFormantFactor(float(factor));
        engine.SetFormantOrder(order);
    });
}

void TTimeStretcher::SetFactors(TFactors factors) {
    float pitch = float(factors.Pitch);
    if (ProStretcher) return ProStretcher->SetFactors(float(std::min(factors.Stretch, 10.0)), pitch, 0);
    if ((factors.Stretch > 6) != HighStretch) {
        HighStretch = !HighStretch;
        V3Stretcher->SetHighStretch(HighStretch ? -1 : 0, 0);
    }
    V3Stretcher->SetFactors(float(factors.Stretch), pitch, -1);
}

TTimeStretcher::TFactors TTimeStretcher::FactorsAt(int outFrame, double pitch) const {
    const int block = std::min(Round(double(outFrame) / BlockSize), FactorSample->Length - 1);
    return {FactorSample->GetSample(block, 0), FactorSample->Channels > 1 ? FactorSample->GetSample(block, 1) : pitch};
}

// Splits the frames into the channel buffers, behind which there is silence. Values that aren't finite count as silence
// too: the stretcher would spread them over everything that follows.
void TTimeStretcher::Feed(const void* input, int frames, int channels, bool floatInput) {
    const auto sound = [](float value) { return std::isfinite(value) ? value : 0.0f; };
    const auto split = [&](const auto* source, float scale) {
        for (int i = 0; i < frames; ++i) {
            Left[i] = sound(float(source[i * channels]) * scale);
            if (channels == 2) Right[i] = sound(float(source[i * channels + 1]) * scale);
        }
    };
    if (floatInput)
        split(static_cast<const float*>(input), 1);
    else
        split(static_cast<const int16_t*>(input), 0x1p-15f);
    std::fill(Left.begin() + frames, Left.end(), 0.0f);
    std::fill(Right.begin() + frames, Right.end(), 0.0f);
}

void TTimeStretcher::Report(int outFrame) {
    const int position = outFrame + ProgressBase;
    if (!ThreadProgress().Hook || position <= NextProgress) return;
    ReportProgress(nullptr, std::min(position, ProgressTotal), ProgressTotal);
    NextProgress = position + 8192;
}

void TTimeStretcher::StretchBlock(const void* input, float* output, int inFrames, int outFrames, double pitch,
                                  int channels, bool floatInput) {
    const TOutsideCall outsideCall;
    int written = 0;
    if (inFrames > 0 && (V3Stretcher || ProStretcher)) try {
            if (Started) WithEngine([](auto& engine) { engine.Restart(); });
            Started = true;
            double time = double(outFrames) / inFrames;
            ClampStretchFactors(time, pitch);
            if (!FactorSample) SetFactors({time, pitch});

            const size_t frameSize = size_t(channels) * (floatInput ? sizeof(float) : sizeof(int16_t));
            const auto* next = static_cast<const uint8_t*>(input);
            int left = inFrames;
            while (written < outFrames) {
                // Also behind the end of the input: the engine has most of the last second still to sound.
                if (FactorSample && !FactorSample->IsEmpty()) SetFactors(FactorsAt(written, pitch));
                int available = BlockSize;
                if (left > 0) {
                    const int needed = WithEngine([](auto& engine) { return engine.InputFramesNeeded(); });
                    const int frames = std::min(needed, left);
                    Left.resize(std::max(needed, BlockSize));
                    Right.resize(Left.size());
                    Feed(next, frames, channels, floatInput);
                    next += frames * frameSize;
                    left -= frames;
                    float* const buffers[2] = {Left.data(), Right.data()};
                    WithEngine([&](auto& engine) { engine.Process(buffers, needed, buffers); });
                } else {
                    float* const buffers[2] = {Left.data(), Right.data()};
                    available = std::min(WithEngine([&](auto& engine) { return engine.Drain(buffers); }), BlockSize);
                    if (available <= 0) break;
                }
                available = std::min(available, outFrames - written);
                float* dest = output + size_t(written) * channels;
                for (int i = 0; i < available; ++i) {
                    *dest++ = Left[i];
                    if (channels == 2) *dest++ = Right[i];
                }
                written += available;
                Report(written);
            }
        } catch (...) {
            // What is there stays; the caller can undo.
        }
    std::fill(output + size_t(written) * channels, output + size_t(outFrames) * channels, 0.0f);
}
