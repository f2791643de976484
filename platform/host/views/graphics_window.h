// Drawing and picking in a viewport.
//
// Points go through the transform set last, then through the view. Every user sets transform and colours
// before drawing and expects no state back. Meshes hide what lies behind them, lines among it; markers and
// texts always show. While picking is on, lines, markers and meshes are only tested against the hit region.
#pragma once

#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/windows/handles.h"

class Canvas;
class Mesh;
struct Camera;
struct Light;

struct Material {
    Point3 colour{0.75f, 0.75f, 0.75f};
};

// Where a pick looks, in pixels: a point with a reach, or the rectangle between two points.
struct HitRegion {
    enum Type { POINT = 0, RECTANGLE = 1 };
    int type = POINT;
    bool crossing = true;  // a touch is enough; else the whole item must lie inside
    float left = 0, top = 0, right = 0, bottom = 0;
};

void MakeHitRegion(HitRegion& region, int type, int crossing, int reach, const IPoint2* points);

class GraphicsWindow {
  public:
    GraphicsWindow(Canvas& canvas, const Camera& camera, const Light& light);

    void SetTransform(const Matrix3& objectToWorld);
    const Matrix3& Transform() const { return transform; }
    void SetLineColour(float r, float g, float b);
    void SetTextColour(float r, float g, float b);
    // There are no vertex colours and no edge flags: both are always null.
    void Polyline(int count, const Point3* points, const Point3* colours, int closed,
                  const int* edgeFlags = nullptr);
    enum { PLUS_SIGN = 2, PIVOT_MARK = 13 };
    void Marker(const Point3& point, int kind);
    void Text(const Point3& point, const char* text);

    const Material* CurrentMaterial() const { return &material; }  // the wire colour of the node being drawn
    void SetMaterial(const Material& newMaterial) { material = newMaterial; }

    int Width() const;
    int Height() const;
    HWND Window() const { return window; }
    void SetWindow(HWND newWindow) { window = newWindow; }
    bool IsPerspective() const;
    // From world space, for row vectors. Parallel: visible x and y run from -1 to 1. Perspective: z is the
    // depth, visible x and y lie between -z and z, and w = z.
    void CameraMatrix(float matrix[4][4]) const;

    // Picking: set a region, set the limits for picking, then for each item ClearHit, draw, WasHit.
    void SetHitRegion(const HitRegion* newRegion);
    const HitRegion& Region() const { return region; }
    enum { LIMIT_PAINT = 2, LIMIT_PICK = 0x1000 };  // who picks clears the first and sets the second
    int RenderLimits() const { return limits; }
    void SetRenderLimits(int newLimits) { limits = newLimits; }
    bool Picking() const { return (limits & LIMIT_PICK) != 0; }
    void ClearHit();
    bool WasHit() const { return hit; }
    int HitDistance() const { return hitDistance; }  // smaller is nearer

    // Meshes, for their own operations.
    void DrawMesh(const Mesh& mesh, const Material& surface);
    bool PickMesh(const Mesh& mesh, const HitRegion& where, bool stopAtFirst);  // sets WasHit and HitDistance
    // The pixel that a point falls on; false when it lies behind the viewer.
    bool ToPixel(const Point3& point, Point2& pixel) const;

  private:
    Point3 ToView(const Point3& point) const;
    void Segment(const Point3& from, const Point3& to);
    void FoundAt(const Point3& place);

    Canvas& canvas;
    const Camera& camera;
    const Light& light;
    HWND window = nullptr;
    Matrix3 transform;
    Point3 lineColour{1, 1, 1};
    Point3 textColour{1, 1, 1};
    Material material;
    HitRegion region;
    int limits = LIMIT_PAINT;
    bool hit = false;
    int hitDistance = 0;
};
