#pragma once
// Pictures of windows that a plug-in's editor draws with OpenGL. Wine doesn't show those inside other windows, so they
// are taken from OpenGL when the plug-in hands over a finished picture.
#include "graphics/DIB.h"

class TGLPictures {
public:
    explicit TGLPictures(HMODULE plugin);  // one at a time
    TGLPictures(const TGLPictures&) = delete;
    TGLPictures& operator=(const TGLPictures&) = delete;
    ~TGLPictures();
    void CopyTo(TDIB& picture, HWND window);  // each at its place in the window

private:
    struct TState;
    std::unique_ptr<TState> State;
};
