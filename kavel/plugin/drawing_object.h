// Pens, brushes, fonts and bitmaps that live as long as a block or an object.
#pragma once

#include "platform/windows/drawing.h"

namespace kavel {

template <typename Handle>
class Drawing {
  public:
    explicit Drawing(Handle handle) : handle(handle) {}
    ~Drawing() { DeleteObject(handle); }
    Drawing(const Drawing&) = delete;
    Drawing& operator=(const Drawing&) = delete;
    operator Handle() const { return handle; }

  private:
    Handle handle;
};

// What a device context draws with, until the end of a block.
class Drawn {
  public:
    Drawn(HDC dc, HGDIOBJ object) : dc(dc), before(SelectObject(dc, object)) {}
    ~Drawn() { SelectObject(dc, before); }
    Drawn(const Drawn&) = delete;
    Drawn& operator=(const Drawn&) = delete;

  private:
    HDC dc;
    HGDIOBJ before;
};

}  // namespace kavel
