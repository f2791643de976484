// A bitmap in memory for the pictures that a test looks at.
#pragma once

#include <string>

#include "platform/windows/handles.h"

class Canvas {
  public:
    Canvas(int width, int height);
    ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    bool Save(const std::string& path) const;

    RECT area;
    HDC dc;

  private:
    HBITMAP bitmap;
};
