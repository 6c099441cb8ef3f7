// Dragging the selected audio to other programs.
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/StoredText.h"
#include "core/WinTools.h"
#include "editor/EditorFiles.h"
#include "editor/EditorParts.h"
#include "formats/WAVFiles.h"

String TEditorFiles::ExportFileName(const String& defaultName) const {
    const TWAVSample& sample = *Editor.Sample;
    int first, last;
    Editor.GetSelectionFrames(first, last);
    String name = ExtractFileNameNoExt(sample.FileName);
    if (name.empty()) name = SanitizeFileName(sample.Title);
    if (name.empty()) return NextNumberedName(defaultName.empty() ? NewGUIDString() : SanitizeFileName(defaultName));
    AnsiString region;
    sample.FindRegion(first, last, AllRegionKinds, &region);
    if (!region.empty() && region != "Song jump") name = SanitizeFileName(name + L" - " + TextToString(region));
    return NextNumberedName(name);
}

void TEditorFiles::DragSampleOut(const String& folder, const String& defaultName) {
    if (!Editor.Sample || IsDraggingOut()) return;
    String path = folder;
    AddTrailingBackslash(path);
    DragFileName = MakeUniqueFileName(path + ExportFileName(defaultName) + L".wav");
    Editor.SetStatusText(L"Dragging " + ExtractFileName(DragFileName));

    const std::unique_ptr<TDIB> thumbnail = PaintThumbnail();
    DragWAV->Files = {DragFileName};
    DragWAV->DragBitmap = thumbnail.get();
    DragWAV->ShowImage = true;
    DragWAV->ImageHotSpotX = thumbnail->GetWidth() * 2 / 3;
    DragWAV->ImageHotSpotY = thumbnail->GetHeight() * 2 / 3;
    const TWeakRef<TMEnvEditor> editor(&Editor);
    String failure;
    try {
        DragWAV->Execute();
    } catch (const Exception& e) {
        failure = e.Message();
    }
    if (!editor) return;
    DragFileName.clear();
    Editor.SetStatusText(failure.empty() ? String() : String(L"Failed saving."));
    if (!failure.empty()) HintMessageBox(L"Failed saving.|" + failure, MB_ICONERROR);
}

// What is raised ends the drag without a drop.
void TEditorFiles::DragWAVDrop(TObject*, TDragType, bool& continueDrop) {
    continueDrop = Editor.Sample && !DragFileName.empty();
    if (!continueDrop) return;
    Editor.Commands->MixdownBeforeSave();
    int first, last;
    Editor.GetSelectionFrames(first, last);
    SaveWAVRange(*Editor.Sample, DragFileName, first, last, 0, wmStored);
}

// The selected part as the view shows it, in a frame.
std::unique_ptr<TDIB> TEditorFiles::PaintThumbnail() {
    constexpr int width = 69, height = 33;
    constexpr TRect inner = {1, 1, width - 1, height - 1};
    const TWAVSample& sample = *Editor.Sample;
    int first, last;
    const TColor tint = Editor.GetSelectionFrames(first, last) ? ColorOf(Editor.Look->SelectionColor) : 0x808080;
    const TPixel line = OpaquePixelOf(AddColorsCentered(ColorOf(Editor.Look->WaveColor), tint));
    const TColor back = AddColorsCentered(BrightenColor(Editor.Look->BaseColor, -88), tint) | 0xFF000000;

    auto picture = std::make_unique<TDIB>(width, height, 32);
    picture->FillRect(picture->GetBoundsRect(), line);
    picture->FillRect(inner, PixelOf(ScaleColorAndAlpha(back, 192)));
    if (sample.IsEmpty() || !Editor.Scope) return picture;

    picture->SetClip(inner);
    const double shown = (inner.Right - inner.Left) * double(sample.Length) / (last - first + 1);
    const int left = inner.Left - Round(first * shown / sample.Length);
    THQWAVScope& scope = *Editor.Scope;
    scope.SetSpectrumMode(Editor.VisMode);
    scope.MaxColumnSpan = 16384;
    scope.SetFFTOrder(6);
    scope.PaintWave(*picture, {left, inner.Top, left + Round(shown), inner.Bottom}, line);
    scope.SetSpectrumMode(0);
    Editor.View->ApplySpectrumSettings(0);
    picture->ResetClipRect();
    return picture;
}
