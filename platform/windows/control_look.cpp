/*
 * Draws the boxes, discs, lines and small arrows that controls are made of, each call creating the
 * brushes and pens it needs and deleting them before it returns.
 */
#include "platform/windows/control_look.h"

void DrawBox(HDC dc, const RECT& area, COLORREF fill, COLORREF border) {
    const HBRUSH edge = CreateSolidBrush(border), inside = CreateSolidBrush(fill);
    FillRect(dc, &area, inside);
    FrameRect(dc, &area, edge);
    DeleteObject(edge);
    DeleteObject(inside);
}

void DrawDisc(HDC dc, const RECT& area, COLORREF fill, COLORREF border) {
    const HBRUSH brush = CreateSolidBrush(fill);
    const HPEN pen = CreatePen(PS_SOLID, 1, border);
    const HGDIOBJ brushBefore = SelectObject(dc, brush), penBefore = SelectObject(dc, pen);
    Ellipse(dc, area.left, area.top, area.right, area.bottom);
    // The former objects go back in first, since a brush or pen must not be deleted while it is
    // selected.
    SelectObject(dc, brushBefore);
    SelectObject(dc, penBefore);
    DeleteObject(brush);
    DeleteObject(pen);
}

void DrawLines(HDC dc, const POINT* points, int count, COLORREF colour) {
    const HPEN pen = CreatePen(PS_SOLID, 1, colour);
    const HGDIOBJ before = SelectObject(dc, pen);
    Polyline(dc, points, count);
    SelectObject(dc, before);
    DeleteObject(pen);
}

void DrawArrow(HDC dc, int x, int y, bool isUp, COLORREF colour) {
    constexpr int height = 3;
    for (int row = 0; row < height; ++row)
        for (int i = -row; i <= row; ++i) SetPixel(dc, x + i, isUp ? y - 1 + row : y + 1 - row, colour);
}
