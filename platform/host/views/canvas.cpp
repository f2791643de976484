/*
 * Draws lines, lit triangles and texts into buffers that hold a colour and a depth for each
 * sample, with two by two samples to a pixel. Start must come first, as it sets the size and
 * clears both buffers. Camera::Project gives places in the form the drawing methods take: pixels
 * across and down, and a depth that is greater the nearer a point is. Texts are only collected,
 * and Finish stamps them over the averaged picture, so nothing drawn can hide them.
 */
#include "platform/host/views/canvas.h"

#include <algorithm>
#include <cmath>

#include "platform/windows/drawing.h"

namespace {

// Finish adds up two by two samples by hand, so another number here needs a change there.
constexpr int SAMPLES = 2;  // along each side of a pixel

int Channel(float value) {
    return static_cast<int>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255.0f));
}

// A value that changes evenly over a triangle: its size at the first corner and the change per sample.
struct Slope {
    float start, dx, dy;
    Slope(float a, float b, float c, const Point3& ab, const Point3& ac, float area) {
        float ba = b - a, ca = c - a;
        start = a;
        // Solves for the plane through the three corner values; area is the cross product of ab
        // and ac and must not be zero. With ab = (4, 0), ac = (0, 2), area 8 and values 1, 3, 1,
        // dx is 2 * 2 / 8 = 0.5 and dy is 0, so At(4, 0) gives 3 again.
        dx = (ba * ac.y - ca * ab.y) / area;
        dy = (ca * ab.x - ba * ac.x) / area;
    }
    float At(float x, float y) const { return start + dx * x + dy * y; }
};

struct VectorSlope {
    Slope x, y, z;
    VectorSlope(const Point3& a, const Point3& b, const Point3& c, const Point3& ab, const Point3& ac,
                float area)
        : x(a.x, b.x, c.x, ab, ac, area), y(a.y, b.y, c.y, ab, ac, area), z(a.z, b.z, c.z, ab, ac, area) {}
    Point3 At(float dx, float dy) const { return Point3(x.At(dx, dy), y.At(dx, dy), z.At(dx, dy)); }
};

}  // namespace

// The x part goes into the lowest byte, the order in which UnpackColour reads it. Parts outside 0
// to 1 are clamped, so overly bright light does not spill into the next byte.
uint32_t PackColour(const Point3& colour) {
    return static_cast<uint32_t>(Channel(colour.x) | Channel(colour.y) << 8 | Channel(colour.z) << 16);
}

Point3 UnpackColour(uint32_t colour) {
    auto part = [colour](int shift) { return static_cast<float>(colour >> shift & 0xFF) / 255.0f; };
    return Point3(part(0), part(8), part(16));
}

float Camera::WidthAt(float depth) const {
    // With a field of view of 90 degrees the width is twice the depth. NEAREST keeps points at or
    // behind the eye from giving a zero or negative width.
    return perspective ? 2.0f * std::tan(fieldOfView / 2) * std::max(depth, NEAREST) : worldWidth;
}

Point3 Camera::Project(const Point3& inView) const {
    // The camera looks along negative z, so -z is the distance from it.
    float scale = static_cast<float>(width) / WidthAt(-inView.z);
    float x = static_cast<float>(width) / 2 + inView.x * scale;
    float y = static_cast<float>(height) / 2 - inView.y * scale;
    // In perspective the inverse of the distance changes evenly across the screen, as Slope
    // requires, while the distance itself does not. Distances 2 and 4 give 0.5 and 0.25, so the
    // nearer point has the greater value, as z itself does without perspective.
    return Point3(x, y, perspective ? 1.0f / std::max(-inView.z, NEAREST) : inView.z);
}

void Canvas::Start(int newWidth, int newHeight, uint32_t background) {
    awaited = nullptr;
    width = newWidth;
    height = newHeight;
    size_t samples = static_cast<size_t>(width) * SAMPLES * static_cast<size_t>(height) * SAMPLES;
    colours.assign(samples, background);
    // Samples begin at the far end, so anything drawn with a greater depth covers the background.
    depths.assign(samples, -Canvas::ON_TOP);
    labels.clear();
    changed = true;
}

void Canvas::Line(const Point3& from, const Point3& to, uint32_t colour) {
    DrawAwaited();
    // Cut to the picture first: a line may run far beyond it.
    Point3 a = from * Point3(SAMPLES, SAMPLES, 1), b = to * Point3(SAMPLES, SAMPLES, 1);
    const float right = static_cast<float>(width * SAMPLES), bottom = static_cast<float>(height * SAMPLES);
    float first = 0.0f, last = 1.0f;
    // Narrows the part of the line from first to last to what lies between low and high; false
    // means that nothing is left. With start -101, change 200 and low -1, u is 0.5, so the first
    // half is cut off. A line that does not change in this direction is tested alone, as it would
    // divide by zero.
    auto cut = [&](float start, float change, float low, float high) {
        if (change == 0.0f) return start >= low && start <= high;
        float u = (low - start) / change, v = (high - start) / change;
        first = std::max(first, std::min(u, v));
        last = std::min(last, std::max(u, v));
        return first <= last;
    };
    Point3 way = b - a;
    // The limit is -1 and not 0 because a line just outside the edge can still reach into the
    // picture with half its width.
    if (!cut(a.x, way.x, -1, right) || !cut(a.y, way.y, -1, bottom)) return;
    // b comes first: both ends are measured from the uncut a.
    b = a + way * last;
    a = a + way * first;
    way = b - a;

    // One pixel wide: SAMPLES samples across the way.
    const bool flat = std::abs(way.x) >= std::abs(way.y);
    // Steps of at most one sample along the longer direction leave no gaps. At least one step is
    // taken, so a line of no length does not divide by zero.
    const int steps = std::max(1, static_cast<int>(std::ceil(std::max(std::abs(way.x), std::abs(way.y)))));
    changed = true;
    for (int step = 0; step <= steps; ++step) {
        Point3 at = a + way * (static_cast<float>(step) / static_cast<float>(steps));
        for (int across = 0; across < SAMPLES; ++across) {
            float shift = static_cast<float>(across) - static_cast<float>(SAMPLES) / 2 + 0.5f;
            int x = static_cast<int>(std::floor(at.x + (flat ? 0 : shift)));
            int y = static_cast<int>(std::floor(at.y + (flat ? shift : 0)));
            if (x < 0 || y < 0 || x >= width * SAMPLES || y >= height * SAMPLES) continue;
            size_t index =
                static_cast<size_t>(y) * static_cast<size_t>(width * SAMPLES) + static_cast<size_t>(x);
            // An equal depth passes here but not in Triangle, so a line at exactly the depth of a
            // surface shows whichever is drawn first.
            if (at.z < depths[index]) continue;
            depths[index] = at.z;
            colours[index] = colour;
        }
    }
}

void Canvas::Triangle(const Corner& a, const Corner& b, const Corner& c, const Point3& colour,
                      const Light& light) {
    DrawAwaited();
    const Point3 scale(SAMPLES, SAMPLES, 1);
    const Point3 corners[3] = {a.place * scale, b.place * scale, c.place * scale};
    const Point3 ab = corners[1] - corners[0], ac = corners[2] - corners[0];
    const float area = ab.x * ac.y - ac.x * ab.y;
    // Leaves out triangles seen edge-on and those with places that are not finite, before Slope
    // divides by the area. The sign is not tested, so both windings are drawn.
    if (!std::isfinite(area) || std::abs(area) < 1e-6f) return;

    const Slope depth(corners[0].z, corners[1].z, corners[2].z, ab, ac, area);
    const VectorSlope normal(a.normal, b.normal, c.normal, ab, ac, area);
    const VectorSlope toLight(a.toLight, b.toLight, c.toLight, ab, ac, area);

    auto [low, high] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
    const int rows = height * SAMPLES, columns = width * SAMPLES;
    // A row or column belongs to the triangle when its middle does; the far edge is left to the neighbour.
    auto firstMiddle = [](float edge, int end) {
        // An edge at 2.5 gives 2 and one at 2.6 gives 3. Both start and end use this rule, so
        // triangles that share an edge neither overlap nor leave a gap there. The clamp keeps the
        // loops inside the buffers.
        return static_cast<int>(std::ceil(std::clamp(edge - 0.5f, 0.0f, static_cast<float>(end))));
    };
    changed = true;
    for (int y = firstMiddle(low, rows), yEnd = firstMiddle(high, rows); y < yEnd; ++y) {
        const float middle = static_cast<float>(y) + 0.5f;
        // Left starts beyond right, so a row that no edge crosses stays empty.
        float left = static_cast<float>(columns), right = 0.0f;
        for (int i = 0; i < 3; ++i) {
            const Point3 &from = corners[i], &to = corners[(i + 1) % 3];
            // Only an edge with ends on different sides of the row's middle counts. This also
            // skips level edges, for which the division below would be by zero.
            if ((from.y <= middle) == (to.y <= middle)) continue;
            float x = from.x + (to.x - from.x) * ((middle - from.y) / (to.y - from.y));
            left = std::min(left, x);
            right = std::max(right, x);
        }
        for (int x = firstMiddle(left, columns), xEnd = firstMiddle(right, columns); x < xEnd; ++x) {
            // Slopes are measured from the first corner, not from the edge of the picture.
            const float dx = static_cast<float>(x) + 0.5f - corners[0].x, dy = middle - corners[0].y;
            const float near = depth.At(dx, dy);
            const size_t index =
                static_cast<size_t>(y) * static_cast<size_t>(columns) + static_cast<size_t>(x);
            // Tested before the light is worked out, so hidden samples cost little.
            if (near <= depths[index]) continue;
            depths[index] = near;
            Point3 across = normal.At(dx, dy), beam = toLight.At(dx, dy);
            // Blended normals and beams are not of unit length, so their product is divided by
            // both lengths to get the cosine. A surface turned away, or a vector of no length,
            // gets only the ambient light.
            float lengths = std::sqrt(LengthSquared(across) * LengthSquared(beam));
            float lit = lengths > 0.0f ? std::max(Dot(across, beam) / lengths, 0.0f) : 0.0f;
            Point3 share = light.colour * lit + Point3(light.ambient, light.ambient, light.ambient);
            colours[index] = PackColour(colour * share);
        }
    }
}

void Canvas::Text(float x, float y, const std::string& text, uint32_t colour) {
    DrawAwaited();
    // The place is in pixels of the picture, not in samples, and has no depth.
    labels.push_back({x, y, text, colour});
    changed = true;
}

void Canvas::Finish(Picture& picture) {
    changed = false;
    // A picture of another size is left untouched.
    if (picture.width != width || picture.height != height) return;
    const size_t columns = static_cast<size_t>(width) * SAMPLES;
    for (size_t y = 0; y < static_cast<size_t>(height); ++y)
        for (size_t x = 0; x < static_cast<size_t>(width); ++x) {
            const uint32_t* above = &colours[y * SAMPLES * columns + x * SAMPLES];
            const uint32_t* below = above + columns;
            // The mean of four colours: red and blue together, green apart.
            uint32_t redBlue = (above[0] & 0xFF00FF) + (above[1] & 0xFF00FF) + (below[0] & 0xFF00FF) +
                               (below[1] & 0xFF00FF) + 0x020002;
            uint32_t green = (above[0] & 0xFF00) + (above[1] & 0xFF00) + (below[0] & 0xFF00) +
                             (below[1] & 0xFF00) + 0x0200;
            // The 2 added to each sum rounds the mean: 255, 255, 0, 0 make 510, and 512 / 4 is
            // 128. A sum needs at most ten bits, so blue cannot reach red, and the masks remove
            // the fractions shifted down.
            picture.pixels[y * static_cast<size_t>(width) + x] =
                (redBlue >> 2 & 0xFF00FF) | (green >> 2 & 0xFF00);
        }
    if (labels.empty()) return;

    // The font belongs to the device contexts: each text is written into a bitmap of its own and stamped in.
    HDC dc = CreateCompatibleDC(nullptr);
    // White only marks where the letters are; the label's own colour is put in when the text is
    // stamped, and black places leave the picture as it is.
    SetTextColor(dc, RGB(255, 255, 255));
    SetBkMode(dc, TRANSPARENT);
    for (const Label& label : labels) {
        SIZE size{};
        GetTextExtentPoint32(dc, label.text.c_str(), static_cast<int>(label.text.size()), &size);
        if (size.cx <= 0 || size.cy <= 0) continue;
        HBITMAP bitmap = CreateCompatibleBitmap(dc, size.cx, size.cy);
        HGDIOBJ before = SelectObject(dc, bitmap);
        TextOut(dc, 0, 0, label.text.c_str(), static_cast<int>(label.text.size()));
        if (const Picture* written = BitmapPicture(bitmap))
            for (int y = 0; y < written->height; ++y)
                for (int x = 0; x < written->width; ++x) {
                    int toX = static_cast<int>(label.x) + x, toY = static_cast<int>(label.y) + y;
                    if (toX < 0 || toY < 0 || toX >= width || toY >= height) continue;
                    if (written->pixels[static_cast<size_t>(y * written->width + x)] & 0xFFFFFF)
                        picture.pixels[static_cast<size_t>(toY) * static_cast<size_t>(width) +
                                       static_cast<size_t>(toX)] = label.colour;
                }
        // A bitmap must not be deleted while it is selected into a device context, so the former
        // one goes back first.
        SelectObject(dc, before);
        DeleteObject(bitmap);
    }
    DeleteDC(dc);
}
