#include "graphics/AggRenderer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "support/GuardedBytes.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF, White = 0xFFFFFFFF;  // as the renderer takes them

// A renderer on a small bitmap. Its memory ends where none follows.
class AggRenderer : public testing::Test {
protected:
    static constexpr int Size = 32;

    AggRenderer() {
        BindAggRenderer();
        R = NewAggRenderer();
        R->Attach(Memory.data(), Size, Size, Size * 4);
    }
    ~AggRenderer() override { R->Release(); }

    uint32_t& At(int x, int y) { return reinterpret_cast<uint32_t*>(Memory.data())[y * Size + x]; }
    void Clear(uint32_t pixel = 0) { std::fill_n(&At(0, 0), Size * Size, pixel); }
    int Coverage(int x, int y) { return int(At(x, y) >> 24); }

    GuardedBytes Memory{std::vector<uint8_t>(Size * Size * 4)};
    IAggRenderer* R;
};

struct TPoint {
    double X, Y;
};
using TPolygon = std::vector<TPoint>;

// What is left of a convex polygon where Distance isn't negative.
template <class Distance>
TPolygon Cut(const TPolygon& polygon, Distance distance) {
    TPolygon result;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const TPoint a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        const double da = distance(a), db = distance(b);
        if (da >= 0) result.push_back(a);
        if ((da < 0) != (db < 0))
            result.push_back({a.X + (b.X - a.X) * da / (da - db), a.Y + (b.Y - a.Y) * da / (da - db)});
    }
    return result;
}
double AreaInPixel(TPolygon p, int x, int y) {
    p = Cut(p, [=](TPoint q) { return q.X - x; });
    p = Cut(p, [=](TPoint q) { return x + 1 - q.X; });
    p = Cut(p, [=](TPoint q) { return q.Y - y; });
    p = Cut(p, [=](TPoint q) { return y + 1 - q.Y; });
    double twice = 0;
    for (size_t i = 0; i < p.size(); ++i) {
        const TPoint a = p[i], b = p[(i + 1) % p.size()];
        twice += a.X * b.Y - b.X * a.Y;
    }
    return std::fabs(twice) / 2;
}

TEST_F(AggRenderer, PixelsAreCoveredByTheExactAreaOfTheShape) {
    std::mt19937 random(1);
    R->SetFillColor(White);
    for (int round = 0; round < 300; ++round) {
        // Some lie inside, some reach far out on every side.
        const double reach = round % 3 == 0 ? 0 : round % 3 == 1 ? 40 : 2000;
        std::uniform_real_distribution<double> place(-reach, Size + reach);
        TPolygon triangle;
        for (int i = 0; i < 3; ++i) triangle.push_back({place(random), place(random)});
        Clear();
        R->BeginPath();
        R->MoveTo(triangle[0].X, triangle[0].Y);
        for (const TPoint p : triangle) R->LineTo(p.X, p.Y);
        R->DrawPath(aggFillPath);
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x)
                ASSERT_NEAR(Coverage(x, y), 255 * AreaInPixel(triangle, x, y), 2.5) << round << ": " << x << ", " << y;
    }
}

TEST_F(AggRenderer, DrawsNothingOutsideOfItsClipBoxWhateverTheShape) {
    std::mt19937 random(2);
    const double odd[] = {0, -1e300, 1e300, 5e8, -70000, 1e-300, std::nan(""), std::numeric_limits<double>::infinity()};
    const auto number = [&] {
        return random() % 6 ? std::uniform_real_distribution<double>(-20, 60)(random) : odd[random() % std::size(odd)];
    };
    for (int round = 0; round < 4000; ++round) {
        Clear(0x12345678);
        const auto edge = [&] { return random() % 8 ? int(random() % 50) - 8 : int(random()); };
        const int x1 = edge(), y1 = edge(), x2 = edge(), y2 = edge();
        R->SetClipBox(x1, y1, x2, y2);
        R->ResetTransform();
        if (random() % 4 == 0) R->Rotate(number());
        if (random() % 4 == 0) R->Scale(number(), number());
        R->SetFillColor(random());
        R->SetLineColor(random());
        if (random() % 2) R->LinearGradient(number(), number(), number(), number(), int(random() % 2));
        const double focus[] = {number(), number()};
        if (random() % 2)
            R->RadialGradientEx(number(), number(), number(), random() % 2 ? focus : nullptr, number(), 1);
        R->SetLineWidth(number());
        if (random() % 2) R->SetStrokeParams(number(), number());
        R->SetLineOption(int(random() % 4));
        R->SetDrawOption(int(random() % 4));
        R->SetCompositing(int(std::array{28, 15, 16, 21, 129, 7}[random() % 6]));
        R->BeginPath();
        for (int i = 0; i < 6; ++i) switch (random() % 7) {
                case 0:
                    R->MoveTo(number(), number());
                    break;
                case 1:
                    R->LineTo(number(), number());
                    break;
                case 2:
                    R->QuadTo(number(), number(), number(), number());
                    break;
                case 3:
                    R->CubicTo(number(), number(), number(), number(), number(), number());
                    break;
                case 4:
                    R->ArcTo(number(), number(), number(), random() % 2, random() % 2, number(), number());
                    break;
                case 5:
                    R->AddEllipse(number(), number(), number(), number(), random() % 2);
                    break;
                case 6:
                    R->ClosePath();
                    break;
            }
        R->DrawPath(int(random() % 6));
        R->HitTest(number(), number(), 0);
        R->RoundedRect(number(), number(), number(), number(), number());
        R->Arc(number(), number(), number(), number(), number(), number());
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x)
                if (x < x1 || x >= x2 || y < y1 || y >= y2) {
                    ASSERT_EQ(At(x, y), 0x12345678u) << round << ": " << x << ", " << y;
                }
    }
}

TEST_F(AggRenderer, ColoursComeOutInTheBitmapsOrderAndPremultiplied) {
    R->SetFillColor(Red);
    R->Rectangle(0, 0, 4, 4);
    EXPECT_EQ(At(1, 1), 0xFFFF0000u);
    R->SetFillColor(0x800000FF);
    R->Rectangle(8, 0, 12, 4);
    EXPECT_EQ(At(9, 1), 0x80800000u);
    for (int i = 0; i < 256; ++i) R->GetGradientTable(aggFill)[i] = {{int16_t(i * 128), 0, 0, 255 * 128}};
    R->LinearGradient(0, 10, 0, 18, aggFill);
    R->Rectangle(0, 8, 4, 20);
    EXPECT_EQ(At(1, 8), 0xFF000000u);
    EXPECT_NEAR(int(At(1, 13) >> 16 & 255), 255 * 3.5 / 8, 1);
    EXPECT_EQ(At(1, 19), 0xFFFF0000u);
}

TEST_F(AggRenderer, ACurveHasNoCornersWhateverTheJoin) {
    R->SetLineColor(White);
    R->SetLineWidth(12);
    std::vector<uint32_t> round;
    for (const int join : {aggJoinRound, aggJoinMiter, aggJoinBevel}) {
        Clear();
        R->SetDrawOption(join);
        R->BeginPath();
        R->MoveTo(9, 26);
        R->CubicTo(15, 6, 17, 6, 23, 26);  // turns within a pixel
        R->DrawPath(aggStrokePath);
        const std::vector<uint32_t> pixels(&At(0, 0), &At(0, 0) + Size * Size);
        if (round.empty()) round = pixels;
        EXPECT_TRUE(pixels == round) << join;
    }
}

TEST_F(AggRenderer, BordersBeginOutsideOfAShapeWhicheverWayItRuns) {
    R->SetLineColor(White);
    R->SetStrokeParams(2, 3);
    R->SetDrawOption(aggJoinMiter);
    for (const bool clockwise : {true, false}) {
        Clear();
        R->BeginPath();
        R->MoveTo(8, 8);
        clockwise ? R->LineTo(24, 8) : R->LineTo(8, 24);
        R->LineTo(24, 24);
        clockwise ? R->LineTo(8, 24) : R->LineTo(24, 8);
        R->ClosePath();
        R->DrawPath(aggStrokePath);
        for (int i = 0; i < Size; ++i) {
            const bool border = (i >= 6 && i < 9) || (i >= 23 && i < 26);
            ASSERT_EQ(Coverage(i, 16), border ? 255 : 0) << i;
            ASSERT_EQ(Coverage(16, i), border ? 255 : 0) << i;
        }
        EXPECT_EQ(Coverage(6, 6), 255);  // a pointed corner
    }
    // Inside a hole, the border grows into the hole.
    Clear();
    R->BeginPath();
    R->AddEllipse(16, 16, 15, 15, false);
    R->AddEllipse(16, 16, 8, 8, true);
    R->SetStrokeParams(2, 2);
    R->DrawPath(aggStrokePath);
    EXPECT_EQ(Coverage(16, 9), 255);  // 6 to 8 from the centre
    EXPECT_EQ(Coverage(16, 6), 0);
    // A negative width fills everything from there on.
    Clear();
    R->BeginPath();
    R->AddEllipse(16, 16, 8, 8, false);
    R->SetStrokeParams(-2, -1);
    R->DrawPath(aggStrokePath);
    EXPECT_EQ(Coverage(16, 16), 255);
    EXPECT_EQ(Coverage(16, 9), 0);
}

TEST_F(AggRenderer, CompositingModesDoWhatControlsUseThemFor) {
    const auto after = [&](int mode, uint32_t color, uint32_t below) {
        At(3, 3) = below;
        R->SetCompositing(mode);
        R->SetFillColor(color);
        R->Rectangle(3, 3, 4, 4);
        return int(At(3, 3) & 255);
    };
    for (int level = 0; level < 256; level += 15) {
        const uint32_t below = 0xFF000000 | uint32_t(level * 0x010101);
        for (const int mode : {aggOverlay, aggHardLight}) {
            EXPECT_NEAR(after(mode, 0xFF808080, below), level, 1);
            EXPECT_LE(after(mode, 0xFF303030, below), level);
            EXPECT_GE(after(mode, 0xFFC0C0C0, below), level);
        }
        EXPECT_EQ(after(aggScreen, 0xFF000000, below), level);
        EXPECT_GE(after(aggScreen, 0xFF404040, below), std::max(level, 64));
        EXPECT_NEAR(after(aggCaption, 0x80000000, below), level * 127 / 255.0, 1);
        // Colours without alpha, as Windows draws them, count as opaque.
        EXPECT_NEAR(after(aggOverlay, 0xFF808080, below & 0xFFFFFF), level, 1);
    }
    EXPECT_EQ(after(aggHardLight, 0xFF303030, 0xFFFFFFFF), 96);
    EXPECT_EQ(after(aggOverlay, 0xFF303030, 0), 0);
    EXPECT_EQ(At(3, 3), 0u);
}

TEST_F(AggRenderer, APathIsPlacedWhenItIsDrawnAndHitWhereItIsFilled) {
    R->SetFillColor(White);
    R->BeginPath();
    R->AddEllipse(10, 10, 8, 8, false);
    R->AddEllipse(10, 10, 4, 4, true);
    R->Translate(12, 12);
    R->DrawPath(aggFillPath);
    EXPECT_EQ(Coverage(16, 22), 255);
    EXPECT_EQ(Coverage(22, 22), 0);
    EXPECT_EQ(Coverage(4, 10), 0);
    EXPECT_TRUE(R->HitTest(4, 10, 0));
    EXPECT_FALSE(R->HitTest(10, 10, 0));
    EXPECT_FALSE(R->HitTest(3, 3, 0));
}

}  // namespace
