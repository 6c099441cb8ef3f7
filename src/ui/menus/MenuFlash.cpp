/*
 * Shows a picture in a layered window that fades away and frees itself. Start places the window
 * and registers Fade with the animation clock, and Fade turns the elapsed frames into an opacity
 * until that reaches zero. Shutdown ends the registration.
 */
#include "ui/menus/MenuFlash.h"

#include <cmath>

#include "ui/AnimClock.h"
#include "ui/forms/PopupWindow.h"

constexpr int flashTime = 1152;  // milliseconds

namespace {

class TMenuFlash : public TPopupWindow {
public:
    void Start(std::unique_ptr<TDIBmp> picture, TPoint place, int opacity) {
        Picture = std::move(picture);
        FirstOpacity = float(opacity);
        SetBounds(place.X, place.Y, Picture->GetWidth(), Picture->GetHeight());
        SetOpacity(opacity);
        // Without the clock nothing would fade or free the window, so it goes before it is shown.
        if (!AnimClockRegister(Bind<&TMenuFlash::Fade>(this), false)) return Free();
        ShowNoActivate();
        Update();
    }
    void Init() override {
        TPopupWindow::Init();
        SetFormStyle(fsStayOnTop);
    }
    void Shutdown() override {
        AnimClockUnregisterObject(this);
        TPopupWindow::Shutdown();
    }
    void CreateParams(TCreateParams& params) override {
        TPopupWindow::CreateParams(params);
        params.ExStyle |= WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_LAYERED | WS_EX_TRANSPARENT;
    }
    void Paint() override { Picture->CopyTo(*QuickCanvas().DIB, 0, 0, Picture->GetBoundsRect()); }

private:
    void Fade() {
        Frames += AnimClockElapsedFrames();
        const float left = 1 - float(Frames * AnimClockFramePeriod()) / flashTime;
        // The power falls from 5001 to 1, so the factor runs from 1 to 0, steeply at first.
        // Halfway, 5001^0.5 is about 70.7, and 255 * 69.7 / 5000 rounds to 4.
        const auto opacity = int(std::lround((std::pow(5001.0f, left) - 1) / 5000 * FirstOpacity));
        if (opacity > 0)
            SetOpacity(opacity);
        else
            Free();
    }
    void SetOpacity(int opacity) { SetLayeredWindowAttributes(Handle(), 0, BYTE(opacity), LWA_ALPHA); }

    std::unique_ptr<TDIBmp> Picture;
    float FirstOpacity = 255;
    int Frames = 0;
};

}  // namespace

void ShowMenuFlash(std::unique_ptr<TDIBmp> picture, TPoint screenPos, int opacity) {
    Create<TMenuFlash>(Application)->Start(std::move(picture), screenPos, opacity);
}
