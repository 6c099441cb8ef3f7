// Held notes, and playing them.
#include "controls/keyboard/QuickMIDIKb.h"

#include <algorithm>
#include <utility>

#include "controls/VectorPanel.h"
#include "graphics/TouchTools.h"

// ---- TQuickMIDIKb_Visual

void TQuickMIDIKb_Visual::Init() {
    TQuickGraphicControl::Init();
    SetNoFlicker(true);
}

// Scrolls so that this key touches the left edge, or the bottom edge of a vertical keyboard.
// There, with Height() 200, KeyHeight 84 and note 12, the unscrolled bottom is -84 and the offset
// 284, which puts it at 200. Without a list only the number is kept, and SetKbBmpList calls again
// to work out the offset.
void TQuickMIDIKb_Visual::SetMinKey(int value) {
    FMinKey = value;
    if (!FKbBmpList) return;
    const TRect key = FKbBmpList->Layout.KeyRect(value, 0, 0);
    FOffset = FKbBmpList->Layout.IsVertical ? Height() - key.Bottom : key.Left;
    Invalidate();
}

void TQuickMIDIKb_Visual::SetKbBmpList(TCustomKbDIBmpList* value) {
    FKbBmpList = value;
    SetMinKey(FMinKey);
    // Needed when value is null, as SetMinKey then returns before it invalidates.
    Invalidate();
}

bool TQuickMIDIKb_Visual::HasKey(int note) const {
    return note >= std::min(FMinKey, FMaxKey) && note <= std::max(FMinKey, FMaxKey);
}

static auto FindNote(auto& notes, int note) {
    return std::find_if(notes.begin(), notes.end(), [=](const auto& held) { return held.Note == note; });
}

bool TQuickMIDIKb_Visual::IsHeld(int note) const {
    return FindNote(HeldNotes, note) != HeldNotes.end();
}

void TQuickMIDIKb_Visual::NoteDown(int note) {
    if (!HasKey(note)) return;
    const auto held = FindNote(HeldNotes, note);
    if (held != HeldNotes.end()) {
        ++held->Count;
        return;
    }
    HeldNotes.push_back({note, 1});
    InvalidateKey(note);
}

// Also of notes that have left the range since.
void TQuickMIDIKb_Visual::NoteUp(int note) {
    const auto held = FindNote(HeldNotes, note);
    // Only the last release goes on: a Count of 2 drops to 1 and the key stays pressed.
    if (held == HeldNotes.end() || --held->Count > 0) return;
    HeldNotes.erase(held);
    InvalidateKey(note);
}

void TQuickMIDIKb_Visual::ReleaseAllNotes() {
    // The list is emptied before the keys are invalidated, so a repaint finds none of them held.
    for (const THeldNote& held : std::exchange(HeldNotes, {})) InvalidateKey(held.Note);
}

int TQuickMIDIKb_Visual::NoteAt(int x, int y, int& velocity) const {
    velocity = 0;
    if (!FKbBmpList) return FMinKey;
    const TKeyLayout& keys = FKbBmpList->Layout;
    const int note = keys.IsVertical ? keys.KeyAt(x - GutterSize, y - FOffset, velocity)
                                     : keys.KeyAt(x + FOffset, y - GutterSize, velocity);
    // This also turns KeyAt's -1 into a note, so callers get the nearest end of the range for a
    // point outside it.
    return std::min(FMaxKey, std::max(FMinKey, note));
}

TRect TQuickMIDIKb_Visual::GetNoteKeyRect(int note) const {
    return FKbBmpList ? FKbBmpList->Layout.KeyRect(note, FOffset, GutterSize) : TRect();
}

void TQuickMIDIKb_Visual::InvalidateKey(int note) {
    InvalidateRect(GetNoteKeyRect(note));
}

void TQuickMIDIKb_Visual::Paint() {
    if (FKbBmpList && QuickCanvas().DIB) FKbBmpList->PaintKeys(*this, *QuickCanvas().DIB, FOffset, GutterSize);
}

void TQuickMIDIKb_Visual::ChangeScale(int m, int d) {
    TQuickGraphicControl::ChangeScale(m, d);
    if (m == d) return;
    FOffset = FOffset * m / d;
    GutterSize = GutterSize * m / d;
    if (auto* const list = dynamic_cast<TKbDIBmpList*>(FKbBmpList.Get())) {
        list->SetDPI(Metrics().PPI);
        list->Layout.ScaleKeys(m, d);
    }
}

// ---- TQuickMIDIKb

void TQuickMIDIKb::Init() {
    TQuickMIDIKb_Visual::Init();
    ControlStyle += csTouch;
}

void TQuickMIDIKb::Shutdown() {
    // Must come before the MouseUp below, which ends a note still being played and would call
    // OnNoteOff.
    if (Owner() && Owner()->IsDestroying()) OnNoteOn = OnNoteOff = {};  // it can't be told any more
    if (Drag != TDrag::None) MouseUp(mbLeft, {}, -1, -1);
    TQuickMIDIKb_Visual::Shutdown();
}

int TQuickMIDIKb::ClampKey(int note) const {
    return std::min(MaxKey(), std::max(MinKey(), note));
}

void TQuickMIDIKb::MakeKeyVisible(int note) {
    if (auto* const panel = dynamic_cast<TVectorPanel*>(Parent())) {
        const TRect key = GetNoteKeyRect(note);
        // The key's rectangle is relative to this control; adding its position and the panel's
        // scroll position makes it relative to the panel's content.
        const int x = Left() + panel->HPos(), y = Top() + panel->VPos();
        panel->ScrollIntoView({key.Left + x, key.Top + y, key.Right + x, key.Bottom + y});
    }
}

// Negative values, NoNote and LatchedAgain, are let through so that callers needn't test for them.
// The event comes last because its handler may destroy the keyboard.
void TQuickMIDIKb::EndNote(int note) {
    if (note < 0) return;
    NoteUp(note);
    if (OnNoteOff) OnNoteOff(this, note, 64);
}

// Moves one pointer, the mouse or a finger, from its current note to another, or to none with
// NoNote. All changes of state are worked out first; then come the endings, the start and, with
// kbOffAfterOn, the ending of the old note. Staying on the same key does nothing.
void TQuickMIDIKb::SetPlayingNote(int note, int velocity, int& current, int& latched) {
    if (note < 0 || !HasKey(note)) note = NoNote;
    if (note == current) return;
    const bool isMono = Options.Has(kbMono), overlaps = Options.Has(kbOffAfterOn) && !isMono;
    // First what belongs to the caller, who may be gone after an event.
    int old = current, ended[2] = {NoNote, NoNote};
    bool starts = note >= 0;
    // In a mono slide 60, 62, 64, note 60 moves to latched and sounds on, while 62 ends when 64
    // starts.
    if (isMono && old >= 0 && latched < 0) latched = std::exchange(old, NoNote);  // goes on under the others
    if (!overlaps) ended[0] = std::exchange(old, NoNote);
    current = note;
    if (note < 0) {
        ended[1] = std::exchange(latched, NoNote);
    } else if (isMono && note == latched) {
        current = LatchedAgain;
        starts = false;
    }
    const TWeakRef self(this);
    for (const int end : ended)
        if (self) EndNote(end);
    if (self && starts) {
        NoteDown(note);
        if (OnNoteOn) OnNoteOn(this, note, velocity);
    }
    // Still a note only if the notes overlap; otherwise it was cleared above and this does
    // nothing.
    if (self) EndNote(old);
}

void TQuickMIDIKb::EndAllNotes() {
    const TWeakRef self(this);
    // Works on a copy, as EndNote erases from HeldNotes. A note with Count 2 is ended twice, so
    // OnNoteOff is called once for each time it went down.
    for (const THeldNote& held : std::vector(HeldNotes))
        for (int i = 0; i < held.Count && self; i++) EndNote(held.Note);
}

void TQuickMIDIKb::ToggleNote(int x, int y) {
    int velocity = 0, note = NoteAt(x, y, velocity), latched = NoNote;
    if (Options.Has(kbNoVel)) velocity = 100;
    int current = NoNote;
    // A held note is passed as the current one with NoNote as its successor, which ends it. No
    // pointer state outlives the click; HeldNotes alone remembers what is on.
    if (IsHeld(note)) current = std::exchange(note, NoNote);
    SetPlayingNote(note, velocity, current, latched);
}

void TQuickMIDIKb::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    TQuickMIDIKb_Visual::MouseDown(button, shift, x, y);
    // A handler may have destroyed the keyboard or taken the capture away, and a second button
    // mustn't restart a running drag.
    if (!self || Drag != TDrag::None || (button == mbLeft && GetCaptureControl() != this)) return;
    if (Options.Has(kbStayDown)) {
        if (button != mbLeft && button != mbRight) return;
        // As the clicked note ends with the others, ToggleNote then starts it anew.
        if (button == mbRight) EndAllNotes();
        if (self) ToggleNote(x, y);
        if (self && GetCaptureControl() == this) SetCaptureControl(nullptr);
    } else if (button == mbLeft) {
        // Set before PlayAt, which may change it to Holding.
        Drag = TDrag::Playing;
        PlayAt(x, y);
    }
}

void TQuickMIDIKb::PlayAt(int x, int y) {
    int velocity = 0;
    const int note = NoteAt(x, y, velocity);
    if (Options.Has(kbNoVel)) velocity = 100;
    // The first note fixes the velocity of the slide: after a press at 65, a key reached at 100
    // still plays at 65 unless kbSlideVel is set.
    if (SlideVelocity < 0 || Options.Has(kbSlideVel)) SlideVelocity = velocity;
    // MouseMove plays only while Playing, so the first note is held until the button is released.
    if (Options.Has(kbNoSlideNote)) Drag = TDrag::Holding;
    SetPlayingNote(note, SlideVelocity, MouseNote, LatchedNote);
}

void TQuickMIDIKb::MouseMove(TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    if (Drag == TDrag::Playing) PlayAt(x, y);
    if (self) TQuickMIDIKb_Visual::MouseMove(shift, x, y);
}

void TQuickMIDIKb::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    TQuickMIDIKb_Visual::MouseUp(button, shift, x, y);
    // Other buttons can end only a layer drag, never a note that the left one plays.
    if (!self || (button != mbLeft && Drag != TDrag::Layer)) return;
    // Reset before the events below, so a Shutdown from within a handler finds no drag left to
    // end.
    const TDrag drag = std::exchange(Drag, TDrag::None);
    SlideVelocity = -1;
    if (drag == TDrag::Playing || drag == TDrag::Holding) SetPlayingNote(NoNote, 64, MouseNote, LatchedNote);
}

void TQuickMIDIKb::DoTouch() {
    const TWeakRef self(this);
    TQuickMIDIKb_Visual::DoTouch();
    constexpr int NoVelocity = -1, Locked = -2;
    for (int i = 0; self && TouchEngine && i < TouchEngine->BatchCount(); i++) {
        TTouchContact& contact = TouchEngine->GetContact(i);
        // Each finger keeps its own note, latched note and slide velocity, as MouseNote,
        // LatchedNote and SlideVelocity do for the mouse, so several can play at once.
        auto& [note, latched, slideVelocity, unused] = contact.UserData;
        if (contact.IsUp()) {
            SetPlayingNote(NoNote, 64, note, latched);
            continue;
        }
        // Locked is set after the first note with kbNoSlideNote; from then on the finger's moves
        // are ignored until it is lifted.
        if (slideVelocity == Locked || !contact.IsMarked()) continue;
        int velocity = 0;
        const int key = NoteAt(Round(contact.X), Round(contact.Y), velocity);
        if (Options.Has(kbNoVel)) velocity = 100;
        // The kept velocity must replace the new one before it is stored again: with 40 first and
        // 90 later, the slide stays at 40 unless kbSlideVel is set.
        if (slideVelocity != NoVelocity && !Options.Has(kbSlideVel)) velocity = slideVelocity;
        slideVelocity = Options.Has(kbNoSlideNote) ? Locked : velocity;
        SetPlayingNote(key, velocity, note, latched);
    }
}
