/*
 * Supplies vector renderers from a factory function that is looked up in the signal-processing
 * library. Binding stores the factory's address and unbinding clears it. NewAggRenderer calls the
 * factory, and falls back on one static object that ignores drawing calls, so callers need no null
 * test.
 */
#include "graphics/AggRenderer.h"

#include "core/DSP_IPP.h"
#include "core/SharedLibrary.h"

static AggCreateInstanceFunc CreateInstance = nullptr;

namespace {

// Callers paint without asking whether there is a renderer. All of them may share this one.
class TNoRenderer final : public IAggRenderer {
    // The object is static and shared, so giving it back must not destroy it. Callers can
    // therefore release any renderer in the same way.
    void Release() override {}
    void SetScale(double) override {}
    void Attach(void*, int32_t, int32_t, int64_t) override {}
    void SetClipBox(int32_t, int32_t, int32_t, int32_t) override {}
    void ResetTransform() override {}
    void Translate(double, double) override {}
    void Scale(double, double) override {}
    void Rotate(double) override {}
    void SetFillColor(uint32_t) override {}
    void NoFill() override {}
    void SetLineColor(uint32_t) override {}
    void NoLine() override {}
    // A caller may write through the result, so it has to lead to real memory. The same 256
    // entries are returned whatever the argument, and nothing here reads them.
    AggGradientEntry* GetGradientTable(int32_t) override { return Table; }
    void LinearGradient(double, double, double, double, int32_t) override {}
    void RadialGradient(double, double, double, int32_t) override {}
    void RadialGradientEx(double, double, double, const double*, double, int32_t) override {}
    void SetLineWidth(double) override {}
    void SetStrokeParams(double, double) override {}
    void SetLineOption(int32_t) override {}
    void SetDrawOption(int32_t) override {}
    void SetCompositing(int32_t) override {}
    void Line(double, double, double, double) override {}
    void Rectangle(double, double, double, double) override {}
    void RoundedRect(double, double, double, double, double) override {}
    void Ellipse(double, double, double, double) override {}
    void Arc(double, double, double, double, double, double) override {}
    void BeginPath() override {}
    void MoveTo(double, double) override {}
    void LineTo(double, double) override {}
    void HorLineTo(double) override {}
    void VerLineTo(double) override {}
    void ArcTo(double, double, double, bool, bool, double, double) override {}
    void QuadTo(double, double, double, double) override {}
    void CubicTo(double, double, double, double, double, double) override {}
    void AddEllipse(double, double, double, double, bool) override {}
    void ClosePath() override {}
    void DrawPath(int32_t) override {}
    bool HitTest(double, double, int32_t) override { return true; }  // so that buttons can still be pressed

    AggGradientEntry Table[256] = {};
};

}  // namespace

static TNoRenderer NoRenderer;

void BindAggRenderer() {
    // Needs the library's handle, so the library must be loaded by now. CreateInstance is the
    // variable to be filled.
    BindFunction(GetIppLibraryHandle(), CreateInstance, AGG_FACTORY_NAME);
}
void UnbindAggRenderer() {
    // Later requests get the empty renderer; the address would be invalid once the library is
    // unloaded.
    CreateInstance = nullptr;
}

IAggRenderer* NewAggRenderer() {
    IAggRenderer* renderer = CreateInstance ? CreateInstance() : nullptr;
    // Covers both an unbound factory and one that returned null.
    return renderer ? renderer : &NoRenderer;
}
