/*
 * Turns WM_TOUCH messages into DoTouch calls on the controls under the fingers. HandleTouch reads
 * the inputs, HandleInput updates the stored contact of each, and Deliver groups the contacts by
 * control and hands them over as copies through Batch. Handlers may bring in new messages or free
 * controls, so pointers into Contacts must not be used after a Deliver. StartTouchTools has to run
 * first.
 */
#include "graphics/TouchTools.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "core/SharedLibrary.h"
#include "core/VistaUtil.h"
#include "graphics/InterfacePreferences.h"
#include "graphics/QuickCursors.h"
#include "graphics/QuickDispMetrics.h"

TTouchEngine* TouchEngine = nullptr;
int InputDeviceType = 0;

// HandleInput leaves the start fields alone. A handler that calls this while Down is set makes the
// current point the start, and Deliver keeps it.
void TTouchContact::RestartIfDown() {
    if (!IsDown()) return;
    StartX = X;
    StartY = Y;
    StartTime = MarkTime = Time;
}

bool TTouchContact::GetDelta(float& dx, float& dy) const {
    if (!(Flags & (Move | Down | Up))) return false;
    dx = (X - StartX) / MainMetrics.TrueScaleFactor;
    dy = (Y - StartY) / MainMetrics.TrueScaleFactor;
    return true;
}

// ---- The engine

static BOOL(WINAPI* GetTouchInputs)(HTOUCHINPUT, UINT, TOUCHINPUT*, int);
static BOOL(WINAPI* CloseTouchInputs)(HTOUCHINPUT);

void TTouchEngine::HandleTouch(TWinControl& control, WPARAM wParam, LPARAM lParam) {
    if (!GetTouchInputs || !CloseTouchInputs) return;
    const auto handle = reinterpret_cast<HTOUCHINPUT>(lParam);
    std::vector<TOUCHINPUT> inputs(LOWORD(wParam));
    const bool read = !inputs.empty() && GetTouchInputs(handle, UINT(inputs.size()), inputs.data(), sizeof(TOUCHINPUT));
    CloseTouchInputs(handle);  // before foreign code runs
    if (read) HandleInputs(control, inputs);
}

void TTouchEngine::HandleInputs(TWinControl& control, std::span<const TOUCHINPUT> inputs) {
    if (Target != &control) {
        if (!Target) Contacts.clear();  // they came through a window that is gone
        Target = &control;
    }
    // HandleInput may call Deliver, whose handlers can free the window; the rest of the message is
    // then dropped.
    const TWeakRef<TWinControl> alive(&control);
    for (const TOUCHINPUT& input : inputs) {
        if (!alive) return;
        HandleInput(control, input);
    }
    Deliver();
}

void TTouchEngine::HandleInput(TWinControl& control, const TOUCHINPUT& input) {
    // Inputs come in hundredths of a pixel: 12345 is 123 and 0.45. The conversions below take
    // whole pixels, so the fraction is added again after them.
    const float x = float(input.x) * 0.01F, y = float(input.y) * 0.01F;
    TPoint point{Round(x), Round(y)};
    const float fractionX = x - float(point.X), fractionY = y - float(point.Y);
    if (WinApiEntries.PhysicalToLogicalPoint) WinApiEntries.PhysicalToLogicalPoint(control.Handle(), &AsPOINT(point));

    TTouchContact* contact = FindContact(input.dwID);
    // If one message moves and lifts the same finger, the move goes out first, else the second
    // input would overwrite it. Deliver can erase or shift contacts, hence the new search.
    if (contact && !(contact->Flags & TTouchContact::Delivered)) {  // its control hasn't seen the last change yet
        Deliver();
        contact = FindContact(input.dwID);
    }
    const bool down = input.dwFlags & TTouchContact::Down;
    // Only a touch down or a mere hover chooses the control; moves and lifts stay with the one
    // chosen before, even outside it.
    if (down || (input.dwFlags & 15) == TTouchContact::InRange) {
        TControl* const found = FindTouchControl(point);
        // Asked before AddContact, which would itself make the control known.
        const bool capture = down && found && IndexOfControl(found) < 0;
        if (!contact) {
            contact = &AddContact(found, input.dwID);
            if (capture) contact->Flags = TTouchContact::Marked;
        }
        contact->Control = found;
    }
    if (!contact) return;

    if (contact->Control) point = contact->Control->ScreenToClient(point);
    TTouchContact now = *contact;
    now.Time = input.dwTime;
    now.X = float(point.X) + fractionX;
    now.Y = float(point.Y) + fractionY;
    const bool sized = input.dwMask & TOUCHINPUTMASKF_CONTACTAREA;
    now.CX = sized ? float(input.cxContact) * 0.01F : -1;
    now.CY = sized ? float(input.cyContact) * 0.01F : -1;
    const auto state = [](const TTouchContact& c) { return std::tuple(c.Flags & 31, c.X, c.Y, c.CX, c.CY); };
    // The mask clears the three top bits, which hold the engine's own flags.
    now.Flags = (input.dwFlags & 0x1FFFFFFF) | (contact->Flags & TTouchContact::Marked);
    if (state(now) == state(*contact)) now.Flags |= TTouchContact::Unchanged;
    *contact = now;
}

// The handlers work on copies, and the list is in order before the first one runs: they may open menus, whose messages
// come back here, or free controls.
void TTouchEngine::Deliver() {
    std::vector<std::vector<TTouchContact>> batches;
    for (const TTouchContact& contact : Contacts) {
        if (!contact.Control) continue;
        // Comparing with the last batch alone relies on a control's contacts lying side by side.
        if (batches.empty() || batches.back().front().Control != contact.Control) batches.emplace_back();
        batches.back().push_back(contact);
    }
    // Lifted and hovering contacts leave the list now; their copies still reach the handler.
    std::erase_if(Contacts, [](const TTouchContact& contact) {
        return !contact.Control || contact.IsUp() || (contact.Flags & 15) == TTouchContact::InRange;
    });
    for (TTouchContact& contact : Contacts) {
        // Down counts once: Down and InRange, 10, become Move and InRange, 9, so a finger that
        // rests compares as unchanged at its next input.
        if (contact.IsDown()) contact.Flags ^= TTouchContact::Down | TTouchContact::Move;
        contact.Flags |= TTouchContact::Delivered | TTouchContact::Unchanged;
    }

    for (std::vector<TTouchContact>& batch : batches) {
        const auto unchanged = [](const TTouchContact& contact) { return contact.Flags & TTouchContact::Unchanged; };
        TControl* const control = batch.front().Control;  // may have been freed by the handler before
        if (!control || std::all_of(batch.begin(), batch.end(), unchanged)) continue;
        // A menu's messages may deliver in the middle of DoTouch; the outer batch must be back
        // afterwards.
        const auto outer = std::exchange(Batch, std::span(batch));
        try {
            control->DoTouch();
        } catch (...) {  // a faulty handler must not stop the messages
        }
        Batch = outer;
        // Positions and flags are not copied back, since a nested delivery may have brought newer
        // ones.
        for (const TTouchContact& seen : batch)
            if (TTouchContact* const kept = FindContact(seen.ID)) {
                kept->StartX = seen.StartX;
                kept->StartY = seen.StartY;
                kept->StartTime = seen.StartTime;
                kept->MarkTime = seen.MarkTime;
                kept->UserData = seen.UserData;
            }
    }
}

TTouchContact* TTouchEngine::FindContact(uint32_t id) {
    const auto found = std::find_if(Contacts.begin(), Contacts.end(), [=](const auto& c) { return c.ID == id; });
    return found == Contacts.end() ? nullptr : &*found;
}

// With A, A, B in the list, another A goes to index 2 and a C to the front.
TTouchContact& TTouchEngine::AddContact(TControl* control, uint32_t id) {
    const auto last =
        std::find_if(Contacts.rbegin(), Contacts.rend(), [=](const auto& c) { return c.Control == control; });
    TTouchContact contact;
    contact.Control = control;
    contact.ID = id;
    return *Contacts.insert(last == Contacts.rend() ? Contacts.begin() : last.base(), contact);
}

int TTouchEngine::IndexOfControl(const TControl* control) const {
    for (size_t i = 0; i < Contacts.size(); i++)
        if (Contacts[i].Control == control) return int(i);
    return -1;
}

TControl* TTouchEngine::FindTouchControl(TPoint screenPoint) {
    TControl* const control = FindDragTarget(screenPoint, false);
    return control && control->ControlStyle.Has(csTouch) ? control : nullptr;
}

void TTouchEngine::ClearTarget() {
    Target = nullptr;
    Contacts.clear();
}

void SetInputDeviceType(int value, unsigned flags) {
    if (value != InputDeviceType) {
        InputDeviceType = value;
        if (!(flags & KeepCursors)) RegisterGlyphCursors();
    }
    // The menus are reset even when the value stays the same.
    if (InterfacePreferences) InterfacePreferences->ResetMenuLook();
}

void StartTouchTools() {
    const HMODULE user32 = GetModuleHandleW(L"user32.dll");
    // Looked up at run time, since Windows before 7 has neither function; HandleTouch then does
    // nothing.
    BindFunction(user32, GetTouchInputs, "GetTouchInputInfo");
    BindFunction(user32, CloseTouchInputs, "CloseTouchInputHandle");
    if (!TouchEngine) TouchEngine = new TTouchEngine;
}

void StopTouchTools() {
    delete TouchEngine;
    TouchEngine = nullptr;
}
