// What a rig shows in the viewports beside its nodes: labels and markers at hands and feet, and what the
// rig's tools add. The nodes' controllers ask for it whenever they are drawn or measured.
#include <string>

#include "kavel/engine/math/host_points.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/layer_ghosts.h"
#include "kavel/figure/rig_drawing.h"
#include "kavel/footsteps/leg_state_texts.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/trajectories/trajectory_drawing.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// A part without a node counts as not selected.
bool IsSelected(KavMaster& master, int part, int link) {
    const INode* node = master.GetNode(part, link);
    return node && node->Selected();
}

// One selected link is enough, whether it belongs to the limb itself or to its fingers or toes.
bool IsLimbSelected(KavMaster& master, int limb, int digits) {
    for (int part : {limb, digits})
        for (int link = 0, links = CountAllLinks(master, part); link < links; ++link)
            if (IsSelected(master, part, link)) return true;
    return false;
}

// A dispKnownMarkersType other than 0 shows the markers of all standard parts; with 0 they appear
// at selected links only. Motion flow mode hides them in both cases.
bool AreMarkersShown(KavMaster& master, int part, int link) {
    const MocapImport& import = GetMocapImport();
    return import.dispKnownMarkers && IsStandardPartId(part) && !master.modes.motionFlowMode &&
           (import.dispKnownMarkersType || IsSelected(master, part, link));
}

}  // namespace

// The results are joined with |= and not with ||, because each call also does the drawing. A short
// circuit would leave out the ghosts of the layers as soon as something else had been drawn.
int DrawRigExtras(KavMaster& rig, int t, ViewExp* view, unsigned flags) {
    int drawn = rig.sources.moflow->DrawTransitionGhosts(t, view);
    drawn |= rig.sources.mixer->DisplayTransitionGhosts(t, *view);
    if (rig.display.displayBuffer) drawn |= DrawCaptureFigure(t, *view);
    drawn |= DrawLayerGhosts(rig, t, view, flags);
    return drawn != 0;
}

int DrawNodeExtras(KavMaster& rig, int part, int link, int t, INode* node, ViewExp* view, unsigned flags,
                   bool hitTest, bool* hit) {
    if (!IsSelected(rig, part, link)) return 0;
    int drawn = 0;
    // Captured trajectories are drawn but cannot be picked, so a hit test passes them by.
    if (!hitTest && rig.display.displayBufferTrajectories)
        drawn = DrawCaptureTrajectory(rig, part, link, *view);
    // DrawTrajectory stands on the left of || so that it runs even when the captured trajectory
    // has been drawn already. It also fills in hit.
    return DrawTrajectory(rig, part, link, t, view, flags, hitTest, hit, node) || drawn;
}

int DrawLimbPivotMarker(KavMaster& rig, int part, int, INode*, ViewExp* view, unsigned) {
    int limbPart = 0, digits = 0;
    if (!rig.records.record || !GetLimbGroupParts(part, &limbPart, &digits)) return 0;
    const SkeletonRecord& record = *rig.records.record;
    // The marker belongs to the limb as a whole: it is left out where the limb has separate
    // tracks, and any selected link of limb or digits brings it up.
    if (kavel::GetSeparateTracks(record, limbPart) || !IsLimbSelected(rig, limbPart, digits)) return 0;
    const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const LimbKeyRecord& pose = limb.current;
    if (!IsHeld(pose)) return 1;

    // A pivot is stored relative to the limb and has to be brought into the rig's space first.
    // Without a pivot the marker goes to ikTarget, which is used there as it stands.
    const bool hasPivot = pose.solePivot || pose.digitPivot;
    const Point inRig =
        hasPivot ? LimbPointFromLocal(limb, record.rootMatrix, pose.firstPivot) : pose.ikTarget;
    const Point3 point = ToHostPoint(inRig) * GetRigFrame(rig);

    GraphicsWindow& window = *view->Graphics();
    window.SetLineColour(1, 0, 0);
    // The point has already been multiplied by the rig's frame. The window therefore gets the
    // identity, or the frame would be applied twice.
    window.SetTransform(Matrix3());
    window.Marker(point, GraphicsWindow::PIVOT_MARK);
    return 1;
}

// Without a box the label is drawn, with one it is only measured. Both ways share the conditions
// and the place, so the box fits what is drawn.
int DrawLegStateLabel(KavMaster& rig, int part, int link, ViewExp* view, Box3* box) {
    const SkeletonRecord* record = rig.records.record;
    if (!record || !rig.display.displayLegStates || IsDrivenByMotionFlow(rig) || rig.modes.mixerMode ||
        record->freeForm)
        return 0;
    const bool isLeft = part == part::LeftLeg;
    // Each leg gets one label, at its last link: with 3 links that is link 2.
    if ((!isLeft && part != part::RightLeg) || link != GetPartLinkCount(rig, part) - 1) return 0;
    Matrix3 foot;
    GetLinkTransform(*record, part, link, foot);
    const float ankleHeight = GetLimbRecordOfPart(*record, part)->hand.size[AnkleHeight];
    // The label hangs below the foot by twice the ankle height. With the foot's origin at height 5
    // and an ankle height of 5, it starts at 5 - 10 = -5.
    const Point3 place = foot.Translation() - Point3(0, 0, 2 * ankleHeight);
    const LegStateTexts texts = FormatLegStateTexts(*record, false, false, false);
    const std::string& label = isLeft ? texts.left : texts.right;

    GraphicsWindow& window = *view->Graphics();
    const Matrix3 frame = GetRigFrame(rig);
    if (!box) {
        // The place is in the rig's space, so the window applies the frame here. The measuring
        // below multiplies by the frame itself, because the box is in world space.
        window.SetTransform(frame);
        window.SetTextColour(0, 0, 0);
        window.Text(place, label.c_str());
        return 1;
    }
    constexpr float CHARACTER_PIXELS = 15;
    const Point3 start = place * frame;
    // Estimates the width of a letter in world units from a fixed width in pixels. A screen scale
    // of 500 in a window 499 pixels wide gives 500 * 15 / 500 = 15, so a label of six letters
    // widens the box by 90.
    const float letter = view->ScreenScale(start) * CHARACTER_PIXELS / float(window.Width() + 1);
    *box += start;
    *box += start + Point3(float(label.size()) * letter, 0, 0);
    return 1;
}

int GetNodeWorldBox(KavMaster& rig, int part, int link, int t, INode* node, ViewExp* view, Box3& box) {
    if (!rig.records.record) return 0;
    // What belongs to the whole rig is added to the box of its centre node alone, so that the
    // other nodes keep small boxes.
    if (part == part::Horizontal) {
        rig.sources.moflow->GetTransitionGhostBounds(box);
        rig.sources.mixer->GetTransitionGhostsBox(box);
        if (rig.display.displayBuffer) GrowBoxByCaptureFigure(t, box);
        GetLayerGhostsBox(rig, t, node, view, box);
    }
    if (IsSelected(rig, part, link)) {
        if (rig.display.displayBufferTrajectories) GrowBoxByCaptureTrajectory(part, link, box);
        AddTrajectoryToBox(rig, part, link, box);
    }
    if (AreMarkersShown(rig, part, link)) DrawKnownMarkers(part, link, t, *view, &box);
    // These markers belong to no single link. The first neck link carries them for the whole rig,
    // so they are taken into one node's box and not into each.
    if (part == part::Neck && link == 0) {
        if (GetMocapImport().dispUnKnownMarkers) DrawUnknownMarkers(t, *view, &box);
        if (GetMocapImport().dispPropMarkers) DrawPropMarkers(t, *view, &box);
    }
    // Handing over the box makes the label measure itself instead of being drawn.
    return DrawLegStateLabel(rig, part, link, view, &box);
}

}  // namespace kavel
