#pragma once
// Text fields: TQuickEdit has one line, TQuickMemo many.
//
//     auto* comment = Make<TQuickMemo>(this, L"Comment", {8, 8, 240, 90});
//     comment->SetText(L"Recorded in the hall\r\nat night");
//     comment->OnChange = Bind<&TMyForm::CommentChange>(this);
//
// Line breaks are a single CR in Text, whatever came in. Positions count UTF-16 characters. What the field takes as
// text never reaches the buttons of its dialog, though they may sit on Enter or on the space bar.
#include "controls/text/MemoLayout.h"
#include "controls/VectorPanel.h"
#include "ui/menus/QuickPopupMenu.h"

enum TQuickMemoOption {
    qmSingleLine,
    qmWordBreak,    // wraps between words
    qmCharBreak,    // wraps anywhere
    qmFillWidth,    // justified while it isn't edited
    qmAutoYOffset,  // the font sits in the middle of tight lines
    qmPassword,     // shows stars and never copies
    qmNumerical,    // only digits and "+,-." can be typed; the decimals are paler
    qmNoZoom,
    qmUseTab,             // Tab is text, too
    qmNoUnfocus,          // Escape and Enter are the dialog's
    qmNoUnfocusOnAccept,  // Enter runs OnExit and keeps the focus
    qmVFadeOut,           // text fades out in the top and bottom margins
    qmHFadeOut,
};
using TQuickMemoOptions = TSet<TQuickMemoOption>;

enum TQuickMemoAccessMode {
    qmFull,      // can be edited
    qmReadOnly,  // can be selected and copied
    qmViewOnly,  // can be scrolled
};

using TOnQuickMemoGetDisplayText = TMethod<void(TObject* sender, String& text)>;

using TAlphaColor = uint32_t;  // 0xAARRGGBB: unlike in a TColor, blue is lowest

class TQuickCustomMemo : public TVectorPanel {
public:
    // ---- Text. Setting it can't be undone; OnChange runs, except with SetTextSilent
    const String& Text() const { return Data.Text; }
    bool Shows(const String& text) const { return Data.Text == Normalized(text); }
    void SetText(const String& text);
    void SetTextSilent(const String& text);
    void AddLine(const String& line);
    TNotifyEvent OnChange;
    TOnQuickMemoGetDisplayText OnGetDisplayText;  // changes the text as it is painted

    // ---- Behaviour and look
    TQuickMemoOptions Options() const { return FOptions; }
    void SetOptions(TQuickMemoOptions options);
    TQuickMemoAccessMode AccessMode() const { return FAccessMode; }
    void SetAccessMode(TQuickMemoAccessMode mode);
    TAlignment Alignment() const { return FAlignment; }
    void SetAlignment(TAlignment alignment);
    TAlphaColor SelColor() const { return FSelColor; }
    void SetSelColor(TAlphaColor color);
    void SetTextMargin(TPoint margin);

    // ---- Caret and selection
    int CaretPos() const { return Data.CaretPos; }
    void SetCaretPos(int position);
    bool HasSelection() const { return Data.SelAnchor >= 0 && Data.SelEnd >= 0; }
    void GetSelRange(int& begin, int& end) const;
    String GetSelText() const;
    void Select(int begin, int end);  // the caret goes to the end
    void SelectAll();

    // ---- Editing, as the user does it; nothing unless the field can be edited now
    void InsertText(const String& text);
    void Undo();  // one step; once more brings it back
    void Cut();
    void Copy();
    void Paste();
    void Clear();  // deletes the selection

    int CharIndexAt(int x, int y);
    void Zoom(int delta, TPoint p);  // keeps the line at the point where it is. 10000 + height: to this height
    void SetFocus() override;

    // ---- For descendants
    virtual void TextChanged();
    void Init() override;
    void Loaded() override;
    void Shutdown() override;
    void Paint() override;
    void CreateWnd() override;
    void ScrollerChanged(TNumBar* scroller) override;
    void LayoutScrollers() override;
    void ChangeScale(int m, int d) override;
    TPopupMenu* GetPopupMenu() override;
    void DoGesture(const TGestureEventInfo& info, bool& handled) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void KeyDown(uint16_t& key, TShiftState shift) override;
    void Dispatch(TMessage& message) override;

private:
    struct TState {  // all that an undo brings back
        String Text;
        int CaretPos = 0;
        int SelAnchor = -1, SelEnd = -1;  // -1: nothing is selected
    };
    enum class TUnit { Character, Word, Line };

    // ---- Editing
    bool IsSingleLine() const { return FOptions.Has(qmSingleLine); }
    bool Wraps() const { return !IsSingleLine() && (FOptions.Has(qmWordBreak) || FOptions.Has(qmCharBreak)); }
    String Normalized(const String& text) const;
    int Length() const { return int(Data.Text.size()); }
    int Limited(int position) const;
    void Unselect() { Data.SelAnchor = Data.SelEnd = -1; }
    void SaveUndo() { UndoData = Data, CanUndo = true; }
    void EraseSelection();
    bool Changed();  // after every edit; False when the field is gone
    void Insert(const String& text);
    void ResetText(const String& text);
    void MoveToBoundary(int& position, int direction, TUnit unit) const;
    static bool IsWordCharacter(wchar_t c);
    void SetCurMode(TQuickMemoAccessMode mode);

    // ---- Keys and mouse
    bool TakesAsText(wchar_t c) const;
    bool TakesKey(uint16_t key, TShiftState shift) const;
    bool HandleKey(uint16_t key, TShiftState shift);
    bool MoveCaret(uint16_t key, bool byWord);
    void MoveRows(int rows);
    void DeleteByKey(bool isForward, bool byWord);
    bool TypeSpecial(uint16_t key, TShiftState shift);
    void TypeCharacter(wchar_t c);
    bool HandleDialogKey(WPARAM key);
    bool HandleAppCommand(int command);
    void FocusChanged();
    void CreateMenu();
    void MenuPopup(TObject*);
    void MenuClick(TObject* item);

    // ---- Layout
    void UpdateTextFlags();
    void UpdateLineHeight();
    void UpdateYOffset();
    void FontChanged();
    void Relayout();
    std::wstring_view GetDisplayText(bool forPaint, String& changed);  // the text itself when nothing changes it
    int UnwrappedWidth(std::wstring_view text);
    TPoint CharPoint(int index) const;  // in the content

    // ---- Caret
    void UpdateCaret();
    void InvalidateCaret();
    void EnsureCaretVisible();
    void ResetBlink();
    void BlinkTick();
    void CreateSystemCaret();
    void PlaceSystemCaret();
    void PaintSelection(TDIB& dib);
    void PaintFading(TDIB& dib, const TRect& content);

    TState Data, UndoData;
    bool CanUndo = false;
    TQuickMemoOptions FOptions{qmSingleLine};
    TQuickMemoAccessMode FAccessMode = qmFull, CurMode = qmFull;  // CurMode: the user may lock the text
    TAlignment FAlignment = taLeftJustify;
    TAlphaColor FSelColor = 0xFF0080FF;
    TPoint FTextMargin{4, 1};

    TMemoLayout Layout;
    TRect LayoutRect;  // the area of the layout in the content
    int TextFlags = 0, LineHeight = 1;
    bool IsArranging = false;

    TPoint Caret;
    bool HasCaret = false, HasSystemCaret = false;
    int PreferredX = 0;  // where moves up and down aim
    float CaretWidth = 1;
    int CaretAlpha = 0;  // 0..256
    uint32_t BlinkStart = 0;

    wchar_t FirstHalf = 0;      // of a character that takes two
    wchar_t TypedByKey = 0;     // has been inserted when its key went down
    wchar_t TypedSpace = L' ';  // what the space bar inserts
    bool IsDragging = false;
    TUnit DragUnit = TUnit::Character;
    int DragBegin = 0, DragEnd = 0;  // the word or line where the drag began
    int PanAnchor = 0;
    float ZoomRef = 1;
    TQuickPopupMenu* Menu = nullptr;
};

void StopQuickMemos();  // when the library goes

class TQuickEdit : public TQuickCustomMemo {
public:
    void Init() override;
};

class TQuickMemo : public TQuickCustomMemo {
public:
    void Init() override;
};
