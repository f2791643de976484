/*
 * Turns points, lines and meshes from an object's own space into canvas drawing, or into hit tests
 * while picking is on. A point goes through the transform set last and the camera's worldToView,
 * is held against the front limit of a perspective camera, and is projected to a pixel place with
 * a nearness. Drawing hands the result to the canvas; picking compares it with a hit region and
 * keeps the nearest find until ClearHit. The mesh operations at the end choose between the two
 * ways.
 */
#include "platform/host/views/graphics_window.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/host/scene/mesh.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/canvas.h"
#include "platform/host/views/view_exp.h"

namespace {

constexpr float MARKER_REACH = 4.0f;  // pixels from the middle to the ends

// Depth as a whole number, smaller is nearer. Parallel views see what lies behind their origin too.
int PickDistance(const Camera& camera, float nearness) {
    // Undoes the nearness that Project gives: in perspective it is taken as one over the depth, so
    // 0.2 means depth 5 and returns 500. In a parallel view a nearness of -250 gives 1000250,
    // hence 100025000; the offset of a million keeps points behind the origin positive.
    double depth = camera.perspective ? 1.0 / std::max(nearness, 1e-9f) : 1e6 - nearness;
    // The upper bound of 2e9 still fits a 32-bit int, so a very far point cannot overflow the
    // conversion.
    return static_cast<int>(std::clamp(depth * 100.0, 0.0, 2e9));
}

// Cuts a polygon in view space to what lies at least NEAREST before the viewer.
template <class Corner, class Between>
size_t CutToFront(const std::array<Corner, 3>& in, std::array<Corner, 4>& out, Between between) {
    // Walks round the three edges, keeping corners in front and adding one where an edge crosses
    // the limit. The result has 0, 3 or 4 corners, still in their order round the polygon.
    size_t count = 0;
    auto front = [](const Corner& corner) { return -corner.place.z - Camera::NEAREST; };
    for (size_t i = 0; i < 3; ++i) {
        const Corner &from = in[i], &to = in[(i + 1) % 3];
        float a = front(from), b = front(to);
        if (a >= 0) out[count++] = from;
        // The signs differ here, so a - b is not zero. From depth 0.5 to depth -0.3, a is 0.4 and
        // b is -0.4; the share 0.5 lands at depth 0.1, which is NEAREST.
        if ((a >= 0) != (b >= 0)) out[count++] = between(from, to, a / (a - b));
    }
    return count;
}

bool CutToFront(Point3& from, Point3& to) {
    float a = -from.z - Camera::NEAREST, b = -to.z - Camera::NEAREST;
    // With both ends behind nothing is left. Otherwise at most one of the next two lines acts, so
    // each still works from the two ends as they came in.
    if (a < 0 && b < 0) return false;
    if (a < 0) from = from + (to - from) * (a / (a - b));
    if (b < 0) to = to + (from - to) * (b / (b - a));
    return true;
}

// Whether a segment meets the region, or lies inside it when crossing is not enough; and where it does.
bool SegmentInRegion(const HitRegion& region, const Point3& a, const Point3& b, Point3& where) {
    auto inside = [&](const Point3& p) {
        return p.x >= region.left && p.x <= region.right && p.y >= region.top && p.y <= region.bottom;
    };
    where = a;
    // The region is a rectangle, so a segment with both ends inside lies inside altogether.
    if (!region.crossing) return inside(a) && inside(b);
    float first = 0.0f, last = 1.0f;
    Point3 way = b - a;
    auto cut = [&](float start, float change, float low, float high) {
        // A segment that runs along this axis' borders would divide by zero; it is in or out as a
        // whole. A segment of no length takes this way on both axes, which makes the function a
        // plain point test.
        if (change == 0.0f) return start >= low && start <= high;
        float u = (low - start) / change, v = (high - start) / change;
        first = std::max(first, std::min(u, v));
        last = std::min(last, std::max(u, v));
        return first <= last;
    };
    // Each axis narrows the stretch first..last that lies inside. With x from 0 to 10 and a region
    // from 4 to 6 it becomes 0.4..0.6, and the middle, 0.5, is the place reported.
    if (!cut(a.x, way.x, region.left, region.right) || !cut(a.y, way.y, region.top, region.bottom))
        return false;
    where = a + way * ((first + last) / 2);
    return true;
}

// The nearness of a triangle at a place of the picture; false when the place lies outside.
bool InTriangle(const Point3& a, const Point3& b, const Point3& c, float x, float y, float& nearness) {
    // Twice the area, with a sign that tells the winding. Dividing by it makes u and v come out
    // the same for both windings; a triangle seen edge-on has none and is refused.
    float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    if (area == 0.0f) return false;
    float u = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area;
    float v = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area;
    // Plain interpolation is right because nearness is linear over the picture. For corners (0,0),
    // (10,0), (0,10) and the place (2,3), u is 0.2 and v is 0.3: inside, as their sum is at most
    // 1.
    nearness = a.z + (b.z - a.z) * u + (c.z - a.z) * v;
    return u >= 0 && v >= 0 && u + v <= 1;
}

}  // namespace

void MakeHitRegion(HitRegion& region, int type, int crossing, int reach, const IPoint2* points) {
    // Starts from the defaults, so without points the region is an empty spot at 0, 0, and a point
    // region stays crossing whatever the caller passed.
    region = HitRegion();
    region.type = type;
    if (!points) return;
    if (type == HitRegion::RECTANGLE) {
        region.crossing = crossing != 0;
        // The two points may be any opposite corners: (30,5) and (10,20) give left 10, right 30,
        // top 5, bottom 20.
        region.left = static_cast<float>(std::min(points[0].x, points[1].x));
        region.right = static_cast<float>(std::max(points[0].x, points[1].x));
        region.top = static_cast<float>(std::min(points[0].y, points[1].y));
        region.bottom = static_cast<float>(std::max(points[0].y, points[1].y));
    } else {
        region.left = static_cast<float>(points[0].x - reach);
        region.right = static_cast<float>(points[0].x + reach);
        region.top = static_cast<float>(points[0].y - reach);
        region.bottom = static_cast<float>(points[0].y + reach);
    }
}

// Keeps references to all three, so they must outlive the window, and a later change of the camera
// counts from the next call on.
GraphicsWindow::GraphicsWindow(Canvas& canvas, const Camera& camera, const Light& light)
    : canvas(canvas), camera(camera), light(light) {}

void GraphicsWindow::SetTransform(const Matrix3& objectToWorld) {
    transform = objectToWorld;
}
void GraphicsWindow::SetLineColour(float r, float g, float b) {
    lineColour = Point3(r, g, b);
}
void GraphicsWindow::SetTextColour(float r, float g, float b) {
    textColour = Point3(r, g, b);
}

int GraphicsWindow::Width() const {
    return camera.width;
}
int GraphicsWindow::Height() const {
    return camera.height;
}
bool GraphicsWindow::IsPerspective() const {
    return camera.perspective;
}

Point3 GraphicsWindow::ToView(const Point3& point) const {
    return point * transform * camera.worldToView;
}

bool GraphicsWindow::ToPixel(const Point3& point, Point2& pixel) const {
    Point3 inView = ToView(point);
    // The pixel stays untouched on failure. A parallel view has no front limit, so there every
    // point gets a pixel.
    if (camera.perspective && -inView.z < Camera::NEAREST) return false;
    Point3 place = camera.Project(inView);
    pixel = Point2(place.x, place.y);
    return true;
}

void GraphicsWindow::FoundAt(const Point3& place) {
    int distance = PickDistance(camera, place.z);
    // ClearHit leaves the distance at 0, which no later find could beat; the flag lets the first
    // one in regardless.
    if (!hit || distance < hitDistance) hitDistance = distance;
    hit = true;
}

void GraphicsWindow::Segment(const Point3& from, const Point3& to) {
    Point3 a = ToView(from), b = ToView(to);
    // Must come before Project, which in perspective holds only from NEAREST on.
    if (camera.perspective && !CutToFront(a, b)) return;
    a = camera.Project(a);
    b = camera.Project(b);
    if (Picking()) {
        Point3 where;
        if (SegmentInRegion(region, a, b, where)) FoundAt(where);
        return;
    }
    // A little nearer than it is, so that the edges of a mesh show on it.
    const float lift = camera.perspective ? 0.0f : camera.worldWidth * 0.002f;
    // Nearness in perspective is a reciprocal, so it is scaled: depth 100 becomes about 99.8. In a
    // parallel view it is a length, so it is shifted: by 0.8 at a width of 400.
    const float factor = camera.perspective ? 1.002f : 1.0f;
    a.z = a.z * factor + lift;
    b.z = b.z * factor + lift;
    canvas.Line(a, b, PackColour(lineColour));
}

void GraphicsWindow::Polyline(int count, const Point3* points, const Point3*, int closed, const int*) {
    if (!points) return;
    for (int i = 0; i + 1 < count; ++i) Segment(points[i], points[i + 1]);
    // With two points the closing line would only repeat the first one.
    if (closed && count > 2) Segment(points[count - 1], points[0]);
}

void GraphicsWindow::Marker(const Point3& point, int kind) {
    Point2 pixel;
    if (!ToPixel(point, pixel)) return;
    if (Picking()) {
        Point3 place = camera.Project(ToView(point)), where;
        // A segment of no length: the marker is hit by its middle, not by its arms.
        if (SegmentInRegion(region, place, place, where)) FoundAt(where);
        return;
    }
    pixel = Point2(std::floor(pixel.x) + 0.5f, std::floor(pixel.y) + 0.5f);  // thin lines stay sharp
    auto line = [&](float x1, float y1, float x2, float y2) {
        canvas.Line(Point3(pixel.x + x1 * MARKER_REACH, pixel.y + y1 * MARKER_REACH, Canvas::ON_TOP),
                    Point3(pixel.x + x2 * MARKER_REACH, pixel.y + y2 * MARKER_REACH, Canvas::ON_TOP),
                    PackColour(lineColour));
    };
    line(-1, 0, 1, 0);
    line(0, -1, 0, 1);
    // All other kinds end as a plus. The pivot gets a square of 8 pixels a side through the ends
    // of the plus.
    if (kind != PIVOT_MARK) return;
    line(-1, -1, 1, -1);
    line(1, -1, 1, 1);
    line(1, 1, -1, 1);
    line(-1, 1, -1, -1);
}

void GraphicsWindow::Text(const Point3& point, const char* text) {
    Point2 pixel;
    // Texts take no part in picking.
    if (!text || Picking() || !ToPixel(point, pixel)) return;
    canvas.Text(pixel.x, pixel.y, text, PackColour(textColour));
}

void GraphicsWindow::CameraMatrix(float matrix[4][4]) const {
    // Scales what the picture's width covers to -1 .. 1, at depth 1 in perspective.
    const float across =
        2.0f / (camera.perspective ? 2.0f * std::tan(camera.fieldOfView / 2) : camera.worldWidth);
    // Pixels are square, so the height covers less than the width: at 640 by 480, up is 4/3 of
    // across.
    const float up =
        across * static_cast<float>(camera.width) / static_cast<float>(std::max(camera.height, 1));
    for (int row = 0; row < 4; ++row) {
        Point3 inView = camera.worldToView.Row(row);
        matrix[row][0] = inView.x * across;
        matrix[row][1] = inView.y * up;
        matrix[row][2] = -inView.z;
        // In perspective the fourth column carries the depth to divide by. In parallel it must be
        // 1 for every point, so only the translation row holds a 1.
        matrix[row][3] = camera.perspective ? -inView.z : row == 3 ? 1.0f : 0.0f;
    }
}

void GraphicsWindow::SetHitRegion(const HitRegion* newRegion) {
    // Null leaves the former region in force.
    if (newRegion) region = *newRegion;
}

void GraphicsWindow::ClearHit() {
    hit = false;
    hitDistance = 0;
}

void GraphicsWindow::DrawMesh(const Mesh& mesh, const Material& surface) {
    struct Corner {
        Point3 place, normal;
    };
    const Matrix3 toView = transform * camera.worldToView;
    const Point3 x = toView.Row(0), y = toView.Row(1), z = toView.Row(2);
    // Normals stay perpendicular under any scale, and outward in a mirrored mesh.
    const float side = Dot(CrossProd(x, y), z) < 0 ? -1.0f : 1.0f;
    // Cross products of the rows serve as the normal matrix without an inverse, so a flattened
    // object divides by nothing. With x doubled, the normal (1,1,0) turns to (1,2,0), still at
    // right angles to the edge (1,-1,0), now (2,-1,0).
    const Point3 acrossX = CrossProd(y, z) * side, acrossY = CrossProd(z, x) * side,
                 acrossZ = CrossProd(x, y) * side;

    std::vector<Point3> places;
    places.reserve(mesh.vertices.size());
    for (const Point3& vertex : mesh.vertices) places.push_back(vertex * toView);
    const auto normals = mesh.CornerNormals();

    auto between = [](const Corner& a, const Corner& b, float u) {
        return Corner{a.place + (b.place - a.place) * u, a.normal + (b.normal - a.normal) * u};
    };
    // The direction to a near light is taken from the place in view space; after Project the
    // corner is in pixels and no longer fits the light.
    auto onCanvas = [&](const Corner& corner) {
        return Canvas::Corner{camera.Project(corner.place), corner.normal,
                              light.distant ? light.place : light.place - corner.place};
    };
    for (size_t i = 0; i < mesh.faces.size(); ++i) {
        const Face& face = mesh.faces[i];
        // A face with an index beyond the vertices is skipped rather than read.
        if (face.v[0] >= places.size() || face.v[1] >= places.size() || face.v[2] >= places.size()) continue;
        std::array<Corner, 3> corners;
        for (size_t k = 0; k < 3; ++k) {
            const Point3& n = normals[i][k];
            corners[k] = {places[face.v[k]], Normalize(acrossX * n.x + acrossY * n.y + acrossZ * n.z)};
        }
        std::array<Corner, 4> shown;
        size_t count = 3;
        if (camera.perspective)
            count = CutToFront(corners, shown, between);
        else
            std::copy(corners.begin(), corners.end(), shown.begin());
        // Draws the cut polygon as a fan: four corners give 0,1,2 and 0,2,3; a count of 0 draws
        // nothing.
        for (size_t k = 2; k < count; ++k)
            canvas.Triangle(onCanvas(shown[0]), onCanvas(shown[k - 1]), onCanvas(shown[k]), surface.colour,
                            light);
    }
}

bool GraphicsWindow::PickMesh(const Mesh& mesh, const HitRegion& where, bool stopAtFirst) {
    std::vector<Point3> places;
    std::vector<bool> visible;
    const Matrix3 toView = transform * camera.worldToView;
    for (const Point3& vertex : mesh.vertices) {
        Point3 inView = vertex * toView;
        // Kept in step with places by index; the projected place of a vertex that is not visible
        // must not be used.
        visible.push_back(!camera.perspective || -inView.z >= Camera::NEAREST);
        places.push_back(camera.Project(inView));
    }
    ClearHit();
    if (!where.crossing) {
        // The whole mesh must lie inside.
        for (size_t i = 0; i < places.size(); ++i) {
            Point3 spot;
            if (!visible[i] || !SegmentInRegion(where, places[i], places[i], spot)) {
                ClearHit();
                return false;
            }
            FoundAt(spot);
        }
        // False for a mesh without vertices, as nothing was found.
        return hit;
    }
    for (const Face& face : mesh.faces) {
        if (face.v[0] >= places.size() || face.v[1] >= places.size() || face.v[2] >= places.size()) continue;
        if (!visible[face.v[0]] || !visible[face.v[1]] || !visible[face.v[2]]) continue;
        const Point3 &a = places[face.v[0]], &b = places[face.v[1]], &c = places[face.v[2]];
        // The middle of the region finds a triangle that surrounds it and gives the nearness right
        // there; the edges then find triangles that merely touch the region or lie within it.
        const float x = (where.left + where.right) / 2, y = (where.top + where.bottom) / 2;
        float nearness = 0.0f;
        Point3 spot;
        if (InTriangle(a, b, c, x, y, nearness))
            FoundAt(Point3(x, y, nearness));
        else if (SegmentInRegion(where, a, b, spot) || SegmentInRegion(where, b, c, spot) ||
                 SegmentInRegion(where, c, a, spot))
            FoundAt(spot);
        // Stopping here leaves the distance of the first face found, which need not be the
        // nearest.
        if (hit && stopAtFirst) break;
    }
    return hit;
}

// The mesh's own operations

void Mesh::render(GraphicsWindow* window, const Material* material, const RECT*, int, int, void*) const {
    if (!window) return;
    if (window->Picking())
        window->PickMesh(*this, window->Region(), false);
    else
        window->DrawMesh(*this, material ? *material : *window->CurrentMaterial());
}

// Tests against the caller's region and leaves the window's own one alone; the distance is read
// from the window afterwards.
int Mesh::select(GraphicsWindow* window, const Material*, const HitRegion* region, int flags, int) const {
    return window && region && window->PickMesh(*this, *region, (flags & HIT_STOP_AT_FIRST) != 0);
}

void Mesh::snap(GraphicsWindow* window, SnapInfo* info, const IPoint2* point, const Matrix3& matrix) const {
    if (!window || !info || !point) return;
    for (const Point3& vertex : vertices) {
        Point2 pixel;
        if (!window->ToPixel(vertex, pixel)) continue;
        float distance =
            std::hypot(pixel.x - static_cast<float>(point->x), pixel.y - static_cast<float>(point->y));
        // info carries over between calls, so the best of several meshes wins. At equal distance
        // the earlier vertex stays.
        if (distance > static_cast<float>(info->reach) || (info->found && distance >= info->distance))
            continue;
        info->found = true;
        info->distance = distance;
        info->local = vertex;
        // The pixel came through the window's transform, not through this matrix, so the caller
        // must set both to the same object.
        info->world = vertex * matrix;
    }
}
