#pragma once
// Touch. Controls whose style has csTouch get their contacts themselves instead of the mouse messages that Windows
// makes of them: once per message and control DoTouch is called, which reads its contacts from TouchEngine.
//
//     for (int i = 0; i < TouchEngine->BatchCount(); i++) Follow(TouchEngine->GetContact(i));
//
// UI thread.
#include <array>
#include <span>

#include "vcl/WinControls.h"

struct TTouchContact {
    enum : uint32_t {
        Move = 1,
        Down = 2,
        Up = 4,
        InRange = 8,
        Marked = 1u << 29,     // the control got its first contact with this down
        Delivered = 1u << 30,  // in an earlier batch
        Unchanged = 1u << 31   // since that one
    };

    TWeakRef<TControl> Control;
    float StartX = 0, StartY = 0;  // where it went down
    uint32_t StartTime = 0, MarkTime = 0;
    uint32_t ID = 0;
    uint32_t Time = 0;  // of the last input, in milliseconds
    uint32_t Flags = 0;
    float X = 0, Y = 0;                                  // in the control's pixels, with fractions
    float CX = -1, CY = -1;                              // size of the contact; -1 when unknown
    std::array<int32_t, 4> UserData = {-1, -1, -1, -1};  // free for the control

    bool IsMarked() const { return Flags & Marked; }
    bool IsDown() const { return Flags & Down; }
    bool IsUp() const { return Flags & Up; }
    void RestartIfDown();
    // The movement since the start, as on a screen of 96 pixels per inch. False when the contact only hovers.
    bool GetDelta(float& dx, float& dy) const;
};

class TTouchEngine {
public:
    void HandleTouch(TWinControl& control, WPARAM wParam, LPARAM lParam);  // a WM_TOUCH message
    void HandleInputs(TWinControl& control, std::span<const TOUCHINPUT> inputs);

    // For DoTouch: the contacts of the control that is being called. What it stores in them is kept.
    int BatchCount() const { return int(Batch.size()); }
    TTouchContact& GetContact(int index) { return Batch[size_t(index)]; }

    int IndexOfControl(const TControl* control) const;  // of its first contact, or -1
    static TControl* FindTouchControl(TPoint screenPoint);
    void ClearTarget();

private:
    void HandleInput(TWinControl& control, const TOUCHINPUT& input);
    TTouchContact* FindContact(uint32_t id);
    TTouchContact& AddContact(TControl* control, uint32_t id);
    void Deliver();

    TWeakRef<TWinControl> Target;         // whose messages come in
    std::vector<TTouchContact> Contacts;  // those of one control lie side by side
    std::span<TTouchContact> Batch;
};
extern TTouchEngine* TouchEngine;

// 0 the mouse; 1 and 2 give controls more room for fingers. Popup menus go back to their default look.
extern int InputDeviceType;
constexpr unsigned KeepCursors = 1;  // don't make the glyph cursors anew
void SetInputDeviceType(int value, unsigned flags);

void StartTouchTools();
void StopTouchTools();
