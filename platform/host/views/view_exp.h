// Viewports, the drawing of the scene in them, and what a click in them hits.
//
// A viewport is a window with a picture in memory. One is there from the start, 640 x 480 pixels, in
// perspective. Take it from the core interface and release it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/views/graphics_window.h"
#include "platform/windows/handles.h"

class INode;
class PickNodeCallback;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

// One thing that a hit test found. The records of a test form a chain in the order of logging.
struct HitRecord {
    INode* node = nullptr;
    int distance = 0;  // smaller is nearer
    int info = 0;      // which of a controller's sub-objects: footstep or key index
    void* extra = nullptr;
    HitRecord* next = nullptr;
};

// Receive the places of a controller's selected sub-objects.
class HitCentreCallback {
  public:
    virtual ~HitCentreCallback() = default;
    virtual int Type() = 0;  // 1 = one common centre is wanted
    virtual void Centre(const Point3& centre, int index) = 0;
};

class HitTransformCallback {
  public:
    virtual ~HitTransformCallback() = default;
    virtual void Transform(const Matrix3& matrix, int index) = 0;
};

enum HitFlags { HIT_SELECTED_ONLY = 1, HIT_UNSELECTED_ONLY = 4, HIT_STOP_AT_FIRST = 8 };

class ViewExp {
  public:
    GraphicsWindow* Graphics();
    HWND Window();
    RECT DamageRect();

    // How it looks at the world. The camera looks along -z of its space, y is up.
    enum Type { LEFT, RIGHT, TOP, BOTTOM, FRONT, BACK, PERSPECTIVE = 8, CAMERA = 9 };
    int Type();
    Matrix3 ViewMatrix();  // world to view
    bool IsPerspective();
    INode* CameraNode();  // null unless it looks through one
    float FieldOfView();  // perspective: radians across the width; parallel: the width in world units / 31.83
    float FocalDistance();
    // The world length that the view's whole width covers at that depth.
    float ScreenScale(const Point3& world);

    // What it shows
    void SetSize(int width, int height);
    void SetView(int type, const Matrix3& worldToView);
    // From the origin: along an axis, in perspective from the right and above.
    static Matrix3 StandardView(int type);
    void SetCamera(INode* node);
    void Frame(const INodeTab* nodes);  // null: the whole scene; keeps the direction
    void Frame(const INodeTab* nodes, int t);
    void ShowGrid(bool on);
    bool GridShown();
    // Draws the view at one time, or at several times into one picture, as a PNG file of 1 to 4096 pixels a
    // side. Unless nodes were framed or the view was set, the whole scene is framed, at all of these times.
    bool SavePicture(const char* path, int t, int width, int height);
    bool SavePicture(const char* path, const std::vector<int>& times, int width, int height);

    // Construction plane: the ground, in views from the side the plane through the origin that faces the
    // viewer.
    bool PlaneEdgeOn();
    enum { SNAP = 1 };
    Point3 SnapToPlane(IPoint2 mouse, int flags = SNAP);
    Point3 PlaneToWorld(const Point3& onPlane);
    void SnapPreview(IPoint2 mouse);
    // The plane's matrix with its origin under the mouse. Its identity marks for rotation and scale are
    // right.
    void TrackGrid(IPoint2 mouse, Matrix3& grid);
    // How far the mouse went along an axis of the plane since the drag began at `start`.
    float PlaneOffset(const Point3& axis, const Point3& start, IPoint2 firstMouse, IPoint2 mouse);
    float SnapLength(float length);

    // Hits of the last test
    void LogHit(INode* node, int distance, int info,
                void* extra);  // called by controllers for their sub-objects
    INode* ClosestHit();       // the nearest object hit, or null
    HitRecord* Hits();         // the sub-object hits, as a chain
    void ClearHits();
    // Tests the objects of all nodes shown. Returns the nearest node, which ClosestHit then gives too.
    INode* HitNodes(int t, int type, int crossing, int flags, IPoint2* points,
                    PickNodeCallback* filter = nullptr);
    std::vector<INode*> NodesHit();  // all nodes of that test, the nearest first

    // For the host: draws the scene at a time into the window's picture, or lets it be drawn when it is
    // wanted.
    void Draw(int t);
    void Await(int t);
    std::optional<int> Awaited() const;

    ViewExp();
    ~ViewExp();
    ViewExp(const ViewExp&) = delete;
    ViewExp& operator=(const ViewExp&) = delete;

    void ShowPicture();  // puts what was drawn since into the window

  private:
    struct State;
    std::unique_ptr<State> state;
};

// Draws all viewports at a time: every node that is not hidden, in scene order, first its object, then its
// controller. Asked for from inside a drawing, it does nothing; whoever queues redraws asks again afterwards.
void DrawViews(int t);
// The viewports are to show a time, but their pictures wait until somebody wants them: DrawAwaitedViews is
// called then.
void AwaitViews(int t);
std::optional<int> AwaitedTime();  // none when the pictures are up to date
void DrawAwaitedViews();           // core/redraw.cpp
