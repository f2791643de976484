// The parts of a rig as buttons that form a figure. A click turns the part on or off in a trackgroup's
// filter.
#pragma once

#include <array>

#include "kavel/mixer/window/offscreen_buffer.h"

namespace kavel {

class PaneCanvas;
class TrackgroupFilter;

class PartButtonPanel {
  public:
    static constexpr int kParts = 22;  // by part id
    using Parts = std::array<bool, kParts>;

    // Inside the dialog, with which it goes. The filter must last as long; the colour is that of a part that
    // is on.
    PartButtonPanel(HWND parent, const Parts& exists, TrackgroupFilter& filter, COLORREF colour);
    PartButtonPanel(const PartButtonPanel&) = delete;
    PartButtonPanel& operator=(const PartButtonPanel&) = delete;

    bool HandleCommand(int id);  // of the dialog's buttons for many parts; false: it is none of them

  private:
    static LRESULT PanelProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
    void Initialise(HWND window);
    int HitTest(POINT point) const;  // a part id, or -1
    void Paint();
    void DrawConnectors(PaneCanvas& canvas) const;
    void DrawButton(PaneCanvas& canvas, int part) const;
    void Redraw() const;

    const Parts exists;
    TrackgroupFilter& filter;
    const COLORREF colour;
    HWND panel = nullptr;
    OffscreenBuffer buffer;
    std::array<RECT, kParts> buttons;  // empty for parts without one
    int highlighted = -1;
};

}  // namespace kavel
