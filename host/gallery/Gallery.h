#pragma once
// The gallery shows every control of the user interface in a window, to look at and to try. To add a page, write a file
// beside this one:
//
//     static void BuildKnobs(TGalleryPanel& page) {
//         Make<TVectorWheel>(&page, L"Volume", {20, 20, 48, 48})->SetValue(70);
//     }
//     static const TGalleryPage knobs(L"Knobs", BuildKnobs);
//
// Places and sizes are those for 96 pixels per inch; a page has room for 760 by 540.
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"

class TGalleryPanel : public TWPControl {
public:
    // A line of text, for captions.
    void Text(int left, int top, const String& text);
};

struct TGalleryPage {
    TGalleryPage(const wchar_t* name, void (*build)(TGalleryPanel& page));

    const wchar_t* const Name;
    void (*const Build)(TGalleryPanel& page);
};
