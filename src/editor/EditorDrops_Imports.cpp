// Curves made from audio and from scores.
#include <algorithm>

#include "core/WinTools.h"
#include "editor/EditorDrops.h"
#include "editor/EditorParts.h"
#include "formats/MIDIFileParser.h"
#include "formats/SmpLoader.h"
#include "sample/WAVEnvelope.h"
#include "ui/forms/FavOpenDialog.h"

void TEditorDrops::AnalyzeMenuClick(TObject*) {
    if (!Editor.Envelope) return;
    const TOwned<TFavOpenDialog> dialog(Create<TFavOpenDialog>(nullptr));
    OfferSampleFiles(*dialog);
    if (RunFavoriteDialog(Editor, *dialog, Favorites)) ImportAudioEnvelope(dialog->FileName);
}

bool TEditorDrops::ImportAudioEnvelope(const String& fileName) {
    if (!Editor.Envelope) return false;
    const TWaitCursor wait;
    TWAVSample sample;
    const TLoadResult result = LoadSampleFile(sample, fileName);
    if (result != lrOk) {
        Editor.SetStatusText(LoadFailure(result));
        return false;
    }
    const std::unique_ptr<TCustomMEnvelope> curve = Editor.Envelope->Clone();
    constexpr double shortSound = 50;  // ms: a shape rather than a sound, taken as it is
    if (sample.FramesToMs(sample.Length) < shortSound)
        EnvelopeFromSample(*curve, sample, 0, 0, TCustomMEnvelope::loKeepBelowFull | TCustomMEnvelope::loBipolar);
    else
        EnvelopeFromSample(*curve, sample, 5, 150, 0);
    Editor.Undo->SaveEnvUndo(L"analyze audio file");
    Editor.Files->ReplaceCurve(*curve);
    Editor.SetStatusText({});
    return true;
}

// ---- Scores

// A beat is half a second where ticks are parts of a film's frames.
static double TicksPerBeat(int division) {
    if (!(division & 0x8000)) return std::max(division, 1);
    const int frames = 0x100 - (division >> 8), ticks = std::max(division & 0xFF, 1);
    return (frames == 29 ? 29.97 : frames) * ticks / 2;
}

// Notes of the first channel as steps of pitch, or as peaks.
void CurveFromScore(TCustomMEnvelope& curve, const TMidiTrack& track, int division, bool asPitch) {
    const double ticksPerBeat = TicksPerBeat(division);
    curve.ClearPoints();
    curve.ClearMarkers();
    for (int i = 0; i < track.EventCount(); i++) {
        const auto* const note = dynamic_cast<const TChannelEvent*>(&track.GetEvent(i));
        if (!note || (note->Status & 0xF0) != 0x90 || note->Channel != 0 || note->Data2 == 0) continue;
        const double time = note->Time / ticksPerBeat;
        if (asPitch) {
            const double level = (note->Data1 - 60) / 120.0 + 0.5;
            const int point =
                curve.InsertPoint(time, float(std::clamp(level, curve.MinValue, curve.MaxValue)), 0, false);
            curve.Points[size_t(point)].Shape = esHold;
        } else {
            if (time > 0) curve.InsertPoint(time, 0, 0, false);
            curve.InsertPoint(time, 1, 0, false);
        }
    }
    if (!curve.Count()) curve.Clear();
    if (curve.Points.front().Delta > 0)
        curve.Points.insert(curve.Points.begin(), TMEnvPoint{.Value = float(curve.DefaultValue())});
    curve.SettingsFlags |= TCustomMEnvelope::esfTempoTime | TCustomMEnvelope::esfGlobal;
    curve.RemoveRedundantPoints();
    curve.Prepare();
}

bool TEditorDrops::ImportMIDIScore(const String& fileName) {
    if (!Editor.Envelope) return false;
    const TWaitCursor wait;
    TMidiStream score;
    try {
        score.LoadFromFile(fileName);
    } catch (const Exception&) {
        score.Clear();
    }
    if (!score.TrackCount()) {
        Editor.SetStatusText(L"Error while loading the file.");
        return false;
    }
    const int track = std::min(score.Format == 1 ? 1 : 0, score.TrackCount() - 1);  // the first one has the tempos
    const bool asPitch = Editor.View->Axes[axLevel].BeatSubdivision == 12;
    const std::unique_ptr<TCustomMEnvelope> curve = Editor.Envelope->Clone();
    CurveFromScore(*curve, score.GetTrack(track), score.Division, asPitch);
    Editor.Undo->SaveEnvUndo(L"translate score");
    Editor.Files->ReplaceCurve(*curve);
    return true;
}
