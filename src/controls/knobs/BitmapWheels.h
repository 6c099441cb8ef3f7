#pragma once
// Knobs made of pictures: a strip with one frame for each position, and a ring filled through a mask.
#include "controls/knobs/Wheels.h"
#include "graphics/BmpLists.h"

class TWAVWheel : public TCustomWheel {
public:
    TDIBmpList* BmpList() const { return FBmpList; }
    void SetBmpList(TDIBmpList* value);

    void Paint() override;
    void ChangeScale(int m, int d) override;

protected:
    void PaintFrame(int x, int y, double frame);  // between two frames: a blend of both

private:
    TWeakRef<TDIBmpList> FBmpList;
};

class TCircleWheel : public TWAVWheel {
public:
    TDIBmpList* Mask() const { return FMask; }  // 8 bits: where the ring may be
    TDIBmpList* Back() const { return FBack; }  // below everything
    void SetMask(TDIBmpList* value);
    void SetBack(TDIBmpList* value);

    int BmpX = 0, BmpY = 0;    // where the strip lies
    float BmpSpinSpeed = 150;  // frames over the whole range

    float CircleX = 0, CircleY = 0;
    float StartAngle, EndAngle;
    TColor CircleColor = 0x30A8FF, CirclePressedColor = 0x30A8FF;
    float Alpha = 1;
    int BlurAlpha = 0;  // a glow below the ring; negative: the glow alone
    int BlurAmount = 5;

    float LineThickness = 1.75f, LineStart = 0, LineEnd = 16, OutlineEnd = 0;  // the pointer, from the centre
    TColor LineColor = 0, LinePressedColor = 0;
    float LineAlpha = 0;

    using TCustomWheel::FXBlink;
    using TCustomWheel::FXWhen;
    TMethod<void(TObject* sender, TColor& color, TColor& pressedColor, float& sa, float& ea)> OnAdjustCircle;
    TMethod<void(TObject* sender, TColor& color, float& sa, float& ea, float& a)> OnGhostCircle;

    TCircleWheel();
    void Init() override;
    void Paint() override;
    void ChangeScale(int m, int d) override;

private:
    struct TArc {
        float From, To;
    };
    TArc ArcAngles(float position) const;
    void PaintArc(TDIB& target, TArc arc, TColor color, float alpha);
    void PaintBlurred(TDIB& target, TArc arc, TColor color);
    void PaintPointer(TDIB& target);
    TWeakRef<TDIBmpList> FMask, FBack;
};
