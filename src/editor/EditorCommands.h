#pragma once
// The commands that change the audio of the editor's sample, and the curves drawn over it. Menu items choose by their
// Tag. Every command stores an undo step first; one that fails puts the audio back and raises.
#include "editor/MEnvEditor.h"

// What "Paste mix (spectral)" mixes by: a curve over the frequencies that the user has drawn.
class TSpectralMixTool {
public:
    virtual ~TSpectralMixTool() = default;
    // Leaves what the curve passes, or with Rest what it takes away.
    virtual void FilterRange(TWAVSample& sample, int first, int last, bool rest) = 0;
};
// Lets the user draw the curve; null when he cancels. There is no such function until an equaliser sets it, and the
// commands that need it are greyed.
extern std::unique_ptr<TSpectralMixTool> (*OpenSpectralMixTool)(TMEnvEditor& editor);

// What an item of the Edit menu does: its Tag.
enum TEditCommand {
    ecCut,
    ecCopy,
    ecPasteInsert,
    ecPasteReplace,
    ecPasteMix,
    ecTrim,
    ecInsertSilence,
    ecDeleteAfterLoop,
    ecDelete,
    ecClear,
    ecGenerateNoise,
    ecPasteMixEnvelope,
    ecPasteMixSpectral,
    ecCount
};

// The same of those items of the Tools menu that process the selection at a click.
enum TWaveCommand {
    wcCenter,
    wcNormalize,
    wcReverse,
    wcInvert,
    wcSwapChannels,
    wcGateNoise,
    wcTrimNoiseAndSlice,
    wcTrimSideNoise,
    wcFadeIn,
    wcFadeOut,
    wcMonoIfMono,
    wcDeclickIn,
    wcDeclickOut,
    wcLeftToMono,
    wcRightToMono,
    wcLossyNormalize,
    wcCount
};

class TEditorCommands {
public:
    explicit TEditorCommands(TMEnvEditor& editor) : Editor(editor) {}

    // ---- Edit menu
    void WDelMenuClick(TObject* sender);  // does the TEditCommand that the sender's Tag names
    void EditMenuCommand(TObject* sender) { WDelMenuClick(sender); }
    void DeselMenuClick(TObject* sender);
    void SelZoomMenuClick(TObject* sender);
    void EditMenuClick(TObject* sender);  // opens the menu: fills the two sub-menus that mix with older states
    // These mix another sample of the same format into the editor's, from First on, inside an edit. Lane 3 says how
    // much of it replaces what is there; or the curve does.
    void PasteMixEnvelope(const TWAVSample& clip, int first, int& last);
    void PasteMixSpectral(TSpectralMixTool& tool, TWAVSample& clip, int first, int& last);

    // ---- Format menu
    void WAV16IMenuClick(TObject* sender);  // the four items: takes what they show
    void NewMenuClick(TObject* sender);
    void ClearSample();  // for a fresh start

    // ---- Tools menu
    void NormalizeMenuClick(TObject* sender);  // the same with a TWaveCommand
    void WaveCommand(TObject* sender) { NormalizeMenuClick(sender); }
    void GetNoiseThresMenuClick(TObject* sender);
    void ScratchMenuClick(TObject* sender);  // plays the sample by lane 3
    void ScratchByEnvelope() { ScratchMenuClick(nullptr); }

    // ---- Lanes: the curves over the sample
    void SelectAmpEnvelope(int lane);  // which one is edited; -1 the waveform
    void UpdateAmpEnvelopeLayer();
    void MixdownAmpEnvelopes(bool withUndo);
    void MixdownBeforeSave() { MixdownAmpEnvelopes(true); }
    void EditVolSelChange(TObject* sender);
    void EditVolSelPaintCell(TObject* sender, int cell, float light, TRect rect);

private:
    void Copy();
    void Paste(int tag);
    void RunEditCommand(int tag, int first, int last);
    void ClearSelection();

    TMEnvEditor& Editor;
};
