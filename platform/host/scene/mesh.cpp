/*
 * Holds the geometry work on triangle meshes: sizing the arrays, flipping, smoothing, normals,
 * bounds, ray hits and building a box. Everything works directly on the vertex and face arrays.
 * AutoSmooth writes the smoothing words that CornerNormals later reads, so it has to run first
 * where smooth shading by angle is wanted. Faces may hold corner numbers beyond the vertex array;
 * the normal and ray code checks for them before indexing.
 */
#include "platform/host/scene/mesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>
#include <utility>

#include "platform/host/base/matrix3.h"

void Face::setVerts(uint32_t a, uint32_t b, uint32_t c) {
    v[0] = a;
    v[1] = b;
    v[2] = c;
}

void Face::setEdgeVisFlags(int e0, int e1, int e2) {
    // Only the three low bits are replaced; higher flag bits survive.
    flags = static_cast<uint16_t>((flags & ~7u) | (e0 ? 1u : 0u) | (e1 ? 2u : 0u) | (e2 ? 4u : 0u));
}

bool Mesh::setNumVerts(int count, int keep, int) {
    if (count < 0) return false;
    // Clearing first makes resize build every entry anew. With keep, entries below the new count
    // stay as they were.
    if (!keep) vertices.clear();
    vertices.resize(static_cast<size_t>(count));
    return true;
}

bool Mesh::setNumFaces(int count, int keep, int) {
    if (count < 0) return false;
    if (!keep) faces.clear();
    faces.resize(static_cast<size_t>(count));
    return true;
}

void Mesh::FreeAll() {
    vertices = {};
    faces = {};
}

void Mesh::FlipNormal(int face) {
    if (face < 0 || face >= getNumFaces()) return;
    Face& f = faces[static_cast<size_t>(face)];
    // Swapping corners 0 and 2 reverses the winding. Corners 5, 6, 7 become 7, 6, 5, so side 5-6
    // moves from edge 0 to edge 1 and side 6-7 the other way. Their visibility is swapped to
    // follow them; edge 2 keeps its number.
    std::swap(f.v[0], f.v[2]);
    f.setEdgeVisFlags(f.EdgeVisible(1), f.EdgeVisible(0), f.EdgeVisible(2));
}

Point3 Mesh::FaceNormal(int face) const {
    if (face < 0 || face >= getNumFaces()) return Point3();
    const Face& f = faces[static_cast<size_t>(face)];
    for (uint32_t corner : f.v)
        if (corner >= vertices.size()) return Point3();
    const Point3& a = vertices[f.v[0]];
    return Normalize(CrossProd(vertices[f.v[1]] - a, vertices[f.v[2]] - a));
}

// Works in two passes: the first finds the neighbours of each face and judges each shared edge
// smooth or sharp, the second hands out bits along the smooth ones. Faces without a smooth
// neighbour keep 0 and stay flat.
void Mesh::AutoSmooth(float angle, int selectedOnly, int) {
    if (selectedOnly) return;

    // Neighbours across each edge, and whether the surface is smooth there.
    struct Side {
        uint32_t a, b;
        int face;
    };
    struct Neighbour {
        int face;
        bool smooth;
    };
    std::vector<Side> sides;
    std::vector<Point3> normals;
    for (int i = 0; i < getNumFaces(); ++i) {
        Face& f = faces[static_cast<size_t>(i)];
        f.smoothing = 0;
        normals.push_back(FaceNormal(i));
        for (int e = 0; e < 3; ++e) {
            // Ordering the ends makes both directions of an edge equal: 2 to 5 and 5 to 2 both
            // give (2, 5).
            auto [low, high] = std::minmax(f.v[e], f.v[(e + 1) % 3]);
            sides.push_back({low, high, i});
        }
    }
    std::sort(sides.begin(), sides.end(), [](const Side& x, const Side& y) {
        return std::tie(x.a, x.b, x.face) < std::tie(y.a, y.b, y.face);
    });
    std::vector<std::vector<Neighbour>> neighbours(faces.size());
    // A smaller angle has a larger cosine, so normals closer than the angle give a dot product
    // above this limit. For half a radian it is about 0.88.
    const float limit = std::cos(angle);
    for (size_t first = 0; first < sides.size();) {
        size_t end = first;
        while (end < sides.size() && sides[end].a == sides[first].a && sides[end].b == sides[first].b) ++end;
        // Every pair of faces on the edge is entered from both sides, also when more than two meet
        // there. A face that has the same edge twice is not its own neighbour.
        for (size_t i = first; i < end; ++i)
            for (size_t k = first; k < end; ++k) {
                int one = sides[i].face, other = sides[k].face;
                if (one == other) continue;
                bool smooth =
                    Dot(normals[static_cast<size_t>(one)], normals[static_cast<size_t>(other)]) > limit;
                neighbours[static_cast<size_t>(one)].push_back({other, smooth});
            }
        first = end;
    }

    // Spread bits over smooth edges. A bit is free for a face when no neighbour across a sharp edge has it.
    auto blocked = [&](int face) {
        uint32_t bits = 0;
        for (const Neighbour& n : neighbours[static_cast<size_t>(face)])
            if (!n.smooth) bits |= faces[static_cast<size_t>(n.face)].smoothing;
        return bits;
    };
    std::vector<bool> reached(faces.size());
    std::vector<int> waiting;
    for (int start = 0; start < getNumFaces(); ++start) {
        if (reached[static_cast<size_t>(start)]) continue;
        reached[static_cast<size_t>(start)] = true;
        waiting.assign(1, start);
        // The list grows while it is read, so an index is used; the walk spreads breadth first
        // from the start face.
        for (size_t next = 0; next < waiting.size(); ++next) {
            int face = waiting[next];
            uint32_t& word = faces[static_cast<size_t>(face)].smoothing;
            for (const Neighbour& n : neighbours[static_cast<size_t>(face)]) {
                if (!n.smooth) continue;
                uint32_t& other = faces[static_cast<size_t>(n.face)].smoothing;
                if (!(word & other)) {
                    // Bits held across a sharp edge of either face are excluded, so the new bit
                    // cannot join two faces that should look separate.
                    uint32_t free = ~(blocked(face) | blocked(n.face));
                    // A bit that one of the two already has is preferred, which lets one bit
                    // spread over a whole smooth region.
                    uint32_t candidates = (word | other) & free ? (word | other) & free : free;
                    // Isolates the lowest set bit: 0110 gives 0010. With no free bit the result is
                    // 0 and neither word changes.
                    uint32_t bit = candidates & (~candidates + 1);
                    word |= bit;
                    other |= bit;
                }
                if (!reached[static_cast<size_t>(n.face)]) {
                    reached[static_cast<size_t>(n.face)] = true;
                    waiting.push_back(n.face);
                }
            }
        }
    }
}

// Groups the faces by vertex in one flat array, then sums for each corner the normals of the faces
// that share smoothing with it. A face with a corner out of range adds nothing, and its own entry
// stays as constructed.
std::vector<std::array<Point3, 3>> Mesh::CornerNormals() const {
    // The faces around each vertex, one after the other: those of vertex i stand from starts[i] to starts[i +
    // 1].
    std::vector<size_t> starts(vertices.size() + 1);
    auto whole = [this](const Face& f) {
        return f.v[0] < vertices.size() && f.v[1] < vertices.size() && f.v[2] < vertices.size();
    };
    // Counts go one slot further on, so that the running sum turns them into start positions.
    // Vertices with 2, 1 and 3 faces give starts 0, 2, 3, 6.
    for (const Face& f : faces)
        if (whole(f))
            for (uint32_t v : f.v) ++starts[v + 1];
    for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
    // The copy in next advances as entries are written, while starts stays intact for the sums
    // below.
    std::vector<size_t> around(starts.back()), next(starts);
    std::vector<Point3> areas(faces.size());  // normals as long as the faces are large
    for (size_t i = 0; i < faces.size(); ++i) {
        const Face& f = faces[i];
        if (!whole(f)) continue;
        const Point3& a = vertices[f.v[0]];
        areas[i] = CrossProd(vertices[f.v[1]] - a, vertices[f.v[2]] - a);
        for (uint32_t v : f.v) around[next[v]++] = i;
    }
    std::vector<std::array<Point3, 3>> normals(faces.size());
    for (size_t i = 0; i < faces.size(); ++i) {
        const Face& f = faces[i];
        if (!whole(f)) continue;
        for (size_t corner = 0; corner < 3; ++corner) {
            Point3 sum;
            // The face itself always counts, even with smoothing 0. The summed normals are not
            // unit length, so larger faces weigh more.
            for (size_t k = starts[f.v[corner]]; k < starts[f.v[corner] + 1]; ++k)
                if (around[k] == i || (faces[around[k]].smoothing & f.smoothing)) sum += areas[around[k]];
            // Normals that cancel out leave no direction, so the face's own is used.
            normals[i][corner] = Normalize(LengthSquared(sum) > 0.0f ? sum : areas[i]);
        }
    }
    return normals;
}

Box3 Mesh::getBoundingBox(const Matrix3* transform) const {
    Box3 box;
    // Each vertex is transformed before it is added, which gives a tighter box than transforming a
    // finished one.
    for (const Point3& vertex : vertices) box += transform ? vertex * *transform : vertex;
    return box;
}

// Solves origin + along * direction = a + u * ab + v * ac for each face. The sign of the
// determinant is not tested, so both sides can be hit. On a miss, distance and normal stay
// untouched.
int Mesh::IntersectRay(const Ray& ray, float& distance, Point3& normal) const {
    int found = 0;
    for (int i = 0; i < getNumFaces(); ++i) {
        const Face& f = faces[static_cast<size_t>(i)];
        if (f.v[0] >= vertices.size() || f.v[1] >= vertices.size() || f.v[2] >= vertices.size()) continue;
        const Point3& a = vertices[f.v[0]];
        Point3 ab = vertices[f.v[1]] - a, ac = vertices[f.v[2]] - a;
        Point3 across = CrossProd(ray.direction, ac);
        float determinant = Dot(ab, across);
        // Zero means that the ray runs parallel to the face or the face has no area.
        if (determinant == 0.0f) continue;
        Point3 from = ray.origin - a;
        float u = Dot(from, across) / determinant;
        Point3 turned = CrossProd(from, ab);
        float v = Dot(ray.direction, turned) / determinant;
        float along = Dot(ac, turned) / determinant;
        // Written as a negated condition so that NaN values are rejected too.
        if (!(u >= 0.0f && v >= 0.0f && u + v <= 1.0f && along >= 0.0f)) continue;
        if (found && along >= distance) continue;
        found = 1;
        distance = along;
        normal = FaceNormal(i);
    }
    return found;
}

void Mesh::ApplyUVWMap(int, float, float, float, int, int, int, int, const Matrix3&, int) {}

void BuildBox(Mesh& mesh, const Box3& box) {
    mesh.FreeAll();
    if (box.IsEmpty()) return;
    const Point3 low = box.Min(), high = box.Max();
    mesh.setNumVerts(8);
    // The bits of the corner number choose high or low for x, y and z: corner 5 (binary 101) has
    // high x, low y, high z.
    for (size_t i = 0; i < 8; ++i)
        mesh.vertices[i] = Point3(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z);
    // Seen from outside, the corners run counterclockwise; this order makes the normals point
    // outward.
    constexpr std::array<std::array<uint32_t, 4>, 6> sides = {{
        {0, 2, 3, 1},  // bottom
        {4, 5, 7, 6},  // top
        {0, 1, 5, 4},  // -y
        {2, 6, 7, 3},  // +y
        {0, 4, 6, 2},  // -x
        {1, 3, 7, 5},  // +x
    }};
    mesh.setNumFaces(12);
    for (size_t i = 0; i < sides.size(); ++i) {
        const auto& s = sides[i];
        mesh.faces[2 * i].setVerts(s[0], s[1], s[2]);
        // Edge 2 is the diagonal between the two triangles of a side, so it is hidden in both.
        mesh.faces[2 * i].setEdgeVisFlags(1, 1, 0);
        mesh.faces[2 * i + 1].setVerts(s[2], s[3], s[0]);
        mesh.faces[2 * i + 1].setEdgeVisFlags(1, 1, 0);
    }
}
