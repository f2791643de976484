/*
 * Keeps the one view of the scene: its window, its camera, and when and how its picture is drawn.
 * A redraw is either done at once by Draw or noted by Await, which brings the camera up to date
 * and leaves the time for later. Both follow the window's size and the camera node first; Draw
 * then starts the canvas, draws grid and nodes, and copies the result to the window. SavePicture
 * uses the same state with a borrowed canvas and camera settings, and a drawing flag keeps these
 * ways from running into one another.
 */
#include "platform/host/views/view_exp.h"

#include <algorithm>
#include <cmath>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/view_state.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

const Point3 BACKGROUND(160 / 255.0f, 160 / 255.0f, 164 / 255.0f);
constexpr float GRID_GREY = 128 / 255.0f;
constexpr int GRID_SPACING = 50, GRID_REACH = 1000;
constexpr int LARGEST_PICTURE = 4096;  // pixels a side
constexpr float MARGIN = 0.88f;        // the share of the picture that framed nodes fill
// Parallel views tell their width in the unit that the renderer's parallel pictures are measured in.
constexpr float WORLD_PER_FIELD = 31.83f;

ViewExp& MainView() {
    static auto* view = new ViewExp;  // answers until the very last caller is gone
    return *view;
}

LRESULT ViewProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_MOUSEMOVE || message == WM_LBUTTONDOWN || message == WM_LBUTTONUP ||
        message == WM_RBUTTONDOWN || message == WM_RBUTTONUP)
        return MouseInView(window, message, wParam, lParam);
    return 0;
}

// The boxes of everything that a node shows.
Box3 WorldBox(INode* node, int t, ViewExp* view) {
    PluginCall call;
    Box3 all;
    // An empty or boundless box is left out, since a single infinite one would leave no finite
    // view to frame.
    auto add = [&](const Box3& box) {
        if (!box.IsEmpty() && std::isfinite(LengthSquared(box.Width()))) all += box;
    };
    if (node->NodeObject() && node->BoneDisplay() != INode::BONE_ONLY) {
        Box3 box;
        node->NodeObject()->GetWorldBoundBox(t, node, view, box);
        add(box);
    }
    if (node->Controller()) {
        Box3 box;
        node->Controller()->GetWorldBoundBox(t, node, view, box);
        add(box);
    }
    // A node that shows nothing still counts with its origin, so the result is not empty.
    if (all.IsEmpty()) all += node->WorldMatrix(t).Translation();
    return all;
}

template <class Action>
void ForEachShownNode(Action action) {
    PluginCall call;  // the action may delete some: they last until its end
    for (INode* node : SceneTree::Nodes())
        if (node->InScene() && !node->Hidden()) action(node);
}

}  // namespace

ViewExp::ViewExp() : state(std::make_unique<State>()) {
    // The direction must be set first: FrameBoxes keeps it and works out only the place. The box
    // gives an empty scene a usable view.
    state->camera.worldToView = StandardView(PERSPECTIVE);
    state->FrameBoxes({Box3(Point3(-100, -100, 0), Point3(100, 100, 180))});
}

ViewExp::~ViewExp() = default;

GraphicsWindow* ViewExp::Graphics() {
    state->graphics.SetWindow(Window());
    return &state->graphics;
}

HWND ViewExp::Window() {
    // Makes the window on first use and again after it was destroyed, so a handle should be asked
    // for anew rather than kept.
    if (!IsWindow(state->window)) {
        // A static, so the class is registered once however many windows follow.
        static const int registered = RegisterClass("Viewport", ViewProcedure);
        (void)registered;
        state->window = CreateWindow("Viewport", "", WS_CHILD | WS_VISIBLE, 0, 0, state->camera.width,
                                     state->camera.height, GetCOREInterface()->ViewPanel(), 0, nullptr);
        SetPictureUpdate(state->window, DrawAwaitedViews);
    }
    return state->window;
}

RECT ViewExp::DamageRect() {
    return RECT{0, 0, state->camera.width, state->camera.height};
}

// How it looks at the world

int ViewExp::Type() {
    return state->type;
}
Matrix3 ViewExp::ViewMatrix() {
    return state->camera.worldToView;
}
bool ViewExp::IsPerspective() {
    return state->camera.perspective;
}
float ViewExp::FocalDistance() {
    return state->focalDistance;
}
bool ViewExp::GridShown() {
    return state->gridShown;
}
void ViewExp::ShowGrid(bool on) {
    state->gridShown = on;
}

INode* ViewExp::CameraNode() {
    if (state->type != CAMERA) return nullptr;
    // The camera is remembered by handle and looked up each time, so a deleted node gives null and
    // not a dangling pointer.
    for (INode* node : SceneTree::Nodes())
        if (node->Handle() == state->cameraHandle) return node;
    return nullptr;
}

float ViewExp::FieldOfView() {
    return state->camera.perspective ? state->camera.fieldOfView : state->camera.worldWidth / WORLD_PER_FIELD;
}

float ViewExp::ScreenScale(const Point3& world) {
    // The viewer looks along -z, so the depth is the negated z.
    return state->camera.WidthAt(-(world * state->camera.worldToView).z);
}

// What it shows

void ViewExp::SetSize(int width, int height) {
    if (width < 1 || height < 1 || width > LARGEST_PICTURE || height > LARGEST_PICTURE) return;
    // Stored before Window is called, so a window made just now already has this size.
    state->camera.width = width;
    state->camera.height = height;
    MoveWindow(Window(), 0, 0, width, height, 1);
}

Matrix3 ViewExp::StandardView(int type) {
    Point3 ahead, up(0, 0, 1);
    switch (type) {
        case LEFT: ahead = Point3(1, 0, 0); break;
        case RIGHT: ahead = Point3(-1, 0, 0); break;
        // Looking along z, the usual up would be parallel to ahead and their cross product zero;
        // so up is y here and in the view from below.
        case TOP: ahead = Point3(0, 0, -1), up = Point3(0, 1, 0); break;
        case BOTTOM: ahead = Point3(0, 0, 1), up = Point3(0, 1, 0); break;
        case FRONT: ahead = Point3(0, 1, 0); break;
        case BACK: ahead = Point3(0, -1, 0); break;
        default: ahead = Normalize(Point3(-0.6f, 1, -0.35f)); break;
    }
    Point3 right = Normalize(CrossProd(ahead, up));
    // The rows are the view's right, up and backward axes in the world, and the inverse turns
    // world into view. For TOP they are (1,0,0), (0,1,0), (0,0,1). The origin stays at zero, so
    // this gives a direction, not a place.
    return Inverse(Matrix3(right, CrossProd(right, ahead), -ahead, Point3()));
}

void ViewExp::SetView(int type, const Matrix3& worldToView) {
    state->type = type >= LEFT && type <= BACK ? type : static_cast<int>(PERSPECTIVE);
    state->camera.perspective = state->type == PERSPECTIVE;
    state->camera.worldToView = worldToView;
    // Forgetting what was framed makes SavePicture keep this exact view: with no boxes, FrameBoxes
    // changes nothing.
    state->framesScene = false;
    state->framed.clear();
    // The point looked at: where the middle of the view comes nearest to the origin.
    state->focalDistance = std::max(-worldToView.Translation().z, 1.0f);
}

void ViewExp::SetCamera(INode* node) {
    if (!node) return;
    state->type = CAMERA;
    state->camera.perspective = true;
    state->cameraHandle = node->Handle();
    state->framesScene = false;
    state->framed.clear();
    state->FollowCamera(GetCOREInterface()->GetTime());
}

void ViewExp::State::FollowCamera(int t) {
    if (type != CAMERA) return;
    INode* node = MainView().CameraNode();
    if (!node) {  // deleted: stay at the last place
        type = PERSPECTIVE;
        return;
    }
    Matrix3 place = node->WorldMatrix(t);
    // A scale on the node would otherwise pass through the inverse and scale the whole world in
    // the view.
    place.NoScale();
    camera.worldToView = Inverse(place);
    focalDistance = std::max(-camera.worldToView.Translation().z, 1.0f);
    // Any node can serve as a camera; one that evaluates to something else keeps the field of view
    // in force.
    if (auto* object = dynamic_cast<CameraObject*>(node->EvalObject(t)))
        camera.fieldOfView = object->FieldOfView(t);
}

void ViewExp::State::FrameBoxes(const std::vector<Box3>& boxes) {
    // Only the turn is kept. All corners are measured in these turned axes, and the new eye is
    // found in them too.
    Matrix3 turn = camera.worldToView;
    turn.ClearTranslation();
    const float aspect = static_cast<float>(camera.width) / static_cast<float>(camera.height);
    // By how much the view widens with the distance.
    const float across = camera.perspective ? std::tan(camera.fieldOfView / 2) * MARGIN : 0.0f,
                up = across / aspect;
    constexpr float NOTHING = -1e30f, SMALLEST = 0.01f;  // a hand of a scene in metres has a tenth
    float right = NOTHING, left = NOTHING, top = NOTHING, bottom = NOTHING, near = NOTHING, far = NOTHING;
    for (const Box3& box : boxes) {
        for (int i = 0; i < 8 && !box.IsEmpty(); ++i) {
            // The three lowest bits of i choose between minimum and maximum on each axis, which
            // gives the eight corners.
            const Point3 corner(i & 1 ? box.Max().x : box.Min().x, i & 2 ? box.Max().y : box.Min().y,
                                i & 4 ? box.Max().z : box.Min().z);
            const Point3 seen = corner * turn;
            right = std::max(right, seen.x + across * seen.z);
            left = std::max(left, -seen.x + across * seen.z);
            top = std::max(top, seen.y + up * seen.z);
            bottom = std::max(bottom, -seen.y + up * seen.z);
            near = std::max(near, seen.z);
            far = std::max(far, -seen.z);
        }
    }
    // No box had a corner: the camera stays as it is.
    if (near == NOTHING) return;
    const float middle = (near - far) / 2, width = right + left, height = top + bottom;
    // The eye stands half the scene's depth before its nearest corner. In a parallel view with z
    // from -20 to 10 that is 25, and focalDistance, measured to the middle at -5, becomes 30.
    Point3 eye((right - left) / 2, (top - bottom) / 2, near + std::max(near + far, SMALLEST) / 2);
    // The farthest of three demands wins: width, height, and the nearest corner staying beyond
    // NEAREST. Corners at x = -100 and 100 with z = 0 and a field of 0.7854 need about 274. A
    // parallel view widens instead: an extent of 40 gives 40 / 0.88, about 45.5.
    if (camera.perspective)
        eye.z = std::max({width / 2 / across, height / 2 / up, near + 2 * Camera::NEAREST});
    else
        camera.worldWidth = std::max({width, height * aspect, SMALLEST}) / MARGIN;
    focalDistance = eye.z - middle;
    turn.SetTranslation(-eye);
    camera.worldToView = turn;
}

std::vector<Box3> ViewExp::State::FrameNodes(const INodeTab* nodes, const std::vector<int>& times) {
    // The world size of texts and markers depends on the view: the next boxes are those of the new one. A
    // scene in metres comes nearer with each.
    constexpr float NEARER = 0.9f;
    std::vector<Box3> boxes;
    float before = 0;
    // Runs twice at least, then on while the distance still falls by more than a tenth: after 100
    // and 60 comes another pass, and 57 ends it, being no less than 54.
    for (int pass = 0; pass < 2 || focalDistance < NEARER * before; ++pass) {
        before = focalDistance;
        boxes.clear();
        // Boxes of all times are gathered before framing, so one view holds the whole movement.
        for (int t : times) {
            // Given nodes are framed even when hidden; without a list the shown nodes of the scene
            // are taken.
            if (nodes)
                for (INode* node : *nodes) boxes.push_back(WorldBox(node, t, &MainView()));
            else
                for (INode* node : SceneTree::Nodes())
                    if (node->InScene() && !node->Hidden()) boxes.push_back(WorldBox(node, t, &MainView()));
        }
        FrameBoxes(boxes);
    }
    return boxes;
}

void ViewExp::Frame(const INodeTab* nodes) {
    Frame(nodes, GetCOREInterface()->GetTime());
}

void ViewExp::Frame(const INodeTab* nodes, int t) {
    // Otherwise the next Follow would put the view back to the camera node.
    if (state->type == CAMERA) state->type = PERSPECTIVE;
    // The boxes are kept so that SavePicture can frame them again for another shape of picture.
    state->framed = state->FrameNodes(nodes, {t});
    state->framesScene = !nodes;
}

// Drawing

void ViewExp::State::DrawGrid() {
    if (!gridShown) return;
    graphics.SetTransform(Matrix3());
    graphics.SetLineColour(GRID_GREY, GRID_GREY, GRID_GREY);
    // Gives 41 lines each way, from -1000 to 1000, on the plane z = 0.
    for (int at = -GRID_REACH; at <= GRID_REACH; at += GRID_SPACING) {
        const auto a = static_cast<float>(at), end = static_cast<float>(GRID_REACH);
        const Point3 alongX[2] = {Point3(-end, a, 0), Point3(end, a, 0)};
        const Point3 alongY[2] = {Point3(a, -end, 0), Point3(a, end, 0)};
        graphics.Polyline(2, alongX, nullptr, 0);
        graphics.Polyline(2, alongY, nullptr, 0);
    }
}

void ViewExp::State::DrawNodes(int t) {
    ViewExp* view = &MainView();
    ForEachShownNode([&](INode* node) {
        const Point3 colour = UnpackColour(node->WireColour());
        // Mesh::render falls back on this when it gets no material of its own.
        graphics.SetMaterial(Material{colour});
        if (node->NodeObject() && node->BoneDisplay() != INode::BONE_ONLY)
            node->NodeObject()->Display(t, node, view, 0);
        if (node->BoneDisplay() != INode::BONE_OFF) {
            const Point3 from = node->WorldMatrix(t).Translation();
            // Bones are given in world space, and the object's Display may have left its own
            // transform behind.
            graphics.SetTransform(Matrix3());
            graphics.SetLineColour(colour.x, colour.y, colour.z);
            for (int i = 0; i < node->ChildCount(); ++i) {
                const Point3 bone[2] = {from, node->Child(i)->WorldMatrix(t).Translation()};
                graphics.Polyline(2, bone, nullptr, 0);
            }
        }
        if (node->Controller()) node->Controller()->Display(t, node, view, 0);
    });
}

void ViewExp::State::Follow(int t) {
    RECT size{};
    // A window without an area keeps the last size, so the aspect in FrameBoxes does not divide by
    // zero.
    if (GetClientRect(window, &size) && size.right > 0 && size.bottom > 0) {
        camera.width = std::min(size.right, LARGEST_PICTURE);
        camera.height = std::min(size.bottom, LARGEST_PICTURE);
    }
    FollowCamera(t);
}

void ViewExp::Await(int t) {
    if (state->drawing) return;
    // The window must exist before Follow can measure it.
    Window();
    // Whoever redraws a scene expects to find it at that time afterwards, whether anybody looks or not.
    ForEachShownNode([t](INode* node) { node->WorldMatrix(t); });
    // The camera is brought up to date now although the drawing waits, so questions about the view
    // get answers for this time.
    state->Follow(t);
    state->canvas.Await(DrawAwaitedViews);
    // A later call replaces the time, so several requests end in one redraw at the last of them.
    state->awaited = t;
}

std::optional<int> ViewExp::Awaited() const {
    return state->awaited;
}

void ViewExp::Draw(int t) {
    // Drawing runs the nodes' own code, which may ask for a redraw; that request is dropped here
    // instead of starting the canvas again halfway.
    if (state->drawing) return;
    state->drawing = true;
    state->awaited.reset();
    Graphics();
    state->Follow(t);
    // Comes after Follow, because the canvas must have the size just measured.
    state->canvas.Start(state->camera.width, state->camera.height, PackColour(BACKGROUND));
    state->DrawGrid();
    state->DrawNodes(t);
    ShowPicture();
    state->drawing = false;
}

void ViewExp::ShowPicture() {
    // Finish clears the changed mark, so calling this again without new drawing costs nothing.
    if (!state->canvas.Changed()) return;
    if (Picture* picture = WindowPicture(Window())) state->canvas.Finish(*picture);
}

bool ViewExp::SavePicture(const char* path, int t, int width, int height) {
    return SavePicture(path, std::vector<int>{t}, width, height);
}

bool ViewExp::SavePicture(const char* path, const std::vector<int>& times, int width, int height) {
    if (!path || !*path || times.empty() || state->drawing) return false;
    if (width < 1 || height < 1 || width > LARGEST_PICTURE || height > LARGEST_PICTURE) return false;

    Graphics();
    // The same view with another canvas, put back afterwards.
    const Camera shown = state->camera;
    const float focalDistance = state->focalDistance;
    Canvas shownCanvas;
    // The graphics window refers to its canvas, so the contents are swapped and the object stays
    // in place.
    std::swap(shownCanvas, state->canvas);
    // Makes Draw and Await return at once while camera and canvas are borrowed.
    state->drawing = true;
    state->camera.width = width;
    state->camera.height = height;
    // A view that framed the scene frames it anew over all the times; one that framed chosen nodes
    // fits their old boxes to the new shape. The new boxes are thrown away, so the view itself
    // remembers what it had.
    state->framesScene ? void(state->FrameNodes(nullptr, times)) : state->FrameBoxes(state->framed);
    // After the framing, so that a camera node has the last word; it is taken at the first time.
    state->FollowCamera(times.front());
    state->canvas.Start(width, height, PackColour(BACKGROUND));
    state->DrawGrid();
    // All times go onto the same canvas, so the picture shows them together, nearer parts hiding
    // farther ones.
    for (int t : times) state->DrawNodes(t);
    Picture picture;
    picture.Resize(width, height, 0);
    state->canvas.Finish(picture);
    std::swap(shownCanvas, state->canvas);
    state->camera = shown;
    state->focalDistance = focalDistance;
    state->drawing = false;

    std::vector<unsigned char> rows;
    rows.reserve(picture.pixels.size() * 3);
    // Red is the lowest byte of a COLORREF, so the shifts give the order red, green, blue:
    // 0x00A4A0A0 is written as A0 A0 A4.
    for (COLORREF pixel : picture.pixels)
        for (int shift : {0, 8, 16}) rows.push_back(static_cast<unsigned char>(pixel >> shift & 0xFF));
    return WritePng(path, width, height, 3, rows.data());
}

void DrawViews(int t) {
    MainView().Draw(t);
}
void AwaitViews(int t) {
    MainView().Await(t);
}
std::optional<int> AwaitedTime() {
    return MainView().Awaited();
}

// Members of the core interface

ViewExp* Interface::ActiveView() {
    return &MainView();
}
ViewExp* Interface::ViewOf(HWND window) {
    // The null test comes first, so asking for no window does not create one.
    return window && window == MainView().Window() ? &MainView() : nullptr;
}

// What was drawn outside a redraw shows when the caller is done with the view.
void Interface::ReleaseView(ViewExp* view) {
    if (view) view->ShowPicture();
}
