// What stands behind device contexts and the objects selected into them. For the layer's own sources.
#pragma once

#include <memory>

#include "platform/windows/drawing.h"

struct DrawingObject {
    enum Kind { Pen, Brush, Font, Bitmap, Palette, kinds } kind;
    bool stock = false;
    int style = PS_SOLID;  // of a pen
    int width = 1;
    COLORREF colour = 0;
    enum Fill { Solid, Hollow, Hatch, Pattern } fill = Solid;  // of a brush; a pen may be hollow too
    LOGFONT description = {};
    Picture picture = {};  // of a bitmap, or a brush's pattern
};

struct DeviceContext {
    HWND window = nullptr;                       // null: draws into the selected bitmap
    HGDIOBJ handles[DrawingObject::kinds] = {};  // what was selected, as the caller knows it,
    std::shared_ptr<DrawingObject> objects[DrawingObject::kinds];  // kept alive while selected
    COLORREF textColour = 0;
    COLORREF backColour = 0x00FFFFFF;
    int backMode = OPAQUE;
    int drawMode = R2_COPYPEN;
    POINT place;

    Picture* Target() const;
    const DrawingObject& Selected(DrawingObject::Kind kind) const { return *objects[kind]; }
};

// Null for a dead handle.
std::shared_ptr<DeviceContext> FindContext(HDC dc);
std::shared_ptr<DrawingObject> FindDrawingObject(HGDIOBJ object);

HDC NewContext(HWND window);

// The colour that a brush gives a pixel; false where it leaves the picture as it is.
bool BrushColour(const DrawingObject& brush, const DeviceContext& context, int x, int y, COLORREF& colour);

// Draws one pixel by the context's drawing mode, or nothing outside.
void PutPixel(Picture& picture, int x, int y, COLORREF colour, int drawMode);

// One colour for an area that lies within the picture.
void FillPixels(Picture& picture, const RECT& area, COLORREF colour);

// The colour below with as much of the other as covers it, from 0 to 255.
COLORREF Blend(COLORREF below, COLORREF above, int coverage);

// The part of a rectangle that lies in a picture.
RECT Within(const Picture& picture, const RECT& rectangle);
