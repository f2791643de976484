// A picture of rigs as lines on the ground, which costs a fraction of a redraw of the viewport. It lies over
// the viewport until that draws itself again.
#pragma once

#include <vector>

#include "kavel/mixer/window/offscreen_buffer.h"

class ViewExp;

namespace kavel {

class KavMaster;

class PlaybackPicture {
  public:
    // The ground reaches around the rigs, in lines two figures apart.
    explicit PlaybackPicture(const std::vector<KavMaster*>& rigs);
    void Draw(const std::vector<KavMaster*>& rigs, int t);  // poses them

  private:
    void DrawIn(ViewExp& view, const std::vector<KavMaster*>& rigs, int t);

    OffscreenBuffer buffer;
    float centre[2] = {0, 0}, spacing = 250;
    int lines = 10;  // on each side of the middle one
};

}  // namespace kavel
