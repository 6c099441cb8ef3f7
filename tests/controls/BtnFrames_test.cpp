// Frames stay inside their rectangle and survive every size; their corners leave the content its room.
#include "controls/buttons/BtnFrames.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/AllTools.h"
#include "kelvara/IAggRenderer.h"

namespace {

constexpr TPixel Ground(0xFF808080);

// Whether anything was painted outside of the rectangle.
bool IsIntactAround(TDIB& dib, const TRect& r) {
    for (int y = 0; y < dib.GetHeight(); ++y)
        for (int x = 0; x < dib.GetWidth(); ++x) {
            const bool isInside = x >= r.Left && x < r.Right && y >= r.Top && y < r.Bottom;
            if (!isInside && PixelOf(dib.GetPixel(x, y)).Value << 8 != Ground.Value << 8) return false;
        }
    return true;
}

TBtnFrameParams FrameOf(TBtnCornerStyle corner, const TRect& r) {
    TBtnFrameParams frame;
    frame.Corners.fill(corner);
    frame.SetRect(r);
    return frame;
}

}  // namespace

TEST(BtnFrames, BordersHaveNamesWhereTheirBitsAreUsual) {
    for (int i = bsRaised; i <= bsOpaqueDoubleAlt; ++i) {
        const auto style = TQuickBorderStyle(i);
        EXPECT_EQ(BorderExToStyle(BorderStyleToEx(style)), style);
    }
    EXPECT_EQ(BorderExToStyle({}), bsNone);
    EXPECT_EQ(BorderExToStyle({bsxSingle, bsxGradient}), bsUnknown);
    EXPECT_EQ(BorderExWidth({bsxSingle, bsxDouble}), 1);
    EXPECT_EQ(BorderStyleWidth(bsRaised), 0);
    EXPECT_EQ(BorderStyleWidth(bsOutlineDouble), 2);
}

TEST(BtnFrames, NoFramePaintsOutsideItsRectangle) {
    TShadePair shades;
    shades.Init(0x6A5E54, 86);
    TDIB dib(40, 40, 32);
    for (int style = FS_Gol3D; style <= FS_Pad2Color; ++style)
        for (const int size : {0, 1, 2, 3, 4, 5, 9, 24})
            for (const bool isOn : {false, true}) {
                const TRect r = {8, 8, 8 + size, 8 + (size + 1) / 2};
                dib.FillRect({0, 0, 40, 40}, Ground);
                if (IsVectorFrame(TBtnFrameStyle(style))) {
                    TBtnFrameParams frame = FrameOf(BC_Rounded_Medium, r);
                    frame.Style = TBtnFrameStyle(style);
                    frame.Color = 0x6A5E54;
                    frame.BackColor = 0x808080;
                    frame.ExtraColor = 0x4060C0;
                    frame.BorderEx = {bsxSingle};
                    frame.Light = isOn;
                    DrawBtnFrame(frame, dib);
                } else {
                    DrawGdiFrame(TBtnFrameStyle(style), dib, r, shades, isOn);
                }
                EXPECT_TRUE(IsIntactAround(dib, r)) << "style " << style << ", size " << size << ", on " << isOn;
            }
}

TEST(BtnFrames, BlackFacesHaveAnOutline) {
    TDIB dib(40, 40, 32);
    dib.FillRect({0, 0, 40, 40}, Ground);
    TBtnFrameParams frame = FrameOf(BC_Square, {8, 8, 32, 32});
    frame.Style = FS_Sober;
    frame.Color = 0;
    frame.BackColor = 0x808080;
    frame.BorderEx = {bsxSingle};
    DrawBtnFrame(frame, dib);
    EXPECT_LT(ColorLuma(dib.GetPixel(8, 20)), 16);
}

TEST(BtnFrames, EveryCornerSurvivesEverySize) {
    TDIB dib(64, 64, 32);
    for (int corner = BC_Square; corner <= BC_SharpSkew_V; ++corner)
        for (int border = bsNone; border <= bsOpaqueDoubleAlt; ++border)
            for (const TRect& r : {TRect{8, 8, 8, 8}, TRect{8, 8, 9, 9}, TRect{8, 8, 11, 50}, TRect{8, 8, 50, 11}}) {
                TBtnFrameParams frame = FrameOf(TBtnCornerStyle(corner), r);
                frame.BorderEx = BorderStyleToEx(TQuickBorderStyle(border));
                DrawBtnFrame(frame, dib);
                EXPECT_TRUE(std::isfinite(frame.Left + frame.Top + frame.Right + frame.Bottom));
            }
}

TEST(BtnFrames, RoundEndsTakeTheirRoomFromTheContent) {
    TBtnFrameParams frame = FrameOf(BC_Rounded_Full, {0, 0, 40, 20});
    EXPECT_FLOAT_EQ(GetCornerGeometry(frame).RadiusX[0], 10);
    InsetForCorners(frame);
    EXPECT_NEAR(frame.Left, 2.5, 0.001);
    EXPECT_NEAR(frame.Bottom, 17.5, 0.001);

    const TEdgeExtent straight = GetFrameEdgeExtent(FrameOf(BC_Rounded_Full, {0, 0, 40, 20}), TFrameEdge::Bottom);
    EXPECT_FLOAT_EQ(straight.From, 10);
    EXPECT_FLOAT_EQ(straight.To, 30);
    const TEdgeExtent bean = GetFrameEdgeExtent(FrameOf(BC_Bean, {0, 0, 40, 20}), TFrameEdge::Right);
    EXPECT_FLOAT_EQ(bean.From, 0);
    EXPECT_FLOAT_EQ(bean.To, 20);
}

TEST(BtnFrames, OnlyTheShapeIsHit) {
    TDIB dib(40, 20, 32);
    const TBtnFrameParams frame = FrameOf(BC_Rounded_Full, {0, 0, 40, 20});
    EXPECT_TRUE(HitTestBtnFrame(frame, dib, 20, 10));
    EXPECT_TRUE(HitTestBtnFrame(frame, dib, 1, 10));
    EXPECT_FALSE(HitTestBtnFrame(frame, dib, 1, 1));
}

// The arrow points where its angle says: its tip is narrower than its base.
TEST(BtnFrames, TheArrowPointsWhereItShould) {
    constexpr double pi = 3.14159265;
    struct {
        double Angle;
        int X, Y;  // towards the tip
    } const cases[] = {{0, 1, 0}, {pi / 2, 0, -1}, {pi, -1, 0}, {1.5 * pi, 0, 1}};
    for (const auto& [angle, dx, dy] : cases) {
        TDIB dib(41, 41, 32);
        dib.FillRect({0, 0, 41, 41}, Ground);
        DrawDropArrow(dib, 20, 20, 24, 1, 0, float(angle), 0xFFFFFFFF, daVector);
        const auto ink = [&](int side) {
            int count = 0;
            for (int i = -20; i <= 20; ++i)
                count +=
                    (dib.GetPixel(20 + side * 4 * dx + i * dy, 20 + side * 4 * dy + i * dx) & 0xFFFFFF) != 0x808080;
            return count;
        };
        EXPECT_LT(ink(1), ink(-1)) << angle;
        EXPECT_GT(ink(1), 0) << angle;
    }
}
