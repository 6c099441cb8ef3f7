// The items of the editor's popup menus.
#include "editor/EditorParts.h"
#include "vcl/Application.h"
#include "vcl/Building.h"

namespace {

// What does the work of an item: a method of the editor or of one of its parts.
using THandler = TNotifyEvent (*)(TMEnvEditor& editor);

// Finds the object on which a handler is to run. The unnamed parameter is there for its type
// alone: from &TEditorView::ZoomCommand the compiler deduces Part as TEditorView, and the matching
// branch returns editor.View. The other branches are discarded at compile time, which lets each
// return a pointer of a different type. A class has to be listed here before its methods can stand
// in a table. What counts is the class that declares the method, since a pointer to an inherited
// method has the type of the base class.
template <class Part>
Part* PartOf(TMEnvEditor& editor, void (Part::*)(TObject*)) {
    if constexpr (std::is_same_v<Part, TMEnvEditor>) return &editor;
    if constexpr (std::is_same_v<Part, TEditorView>) return editor.View.get();
    if constexpr (std::is_same_v<Part, TEditorMenus>) return editor.Menus.get();
    if constexpr (std::is_same_v<Part, TUndoHistory>) return editor.Undo.get();
    if constexpr (std::is_same_v<Part, TEditorCommands>) return editor.Commands.get();
    if constexpr (std::is_same_v<Part, TEditorRegions>) return editor.Regions.get();
    if constexpr (std::is_same_v<Part, TEnvelopeCommands>) return editor.Envelopes.get();
    if constexpr (std::is_same_v<Part, TEditorFiles>) return editor.Files.get();
    if constexpr (std::is_same_v<Part, TEditorDrops>) return editor.Drops.get();
    if constexpr (std::is_same_v<Part, TEditorTools>) return editor.Tools.get();
}
// Each method makes its own instance of this template, a plain function that takes the editor. Its
// address is a constant, so the tables can be constexpr although no editor exists yet at that
// time. The binding to an object happens when AddItems calls the function, and so the part
// concerned must have been created by then.
template <auto Method>
TNotifyEvent On(TMEnvEditor& editor) {
    return Bind<Method>(PartOf(editor, Method));
}

// Handler for an item that opens a tool. Whether the tool exists is asked when the menu is built:
// if Find knows nothing under this Id, the event comes back empty and AddItems disables the item.
// The Id is part of the handler's type, so these lines need no Tag to say which tool they mean,
// and the same tool can stand in two menus, as ScaleLevels does.
template <TToolId Id>
TNotifyEvent Tool(TMEnvEditor& editor) {
    return TEditorTools::Find(Id) ? On<&TEditorTools::MenuClick<Id>>(editor) : TNotifyEvent();
}

// The optional part of a menu line. The tables name the fields they set, and C++ demands that they
// do so in the order of declaration: {.Key = L"C", .Check = true} compiles, the other way round
// does not. A new field should therefore get its place with the existing lines in mind. Fields
// left out keep the defaults given here.
struct TDetails {
    // Tells apart the items that share one handler, and what it means is up to that handler: an
    // edit command, a number of bands, a kind of curve, a direction. Lines without it pass 0,
    // which is often a real choice, such as "Samples" among the time formats or "Zoom in" among
    // the zoom commands.
    int Tag = 0;
    const wchar_t* Key = L"";
    bool Check = false;  // a click turns its mark round
    // 0 stands for no group. The number has to be distinct just within one sub-menu: Format and
    // Display settings both use 1 and 2. In Display settings, 3 is taken as well, by
    // GradientGroup, under which ShowOptions looks for the gradient names.
    int Group = 0;       // one of several, of which one is marked
    bool Column = false, Hidden = false;
    const wchar_t* Hint = L"";
};

// Lines of a higher level belong to the line above them. A command without a handler is greyed.
struct TMenuLine {
    // 0 is the menu itself, 1 a sub-menu and 2 a sub-menu of that; AddItems has no room for more.
    // A line may lie at most one level deeper than the line before it, or it would be hung below
    // the wrong item.
    int Level;
    // The member of TEditorMenuItems that will point to the created item. The members start as
    // null, so one that code uses, for example in the lists passed to Enable, has to be named by a
    // line in one of the tables. If two lines named the same member, the later item would replace
    // the earlier one there.
    TQuickMenuItem* TEditorMenuItems::*Item;  // null when nobody asks for it
    // A leading "-" makes a separator, and text after it turns that into a heading, as in
    // "-Precision". "&" marks the letter that picks the item from the keyboard, so a visible
    // ampersand is written twice, as in "Trim all noise && slice up".
    const wchar_t* Caption;
    THandler OnClick = nullptr;
    TDetails Details = {};
};
using M = TEditorMenuItems;

using Edit = TEditorCommands;
using History = TUndoHistory;
using Curve = TEnvelopeCommands;
using Region = TEditorRegions;
using Files = TEditorFiles;
using Options = TEditorMenus;
using View = TEditorView;
using Frame = TMEnvEditor;
// Two methods serve long runs of items, which differ in their Tag alone: Ctrl+X and Ctrl+C both
// arrive at the first one, with ecCut and ecCopy. The short names keep those lines readable. An
// item that uses either of them must set the Tag, or it would run whatever command has the value
// 0.
constexpr THandler EditMenuItem = On<&Edit::WDelMenuClick>, WaveMenuItem = On<&Edit::NormalizeMenuClick>;

// The lines appear on screen in this order, and some places in it matter to other code. The five
// Snap items have to stand first in their menu and in the order of their Tags, because
// SnapMenuClick marks them by position. LastFilesMenu has to stay the last line of the File menu,
// as what follows it there is taken for recent files. The shortcuts of all four menus are in this
// table, single letters and digits among them; a key should occur once, since a lookup yields one
// item.
constexpr TMenuLine mainMenu[] = {
    {0, &M::FileMenu, L"&File", On<&Files::FileMenuClick>},
    {1, &M::NewMenu, L"&New", On<&Edit::NewMenuClick>},
    {1, &M::LoadSampleMenu, L"&Load sample...", On<&Files::LoadSampleMenuClick>, {.Key = L"Ctrl+O"}},
    {1, &M::SaveSampleMenu, L"&Save sample as...", On<&Files::SaveSampleMenuClick>, {.Key = L"Ctrl+S"}},
    {1, &M::SaveSample24BitWavMenu, L"Save sample as 24bit .wav file...", On<&Files::SaveSample24BitWavMenuClick>},
    {1, nullptr, L"-"},
    {1, &M::SaveRegionsMenu, L"Export &regions"},
    {2, &M::SaveRegions0Menu, L"For common use...", On<&Files::SaveRegions0MenuClick>},
    {2, &M::SaveRegions1Menu, L"For sampler use...", On<&Files::SaveRegions0MenuClick>, {.Tag = 1}},
    {1, &M::SaveDisplayMenu, L"Export &display as...", On<&Files::SaveDisplayMenuClick>},
    {1, &M::LastFilesMenu, L"-Recent projects", nullptr, {.Hidden = true}},
    {0, &M::FormatMenu, L"F&ormat"},
    {1, &M::WAVPropMenu, L"Edit properties...", Tool<TToolId::Properties>, {.Key = L"F2"}},
    {1, nullptr, L"-Precision"},
    {1, &M::WAV16IMenu, L"16Bit int", On<&Edit::WAV16IMenuClick>, {.Group = 1}},
    {1, &M::WAV32FMenu, L"32Bit float", On<&Edit::WAV16IMenuClick>, {.Group = 1}},
    {1, nullptr, L"-Channels"},
    {1, &M::WAVMonoMenu, L"Mono", On<&Edit::WAV16IMenuClick>, {.Group = 2}},
    {1, &M::WAVStereoMenu, L"Stereo", On<&Edit::WAV16IMenuClick>, {.Group = 2}},
    {0, nullptr, L"-"},
    {0, &M::EditMenu, L"&Edit", On<&Edit::EditMenuClick>},
    {1, &M::UndoBackMenu, L"Undo backwards", On<&History::UndoBackMenuClick>, {.Key = L"Ctrl+Alt+Z"}},
    {1, &M::UndoMenu, L"&Undo", On<&History::UndoMenuClick>, {.Key = L"Ctrl+Z"}},
    {1, &M::UndoHistMenu, L"Undo history", On<&History::UndoHistMenuClick>},
    {2, nullptr, L"-Undo history"},
    {1, &M::UndoHistEMixMenu, L"Undo mix (envelope)"},
    {1, &M::UndoHistSMixMenu, L"Undo mix (spectral)"},
    {1, &M::NoAudioUndoMenu, L"Disable undo for large samples", On<&History::NoAudioUndoMenuClick>, {.Check = true}},
    {1, nullptr, L"-"},
    {1, &M::WCutMenu, L"Cu&t", EditMenuItem, {.Tag = ecCut, .Key = L"Ctrl+X"}},
    {1, &M::WCopyMenu, L"&Copy", EditMenuItem, {.Tag = ecCopy, .Key = L"Ctrl+C"}},
    {1, nullptr, L"-"},
    {1, &M::WPasteMenu, L"&Paste insert", EditMenuItem, {.Tag = ecPasteInsert, .Key = L"Ctrl+V"}},
    {1, &M::WRPasteMenu, L"&Paste replace", EditMenuItem, {.Tag = ecPasteReplace, .Key = L"Alt+V"}},
    {1, &M::WMPasteMenu, L"&Paste mix", EditMenuItem, {.Tag = ecPasteMix, .Key = L"Shift+V"}},
    {1, &M::WEMPasteMenu, L"&Paste mix (envelope)", EditMenuItem, {.Tag = ecPasteMixEnvelope, .Key = L"Ctrl+Shift+V"}},
    {1, &M::WSMPasteMenu, L"&Paste mix (spectral)...", EditMenuItem, {.Tag = ecPasteMixSpectral, .Key = L"Ctrl+Alt+V"}},
    {1, &M::WSPasteMenu, L"&Paste stretch...", Tool<TToolId::PasteStretch>, {.Key = L"Ctrl+Shift+T"}},
    {1, &M::WDPasteMenu, L"&Paste replace (drum)...", Tool<TToolId::PasteDrum>, {.Key = L"Shift+T"}},
    {1, nullptr, L"-"},
    {1, &M::WClearMenu, L"Cl&ear", EditMenuItem, {.Tag = ecClear, .Key = L"Shift+Del"}},
    {1, &M::WDelMenu, L"&Delete", EditMenuItem, {.Tag = ecDelete, .Key = L"Del"}},
    {1, &M::WTrimMenu, L"T&rim", EditMenuItem, {.Tag = ecTrim, .Key = L"Ctrl+Del"}},
    {1, &M::DelAfterLoopMenu, L"Delete part after &loop", EditMenuItem, {.Tag = ecDeleteAfterLoop, .Key = L"Alt+Del"}},
    {1, &M::WSilenceMenu, L"&Insert silence", EditMenuItem, {.Tag = ecInsertSilence, .Key = L"Ins"}},
    {1, nullptr, L"-"},
    {1,
     &M::CFEditingMenu,
     L"Click-free (smooth) editing",
     On<&History::NoAudioUndoMenuClick>,
     {.Key = L"C", .Check = true}},
    {0, &M::ToolsMenu, L"&Tools"},
    {1, nullptr, L"-Envelope"},
    {1, &M::CancelVolMapMenu, L"Cancel all envelopes", On<&Curve::CancelVolMapMenuClick>, {.Key = L"Alt+E"}},
    {1, &M::VolMapAddPointsMenu, L"Add points at selection", On<&Curve::VolMapAddPointsMenuClick>, {.Key = L"P"}},
    {1, &M::VolMapAddPointsRMenu, L"Add points at regions", On<&Curve::VolMapAddPointsRMenuClick>},
    {1, &M::VolMapFlipMenu, L"Flip vertically", On<&Curve::FlipMenuClick>},
    {1, &M::VolMapScaleLevelsMenu, L"Scale levels...", Tool<TToolId::ScaleLevels>},
    {1, &M::VolMapNormLevelsMenu, L"Normalize levels", On<&Curve::NormLevelsMenuClick>},
    {1, &M::VolMapDecimateMenu, L"Decimate points...", Tool<TToolId::Decimate>},
    {1, &M::VolMapEnvFilterMenu, L"Filter...", Tool<TToolId::EnvFilter>},
    {1, &M::VolMapSmoothUpMenu, L"Smooth up...", Tool<TToolId::SmoothUp>},
    {1, &M::VolMapMakePointsSmoothMenu, L"Turn all points smooth", On<&Curve::MakePointsSmoothMenuClick>},
    {1, &M::VolMapCreateSeqMenu, L"Create sequence...", Tool<TToolId::CreateSequence>},
    {1, nullptr, L"-Amp"},
    {1, &M::MixVolMapMenu, L"Mixdown amp envelopes", On<&Curve::MixVolMapMenuClick>, {.Key = L"Ctrl+E"}},
    {1, &M::AmpMenu, L"Amp...", Tool<TToolId::Amp>, {.Key = L"Alt+A"}},
    {1, &M::InvertMenu, L"Reverse polarity", WaveMenuItem, {.Tag = wcInvert}},
    {1, &M::NormalizeMenu, L"Normalize", WaveMenuItem, {.Tag = wcNormalize, .Key = L"Ctrl+N"}},
    {1, &M::LossyNormMenu, L"Lossy normalize", WaveMenuItem, {.Tag = wcLossyNormalize}},
    {1, &M::FadeInMenu, L"Fade in", WaveMenuItem, {.Tag = wcFadeIn, .Key = L"Ctrl+F"}},
    {1, &M::FadeOutMenu, L"Fade out", WaveMenuItem, {.Tag = wcFadeOut, .Key = L"Alt+F"}},
    {1, &M::DeclickInMenu, L"Declick in", WaveMenuItem, {.Tag = wcDeclickIn}},
    {1, &M::DeclickOutMenu, L"Declick out", WaveMenuItem, {.Tag = wcDeclickOut}},
    {1, nullptr, L"-Waveform"},
    {1, &M::RemoveDCMenu, L"Center", WaveMenuItem, {.Tag = wcCenter}},
    {1, nullptr, L"-Time"},
    {1, &M::ReverseMenu, L"Reverse", WaveMenuItem, {.Tag = wcReverse, .Key = L"Alt+Left"}},
    {1, &M::StretchMenu, L"Time stretch / pitch shift...", Tool<TToolId::Stretch>, {.Key = L"Alt+T"}},
    {1, &M::DLStretchMenu, L"Drum(loop) stretch...", Tool<TToolId::DrumStretch>, {.Key = L"Ctrl+T"}},
    {1,
     &M::ClawMachineMenu,
     L"Claw machine",
     Tool<TToolId::ClawMachine>,
     {.Key = L"Alt+W", .Hint = L"|Tempo-based period extractor"}},
    {1, &M::ScratchMenu, L"Scratch (envelope)", On<&Edit::ScratchMenuClick>},
    {1, nullptr, L"-Channels"},
    {1, &M::SwapChanMenu, L"Swap channels", WaveMenuItem, {.Tag = wcSwapChannels}},
    {1, &M::LeftToMonoMenu, L"Convert left channel to mono", WaveMenuItem, {.Tag = wcLeftToMono}},
    {1, &M::RightToMonoMenu, L"Convert right channel to mono", WaveMenuItem, {.Tag = wcRightToMono}},
    {1, &M::MonoIfMonoMenu, L"Convert mono signal to mono format", WaveMenuItem, {.Tag = wcMonoIfMono}},
    {1, &M::SynthesisMenu, L"-Synthesis", nullptr, {.Column = true}},
    {1, &M::WGenNoiseMenu, L"Generate noise", EditMenuItem, {.Tag = ecGenerateNoise}},
    {1, nullptr, L"-Scripting"},
    {1, &M::ScriptsMenu, L"Run script"},
    {1, &M::EditScriptMenu, L"Edit last script", On<&TEditorTools::EditScriptMenuClick>},
    {1, nullptr, L"-Noise gating"},
    {1, &M::GetNoiseThresMenu, L"Acquire noise threshold", On<&Edit::GetNoiseThresMenuClick>, {.Key = L"Alt+N"}},
    {1, &M::GateNoiseMenu, L"Gate noise", WaveMenuItem, {.Tag = wcGateNoise}},
    {1, &M::TrimNoiseMenu, L"Trim side noise", WaveMenuItem, {.Tag = wcTrimSideNoise}},
    {1, &M::GateNoiseSliceMenu, L"Trim all noise && slice up", WaveMenuItem, {.Tag = wcTrimNoiseAndSlice}},
    {1, nullptr, L"-Spectral"},
    {1, &M::ReverbMenu, L"Convolution reverb...", Tool<TToolId::Reverb>, {.Key = L"Ctrl+R"}},
    {1, &M::BlurMenu, L"Blur...", Tool<TToolId::Blur>, {.Key = L"Ctrl+B"}},
    {1, &M::EqualizeMenu, L"Equalize...", Tool<TToolId::Equalize>, {.Key = L"Ctrl+Q"}},
    {1, &M::DenoisePrintMenu, L"Acquire noise profile", Tool<TToolId::AcquireNoise>, {.Key = L"Alt+U", .Hidden = true}},
    {1, &M::DenoiseMenu, L"Clean up (denoise)...", Tool<TToolId::Denoise>, {.Key = L"Ctrl+U", .Hidden = true}},
    {1, &M::SpecMatchMenu, L"Match spectrum...", nullptr, {.Key = L"Ctrl+M", .Hidden = true}},
    {1, &M::RegionsSepMenu, L"-Regions"},
    {1, &M::NormalizeRegionsMenu, L"Normalize all regions", On<&Region::NormalizeRegionsMenuClick>},
    {1, &M::DeclickInRegionsMenu, L"Declick in all regions", On<&Region::DeclickInRegionsMenuClick>},
    {1, &M::DeclickOutRegionsMenu, L"Declick out all regions", On<&Region::DeclickInRegionsMenuClick>, {.Tag = 1}},
    {1, &M::PerfectRegionsMenu, L"Perfect all regions", On<&Region::DeclickInRegionsMenuClick>, {.Tag = 2}},
    {1, &M::LoopToolMenu, L"Tune loop...", Tool<TToolId::LoopTuner>, {.Key = L"Ctrl+L"}},
    {0, &M::RegionsMenu, L"&Regions"},
    {1, &M::AddRgnMenu, L"Add region...", On<&Region::AddRgnMenuClick>, {.Key = L"Alt+M"}},
    {1, &M::AddMarkerMenu, L"Add marker...", On<&Region::AddRgnMenuClick>, {.Tag = 1, .Key = L"M"}},
    {1, &M::AddLoopMenu, L"Set loop", On<&Region::AddRgnMenuClick>, {.Tag = 2, .Key = L"Alt+L"}},
    {1, &M::AddDownbeatMenu, L"Set first downbeat", On<&Region::AddDownbeatMenuClick>},
    {1, nullptr, L"-"},
    {1, &M::DelRegionsMenu, L"Delete", On<&Region::DelRegionsMenuClick>, {.Key = L"Ctrl+Shift+Del"}},
    {1, &M::RenameRegionsMenu, L"Rename all...", On<&Region::RenameRegionsMenuClick>, {.Key = L"Ctrl+F2"}},
    {1,
     &M::QuickRenameRegionsMenu,
     L"Quick rename all...",
     On<&Region::RenameRegionsMenuClick>,
     {.Tag = 1, .Key = L"Alt+F2"}},
    {1, &M::AutoRenameRegionsMenu, L"Auto rename all", On<&Region::AutoRenameRegionsMenuClick>},
    {1, &M::AssignRegionsMenu, L"Assign trigger notes to all...", On<&Region::AssignRegionsMenuClick>},
    {1, &M::RegionsToMenu, L"Assign all to"},
    {2, &M::RegionsToBWMenu, L"Whole &keyboard", On<&Region::RegionsToWMenuClick>},
    {2, &M::RegionsToWMenu, L"&White notes", On<&Region::RegionsToWMenuClick>, {.Tag = 1}},
    {2, &M::RegionsToBMenu, L"&Black notes", On<&Region::RegionsToWMenuClick>, {.Tag = 2}},
    {2, &M::RegionsToDMenu, L"&Default / none", On<&Region::RegionsToWMenuClick>, {.Tag = 3}},
    {2, &M::RegionsToC5Menu, L"&C5", On<&Region::RegionsToWMenuClick>, {.Tag = 4}},
    {2, nullptr, L"-"},
    {2, &M::RegionsToMPCMenu, L"&MPC pads", On<&Region::RegionsToWMenuClick>, {.Tag = 5}},
    {2, &M::RegionsToTFMenu, L"&Trigger Finger pads", On<&Region::RegionsToWMenuClick>, {.Tag = 6}},
    {2, &M::RegionsToPKMenu, L"&padKontrol pads", On<&Region::RegionsToWMenuClick>, {.Tag = 7}},
    {1, nullptr, L"-Detection"},
    {1, &M::AutoSliceMenu, L"Auto-slice"},
    {2, &M::AutoRoughMenu, L"&Dull auto-slicing", On<&Region::AutoRoughMenuClick>},
    {2, &M::AutoMediumMenu, L"&Medium auto-slicing", On<&Region::AutoRoughMenuClick>, {.Tag = 1, .Key = L"Alt+S"}},
    {2, &M::AutoSharpMenu, L"&Sharp auto-slicing", On<&Region::AutoRoughMenuClick>, {.Tag = 2}},
    {2, nullptr, L"-"},
    {2,
     &M::GridSmallMenu,
     L"Small grid-slicing",
     On<&Region::GridSmallMenuClick>,
     {.Hint = L"Put markers at small grid lines"}},
    {2,
     &M::GridMediumMenu,
     L"Medium grid-slicing",
     On<&Region::GridSmallMenuClick>,
     {.Tag = 1, .Hint = L"Put markers at medium grid lines"}},
    {2,
     &M::GridLargeMenu,
     L"Large grid-slicing",
     On<&Region::GridSmallMenuClick>,
     {.Tag = 2, .Hint = L"Put markers at large grid lines"}},
    {1, &M::BeatDetectMenu, L"Detect beats", On<&Region::BeatDetectMenuClick>},
    {1, &M::PitchSliceMenu, L"Detect pitch regions", On<&Region::PitchSliceMenuClick>},
    {1,
     &M::ZXCheckRegionsMenu,
     L"Zero-cross check all regions",
     On<&Region::ZXCheckRegionsMenuClick>,
     {.Hint = L"Move markers to their nearest zero-crossing"}},
    {1, nullptr, L"-"},
    {1, &M::LockRegionsMenu, L"Freeze all", On<&Options::LockRegionsMenuClick>, {.Check = true}},
    {0, nullptr, L"-"},
    {0, &M::ViewMenu, L"&View"},
    {1, nullptr, L"-Audio"},
    {1, &M::ViewSpecMenu, L"Spectrum", On<&Options::ViewSpecMenuClick>, {.Key = L"S", .Check = true}},
    {1, &M::ViewDualMenu, L"Dual view", On<&Options::ViewDualMenuClick>, {.Check = true}},
    {1, &M::DisSetMenu, L"Display settings"},
    {2, nullptr, L"-Waveform display"},
    {2, &M::ScopeFancyMenu, L"Fancy mode", On<&Options::ScopeFancyMenuClick>, {.Check = true}},
    {2, nullptr, L"-Channels"},
    {2, &M::ScopeChan0Menu, L"Mono", On<&Options::ScopeChan0MenuClick>, {.Group = 2}},
    {2, &M::ScopeChan1Menu, L"Multichannel", On<&Options::ScopeChan0MenuClick>, {.Tag = 1, .Group = 2}},
    {2, &M::ScopeChan2Menu, L"Left", On<&Options::ScopeChan0MenuClick>, {.Tag = 2, .Group = 2}},
    {2, &M::ScopeChan3Menu, L"Right", On<&Options::ScopeChan0MenuClick>, {.Tag = 3, .Group = 2}},
    {2, &M::SpectrumMaxResMenu, L"-Spectrum precision", nullptr, {.Column = true}},
    {2, nullptr, L"64 bands", On<&Options::N16bands7Click>, {.Tag = 64, .Group = 1}},
    {2, nullptr, L"128 bands", On<&Options::N16bands7Click>, {.Tag = 128, .Group = 1}},
    {2, nullptr, L"256 bands", On<&Options::N16bands7Click>, {.Tag = 256, .Group = 1}},
    {2, nullptr, L"512 bands", On<&Options::N16bands7Click>, {.Tag = 512, .Group = 1}},
    {2, nullptr, L"1024 bands", On<&Options::N16bands7Click>, {.Tag = 1024, .Group = 1}},
    {2, nullptr, L"2048 bands", On<&Options::N16bands7Click>, {.Tag = 2048, .Group = 1}},
    {2, nullptr, L"4096 bands", On<&Options::N16bands7Click>, {.Tag = 4096, .Group = 1}},
    {2, nullptr, L"8192 bands", On<&Options::N16bands7Click>, {.Tag = 8192, .Group = 1}},
    {2, nullptr, L"-Settings"},
    {2, &M::SpecNatScaleMenu, L"Natural scale", On<&Options::SpecNatScaleMenuClick>, {.Key = L"N", .Check = true}},
    {2, &M::SpecNatWeightMenu, L"Natural weighting", On<&Options::SpecNatScaleMenuClick>, {.Key = L"W", .Check = true}},
    {2,
     &M::SpecReassignedMenu,
     L"Enhanced frequency",
     On<&Options::SpecNatScaleMenuClick>,
     {.Key = L"F", .Check = true}},
    {2, &M::SpecEnhancedTimeMenu, L"Enhanced time", On<&Options::SpecNatScaleMenuClick>, {.Key = L"T", .Check = true}},
    {2, nullptr, L"-Quality"},
    {2, &M::SpecDraftMenu, L"Draft", On<&Options::SpecDraftMenuClick>, {.Check = true}},
    {1, nullptr, L"-Regions"},
    {1, &M::ViewRegionsMenu, L"Regions", On<&Options::ViewScrollerAboveMenuClick>, {.Check = true}},
    {1, &M::ViewLoopMenu, L"Loop", On<&Options::ViewScrollerAboveMenuClick>, {.Check = true}},
    {1, nullptr, L"-Time"},
    {1, &M::TimeFormatMenu, L"Time format"},
    {2, &M::TFSMenu, L"Samples", On<&View::TFSMenuClick>, {.Group = 1}},
    {2, &M::TFMMenu, L"Minute : Second : Millisecond", On<&View::TFSMenuClick>, {.Tag = 1, .Group = 1}},
    {2, &M::TFBMenu, L"Bar : Beat : Tick", On<&View::TFSMenuClick>, {.Tag = 2, .Group = 1}},
    {2, &M::TFAMenu, L"Auto", On<&View::TFSMenuClick>, {.Tag = -1, .Group = 1}},
    {1, nullptr, L"-Misc"},
    {1, &M::ViewScrollerAboveMenu, L"Scroller above", On<&Options::ViewScrollerAboveMenuClick>, {.Check = true}},
    {1, &M::ViewGradientMenu, L"Background gradient", On<&Options::ViewGradientMenuClick>, {.Check = true}},
    {1, &M::InvGridMenu, L"Invert grid", On<&Options::ViewGradientMenuClick>, {.Check = true}},
    {0, &M::SnapMenu, L"&Snap", On<&Options::SnapMenuClick>},
    {1, &M::SnapGridMenu, L"Snap to grid", On<&Options::SnapZCMenuClick>, {.Key = L"1"}},
    {1, &M::SnapMarkersMenu, L"Snap to regions", On<&Options::SnapZCMenuClick>, {.Tag = 1, .Key = L"2"}},
    {1, &M::SnapSamplesMenu, L"Snap to samples", On<&Options::SnapZCMenuClick>, {.Tag = 2, .Key = L"3"}},
    {1, &M::SnapZCMenu, L"Snap to zero-crossing", On<&Options::SnapZCMenuClick>, {.Tag = 3, .Key = L"4"}},
    {1,
     &M::SnapPeriodMenu,
     L"Snap to pitch period",
     On<&Options::SnapZCMenuClick>,
     {.Tag = 4, .Key = L"5", .Hint = L"|Set pitch in sample properties"}},
    {0, &M::SelectMenu, L"Se&lect"},
    {1, &M::DeselMenu, L"Deselect", On<&Edit::DeselMenuClick>, {.Key = L"Up"}},
    {1, &M::SelLeftMenu, L"Select before current selection", On<&Frame::SelLeftMenuClick>},
    {1, &M::SelRightMenu, L"Select after current selection", On<&Frame::SelLeftMenuClick>, {.Tag = 1}},
    {1, &M::SelZoomMenu, L"Select zoomed part", On<&Edit::SelZoomMenuClick>, {.Key = L"Ctrl+A"}},
    {1, nullptr, L"-"},
    {1,
     &M::SelPrevRegionMenu,
     L"Select previous region",
     On<&Frame::SelPrevRegionMenuClick>,
     {.Tag = -1, .Key = L"Left"}},
    {1, &M::SelNextRegionMenu, L"Select next region", On<&Frame::SelPrevRegionMenuClick>, {.Tag = 1, .Key = L"Right"}},
    {0, &M::ZoomMenu, L"&Zoom"},
    {1, &M::ZoomInMenu, L"Zoom in", On<&View::ZoomCommand>, {.Key = L"PgUp"}},
    {1, &M::ZoomOutMenu, L"Zoom out", On<&View::ZoomCommand>, {.Tag = 1, .Key = L"PgDn"}},
    {1, &M::ZoomOutFullMenu, L"Zoom out full", On<&View::ZoomCommand>, {.Tag = 2, .Key = L"Home"}},
    {1, nullptr, L"-"},
    {1, &M::ZoomSelMenu, L"Zoom on selection", On<&View::ZoomCommand>, {.Tag = 3, .Key = L"End"}},
    {1, &M::ZoomLSelMenu, L"Zoom on left of selection", On<&View::ZoomCommand>, {.Tag = 4, .Key = L"Ctrl+Left"}},
    {1, &M::ZoomRSelMenu, L"Zoom on right of selection", On<&View::ZoomCommand>, {.Tag = 5, .Key = L"Ctrl+Right"}},
};

// A flat menu: each line has level 0, and the second column starts at the "-Tools" heading.
// Several commands also stand in the main menu's Tools menu as items of their own, such as
// FlipMenu and VolMapFlipMenu. Each pair shares a handler but not its state, so enabling or
// renaming one leaves the other as it was. ToolsEndSepMenu starts hidden, until
// UpdateMenuUndoItems finds a view with a background.
constexpr TMenuLine envelopeMenu[] = {
    {0, nullptr, L"-State"},
    {0, &M::OpenMenu, L"&Open state file...", On<&Files::OpenMenuClick>},
    {0, &M::SaveMenu, L"&Save state file...", On<&Files::SaveMenuClick>},
    {0, &M::EnvResetSepMenu, L"-"},
    {0, &M::EnvResetMenu, L"Reset", On<&Curve::EnvResetMenuClick>},
    {0, &M::EnvSmoothResetMenu, L"Prepare for smooth editing", On<&Curve::EnvSmoothResetMenuClick>},
    {0, nullptr, L"-"},
    {0, &M::CopyMenu, L"&Copy state", On<&Files::CopyMenuClick>},
    {0, &M::PasteMenu, L"&Paste state", On<&Files::PasteMenuClick>},
    {0, &M::UndoSepMenu, L"-Undo"},
    {0, &M::LFOSepMenu, L"-Flags"},
    {0, &M::LFOBipolarTensionMenu, L"Bipolar LFO tension", On<&Curve::LFOBipolarTensionMenuClick>, {.Check = true}},
    {0, &M::LFOFrozenMenu, L"Frozen LFO", On<&Curve::LFOFrozenMenuClick>, {.Check = true}},
    {0, &M::ToolsSepMenu, L"-Tools", nullptr, {.Column = true}},
    {0, &M::MakeAllLoopMenu, L"Make all loop", On<&Curve::MakeAllLoopMenuClick>},
    {0, &M::InsPointAtMarkerMenu, L"&Insert point(s) at marker(s)", On<&Curve::InsPointAtMarkerMenuClick>},
    {0, &M::FlipMenu, L"&Flip vertically", On<&Curve::FlipMenuClick>},
    {0, &M::ScaleLevelsMenu, L"Scale &levels...", Tool<TToolId::ScaleLevels>},
    {0, &M::NormLevelsMenu, L"&Normalize levels", On<&Curve::NormLevelsMenuClick>},
    {0, &M::DecimateMenu, L"&Decimate points...", Tool<TToolId::Decimate>},
    {0, &M::EnvFilterMenu, L"Filte&r...", Tool<TToolId::EnvFilter>},
    {0, &M::SmoothUpMenu, L"S&mooth up...", Tool<TToolId::SmoothUp>},
    {0, &M::SmoothUpAMenu, L"Smoo&th up abrupt changes", On<&Curve::SmoothUpAMenuClick>},
    {0, &M::MakePointsSmoothMenu, L"Turn all points smoot&h", On<&Curve::MakePointsSmoothMenuClick>},
    {0, &M::CreateSeqMenu, L"Create se&quence...", Tool<TToolId::CreateSequence>},
    {0, &M::AnalyzeMenu, L"&Analyze audio file...", On<&TEditorDrops::AnalyzeMenuClick>},
    {0, &M::ToolsEndSepMenu, L"-View", nullptr, {.Hidden = true}},
};

// The curve items are arranged for the reader and not by number: "Hold" with Tag 2 and "Smooth"
// with Tag 10 come before "Single curve" with Tag 0. Code that looks for a kind has to go by the
// Tag and not by the position. Neither these items nor the arpeggiator ones have a group, so a
// click doesn't move a mark between them. The three ADSR items have marks that turn round
// independently of each other.
constexpr TMenuLine pointMenu[] = {
    {0, &M::PointSepMenu, L"-Point"},
    {0, &M::PtDeleteMenu, L"&Delete", On<&Curve::PtDeleteMenuClick>},
    {0, &M::PtSepModeMenu, L"-Mode"},
    {0, &M::PtCurve2Menu, L"Hold", On<&Curve::PtCurve0MenuClick>, {.Tag = 2}},
    {0, &M::PtCurve10Menu, L"Smooth", On<&Curve::PtCurve0MenuClick>, {.Tag = 10}},
    {0, &M::PtCurve0Menu, L"Single curve", On<&Curve::PtCurve0MenuClick>},
    {0, &M::PtCurve7Menu, L"Single curve 2", On<&Curve::PtCurve0MenuClick>, {.Tag = 7}},
    {0, &M::PtCurve11Menu, L"Single curve 3", On<&Curve::PtCurve0MenuClick>, {.Tag = 11}},
    {0, &M::PtCurve1Menu, L"Double curve", On<&Curve::PtCurve0MenuClick>, {.Tag = 1}},
    {0, &M::PtCurve8Menu, L"Double curve 2", On<&Curve::PtCurve0MenuClick>, {.Tag = 8}},
    {0, &M::PtCurve12Menu, L"Double curve 3", On<&Curve::PtCurve0MenuClick>, {.Tag = 12}},
    {0, &M::PtCurve9Menu, L"Half sine", On<&Curve::PtCurve0MenuClick>, {.Tag = 9}},
    {0, &M::PtCurve3Menu, L"Stairs", On<&Curve::PtCurve0MenuClick>, {.Tag = 3}},
    {0, &M::PtCurve4Menu, L"Smooth stairs", On<&Curve::PtCurve0MenuClick>, {.Tag = 4}},
    {0, &M::PtCurve5Menu, L"Pulse", On<&Curve::PtCurve0MenuClick>, {.Tag = 5}},
    {0, &M::PtCurve6Menu, L"Wave", On<&Curve::PtCurve0MenuClick>, {.Tag = 6}},
    {0, &M::PtSepArpMenu, L"-Arpeggiator break", nullptr, {.Column = true}},
    {0, &M::PtArpNoneMenu, L"None", On<&Curve::PtArpNextMenuClick>},
    {0, &M::PtArpPrevMenu, L"Previous", On<&Curve::PtArpNextMenuClick>, {.Tag = 1}},
    {0, &M::PtArpSusMenu, L"Same", On<&Curve::PtArpNextMenuClick>, {.Tag = 2}},
    {0, &M::PtArpNextMenu, L"Next", On<&Curve::PtArpNextMenuClick>, {.Tag = 3}},
    {0, &M::PtSep2Menu, L"-ADSR section"},
    {0, &M::PtDecMenu, L"Decay", On<&Curve::PtSusMenuClick>, {.Check = true}},
    {0, &M::PtSusLoopMenu, L"Loop start", On<&Curve::PtSusMenuClick>, {.Tag = 1, .Check = true}},
    {0, &M::PtSusMenu, L"Sustain / loop end", On<&Curve::PtSusMenuClick>, {.Tag = 2, .Check = true}},
    {0, &M::PtSep3Menu, L"-"},
    {0, &M::PtCopyValueMenu, L"&Copy value", On<&Curve::PtCopyValueMenuClick>},
    {0, &M::PtPasteValueMenu, L"&Paste value", On<&Curve::PtPasteValueMenuClick>},
    {0, &M::PtTypeInValueMenu, L"&Type in value...", On<&Curve::PtTypeInValueMenuClick>},
};

// The first two lines are created as bare separators, and their members allow a caption to be set
// later. "Kick" to "Perc" share one handler and have no Tag, so it can tell them apart just by the
// item that sent the click. The two "Cancel all" items also share a handler, one below the names
// and one below the trigger notes. The fixed choices of a trigger note have negative Tags, -1 and
// -2.
constexpr TMenuLine regionMenu[] = {
    {0, &M::RgnNameMenu, L"-"},
    {0, &M::RgnInfoMenu, L"-"},
    {0, &M::RgnDelMenu, L"Delete", On<&Region::RgnDelMenuClick>},
    {0, &M::RgnCloneMenu, L"Clone as region", On<&Region::RgnCloneMenuClick>},
    {0, &M::RgnChangeMenu, L"Turn into marker", On<&Region::RgnChangeMenuClick>},
    {0, nullptr, L"-"},
    {0, &M::RgnSetNameMenu, L"Rename...", On<&Region::RgnSetNameMenuClick>},
    {0, &M::RgnQuickSetNameMenu, L"Quick rename", On<&Region::RgnQuickSetNameMenuClick>},
    {1, &M::RgnQName1Menu, L"&Kick", On<&Region::RgnQName1MenuClick>},
    {1, &M::RgnQName2Menu, L"&Snare", On<&Region::RgnQName1MenuClick>},
    {1, &M::RgnQName3Menu, L"&HiHat", On<&Region::RgnQName1MenuClick>},
    {1, &M::RgnQName4Menu, L"&Perc", On<&Region::RgnQName1MenuClick>},
    {1, &M::RgnQSetNameCancelSepMenu, L"-"},
    {1, &M::RgnQSetNameCancelMenu, L"Cancel all", On<&Region::RgnQSetNameCancelMenuClick>},
    {0, &M::RgnSetHintMenu, L"Set info...", On<&Region::RgnSetNameMenuClick>, {.Tag = 1}},
    {0, &M::SetLoopTypeMenu, L"Loop type"},
    {1, &M::LoopNMenu, L"Normal", On<&Region::LoopNMenuClick>},
    {1, &M::LoopPPMenu, L"Ping pong", On<&Region::LoopNMenuClick>, {.Tag = 1}},
    {0, &M::SetRegionTypeMenu, L"Purpose"},
    {1, nullptr, L"Basic", On<&Region::SetRegionType0MenuClick>},
    {1, nullptr, L"Beat", On<&Region::SetRegionType0MenuClick>, {.Tag = 1}},
    {1, nullptr, L"Downbeat", On<&Region::SetRegionType0MenuClick>, {.Tag = 2}},
    {1, nullptr, L"CD track", On<&Region::SetRegionType0MenuClick>, {.Tag = 3}},
    {1, nullptr, L"CD index", On<&Region::SetRegionType0MenuClick>, {.Tag = 4}},
    {1, nullptr, L"Single cycle", On<&Region::SetRegionType0MenuClick>, {.Tag = 5}},
    {0, &M::RgnSetNoteMenu, L"Trigger note", On<&Region::RgnSetNoteMenuClick>},
    {1, &M::DefaultNoteMenu, L"Default / none", On<&Region::DefaultNoteMenuClick>, {.Tag = -1}},
    {1, &M::LastHitNoteMenu, L"Last hit", On<&Region::DefaultNoteMenuClick>, {.Tag = -2}},
    {1, &M::RgnSetNoteCancelSepMenu, L"-"},
    {1, &M::RgnSetNoteCancelMenu, L"Cancel all", On<&Region::RgnQSetNameCancelMenuClick>},
    {0, nullptr, L"-"},
    {0, &M::RgnSelMenu, L"Select", On<&Region::RgnSelMenuClick>},
    {0, &M::RgnZoomMenu, L"Zoom on", On<&Region::RgnZoomMenuClick>},
};

// A popup menu that decides, before a shortcut runs its command, whether this is a good moment for
// it. All four menus that Build makes are of this class, though the rule matters for the main
// menu, whose table has the shortcuts. Clicks on an item don't pass through here.
class TEditorMenu : public TQuickPopupMenu {
public:
    // Not owned. Build sets it right after creating the menu, and it has to be set before the
    // first shortcut arrives, because CanRun reads the items to compare with through it.
    const TEditorMenuItems* Menus = nullptr;

    // Answers true without asking the base class when the key belongs to an item that may not run
    // now: the key then counts as dealt with, and nothing happens. Keys of no item, and those that
    // may run, go on to the base class. With Del held down, the first message deletes and the
    // repeated ones end here.
    bool IsShortCut(TMessage& key) override {
        const TMenuItem* const item = FindItem(::ShortCut(LOWORD(key.WParam), KeyDataToShiftState(key.LParam)));
        // Windows tells in the message itself whether the key was already down before it, so there
        // is no state to keep between two calls.
        const bool isRepeated = WasKeyDown(key.LParam);
        return (item && !CanRun(*item, isRepeated)) || TQuickPopupMenu::IsShortCut(key);
    }

private:
    // Held down a moment too long, a key would delete everything and then push it out of the history. And a drag would
    // go on with whatever is now in the place of what it holds.
    bool CanRun(const TMenuItem& item, bool isRepeated) const {
        // Moving about is allowed while a key repeats and during a drag: PgUp held down keeps
        // zooming in, and Right goes on from region to region. The test looks at the direct
        // parent, so an item placed in a further sub-menu of Zoom or Select would fall under the
        // stricter rule below.
        if (item.Parent() == Menus->ZoomMenu || item.Parent() == Menus->SelectMenu) return true;
        // Two conditions for all other commands. While a control has captured the mouse, none of
        // them runs, "Undo backwards" included. Without a capture, a repeated key is refused
        // except for that one item, so holding Ctrl+Alt+Z goes back step by step, while holding
        // Ctrl+Z counts once.
        return !GetCaptureControl() && (!isRepeated || &item == Menus->UndoBackMenu);
    }
};

// Turns a table into items in one pass, keeping in parents the item under which a line of each
// level belongs. "File" has level 0 and becomes parents[1]; "Export regions" below it has level 1
// and becomes parents[2]; "For common use..." has level 2 and is added there. The next line of
// level 0, "Format", takes over parents[1]. parents[2] is not cleared at that point, so a line of
// level 2 right after it would still land in the File menu.
void AddItems(TMEnvEditor& editor, TQuickPopupMenu* menu, std::span<const TMenuLine> lines) {
    TMenuItem* parents[3] = {menu->Items()};
    for (const TMenuLine& line : lines) {
        const TDetails& more = line.Details;
        // A line without a handler function gets an empty event. For the others the function is
        // called here, once, and the event it returns stays bound to the same part for as long as
        // the item keeps it.
        TQuickMenuItem* const item = AddQuickMenuItem(parents[line.Level], -1, line.Caption,
                                                      line.OnClick ? line.OnClick(editor) : TNotifyEvent());
        item->Tag = more.Tag;
        item->ShortCut = TextToShortCut(more.Key);
        // Group members take part as well, so both kinds of item have their new mark by the time
        // their handler reads it. Lines with neither setting keep their mark until code changes
        // it.
        item->AutoCheck = more.Check || more.Group;
        item->RadioItem = more.Group;
        item->GroupIndex = more.Group;
        item->Break = more.Column ? mbBarBreak : mbNone;
        item->SetVisible(!more.Hidden);
        item->Hint = more.Hint;
        // Separators and headings count as enabled although they do nothing. For other lines this
        // is the starting state; the main menu's popup handler later changes many of them through
        // Enable, which applies the same rule about handlers.
        item->SetEnabled(item->OnClick || item->IsLine());
        // "Export regions" has no handler and was disabled when its own line was read; its first
        // sub-item enables it again here. "Run script" has no lines below it, so it stays disabled
        // until something fills it and ShowOptions runs.
        parents[line.Level]->SetEnabled(true);  // a sub-menu
        // parents has three entries, so an item of level 2 can't be remembered as a parent: its
        // place would be past the end of the array.
        if (line.Level < 2) parents[line.Level + 1] = item;
        // Stores the item in the editor's Menus and not through a parameter. That pointer must
        // therefore already be set when Build runs, which rules out calling Build from the
        // constructor of TEditorMenus.
        if (line.Item) editor.Menus.get()->*line.Item = item;
    }
}

}  // namespace

// Creates the four menus and connects what happens when they open. The parts of the editor must
// exist before this runs, as the items and the popup events are bound to them here. Each menu has
// its opening prepared by the part that knows its subject: this class for the main menu, Envelopes
// for those of the envelope and the point, Regions for that of the region.
void TEditorMenus::Build() {
    const auto make = [this](const wchar_t* name, std::span<const TMenuLine> lines) {
        // The editor is passed as the owner, so the raw pointers kept in the members need no
        // delete.
        auto* const menu = Make<TEditorMenu>(&Editor, name);
        menu->Menus = this;
        AddItems(Editor, menu, lines);
        return menu;
    };
    // The items of a menu exist from here on. The lines below that change UndoBackMenu, the two
    // denoise items and SynthesisMenu rely on it: before this call those members are null.
    WAVOptionsMenu = make(L"WAVOptionsMenu", mainMenu);
    WAVOptionsMenu->OnPopup = Bind<&TEditorMenus::WAVOptionsMenuPopup>(this);
    WAVOptionsMenu->OnOpenWindow = Bind<&TEditorMenus::WAVOptionsMenuOpenWindow>(this);
    UndoBackMenu->Flags += qmfClickIfInvisible;  // at the newest state it isn't seen, and undoes the last step
    // The table hides both items, and ShowOptions shows them when the tool is installed. With the
    // flag, Alt+U and Ctrl+U don't depend on whether the item can be seen.
    for (TQuickMenuItem* const item : {DenoiseMenu, DenoisePrintMenu}) item->Flags += qmfClickIfInvisible;
    // On a low screen the menu has to break where there is room left.
    if (Screen->Height() < Editor.Metrics().Scale(700)) SynthesisMenu->Break = mbNone;
    // No window event is connected for this menu, unlike the other three, so its window opens
    // without a handler of the editor to colour it.
    EnvOptionsMenu = make(L"EnvOptionsMenu", envelopeMenu);
    EnvOptionsMenu->OnPopup = Bind<&TEnvelopeCommands::EnvOptionsMenuPopup>(Editor.Envelopes.get());
    PointMenu = make(L"PointMenu", pointMenu);
    PointMenu->OnPopup = Bind<&TEnvelopeCommands::PointMenuPopup>(Editor.Envelopes.get());
    PointMenu->OnOpenWindow = Bind<&TEnvelopeCommands::PointMenuOpenWindow>(Editor.Envelopes.get());
    RegionMenu = make(L"RegionMenu", regionMenu);
    RegionMenu->OnPopup = Bind<&TEditorRegions::RegionMenuPopup>(Editor.Regions.get());
    RegionMenu->OnOpenWindow = Bind<&TEditorRegions::RegionMenuOpenWindow>(Editor.Regions.get());
}
