// How controls look: their colours, and the marks that tell what they do.
#pragma once

#include "platform/windows/drawing.h"

constexpr COLORREF panelColour = RGB(205, 205, 205), fieldColour = RGB(255, 255, 255),
                   buttonColour = RGB(226, 226, 226), pressedColour = RGB(170, 170, 170),
                   selectedColour = RGB(176, 206, 236), borderColour = RGB(112, 112, 112),
                   markColour = RGB(40, 40, 40), disabledColour = RGB(118, 118, 118);

void DrawBox(HDC dc, const RECT& area, COLORREF fill, COLORREF border = borderColour);
void DrawDisc(HDC dc, const RECT& area, COLORREF fill, COLORREF border);
void DrawLines(HDC dc, const POINT* points, int count, COLORREF colour);
// Small triangles that point up or down, around a middle.
void DrawArrow(HDC dc, int x, int y, bool isUp, COLORREF colour);
