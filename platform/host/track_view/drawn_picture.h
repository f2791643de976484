// A bitmap in memory for the pictures that a test looks at.
#pragma once

#include <string>

#include "platform/windows/handles.h"

class DrawnPicture {
  public:
    DrawnPicture(int width, int height);
    ~DrawnPicture();
    DrawnPicture(const DrawnPicture&) = delete;
    DrawnPicture& operator=(const DrawnPicture&) = delete;

    bool Save(const std::string& path) const;

    RECT area;
    HDC dc;

  private:
    HBITMAP bitmap;
};
