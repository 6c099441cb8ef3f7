/*
 * Puts the plug-in's view into a panel inside the host's window and carries sizes, keys and wheel
 * turns to it. The constructor makes the view; Open makes it again if Close dropped it, then
 * measures it, creates the panel and attaches the view to the panel's window. A new size comes
 * from the host through SetBounds, or from the view through its frame and ResizeByView, and both
 * end in PlacePanel. Close tells the view that it is removed before the panel's window goes.
 */
#include "hosting/vst3/VST3Editor.h"

#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

TResult TVST3EditorFrame::resizeView(IPlugView* view, ViewRect* size) {
    if (!Editor || !view || !size) return InvalidArgument;
    return AnswerPlugin([&] { Editor->ResizeByView(*size); });
}

TVST3Editor::TVST3Editor(TVST3Plugin& plugin) : TBaseAudioPluginEditor(plugin), VST3Plugin(plugin) {
    plugin.Log(L"TVST3Editor.Create", 1);
    CreateAndInitView();
    plugin.Log(L"Finished (TVST3Editor.Create)", -1);
}

TVST3Editor::~TVST3Editor() {
    Close();
    DropView();
    // The plug-in may still hold the frame; from here on resizeView finds no editor and answers
    // InvalidArgument.
    Frame->Detach();
}

// ---- The view
void TVST3Editor::CreateAndInitView() {
    if (View) return;
    Plugin.Log(L"CreateAndInitView", 1);
    View = TPluginRef<IPlugView>(VST3Plugin.CreateView());
    // A view that can't live in an HWND is given up at once, so HasView is false and Open fails
    // before it makes a panel.
    if (View && !PluginAgrees([&] { return View->isPlatformTypeSupported(PlatformHWND); })) View.Release();
    if (View) {
        ApplyContentScale();
        // The frame is set before Open calls attached, so the view can ask for another size while
        // it is being attached.
        CallPlugin([&] { View->setFrame(Frame.get()); });
    }
    Plugin.Log(L"Finished (CreateAndInitView)", -1);
}

void TVST3Editor::ApplyContentScale() {
    const auto support = QueryPlugin<IPlugViewContentScaleSupport>(View.Get());
    const float scale = Plugin.Host().GetDisplayMetrics().ScaleFactor;
    if (support) CallPlugin([&] { support->setContentScaleFactor(scale); });
}

void TVST3Editor::DropView() {
    if (!View) return;
    CallPlugin([&] { View->setFrame(nullptr); });
    View.Release();
}

// ---- Opening and closing
bool TVST3Editor::Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached) {
    TBaseAudioPluginEditor::Open(control, parentWindow, x, y, detached);
    CreateAndInitView();
    Usable = bool(View);
    if (!View) return false;
    UpdateSize();
    CreatePanel(parentWindow);
    const HWND window = Panel->Handle();
    if (!PluginAgrees([&] { return View->attached(window, PlatformHWND); })) {
        Panel->Free();
        DropView();
        return false;
    }
    // The view may have taken another size while it was attached, so the first measurement no
    // longer counts.
    UpdateSize();
    PlacePanel();
    return IsOpen = true;
}

void TVST3Editor::Close() {
    // Only an attached view gets removed(). One that was made but never opened stays, for a later
    // Open or for the destructor to drop.
    if (View && IsOpen) {
        CallPlugin([&] { View->removed(); });
        DropView();
    }
    if (Panel) Panel->Free();
    TBaseAudioPluginEditor::Close();
}

void TVST3Editor::CreatePanel(HWND parentWindow) {
    if (Panel) Panel->Free();
    Panel = Create<TVST3Panel>(nullptr);
    Panel->SetShowHint(false);
    Panel->SetColor(0);
    Panel->SetParentWindow(parentWindow);
    Panel->OnResize = Bind<&TVST3Editor::PanelResized>(this);
    PlacePanel();
    Panel->SetVisible(Visible);
}

// ---- Place and size
void TVST3Editor::PlacePanel() {
    if (!Panel) return;
    // Above zero, PanelResized takes the change for our own and leaves EditorResized alone.
    ++Resizing;
    Panel->SetBounds(X, Y, Width, Height);
    --Resizing;
}

void TVST3Editor::PanelResized(TObject*) {
    if (Resizing == 0) VST3Plugin.EditorResized = true;
}

void TVST3Editor::ResizeByView(const ViewRect& size) {
    const int width = std::max(size.Right - size.Left, 0), height = std::max(size.Bottom - size.Top, 0);
    if (width != Width || height != Height) VST3Plugin.EditorResized = true;
    Width = width;
    Height = height;
    PlacePanel();
    // A view may answer each size that it gets with another wish.
    constexpr int mostNested = 4;
    // onSize can lead straight back here through resizeView. Calls that start with Nested at 0 to
    // 3 answer with onSize; at 4 the size is still stored and the panel placed, but the view isn't
    // told, which ends the chain.
    if (!View || Nested >= mostNested) return;
    ViewRect taken = {0, 0, Width, Height};
    ++Nested;
    CallPlugin([&] { View->onSize(&taken); });
    --Nested;
}

void TVST3Editor::SetVisible(bool value) {
    TBaseAudioPluginEditor::SetVisible(value);
    if (Panel) Panel->SetVisible(value);
}

void TVST3Editor::MoveTo(int x, int y) {
    TBaseAudioPluginEditor::MoveTo(x, y);
    PlacePanel();
    UpdateSize();
}

void TVST3Editor::SetBounds(int x, int y, int& width, int& height) {
    if (View) {
        ViewRect r = {0, 0, width, height};  // it fills its panel
        CallPlugin([&] {
            // The view may change r to a size that it accepts, and that one goes to onSize, the
            // panel and back to the caller. If 500 by 300 is asked and r comes back as 480 by 300,
            // width returns as 480.
            View->checkSizeConstraint(&r);
            View->onSize(&r);
        });
        width = std::max(r.Right - r.Left, 0);
        height = std::max(r.Bottom - r.Top, 0);
    }
    TBaseAudioPluginEditor::SetBounds(x, y, width, height);
    PlacePanel();
}

bool TVST3Editor::UpdateSize() {
    // Cleared first, so a view that doesn't tell its size counts as 0 by 0. The result is false
    // only without a view.
    Width = Height = 0;
    Resizable = false;
    if (!View) return false;
    ViewRect r{};
    if (PluginAgrees([&] { return View->getSize(&r); })) {
        Width = std::max(r.Right - r.Left, 0);
        Height = std::max(r.Bottom - r.Top, 0);
    }
    Resizable = PluginAgrees([&] { return View->canResize(); });
    return true;
}

HWND TVST3Editor::GetWindowHandle() {
    return Panel ? Panel->Handle() : nullptr;
}

// ---- Keys and the wheel
struct TKeyRange {
    uint8_t First, Last;  // Windows' codes
    int8_t Code, Step;    // the interface's
};
// Both ends of a range belong to it. VK_F3 is 2 after VK_F1 and gives 40 + 2 = 42; the last range
// runs backwards, so VK_VOLUME_UP gives 64 - 1 = 63.
static constexpr TKeyRange KeyRanges[] = {
    {VK_BACK, VK_TAB, 1, 1},        {VK_CLEAR, VK_RETURN, 3, 1},
    {VK_SHIFT, VK_CONTROL, 54, 1},  {VK_PAUSE, VK_PAUSE, 5, 1},
    {VK_ESCAPE, VK_ESCAPE, 6, 1},   {VK_SPACE, VK_SPACE, 7, 1},
    {VK_PRIOR, VK_NEXT, 15, 1},     {VK_END, VK_HOME, 9, 1},
    {VK_LEFT, VK_DOWN, 11, 1},      {VK_SELECT, VK_PRINT, 17, 1},
    {VK_SNAPSHOT, VK_HELP, 20, 1},  {VK_APPS, VK_APPS, 58, 1},
    {VK_NUMPAD0, VK_DIVIDE, 24, 1}, {VK_F1, VK_F12, 40, 1},
    {VK_NUMLOCK, VK_SCROLL, 52, 1}, {VK_VOLUME_DOWN, VK_MEDIA_PLAY_PAUSE, 64, -1},
};

static int16_t KeyCodeOf(int key) {
    for (const TKeyRange& range : KeyRanges)
        if (key >= range.First && key <= range.Last) return int16_t(range.Code + (key - range.First) * range.Step);
    // A key in no range keeps its Windows code: the letter A stays 65.
    return int16_t(key & 0xFF);
}

// Text fields, buttons and lists of the plug-in get their keys from Windows.
static bool DoesFocusTakeKeys() {
    const HWND focus = GetFocus();
    if (!focus || !IsWindowVisible(focus)) return false;
    wchar_t name[256];
    const String kind = LowerCase({name, size_t(GetClassNameW(focus, name, 256))});
    // Any class name with "edit" in it counts, such as a rich edit's; the others must match in
    // full.
    return kind.find(L"edit") != String::npos || kind == L"button" || kind == L"scrollbar" || kind == L"combobox" ||
           kind == L"listbox";
}

bool TVST3Editor::SendKey(bool down, int key, int flags) {
    // Otherwise a letter typed into a text field would reach the view as a key command too.
    if (!View || DoesFocusTakeKeys()) return false;
    const auto character = int16_t(KeyCodeToChar(key));
    const int16_t code = KeyCodeOf(key);
    const auto modifiers = int16_t((flags & 1 ? ModifierShift : 0) | (flags & 2 ? ModifierAlternate : 0) |
                                   (flags & 4 ? ModifierControl : 0));
    return PluginAgrees(
        [&] { return down ? View->onKeyDown(character, code, modifiers) : View->onKeyUp(character, code, modifiers); });
}

bool TVST3Editor::SendWheel(float distance) {
    return View && PluginAgrees([&] { return View->onWheel(distance); });
}
