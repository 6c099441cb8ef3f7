#pragma once
// The commands that change the audio of the editor's sample, and the curves drawn over it. Menu items choose by their
// Tag. Every command stores an undo step first; one that fails puts the audio back and raises.
#include "editor/MEnvEditor.h"

class TEditorCommands {
public:
    explicit TEditorCommands(TMEnvEditor& editor) : Editor(editor) {}

    // ---- Edit menu
    void WDelMenuClick(TObject* sender);  // cut, copy, paste, delete, silence and noise: TEditCommand in its Tag
    void EditMenuCommand(TObject* sender) { WDelMenuClick(sender); }
    void DeselMenuClick(TObject* sender);
    void SelZoomMenuClick(TObject* sender);
    void EditMenuClick(TObject* sender);  // opens the menu: fills the two sub-menus that mix with older states
    // These mix another sample into the editor's. First: where it goes; Last: where it ends.
    void PasteMixEnvelope(TWAVSample& clip, int& first, int& last);  // lane 3 says how much of it replaces the old
    void PasteMixSpectral(TWAVSample& clip, int first, int& last);   // by a curve that the user draws first

    // ---- Format menu
    void WAV16IMenuClick(TObject* sender);  // the four items: takes what they show
    void NewMenuClick(TObject* sender);
    void ClearSample();  // for a fresh start

    // ---- Tools menu
    void NormalizeMenuClick(TObject* sender);  // processing of the selection: TWaveCommand in its Tag
    void WaveCommand(TObject* sender) { NormalizeMenuClick(sender); }
    void GetNoiseThresMenuClick(TObject* sender);
    void ScratchMenuClick(TObject* sender);
    void ScratchByEnvelope() { ScratchMenuClick(nullptr); }

    // ---- Lanes: the curves over the sample
    void SelectAmpEnvelope(int lane);  // which one is edited; -1 the waveform
    void UpdateAmpEnvelopeLayer();
    void MixdownAmpEnvelopes(bool withUndo);
    void MixdownBeforeSave() { MixdownAmpEnvelopes(true); }
    void EditVolSelChange(TObject* sender);
    void EditVolSelPaintCell(TObject* sender, int cell, float alpha, TRect rect);

private:
    TMEnvEditor& Editor;
};
