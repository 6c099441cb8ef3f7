#include "tools/Units.h"

#include "editor/EditorTools.h"
#include "tools/AmpForm.h"
#include "tools/BlurForm.h"
#include "tools/ClawForm.h"
#include "tools/ConvolutionReverbForm.h"
#include "tools/DenoiseForm.h"
#include "tools/DrumStretchForm.h"
#include "tools/EqualizerForm.h"
#include "tools/LoopTunerForm.h"
#include "tools/PointToolForms.h"
#include "tools/PropertiesForm.h"
#include "tools/scripts/ScriptTool.h"
#include "tools/SequenceForm.h"
#include "tools/StretchForm.h"

// Every dialog that the editor can open; each row brings its menu command to life.
static constexpr TEditorTool table[] = {
    {TToolId::Properties, TToolNeeds::Sample, true, EditSampleProperties},
    {TToolId::Amp, TToolNeeds::Frames, true, ShowTool<TMEAmpToolForm>},
    {TToolId::Stretch, TToolNeeds::Frames, true, ShowTool<TMEStretchToolForm>},
    {TToolId::PasteStretch, TToolNeeds::ClipboardAudio, true, ShowPasteStretch},
    {TToolId::DrumStretch, TToolNeeds::Frames, true, ShowTool<TMEDrumStretchToolForm>},
    {TToolId::PasteDrum, TToolNeeds::ClipboardAudio, true, ShowPasteDrum},
    {TToolId::ClawMachine, TToolNeeds::Frames, true, ShowTool<TMEClawToolForm>},
    {TToolId::Blur, TToolNeeds::Frames, true, ShowTool<TMEBlurToolForm>},
    {TToolId::Reverb, TToolNeeds::Frames, true, ShowTool<TMEReverbToolForm>},
    {TToolId::Equalize, TToolNeeds::Frames, true, ShowTool<TMEEQToolForm>},
    {TToolId::Denoise, TToolNeeds::Frames, true, ShowTool<TMEDenoiseToolForm>, TARPlugin::IsInstalled},
    {TToolId::AcquireNoise, TToolNeeds::Frames, true, AcquireNoise, TARPlugin::IsInstalled},
    {TToolId::LoopTuner, TToolNeeds::Frames, true, RunLoopTuner},
    {TToolId::ScaleLevels, TToolNeeds::Envelope, false, ShowTool<TMEScaleToolForm>},
    {TToolId::Decimate, TToolNeeds::Envelope, false, ShowTool<TMEDecimateToolForm>},
    {TToolId::SmoothUp, TToolNeeds::Envelope, false, ShowTool<TMESmoothToolForm>},
    {TToolId::EnvFilter, TToolNeeds::Envelope, false, ShowTool<TMEEnvFilterToolForm>},
    {TToolId::CreateSequence, TToolNeeds::Envelope, false, ShowTool<TMEArpToolForm>},
};

TUnitTable ToolUnits() {
    static constexpr TUnit units[] = {
        {[] { EditorToolTable = table; }, nullptr},
        {nullptr, StopBlur},
        {nullptr, StopDenoise},
        {nullptr, StopEnvFilter},
        {[] { FitIntoSelection = FitDroppedLoop; }, nullptr},
        {[] { RunEditorScript = scripting::RunEditorScript; }, nullptr},
        {StartEqualizer, StopEqualizer},
        {nullptr, StopConvolutionReverb},
    };
    return units;
}
