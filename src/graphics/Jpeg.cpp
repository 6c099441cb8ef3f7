/*
 * Reads a JPEG file into a COM picture object and paints that into a bitmap. Loading takes the
 * whole file into memory, checks its first bytes and keeps the IPicture. Sizes are converted from
 * metric units with the screen's density at each call, and AssignTo renders at that size.
 */
#include "graphics/Jpeg.h"

#include <ocidl.h>
#include <olectl.h>
#include <shlwapi.h>

#include <algorithm>

static int ScreenDensity(int axis) {
    const HDC dc = GetDC(nullptr);
    const int density = GetDeviceCaps(dc, axis);
    ReleaseDC(nullptr, dc);
    return density;
}

// The system gives sizes in hundredths of a millimetre.
static int ToPixels(OLE_XSIZE_HIMETRIC size, int density) {
    // An inch has 2540 of these units, so a size of 2540 at 96 dots per inch gives 96 pixels.
    return MulDiv(int(size), density, 2540);
}

// CoInitialize also succeeds when COM is already open on this thread. Each success needs its own
// CoUninitialize, and a failure must have none.
TTinyGifImage::TTinyGifImage() : Initialized(SUCCEEDED(CoInitialize(nullptr))) {}

TTinyGifImage::~TTinyGifImage() {
    // The picture has to go while COM is still open.
    if (Picture) Picture->Release();
    if (Initialized) CoUninitialize();
}

void TTinyGifImage::LoadFromFile(const String& fileName) {
    TMemoryStream file;
    {
        TFileStream source(fileName, fmOpenRead | fmShareDenyNone);
        file.CopyFrom(source, 0);
    }
    // The system also plays files of drawing commands, which nobody expects under this name.
    constexpr uint8_t jpegStart[] = {0xFF, 0xD8, 0xFF};
    if (file.GetSize() < 4 || !std::equal(std::begin(jpegStart), std::end(jpegStart), file.Memory()))
        throw EInvalidGraphic(L"This is no JPEG picture: " + fileName);
    IStream* const stream = SHCreateMemStream(file.Memory(), UINT(file.GetSize()));
    if (!stream) throw EOutOfMemory();
    IPicture* picture = nullptr;
    const HRESULT result =
        OleLoadPicture(stream, LONG(file.GetSize()), FALSE, IID_IPicture, reinterpret_cast<void**>(&picture));
    stream->Release();
    if (FAILED(result) || !picture) throw EInvalidGraphic(L"The picture can't be read: " + fileName);
    // The previous picture is given up only here, so a load that fails leaves it in place.
    if (Picture) Picture->Release();
    Picture = picture;
}

int TTinyGifImage::GetWidth() const {
    OLE_XSIZE_HIMETRIC width = 0;
    if (Picture) Picture->get_Width(&width);
    return ToPixels(width, ScreenDensity(LOGPIXELSX));
}

int TTinyGifImage::GetHeight() const {
    OLE_YSIZE_HIMETRIC height = 0;
    if (Picture) Picture->get_Height(&height);
    return ToPixels(height, ScreenDensity(LOGPIXELSY));
}

void TTinyGifImage::AssignTo(TDIB& dest) const {
    if (!Picture) return dest.Clear();
    OLE_XSIZE_HIMETRIC width = 0;
    OLE_YSIZE_HIMETRIC height = 0;
    Picture->get_Width(&width);
    Picture->get_Height(&height);
    TDIB bitmap(GetWidth(), GetHeight(), 24, false);
    // The picture's rows go upwards.
    if (FAILED(Picture->Render(bitmap.GetDC(), 0, 0, bitmap.GetWidth(), bitmap.GetHeight(), 0, height, width, -height,
                               nullptr)))
        throw EInvalidGraphic();
    bitmap.EnsureMemoryImage();
    dest.Assign(&bitmap);
}
