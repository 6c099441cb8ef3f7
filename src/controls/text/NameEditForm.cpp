// The name dialog: its controls, its size and place, and its keys.
#include "controls/text/NameEditForm.h"

#include <algorithm>
#include <fstream>

#include "controls/text/NameEdit.h"
#include "core/AllTools.h"
#include "core/Rects.h"
#include "graphics/TouchTools.h"

// Used for the width of a dialog that has neither text nor a close button: 3 * 21 = 63 pixels.
constexpr int StripHeight = 21;

// Creates each control once, with the optional ones hidden. Prepare shows what a call asks for and
// FitToText sets the final bounds, so the sizes given here are provisional.
void TNameEditForm::Build() {
    constexpr TColor background = 0x2B2721, text = 0xF5F0E7;
    TTvBaseVectorForm::Build();
    SetColor(background);
    SetClientSize(233, 75);
    // The form gets the keys before the focused text field does, so that F2, F3, F5 and Enter work
    // while typing.
    KeyPreview = true;
    OnCreate = Bind<&TNameEditForm::FormCreate>(this);
    OnActivate = Bind<&TNameEditForm::FormActivate>(this);
    OnKeyDown = Bind<&TNameEditForm::NameEditKeyDown>(this);

    NameEdit = Make<TQuickEdit>(this, L"NameEdit", {2, 2, 229, 51});
    NameEdit->SetAlign(alClient);
    NameEdit->SetAlignWithMargins(true);
    // The 22 pixels at the bottom are kept free for the caption strip; FitToText reads these
    // margins again to work out the dialog's height.
    NameEdit->SetMargins({2, 2, 2, 22});
    NameEdit->SetBorderStyle(bsNone);
    NameEdit->SetAlpha(0);
    NameEdit->SetTransparent(true);
    NameEdit->QuickFont().SetName(L"P_Large");
    NameEdit->QuickFont().SetColor(text);
    NameEdit->SetOptions({qmSingleLine, qmNoUnfocus});

    // The menus have to exist before the buttons, since MakeColorButton and IconBtn store these
    // pointers.
    ColMenu = MakeMenu(L"ColMenu");
    ColMenu->OnPopup = Bind<&TNameEditForm::ColMenuPopup>(this);
    ColMenu->OnOpenWindow = Bind<&TNameEditForm::ColMenuOpenWindow>(this);
    ColMenu->OnSelectItem = Bind<&TNameEditForm::ColMenuSelectItem>(this);
    IconMenu = MakeMenu(L"IconMenu");
    IconMenu->OnPopup = Bind<&TNameEditForm::IconMenuPopup>(this);
    IconMenu->OnOpenWindow = Bind<&TNameEditForm::IconMenuOpenWindow>(this);
    IconMenu->OnSelectItem = Bind<&TNameEditForm::IconMenuSelectItem>(this);
    PresetsMenu = MakeMenu(L"PresetsMenu");
    PresetsMenu->OnOpenWindow = Bind<&TNameEditForm::PresetsMenuOpenWindow>(this);

    MakeColorButton(0);
    MakeColorButton(1);
    ColorBtns[0]->SetHint(L"|^^F2 / F3^Select color");
    ColorBtns[1]->SetHint(L"|^d^^F2 / F3^Select color 2 (Shift + right click to copy color 1)");

    IconBtn = Make<TSysBtn>(this, L"IconBtn", {2, 2, 29, 29});
    IconBtn->SetAlign(alLeft);
    IconBtn->SetAlignWithMargins(true);
    IconBtn->SetMargins({0, 0, 0, 20});
    IconBtn->SetStyle(FS_SoberOutlineTransparent);
    IconBtn->SetSysCommand(TSysCommand::scNone);
    IconBtn->PopupAlign = Popup_Bottom;
    IconBtn->PopupButton = mbLeft;
    IconBtn->SetPopupMenu(IconMenu);
    IconBtn->BeforePopup = Bind<&TNameEditForm::IconBtnBeforePopup>(this);
    IconBtn->SetHint(L"|^^F5^Icon");
    IconBtn->SetVisible(false);

    SearchLabel = Make<TQuickLabel>(this, L"SearchLabel", {2, 2, 22, 51});
    SearchLabel->SetAlign(alLeft);
    SearchLabel->SetAlignWithMargins(true);
    SearchLabel->SetMargins({4, 2, 0, 22});
    SearchLabel->SetOptions({loVCenter, loTransparent, loNoClicks});
    SearchLabel->QuickFont().SetName(L"P_CvGlyphs");
    SearchLabel->QuickFont().SetColor(text);
    SearchLabel->SetCaption(L"\xF05B");
    SearchLabel->SetVisible(false);

    OkBtn = static_cast<TSysBtn*>(MakeCaptionButton(
        this, NewCaption, {L"OkBtn", TSysCommand::scModalOk, L"\x10", L"|Accept", 0xFEB438, VK_RETURN}));
    OkBtn->QuickFont().SetFile(L"CvGlyphsEx.cvfont");
}

// The menus open through their buttons and not by themselves on a right click, which the colour
// buttons use for something else. Manual hotkeys keep accelerator marks out of captions that are
// icon characters or names typed by the user.
TQuickPopupMenu* TNameEditForm::MakeMenu(const wchar_t* name) {
    auto* const menu = Make<TQuickPopupMenu>(this, name);
    menu->AutoHotkeys = maManual;
    menu->AutoPopup = false;
    menu->SetOptions({poHideGutter, poHideSubArrows, poMultiAlphaBlend, poScrollOnMouseWheel});
    return menu;
}

void TNameEditForm::MakeColorButton(int index) {
    auto* const button = Make<TQuickBtn>(this, index ? L"Color2Btn" : L"Color1Btn", {189, 1, 42, 43});
    ColorBtns[index] = button;
    // Both buttons share the handlers and ColMenu; the Tag tells the handlers which of the two was
    // used.
    button->Tag = index;
    button->SetStyle(FS_ColorBtn);
    button->SetCorners(index ? TBtnCorners{BC_Square, BC_Arrow_Out_H, BC_Arrow_Out_H, BC_Square}
                             : TBtnCorners{BC_Arrow_Out_H, BC_Square, BC_Square, BC_Arrow_Out_H});
    button->SetStayDown(false);
    button->PopupButton = mbLeft;
    button->PopupAlign = Popup_Right;
    button->SetPopupMenu(ColMenu);
    button->BeforePopup = Bind<&TNameEditForm::ColorBtnBeforePopup>(this);
    button->OnMouseDown = Bind<&TNameEditForm::ColorBtnMouseDown>(this);
    button->SetVisible(false);
}

void TNameEditForm::FormCreate(TObject*) {
    ApplyBorderPreset(1);
    SetStyle(fsFlat);
    Options += wpNoFocusAnim;
    // The caption's old text colour has to be read before the next lines replace it, because it
    // becomes the colour of the buttons.
    const TColor oldText = NewCaption->TextActiveColor(), text = BrightenColor(Color(), 64);
    NewCaption->SetTextInactiveColor(text);
    NewCaption->SetTextActiveColor(text);
    for (TControl* const control : {CloseBtn, MenuBtn, static_cast<TControl*>(OkBtn)}) {
        auto* const button = dynamic_cast<TQuickBtn*>(control);
        // The cast yields null both for a button that does not exist and for one of another class,
        // so one test covers both.
        if (!button) continue;
        button->SetColor(oldText);
        button->QuickFont().SetColor(text);
    }
    IconBtn->SetColor(oldText);
    IconBtn->QuickFont().SetColor(oldText);
    NameEdit->SetTextMargin({1, 0});
    NewCaption->SetAlign(alNone);
    NewCaption->TextRightGap = 6;

    // From left to right: accept, presets, close, then the caption.
    int left = 0;
    for (TControl* const button : {static_cast<TControl*>(OkBtn), MenuBtn, CloseBtn}) {
        if (!button) continue;
        // Alignment is off while the bounds are set, as it would move the button at once. Controls
        // aligned to the left are ordered by their Left, so the values 0, 21 and 42 decide the
        // sequence. A missing button takes no place.
        button->SetAlign(alNone);
        button->SetBounds(left, 1, 21, 21);
        // A right margin of -1 lets neighbours overlap by one pixel, so that their edges coincide;
        // the last button has none.
        button->SetMargins({0, 1, button == CloseBtn ? 0 : -1, 1});
        button->SetAlignWithMargins(true);
        button->SetAlign(alLeft);
        left += 21;
    }
    if (MenuBtn) {
        MenuBtn->SetHint(L"|Presets");
        MenuBtn->SetPopupMenu(PresetsMenu);
        if (auto* const button = dynamic_cast<TQuickBtn*>(MenuBtn))
            button->BeforePopup = Bind<&TNameEditForm::IconBtnBeforePopup>(this);
    }
}

// ---- What is asked for

void TNameEditForm::Prepare(const String& text, int color1, int color2, int icon, int fontSize, int flags) {
    // Run reads the flags later to choose between the dialog and a bare menu.
    Flags = flags;
    SetResizable();
    // Sizes of 0 or less mean the usual 19 pixels.
    NameEdit->QuickFont().SetHeight(float(std::clamp(fontSize > 0 ? fontSize : 19, 1, 1000)));
    NameEdit->SetText(text);
    NameEdit->SelectAll();
    const bool hasText = !(flags & neNoText);
    NameEdit->SetVisible(hasText);
    SearchLabel->SetVisible(flags & neSearch);
    if (icon != int(NoNameIcon)) {
        IconBtn->SetVisible(true);
        IconBtn->QuickFont().SetFile(L"CvGlyphsEx.cvfont");
        BuildIconMenu();
        SetIconOf(icon);
    }
    // The second colour is set before the first: SetColorOf also tints the text selection, and the
    // last call wins, so the selection ends up in colour 1.
    if (flags & neSecondColor) {
        ColorBtns[1]->SetVisible(true);
        SetColorOf(1, color2);
        ColorBtns[0]->SetHint(L"|^d^^F2 / F3^Select color (Shift + right click to copy color 2)");
    }
    if (color1 != int(NoNameColor)) {
        ColorBtns[0]->SetVisible(true);
        // Has to come before BuildColorMenu, which fills empty recent entries with the colour of
        // this button.
        SetColorOf(0, color1);
        BuildColorMenu();
    }
    if (flags & nePresets) BuildPresets();
    // Comes after everything that shows or hides a button and after the font height is set,
    // because the size is computed from these.
    FitToText(NameEdit->QuickFont().GetBoxSize(1), hasText);
    ApplyPopupDispMetrics(this);
}

// Computes the window's size from the height of one text line. With margins of 2 and 22, a line of
// 24 gives a height of 48 and a least width of 7 * 24 = 168. One visible colour button adds 48 to
// the width, which makes 216.
void TNameEditForm::FitToText(int textHeight, bool hasText) {
    const int border = WindowBorder().Top;
    const int height = textHeight + NameEdit->Margins().Top + NameEdit->Margins().Bottom;
    const int buttonSize = height - NameEdit->Margins().Bottom + 1;
    // The title starts behind the visible buttons. Their right margins are added too, so that an
    // overlap of -1 is taken off again.
    int titleLeft = NewCaption->Padding().Left + 2;
    for (const TControl* const button : {static_cast<TControl*>(OkBtn), MenuBtn, CloseBtn})
        if (button && button->Visible()) titleLeft += button->Width() + button->Margins().Right;
    NewCaption->SetTextLeft(titleLeft);
    int titleWidth, titleHeight;
    NewCaption->QuickFont().MeasureText(NewCaption->Caption(), titleWidth, titleHeight);
    int width = hasText    ? std::max(7 * textHeight, titleLeft + titleWidth + NewCaption->TextRightGap)
                : CloseBtn ? CloseBtn->Left() + CloseBtn->Width()
                           : 3 * StripHeight;
    for (const TQuickBtn* const button : ColorBtns) width += button->Visible() ? height : 0;
    SetInnerBounds(KeepPlace, KeepPlace, width, height);
    FixSizeToCurrent();

    // The colour buttons are placed from the right edge inwards, the second one outermost. At a
    // height of 48 each is Round(40.8) = 41 wide. A hidden one gets width 0 and stays unaligned,
    // so it takes no room. What remains in right is where the caption ends.
    int right = border + width;
    for (const int i : {1, 0}) {
        TQuickBtn& button = *ColorBtns[i];
        button.SetAlign(alNone);
        const int size = button.Visible() ? Round(0.85 * height) : 0;
        button.SetBounds(right - size, border, size, height);
        right -= size;
        if (size) button.SetAlign(alRight);
    }
    const int left = border;
    // The strip begins one pixel above the text field's lower edge; without text it begins where
    // the field would have ended. Its height then fills the rest of the window.
    const int top = hasText ? NameEdit->Top() + NameEdit->Height() - 1 : border + buttonSize;
    NewCaption->SetBounds(left, top, right - left, border + height - top);
}

// Needs the final size and therefore runs after Prepare. It finds a wished position first and then
// pushes it into the work area of a monitor.
void TNameEditForm::PlaceAt(int x, int y) {
    const TBounds inner = GetInnerBounds();
    const int border = WindowBorder().Top + 1;
    POINT cursor{};
    const bool hasCursor = GetCursorPos(&cursor);
    TMonitor monitor;
    TRect place = {x, y, x + inner.Width, y + inner.Height};
    if (x == -1 && y == -1 && hasCursor) {
        // With the mouse at 500, 400, a window of 216 x 48 and an unscaled 9, the window spans 293
        // to 509 and 361 to 409, so the mouse is over its lower right corner.
        const int beyond = Metrics().Scale(9);  // the corner lies just behind the mouse
        place = {cursor.x + beyond - inner.Width, cursor.y + beyond - inner.Height, cursor.x + beyond,
                 cursor.y + beyond};
    } else if (x == -1 && y == -1) {
        // Without a mouse position the window is centred in the work area.
        place = Screen->WorkAreaRect();
        OffsetRectBy(place, (place.Width() - inner.Width) / 2, (place.Height() - inner.Height) / 2);
    } else {
        // Y is the middle of the text field, but the window is placed by its top. For y = 300, a
        // field 24 high and a top margin of 2, the top becomes 300 - 12 - 2 = 286.
        OffsetRectBy(place, 0, -NameEdit->Height() / 2 - NameEdit->Margins().Top);
    }
    // The monitor under the mouse decides, also when x and y were given; the rectangle is asked
    // when there is no such monitor.
    if (!hasCursor || !Screen->MonitorFromPoint({cursor.x, cursor.y}, monitor))
        monitor = Screen->MonitorFromRect(place);
    TRect area = monitor.WorkareaRect;
    InflateRectBy(area, -border);
    // The upper limit is applied last, so a window that is wider than the area keeps its right
    // edge inside and sticks out at the left. With an area from 100 to 300 and a width of 216,
    // left becomes 84.
    const int left = std::min(std::max(place.Left, area.Left), area.Right - inner.Width);
    const int top = std::min(std::max(place.Top, area.Top), area.Bottom - inner.Height);
    SetInnerBounds(left, top, inner.Width, inner.Height);
}

// Shows the dialog modally, or for the flags that want one menu opens just that menu at its
// button. Prepare has to have run, since it sets the flags and fills the menus. With both flags
// set, the icons win.
bool TNameEditForm::Run() {
    const bool onlyIcon = Flags & neIconOnly, onlyColor = Flags & neColorOnly;
    if (!onlyIcon && !onlyColor) {
        SetActiveControl(NameEdit);
        return ShowModal() == mrOk;
    }
    // The form may be destroyed while the menu is open or the messages are handled. The weak
    // reference is tested first, so that Accepted is not read from a dead object.
    const TWeakRef self(this);
    (onlyIcon ? static_cast<TQuickBtn*>(IconBtn) : ColorBtns[0])->ShowPopup(true);
    // ColorClick or IconClick sets Accepted, so without this call the choice would still be
    // waiting in the queue when the result is read.
    Application->ProcessMessages();  // brings the click
    return self && Accepted;
}

void TNameEditForm::FormActivate(TObject*) {
    constexpr int fingers = 2;
    auto* const button = dynamic_cast<TQuickBtn*>(MenuBtn);
    // With touch input the presets open at once, which spares a tap.
    if (button && button->Visible() && InputDeviceType == fingers) button->ShowPopup(false);
}

void TNameEditForm::NameEditKeyDown(TObject*, uint16_t& key, TShiftState shift) {
    // Serves as an index too: false is button 0, true is button 1. Shift picks the second colour
    // while its button is shown.
    const bool second = shift.Has(ssShift) && ColorBtns[1]->Visible();
    switch (key) {
        case VK_RETURN:
            ModalResult = mrOk;
            break;
        case VK_F2:
            // Shift also asks for a copy instead of a random colour: Shift+F2 copies colour 1 to
            // button 2, and does nothing when there is no second button.
            if (HasColor()) UseOtherColor(second, shift.Has(ssShift));
            break;
        case VK_F3:
            // A colour of 0 marks an empty entry, so F3 has no effect until a colour has been
            // used.
            if (HasColor() && RecentColors[0].Color) SetColorOf(second, RecentColors[0].Color);
            break;
        case VK_F5:
            // Without an icon there is no name to insert. The key still counts as handled.
            if (!IconBtn->Visible() || IconBtn->Tag <= 0) break;
            NameEdit->SetText(IconName(GetIcon()));
            NameEdit->SelectAll();
            break;
        default:
            return;
    }
    // Zero keeps a handled key from reaching the text field; other keys have returned above and go
    // on to it.
    key = 0;
}

// ---- Presets: names with their colours and icons

void TNameEditForm::AddPreset(const String& name, int color, int icon, TMenuBreak columnBreak) {
    TQuickMenuItem* const item =
        AddQuickMenuItem(PresetsMenu->Items(), -1, name, Bind<&TNameEditForm::PresetClick>(this));
    item->Flags += qmfNormalCaption;
    // Packs both values into one number, the icon in the top byte: icon 5 with colour 0x102030
    // gives 0x05102030. The shift is unsigned so that icons from 128 on do not run into the sign
    // bit; PresetClick unpacks it the same way.
    item->Tag = int(uint32_t(icon) << 24 | (uint32_t(color) & 0xFFFFFF));
    item->Break = columnBreak;
}

// Lists the recent names first and then the lines of the presets file. Without a file name, or
// when the file can't be opened, the recent ones remain.
void TNameEditForm::BuildPresets() {
    if (MenuBtn) MenuBtn->SetVisible(true);
    for (const TNameColor& recent : RecentNames)
        if (recent.Color) AddPreset(recent.Name, recent.Color, recent.Icon, mbNone);
    std::ifstream file;
    if (PresetsFileName.empty() || !OpenTextFile(file, PresetsFileName)) return;
    const bool hasRecent = PresetsMenu->Items()->Count() > 0;
    std::string line;
    for (int count = 1; std::getline(file, line);) {
        String rest = Utf8ToString(line);
        // A usable line has exactly two commas, for name, colour and icon. Others are skipped and
        // not counted, among them names that contain a comma themselves.
        if (std::ranges::count(rest, L',') != 2) continue;
        const String name = SplitToken(rest), color = SplitToken(rest);
        // Count is the number of the accepted line, starting at 1. The first one opens a new
        // column if recent names stand before it, and the 10th, 20th and so on open one with a
        // bar. So the first column of the file holds nine names and the next ones ten.
        const TMenuBreak columnBreak = count % 10 == 0 ? mbBarBreak : count == 1 && hasRecent ? mbBreak : mbNone;
        // A number that can't be read becomes 0, and the icon is cut to the one byte that
        // AddPreset has room for.
        AddPreset(name, StrToIntDef(color, 0), StrToIntDef(rest, 0) & 255, columnBreak);
        ++count;
    }
}

// Choosing a preset fills in the name and also accepts the dialog. Colour and icon are taken over
// where their buttons are shown.
void TNameEditForm::PresetClick(TObject* sender) {
    const auto& item = *static_cast<TMenuItem*>(sender);
    if (HasColor()) SetColorOf(0, int(item.Tag & 0xFFFFFF));
    if (IconBtn->Visible()) SetIconOf(int(uint32_t(item.Tag) >> 24));
    NameEdit->SetText(item.Caption());
    ModalResult = mrOk;
}
