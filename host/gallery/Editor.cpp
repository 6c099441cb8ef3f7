// The sample editor with a sample made here, with an equaliser curve, and with an envelope.
#include <cmath>
#include <numbers>

#include "editor/MEnvEditor.h"
#include "gallery/Gallery.h"

namespace {

// What an editor shows lives as long as the page.
template <class T>
class TOwnedObject : public TComponent {
public:
    std::unique_ptr<T> Object;
};
// Hands the object to a component that the page owns, so it is freed along with the page. The
// pointer returned is only borrowed and must not be deleted.
template <class T>
T* Keep(TComponent* page, std::unique_ptr<T> object) {
    auto* owner = Make<TOwnedObject<T>>(page, L"");
    owner->Object = std::move(object);
    return owner->Object.get();
}

// Four decaying notes with a touch of noise, a region around each.
std::unique_ptr<TWAVSample> MakeSample() {
    // Each note lasts 22050 frames, half a second, so the whole sample has 88200 frames or two
    // seconds.
    constexpr int rate = 44100, noteLength = rate / 2;
    auto sample = std::make_unique<TWAVSample>(2, sfFloat32, 4 * noteLength, true);
    sample->SampleRate = sample->StoredRate = rate;
    uint32_t seed = 1;
    for (int i = 0; i < sample->Length; i++) {
        const int note = i / noteLength, at = i % noteLength;
        // Rises over the first 100 frames, so a note starts without a click, and falls to e^-7,
        // about 0.0009, before the next one.
        const double fade = std::exp(-7.0 * at / noteLength) * std::min(1.0, at / 100.0);
        // The notes are 220, 330, 440 and 550 Hz on the left, and half as high again on the right.
        const double phase = 2 * std::numbers::pi * 110 * (note + 2) * at / rate;
        // The product wraps at 32 bits, as unsigned numbers may, and the seed is fixed, so every
        // run makes the same noise.
        seed = seed * 1664525 + 1013904223;
        const double noise = (seed / 4294967296.0 - 0.5) * fade * fade;
        sample->SetSample(i, 0, float(fade * 0.8 * std::sin(phase) + noise * 0.4));
        sample->SetSample(i, 1, float(fade * 0.7 * std::sin(phase * 1.5) - noise * 0.4));
    }
    // Regions end on their last frame: the first spans 0 to 22049 and the second starts at 22050.
    for (int note = 0; note < 4; note++)
        sample->AddRegion("Note " + std::to_string(note + 1), note * noteLength,
                          note == 3 ? MarkerEnd : (note + 1) * noteLength - 1);
    sample->GetRegion(1)->Kind = rkRegion;
    sample->GetRegion(1)->KeyNum = 60;
    sample->SetLoop(2 * noteLength, 3 * noteLength);
    return sample;
}

// Points by their distance from the one before, and their value; the curve bends between them.
void DrawCurve(TCustomMEnvelope& map, float start, std::initializer_list<std::pair<double, float>> points) {
    // Old points go first, since AddPoint only adds. Distances add up: 0.5, 1.2, 1 and 1.3 put the
    // points at 0.5, 1.7, 2.7 and 4.
    map.ClearPoints();
    map.AddPoint(0, start, 0);
    for (const auto& [delta, value] : points) map.AddPoint(delta, value, 0.4f);
    map.Prepare();
}

TMEnvEditor* MakeEditor(TGalleryPanel& page, const TBounds& bounds) {
    auto* editor = Make<TMEnvEditor>(&page, L"", bounds);
    editor->Look->UpdateColors();
    return editor;
}

void BuildEditor(TGalleryPanel& page) {
    page.Text(12, 4, L"A sample");
    TMEnvEditor* editor = MakeEditor(page, {12, 24, 740, 200});
    editor->SetSample(Keep(&page, MakeSample()));
    editor->SetSelection(0.9, 1.4);
    DrawCurve(editor->AmpMaps.Map(1), 0.5f, {{0.5, 0.9f}, {1.2, 0.4f}, {1, 0.7f}, {1.3, 0.1f}});
    editor->Markers->ShowCursor(3, 0xFFC0C0C0);

    page.Text(12, 234, L"Its volume, and a curve over a fixed length");
    editor = MakeEditor(page, {12, 254, 365, 130});
    // A sample of its own, not the one shown above.
    editor->SetSample(Keep(&page, MakeSample()));
    DrawCurve(editor->AmpMaps.Map(1), 0.5f, {{0.5, 0.9f}, {1.2, 0.4f}, {1, 0.7f}, {1.3, 0.1f}});
    // This map is part of the editor, so it needs no Keep.
    editor->AttachEnvelope(&editor->AmpMaps.Map(1));

    auto map = CreateEnvelope<TMMap>();
    map->Flags = 0;
    map->FixedLength = 1;
    map->ClearPoints();
    // The distances add up to 1, the fixed length, so the last point falls on its end.
    for (const auto& [delta, value] : {std::pair{0.0, 0.5f}, {0.2, 0.7f}, {0.3, 0.3f}, {0.3, 0.8f}, {0.2, 0.5f}})
        map->AddPoint(delta, value, 0.3f);
    map->Prepare();
    MakeEditor(page, {388, 254, 364, 130})->SetEnvelope(Keep(&page, std::move(map)));

    page.Text(12, 394, L"An envelope with a loop");
    auto envelope = CreateEnvelope<TMEnvelope>();
    DrawCurve(*envelope, 0, {{0.3, 1}, {0.5, 0.6f}, {0.6, 0.8f}, {0.6, 0.5f}, {1, 0}});
    envelope->AttackEnd = 1;
    envelope->SetLoop(2, 4);
    // DrawCurve has prepared the envelope already, but the attack's end and the loop were set
    // after that.
    envelope->Prepare();
    MakeEditor(page, {12, 414, 365, 120})->SetEnvelope(Keep(&page, std::move(envelope)));
    page.Text(388, 394, L"An LFO");
    auto lfo = CreateEnvelope<TMLFO>();
    DrawCurve(*lfo, 0.5f, {{1, 1}, {2, 0.6f}});
    lfo->Speed = 45000;
    // Prepared again because the speed was changed after DrawCurve.
    lfo->Prepare();
    MakeEditor(page, {388, 414, 364, 120})->SetEnvelope(Keep(&page, std::move(lfo)));
}
const TGalleryPage editor(L"Editor", BuildEditor);

}  // namespace
