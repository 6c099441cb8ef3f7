// The editor's menus under real keys and a real mouse.
#include "editor/EditorMenus.h"

#include <cstdlib>
#include <map>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorWindow.h"
#include "support/ModalScript.h"
#include "ui/menus/QuickPopupWindow.h"

// Opens the editor on a sample and drives its popup menus with typed keys, mouse clicks and direct
// handler calls, then compares the sample, the view, the menu items and the undo count with what
// should have come of it. The fixture sets the sample and hangs the main menu on the window around
// the editor, which is how typed keys reach the items. Tests that open a menu on screen set up a
// script of steps beforehand, because the click that opens the menu is followed by the menu's own
// message loop.
struct EditorMenus : TEditorWindowTest {
    TEditorMenus& Menus = *Editor.Menus;

    EditorMenus() {
        Editor.SetSample(Sample.get());
        // The window that holds the editor gives its keys to the menu.
        static_cast<TWinControl*>(Editor.Parent())->SetPopupMenu(Menus.WAVOptionsMenu);
        Pump();
    }
    // Runs before the inherited members are destroyed, so the editor has let go of the sample by
    // the time the sample is freed.
    ~EditorMenus() override { Editor.SetSample(nullptr); }

    // Zooming by key glides towards its target. Ending the glide at once makes the position and
    // length read afterwards final values instead of ones in between.
    void Settle() const { Editor.TimeScroller->StopSmoothing(true); }
    TPoint MiddleOf(TControl* control) const {
        return control->ClientToScreen({control->Width() / 2, control->Height() / 2});
    }
};

// Depth first: an item is visited before its children, to any depth of sub-menus. The parent
// passed in is not visited itself, so starting at the root of a menu yields just its real items.
static void ForEachItem(TMenuItem* parent, const std::function<void(TMenuItem&)>& visit) {
    for (int i = 0; i < parent->Count(); i++) {
        visit(*parent->Items(i));
        ForEachItem(parent->Items(i), visit);
    }
}

TEST_F(EditorMenus, EachKeyBelongsToOneItem) {
    std::map<TShortCut, String> taken;
    ForEachItem(Menus.WAVOptionsMenu->Items(), [&](TMenuItem& item) {
        if (!item.ShortCut) return;
        // emplace refuses a key that is already in the map, so second is false when two items
        // share a shortcut. The message then names the key in readable form.
        EXPECT_TRUE(taken.emplace(item.ShortCut, item.Caption()).second) << ShortCutToText(item.ShortCut).c_str();
        // The shortcut must survive the way to text and back, or the key shown would not be the
        // one that works.
        EXPECT_EQ(TextToShortCut(ShortCutToText(item.ShortCut)), item.ShortCut);
    });
}

TEST_F(EditorMenus, KeysChangeTheView) {
    const double whole = Editor.TimeScroller->SelLength();
    const TPoint edge = Editor.EnvVisual->ClientToScreen({Editor.EnvVisual->Width(), 50});
    MoveMouse(edge.X + 90, edge.Y);  // beside the view: its middle stays
    for (int i = 0; i < 3; i++) TypeKey(VK_PRIOR);
    Settle();
    // Three presses multiply the visible length by 2^-0.225 each, together 2^-0.675, about 0.626
    // of the whole.
    EXPECT_NEAR(Editor.TimeScroller->SelLength(), whole * std::exp2(-0.675), 1e-9);
    EXPECT_NEAR(Editor.TimeScroller->Position() + Editor.TimeScroller->SelLength() / 2, whole / 2, 1e-9);
    TypeKey(VK_HOME);
    Settle();
    EXPECT_DOUBLE_EQ(Editor.TimeScroller->SelLength(), whole);

    TypeKey('S');
    EXPECT_EQ(Editor.VisMode, 1);
    TypeKey('S');
    EXPECT_EQ(Editor.VisMode, 0);
    TypeKey('W');  // a setting of the spectrum shows it
    EXPECT_EQ(Editor.VisMode, 1);
    EXPECT_FALSE(Editor.SpecNatWeight);

    TypeKey('3');
    // Keys count from 1 and kinds from 0, so '3' selects kind 2.
    EXPECT_EQ(Editor.SnapKind, 2);
    EXPECT_TRUE(Editor.Snap);
    Editor.SetSnapDown(false);
    TypeKey('3');  // the same again switches snapping on
    EXPECT_TRUE(Editor.Snap);
}

TEST_F(EditorMenus, TheMainMenuOffersWhatCanBeDone) {
    // Calls the popup handler without showing a menu. The states checked below belong to this
    // moment, so after the sample and selection change it has to be called again.
    Menus.WAVOptionsMenu->DoPopup(nullptr);
    EXPECT_FALSE(Menus.WTrimMenu->Enabled());
    EXPECT_FALSE(Menus.ZoomSelMenu->Enabled());
    EXPECT_FALSE(Menus.SwapChanMenu->Enabled());
    EXPECT_FALSE(Menus.DelAfterLoopMenu->Enabled());
    EXPECT_TRUE(Menus.RenameRegionsMenu->Enabled());
    EXPECT_TRUE(Menus.WAV32FMenu->Checked());
    EXPECT_TRUE(Menus.WAVMonoMenu->Checked());
    EXPECT_TRUE(Menus.TFAMenu->Checked());
    const int steps = Editor.Undo->UndoCount();
    Menus.WAV32FMenu->Click();
    EXPECT_EQ(Editor.Undo->UndoCount(), steps) << "it has that format";

    Editor.SetSelection(2, 4);
    Sample->SetLoop(100, 200);
    // Two channels of 16 bits make swapping channels possible and move both check marks, from 32F
    // to 16I and from mono to stereo.
    Sample->ConvertFormat(2, sfInt16);
    Menus.WAVOptionsMenu->DoPopup(nullptr);
    EXPECT_TRUE(Menus.WTrimMenu->Enabled());
    EXPECT_TRUE(Menus.ZoomSelMenu->Enabled());
    EXPECT_TRUE(Menus.SwapChanMenu->Enabled());
    EXPECT_TRUE(Menus.DelAfterLoopMenu->Enabled());
    EXPECT_TRUE(Menus.WAV16IMenu->Checked());
    EXPECT_TRUE(Menus.WAVStereoMenu->Checked());
}

// Nor do they leave a step that undoes nothing.
TEST_F(EditorMenus, CommandsOnAllRegionsRestWithoutAny) {
    TQuickMenuItem* const commands[] = {Menus.RenameRegionsMenu,     Menus.QuickRenameRegionsMenu,
                                        Menus.AutoRenameRegionsMenu, Menus.AssignRegionsMenu,
                                        Menus.ZXCheckRegionsMenu,    Menus.NormalizeRegionsMenu,
                                        Menus.DeclickInRegionsMenu,  Menus.DeclickOutRegionsMenu,
                                        Menus.PerfectRegionsMenu,    Menus.DelRegionsMenu};
    // The order matters: the second pass empties the regions, and they stay empty for the handler
    // calls after the loop.
    for (const bool hasRegions : {true, false}) {
        if (!hasRegions) Sample->Regions.clear();
        Menus.WAVOptionsMenu->DoPopup(nullptr);
        for (const TQuickMenuItem* const command : commands)
            EXPECT_EQ(command->Enabled(), hasRegions) << StringToUtf8(command->Caption());
        EXPECT_EQ(Menus.RegionsToMenu->Enabled(), hasRegions);
    }
    const int steps = Editor.Undo->UndoCount();
    // Calls the handlers directly, past the disabled state of the items, so that the handlers
    // themselves have to cope with an empty list of regions.
    for (TQuickMenuItem* const command : commands) command->OnClick(command);
    Menus.RegionsToWMenu->OnClick(Menus.RegionsToWMenu);
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);
}

TEST_F(EditorMenus, AScriptThatIsGoneIsReported) {
    EXPECT_THROW(OpenTextFile(L"C:\\no such script.pas"), Exception);
}

TEST_F(EditorMenus, KeysEditAndUndo) {
    const int length = Sample->Length;
    Editor.SetSelection(2, 4);
    TypeKey(VK_DELETE);
    // From 2 to 4 on the time axis is 48000 frames, as one unit of time holds 24000 of them here.
    EXPECT_EQ(Sample->Length, length - 48000);
    Menus.WAVOptionsMenu->DoPopup(nullptr);
    EXPECT_EQ(Menus.UndoMenu->Caption(), L"&Undo delete");
    TypeKey('Z', VK_CONTROL);
    EXPECT_EQ(Sample->Length, length);
}

// A right click on a button that has to do with one sub-menu opens that one.
TEST_F(EditorMenus, ButtonsOpenTheirOwnPart) {
    const TMenuItem* first = nullptr;
    TWeakRef<TMenuItem> chosen(Menus.SnapZCMenu);
    const TPoint button = MiddleOf(Editor.SnapBtn);
    // Has to exist before the click, since its steps run while the menu is open: the first puts
    // the pointer on the middle of the wanted item, the next two press and release there.
    const TModalScript script({[&] {
                                   if (const TQuickPopupMenu* menu = GetOpenQuickPopupMenu()) first = menu->RootItems();
                                   const TRect r = GetOpenQuickPopupMenu()->Windows()[0]->ItemScreenRect(chosen);
                                   MoveMouse((r.Left + r.Right) / 2, (r.Top + r.Bottom) / 2);
                               },
                               [] { PressMouse(); }, [] { ReleaseMouse(); }},
                              CloseQuickPopupMenu);
    ClickAt(button.X, button.Y, TButton::Right);
    script.Finish();
    EXPECT_EQ(first, Menus.SnapMenu);
    EXPECT_EQ(Editor.SnapKind, 3);
}

TEST_F(EditorMenus, ARightClickOnUndoOpensTheHistory) {
    // Gives the history a step to list before its menu is asked for.
    Editor.Undo->SaveUndo(L"x", ufProperties);
    const TMenuItem* first = nullptr;
    int windows = 0;
    const TPoint button = MiddleOf(Editor.UndoBtn);
    const TModalScript script({[&] {
                                  const TQuickPopupMenu* const menu = GetOpenQuickPopupMenu();
                                  if (!menu) return;
                                  first = menu->RootItems();
                                  windows = int(menu->Windows().size());
                              }},
                              CloseQuickPopupMenu);
    ClickAt(button.X, button.Y, TButton::Right);
    script.Finish();
    EXPECT_EQ(first, Menus.UndoHistMenu);
    // The history is the root of the menu that opens. Had the main menu opened with the history as
    // its sub-menu, there would be two windows.
    EXPECT_EQ(windows, 1);
}

// MENU_PICTURES=PREFIX saves what each menu looks like.
TEST_F(EditorMenus, Pictures) {
    const char* const prefix = getenv("MENU_PICTURES");
    if (!prefix) GTEST_SKIP();
    const auto take = [&](TQuickPopupMenu* menu, TMenuItem* item, const String& name) {
        // The pause lets the menu finish appearing before the picture is taken. Closing it in the
        // next step lets RunQuickPopupMenu return.
        const TModalScript script({[] { Sleep(600); },
                                   [&] {
                                       SaveScreenshot(AnsiToString(prefix) + name + L".png");
                                       CloseQuickPopupMenu();
                                   }},
                                  CloseQuickPopupMenu);
        RunQuickPopupMenu(menu, 20, 20, Editor.MenuBtn, item);
        Pump(100);
    };
    // Takes the entries of the main menu that have children, with the caption as part of the file
    // name.
    for (int i = 0; i < Menus.WAVOptionsMenu->Items()->Count(); i++)
        if (TMenuItem* const item = Menus.WAVOptionsMenu->Items()->Items(i); item->Count())
            take(Menus.WAVOptionsMenu, item, item->Caption());
    take(Menus.WAVOptionsMenu, nullptr, L"Main");
    take(Menus.WAVOptionsMenu, Menus.DisSetMenu, L"Display");
    take(Menus.RegionMenu, nullptr, L"Region");
    // The remaining menus belong to envelopes, so an envelope takes the place of the sample.
    Editor.SetSample(nullptr);
    const auto envelope = CreateEnvelope<TMEnvelope>();
    Editor.SetEnvelope(envelope.get());
    Editor.Envelopes->MenuPoint = 1;
    take(Menus.EnvOptionsMenu, nullptr, L"Envelope");
    take(Menus.PointMenu, nullptr, L"Point");
    // The envelope is local to this test and must be detached before it goes out of scope.
    Editor.SetEnvelope(nullptr);
}
