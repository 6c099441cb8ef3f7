/*
 * Deals out notes to regions by layout, and supplies names for notes. Pad layouts use up their
 * table first and then go on along the keyboard; the others climb from a given note or repeat one
 * value.
 */
#include "editor/RegionNotes.h"

#include <algorithm>
#include <fstream>
#include <span>

#include "core/AllTools.h"
#include "core/StoredText.h"
#include "editor/EditorFolders.h"

int LastHitNote = 60;

constexpr int MostNote = 124;

constexpr int MPCPads[] = {37, 36, 42, 82, 40, 38, 46, 44, 48, 47, 45, 43, 49, 55, 51, 53, 54, 69, 81, 80, 65, 66,
                           76, 77, 56, 62, 63, 64, 73, 74, 71, 39, 52, 57, 58, 59, 60, 61, 67, 68, 70, 72, 75, 78,
                           79, 35, 41, 50, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92, 93, 94, 95, 96, 97, 98};
constexpr int TriggerFingerPads[] = {36, 38, 40, 37, 50, 48, 45, 41, 56, 39, 42, 46, 49, 57, 51, 53};
constexpr int PadKontrolPads[] = {48, 52, 54, 58, 49, 51, 68, 56, 60, 59, 57, 55, 61, 70, 65, 63};

static std::span<const int> PadsOf(TNoteLayout layout) {
    switch (layout) {
        case nlMPCPads:
            return MPCPads;
        case nlTriggerFingerPads:
            return TriggerFingerPads;
        case nlPadKontrolPads:
            return PadKontrolPads;
        default:
            return {};
    }
}

int PadCount(TNoteLayout layout) {
    return int(PadsOf(layout).size());
}

std::vector<int> LayOutNotes(TNoteLayout layout, int first, int count) {
    if (layout == nlNone) return std::vector<int>(size_t(count), -1);
    if (layout == nlC5) return std::vector<int>(size_t(count), 60);

    const std::span<const int> pads = PadsOf(layout);
    std::vector<int> notes(pads.begin(), pads.begin() + std::min(count, int(pads.size())));
    // After the pads it goes on two above their highest note: the MPC table reaches 98, so the
    // next region gets 100. First counts only for layouts without pads.
    int next = pads.empty() ? first : std::ranges::max(pads) + 2;
    while (int(notes.size()) < count) {
        if (layout == nlWhiteKeys || layout == nlBlackKeys)
            while (IsBlackKey(next) != (layout == nlBlackKeys)) next++;
        // White keys from 60 on give 60, 62, 64. Once past MostNote, the remaining regions share
        // it.
        notes.push_back(std::min(next++, MostNote));
    }
    return notes;
}

String NoteName(int note) {
    // 60 / 12 gives the 5 of "C5". The note must not be negative, so the -1 of nlNone can't be
    // passed here.
    return NoteNames[size_t(note % 12)] + IntToStr(note / 12);
}

std::vector<String> ReadDrumNames() {
    std::vector<String> names;
    std::ifstream file;
    if (!OpenTextFile(file, EditorFolder(DataFolder) + L"MIDI\\GM Drums.txt")) return names;
    // Stops at note 127, the highest in MIDI: at most 101 names, as the first is for note 27.
    for (std::string line; int(names.size()) < 128 - FirstDrumNote && std::getline(file, line);) {
        if (!line.empty() && line.back() == '\r') line.pop_back();
        names.push_back(TextToString(line));
    }
    return names;
}
