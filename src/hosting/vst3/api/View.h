/*
 * Declares the two sides of an embedded editor: the plug-in implements IPlugView, the host
 * IPlugFrame. The host asks for the platform type, sets the frame, attaches the view to a window
 * and calls removed before that window goes. A change of size can start on either side, through
 * onSize or resizeView.
 */
#pragma once
// A plug-in's editor inside a window of the host.
#include "hosting/vst3/api/Base.h"

namespace vst3 {

// Holds edges, not extents: the width is Right - Left.
struct ViewRect {
    int32_t Left, Top, Right, Bottom;
};
static_assert(sizeof(ViewRect) == 16);

constexpr const char* PlatformHWND = "HWND";
constexpr int16_t ModifierShift = 1, ModifierAlternate = 2, ModifierControl = 8;

// IPlugView and IPlugFrame name each other, so one has to be announced.
class IPlugFrame;

class IPlugView : public FUnknown {
public:
    static constexpr FUID Iid{0x5BC32507, 0xD06049EA, 0xA6151B52, 0x2B755B29};
    virtual TResult isPlatformTypeSupported(const char* type) = 0;
    virtual TResult attached(void* parent, const char* type) = 0;
    virtual TResult removed() = 0;
    virtual TResult onWheel(float distance) = 0;
    virtual TResult onKeyDown(int16_t character, int16_t keyCode, int16_t modifiers) = 0;
    virtual TResult onKeyUp(int16_t character, int16_t keyCode, int16_t modifiers) = 0;
    virtual TResult getSize(ViewRect* size) = 0;
    virtual TResult onSize(ViewRect* size) = 0;
    virtual TResult onFocus(TBool focused) = 0;
    virtual TResult setFrame(IPlugFrame* frame) = 0;
    virtual TResult canResize() = 0;
    // The view may change the rectangle in place to a size it accepts.
    virtual TResult checkSizeConstraint(ViewRect* size) = 0;

protected:
    ~IPlugView() = default;
};

class IPlugFrame : public FUnknown {
public:
    static constexpr FUID Iid{0x367FAF01, 0xAFA94693, 0x8D4DA2A0, 0xED0882A3};
    virtual TResult resizeView(IPlugView* view, ViewRect* size) = 0;

protected:
    ~IPlugFrame() = default;
};

class IPlugViewContentScaleSupport : public FUnknown {
public:
    static constexpr FUID Iid{0x65ED9690, 0x8AC44525, 0x8AADEF7A, 0x72EA703F};
    // 1 stands for 96 dpi, so 144 dpi gives 1.5.
    virtual TResult setContentScaleFactor(float factor) = 0;

protected:
    ~IPlugViewContentScaleSupport() = default;
};

}  // namespace vst3
