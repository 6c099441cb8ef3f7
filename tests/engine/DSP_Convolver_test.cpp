// The convolution engine against the plain sum in double precision.
#include "engine/DSP_Convolver.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <random>
#include <thread>
#include <utility>

#include "core/Units.h"
#include "engine/DSP_Convolver_Thread.h"
#include "sample/WAV.h"

namespace {

struct TFrame {
    double Left = 0, Right = 0;
};

class Convolver : public testing::Test {
protected:
    const TUnitsUser Units{{CoreUnits()}};
    std::mt19937 Random{1};

    double Noise() { return std::uniform_real_distribution(-1.0, 1.0)(Random); }

    // Noise that fades away, loud enough to tell a wrong partition anywhere.
    std::unique_ptr<TWAVSample> MakeImpulse(int length) {
        auto impulse = std::make_unique<TWAVSample>(2, sfFloat32, length, true);
        for (int i = 0; i < length; ++i)
            for (int c = 0; c < 2; ++c) impulse->FloatPtr(i)[c] = float(0.02 * Noise() * std::exp(-2.0 * i / length));
        return impulse;
    }

    // A burst of noise, a few single frames much later, silence in between: the plain sum stays affordable.
    std::vector<float> MakeInput(int length) {
        std::vector<float> input(2 * length);
        for (int i = 0; i < std::min(length, 1500); ++i)
            input[2 * i] = float(Noise()), input[2 * i + 1] = float(Noise());
        for (int k = 0; k < 40; ++k) input[Random() % input.size()] = float(Noise());
        return input;
    }

    // In blocks of all sizes, in place.
    std::vector<float> Render(TConvolver& engine, std::vector<float> audio) {
        for (size_t done = 0; done < audio.size() / 2;) {
            const int sizes[] = {1, 64, 100, 441, 512, 1024, 3000, 40000};
            const int count = int(std::min<size_t>(sizes[Random() % std::size(sizes)], audio.size() / 2 - done));
            engine.Process(&audio[2 * done], &audio[2 * done], count);
            done += count;
        }
        return audio;
    }

    // The plain sum, Delay frames late.
    static std::vector<double> Exact(const std::vector<float>& input, const TWAVSample& impulse, int delay) {
        std::vector<double> exact(input.size());
        for (size_t i = 0; i < input.size(); ++i) {
            if (input[i] == 0) continue;
            const size_t start = i + 2 * size_t(delay);
            for (int k = 0; k < impulse.Length && start + 2 * k < exact.size(); ++k)
                exact[start + 2 * k] += double(input[i]) * impulse.FloatPtr(k)[i % 2];
        }
        return exact;
    }
    static double Error(const std::vector<float>& input, const TWAVSample& impulse, const std::vector<float>& output,
                        int delay = 0) {
        const std::vector<double> exact = Exact(input, impulse, delay);
        double error = 0;
        for (size_t i = 0; i < exact.size(); ++i) error = std::max(error, std::abs(exact[i] - output[i]));
        return error;
    }
    static constexpr double Inaudible = 1e-6;  // -120 dB of full scale
};

}  // namespace

TEST_F(Convolver, IsExactForEveryImpulseLengthAndHeadOffset) {
    // Lengths around the borders of the levels: 128 frames of head, then 6 blocks each of 64, 256, 1024 and 4096.
    const struct {
        int HeadOffset;
        std::vector<int> Lengths;
    } cases[] = {
        {0, {1, 127, 128, 129, 511, 512, 513, 2048, 2049, 8193, 32767, 32768, 32769, 49153, 150000}},
        {512, {1, 1536, 1537, 7681, 32257, 100000}},
        {1024, {3073, 60000}},
        {65536, {1, 65537, 200000}},
    };
    for (const auto& [headOffset, lengths] : cases)
        for (int length : lengths) {
            TConvolver engine;
            const auto impulse = MakeImpulse(length);
            engine.SetImpulse(*impulse, headOffset);
            const std::vector<float> input = MakeInput(length + headOffset + 70000);
            EXPECT_LT(Error(input, *impulse, Render(engine, input), headOffset), Inaudible)
                << "head offset " << headOffset << ", " << length << " frames";
        }
}

TEST_F(Convolver, LeavesTheSoundAloneWithAUnitImpulse) {
    TConvolver engine;
    const std::vector<float> input = MakeInput(20000);
    EXPECT_EQ(Render(engine, input), std::vector<float>(input.size())) << "silent before it gets an impulse";
    engine.Reset();
    TWAVSample impulse(2, sfFloat32, 1, true);
    impulse.FloatPtr()[0] = impulse.FloatPtr()[1] = 1;
    engine.SetImpulse(impulse);
    EXPECT_EQ(Render(engine, input), input);
}

TEST_F(Convolver, ReachesAnotherLevelWithoutAClick) {
    constexpr float soft = 0.03f;  // as most levels are
    TConvolver engine;
    TWAVSample impulse(2, sfFloat32, 1, true);
    impulse.FloatPtr()[0] = impulse.FloatPtr()[1] = 1;
    engine.SetImpulse(impulse, 0, soft);
    const std::vector<float> input(2 * 3000, 1.0f);
    EXPECT_EQ(Render(engine, input).back(), soft);
    engine.SetLevel(0);
    float level = soft, steepest = 0;
    for (const float next : Render(engine, input))
        steepest = std::max(steepest, std::abs(next - std::exchange(level, next)));
    EXPECT_LT(steepest, soft / 500);
    EXPECT_EQ(level, 0);
    engine.SetLevel(soft);
    engine.Reset();
    EXPECT_EQ(Render(engine, input).front(), soft);
}

TEST_F(Convolver, ForgetsThePastAtReset) {
    TConvolver engine;
    const auto impulse = MakeImpulse(120000);
    engine.SetImpulse(*impulse);
    Render(engine, MakeInput(90000));
    engine.Reset();
    const std::vector<float> input = MakeInput(200000);
    EXPECT_LT(Error(input, *impulse, Render(engine, input)), Inaudible);
}

// Whatever changes, nothing is heard but the old sound and the new one, each complete with its past, and the way from
// the one to the other: every sample lies between the two. Impulses grow, shrink and get another head offset, and more
// than one change may come before a fade is over.
TEST_F(Convolver, FadesFromTheWholeOldSoundToTheWholeNewOne) {
    struct TRoom {
        int Length, HeadOffset;
    };
    const std::vector<TRoom> cases[] = {{{50000, 0}, {40000, 0}},
                                        {{300, 0}, {100000, 0}},
                                        {{1000, 512}, {100000, 0}},
                                        {{700000, 0}, {90, 1024}},
                                        {{3000, 0}, {3000, 512}},
                                        {{3000, 2048}, {3000, 65536}},
                                        {{3000, 0}, {60000, 0}, {3000, 1024}, {200, 0}}};
    for (const auto& rooms : cases) {
        TConvolver engine;
        const int first = 80000, length = 300000;
        std::vector<float> input = MakeInput(length);
        for (int i = 2 * (first - 3000); i < 2 * (first + 100); ++i) input[i] = float(Noise());
        std::vector<float> output = input;
        std::vector<std::unique_ptr<TWAVSample>> impulses;
        for (const TRoom& room : rooms) {
            // The changes come 100 frames after one another.
            const int start = impulses.empty() ? 0 : first + 100 * int(impulses.size() - 1);
            const int end = impulses.size() + 1 == rooms.size() ? length : first + 100 * int(impulses.size());
            engine.SetImpulse(*impulses.emplace_back(MakeImpulse(room.Length)), room.HeadOffset);
            for (int done = start; done < end;) {
                const int count = std::min(end - done, 1 + int(Random() % 5000));
                engine.Process(&output[2 * done], &output[2 * done], count);
                done += count;
            }
        }
        std::vector<float> low(output.size(), 1e9f), high(output.size(), -1e9f);
        double error = 0;
        for (size_t r = 0; r < rooms.size(); ++r) {
            const std::vector<double> exact = Exact(input, *impulses[r], rooms[r].HeadOffset);
            for (size_t i = 0; i < exact.size(); ++i) {
                const bool isOld = i < 2 * size_t(first), isNew = i >= 2 * size_t(first + 10000);
                if ((isOld && r == 0) || (isNew && r + 1 == rooms.size()))
                    error = std::max(error, std::abs(exact[i] - output[i]));
                low[i] = std::min(low[i], float(exact[i]));
                high[i] = std::max(high[i], float(exact[i]));
            }
        }
        for (size_t i = 0; i < output.size(); ++i)
            error = std::max({error, double(low[i] - output[i]), double(output[i] - high[i])});
        EXPECT_LT(error, Inaudible) << rooms[0].Length << " to " << rooms[1].Length;
    }
}

// Before anything is heard there is nothing to fade from.
TEST_F(Convolver, BeginsWithTheNewImpulseAfterAReset) {
    TConvolver engine;
    engine.SetImpulse(*MakeImpulse(30000));
    Render(engine, MakeInput(50000));
    const auto impulse = MakeImpulse(2000);
    engine.SetImpulse(*impulse);  // waits for the next block
    engine.Reset();
    const std::vector<float> input = MakeInput(50000);
    EXPECT_LT(Error(input, *impulse, Render(engine, input)), Inaudible);
}

// As a plug-in uses it: several instances render at once, each is replaced now and then under the lock that its audio
// thread takes, and impulses of all lengths and resets come in between.
TEST_F(Convolver, SurvivesChangesWhileAudioRuns) {
    struct TInstance {
        std::mutex Lock;
        std::shared_ptr<TConvolver> Engine;
    };
    TInstance instances[4];
    for (TInstance& instance : instances) instance.Engine = std::make_shared<TConvolver>();
    std::vector<std::unique_ptr<TWAVSample>> impulses;
    for (int length : {100, 5000, 33000, 90000, 180000}) impulses.push_back(MakeImpulse(length));

    std::atomic<bool> stop = false, broken = false;
    std::vector<std::thread> audio;
    for (TInstance& instance : instances)
        audio.emplace_back([&, seed = Random()] {
            std::minstd_rand random(seed);
            std::vector<float> block(2 * 2048);
            while (!stop) {
                for (float& value : block) value = float(random() % 2001) / 1000 - 1;
                const std::lock_guard lock(instance.Lock);
                instance.Engine->Process(block.data(), block.data(), 1 + random() % 2048);
                for (float value : block) broken = broken || !(std::abs(value) < 100);
            }
        });
    for (int i = 0; i < 400; ++i) {
        TInstance& instance = instances[Random() % 4];
        if (i % 7 == 0) {
            auto engine = std::make_shared<TConvolver>();
            const std::lock_guard lock(instance.Lock);
            instance.Engine = engine;  // the old one ends here, with its worker at work
        } else if (i % 7 == 1) {
            const std::lock_guard lock(instance.Lock);
            instance.Engine->Reset();
        } else {
            instance.Engine->SetImpulse(*impulses[Random() % impulses.size()]);
        }
    }
    stop = true;
    for (std::thread& thread : audio) thread.join();
    EXPECT_FALSE(broken);

    // Whatever an instance went through, it works on as if new.
    for (TInstance& instance : instances) {
        instance.Engine->Reset();
        instance.Engine->SetImpulse(*impulses[2]);
        const std::vector<float> input = MakeInput(60000);
        EXPECT_LT(Error(input, *impulses[2], Render(*instance.Engine, input)), Inaudible);
    }
}

TEST(ConvolverLayout, CoversTheImpulseWithGrowingBlocks) {
    const auto layout = [](int length, int firstBlock) {
        std::vector<int> partitions;
        for (int level = 0; TFFTConvWorkerThread::PartitionCount(length, firstBlock, level) > 0; ++level)
            partitions.push_back(TFFTConvWorkerThread::PartitionCount(length, firstBlock, level));
        return partitions;
    };
    using Partitions = std::vector<int>;
    EXPECT_EQ(layout(0, 64), (Partitions{2}));
    EXPECT_EQ(layout(6 * 64, 64), (Partitions{6}));
    EXPECT_EQ(layout(6 * 64 + 1, 64), (Partitions{6, 2}));
    EXPECT_EQ(layout(100000, 64), (Partitions{6, 6, 6, 6, 5}));
    EXPECT_EQ(layout(1000000, 32768), (Partitions{31}));
}

// The portable routines give what the ones for newer processors do.
TEST(ConvolverSpectrum, ConvolvesWithEveryInstructionSet) {
    std::vector<const TSpectrumKernel*> kernels = {&SpectrumKernelSSE2};
    if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")) kernels.push_back(&SpectrumKernelAVX2);
    if (__builtin_cpu_supports("avx512f")) kernels.push_back(&SpectrumKernelAVX512);
    for (const TSpectrumKernel* kernel : kernels)
        for (int size = std::max(64, kernel->VectorSize * kernel->VectorSize); size <= 8192; size *= 2) {
            const TBlockTransform transform(size, *kernel);
            const auto block = AllocateZeroed(size), overlap = AllocateZeroed(size), out = AllocateZeroed(size);
            const auto a = AllocateZeroed(2 * size), b = AllocateZeroed(2 * size), sum = AllocateZeroed(2 * size);
            // (1 + 2t) at one place times (3 - t^(size/2)) at another, twice, on top of what overlapped.
            block[5] = 1, block[6] = 2, overlap[0] = 100;
            transform.Forward(block.get(), a.get());
            block[5] = block[6] = 0, block[size / 2 - 1] = 3, block[size - 1] = -1;
            transform.Forward(block.get(), b.get());
            const float* const inputs[] = {a.get(), b.get()};
            const float* const impulse[] = {b.get(), a.get()};
            transform.MultiplyAdd(inputs, impulse, 2, sum.get());
            transform.Inverse(sum.get(), overlap.get(), out.get());
            std::vector<double> expected(2 * size);
            expected[0] = 100;
            expected[size / 2 + 4] = 6.0 * size, expected[size / 2 + 5] = 12.0 * size;
            expected[size + 4] = -2.0 * size, expected[size + 5] = -4.0 * size;
            double error = 0;
            for (int i = 0; i < size; ++i)
                error = std::max({error, std::abs(out[i] - expected[i]), std::abs(overlap[i] - expected[size + i])});
            EXPECT_LT(error / size, 1e-5) << size << " with vectors of " << kernel->VectorSize;
        }
}
