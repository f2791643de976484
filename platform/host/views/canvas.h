// The picture behind a view: colours and depths, drawn at twice the size so that edges come out smooth.
//
// Places are in pixels of the finished picture, x to the right and y down. The third value says how near a
// point is to the viewer: larger is nearer, and it must be linear over the picture.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/host/base/points.h"
#include "platform/host/views/graphics_window.h"

struct Picture;

// How a view looks at the world: from its own origin along -z, y is up.
struct Camera {
    Matrix3 worldToView;
    bool perspective = true;
    float fieldOfView = 0.7854f;  // perspective: radians across the width
    float worldWidth = 400.0f;    // parallel: world units across the width
    int width = 640;              // pixels
    int height = 480;

    static constexpr float NEAREST = 0.1f;  // nothing nearer to a perspective camera shows
    float WidthAt(float depth) const;       // world units across the width at that depth before the viewer
    Point3 Project(const Point3& inView) const;  // to a canvas place; in perspective only from NEAREST on
};

struct Light {
    Point3 place{-0.45f, 0.6f, 1.0f};  // in the view's space
    bool distant = true;               // then `place` is the direction that it comes from
    Point3 colour{0.8f, 0.8f, 0.8f};
    float ambient = 0.3f;
};

class Canvas {
  public:
    void Start(int width, int height, uint32_t background);  // colours are 0x00BBGGRR
    // What is called before anything is drawn on it: it starts the canvas anew, with what must lie below.
    void Await(void (*ground)()) { awaited = ground; }
    int Width() const { return width; }
    int Height() const { return height; }

    void Line(const Point3& from, const Point3& to, uint32_t colour);
    struct Corner {
        Point3 place;
        Point3 normal;
        Point3 toLight;
    };
    void Triangle(const Corner& a, const Corner& b, const Corner& c, const Point3& colour,
                  const Light& light);
    void Text(float x, float y, const std::string& text, uint32_t colour);

    bool Changed() const { return changed; }  // since the last Finish
    void Finish(Picture& picture);            // must have the canvas's size; texts lie over everything

    static constexpr float ON_TOP = 1e30f;  // the depth of what nothing hides

  private:
    struct Label {
        float x, y;
        std::string text;
        uint32_t colour;
    };

    void DrawAwaited() {
        if (awaited) awaited();
    }

    int width = 0;
    int height = 0;
    bool changed = false;
    void (*awaited)() = nullptr;
    std::vector<uint32_t> colours;
    std::vector<float> depths;
    std::vector<Label> labels;
};

uint32_t PackColour(const Point3& colour);  // 0 to 1 each; 0x00BBGGRR
Point3 UnpackColour(uint32_t colour);
