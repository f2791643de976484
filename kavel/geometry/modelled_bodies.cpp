// The bodies of styles 0 to 2: a skeleton and two rounded figures. Each is a list of modelled parts; what a
// style derives from another part, and boxes and marks, are the same in all three.
#include <algorithm>
#include <iterator>
#include <span>

#include "kavel/geometry/boxes_and_marks.h"
#include "kavel/geometry/model_tables.h"
#include "kavel/geometry/part_kinds.h"
#include "kavel/geometry/skel_object.h"

namespace kavel {
namespace {

// One entry of a body's list. Of a pair only the left part's kind is entered; BuildPart finds the
// right one through it. The model is a shared constant table that the entry merely points to.
struct ModelledPart {
    int kind;
    const ModelledMesh* model;
    Point3 low = {}, high = {};  // the corners that the model is stretched to; none: as modelled
};

// What sets one of the three styles apart once spines, boxes and marks are dealt with. The parts
// are a view of a constant array, and their order has no meaning because BuildPart searches them
// by kind.
struct BodyModels {
    std::span<const ModelledPart> parts;
    // Goes to ShapeKnuckleFinger, which multiplies heights at the joint by it, so a smaller factor
    // gives a flatter knuckle.
    float knuckleFactor;
    // The foot's length, and the place of its ankle on it, as modelled: 0 at the heel, 1 at the toes
    float footLength, footAnkle;
};

constexpr ModelledPart SKELETON_PARTS[] = {
    {part_kind::Head, &bones::HEAD},
    {part_kind::Neck, &bones::NECK},
    {part_kind::Clavicle, &bones::CLAVICLE},
    {part_kind::UpperArm, &bones::UPPER_ARM},
    {part_kind::Forearm, &bones::FOREARM},
    {part_kind::Hand, &bones::HAND},
    {part_kind::Finger, &bones::FINGER},
    {part_kind::Pelvis, &bones::PELVIS},
    {part_kind::Thigh, &bones::THIGH},
    {part_kind::Calf, &bones::CALF},
    {part_kind::HorseLink, &bones::HORSE_LINK},
    {part_kind::Foot, &bones::FOOT},
    {part_kind::Toe, &bones::TOE},
    {part_kind::TailLink, &bones::TAIL_LINK},
};
// The ankle at 0 puts the skeleton's joint at the very heel, whereas the two rounded figures have
// it a fifth of the way along the foot.
constexpr BodyModels SKELETON = {SKELETON_PARTS, 0.75f, 1.038957f, 0};

// The stocky figure has the slim one's parts, some of them wider.
constexpr ModelledPart STOCKY_PARTS[] = {
    {part_kind::Head, &rounded::HEAD, {-0.02019f, -0.531973f, -0.409802f}, {1.014873f, 0.60793f, 0.410376f}},
    {part_kind::Neck, &rounded::NECK, {-0.166195f, -0.438f, -0.379233f}, {1.382676f, 0.493f, 0.379233f}},
    {part_kind::Clavicle, &rounded::WIDE_CLAVICLE},
    {part_kind::UpperArm, &rounded::UPPER_ARM, {-0.093f, -0.258f, -0.208f}, {0.952f, 0.258f, 0.171f}},
    {part_kind::Forearm, &rounded::FOREARM, {-0.140095f, -0.138f, -0.117f}, {1.020758f, 0.138f, 0.153f}},
    {part_kind::Hand, &rounded::HAND},
    {part_kind::Finger, &rounded::FINGER},
    {part_kind::Pelvis, &rounded::DOMED_PELVIS},
    {part_kind::Thigh, &rounded::THIGH, {-0.051f, -0.175f, -0.146f}, {0.996f, 0.165f, 0.196f}},
    {part_kind::Calf, &rounded::CALF},
    {part_kind::CalfOfThreeLinks, &rounded::CALF},
    {part_kind::HorseLink, &rounded::HORSE_LINK},
    {part_kind::Foot, &rounded::FOOT},
    {part_kind::Toe, &rounded::TOE},
    {part_kind::TailLink, &rounded::TAIL_LINK},
};
constexpr BodyModels STOCKY = {STOCKY_PARTS, 0.6f, 0.992751f, 0.2f};

constexpr ModelledPart SLIM_PARTS[] = {
    {part_kind::Head, &rounded::HEAD},
    {part_kind::Neck, &rounded::NECK},
    {part_kind::Clavicle, &rounded::CLAVICLE},
    {part_kind::UpperArm, &rounded::UPPER_ARM},
    {part_kind::Forearm, &rounded::FOREARM},
    {part_kind::Hand, &rounded::HAND},
    {part_kind::Finger, &rounded::FINGER},
    {part_kind::Pelvis, &rounded::PELVIS},
    {part_kind::Thigh, &rounded::THIGH},
    {part_kind::Calf, &rounded::CALF},
    {part_kind::CalfOfThreeLinks, &rounded::CALF},
    {part_kind::HorseLink, &rounded::HORSE_LINK},
    {part_kind::Foot, &rounded::FOOT},
    {part_kind::Toe, &rounded::TOE},
    {part_kind::TailLink, &rounded::TAIL_LINK},
};
constexpr BodyModels SLIM = {SLIM_PARTS, 0.6f, 0.99274099f, 0.2f};

// Each number is one more than that of the left part, such as 16 for Thigh, which is 15, and 37
// for CalfOfThreeLinks, which is 36. A right part that isn't entered here is searched for under
// its own number and not found, so its mesh stays empty.
constexpr int RIGHT_KINDS[] = {16, 18, 20, 22, 27, 29, 34, 37};

// Maps the mesh's bounding box onto the box from low to high, each axis by itself. With x modelled
// from 0 to 2 and a target from -0.1 to 0.9, x = 1 becomes -0.1 + 1 * 1 / 2 = 0.4. The model needs
// some extent along all three axes, as each is a divisor.
void StretchTo(Mesh& mesh, const Point3& low, const Point3& high) {
    // Taken before the loop, since the vertices are overwritten one by one and the old bounds are
    // needed to the end.
    const Box3 modelled = mesh.getBoundingBox();
    const Point3 extent = modelled.Width(), newExtent = high - low;
    for (Point3& vertex : mesh.vertices) {
        const Point3 place = vertex - modelled.Min();
        vertex = low + Point3(place.x * newExtent.x / extent.x, place.y * newExtent.y / extent.y,
                              place.z * newExtent.z / extent.z);
    }
}

void BuildPart(Mesh& mesh, const BodyModels& body, int kind) {
    const bool isRight =
        std::find(std::begin(RIGHT_KINDS), std::end(RIGHT_KINDS), kind) != std::end(RIGHT_KINDS);
    // isRight counts as 1 in the subtraction, so kind 16 looks for 15, while a left or single part
    // looks for its own number.
    const auto part = std::find_if(body.parts.begin(), body.parts.end(),
                                   [&](const ModelledPart& p) { return p.kind == kind - isRight; });
    if (part == body.parts.end()) return;
    BuildModelledMesh(mesh, *part->model, isRight);
    // Equal corners, as when both are left at their default, mean that the model keeps its size.
    if (part->low == part->high) return;
    if (isRight) {
        // The mesh is mirrored by now, so the z bounds change places and sign: the stocky upper
        // arm goes from -0.208 to 0.171 on the left and from -0.171 to 0.208 on the right.
        StretchTo(mesh, {part->low.x, part->low.y, -part->high.z},
                  {part->high.x, part->high.y, -part->low.z});
    } else {
        StretchTo(mesh, part->low, part->high);
    }
}

// The node of a foot is its ankle, so the foot slides to where its ankle lies on it.
void SlideFoot(Mesh& mesh, const BodyModels& body, float behindAnkle, float beforeAnkle) {
    const float length = behindAnkle + beforeAnkle;
    // A foot without length has no ankle position to work out, and the division below would fail.
    if (length == 0) return;
    // With 1 behind the ankle and 3 before it, the ankle belongs at 0.25 of the length. A model
    // with its ankle at 0.2 and a length of about 0.993 therefore slides by -0.05 * 0.993, about
    // -0.05, along y.
    const float slide = (body.footAnkle - behindAnkle / length) * body.footLength;
    for (Point3& vertex : mesh.vertices) vertex.y += slide;
}

// Boxes and marks are tried first, because they are the same in all bodies and have no entry in
// the lists. The cases of the switch derive a part from another one: the source part has to be
// built before its deformer runs. Whatever remains is looked up in the body's list.
void BuildBody(Mesh& mesh, const BodyModels& body, const SkelObject& object) {
    if (BuildBoxOrMark(mesh, object.kind, object.dim1, object.dim2, object.flipFaces != 0)) return;
    switch (object.kind) {
        case part_kind::RightKnuckleHand:
        case part_kind::LeftKnuckleHand:
            return BuildKnuckleHand(mesh, object.kind == part_kind::LeftKnuckleHand);
        case part_kind::KnuckleFinger:
            BuildPart(mesh, body, part_kind::Finger);
            return ShapeKnuckleFinger(mesh, body.knuckleFactor);
        case part_kind::ForeFootFinger: {
            constexpr float THINNER = 0.44f;
            BuildPart(mesh, body, part_kind::Toe);
            return MirrorScaleMeshY(mesh, THINNER);
        }
        default:
            BuildPart(mesh, body, object.kind);
            // For a foot the two dimensions are the lengths behind and before the ankle, not half
            // widths as for a box.
            if (object.kind == part_kind::Foot) SlideFoot(mesh, body, object.dim1, object.dim2);
    }
}

}  // namespace

// The table holds the right hand here, unlike the other paired parts, so the left one is the
// mirrored one. A vertex (1, 1, 1) becomes (1.8, 0.462, 0.56), or z = -0.56 when mirrored.
void BuildKnuckleHand(Mesh& mesh, int mirror) {
    BuildModelledMesh(mesh, rounded::KNUCKLE_HAND);
    for (Point3& vertex : mesh.vertices) {
        const float z = mirror ? -vertex.z : vertex.z;
        vertex = Point3(vertex.x * 1.4f + 0.4f, vertex.y * 1.4f * 0.33f, z * 1.4f * 0.4f);
    }
    // Only the mirrored hand has its corners going round the wrong way.
    if (!mirror) return;
    for (int face = 0; face < mesh.getNumFaces(); ++face) mesh.FlipNormal(face);
}

void SkelObject::BuildStyle0Mesh() {
    // The lists have no entry for the spine, so it has to branch off before BuildBody; the other
    // two styles do the same.
    if (kind == part_kind::Spine) return BuildStyle0SpineMesh();
    BuildBody(mesh, SKELETON, *this);
}

void SkelObject::BuildStyle1Mesh() {
    if (kind == part_kind::Spine) return BuildSpineMeshStyle1();
    BuildBody(mesh, STOCKY, *this);
}

void SkelObject::BuildStyle2Mesh() {
    constexpr int MOST_SPINE_LINKS = 5;  // of which this style has a spine
    // This stands before the test of the kind, so with a linkCount of 6 any part, not just the
    // spine, takes the shape of style 1.
    if (linkCount > MOST_SPINE_LINKS) return BuildStyle1Mesh();
    if (kind == part_kind::Spine) return BuildSpineMeshStyle2();
    BuildBody(mesh, SLIM, *this);
}

}  // namespace kavel
