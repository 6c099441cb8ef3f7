/*
 * Holds the geometry, colours and hit tests of a knob, while TVectorWheelPainter draws it from
 * that state. UpdateGeometry also lets the painter measure how far the drawing reaches beyond the
 * control; the result, OutsideRect, sets the size and origin of the cached cap image. Colour
 * setters only repaint, and a change that alters the drawn extent has to go through
 * UpdateGeometry. Angles are in radians and grow counter-clockwise, while positions run clockwise
 * from Start to End.
 */
#include "controls/knobs/VectorWheel.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "controls/knobs/VectorWheelPainter.h"
#include "controls/Shades.h"
#include "core/AllTools.h"
#include "graphics/DIBmp.h"

constexpr float Pi = 3.14159265f;

// ---- Angles

TWheelAngles TWheelAngles::WithGap(float gap) {
    // The gap lies around 1.5 pi, straight down, and the argument is half its width in units of
    // pi. A gap of 0.25 gives 1.25 pi and 1.75 pi.
    return {(1.5f - gap) * Pi, (1.5f + gap) * Pi};
}

// What the gap leaves of the circle: 1.5 pi for a gap of 0.25, the full 2 pi for none.
float TWheelAngles::Sweep() const {
    return 2 * Pi - End + Start;
}

// Measures clockwise from Start. With a gap of 0.25, straight up is 0.75 pi of 1.5 pi and gives
// 0.5. A point inside the gap has turned further than the sweep and is clamped to 1. An empty
// sweep gives 0, which avoids the division.
float TWheelAngles::PositionAt(float angle) const {
    float turned = Start - angle;
    if (turned < 0) turned += 2 * Pi;
    const float sweep = Sweep();
    return sweep > 0 ? std::clamp(turned / sweep, 0.f, 1.f) : 0;
}

// The arc runs clockwise, so From is the larger angle except for the endless mark. That is why
// wwRight ends at End less a full turn. An endless wheel fills only a short mark around the
// pointer, and only if it has no gap.
TWheelAngles::TArc TWheelAngles::Fill(float position, TWheelOptions options, float halfWidth) const {
    const float angle = At(position);
    if (options.Has(wwEndless) && IsFullTurn()) return {angle - halfWidth, angle + halfWidth};
    if (options.Has(wwCentered)) return {At(0.5f), angle};
    if (options.Has(wwRight)) return {angle, End - 2 * Pi};
    return {Start, angle};
}

// ---- Life

TVectorWheel::TVectorWheel() {
    SetAngleGap(1 / 7.f);
    FRailColor = Colors[Gear];
    FRailRingColor = clDefault;
}

TVectorWheel::~TVectorWheel() = default;

void TVectorWheel::Init() {
    TBaseVectorWheel::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly | qfTransparent);
    SetRulerBigSteps(RulerBigSteps());
    UpdateGeometry();
}

void TVectorWheel::Loaded() {
    TBaseVectorWheel::Loaded();
    UpdateGeometry();
}

// ---- Look

void TVectorWheel::SetGearStyle(TVectorWheelGearStyle value) {
    FGearStyle = value;
    Invalidate();
}

// Stores all four styles before measuring, so the extent is worked out once and for the final
// combination.
void TVectorWheel::SetStyles(TVectorWheelRailStyle rail, TVectorWheelGearStyle gear, TVectorWheelCapStyle cap,
                             TVectorWheelPointerStyle pointer) {
    RailStyle = rail;
    FGearStyle = gear;
    CapStyle = cap;
    PointerStyle = pointer;
    UpdateGeometry();
    Invalidate();
}

void TVectorWheel::SetAngleGap(float gap) {
    const TWheelAngles angles = TWheelAngles::WithGap(gap);
    StartAngle = angles.Start;
    EndAngle = angles.End;
}

void TVectorWheel::SetColorByIndex(int index, TColor value) {
    if (index < 0 || index >= int(std::size(Colors))) return;
    Colors[index] = value;
    // The gear is kept opaque. Its highlight is derived again from the present outline colour, not
    // from the new gear colour.
    if (index == Gear) {
        Colors[Gear] = Opaque(value);
        DeriveGearColors(GearOutlineColor);
    }
    Invalidate();
}

void TVectorWheel::SetColor(TColor value) {
    // Comes first because it may set a new outline colour, from which the gear's step then derives
    // the highlight.
    SetRailColor(value);
    SetColorByIndex(Gear, value);
    SetColorByIndex(Cap, value);
}

void TVectorWheel::SetRailColor(TColor value) {
    TBaseVectorWheel::SetRailColor(value);
    // With vwAutoGearOutColor the outline comes from FollowParentColor instead. The two test the
    // option in opposite ways, so they do not overwrite each other's colour.
    if (!VectorOptions.Has(vwAutoGearOutColor)) DeriveGearColors(ShadeByLuma(value, -80));
}

void TVectorWheel::DeriveGearColors(TColor base) {
    GearOutlineColor = Opaque(base);
    float h, l, s;
    ColorToHLS(ShadeByLuma(GearOutlineColor, 112), h, l, s);
    // Raises the saturation by half with a ceiling of 1: 0.5 becomes 0.75, and 0.8 stops at 1.
    GearHighlightColor = Opaque(HLSToColor(h, l, std::min(1.f, 1.5f * s)));
}

void TVectorWheel::FollowParentColor() {
    TBaseVectorWheel::FollowParentColor();
    if (!VectorOptions.Has(vwAutoGearOutColor)) return;
    const TColor parent = GetParentBackColor(this);
    // The outline is mixed from the two surfaces it parts: gear and parent, cap and rail for the
    // gauges, or else cap and parent.
    if (FGearStyle != VWG_None)
        DeriveGearColors(ShadeColorOpaque(GearColor(), parent, 100, 60));
    else if (RailStyle == VWR_Gauge || RailStyle == VWR_FlatGauge)
        DeriveGearColors(ShadeColorOpaque(CapColor(), RailColor(), 60, 90));
    else
        DeriveGearColors(ShadeColorOpaque(CapColor(), parent, 60, 60));
}

void TVectorWheel::RandomizeLook() {
    // Seeded anew on each call, so a look cannot be repeated.
    std::minstd_rand random(std::random_device{}());
    const auto below = [&random](int n) { return int(random() % unsigned(n)); };
    const auto real = [&random] { return float(random() - random.min()) / float(random.max()); };
    PauseStepStyle = TVectorWheelPauseStepStyle(below(6));
    // The lower limit shuts out style 0 and makes style 1 twice as likely. The cap style below
    // does the same with its first two values.
    RailStyle = TVectorWheelRailStyle(std::max(1, below(11)));
    SetGearStyle(TVectorWheelGearStyle(below(4)));
    GearTexture = TVectorWheelGearTexture(below(12));
    CapStyle = TVectorWheelCapStyle(std::max(2, below(23)));
    // This ruler goes with one cap style only; with another cap the rail falls back to the plain
    // gauge.
    if (RailStyle == VWR_RulerInArtua && CapStyle != VWC_BevelledArtua) RailStyle = VWR_Gauge;
    PointerStyle = TVectorWheelPointerStyle(below(9));
    VectorOptions.Put(vwPointerOnCap, below(2));
    VectorOptions.Put(vwFillRuler, below(2));
    GearSize = RailStyle == VWR_Line ? 1 : 0.9f - 0.2f * real();
    CapSize = 1 - 0.2f * real();
    DentSize = 0.3f * real();
    PointerDentSize = real();
    DentGap = 2 * real() - 1;
    DentCount = below(10) + 3;
    // More big steps leave fewer small ones between them: 3 give 16 / 4 = 4, and 8 give 16 / 9 =
    // 1. Four of the six ramp values mean no ramp.
    const int big = below(8) + 1, ramp = below(6);
    BuildRulerSteps(big, 16 / (big + 1),
                    ramp == 0   ? TRulerRamps{rrGrowing}
                    : ramp == 1 ? TRulerRamps{rrVShaped}
                                : TRulerRamps{});
    const float hue = real();
    SetFillColor(HLSToColor(hue, 0.5f + 0.3f * real(), 0.9f));
    SetFillPressedColor(BrightenColor(FillColor(), 64));
    if (RailStyle == VWR_RulerInArtua) {
        SetRailColor(CapColor());
        SetRailRingColor(CapColor());
    }
}

// ---- Painting

void TVectorWheel::Paint() {
    if (QuickCanvas().DIB) TVectorWheelPainter(*this, *QuickCanvas().DIB).Paint();
}

void TVectorWheel::MeasureOutsideRect() {
    // Measuring uses the painter that also draws, so it needs a bitmap. This one has no size and
    // an empty clip, and nothing becomes visible.
    const TScratchDIB nothing(0, 0, true);
    nothing->SetClipRect({});
    const TRect old = OutsideRect, now = TVectorWheelPainter(*this, *nothing).Measure();
    if (now == old) return;
    Invalidate();  // where it was
    OutsideRect = now;
    ResetParentPaintList(this);
    Invalidate();
}

void TVectorWheel::UpdateGeometry() {
    TBaseVectorWheel::UpdateGeometry();
    // During loading the properties are still incomplete; Loaded calls this again when they are
    // set.
    if (!IsLoading()) MeasureOutsideRect();
}

void TVectorWheel::CacheCapImage(int kind) {
    CapImage.reset();
    // The kind stays 0 until the new image is complete, so an allocation that throws leaves no
    // cache instead of a wrong one.
    CapImageKind = 0;
    if (kind <= 0) return;
    auto image = std::make_unique<TDIBmp>(OutsideRect.Width(), OutsideRect.Height(), 32);
    image->DrawMode = dmAlphaBlend;
    image->MultiplyRect(image->GetBoundsRect(), 0);
    // Lets the painter keep the wheel's own coordinates: with OutsideRect.Left at -6 the origin
    // moves 6 to the right.
    image->MoveOrigin(-OutsideRect.Left, -OutsideRect.Top);
    TVectorWheelPainter(*this, *image).PaintCapAlone(kind == 2);
    image->FreeRenderer();
    CapImage = std::move(image);
    CapImageKind = kind;
}

// Gives 0 for no marks, 1 for pauses that are being ignored and 2 for pauses in force.
int TVectorWheel::PauseMarkMode() {
    if (Pauses().empty() || PauseStepStyle == VWPS_InRuler || PauseStepStyle == VWPS_None) return 0;
    return IgnorePauses() ? 1 : 2;
}

void TVectorWheel::SetPressed(bool value) {
    // The comparison needs the old state, so it comes before the inherited call.
    if (value != Pressed()) Invalidate();
    TBaseVectorWheel::SetPressed(value);
}

// ---- Size

void TVectorWheel::Resize() {
    if (VectorOptions.Has(vwRaiseCap)) {
        // The limit of 1 guards the division below. A width of 100 with CapSize 0.8 gives a cap of
        // 80 and a DentSize of -0.25; the minus sign means outwards, as 0.25 of 80 is the missing
        // 20.
        const auto cap = std::max(1.f, std::nearbyint(float(Width()) * CapSize));
        DentSize = (cap - float(Width())) / cap;
    }
    TBaseVectorWheel::Resize();
}

void TVectorWheel::ChangeScale(int m, int d) {
    // The height follows the parity of the width as well. A wheel 50 wide scaled to 75 is set to
    // 74, and one of 51 scaled to 76 is set to 77.
    const int parity = Width() & 1;
    TBaseVectorWheel::ChangeScale(m, d);
    // An even size stays even, so that the centre stays where the lines are sharp.
    if ((Width() & 1) != parity)
        SetBoundsNoAnchor(this, Left(), Top(), (Width() & ~1) | parity, (Height() & ~1) | parity);
}

// ---- Mouse

TVectorWheel::TCircle TVectorWheel::GetHitCircle() const {
    // A width and height of 41 give a radius of 20 around pixel 20. The circle is centred across
    // the control but touches its top, so extra height stays free below.
    const float radius = float(std::min(Width(), Height()) - 1) / 2;
    return {float(Width() - 1) / 2, radius, radius};
}

bool TVectorWheel::IsHit(int x, int y) const {
    const TCircle circle = GetHitCircle();
    // The hot sides are taken off the distance first, which stretches the circle instead of
    // enlarging it. With a radius of 20 and HotSideX 5, a point 25 to the side still hits and one
    // 27 away does not.
    const float dx = std::max(0.f, std::fabs(float(x) - circle.CX) - float(HotSideX()));
    const float dy = std::max(0.f, std::fabs(float(y) - circle.CY) - float(HotSideY()));
    return circle.Radius + 1 >= std::hypot(dx, dy);
}

int TVectorWheel::ValueAtPoint(int x, int y, int& value) {
    if (Options().Has(wwNoRightClick)) return 0;
    const TCircle circle = GetHitCircle();
    const float angle = PointAngle(float(x) - circle.CX, float(y) - circle.CY);
    // Widening to double first keeps the difference of the limits from overflowing an int. From
    // -50 to 50, position 0.75 gives -50 + 75 = 25.
    value = int(Min() + std::llrint(Angles().PositionAt(angle) * (double(Max()) - Min())));
    return vpTake;
}

int TVectorWheel::SideStepAt(int position) {
    // Cleared even when the option is off and no step is made.
    StartValue = NoDefault;
    if (!Options().Has(wwIncMode)) return 0;
    return SideStepsAt(position, -HotSideY(), std::min(Width(), Height()) + HotSideY(), 4, 1,
                       DragState() != TDragState::None);
}

void TVectorWheel::Dispatch(TMessage& message) {
    // With precise testing the corners around the circle answer HTNOWHERE, and the inherited
    // handler does not get the message.
    if (message.Msg == CM_HITTEST && PreciseHitTest()) {
        message.Result = IsHit(message.X(), message.Y()) ? HTCLIENT : HTNOWHERE;
        return;
    }
    TBaseVectorWheel::Dispatch(message);
}
