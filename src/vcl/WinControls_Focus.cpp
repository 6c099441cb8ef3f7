// Focus, tab order and keys.
//
// Every key is offered to the focused control first, as CN_KEYDOWN and so on: there shortcuts of menus, accelerators
// and dialog keys are found. What nobody took then comes as WM_KEYDOWN. The application's loop does that, and so does a
// host built like it; in any other host the window offers the key to itself.
#include <algorithm>
#include <utility>

#include "vcl/Forms.h"
#include "vcl/Menus.h"

bool TWinControl::Focused() const {
    return FHandle && GetFocus() == FHandle;
}

bool TWinControl::CanFocus() {
    for (TControl* control = this; control; control = control->Parent()) {
        if (dynamic_cast<TForm*>(control) && !control->Parent()) break;
        if (!control->Visible() || !control->Enabled()) return false;
    }
    return true;
}

void TWinControl::SetFocus() {
    if (TForm* form = GetParentForm(this))
        form->FocusControl(this);
    else if (HWND window = Handle())
        ::SetFocus(window);
}

void TWinControl::RemoveFocus(bool removing) {
    if (TForm* form = GetParentForm(this)) form->DefocusControl(this, removing);
}

void TWinControl::DoEnter() {
    if (OnEnter) OnEnter(this);
}

void TWinControl::DoExit() {
    if (OnExit) OnExit(this);
}

// ---- Tab order
int TWinControl::TabOrder() const {
    if (!FParent) return -1;
    const auto& list = FParent->FTabList;
    return int(std::find(list.begin(), list.end(), this) - list.begin());
}

void TWinControl::SetTabOrder(int order) {
    if (!FParent) return;
    auto& list = FParent->FTabList;
    std::erase(list, this);
    list.insert(list.begin() + std::clamp(order, 0, int(list.size())), this);
}

void TWinControl::GetTabOrderList(std::vector<TWinControl*>& list) {
    for (TWinControl* child : FTabList) {
        list.push_back(child);
        child->GetTabOrderList(list);
    }
}

TWinControl* TWinControl::FindNextControl(TWinControl* current, bool goForward, bool checkTabStop, bool checkParent) {
    std::vector<TWinControl*> list;
    GetTabOrderList(list);
    const int count = int(list.size());
    const int start = int(std::find(list.begin(), list.end(), current) - list.begin());
    int index = start < count ? start : goForward ? -1 : count;
    for (int i = 0; i < count; ++i) {
        index = goForward ? (index + 1) % count : (index + count - 1) % count;
        TWinControl* control = list[size_t(index)];
        if (control->CanFocus() && (!checkTabStop || control->TabStop()) && (!checkParent || control->Parent() == this))
            return control;
    }
    return nullptr;
}

void TWinControl::SelectNext(TWinControl* current, bool goForward, bool checkTabStop) {
    if (TWinControl* next = FindNextControl(current, goForward, checkTabStop, !checkTabStop)) next->SetFocus();
}

void TWinControl::SelectFirst() {
    TWinControl* first = FindNextControl(nullptr, true, true, false);
    if (!first) first = FindNextControl(nullptr, true, false, false);
    if (first) first->SetFocus();
}

// ---- Keys that are more than input: true when one was taken
TWinControl* TWinControl::DialogRoot() {
    TWinControl* root = this;
    while (root->Parent()) root = root->Parent();
    return root;
}

bool TWinControl::IsMenuKey(TMessage& message) {
    for (TControl* control = this; control; control = control->Parent()) {
        TPopupMenu* menu = control->GetPopupMenu();
        if (menu && menu->IsShortCut(message)) return true;
    }
    return false;
}

static LRESULT DialogCodeThatKeeps(WPARAM key) {
    switch (key) {
        case VK_TAB:
            return DLGC_WANTTAB;
        case VK_LEFT:
        case VK_RIGHT:
        case VK_UP:
        case VK_DOWN:
            return DLGC_WANTARROWS;
        case VK_RETURN:
        case VK_EXECUTE:
        case VK_ESCAPE:
        case VK_CANCEL:
            return DLGC_WANTALLKEYS;
        default:
            return 0;
    }
}

bool TWinControl::TakesKeyFirst(TMessage& message) {
    const WPARAM key = message.WParam;
    const LRESULT code = DialogCodeThatKeeps(key);
    switch (message.Msg) {
        case CN_KEYDOWN:
            if (IsMenuKey(message) || Perform(CM_CHILDKEY, key, LPARAM(this))) return true;
            return code && !Perform(CM_WANTSPECIALKEY, key) && !(Perform(WM_GETDLGCODE) & code) &&
                   DialogRoot()->Perform(CM_DIALOGKEY, key, message.LParam);
        case CN_KEYUP:
            return code && Perform(CM_WANTSPECIALKEY, key);
        case CN_CHAR:
            return !(Perform(WM_GETDLGCODE) & DLGC_WANTCHARS) &&
                   DialogRoot()->Perform(CM_DIALOGCHAR, key, message.LParam);
        case CN_SYSKEYDOWN:
            return IsMenuKey(message) || Perform(CM_CHILDKEY, key, LPARAM(this)) ||
                   DialogRoot()->Perform(CM_DIALOGKEY, key, message.LParam);
        case CN_SYSCHAR:
            return key != VK_SPACE && DialogRoot()->Perform(CM_DIALOGCHAR, key, message.LParam);
        default:
            return false;
    }
}

struct TKeyOffer {
    UINT Msg = 0;
    WPARAM Key = 0;
    LONG Time = 0;
    bool operator==(const TKeyOffer&) const = default;
};
static TKeyOffer lastOffer;                     // that nobody took
static const TWinControl* offeredTo = nullptr;  // the key's character waits for the same control
static TWeakRef<TWinControl> pressedIn;         // the panel or dialog

// True when the key was taken and isn't to come as input.
bool TWinControl::OfferKey(UINT message, WPARAM wParam, LPARAM lParam) {
    const UINT kind = message >= CN_BASE ? message - CN_BASE : message;
    const bool isDown = kind == WM_KEYDOWN || kind == WM_SYSKEYDOWN;
    if (!isDown && kind != WM_KEYUP && kind != WM_CHAR && kind != WM_SYSCHAR) return false;
    // A key that is still held down for a command that has opened or closed a dialog isn't meant for what is there now.
    const bool isRepeated = kind != WM_KEYUP && WasKeyDown(lParam);
    if (isDown && !isRepeated) pressedIn = DialogRoot();
    if (isRepeated && pressedIn != DialogRoot()) return true;
    // The key has opened a dialog whose loop brings us the character: Windows would open the host's menu for it.
    if ((kind == WM_CHAR || kind == WM_SYSCHAR) && offeredTo == this) return true;
    const TKeyOffer offer{kind, wParam, GetMessageTime()};
    if (message >= CN_BASE) {  // a loop does it
        lastOffer = offer;
        return false;
    }
    if (std::exchange(lastOffer, {}) == offer) return false;
    TMessage offered{CN_BASE + message, wParam, lParam};
    const TWinControl* const outer = std::exchange(offeredTo, isDown ? this : offeredTo);
    HandleFromWindows(offered);
    offeredTo = outer;
    if (!offered.Result) return false;
    // Its character is waiting already.
    MSG character;
    const UINT first = kind == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
    if (isDown) TakeMessage(character, nullptr, first, first + 1);
    return true;
}

// ---- Keys as input. A handler that takes one leaves 0 in its place.
bool TWinControl::DoKeyDown(TMessage& message) {
    TForm* form = GetParentForm(this, false);
    if (form && form != this && form->KeyPreview && form->DoKeyDown(message)) return true;
    if (ControlStyle.Has(csNoStdEvents)) return false;
    uint16_t key = LOWORD(message.WParam);
    KeyDown(key, KeyDataToShiftState(message.LParam));
    message.WParam = key;
    return key == 0;
}

bool TWinControl::DoKeyUp(TMessage& message) {
    TForm* form = GetParentForm(this, false);
    if (form && form != this && form->KeyPreview && form->DoKeyUp(message)) return true;
    if (ControlStyle.Has(csNoStdEvents)) return false;
    uint16_t key = LOWORD(message.WParam);
    KeyUp(key, KeyDataToShiftState(message.LParam));
    message.WParam = key;
    return key == 0;
}

bool TWinControl::DoKeyPress(TMessage& message) {
    TForm* form = GetParentForm(this, false);
    if (form && form != this && form->KeyPreview && form->DoKeyPress(message)) return true;
    if (ControlStyle.Has(csNoStdEvents)) return false;
    auto key = wchar_t(message.WParam);
    KeyPress(key);
    message.WParam = key;
    return key == 0;
}

void TWinControl::KeyDown(uint16_t& key, TShiftState shift) {
    if (OnKeyDown) OnKeyDown(this, key, shift);
}

void TWinControl::KeyUp(uint16_t& key, TShiftState shift) {
    if (OnKeyUp) OnKeyUp(this, key, shift);
}

void TWinControl::KeyPress(wchar_t& key) {
    if (OnKeyPress) OnKeyPress(this, key);
}
