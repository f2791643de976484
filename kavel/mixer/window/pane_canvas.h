// Draws the visible part of a pane of the mixer window. Places are those of the whole pane; what lies outside
// the visible part costs nothing.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

class PaneCanvas {
  public:
    PaneCanvas(HDC dc, const RECT& visible);  // of the pane; its top left corner lies at the picture's
    ~PaneCanvas();
    PaneCanvas(const PaneCanvas&) = delete;
    PaneCanvas& operator=(const PaneCanvas&) = delete;

    const RECT& Visible() const { return visible; }
    bool Shows(int top, int bottom) const { return top < visible.bottom && bottom > visible.top; }

    // Right and bottom edges are excluded.
    void Fill(const RECT& area, COLORREF colour);
    void Fill(const RECT& area, HBRUSH brush);
    void Hatch(const RECT& area, COLORREF lines, COLORREF ground);
    void Frame(const RECT& area, COLORREF colour);

    // The last point is drawn too.
    void Line(POINT from, POINT to, COLORREF colour);
    void Across(int left, int right, int y, COLORREF colour) { Line({left, y}, {right, y}, colour); }
    void Down(int x, int top, int bottom, COLORREF colour) { Line({x, top}, {x, bottom}, colour); }
    void DottedAcross(int left, int right, int y, COLORREF colour);
    void Lines(std::span<const POINT> points, COLORREF colour);
    void Diamond(POINT middle, COLORREF colour);
    void Invert(const RECT& area, COLORREF colour);  // by exclusive-or: twice takes it away

    int TextWidth(const std::string& text) const;
    void Text(int x, int y, const std::string& text, COLORREF colour);

  private:
    HPEN Pen(COLORREF colour, int style);
    HBRUSH Brush(COLORREF colour, bool hatched = false);
    RECT Placed(RECT area) const;

    struct Tool {
        int kind;
        COLORREF colour;
        HGDIOBJ object;
    };
    HDC dc;
    RECT visible;
    std::vector<Tool> tools;  // made when they are first needed
    std::vector<POINT> placed;
};

}  // namespace kavel
