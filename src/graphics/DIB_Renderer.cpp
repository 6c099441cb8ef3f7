// The vector renderer of a bitmap: always attached to its pixels, limited to its clip rectangle.
#include "graphics/DIB.h"
#include "kelvara/IAggRenderer.h"

void TDIB::AttachRenderer() {
    if (FRenderer)
        FRenderer->Attach(FMemoryBits ? FMemoryBits : FImage ? FImage->Bits() : nullptr, FWidth, FHeight, FPitch);
}

void TDIB::FreeRenderer() {
    if (FRenderer) FRenderer->Release();
    FRenderer = nullptr;
}

void TDIB::TranslateRenderer() {
    if (!FRenderer) return;
    FRenderer->ResetTransform();
    FRenderer->Translate(FOriginX, FOriginY);
}

void TDIB::SyncRendererClip() {
    if (FRenderer)
        FRenderer->SetClipBox(FClipRect.Left + FOriginX, FClipRect.Top + FOriginY, FClipRect.Right + FOriginX,
                              FClipRect.Bottom + FOriginY);
}
