#pragma once
// JPEG pictures, read by the system's own picture loader.
#include "graphics/DIB.h"

struct IPicture;

class TTinyGifImage {
public:
    TTinyGifImage();
    TTinyGifImage(const TTinyGifImage&) = delete;
    TTinyGifImage& operator=(const TTinyGifImage&) = delete;
    ~TTinyGifImage();

    void LoadFromFile(const String& fileName);  // raises EInvalidGraphic when the system can't read it
    int GetWidth() const;                       // in pixels of the screen's density; 0 before loading
    int GetHeight() const;
    void AssignTo(TDIB& dest) const;  // 24 bits

private:
    bool Initialized;  // this object holds COM open
    IPicture* Picture = nullptr;
};
