// Small pictures of the scene, drawn as a viewport draws its meshes, with a light and a view of the caller's.
#pragma once

#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/windows/handles.h"

class Bitmap;
class INode;

struct RenderView {
    enum Projection { PERSPECTIVE = 0, PARALLEL = 1 };

    Matrix3 worldToView;
    Matrix3 worldToViewAfter;  // at the frame's end; there is no motion blur, so it plays no part
    int projection = PERSPECTIVE;
    float nearPlane = 0.0f;
    float farPlane = 0.0f;
    float distance = 0.0f;
    // A parallel picture is 400 x zoom x fieldOfView / 1.2566371 world units wide.
    float zoom = 1.0f;
    float fieldOfView = 0.7854f;  // radians, across the width
    float nearRange = 0.0f;
    float farRange = 0.0f;
};

struct RenderLight {
    enum Type { OMNI };

    Type type = OMNI;
    Point3 colour{1, 1, 1};
    float intensity = 1.0f;
    Matrix3 transform;  // it shines from its origin
};

struct RenderParameters {
    int width = 320;
    int height = 240;
    int time = 0;
};

// Kept for callers; the picture depends on none of them.
struct FrameParameters {
    Point3 colours[3] = {Point3(1, 1, 1), Point3(0.2f, 0.2f, 0.2f), Point3(1, 1, 1)};
    float frameDuration = 1.0f;
    float fieldDuration = 1.0f;
};

class Renderer {
  public:
    int Open(INode* root, const RenderView& view, const std::vector<RenderLight>& lights,
             const RenderParameters& parameters, HWND owner);  // 0 on failure
    // Draws the renderable nodes below the root into the bitmap, in the bitmap's own size.
    bool Render(int t, Bitmap* target, const FrameParameters& frame, const RenderView& view);
    void Close();
    void Delete();

  private:
    friend Renderer* NewRenderer();
    Renderer() = default;
    ~Renderer() = default;

    INode* root = nullptr;
    std::vector<RenderLight> lights;
};

Renderer* NewRenderer();  // null when there is none; callers then go without pictures
