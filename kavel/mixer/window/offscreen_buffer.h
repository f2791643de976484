// Pictures in memory through which a pane is painted without flicker: it draws into the work image and shows
// it; then the background lies there again for the next time. A drag's lines go into the spare image, which
// is laid over the work image by exclusive-or.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class OffscreenBuffer {
  public:
    OffscreenBuffer() = default;
    ~OffscreenBuffer() { Release(); }
    OffscreenBuffer(const OffscreenBuffer&) = delete;
    OffscreenBuffer& operator=(const OffscreenBuffer&) = delete;

    void Resize(HDC dc, int width, int height);  // white, the spare image black
    void FillBackground(HBRUSH brush);           // and the work image
    void Present(HDC target, int y = 0);
    void PresentWithOverlay(HDC target, int margin);  // the work image stays
    void Restore();                                   // the background into the work image
    void Release();

    int Width() const { return width; }
    int Height() const { return height; }
    HDC Work() const { return work.dc; }  // null before the first Resize
    HDC Spare() const { return spare.dc; }

  private:
    struct Image {
        HDC dc = nullptr;
        HBITMAP bitmap = nullptr;
    };
    Image background, work, spare;
    int width = 0, height = 0;
};

}  // namespace kavel
