// Samples in memory and as WAV images, beside a plain copy of as many bytes: ten minutes of stereo audio.
#include <cstdio>
#include <cstring>
#include <functional>
#include <random>

#include "formats/WAVFiles.h"
#include "Measuring.h"

// Times conversions between sample formats, writing and reading of WAV images, cutting of pauses
// and the handling of regions. Measure prints a time for each and, where a size is given, the
// megabytes per second. The tests share their data: the images written first are the ones read
// back later, so their order matters. The sizes count the float or 16-bit data of the whole
// sample, whichever side of a conversion that is.
static void Measure(const char* name, double megabytes, const std::function<void()>& run) {
    const double best = BestSeconds(5, run);
    std::printf("%-32s%8.1f ms", name, best * 1000);
    if (megabytes > 0) std::printf("%8.0f MB/s", megabytes / best);
    std::printf("\n");
}

int main() {
    constexpr int Frames = 600 * 44100;
    TWAVSample ints(2, sfInt16, Frames, true), floats(2, sfFloat32, Frames, true);
    // Sized for stereo floats, the largest result of the four tests. Filling it touches its memory
    // before the clock runs.
    std::vector<uint8_t> target(size_t(floats.DataSize()), 1);
    const double small = ints.DataSize() * 1e-6, large = floats.DataSize() * 1e-6;
    Measure("memcpy, float", large, [&] { std::memcpy(target.data(), floats.Data.Get(), target.size()); });
    Measure("16-bit to float", large, [&] { ints.ReadFrames(target.data(), 0, Frames - 1, 2, sfFloat32); });
    Measure("float to 16-bit", large, [&] { floats.ReadFrames(target.data(), 0, Frames - 1, 2, sfInt16); });
    Measure("float stereo to mono", large, [&] { floats.ReadFrames(target.data(), 0, Frames - 1, 1, sfFloat32); });

    TMemoryStream image, image24;
    Measure("write a 16-bit image", small, [&] {
        // Back to the start, so that a repeated run overwrites the image instead of adding
        // another.
        image.SetPosition(0);
        SaveWAVToStream(ints, image, 0, Frames - 1, 0, wmStored);
    });
    // Three bytes a value instead of the four of a float, hence 0.75.
    Measure("write a 24-bit image", large * 0.75, [&] {
        image24.SetPosition(0);
        SaveWAVToStream(floats, image24, 0, Frames - 1, 0, wm24Bit);
    });
    TWAVSample loaded;
    Measure("fresh memory alone, 16-bit", small, [&] { loaded.Allocate(Frames, true); });
    Measure("read a 16-bit image", small, [&] { LoadWAVFromMemory(loaded, image.Contents()); });
    Measure("read a 24-bit image", large * 0.75, [&] { LoadWAVFromMemory(loaded, image24.Contents()); });

    TWAVSample speech(2, sfFloat32, 3 * Frames, true);  // with a pause in every three quarters of a second
    // A quarter of a second is 11025 frames: two quarters sound, the third does not. 79380000
    // frames / 33075 make the 2400 pauses.
    for (int i = 0; i < speech.Length; ++i)
        if (i / 11025 % 3 < 2) speech.SetSample(i, 0, 0.5f);
    std::printf("%-32s%8.1f ms\n", "cut 2400 pauses out",
                1000 * BestSeconds(1, [&] { speech.RemoveSilence(0, speech.Length - 1, 0.01f, -1, true, false); }));

    std::mt19937 random(1);
    TWAVRegions regions(100000);
    for (TWAVRegion& region : regions) region.SampleStart = int(random() % Frames);
    Measure("sort 100000 regions", 0, [&] {
        // Sorting changes the regions, so each run starts from the unsorted ones; the time
        // includes this copy.
        ints.Regions = regions;
        ints.SortRegions();
    });
    Measure("validate 100000 regions", 0, [&] {
        ints.Regions = regions;
        ints.ValidateRegions(false, true, AllRegionKinds);
    });
}
