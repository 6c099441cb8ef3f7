#pragma once
// The on-screen keyboard. Mouse and fingers play it; it shows which notes are held.
//
//     TQuickMIDIKb_Visual   shows keys and held notes
//     TQuickMIDIKb          plays
//     TQuickMIDIKbEx        has a strip above the keys, where a range of keys (the layer) and a middle note are chosen
//     TQuickVectorMIDIKb    draws its keys itself: the one to use
//
//     auto* keys = Make<TQuickVectorMIDIKb>(this, L"MIDIKb", {0, 0, 1000, 60});
//     keys->SetMaxKey(131);
//     keys->GutterSize = 11;
//     keys->OnNoteOn = Bind<&TMyForm::NoteOn>(this);
//
// Velocities go from 0 to 128: limit them before they go out as MIDI.
#include "controls/keyboard/KeyLists.h"

class TQuickMIDIKb_Visual : public TQuickGraphicControl {
public:
    int MinKey() const { return FMinKey; }
    int MaxKey() const { return FMaxKey; }
    void SetMinKey(int value);  // which becomes the leftmost one
    void SetMaxKey(int value) { FMaxKey = value; }
    int GutterSize = 0;  // free pixels above the keys
    int Offset() const { return FOffset; }
    TCustomKbDIBmpList* KbBmpList() const { return FKbBmpList; }
    virtual void SetKbBmpList(TCustomKbDIBmpList* value);

    // A note that went down twice is held until it has come up twice.
    void NoteDown(int note);
    void NoteUp(int note);
    bool IsHeld(int note) const;
    void ReleaseAllNotes();  // silently
    int NoteAt(int x, int y, int& velocity) const;
    TRect GetNoteKeyRect(int note) const;
    void InvalidateKey(int note);
    bool HasKey(int note) const;  // between MinKey and MaxKey, in either order

    // ---- For descendants
    void Init() override;
    void Paint() override;
    void ChangeScale(int m, int d) override;

protected:
    struct THeldNote {
        int Note, Count;
    };
    std::vector<THeldNote> HeldNotes;

private:
    TWeakRef<TCustomKbDIBmpList> FKbBmpList;
    int FMinKey = 0, FMaxKey = 127, FOffset = 0;
};

enum TMIDIKbOption {
    kbUseLayer,
    kbUseMiddleNote,
    kbStayDown,    // a click switches a note on or off; a right click ends all others
    kbMono,        // the first note of a slide goes on under the others
    kbOffAfterOn,  // notes of a slide overlap
    kbSlideVel,    // each note of a slide has its own velocity
    kbNoSlideNote,
    kbNoVel,  // always 100
    kbWhiteNoteLabel,
    kbSeparators
};
using TMIDIKbOptions = TSet<TMIDIKbOption>;

class TQuickMIDIKb : public TQuickMIDIKb_Visual {
public:
    TMIDIKbOptions Options{kbUseLayer, kbUseMiddleNote};
    using TKbNoteEvent = TMethod<void(TObject* sender, int note, int velocity)>;
    TKbNoteEvent OnNoteOn, OnNoteOff;

    // ---- For descendants
    void Init() override;
    void Shutdown() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void DoTouch() override;

protected:
    enum class TDrag { None, Playing, Holding, Layer };
    TDrag Drag = TDrag::None;
    int ClampKey(int note) const;
    void MakeKeyVisible(int note);

private:
    static constexpr int NoNote = -1, LatchedAgain = -2;
    // Current and Latched belong to the mouse or to a finger.
    void SetPlayingNote(int note, int velocity, int& current, int& latched);
    void EndNote(int note);
    void EndAllNotes();
    void ToggleNote(int x, int y);
    void PlayAt(int x, int y);
    int MouseNote = NoNote, LatchedNote = NoNote;
    int SlideVelocity = -1;  // that of the slide's first note
};

class TQuickMIDIKbEx : public TQuickMIDIKb {
public:
    static constexpr int NoLayerMax = 256;  // the layer 0..256 stands for all keys

    int LayerMinKey() const { return Layer[0]; }
    int LayerMaxKey() const { return Layer[1]; }
    void SetLayerKey(int index, int value);  // 0: LayerMinKey, 1: LayerMaxKey
    void ResetLayer();
    int MiddleNote() const { return FMiddleNote; }
    void SetMiddleNote(int value);
    bool HasLayer() const { return MinKey() < Layer[0] || Layer[1] < MaxKey(); }
    bool InLayer(int note) const { return Layer[0] <= note && note <= Layer[1]; }
    bool IsMiddleNote(int note) const { return note == FMiddleNote && Options.Has(kbUseMiddleNote); }
    TNotifyEvent OnLayerChange;  // layer or middle note

    // ---- For descendants
    void Init() override;
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

private:
    void SetLayer(int min, int max);
    int KeyUnder(int x, int y) const;  // also from the gutter
    void BeginLayer(TMouseButton button, TShiftState shift, int x, int y);
    void MoveLayer(int x, int y);
    void PaintMark(TDIB& dib, int from, int to, TColor color);

    int Layer[2] = {0, NoLayerMax};
    int FMiddleNote = 60;
    int LayerAnchor = 0, LayerLast = -1;  // of a drag
};

class TQuickVectorMIDIKb : public TQuickMIDIKbEx {
public:
    // After changes of these, UpdateLayout shows them.
    TQuickVectorMIDIKbStyle Style = Mkb_Classic;
    int WhiteWidth = 13, BlackWidth = 8;
    int BlackSpread = 125;  // how far the black keys are apart, in thousandths of their width
    int BlackAspect = 690;  // their length, in thousandths of the white ones

    TColor WhiteColor() const { return Colors.White; }
    void SetWhiteColor(TColor value);
    void SetBlackColor(TColor value);
    void SetPressedColor(TColor value);
    void SetMiddleColor(TColor value);
    struct TColors {
        TColor White = 0xDAD3CF, Black = 0x31302F, Pressed = 0x2580FE, Middle = 0xAAF07F;
        // These follow from the others
        TColor PressedWhite = 0, MiddleWhite = 0, PressedBlack = 0, MiddleBlack = 0;
    };
    const TColors& KeyColors() const { return Colors; }

    void UpdateLayout();
    void SizeToKeys();  // as wide as its keys

    // ---- For descendants
    void Init() override;
    void Loaded() override;
    void Paint() override;
    void Resize() override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;

private:
    void UpdateColors();
    void PaintGutter(TDIB& dib);
    struct TLabel {
        int Left = 0, Right = 0;
    };
    std::array<TLabel, 2> PaintLayerLabels(TDIB& dib, const TRect& span);  // where they are
    TColors Colors;
    TKbDIBmpList_Vector* Keys = nullptr;
};
