// What a viewport is made of, for the sources that make up its class.
#pragma once

#include <deque>
#include <vector>

#include "platform/host/scene/references.h"
#include "platform/host/views/canvas.h"
#include "platform/host/views/view_exp.h"

struct ViewExp::State {
    Canvas canvas;
    Camera camera;
    Light light;
    GraphicsWindow graphics{canvas, camera, light};

    HWND window = nullptr;
    int type = PERSPECTIVE;
    bool framesScene = true;   // a picture then frames what is in the scene at its own times
    std::vector<Box3> framed;  // what else it was turned to: a picture of any shape shows all of that
    float focalDistance = 0.0f;
    int cameraHandle = 0;  // of the node that it looks through
    bool gridShown = true;
    bool drawing = false;
    std::optional<int> awaited;  // the time to draw before anybody sees the picture

    std::deque<HitRecord> hits;           // a deque, since the records point at each other
    std::vector<WeakReference> nodesHit;  // the nearest first

    void Follow(int t);  // the window's size and the camera's place
    void FollowCamera(int t);
    void DrawGrid();
    void DrawNodes(int t);
    // Null for the whole scene. Gives the boxes that are in view now.
    std::vector<Box3> FrameNodes(const INodeTab* nodes, const std::vector<int>& times);
    void FrameBoxes(const std::vector<Box3>& boxes);  // goes where they just fit, without turning
};
