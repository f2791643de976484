/*
 * Draws rigs as plain lines into an offscreen buffer and presents it in the active viewport's
 * window. For each drawing DrawIn builds a Projection from the view's camera, lays the grid, then
 * poses each rig that takes part for the time asked and turns its links into lines; heads alone
 * are a mesh. Posing writes into the rig's own record, which the drawing then reads, so a rig must
 * be posed before it is drawn, and it is posed back to the scene's time before the picture is
 * presented. Nothing is sorted by depth: later lines lie over earlier ones.
 */
#include "kavel/ui/playback_picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <string>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// ---- Lines of the world in the picture.

struct ViewPoint {
    float x = 0, y = 0, z = 0, w = 1;  // what is seen has x and y from -w to w
};

class Projection {
  public:
    Projection(ViewExp& view, HDC dc) : dc(dc) {
        view.Graphics()->CameraMatrix(camera);
        // One less than the size, so that Pixel maps -1 to 0 and 1 to the last pixel: with a width
        // of 801, 0.5 becomes (0.5 + 1) * 400 = 600.
        halfWidth = float(view.Graphics()->Width() - 1) / 2;
        halfHeight = float(view.Graphics()->Height() - 1) / 2;
        isPerspective = view.Graphics()->IsPerspective();
    }

    ViewPoint Project(const Point3& p) const {
        const auto column = [&](int i) {
            return p.x * camera[0][i] + p.y * camera[1][i] + p.z * camera[2][i] + camera[3][i];
        };
        return {column(0), column(1), column(2), column(3)};
    }

    void Line(const Point3& from, const Point3& to) const { Line(Project(from), Project(to)); }

    // Cuts the line to what is seen before Pixel divides by w, since a point behind the eye has a
    // negative w and would land mirrored. Each pair holds how far the two ends lie inside one
    // limit, negative being outside.
    void Line(const ViewPoint& from, const ViewPoint& to) const {
        float first = 0, last = 1;  // the part of it that is seen
        for (const auto& [a, b] :
             std::initializer_list<std::pair<float, float>>{{from.w - NEAREST, to.w - NEAREST},
                                                            {from.w + from.x, to.w + to.x},
                                                            {from.w - from.x, to.w - to.x},
                                                            {from.w + from.y, to.w + to.y},
                                                            {from.w - from.y, to.w - to.y}}) {
            if (a < 0 && b < 0) return;
            // The limit is crossed at a / (a - b): with -1 and 3 that is 0.25, so the first
            // quarter is cut off.
            if (a < 0) first = std::max(first, a / (a - b));
            if (b < 0) last = std::min(last, a / (a - b));
        }
        // A line that passes outside a corner of the view enters by one limit after it has left by
        // another, which leaves nothing to draw.
        if (!(first <= last)) return;
        const POINT start = Pixel(from, to, first), end = Pixel(from, to, last);
        MoveToEx(dc, start.x, start.y, nullptr);
        LineTo(dc, end.x, end.y);
    }

    // A triangle whose corners run around it against the clock.
    bool IsFacing(const ViewPoint& a, const ViewPoint& b, const ViewPoint& c) const {
        if (!isPerspective) return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x) > 0;
        // In perspective the sign of the triple product of x, y and w replaces that of the area on
        // the screen. For corners in front of the eye both agree, and as nothing is divided by w
        // it also holds when a corner lies behind.
        const auto point = [](const ViewPoint& p) { return Point3(p.x, p.y, p.w); };
        return Dot(point(a), CrossProd(point(b) - point(a), point(c) - point(b))) > 0;
    }

  private:
    static constexpr float NEAREST = 0.0001f;

    POINT Pixel(const ViewPoint& from, const ViewPoint& to, float fraction) const {
        const auto between = [fraction](float a, float b) { return a + (b - a) * fraction; };
        const float w = between(from.w, to.w);
        return {int((between(from.x, to.x) / w + 1) * halfWidth),
                int((1 - between(from.y, to.y) / w) * halfHeight)};
    }

    HDC dc;
    float camera[4][4];
    float halfWidth, halfHeight;
    bool isPerspective;
};

// ---- Heads are round, the only parts that hide their far side.

constexpr int RINGS = 5, AROUND = 7;

struct HeadMesh {
    struct Triangle {
        int corners[3];
        bool isShown[3];  // the edge from this corner to the next
    };
    std::array<Point3, RINGS * AROUND + 2> points;
    std::vector<Triangle> triangles;
};

// In the box that a link is drawn as.
HeadMesh MakeHeadMesh() {
    HeadMesh mesh;
    constexpr Point3 CENTRE(0.63f, 0.1f, 0), REACH(0.33f, 0.385f, 0.34f);
    const auto onHead = [&](float height, float angle) {
        const float radius = std::sqrt(1 - height * height);
        return CENTRE + Point3(REACH.x * height, REACH.y * radius * std::cos(angle),
                               REACH.z * radius * std::sin(angle));
    };
    constexpr float PI = std::numbers::pi_v<float>;
    // The rings stand at equal angles from pole to pole, so their heights crowd towards the ends:
    // the first is at -cos(PI / 6) = -0.87, the third at 0.
    for (int ring = 0; ring < RINGS; ++ring)
        for (int i = 0; i < AROUND; ++i)
            mesh.points[ring * AROUND + i] =
                onHead(-std::cos(PI * float(ring + 1) / (RINGS + 1)), 2 * PI * float(i) / AROUND);
    constexpr int BOTTOM = RINGS * AROUND, TOP = BOTTOM + 1;
    mesh.points[BOTTOM] = onHead(-1, 0);
    mesh.points[TOP] = onHead(1, 0);
    for (int i = 0; i < AROUND; ++i) {
        const int next = (i + 1) % AROUND, last = (RINGS - 1) * AROUND;
        // Corners run against the clock as seen from outside, which IsFacing relies on; a triangle
        // wound the other way would show on the far side instead.
        mesh.triangles.push_back({{BOTTOM, next, i}, {true, true, true}});
        for (int ring = 0; ring < last; ring += AROUND) {
            // Two triangles make one four-sided field; the diagonal they share is marked as not
            // shown in both.
            mesh.triangles.push_back({{ring + i, ring + next, ring + AROUND + next}, {true, true, false}});
            mesh.triangles.push_back(
                {{ring + i, ring + AROUND + next, ring + AROUND + i}, {false, true, true}});
        }
        mesh.triangles.push_back({{TOP, last + i, last + next}, {true, true, true}});
    }
    return mesh;
}

void DrawHead(const Projection& projection, const Matrix3& head) {
    static const HeadMesh mesh = MakeHeadMesh();
    std::array<ViewPoint, RINGS * AROUND + 2> points;
    std::transform(mesh.points.begin(), mesh.points.end(), points.begin(),
                   [&](const Point3& point) { return projection.Project(point * head); });
    for (const HeadMesh::Triangle& triangle : mesh.triangles) {
        const auto corner = [&](int i) { return points[triangle.corners[i % 3]]; };
        // Leaving out the triangles that face away is enough to hide the far side, as the head is
        // convex.
        if (!projection.IsFacing(corner(0), corner(1), corner(2))) continue;
        for (int i = 0; i < 3; ++i)
            if (triangle.isShown[i]) projection.Line(corner(i), corner(i + 1));
    }
}

// ---- Rigs.

void Pose(KavMaster& master, int t, bool isOnlyRig) {
    // In figure mode the record keeps the posture it has, so the same one is drawn whatever the
    // time.
    if (master.records.record->figureMode) return;
    master.records.record->evaluatedAtTime = 0;
    ReadFollowedNodes(master, t);
    SelectPostureSource(master, t);
    // The script list moves along only with a single rig. DrawIn passes false when it poses back,
    // so the list stays at the time of the picture.
    if (isOnlyRig && IsDrivenByMotionFlow(master)) master.sources.moflow->ScrollScriptListToTime(t);
    RunForwardKinematics(*master.records.record, true);
}

void DrawLink(const Projection& projection, const SkeletonRecord& record, int part, int link,
              const Matrix3& rigFrame) {
    Matrix drawn;
    GetLinkDrawMatrix(record, part, link, drawn);
    Matrix3 frame;
    MatrixToHostMatrix3(drawn, frame);
    frame = frame * rigFrame;
    const auto line = [&](const Point3& from, const Point3& to) {
        projection.Line(from * frame, to * frame);
    };
    if (part == part::Head) return DrawHead(projection, frame);
    if (IsPropPartId(part)) return line(Point3(0, 0, 0), Point3(0, 0, -1));
    if (!IsLegGroupPartId(part) || GetPartLinkRole(record, part, link) != EndLink)
        return line(Point3(0, 0, 0), Point3(1, 0, 0));
    // The names bind by position, so they depend on the order of the members of size.
    const auto& [front, height, width, heel] = GetLimbRecordOfPart(record, part)->hand.size;
    // Scales the sole to a length of 1 in the link's box: a heel of 2 and a front of 6 give a line
    // from -0.25 to 0.75. The lower bound avoids a division by zero.
    const float length = std::max(front + heel, 0.0001f);
    line(Point3(1, -heel / length, 0), Point3(1, front / length, 0));  // the sole
}

void DrawRig(const Projection& projection, KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    const Matrix3 rigFrame = GetRigFrame(master);
    const auto isShown = [&](int part, int link) {
        const INode* node = master.GetNode(part, link);
        return node && !node->Hidden();
    };
    for (int part = -1; NextPartId(record, part);) {
        if (part == part::Pelvis || IsBodyTrackPartId(part) || part == part::Footprints) continue;
        for (int link = 0, links = CountAllLinks(record, part); link < links; ++link)
            if (isShown(part, link)) DrawLink(projection, record, part, link, rigFrame);
    }
    // The pelvis is drawn as a line between the origins of the two legs' first links. It comes
    // last, since a hidden pelvis returns here.
    if (!isShown(part::Pelvis, 0)) return;
    Matrix3 left, right;
    GetLinkTransform(record, part::LeftLeg, 0, left);
    GetLinkTransform(record, part::RightLeg, 0, right);
    projection.Line(left.Translation() * rigFrame, right.Translation() * rigFrame);
}

}  // namespace

PlaybackPicture::PlaybackPicture(const std::vector<KavMaster*>& rigs) {
    if (rigs.empty()) return;
    float height = 0;
    Point3 sum;
    const int now = GetCOREInterface()->GetTime();
    for (KavMaster* rig : rigs) {
        sum += rig->GetNode(part::Horizontal, 0)->WorldMatrix(now).Translation();
        height += ComputeFigureHeight(*rig->records.record);
    }
    centre[0] = sum.x / float(rigs.size());
    centre[1] = sum.y / float(rigs.size());
    // Twice the mean height: figures of 60 and 80 give 140. With 20 lines the grid then reaches
    // 2800 to each side of the centre.
    spacing = 2 * height / float(rigs.size());
    lines = 20;
}

void PlaybackPicture::Draw(const std::vector<KavMaster*>& rigs, int t) {
    ViewExp* view = GetCOREInterface()->ActiveView();
    if (!view) return;
    if (view->Graphics()->Width() > 1 && view->Graphics()->Height() > 1) DrawIn(*view, rigs, t);
    GetCOREInterface()->ReleaseView(view);
}

void PlaybackPicture::DrawIn(ViewExp& view, const std::vector<KavMaster*>& rigs, int t) {
    constexpr COLORREF BACKGROUND = RGB(160, 160, 164), GRID = RGB(128, 128, 128), WHITE = RGB(255, 255, 255);
    const int width = view.Graphics()->Width(), height = view.Graphics()->Height();
    const HDC window = GetDC(view.Window());
    if (buffer.Width() != width || buffer.Height() != height) {
        buffer.Resize(window, width, height);
        const HBRUSH background = CreateSolidBrush(BACKGROUND);
        buffer.FillBackground(background);
        DeleteObject(background);
    }
    const HDC dc = buffer.Work();
    const Projection projection(view, dc);

    if (view.GridShown()) {
        const HPEN pen = CreatePen(PS_SOLID, 1, GRID);
        const HGDIOBJ before = SelectObject(dc, pen);
        const float reach = spacing * float(lines);
        // Leaves out the outermost position on both sides, so 20 lines give 39 each way, and each
        // line runs one spacing past the last one that crosses it.
        for (int i = 1 - lines; i < lines; ++i) {
            const float x = centre[0] + float(i) * spacing, y = centre[1] + float(i) * spacing;
            projection.Line(Point3(x, centre[1] - reach, 0), Point3(x, centre[1] + reach, 0));
            projection.Line(Point3(centre[0] - reach, y, 0), Point3(centre[0] + reach, y, 0));
        }
        // A pen can't be deleted properly while it is selected, so the former one goes back in
        // first.
        SelectObject(dc, before);
        DeleteObject(pen);
    }
    SelectObject(dc, GetStockObject(WHITE_PEN));
    // A rig that is left out of playback is neither posed nor drawn, though the constructor
    // counted it for the ground.
    const auto isPlayed = [](KavMaster* rig) {
        return rig->display.playbackIncluded && rig->GetNode(part::Horizontal, 0);
    };
    for (KavMaster* rig : rigs) {
        if (!isPlayed(rig)) continue;
        Pose(*rig, t, rigs.size() == 1);
        DrawRig(projection, *rig);
    }
    // The scene is still at its own time: whoever edits a rig meanwhile finds the posture of that time.
    for (KavMaster* rig : rigs) {
        if (!isPlayed(rig)) continue;
        Pose(*rig, GetCOREInterface()->GetTime(), false);
        ForgetPose(*rig);
    }
    if (displayOptions.ShowTimeInPlayback) {
        constexpr int LEFT = 5, ABOVE_BOTTOM = 18;
        SetTextColor(dc, WHITE);
        SetBkColor(dc, BACKGROUND);
        const std::string text = TimeToString(t);
        TextOut(dc, LEFT, height - ABOVE_BOTTOM, text.c_str(), int(text.size()));
    }
    buffer.Present(window);
    ReleaseDC(view.Window(), window);
}

}  // namespace kavel
