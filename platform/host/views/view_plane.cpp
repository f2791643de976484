// The construction plane of a viewport: where a click lands in the world.

#include <cmath>

#include "platform/host/views/view_state.h"

namespace {

// From the plane's own space to the world. In views from the side the plane faces the viewer.
Matrix3 PlaneMatrix(int type) {
    if (type != ViewExp::LEFT && type != ViewExp::RIGHT && type != ViewExp::FRONT && type != ViewExp::BACK)
        return Matrix3();
    return Inverse(ViewExp::StandardView(type));
}

// The line of sight through the middle of a pixel, in world space.
Ray Sight(const Camera& camera, IPoint2 mouse) {
    const float across = camera.WidthAt(1.0f) / static_cast<float>(camera.width);
    const float x = (static_cast<float>(mouse.x) + 0.5f - static_cast<float>(camera.width) / 2) * across;
    const float y = (static_cast<float>(camera.height) / 2 - 0.5f - static_cast<float>(mouse.y)) * across;
    const Matrix3 toWorld = Inverse(camera.worldToView);
    if (camera.perspective)
        return {toWorld.Translation(), Normalize(TransformVector(Point3(x, y, -1), toWorld))};
    return {Point3(x, y, 0) * toWorld, Normalize(TransformVector(Point3(0, 0, -1), toWorld))};
}

constexpr float EDGE_ON = 0.02f;  // the sine of the angle below which a plane is no use to a click
constexpr float FARTHEST = 1e5f;  // a click above the horizon lands this far away at most

}  // namespace

bool ViewExp::PlaneEdgeOn() {
    const Point3 normal = PlaneMatrix(state->type).Row(2);
    const Ray sight = Sight(state->camera, IPoint2(state->camera.width / 2, state->camera.height / 2));
    return std::abs(Dot(sight.direction, normal)) < EDGE_ON;
}

Point3 ViewExp::SnapToPlane(IPoint2 mouse, int) {
    const Matrix3 toPlane = Inverse(PlaneMatrix(state->type));
    const Ray sight = Sight(state->camera, mouse);
    const Point3 from = sight.origin * toPlane, way = TransformVector(sight.direction, toPlane);
    float distance = way.z != 0.0f ? -from.z / way.z : FARTHEST;
    if (state->camera.perspective && (distance < 0.0f || distance > FARTHEST)) distance = FARTHEST;
    const Point3 hit = from + way * distance;
    return Point3(hit.x, hit.y, 0);
}

Point3 ViewExp::PlaneToWorld(const Point3& onPlane) {
    return onPlane * PlaneMatrix(state->type);
}

void ViewExp::SnapPreview(IPoint2) {}  // nobody looks at the pointer

void ViewExp::TrackGrid(IPoint2 mouse, Matrix3& grid) {
    grid = PlaneMatrix(state->type);
    if (!grid.IsIdentity()) grid.flags = Matrix3::ScaleIdentity;
    grid.SetTranslation(PlaneToWorld(SnapToPlane(mouse)));
}

float ViewExp::PlaneOffset(const Point3& axis, const Point3& start, IPoint2 firstMouse, IPoint2 mouse) {
    const Point3 along = Normalize(TransformVector(axis, PlaneMatrix(state->type)));
    const Point3 origin = PlaneToWorld(start);
    // Where the axis comes nearest to a line of sight.
    auto place = [&](IPoint2 pixel) {
        const Ray sight = Sight(state->camera, pixel);
        const float lean = Dot(along, sight.direction);
        const Point3 between = sight.origin - origin;
        return (Dot(between, along) - Dot(between, sight.direction) * lean) / (1 - lean * lean);
    };
    const Point3 ahead = Sight(state->camera, firstMouse).direction;
    if (std::abs(Dot(along, ahead)) > 0.999f)  // seen from its end: up in the picture is along the axis
        return static_cast<float>(firstMouse.y - mouse.y) * ScreenScale(origin) /
               static_cast<float>(state->camera.width);
    return place(mouse) - place(firstMouse);
}

float ViewExp::SnapLength(float length) {
    return length;
}  // snapping to the grid is never switched on
