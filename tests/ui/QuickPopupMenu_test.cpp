// Popup menus as a user drives them: real keys and a real mouse, while the menu's own loop runs.
#include "ui/menus/QuickPopupMenu.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/VistaUtil.h"
#include "graphics/Units.h"
#include "support/ModalScript.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/NewMenu.h"
#include "ui/menus/QuickPopupWindow.h"
#include "ui/Units.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"
#include "vcl/StringList.h"

namespace {

using TSteps = std::deque<TModalScript::TStep>;

// Types nothing yet: it makes a step for the script to run while the menu is open.
TModalScript::TStep Key(int key) {
    return [key] { TypeKey(key); };
}
// Gives up after 2000 rounds with 5 ms of sleep, so after ten seconds or more, and then fails. It
// handles messages itself, as the menu couldn't go on while a step waits. The condition is a plain
// function pointer, so lambdas passed here can't capture.
TModalScript::TStep Until(bool (*condition)()) {
    return [=] {
        for (int i = 0; i < 2000 && !condition(); i++, Sleep(5)) Application->ProcessMessages();
        EXPECT_TRUE(condition());
    };
}

// Level 0 is the menu, 1 its open sub-menu and so on. Null when there is no such window, which the
// steps also use to ask whether a sub-menu is open.
TQuickPopupMenuWindow* WindowAt(size_t level) {
    const TQuickPopupMenu* menu = GetOpenQuickPopupMenu();
    return menu && level < menu->Windows().size() ? menu->Windows()[level] : nullptr;
}

// In screen coordinates. The item is looked for in the open windows, so its parent's sub-menu has
// to be open; otherwise the test fails and the result is a default point.
TPoint MiddleOf(const TMenuItem* item) {
    for (size_t level = 0; WindowAt(level); level++)
        if (WindowAt(level)->Items() == item->Parent()) {
            const TRect r = WindowAt(level)->ItemScreenRect(item);
            return {(r.Left + r.Right) / 2, (r.Top + r.Bottom) / 2};
        }
    ADD_FAILURE() << "the item can't be seen";
    return {};
}
// The place is worked out when the step runs: while the list of steps is built there is no window
// yet.
TModalScript::TStep MoveTo(const TMenuItem* item) {
    return [item] { MoveMouse(MiddleOf(item).X, MiddleOf(item).Y); };
}

class QuickPopupMenu : public testing::Test {
public:
    // The test program has started the lower units already.
    static void SetUpTestSuite() {
        // Graphics start before the user interface, each table from front to back;
        // TearDownTestSuite goes exactly the other way. Entries without a function are passed
        // over.
        for (const TUnitTable table : {GraphicsUnits(), UiUnits()})
            for (const TUnit& unit : table)
                if (unit.Start) unit.Start();
    }
    static void TearDownTestSuite() {
        for (const TUnitTable table : {UiUnits(), GraphicsUnits()})
            for (size_t i = table.size(); i-- > 0;)
                if (table[i].Stop) table[i].Stop();
    }
    void SetUp() override {
        Form.reset(Create<TForm>(nullptr));
        Form->SetBorderStyle(TFormBorderStyle::None);
        // The tests count on this place: the screen point 400, 400 is 100, 100 in the form.
        Form->SetBounds(300, 300, 300, 200);
        Form->OnMouseDown = Bind<&QuickPopupMenu::FormMouseDown>(this);
        Form->Show();
        // The form owns the menu, so this pointer is dead once Form is reset.
        Menu = Create<TQuickPopupMenu>(Form.get());
        // Parks the mouse away from the form and from the places where menus open, so that it
        // highlights nothing by chance.
        MoveMouse(20, 20);
    }

    // Lines are items, indented by two blanks below their parent; a shortcut follows a tab.
    void Build(std::wstring_view text) {
        // parents[d] takes the items of depth d. After each line the new item is put at the end,
        // in case the next line lies below it.
        std::vector<TMenuItem*> parents{Menu->Items()};
        while (!text.empty()) {
            const size_t end = std::min(text.find(L'\n'), text.size());
            String line(text.substr(0, end));
            text.remove_prefix(std::min(end + 1, text.size()));
            // Two blanks make one level, so "    For common use..." has depth 2. A line needs some
            // text, and may lie at most one level deeper than the one before it, or resize would
            // fill the gap with null parents.
            const size_t depth = line.find_first_not_of(L' ') / 2, tab = line.find(L'\t');
            parents.resize(depth + 1);
            // Without a tab the length comes out far too large, and substr stops at the end of the
            // line.
            TMenuItem* const item = AddQuickMenuItem(parents.back(), -1, line.substr(depth * 2, tab - depth * 2),
                                                     Bind<&QuickPopupMenu::ItemClick>(this));
            if (tab != String::npos) item->ShortCut = TextToShortCut(line.substr(tab + 1));
            parents.push_back(item);
        }
    }
    // Without the accelerator marks, so that tests can name items by their plain text.
    static String CaptionOf(const TMenuItem* item) {
        String text = item->Caption();
        std::erase(text, L'&');
        return text;
    }
    // Goes down into an item's children before its next sibling and returns the first match, or
    // null. Steps that free items call it when they run, not beforehand.
    TMenuItem* Find(const String& caption, const TMenuItem* parent = nullptr) const {
        if (!parent) parent = Menu->Items();
        for (int i = 0; i < parent->Count(); i++) {
            TMenuItem* const item = parent->Items(i);
            if (CaptionOf(item) == caption) return item;
            if (TMenuItem* const below = item->Count() ? Find(caption, item) : nullptr) return below;
        }
        return nullptr;
    }
    void Run(int x, int y, TSteps steps) {
        // Has to stand before Popup, which returns only once the menu has closed: the steps run
        // inside its loop. A script that isn't done by then means that the menu went before its
        // last step.
        const TModalScript script(std::move(steps), CloseQuickPopupMenu);
        Menu->Popup(x, y);
        EXPECT_TRUE(script.IsDone()) << "the menu closed too early";
        StayedOpen = script.StayedOpen();
    }

    // The mark after the caption tells whether a click ran before or after the menu had closed:
    // "Zoom! " or "Zoom ".
    void ItemClick(TObject* sender) {
        if (static_cast<TMenuItem*>(sender)->Count()) return;  // its sub-menu opens
        Chosen += CaptionOf(static_cast<TMenuItem*>(sender)) + (IsQuickPopupMenuOpen() ? L"! " : L" ");
    }
    void RemoveFirst(TObject*) { Menu->Items()->Items(0)->Free(); }
    void FormMouseDown(TObject*, TMouseButton, TShiftState, int x, int y) { Pressed = {x, y}; }

    TOwned<TForm> Form;
    TQuickPopupMenu* Menu = nullptr;
    String Chosen;  // with "!" when the menu was still open
    TPoint Pressed;
    bool StayedOpen = false;  // until the end of the steps
};

// A part of the sample editor's menus
constexpr std::wstring_view editorMenu =
    L"&File\n"
    L"  &New\n"
    L"  &Load sample...\tCtrl+O\n"
    L"  &Save sample as...\tCtrl+S\n"
    L"  -\n"
    L"  Export &regions\n"
    L"    For common use...\n"
    L"    For sampler use...\n"
    L"F&ormat\n"
    L"  -Precision\n"
    L"  16Bit int\n"
    L"  32Bit float\n"
    L"-\n"
    L"&Edit\n"
    L"  &Undo\tCtrl+Z\n"
    L"  &Paste insert\tCtrl+V\n"
    L"  &Paste replace\tAlt+V\n"
    L"  &Paste mix\tShift+V\n"
    L"&Zoom";

}  // namespace

TEST_F(QuickPopupMenu, KeysReachEveryItemAndItRunsOnceTheMenuHasClosed) {
    Build(editorMenu);
    // Keeps the accelerators as they are written in the text; the cases below depend on P being
    // shared by three items.
    Menu->AutoHotkeys = maManual;
    struct TCase {
        std::vector<int> Keys;
        const wchar_t* Chosen;
    };
    // In the fourth case E opens Edit, the first P goes to Paste insert and the second to Paste
    // replace. In the seventh the heading Precision is no stop: the first Down in the sub-menu
    // lands on 16Bit int.
    const TCase cases[] = {
        {{'Z'}, L"Zoom "},                                            // the only accelerator of its kind
        {{'F', 'L'}, L"Load sample... "},                             // opens the sub-menu on the way
        {{'F', 'R', VK_HOME, VK_RETURN}, L"For common use... "},      //
        {{'E', 'P', 'P', VK_RETURN}, L"Paste replace "},              // shared: the next one with each press
        {{VK_DOWN, VK_DOWN, VK_DOWN, VK_DOWN, VK_RETURN}, L"Zoom "},  // over the separator
        {{VK_DOWN, VK_UP, VK_RETURN}, L"Zoom "},                      // round the top
        {{VK_DOWN, VK_DOWN, VK_RIGHT, VK_DOWN, VK_RETURN}, L"16Bit int "},
        {{'F', VK_LEFT, VK_ESCAPE}, L""},
    };
    for (const TCase& test : cases) {
        TSteps steps;
        for (const int key : test.Keys) steps.push_back(Key(key));
        Chosen.clear();
        Run(100, 100, steps);
        // The click is still waiting when Popup returns; the Pump below delivers it.
        EXPECT_EQ(Chosen, L"") << "it ran inside the loop";
        Pump();
        EXPECT_EQ(Chosen, test.Chosen);
        EXPECT_FALSE(IsQuickPopupMenuOpen());
    }
}

TEST_F(QuickPopupMenu, TheChosenItemFadesWhereverWindowsCanFade) {
    const auto usual = WinApiEntries.DwmIsCompositionEnabled;
    // Makes the library believe that windows can fade, whatever the machine says. It is put back
    // at the end, so nothing in between may leave the test early: EXPECT, not ASSERT.
    WinApiEntries.DwmIsCompositionEnabled = [](BOOL* enabled) -> HRESULT {
        *enabled = TRUE;
        return S_OK;
    };
    Build(editorMenu);
    for (const bool isTransparent : {true, false}) {
        SetMenuTransparency(isTransparent);
        TPoint p;
        // The menu opens over the form, and 320, 320 is bare form beside it. The point is taken
        // while the window exists, 4 pixels from its left edge. Just after the menu has closed it
        // still shows the item, later the form's colour.
        Run(350, 320,
            {[&] {
                 p = MiddleOf(Find(L"Zoom"));
                 p.X = WindowAt(0)->Left() + 4;
             },
             Key('Z')});
        EXPECT_NE(ScreenPixel(p.X, p.Y), ScreenPixel(320, 320)) << isTransparent;
        EXPECT_TRUE(PumpUntil([&] { return ScreenPixel(p.X, p.Y) == ScreenPixel(320, 320); })) << isTransparent;
    }
    WinApiEntries.DwmIsCompositionEnabled = usual;
    SetMenuTransparency(true);
}

TEST_F(QuickPopupMenu, TheMouseOpensSubMenusByResting) {
    Build(editorMenu);
    const TMenuItem *file = Find(L"File"), *load = Find(L"Load sample..."), *zoom = Find(L"Zoom");
    constexpr auto hasSubMenu = [] { return WindowAt(1) != nullptr; };
    // The sub-menu isn't there right after the move, only after a while. Resting on Zoom closes it
    // again. With the mouse in the sub-menu, File has to stay highlighted in the menu above. Press
    // and release are steps of their own, so the menu can handle each.
    Run(100, 100,
        {MoveTo(file), [] { EXPECT_FALSE(WindowAt(1)); }, Until(hasSubMenu), MoveTo(zoom),
         Until([] { return !WindowAt(1); }), MoveTo(file), Until(hasSubMenu), MoveTo(load),
         [&] { EXPECT_EQ(WindowAt(0)->Hot(), file); }, [] { PressMouse(); }, [] { ReleaseMouse(); }});
    Pump();
    EXPECT_EQ(Chosen, L"Load sample... ");
}

TEST_F(QuickPopupMenu, StaysOnTheScreen) {
    Build(editorMenu);
    const TRect work = Screen->WorkAreaRect();
    const auto isInside = [&](const TQuickPopupMenuWindow* window) {
        const TRect r = window->BoundsRect();
        return r.Left >= work.Left && r.Top >= work.Top && r.Right <= work.Right && r.Bottom <= work.Bottom;
    };
    // At the right edge sub-menus open to the left, and deeper ones go on there.
    Run(work.Right - 2, work.Bottom - 2, {Key('F'), Key('R'), [&] {
                                              for (size_t i = 0; i < 3; i++) EXPECT_TRUE(isInside(WindowAt(i)));
                                              EXPECT_LE(WindowAt(1)->BoundsRect().Right, WindowAt(0)->Left() + 8);
                                              EXPECT_LE(WindowAt(2)->BoundsRect().Right, WindowAt(1)->Left() + 8);
                                          }});
    // What is too high goes on in columns, what is too wide scrolls.
    for (int i = 0; i < 1500; i++) AddQuickMenuItem(Menu->Items(), -1, L"A rather long item " + IntToStr(i), {});
    Run(100, 100,
        {[&] {
             const TQuickPopupMenuWindow* const window = WindowAt(0);
             EXPECT_TRUE(isInside(window));
             // The 1500 items come on top of the editor's, too many for the width of the screen
             // even in columns. End then has to scroll the last one into view.
             EXPECT_GT(window->ColumnCount(), 10);
             EXPECT_TRUE(window->IsScrollable());
         },
         Key(VK_END),
         [&] {
             const TMenuItem* const last = Menu->Items()->Items(Menu->Items()->Count() - 1);
             EXPECT_EQ(WindowAt(0)->Hot(), last);
             EXPECT_LE(WindowAt(0)->ItemScreenRect(last).Right, WindowAt(0)->BoundsRect().Right);
         }});
}

TEST_F(QuickPopupMenu, AClickOutsideDoesItsWorkThere) {
    Build(editorMenu);
    const auto clickForm = [&] { MoveMouse(400, 400), PressMouse(), ReleaseMouse(); };
    struct TCase {
        TQuickPopupOptions Options;
        bool IsOpener, Arrives;
    };
    // A click on the form that opened the menu just closes it, unless poClickAnyOutside is set. On
    // any other window it closes the menu and arrives there, unless poEatClicks is set.
    for (const TCase& test : {TCase{{}, false, true},
                              {{}, true, false},
                              {{poClickAnyOutside}, true, true},
                              {{poEatClicks}, false, false}}) {
        Menu->SetOptions(test.Options);
        Menu->PopupComponent = test.IsOpener ? Form.get() : nullptr;
        // A default point stands for no click; one that arrives gives 100, 100.
        Pressed = {};
        // The menu opens clear of the form, so that 400, 400 is surely outside it.
        Run(700, 100, {clickForm});
        EXPECT_FALSE(StayedOpen);
        Pump();
        EXPECT_EQ(Pressed, test.Arrives ? TPoint(100, 100) : TPoint());
    }
}

TEST_F(QuickPopupMenu, WhateverGoesWhileItIsOpenTakesNothingWithIt) {
    Build(editorMenu);
    // The highlighted item, the one whose sub-menu is open, then everything
    Run(100, 100,
        {Key('F'), Key(VK_DOWN), [&] { Find(L"New")->Free(); }, Key(VK_DOWN), [&] { Find(L"File")->Free(); },
         [] { EXPECT_FALSE(WindowAt(1)); }, Key(VK_DOWN), [&] { Menu->Items()->Clear(); }, Key(VK_DOWN),
         Key(VK_RETURN)});
    Build(editorMenu);
    // The menu goes along with its owner in the midst of its own loop. From here on Menu mustn't
    // be used, so the last check asks the library instead.
    Run(100, 100, {Key('F'), [&] { Form.reset(); }});
    EXPECT_FALSE(IsQuickPopupMenuOpen());
}

TEST_F(QuickPopupMenu, ARightClickMayLeaveTheMenuOpenWhileItsItemsChange) {
    Build(L"First\nRemove the first\nLast");
    auto* const remover = static_cast<TQuickMenuItem*>(Find(L"Remove the first"));
    remover->Flags += qmfNoClose;
    // Takes the place of ItemClick, so the remover itself leaves nothing in Chosen.
    remover->OnClick = Bind<&QuickPopupMenu::RemoveFirst>(this);
    const auto click = [] { PressMouse(TButton::Right), ReleaseMouse(TButton::Right); };
    int height = 0;
    // The empty step gives the menu a turn to fit its window to the items that are left before the
    // height is compared. It is still open then, and End and Return choose Last.
    Run(100, 100,
        {[&] { height = WindowAt(0)->Height(); }, MoveTo(remover), click, [] {},
         [&] { EXPECT_LT(WindowAt(0)->Height(), height); }, Key(VK_END), Key(VK_RETURN)});
    Pump();
    EXPECT_EQ(Chosen, L"Last ");
}

TEST_F(QuickPopupMenu, ItemsCanBeDraggedOut) {
    Build(L"Kick\nSnare");
    TMenuItem* const snare = Find(L"Snare");
    static_cast<TQuickMenuItem*>(snare)->Flags += qmfDraggable;
    TPoint place;
    // The button goes down on Snare and stays down while the mouse moves 4 and then 12 pixels from
    // there. The place is noted before the first move.
    Run(100, 100,
        {MoveTo(snare), [] { PressMouse(); },
         [&] {
             place = MiddleOf(snare);
             MoveMouse(place.X + 4, place.Y);
         },
         [&] { MoveMouse(place.X + 12, place.Y); }});
    // No step lets go of the button; without this the next test would begin with it pressed.
    ReleaseMouse();
    EXPECT_EQ(Chosen, L"Snare ");
    ASSERT_TRUE(Menu->DragImage);
    EXPECT_GT(Menu->DragImage->GetWidth(), 30);
}

TEST_F(QuickPopupMenu, TheHostsQuitMessageReachesItsLoop) {
    Build(editorMenu);
    Run(100, 100, {[] { PostQuitMessage(7); }});
    // Zeroed, so that an empty queue fails the checks instead of showing leftovers. The loop also
    // takes the quit message out, so that no later test meets it.
    MSG message{};
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE) && message.message != WM_QUIT) DispatchMessageW(&message);
    EXPECT_EQ(message.message, UINT(WM_QUIT));
    EXPECT_EQ(message.wParam, 7u);
}

TEST_F(QuickPopupMenu, TextsBecomeGroups) {
    struct TCase {
        int Style;
        const wchar_t *Texts, *Menu;
    };
    // Headings begin with "-". Dry has no group and moves to the front, where it can't seem to
    // belong to Reverb. A\3 joins the A that is there already, though B came between. With
    // gsAlternating the first level becomes headings and the second sub-menus.
    const TCase cases[] = {
        {TQuickMenuItem::gsSubMenus, L"Reverb\\Hall\r\nReverb\\Room\r\nDry", L"Reverb(Hall Room ) Dry "},
        {TQuickMenuItem::gsHeadings, L"Reverb\\Hall\r\nReverb\\Room\r\nDry", L"Dry -Reverb Hall Room "},
        {TQuickMenuItem::gsHeadings, L"A\\1\r\nB\\2\r\nA\\3", L"-A 1 3 -B 2 "},
        {TQuickMenuItem::gsAlternating, L"A\\B\\1\r\nA\\2\r\nC\\3\r\nA\\B\\4", L"-A B(1 4 ) 2 -C 3 "},
    };
    // A std::function, as the lambda calls itself. A blank follows each item, and children stand
    // in brackets.
    const std::function<String(const TMenuItem*)> describe = [&](const TMenuItem* parent) {
        String text;
        for (int i = 0; i < parent->Count(); i++) {
            const TMenuItem* const item = parent->Items(i);
            text += item->Caption() + (item->Count() ? L"(" + describe(item) + L")" : L"") + L" ";
        }
        return text;
    };
    auto* const root = static_cast<TQuickMenuItem*>(Menu->Items());
    for (const TCase& test : cases) {
        root->Clear();
        TStringList list;
        list.SetText(test.Texts);
        root->AddStrings(list, test.Style, 0, {});
        EXPECT_EQ(describe(root), test.Menu);
    }
    // A later call goes on in the groups that are there.
    root->Clear();
    TStringList list;
    list.SetText(L"Reverb\\Hall");
    // The second call below has to find this Reverb and add Room to it, not make another.
    root->AddStrings(list, TQuickMenuItem::gsSubMenus, 0, {});
    list.SetText(L"Reverb\\Room");
    root->AddStrings(list, TQuickMenuItem::gsSubMenus, 0, {});
    EXPECT_EQ(describe(root), L"Reverb(Hall Room ) ");
}

TEST_F(QuickPopupMenu, AMenuBarLeadsFromMenuToMenu) {
    Build(editorMenu);
    auto* const bar = Create<TNewMenu>(Form.get());
    bar->SetParent(Form.get());
    bar->SetBounds(0, 0, 300, 20);
    bar->SetMirrorMenu(Menu);
    Pump();
    std::vector<const TMenuItem*> opened;
    // Notes which menu is open at this step, or null for none.
    const auto note = [&] {
        opened.push_back(GetOpenQuickPopupMenu() ? GetOpenQuickPopupMenu()->RootItems() : nullptr);
    };
    // Item 1 is Format; the bar starts at the form's left edge, so 300 + right is on it on the
    // screen.
    const int right = bar->MenuItems()[1].Left + 10;
    {
        // Nobody calls Popup here: the click on the bar opens File, moving along the bar leads to
        // Format, and Right goes over the separator to Edit. The empty steps give the bar time to
        // change menus before each note.
        const TModalScript script({[] { MoveMouse(310, 310); }, [] { PressMouse(); }, [] { ReleaseMouse(); }, note,
                                   [&] { MoveMouse(300 + right, 310); }, [] {}, note, Key(VK_RIGHT), [] {}, note,
                                   Key(VK_DOWN), Key(VK_RETURN), [] {}},
                                  CloseQuickPopupMenu);
        script.Finish();
    }
    EXPECT_EQ(opened, (std::vector<const TMenuItem*>{Find(L"File"), Find(L"Format"), Find(L"Edit")}));
    EXPECT_EQ(Chosen, L"Undo ");
    EXPECT_EQ(bar->HotIndex(), -1);
}

TEST_F(QuickPopupMenu, AFailingMenuLeavesTheBarAndTheLibraryInOrder) {
    Build(editorMenu);
    auto* const bar = Create<TNewMenu>(Form.get());
    bar->SetParent(Form.get());
    bar->SetBounds(0, 0, 300, 20);
    bar->SetMirrorMenu(Menu);
    Pump();
    struct THandler {
        int Opened = 0, Shown = 0;
        void Open(TObject*, TQuickPopupMenuWindow*) {
            ++Opened;
            throw Exception(L"no such folder");
        }
        void Close(TObject*) { throw Exception(L"nor this one"); }
        void Show(TObject*, const String&) { ++Shown; }
    } handler;
    Application->OnException = Bind<&THandler::Show>(&handler);
    Menu->OnOpenWindow = Bind<&THandler::Open>(&handler);
    Menu->OnCloseMenu = Bind<&THandler::Close>(&handler);
    // The second round opens a menu only if the first left the bar ready for it. Each brings two
    // exceptions, one from opening and one from closing, so four are shown.
    for (int i = 0; i < 2; i++) {
        MoveMouse(310, 310);
        PressMouse();
        ReleaseMouse();
        Pump();
    }
    // The handler is a local of this test and mustn't stay bound to the application, which lives
    // on.
    Application->OnException = {};
    EXPECT_EQ(handler.Opened, 2);
    EXPECT_EQ(handler.Shown, 4);
    EXPECT_FALSE(IsQuickPopupMenuOpen());
}
