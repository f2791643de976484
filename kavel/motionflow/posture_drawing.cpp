/*
 * Turns a posture into lines, which are drawn in a window or, without one, used to grow a box.
 * DrawPosture makes a Drawing for a single call, and its Draw goes through chains, props, spine,
 * limbs, pelvis and head. The parts collect points with a white flag through Add and then call
 * Emit, which draws or measures them and empties the buffer, so points left behind would be joined
 * to the next part. GetClipPlacement stands apart and computes the matrix that places a clip.
 */
#include "kavel/motionflow/posture_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>

#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/views/graphics_window.h"

namespace kavel {
namespace {

// Part ids of the end points, which GetLinkTransform takes like other parts. Fingers have right
// before left but toes left before right, so a tip can't be had from its limb by a fixed offset.
enum Tip {
    RightFingerTips = part::FirstDummy,
    LeftFingerTips,
    LeftToeTips,
    RightToeTips,
    TailTip,
    Pony1Tip = 28,
    Pony2Tip
};

// The box of a head, in the frame in which a link is drawn as a unit box.
constexpr Point3 kHeadLow(-0.025885f, -0.429932f, -0.337921f), kHeadHigh(1.006011f, 0.612314f, 0.337812f);

// Holds references to what the caller passed, so it must not outlive the call that made it.
class Drawing {
  public:
    Drawing(const SkeletonRecord& motion, GraphicsWindow* window, Box3& box, const Matrix3& transform,
            const Point3& colour, const WhiteLinks& white)
        : motion(motion), window(window), box(box), transform(transform), colour(colour), white(white) {}

    void Draw() {
        if (window) SetColour(false);
        DrawChain(part::Pony1, Pony1Tip);
        DrawChain(part::Pony2, Pony2Tip);
        DrawChain(part::Tail, TailTip);
        for (int i = 0; i < GetXtraCount(motion); ++i)
            DrawChain(part::FirstXtra + i, part::FirstXtraBase + i);
        for (int i = 0; i < 3; ++i) DrawProp(i);
        // The arms need the returned point, so the spine and neck go first.
        const Point3 shoulders = DrawSpineAndNeck();
        DrawArm(part::LeftArm, LeftFingerTips, shoulders);
        DrawArm(part::RightArm, RightFingerTips, shoulders);
        DrawLeg(part::LeftLeg, LeftToeTips);
        DrawLeg(part::RightLeg, RightToeTips);
        // The pelvis is one line between the first links of both legs, with its own flag at both
        // ends so that it has a single colour.
        const bool pelvis = IsWhite(part::Pelvis, 0);
        Add(PlaceOf(part::LeftLeg, 0), pelvis);
        Add(PlaceOf(part::RightLeg, 0), pelvis);
        Emit();
        DrawHead();
    }

  private:
    Point3 PlaceOf(int part, int link) const {
        Matrix3 node;
        GetLinkTransform(motion, part, link, node);
        return node.Translation();
    }
    bool IsWhite(int part, int link) const {
        const bool isXtra = IsXtraId(part);
        // The table of extra chains counts from the first extra chain, the other from part 0.
        // Without a table nothing is white, and a link of kMaxLinks or more would read the row of
        // the next part.
        const int* table = isXtra ? white.xtras : white.parts;
        return table && link < kMaxLinks &&
               table[(isXtra ? part - part::FirstXtra : part) * kMaxLinks + link];
    }
    void SetColour(bool isWhite) {
        isWhite ? window->SetLineColour(1, 1, 1) : window->SetLineColour(colour.x, colour.y, colour.z);
    }

    void Add(const Point3& point, bool isWhite) {
        // Points beyond the buffer are dropped, which cuts the line short instead of writing past
        // the arrays.
        if (count == int(points.size())) return;
        points[count] = point;
        whites[count++] = isWhite;
    }
    // A tip has no flag of its own and takes that of the point before it, so the last piece keeps
    // the colour of its link.
    void AddEnd(const Point3& point) { Add(point, count > 0 && whites[count - 1]); }
    void AddLinks(int part, int first, int links) {
        for (int i = first; i < first + links; ++i) Add(PlaceOf(part, i), IsWhite(part, i));
    }

    // As lines between the points. A stretch of one colour ends where the next one begins.
    void Emit() {
        // The box needs the transform here, while a window already has it and gets the points as
        // they are.
        if (!window)
            for (int i = 0; i < count; ++i) box += points[i] * transform;
        for (int first = 0; window && first < count;) {
            int next = first + 1;
            while (next < count && whites[next] == whites[first]) ++next;
            SetColour(whites[first]);
            // One point more than the stretch, so that no gap is left between colours. With five
            // points flagged 1 1 0 0 0, the first pass draws points 0 to 2 in white and the second
            // 2 to 4 in the other colour. A last point that is alone in its colour gives 1 and is
            // skipped, as the stretch before has reached it.
            const int shown = std::min(next + 1, count) - first;
            if (shown > 1) window->Polyline(shown, &points[first], nullptr, 0);
            first = next;
        }
        if (window) SetColour(false);
        count = 0;
    }

    void DrawChain(int part, int tip) {
        const int links = GetLinkCount(motion, part);
        if (!PartExists(motion, part) || links <= 0) return;
        AddLinks(part, 0, links);
        AddEnd(PlaceOf(tip, 0));
        Emit();
    }

    void DrawProp(int i) {
        if (!motion.propExists[i]) return;
        Matrix3 node;
        GetLinkTransform(motion, part::Prop1 + i, 0, node);
        // Along the third axis of the prop, for the length in size[0]. Normalizing keeps a scale
        // in the matrix out of that length.
        const Point3 place = node.Translation(), way = Normalize(node.Row(2)) * motion.props[i].size[0];
        Add(place, IsWhite(part::Prop1 + i, 0));
        AddEnd(place + way);
        Emit();
    }

    Point3 DrawSpineAndNeck() {
        AddLinks(part::Spine, 0, GetLinkCount(motion, part::Spine));
        AddLinks(part::Neck, 0, GetLinkCount(motion, part::Neck));
        AddEnd(PlaceOf(part::Head, 0));
        Emit();
        return PlaceOf(part::Neck, 0);
    }

    // What a layer below shows retargeted isn't drawn twice.
    bool IsShownBelow(int part) const {
        const SkeletonRecord* below = motion.layerBelow;
        // With no layer below, the test ends before the limb record is looked up.
        return below && IsRetargetedLimbWithIKObjectMatrix(*GetLimbRecordOfPart(*below, part));
    }

    void DrawArm(int part, int tips, const Point3& shoulders) {
        if (!PartExists(motion, part) || IsShownBelow(part)) return;
        // The piece from the neck to the arm takes the colour of the arm's first link.
        Add(shoulders, IsWhite(part, 0));
        DrawLimb(part, tips);
    }
    void DrawLeg(int part, int tips) {
        if (!IsShownBelow(part)) DrawLimb(part, tips);
    }
    void DrawLimb(int part, int tips) {
        // The fingers or toes of a limb have the part id two above its own.
        const int links = GetLinkCount(motion, part), digits = part + 2;
        AddLinks(part, 0, links);
        Emit();
        const Point3 end = PlaceOf(part, links - 1);
        const int digitLinks = GetLinkCount(motion, digits);
        const int digitCount = GetLimbRecordOfPart(motion, part)->hand.digitCount;
        for (int digit = 0; digitLinks > 0 && digit < digitCount; ++digit) {
            // Digits share one row of links: with three links each, digit 2 has links 6 to 8. Each
            // line starts at the last link of the limb, in the colour of the digit's first link,
            // and ends at the digit's tip.
            Add(end, IsWhite(digits, digit * digitLinks));
            AddLinks(digits, digit * digitLinks, digitLinks);
            AddEnd(PlaceOf(tips, digit));
            Emit();
        }
    }

    void DrawHead() {
        Matrix matrix;
        GetLinkDrawMatrix(motion, part::Head, 0, matrix);
        Matrix3 frame;
        MatrixToHostMatrix3(matrix, frame);
        const bool isWhite = IsWhite(part::Head, 0);
        const auto corner = [&](int i) {
            // Bits of the corner number choose the high side: 1 for x, 2 for y, 4 for z. Corner 5
            // is high in x and z and low in y.
            const Point3 p(i & 1 ? kHeadHigh.x : kHeadLow.x, i & 2 ? kHeadHigh.y : kHeadLow.y,
                           i & 4 ? kHeadHigh.z : kHeadLow.z);
            return p * frame;
        };
        const auto line = [&](std::initializer_list<int> corners) {
            for (int i : corners) Add(corner(i), isWhite);
            Emit();
        };
        // Two closed outlines, at low and at high y: corners 0 4 5 1 0 and 2 6 7 3 2. The four
        // lines after them join the outlines, such as 5 to 7, which makes the twelve edges of the
        // box.
        for (int y : {0, 2}) line({y, y + 4, y + 5, y + 1, y});
        for (int edge : {0, 1, 4, 5}) line({edge, edge + 2});
    }

    const SkeletonRecord& motion;
    GraphicsWindow* window;
    Box3& box;
    const Matrix3& transform;
    const Point3& colour;
    const WhiteLinks& white;
    std::array<Point3, 2 * kMaxLinks + 1> points;
    std::array<bool, 2 * kMaxLinks + 1> whites;
    int count = 0;
};

}  // namespace

void DrawPosture(const SkeletonRecord& motion, GraphicsWindow* window, Box3& box, const Matrix3& transform,
                 const Point3& colour, const WhiteLinks& white) {
    Drawing(motion, window, box, transform, colour, white).Draw();
}

Matrix3 GetClipPlacement(const Vec& place, float heading, const Vec& way, float strides, float height) {
    // From the rig's axes with y up to the host's with z up: (x, y, z) becomes (x, -z, y). The
    // pivot stays at height 0, so the height is scaled from the ground.
    const Point3 pivot(place.x, -place.z, 0), offset(way.x, -way.z, way.y);
    Matrix3 transform = ScaleMatrix({strides, strides, height}) * RotateZMatrix(heading);
    // The matrix has no translation yet, so pivot * transform is where turning and scaling alone
    // take the pivot. Taking that away and adding the pivot holds it in place: with strides 2,
    // heading 0 and a pivot at x 10, it would go to 20, and the translation of -10 brings it back
    // before the offset moves it.
    transform.SetTranslation(offset + pivot - pivot * transform);
    return transform;
}

}  // namespace kavel
