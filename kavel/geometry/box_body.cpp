// The body of style 3: boxes, with simple modelled limbs and head.
#include <algorithm>
#include <iterator>

#include "kavel/geometry/boxes_and_marks.h"
#include "kavel/geometry/model_tables.h"
#include "kavel/geometry/part_kinds.h"
#include "kavel/geometry/skel_object.h"

namespace kavel {
namespace {

// Half of a spine link is a box on the side of -z: the corners of its -y side, from the near outer one over
// the far ones to the near inner one. Its +y side lies opposite, and the other half is its mirror image.
using HalfSpine = Point3[4];

// Picked by the distance of a part kind from FirstOldSpine, so the order here is that of the
// kinds, and there must be one entry for each kind up to LastOldSpine.
constexpr HalfSpine OLD_SPINES[] = {
    {{0, -0.2f, -0.95f}, {0.8f, -0.3f, -0.9f}, {0.8f, -0.6f, -0.1f}, {0, -0.4f, -0.1f}},
    {{0, -0.3f, -0.95f}, {0.8f, -0.3f, -1}, {0.8f, -0.6f, -0.1f}, {0, -0.6f, -0.1f}},
    {{0, -0.3f, -1}, {0.8f, -0.3f, -1.05f}, {0.8f, -0.6f, -0.1f}, {0, -0.6f, -0.1f}},
    {{0, -0.3f, -1.05f}, {0.6f, -0.2f, -1.1f}, {0.8f, -0.4f, -0.1f}, {0, -0.6f, -0.1f}},
};

// Each corner yields four vertices by mirroring y and z. Corner 1 of the first table entry, (0.8,
// -0.3, -0.9), becomes vertex 1, vertex 5 with y 0.3, vertex 9 with z 0.9 and vertex 13 with both.
void BuildSpineLink(Mesh& mesh, const HalfSpine& half, int secondGroup, bool inward) {
    mesh.setNumVerts(16);
    mesh.setNumFaces(24);
    for (size_t i = 0; i < 4; ++i) {
        const Point3& p = half[i];
        mesh.vertices[i] = p;
        mesh.vertices[i + 4] = Point3(p.x, -p.y, p.z);
        mesh.vertices[i + 8] = Point3(p.x, p.y, -p.z);
        mesh.vertices[i + 12] = Point3(p.x, -p.y, -p.z);
    }
    SetBoxFaces(mesh, 0, 0, 1, inward);
    // The second box has faces from 12 and vertices from 8 on. Mirroring in z turns its faces
    // round, hence the opposite flag.
    SetBoxFaces(mesh, 12, 8, secondGroup, !inward);
}

// How far the torso reaches sideways, from its base (0) to the shoulders (1).
double TorsoWidth(double height) {
    // The width goes from 0.95 at the base down to 0.90 at a quarter of the height; above that it
    // grows from 0.95 to about 1.1 at the shoulders. A height of exactly 0.25, as between the
    // first two of four links, still takes the lower branch.
    return height > 0.251 ? 0.95 + 1.333 * 0.15 * (height - 0.25) : 0.95 - 4 * 0.05 * height;
}

void BuildSpine(Mesh& mesh, int link, int links, bool inward) {
    // Without links the divisions below would have no meaning; the mesh is left as it is.
    if (links < 1) return;
    // More links make each one relatively thicker and leave wider gaps. Four links give an inset
    // of 0.1 and a scale of 1, two give 0.05 and 0.5; from five on the scale stays at 1.25.
    const double inset = 0.025 * links, scale = links > 5 ? 1.25 : 0.25 * links;
    const bool isFirst = link == 0, isLast = link == links - 1;
    auto corner = [&](double x, double y, double z) {
        return Point3(static_cast<float>(x), static_cast<float>(-y * scale), static_cast<float>(-z * scale));
    };
    // The far width of a link is computed for the same height as the near width of the next, so
    // the outline runs on from link to link. The last link ends its outer edge earlier: with four
    // links at 0.7 instead of 0.9.
    const HalfSpine half = {
        corner(inset, isFirst ? 0.2 : 0.3, TorsoWidth(double(link) / links)),
        corner(isLast ? 1 - 3 * inset : 1 - inset, isLast ? 0.2 : 0.3,
               TorsoWidth((double(link) + 1) / links)),
        corner(1 - inset, isLast ? 0.4 : 0.6, 0.1),
        corner(inset, isFirst ? 0.4 : 0.6, 0.1),
    };
    BuildSpineLink(mesh, half, 7, inward);
}

// The ankle's height is 0; the dimensions tell how much of the foot lies behind and before it.
void BuildFoot(Mesh& mesh, float behindAnkle, float beforeAnkle, bool inward) {
    const float length = behindAnkle + beforeAnkle;
    if (length == 0) return;
    // Scaled so that the foot is always 1 long: 1 behind the ankle and 3 before it give -0.25 and
    // 0.75. A length of 0 has been turned away above, as it would divide by zero.
    const float low = -behindAnkle / length, high = beforeAnkle / length;
    mesh.setNumVerts(8);
    mesh.setNumFaces(12);
    // The front end spans x from 0.5 to 1 and the back end from 0 to 1, so one side of the box
    // slopes.
    const Point3 vertices[] = {{0.5f, high, 0.5f}, {1, high, 0.5f}, {1, high, -0.5f}, {0.5f, high, -0.5f},
                               {0, low, 0.5f},     {1, low, 0.5f},  {1, low, -0.5f},  {0, low, -0.5f}};
    std::copy(std::begin(vertices), std::end(vertices), mesh.vertices.begin());
    SetBoxFaces(mesh, 0, 0, 1, inward);
}

// An outline in the plane z = 0, as thick as the vertices say: each point at -z, then at +z.
constexpr Point3 PROFILE[] = {{1, 0.09f, 0.11f},    {0.6f, 0.17f, 0.11f}, {0.2f, 0.2f, 0.11f},
                              {0, 0.12f, 0.08f},    {0, -0.12f, 0.08f},   {0.2f, -0.2f, 0.11f},
                              {0.4f, -0.2f, 0.11f}, {1, -0.09f, 0.11f}};

void BuildProfile(Mesh& mesh, bool inward) {
    constexpr uint32_t POINTS = 8;
    mesh.setNumVerts(2 * POINTS);
    // Eight quads round the rim and six on the two flat sides, each of two triangles, make 28
    // faces.
    mesh.setNumFaces(28);
    // Points 0 and 1 share the first four vertices as 0, 3 and 1, 2; the others follow in pairs,
    // so point 5 has 10 and 11. Every place that needs a vertex must go through this mapping.
    auto at = [](uint32_t point, bool plus) -> uint32_t {
        if (point == 0) return plus ? 3 : 0;
        if (point == 1) return plus ? 2 : 1;
        return 2 * point + plus;
    };
    for (uint32_t i = 0; i < POINTS; ++i) {
        const Point3& p = PROFILE[i];
        mesh.vertices[at(i, false)] = Point3(p.x, p.y, -p.z);
        mesh.vertices[at(i, true)] = p;
    }
    Face* pair = mesh.faces.data();
    // Corners are given for outward faces and taken backwards for inward ones. Each call moves on
    // by two faces, so the calls together must match the number of faces set above.
    auto quad = [&](uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
        if (inward) {
            SetQuadFaces(1, pair, d, c, b, a);
        } else {
            SetQuadFaces(1, pair, a, b, c, d);
        }
        pair += 2;
    };
    for (uint32_t i = 0; i < POINTS; ++i) {
        const uint32_t next = (i + 1) % POINTS;
        quad(at(i, false), at(next, false), at(next, true), at(i, true));
    }
    struct EndQuad {
        uint32_t points[4];
        bool plus, showsOutlineOnly;
    };
    // Three quads cover each flat side. Those of the minus side have the same corners as those of
    // the plus side in the opposite turn, so both face away from the body.
    constexpr EndQuad ENDS[] = {{{6, 1, 2, 5}, true, true},  {{1, 6, 7, 0}, true, true},
                                {{2, 3, 4, 5}, true, false}, {{5, 4, 3, 2}, false, false},
                                {{1, 6, 5, 2}, false, true}, {{6, 1, 0, 7}, false, true}};
    for (const EndQuad& end : ENDS) {
        const auto& p = end.points;
        quad(at(p[0], end.plus), at(p[1], end.plus), at(p[2], end.plus), at(p[3], end.plus));
        // The quad just made lies two faces back, because `pair` has already moved on.
        if (end.showsOutlineOnly) ShowMiddleEdgesOfPair(pair - 2);
    }
}

const ModelledMesh* FindLimb(int kind) {
    switch (kind) {
        case part_kind::Thigh: return &simple::THIGH;
        case part_kind::Calf: return &simple::CALF;
        case part_kind::UpperArm: return &simple::UPPER_ARM;
        case part_kind::Forearm: return &simple::FOREARM;
        default: return nullptr;
    }
}

bool BuildLimb(Mesh& mesh, int kind) {
    const ModelledMesh* left = FindLimb(kind);
    // The right limb's kind is one above the left's, and both use the same model. A kind of Thigh
    // + 1 finds nothing as a left limb but finds THIGH here, and the last argument below tells the
    // sides apart.
    const ModelledMesh* right = FindLimb(kind - 1);
    if (!left && !right) return false;
    BuildModelledMesh(mesh, left ? *left : *right, !left);
    const bool isThigh = left == &simple::THIGH || right == &simple::THIGH;
    if (isThigh && bodyMeshOptions.FlipClassicThighs) {
        // Changing the sign of both y and z is a half turn about x, not a mirroring, so the faces
        // keep their direction.
        for (Point3& vertex : mesh.vertices) vertex = Point3(vertex.x, -vertex.y, -vertex.z);
    }
    return true;
}

}  // namespace

// Kinds that are plain boxes, marks or modelled limbs are finished by the first two builders, and
// the switch sees only the rest. A kind that nothing here knows leaves the mesh untouched.
void SkelObject::BuildStyle3Mesh() {
    const bool inward = flipFaces != 0;
    if (BuildBoxOrMark(mesh, kind, dim1, dim2, inward) || BuildLimb(mesh, kind)) return;
    switch (kind) {
        case part_kind::Head:
            BuildModelledMesh(mesh, simple::HEAD);
            mesh.AutoSmooth(0.22f, 0, 1);
            break;
        case part_kind::Profile: BuildProfile(mesh, inward); break;
        case part_kind::Finger:
        case part_kind::Toe: BuildCornerBox(mesh, {0, 1, 0, 2 * dim1, -dim1, dim1}, inward); break;
        case part_kind::Spine: BuildSpine(mesh, linkIndex, linkCount, inward); break;
        case part_kind::Foot: BuildFoot(mesh, dim1, dim2, inward); break;
        case part_kind::ForeFootFinger:
            BuildBoxOrMark(mesh, part_kind::Box, dim1, dim2, inward);
            AlignMeshTopToZero(mesh);
            break;
        case part_kind::KnuckleFinger:
            BuildBoxOrMark(mesh, part_kind::Box, dim1, dim2, inward);
            // Narrows the end at x = 0 to 70 percent in y and z, so the box tapers towards it.
            for (Point3& vertex : mesh.vertices)
                if (vertex.x == 0) vertex = Point3(0, vertex.y * 0.7f, vertex.z * 0.7f);
            break;
        default:
            // The check keeps the index within the table.
            if (kind >= part_kind::FirstOldSpine && kind <= part_kind::LastOldSpine)
                BuildSpineLink(mesh, OLD_SPINES[kind - part_kind::FirstOldSpine], 1, inward);
    }
}

}  // namespace kavel
