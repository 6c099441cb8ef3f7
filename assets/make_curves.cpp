// Makes the curves that the editor's tools start with.
#include <cstdio>

#include "dsp/DSP_MEnvelopeKinds.h"

namespace {

// A smooth hill over the unit length: how a cloud of echoes swells and fades.
void MakeHill(TMMap& map, double top) {
    constexpr float bend = 0.35F;
    map.ClearPoints();
    map.AddPoint(0, 0, 0);
    map.AddPoint(top * 0.5, 0.5F, -bend);
    map.AddPoint(top * 0.5, 1, bend);
    map.AddPoint((1 - top) * 0.5, 0.5F, -bend);
    map.AddPoint((1 - top) * 0.5, 0, bend);
}

// A flat line in the middle, which changes nothing, over all frequencies that samples have.
void MakeFlat(TMMap& map) {
    map.KindId = ekEQMap;  // its times are frequencies in Hz
    map.FixedLength = TCustomMEnvelope::NoFixedLength;
    map.ClearPoints();
    map.AddPoint(0, 0.5F, 0);
    map.AddPoint(384000, 0.5F, 0);
}
}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) return std::fprintf(stderr, "usage: make_curves FOLDER\n"), 1;
    const auto save = [&](const wchar_t* name, const auto& make) {
        const auto map = CreateEnvelope<TMMap>();
        make(*map);
        map->Prepare();
        if (map->StreamFile(AnsiToString(argv[1]) + L"\\" + name + L".znv", true)) return true;
        std::fprintf(stderr, "make_curves: can't write \"%ls\"\n", name);
        return false;
    };
    const bool done = save(L"Blur - Default", [](TMMap& map) { MakeHill(map, 0.5); }) &&
                      save(L"Env filter - Default", [](TMMap& map) { MakeHill(map, 0.5); }) &&
                      save(L"EQ - default", MakeFlat) && save(L"Spectral mask - default", MakeFlat) &&
                      save(L"Denoiser - default", MakeFlat);
    return !done;
}
