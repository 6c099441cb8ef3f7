// Text fields of all kinds, the name dialog and the animations that float above the desktop.
#include "controls/buttons/QuickBtn.h"
#include "controls/text/NameEdit.h"
#include "controls/text/QuickMemo.h"
#include "gallery/Gallery.h"
#include "ui/LayeredAnims.h"

namespace {

// Creates one field in the gallery's common look and returns it as its own type, so that a caller
// can go on with what only some fields need, such as SetAlignment for the number or SetAccessMode
// for the memos.
template <class Field>
Field* AddField(TGalleryPanel& page, const wchar_t* text, TBounds bounds, TQuickMemoOptions options) {
    auto* const field = Make<Field>(&page, L"Field", bounds);
    field->SetStyle(psSoberFocus);
    field->SetColor(0x2B2723);
    field->SetScrollerColor(0x2B2723);
    field->QuickFont().SetName(L"P_Normal");
    field->QuickFont().SetColor(0xE5F0F5);
    field->SetOptions(options);
    field->SetText(text);
    return field;
}

// The handlers keep no state of their own. They are bound to the address of the one static object
// below, which outlives any click, whereas a local object in BuildTexts would be gone by then.
struct TActions {
    void Name(TObject* button) {
        String name = static_cast<TQuickBtn*>(button)->Caption();
        // The dialog edits the local copy, so the caption stays as it was unless the dialog
        // returns true.
        if (ShowNameEdit(-1, -1, L"Region name", name)) static_cast<TQuickBtn*>(button)->SetCaption(name);
    }
    void ColoredName(TObject* button) {
        auto* const b = static_cast<TQuickBtn*>(button);
        String name = b->Caption();
        // Only name and color go back to the button. The second colour and the icon start from
        // these values at each click, and what is chosen for them is dropped.
        int color = int(b->Color()), second = 0x587A4A, icon = 2;
        if (!ShowNameEditEx(-1, -1, L"Track", name, color, second, icon, 0, nePresets | neSecondColor)) return;
        b->SetCaption(name);
        b->SetColor(TColor(color));
    }
    void Fly(TObject* button) {
        auto* const b = static_cast<TQuickBtn*>(button);
        // The text starts at the middle of the button's right edge: for a button of 150 by 24,
        // that is (150, 12), turned into screen coordinates.
        AnimateText(b->ClientToScreen({b->Width(), b->Height() / 2}), L"Saved");
    }
    void Work(TObject*) {
        BeginWaitAnimation();
        // This blocks the thread that handles the click, so the animation has to get by without it
        // for three seconds.
        Sleep(3000);
        EndWaitAnimation();
    }
} actions;

void BuildTexts(TGalleryPanel& page) {
    // One text for all three memos makes their options comparable. The note sign stands at the end
    // of its literal, because a hex escape swallows any hex digits that follow it.
    const wchar_t* const story =
        L"The impulse was recorded in an old water tower, forty metres high, with a starting pistol and two omnis.\r\n"
        L"Its decay is close to twenty seconds; shorten it before use.\r\n\r\nNo rights reserved. \x266B";
    page.Text(16, 12, L"Edited, justified, and with room for one line");
    AddField<TQuickMemo>(page, story, {16, 36, 230, 120}, {qmWordBreak});
    AddField<TQuickMemo>(page, story, {262, 36, 230, 120}, {qmWordBreak, qmFillWidth})->SetAccessMode(qmReadOnly);
    AddField<TQuickMemo>(page, story, {508, 36, 230, 120}, {qmVFadeOut})->SetAccessMode(qmViewOnly);
    AddField<TQuickEdit>(page, L"Water tower", {16, 174, 230, 22}, {qmSingleLine});
    AddField<TQuickEdit>(page, L"120.375", {262, 174, 110, 22}, {qmSingleLine, qmNumerical})
        ->SetAlignment(taRightJustify);
    AddField<TQuickEdit>(page, L"secret", {382, 174, 110, 22}, {qmSingleLine, qmPassword});

    const auto button = [&](const wchar_t* caption, int left, const TNotifyEvent& onClick) {
        auto* const b = Make<TQuickBtn>(&page, L"Button", {left, 220, 150, 24});
        b->SetCaption(caption);
        b->SetColor(0x7A6A58);
        b->SetStyle(FS_Sober);
        b->SetStayDown(false);
        b->QuickFont().SetName(L"P_Normal");
        b->QuickFont().SetColor(0xF0F0F0);
        b->OnClick = onClick;
    };
    button(L"Rename me", 16, Bind<&TActions::Name>(&actions));
    button(L"With colours", 182, Bind<&TActions::ColoredName>(&actions));
    button(L"Say something", 348, Bind<&TActions::Fly>(&actions));
    button(L"Work for 3 seconds", 514, Bind<&TActions::Work>(&actions));
}

const TGalleryPage texts(L"Texts", BuildTexts);

}  // namespace
