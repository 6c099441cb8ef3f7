// MIDI keyboards in all styles. Drag in the strip above the keys to choose a range; a right click sets the middle note.
#include "controls/keyboard/QuickMIDIKb.h"
#include "gallery/Gallery.h"

namespace {

TQuickVectorMIDIKb* Keys(TWinControl* page, int top, TQuickVectorMIDIKbStyle style) {
    auto* keys = Make<TQuickVectorMIDIKb>(page, L"", {12, top, 700, 76});
    keys->SetMinKey(24);
    keys->SetMaxKey(style == Mkb_Flat ? 79 : 119);
    keys->GutterSize = 12;
    keys->Style = style;
    keys->SetColor(0x7B7564);
    for (const int note : {48, 51, 55}) keys->NoteDown(note);
    return keys;
}

void BuildKeyboards(TGalleryPanel& page) {
    page.Text(12, 8, L"Classic");
    Keys(&page, 30, Mkb_Classic);
    page.Text(12, 112, L"Modern, with names and a layer");
    auto* modern = Keys(&page, 134, Mkb_Modern);
    modern->Options += TMIDIKbOptions{kbWhiteNoteLabel, kbSeparators};
    modern->SetLayerKey(0, 40);
    modern->SetLayerKey(1, 88);
    page.Text(12, 216, L"Flat");
    Keys(&page, 238, Mkb_Flat);
    page.Text(12, 320, L"Classic, a layer, notes stay down");
    auto* staying = Keys(&page, 342, Mkb_Classic);
    staying->Options += kbStayDown;
    staying->SetLayerKey(0, 60);
    staying->SetLayerKey(1, 72);
}
const TGalleryPage keyboards(L"Keyboards", BuildKeyboards);

}  // namespace
